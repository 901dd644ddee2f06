/** Filters and sorts the list of saves. */

import type { Signal } from '@preact/signals';
import type { SaveInfo, SlotEntry } from '../../systems/saves/saveSlots';
import { compareNames } from '../../text/textManager';
import { ChoiceRow } from '../parts/choiceRow';
import { pickFromList } from '../parts/pickFromList';
import { ActionRow } from '../parts/rows';
import { t } from '../words';

const ORDERS = {
  newest: (a: SaveInfo, b: SaveInfo) => b.savedAt - a.savedAt,
  name: (a: SaveInfo, b: SaveInfo) => compareNames(a.title ?? a.name, b.title ?? b.name),
  level: (a: SaveInfo, b: SaveInfo) => b.level - a.level,
  played: (a: SaveInfo, b: SaveInfo) => (b.played ?? 0) - (a.played ?? 0),
};

export interface SavesView {
  /** The character whose saves are shown; null for all. */
  readonly life: string | null;
  readonly order: keyof typeof ORDERS;
}

/** With fewer saves than this, the controls are hidden. */
const MIN_SAVES_TO_SORT = 4;

/** Identifies a character. Old saves have no id, so their name is used. */
const lifeOf = ({ life, name }: SaveInfo): string => life ?? name;

/** The selected character, unless the player has deleted all saves of this character meanwhile. */
const shownLife = (entries: readonly SlotEntry[], { life }: SavesView): string | null =>
  entries.some(({ info }) => info && lifeOf(info) === life) ? life : null;

/** Unreadable saves come last, and are hidden when a character is selected. */
export function orderedSaves(entries: readonly SlotEntry[], view: SavesView): readonly SlotEntry[] {
  const { order } = view;
  const life = shownLife(entries, view);
  const wanted = entries.filter(({ info }) => life === null || (info && lifeOf(info) === life));
  return wanted.toSorted((a, b) =>
    a.info && b.info ? ORDERS[order](a.info, b.info) : Number(!a.info) - Number(!b.info),
  );
}

export function SavesOrder(props: {
  readonly entries: readonly SlotEntry[];
  readonly view: Signal<SavesView>;
}) {
  const { entries, view } = props;
  if (entries.length < MIN_SAVES_TO_SORT) return null;
  const names = new Map(entries.flatMap(({ info }) => (info ? [[lifeOf(info), info.name] as const] : [])));
  const lives = [null, ...names.keys()];
  const nameOf = (life: string | null) =>
    life === null ? t('menu.saves.everyone') : names.get(life) || t('menu.save.unnamed');
  return (
    <div class="saves-order">
      {names.size > 1 && (
        <ActionRow
          label={t('menu.saves.who')}
          value={nameOf(shownLife(entries, view.value))}
          onPress={() =>
            pickFromList(
              lives.map(nameOf),
              (index) => (view.value = { ...view.value, life: lives[index] ?? null }),
              t('menu.saves.who'),
            )
          }
        />
      )}
      <ChoiceRow
        label={t('menu.saves.order')}
        value={view.value.order}
        choices={(Object.keys(ORDERS) as (keyof typeof ORDERS)[]).map((value) => ({
          value,
          label: t(`menu.saves.order.${value}`),
        }))}
        onChange={(order) => (view.value = { ...view.value, order })}
      />
    </div>
  );
}
