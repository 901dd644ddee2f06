/** What a buy order on the market asks for. */

import { POWERS } from '../items/artifacts';
import { ARROW, isArrow, keepsCondition } from '../items/condition';
import type { Enchantment, ItemGroup, ItemRecord } from '../items/item';
import { fieldsThat } from '../items/itemFields';
import { makeArmour, makeArtifact, makeItem, makeWeapon } from '../items/makeItem';
import { MATERIALS, type Material } from '../items/materials';
import { alike } from '../items/stacks';
import { ITEM_TEMPLATES } from '../items/templates';
import { makePotion, POTION_TEMPLATE, POTIONS } from '../magic/potions';
import { isUnlisted } from './market';

export interface Wanted {
  /** An example: its kind, material, powers and content are wanted. */
  readonly item: ItemRecord;
  /** The lowest quality, an index in QUALITIES. */
  readonly quality: number;
  /** The lowest condition, in percent. */
  readonly condition: number;
}

/** These have a rule of their own, or follow from the quality. */
const LOOSE: readonly (keyof ItemRecord)[] = [
  'made',
  'message',
  'enchantments',
  'customEnchantments',
  'enchantmentPoints',
  'nativeMaterialValue',
];
/** Fields that must be equal, including two of the state: orders are for fresh food and new candles. */
const EXACT = [
  ...fieldsThat('piece').filter((field) => !LOOSE.includes(field)),
  ...(['foodStage', 'burnsFor'] as const),
];

/** Whether an order can ask for powers, a quality and a condition. */
export const isGraded = (item: ItemRecord): boolean =>
  keepsCondition(item) && !isArrow(item) && !item.artifact;

/** Drops quality and condition for wares that have none, because no item could fill the order. */
export function wantedOf(item: ItemRecord, quality: number, condition: number): Wanted {
  return isGraded(item) ? { item, quality, condition } : { item, quality: 0, condition: 0 };
}

/** A spell must be the same; everything else may be stronger. */
const isAsStrong = (wanted: Enchantment, power: Enchantment): boolean =>
  power.type === wanted.type &&
  (POWERS[wanted.type]?.kind === 'cast' ? power.param === wanted.param : power.param >= wanted.param);

/** Condition in percent; 100 for items that do not wear. */
export const conditionOf = ({ currentCondition = 0, maxCondition }: ItemRecord): number =>
  maxCondition ? Math.floor((100 * currentCondition) / maxCondition) : 100;

/**
 * Whether an item fits an order. It may be of better quality and condition, but not enchanted if the order asks for a
 * plain one: nobody should give away an enchanted sword for the price of an iron one. A Masterwork's own enchantment is
 * part of its quality.
 */
export function fits({ item: example, quality, condition }: Wanted, item: ItemRecord): boolean {
  const { enchantments: asked = [] } = example;
  const { enchantments = [], customEnchantments: own = [] } = item;
  return (
    example.group === item.group &&
    example.templateIndex === item.templateIndex &&
    !item.unidentified &&
    EXACT.every((field) => alike(example[field], item[field])) &&
    (example.message === undefined || example.message === item.message) &&
    (asked.length > 0
      ? asked.every((wanted) => [...enchantments, ...own].some((power) => isAsStrong(wanted, power)))
      : enchantments.length === 0) &&
    (item.made?.quality ?? 0) >= quality &&
    conditionOf(item) >= condition
  );
}

/** Materials that this kind of item can be made of. */
export function materialsFor(item: Pick<ItemRecord, 'group' | 'templateIndex'>): readonly Material[] {
  if (item.group === 'Armor') return MATERIALS;
  return item.group === 'Weapons' && item.templateIndex !== ARROW
    ? MATERIALS.filter(({ weapon }) => weapon !== null)
    : [];
}

/** The same kind of item, made of another material. */
export function madeOf({ group, templateIndex }: ItemRecord, { armour, weapon }: Material): ItemRecord {
  return group === 'Armor' ? makeArmour(templateIndex, armour) : makeWeapon(templateIndex, weapon ?? 0);
}

/** An example of each kind in a group that can be ordered. */
export const waresOf = (group: ItemGroup): readonly ItemRecord[] =>
  ITEM_TEMPLATES.filter(
    (template) =>
      template.group === group &&
      !template.custom &&
      !isUnlisted({ ...template, templateIndex: template.index }),
  ).flatMap(({ index }) => {
    if (index === POTION_TEMPLATE) return POTIONS.map(({ key }) => makePotion(key));
    if (group === 'Artifacts') return [makeArtifact(index)];
    const plain = makeItem(index);
    const [material] = materialsFor(plain);
    return [material ? madeOf(plain, material) : plain];
  });

/** Kinds of powers that an ordered item may have. */
export const ORDERED_POWERS: readonly number[] = POWERS.flatMap(({ kind, price, side }, type) =>
  price === null || side !== null || kind === 'flag' ? [] : [type],
);
