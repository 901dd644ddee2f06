/** Enchanting: capacity of items, points of each power, and price. */

import { fillPlaces, t, translate } from '../../text/textManager';
import { type Entity, RANGE, type SpellRecord } from '../entity';
import { POWERS, powerType } from '../items/artifacts';
import { equipItem, slotsFor } from '../items/equip';
import { type Enchantment, type ItemRecord, type ItemTemplate, mayPartWith } from '../items/item';
import { armourMaterial, weaponMaterial } from '../items/materials';
import { takeOut } from '../items/pack';
import { templateOf } from '../items/templates';
import { weaponKind } from '../items/weapons';
import { nameOf } from '../tableNames';
import { EFFECTS, suitsBlows } from './effects';
import { consumeSoulVessel, type Soul, soulIn } from './soulVessels';
import { type KnownSpell, SPELLS, spellOf } from './spells';

type TemplateLookup = (index: number) => ItemTemplate | undefined;

/** Enchantment points that an item can hold. */
export function itemEnchantmentPower(
  item: ItemRecord | null | undefined,
  lookup: TemplateLookup = templateOf,
): number {
  if (!item) throw new Error('itemEnchantmentPower: item is null');
  const template = lookup(item.templateIndex);
  const points = item.enchantmentPoints ?? template?.enchantmentPoints ?? 0;
  const armour = item.group === 'Armor' ? (armourMaterial(item.material)?.enchant ?? 0) : 0;
  if (template?.enchantmentPower) {
    return template.enchantmentPower(item, { enchantmentPoints: points, armorEnchantmentMultiplier: armour });
  }
  const multiplier = item.group === 'Weapons' ? (weaponMaterial(item.material)?.enchant ?? 0) : armour;
  return points + Math.floor(points * multiplier);
}

/** Enchantment points that a power needs; negative for a drawback. */
export function powerPoints({ type, param }: Enchantment): number {
  const power = POWERS[type];
  if (!power) return 0;
  const strength = power.kind === 'cast' ? (spellOf(param)?.price ?? 0) / 10 : param;
  return Math.ceil(strength * power.points);
}

const [STRIKES, HELD] = [powerType('CastWhenStrikes'), powerType('CastWhenHeld')];
/** These wear the item down, or repair it. One without a condition would cast for ever. */
const NEED_CONDITION: readonly number[] = [powerType('CastWhenUsed'), powerType('Mends')];

/** Whether a power suits an item: only weapons strike, and most powers work while the item is worn. */
export function powerFits(item: ItemRecord, type: number): boolean {
  if (type === STRIKES) return weaponKind(item) !== undefined;
  return slotsFor(item).length > 0 && (!NEED_CONDITION.includes(type) || (item.maxCondition ?? 0) > 0);
}

/** Whether an enchanter can do anything with an item. Gems and holy books have room for magic, but nobody wears them. */
export const isEnchantable = (item: ItemRecord): boolean =>
  mayPartWith(item) &&
  !item.enchantments &&
  !item.unidentified &&
  slotsFor(item).length > 0 &&
  itemEnchantmentPower(item) > 0;

/** Whether an item can cast a spell by this power. While it is worn, only effects with a duration do anything. */
function spellFits(type: number, { effects, rangeType }: SpellRecord): boolean {
  if (type === STRIKES) return suitsBlows({ effects });
  const rows = effects.map((effect) => EFFECTS[effect.type]);
  const lasts = type !== HELD || rows.every((row) => row?.figures.includes('d'));
  return lasts && rangeType === RANGE.self && rows.some((row) => row?.helps);
}

/** Known spells that fit a power. Those of the spell maker may have any name, also that of an artifact's spell. */
export const spellsFor = ({ spells }: Pick<Entity, 'spells'>, type: number): readonly KnownSpell[] =>
  SPELLS.filter(
    (spell) => spells.some(({ name, custom }) => !custom && name === spell.name) && spellFits(type, spell),
  );

const isUseless = ({ type, param }: Enchantment): boolean => {
  const spell = POWERS[type]?.kind === 'cast' ? spellOf(param) : undefined;
  return spell !== undefined && !spellFits(type, spell);
};

const sum = (powers: readonly Enchantment[], of: (power: Enchantment) => number) =>
  powers.reduce((total, power) => total + of(power), 0);

