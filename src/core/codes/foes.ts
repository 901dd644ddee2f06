/**
 * Numbers of the foes. Creatures (0 to 43) keep their level; human foes (128 to 145) grow with the player.
 */
export const FOE = {
  GiantRat: 0,
  Imp: 1,
  Spriggan: 2,
  GiantBat: 3,
  GrizzleyBear: 4,
  SabretoothTiger: 5,
  Spider: 6,
  Orc: 7,
  Centaur: 8,
  Werewolf: 9,
  Nymph: 10,
  Slaughterfish: 11,
  OrcSergeant: 12,
  Harpy: 13,
  Wereboar: 14,
  SkeletalWarrior: 15,
  Giant: 16,
  Zombie: 17,
  Ghost: 18,
  Mummy: 19,
  GiantScorpion: 20,
  OrcShaman: 21,
  Gargoyle: 22,
  Wraith: 23,
  OrcWarlord: 24,
  FrostDaedra: 25,
  FireDaedra: 26,
  Daedroth: 27,
  Vampire: 28,
  DaedraSeducer: 29,
  AncientVampire: 30,
  DaedraLord: 31,
  Lich: 32,
  AncientLich: 33,
  DragonlingSouless: 34,
  FireAtronach: 35,
  IronAtronach: 36,
  FleshAtronach: 37,
  IceAtronach: 38,
  Horse: 39,
  Dragonling: 40,
  Dreugh: 41,
  Lamia: 42,
  SeaSerpent: 43,
  Mage: 128,
  Spellsword: 129,
  BattleMage: 130,
  Sorceror: 131,
  Healer: 132,
  Nightblade: 133,
  Bard: 134,
  Burglar: 135,
  Rogue: 136,
  Acrobat: 137,
  Thief: 138,
  Assassin: 139,
  Monk: 140,
  Archer: 141,
  Ranger: 142,
  Barbarian: 143,
  Warrior: 144,
  Knight: 145,
} as const;

/** Foes that are women, in their figures and in texts. */
const WOMEN: readonly number[] = [
  FOE.Spriggan,
  FOE.Nymph,
  FOE.Harpy,
  FOE.DaedraSeducer,
  FOE.Lamia,
  FOE.Sorceror,
  FOE.Healer,
  FOE.Acrobat,
  FOE.Assassin,
  FOE.Ranger,
];
export const isWomanFoe = (id: number): boolean => WOMEN.includes(id);

export const FIRST_HUMAN_FOE = 128;

export function isHumanFoe(id: number): boolean {
  return id >= FIRST_HUMAN_FOE;
}

/** Values of a dungeon marker that names no foe: any foe that suits the dungeon, or its master. */
export const FOE_OF_PLACE = -1;
export const MASTER_OF_PLACE = -2;
