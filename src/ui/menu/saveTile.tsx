/** A save as a tile: its picture, who plays, where, and when it was written. */

import { saveGame } from '../../systems/saves/saveGame';
import { QUICK_SAVE_SLOT, type SlotEntry } from '../../systems/saves/saveSlots';
import { t } from '../words';
import { agoText } from './ago';

export const slotName = (slot: number): string =>
  slot === QUICK_SAVE_SLOT ? t('menu.save.quick') : `${t('menu.save.slotName')} ${slot}`;

/** Without a picture of its own a save shows the first letter of its place, as old books begin a chapter. */
export function SavePicture({ entry }: { readonly entry: SlotEntry }) {
  const picture = saveGame.slots.shot(entry);
  const letter = [...(entry.info?.place || entry.info?.name || '?')][0];
  return (
    <span class="shot" aria-hidden="true">
      {picture ? <img src={picture} alt="" /> : <b>{letter}</b>}
    </span>
  );
}

export function SaveTile(props: {
  readonly entry: SlotEntry;
  readonly first: boolean;
  onPress(): void;
  onDelete(): void;
}) {
  const { info, slot, fault } = props.entry;
  return (
    <div class="save">
      <button
        type="button"
        class="choosable card"
        onClick={props.onPress}
        data-first={props.first ? '' : undefined}
        aria-disabled={!info}
      >
        <SavePicture entry={props.entry} />
        <span class="lines">
          <h3>{info ? info.name || t('menu.save.unnamed') : t('menu.save.broken')}</h3>
          {info ? (
            <>
              <p>{info.place}</p>
              <p>
                {t('menu.save.level', { level: info.level })} · {info.gold} {t('menu.save.gold')}
              </p>
            </>
          ) : (
            <p>{t(`menu.save.${fault ?? 'foreign'}`)}</p>
          )}
          <small>
            {slotName(slot)}
            {info && ` · ${agoText(info.savedAt, Date.now())}`}
          </small>
        </span>
      </button>
      <button
        type="button"
        class="choosable delete"
        onClick={props.onDelete}
        aria-label={t('menu.save.delete')}
      >
        ×
      </button>
    </div>
  );
}