/** Price of a power in gold; drawbacks are free. */
const powerPrice = (power: Enchantment) => Math.max(0, powerPoints(power)) * (POWERS[power.type]?.price ?? 0);

/** State of the enchanter's window: an item, the chosen powers, and the price. */
export class ItemMaker {
  item: ItemRecord | null = null;
  powers: Enchantment[] = [];
  /** A trapped soul that is used up and increases the item's capacity. */
  soul: Soul | null = null;

  constructor(
    readonly customer: Entity,
    /** Percent that guild members pay less. */
    readonly discount = 0,
  ) {}

  get goldCost(): number {
    return Math.ceil((sum(this.powers, powerPrice) * (100 - this.discount)) / 100);
  }

  /** Drawbacks make room for at most as much as the item itself holds. */
  get pointsUsed(): number {
    const points = [...this.powers, ...(this.item?.enchantments ?? [])].map(powerPoints);
    const taken = points.reduce((total, one) => total + Math.max(0, one), 0);
    const given = points.reduce((total, one) => total + Math.max(0, -one), 0);
    return taken - Math.min(given, this.item ? itemEnchantmentPower(this.item) : 0);
  }

  /** Capacity of the item, with the soul. */
  get pointsOffered(): number {
    return itemEnchantmentPower(this.item) + (this.soul?.points ?? 0);
  }

  /** The customer's trapped souls, one of each kind. */
  get souls(): readonly Soul[] {
    const caught = this.customer.items.flatMap((item) => soulIn(item) ?? []);
    return caught.filter(({ kind }, place) => caught.findIndex((other) => other.kind === kind) === place);
  }

  /** Points used and offered: "12/40". Empty without an item. */
  get enchantmentCost(): string {
    return this.item ? fillPlaces('{0}/{1}', this.pointsUsed, this.pointsOffered) : '';
  }

  /** What a power takes of the item's capacity and of the customer's gold. */
  costOf(power: Enchantment): { readonly points: number; readonly gold: number } {
    return {
      points: powerPoints(power),
      gold: Math.ceil((powerPrice(power) * (100 - this.discount)) / 100),
    };
  }

  /** Whether the item can hold a power, and the customer pay it, at least with one of these strengths or spells. */
  isWithinReach(type: number, params: readonly number[]): boolean {
    return params
      .map((param) => this.costOf({ type, param }))
      .some(({ points, gold }) => points <= this.pointsOffered && gold <= this.customer.gold);
  }

  /** Why the item cannot be enchanted; null if it can. */
  refusal(): string | null {
    if (!this.item || this.powers.length === 0) return t('enchant.nothing');
    const { item } = this;
    if (this.powers.some((power) => isUseless(power) || !powerFits(item, power.type)))
      return t('enchant.noSpell');
    if (this.pointsUsed > this.pointsOffered) return t('enchant.tooMuch');
    return this.goldCost > this.customer.gold ? t('enchant.gold') : null;
  }

  /** Enchants one item of the stack. Returns it, or null if that was refused. */
  make(name?: string): ItemRecord | null {
    const { item, customer } = this;
    if (!item || this.refusal() || !customer.items.includes(item)) return null;
    const price = this.goldCost;
    if (this.soul && !consumeSoulVessel(customer.items, this.soul.kind)) return null;
    const slot = slotsFor(item).find((candidate) => candidate === item.equipSlot);
    const one = takeOut(customer, item, 1);
    if (!one) return null;
    customer.gold -= price;
    const made: ItemRecord = {
      ...one,
      name: name?.trim() || one.name,
      value: one.value + price,
      enchantments: [...(one.enchantments ?? []), ...this.powers],
    };
    customer.items.push(made);
    if (slot !== undefined) equipItem(customer, made, slot);
    this.item = null;
    this.powers = [];
    this.soul = null;
    return made;
  }
}

const templateOfPower = ({ words }: (typeof POWERS)[number]): string => words.replace('#', '{what}');

/** Descriptions of all powers with their translation keys. */
export const powerTexts = POWERS.map(
  (power) => [`enchant.power.${power.key}`, templateOfPower(power)] as const,
);

/** Description of a power in the player's language. */
export function powerWords({ type, param }: Enchantment): string {
  const power = POWERS[type];
  if (!power) return '';
  const strength = power.kind === 'cast' ? nameOf('spell', spellOf(param)?.name ?? '') : String(param);
  return translate(`enchant.power.${power.key}`, templateOfPower(power), { what: strength });
}
