/** The 27 equipment slots. The first seven are the body parts that a blow can hit. */

export const SLOT = {
  Head: 0,
  RightArm: 1,
  LeftArm: 2,
  ChestArmor: 3,
  Gloves: 4,
  LegsArmor: 5,
  Feet: 6,
  RightHand: 7,
  LeftHand: 8,
  ChestClothes: 9,
  LegsClothes: 10,
  Cloak: 11,
  Belt: 12,
  Armbands: 13,
  Amulet0: 14,
  Amulet1: 15,
  Ring0: 16,
  Ring1: 17,
  Bracelet0: 18,
  Bracelet1: 19,
  Bracer0: 20,
  Bracer1: 21,
  Mark0: 22,
  Mark1: 23,
  Charm0: 24,
  Charm1: 25,
  Underclothes: 26,
} as const;
export type EquipSlot = (typeof SLOT)[keyof typeof SLOT];
export const SLOT_COUNT = 27;

const PAIRS = {
  Amulet: [SLOT.Amulet0, SLOT.Amulet1],
  Ring: [SLOT.Ring0, SLOT.Ring1],
  Bracelet: [SLOT.Bracelet0, SLOT.Bracelet1],
  Bracer: [SLOT.Bracer0, SLOT.Bracer1],
  Mark: [SLOT.Mark0, SLOT.Mark1],
  Charm: [SLOT.Charm0, SLOT.Charm1],
} as const;

/** Where an item is worn or held: values of the column `worn` in items.csv. */
export type WornAt = keyof typeof SLOT | keyof typeof PAIRS;
export const WORN_AT = Object.keys({ ...SLOT, ...PAIRS }) as readonly WornAt[];
export const slotsAt = (place: WornAt): readonly EquipSlot[] =>
  place in PAIRS ? PAIRS[place as keyof typeof PAIRS] : [SLOT[place as keyof typeof SLOT]];

/** Armour slots from head to feet. */
export const BODY_SLOTS = [
  SLOT.Head,
  SLOT.RightArm,
  SLOT.LeftArm,
  SLOT.ChestArmor,
  SLOT.Gloves,
  SLOT.LegsArmor,
  SLOT.Feet,
] as const;

/** Drawing order on the paperdoll, from the innermost layer to the outermost. */
export const DRAWING_ORDER = [
  SLOT.Underclothes,
  SLOT.LegsClothes,
  SLOT.ChestClothes,
  SLOT.Feet,
  SLOT.LegsArmor,
  SLOT.ChestArmor,
  SLOT.RightArm,
  SLOT.LeftArm,
  SLOT.Gloves,
  SLOT.Belt,
  SLOT.Amulet0,
  SLOT.Cloak,
  SLOT.Head,
  SLOT.RightHand,
  SLOT.LeftHand,
] as const;
