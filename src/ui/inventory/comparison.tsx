/**
 * How equipping an item would change the player's figures. Shown next to the item in the pack, in shops and
 * in chests.
 */

import { ATTRIBUTES, type Entity, SKILLS } from '../../rules/entity';
import { type Change, compareWorn, type Figure } from '../../rules/items/compare';
import { SLOT } from '../../rules/items/equipSlots';
import type { ItemRecord } from '../../rules/items/item';
import { isShield } from '../../rules/items/weapons';
import { attributeName, skillName } from '../character/characterWords';
import { t } from '../words';

const COMBAT_GROUPS: readonly ItemRecord['group'][] = ['Weapons', 'Armor'];

const held = ({ equip }: Entity): ItemRecord | null => {
  const hands = [equip.slots[SLOT.RightHand], equip.slots[SLOT.LeftHand]];
  return hands.find((item) => item && !isShield(item)) ?? null;
};

const isOneOf = <Name extends string>(names: readonly Name[], name: string): name is Name =>
  names.some((known) => known === name);

function figureName(figure: Figure): string {
  if (isOneOf(ATTRIBUTES, figure)) return attributeName(figure);
  return isOneOf(SKILLS, figure) ? skillName(figure) : t(`gear.figure.${figure}`);
}

const Line = ({ change: { figure, now, then } }: { readonly change: Change }) => (
  <li class={then > now ? 'better' : 'worse'}>
    {figureName(figure)} <span>{t('gear.change', { now, then })}</span>
  </li>
);

const NoChange = () => <li>{t('gear.noChange')}</li>;

/**
 * Items are changed in place, for example at a smith's. So this component must not look up texts itself: a
 * component that depends on the language is redrawn only if its props change.
 */
export function Comparison({ item, wearer }: { readonly item: ItemRecord; readonly wearer: Entity }) {
  const changes = compareWorn(wearer, item, held(wearer));
  // For other items the figures matter only if something changes.
  if (!changes || (changes.length === 0 && !COMBAT_GROUPS.includes(item.group))) return null;
  return (
    <ul class="comparison">
      {changes.map((change) => (
        <Line key={change.figure} change={change} />
      ))}
      {changes.length === 0 && <NoChange />}
    </ul>
  );
}
