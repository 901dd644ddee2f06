/** A save as a tile: screenshot, character, place and date. */

import { saveGame } from '../../systems/saves/saveGame';
import { ownKindOf, type SlotEntry } from '../../systems/saves/saveSlots';
import { quoted, withMore } from '../../text/compose';
import { initialsBadge } from '../hud/glyphs';
import { Face } from '../inventory/paperDoll';
import { t } from '../words';
import { agoText } from './ago';

/**
 * Goes by the entry's own kind if it has one, otherwise by its number: a save in slot 7 without a
 * kind reads as the word for a slot followed by 7.
 */
export function slotName(entry: SlotEntry): string {
  const kind = ownKindOf(entry);
  return kind ? t(`menu.save.${kind}`) : `${t('menu.save.slotName')} ${entry.slot}`;
}

/** The save in one line, by the same names as on its tile. */
export function saveLine(entry: SlotEntry): string {
  // Without `info` the save could not be read, so the line says that it is broken and still names
  // its slot.
  const { info } = entry;
  const name = info
    ? withMore(info.title ? quoted(info.title) : info.name, info.place)
    : t('menu.save.broken');
  return `${name} · ${slotName(entry)}`;
}

/** Playing time in words. */
export function playedText(seconds: number): string {
  // Both steps round down: 3725 seconds are 62 whole minutes, shown as 1 hour and 2 minutes.
  const minutes = Math.floor(seconds / 60);
  return t('menu.save.played', { hours: Math.floor(minutes / 60), minutes: minutes % 60 });
}

/** A save without a screenshot shows the initials of its place. */
export function SavePicture({ entry }: { readonly entry: SlotEntry }) {
  // The initials stand in only if there is neither a screenshot nor `looks`. With `looks` the face
  // is drawn too, on top of a screenshot or alone.
  const picture = saveGame.slots.shot(entry);
  const looks = entry.info?.looks;
  return (
    <span class="shot" aria-hidden="true">
      {picture ? (
        <img src={picture} alt="" />
      ) : (
        !looks && <b>{initialsBadge(entry.info?.place || entry.info?.name)}</b>
      )}
      {looks && <Face {...looks} />}
    </span>
  );
}

/**
 * Two buttons side by side, one for the save and one to delete it. What a press does is up to the
 * window that shows the tile.
 */
export function SaveTile(props: {
  readonly entry: SlotEntry;
  readonly first: boolean;
  onPress(): void;
  onDelete(): void;
}) {
  // An entry without `info` shows its `fault` instead of place and level, or the text for a
  // foreign save if no fault is given.
  const { info, slot, fault } = props.entry;
  // The saves window reads `data-slot` to learn which tile has the focus. The card is only
  // `aria-disabled`, so a press on a broken save still reaches `onPress`, which can then explain
  // the fault.
  return (
    <div class="save" data-slot={slot}>
      <button
        type="button"
        class="choosable card"
        data-tells=""
        onClick={props.onPress}
        data-first={props.first ? '' : undefined}
        aria-disabled={!info}
      >
        <SavePicture entry={props.entry} />
        <span class="lines">
          <h3>{info ? info.title || info.name || t('menu.save.unnamed') : t('menu.save.broken')}</h3>
          {info ? (
            <>
              <p>{info.title ? withMore(info.name, info.place) : info.place}</p>
              <p>
                {t('menu.save.level', { level: info.level })} · {t('gear.gold', { gold: info.gold })}
              </p>
            </>
          ) : (
            <p>{t(`menu.save.${fault ?? 'foreign'}`)}</p>
          )}
          <small>
            {slotName(props.entry)}
            {info && ` · ${agoText(info.savedAt, Date.now())}`}
            {info?.played !== undefined && ` · ${playedText(info.played)}`}
          </small>
        </span>
      </button>
      <button
        type="button"
        class="choosable delete"
        data-aside=""
        tabIndex={-1}
        onClick={props.onDelete}
        aria-label={t('menu.save.delete')}
      >
        ×
      </button>
    </div>
  );
}
