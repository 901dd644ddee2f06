/** The 27 places where one wears or holds something. The first seven are the parts of the body that a blow strikes. */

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

/** What lies over what on the paperdoll, from the skin outwards. */
export const OUTWARDS = [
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
