/** Numbers of the sounds, as quests, scenes and the sound file use them. Foe voices are calculated: see `foeVoice`. */

export const SOUND = {
  Silence: 8,
  FireDaemon: 13,
  Thunder1: 92,
  Thunder2: 93,
  Thunder3: 94,
  Retch4: 267,
  Ugh2: 268,
  Agh4: 269,
  Agh3: 270,
  Agh2: 271,
  Oh1: 272,
  Agh1: 273,
  Screech: 274,
  Ah5: 275,
  Ack1: 276,
  Retch3: 277,
  Ah4: 278,
  Retch2: 279,
  Ugh1: 280,
  Ah3: 281,
  Ah2: 282,
  ScreamFemale2: 283,
  Ah1: 284,
  Hey: 285,
  GroanFemale: 286,
  ScreamFemale1: 287,
  GruntFemale: 288,
  Retch1: 289,
  CryFemale: 290,
  SwordBlock5: 291,
  SwordBlock4: 292,
  SwordDefend2: 293,
  SwordBlock3: 294,
  SwordBlock2: 295,
  SwordBlock1: 296,
  DaggerReady: 297,
  SwordDefend1: 298,
  SwordClang: 299,
  BirdWarbler: 300,
  BirdSong: 301,
  SurfShallow: 302,
  SurfDeep: 303,
  TalkingSofter: 304,
  TalkingSoft: 305,
  TalkingMedium: 306,
  TalkingLoud: 315,
  MealBackground: 316,
  TalkingBackground: 317,
  LaughterMedium: 318,
  LaughterLoud: 319,
  ClangMedium: 320,
  ClickMedium: 321,
  Hah: 327,
  NoiseEerieLoud: 328,
  NoiseEerieSoft: 329,
  WhistlingWind4: 330,
  WaterDripHigh: 331,
  WaterDripMedium: 332,
  SoulTrap: 333,
  WindMetallic: 334,
  DoorCreaking: 335,
  DoorSliding: 336,
  RattleMetallic: 337,
  WhistlingWind3: 338,
  WhistlingWind1: 339,
  WhistlingWind2: 340,
  IronGolem: 341,
  CoinsDrop: 342,
  Raven: 343,
  DoorSlamRemote: 344,
  LevelUpChoir: 345,
  SwordReady: 346,
  Pounding: 347,
  SwordClang2: 348,
  SpellBallLightning: 349,
  SpellFizzle: 350,
  SpellLightning: 351,
  SpellFirestorm: 352,
  SpellFireball: 353,
  SpellBlast: 354,
  SpellIceBolt: 355,
  SpellShock: 356,
  MagicSavingthrow: 357,
  MagicFizzle: 358,
  FootstepJump: 359,
  BowReady: 360,
  DoorSlam: 361,
  DoorOpen: 362,
  SpellFirebolt: 363,
  LevelUpGong: 364,
  HoofsWalk: 365,
  HoofsTrot: 366,
  WhinnyLoud: 367,
  BarkLoud: 368,
  MeowLoud: 369,
  Oink: 370,
  Moo: 371,
  RustlingRattle: 372,
  SwordSwingMiss: 373,
  BiteMiss: 374,
  Crickets: 375,
  BellTower: 376,
  BiteHit: 378,
  BlockBlow: 379,
  FistSmackDeep: 380,
  FistSmackHigh: 381,
  SwordSmack: 382,
  WolfHowl: 383,
  DeepGurgle: 384,
  MeowSoft: 385,
  Vengeance: 386,
  Halt: 11146,

  // Footsteps: two of each, for left and right
  StepGrass: 400,
  StepGrass2: 401,
  StepStone: 402,
  StepStone2: 403,
  StepWood: 404,
  StepWood2: 405,
  StepEarth: 406,
  StepEarth2: 407,
  StepSnow: 408,
  StepSnow2: 409,
  StepWater: 410,
  StepWater2: 411,
  Swim: 412,
  SplashLarge: 413,
  SplashSmall: 414,
  BodyFall: 415,
  Land: 416,

  // Added to a footstep by the ground and by armour, again two of each
  StepGravel: 500,
  StepGravel2: 501,
  StepSand: 502,
  StepSand2: 503,
  StepMud: 504,
  StepMud2: 505,
  StepTile: 506,
  StepTile2: 507,
  BootLeather: 508,
  BootLeather2: 509,
  BootChain: 510,
  BootChain2: 511,
  BootPlate: 512,
  BootPlate2: 513,
  SwayLeather: 514,
  SwayLeather2: 515,
  SwayChain: 516,
  SwayChain2: 517,
  SwayPlate: 518,
  SwayPlate2: 519,
  LandSoft: 520,
  LandStone: 521,
  LandWood: 522,
  LandWater: 523,
  WagonRoll: 524,
  HorseWhinny: 525,

  // Things
  LeverPull: 420,
  StoneGrinding: 421,
  ChestOpen: 422,
  DoorLocked: 423,
  DoorClose: 424,
  GateOpen: 425,
  PickUp: 426,
  PageTurn: 427,
  ButtonClick: 428,
  Eat: 429,
  Drink: 430,
  Anvil: 431,

  // Weapons
  DrawWeapon: 440,
  EquipMaceOrHammer: 441,
  SwingHighPitch: 442,
  SwingMediumPitch: 443,
  SwingLowPitch: 444,
  Parry1: 445,
  Parry2: 446,
  Parry3: 447,
  Parry4: 448,
  Parry5: 449,
  Parry6: 450,
  ArrowShoot: 451,
  ArrowHit: 452,
  HitFlesh: 453,
  HitArmor: 454,
  PlayerHurt: 455,

  // Ambient loops
  RainLoop: 460,
  WindLoop: 461,
  FireLoop: 462,
  WaterLoop: 463,
  CaveLoop: 464,
  TavernLoop: 465,
  TownLoop: 466,
  ForestLoop: 467,
  NightLoop: 468,
  SeaLoop: 469,
  UnderwaterLoop: 470,

  // Rooms of the story
  GreatBreath: 480,
  KettleSings: 481,

  // Further birds
  BirdTit: 490,
  BirdFinch: 491,
  BirdThrush: 492,
  BirdRobin: 493,
  BirdWren: 494,
  BirdOriole: 495,
} as const;
export type SoundName = keyof typeof SOUND;

/** Birds that sing by day. */
export const BIRDS: readonly number[] = Object.entries(SOUND).flatMap(([name, sound]) =>
  name.startsWith('Bird') ? [sound] : [],
);

/** The second take of a step has a number that is so much higher. */
const SECOND_TAKE = 200;

/** The numbers under which a sound is recorded: steps have two takes each. Other data folders may lack the second. */
export const takesOf = (sound: number): readonly number[] =>
  (sound >= SOUND.StepGrass && sound <= SOUND.StepWater2) ||
  (sound >= SOUND.StepGravel && sound <= SOUND.StepTile2)
    ? [sound, sound + SECOND_TAKE]
    : [sound];

/** The first take of a recording. */
export const firstTakeOf = (sound: number): number =>
  takesOf(sound - SECOND_TAKE).includes(sound) ? sound - SECOND_TAKE : sound;

/** Voices of foes, animals and people. */
export const isVoice = (sound: number): boolean =>
  sound >= 10000 ||
  (sound >= SOUND.Retch4 && sound <= SOUND.CryFemale) ||
  (sound >= SOUND.TalkingSofter && sound <= SOUND.LaughterLoud) ||
  (sound >= SOUND.WhinnyLoud && sound <= SOUND.Moo) ||
  [SOUND.Hah, SOUND.PlayerHurt, SOUND.MeowSoft, SOUND.Vengeance].some((voice) => voice === sound);

/** Blows, hoofs and doors: from the first to the last of each group. */
const VARYING: readonly (readonly [first: number, last: number])[] = [
  [SOUND.SwordBlock5, SOUND.SwordBlock1],
  [SOUND.SwordDefend1, SOUND.SwordClang],
  [SOUND.SwordClang2, SOUND.SwordClang2],
  [SOUND.DoorSlam, SOUND.DoorOpen],
  [SOUND.HoofsWalk, SOUND.HoofsTrot],
  [SOUND.SwordSwingMiss, SOUND.BiteMiss],
  [SOUND.BiteHit, SOUND.SwordSmack],
  [SOUND.DoorLocked, SOUND.GateOpen],
  [SOUND.SwingHighPitch, SOUND.PlayerHurt],
];

/** Whether a sound differs in pitch each time. Bells and spells do not. */
export const variesInPitch = (sound: number): boolean =>
  isVoice(sound) || VARYING.some(([first, last]) => sound >= first && sound <= last);

/** Sounds under the volume setting "Surroundings": every `…Loop`, and single sounds of the place. */
const SURROUNDINGS: ReadonlySet<number> = new Set([
  ...Object.entries(SOUND).flatMap(([name, sound]) => (name.endsWith('Loop') ? [sound] : [])),
  SOUND.Thunder1,
  SOUND.Thunder2,
  SOUND.Thunder3,
  ...BIRDS,
  SOUND.SurfShallow,
  SOUND.SurfDeep,
  SOUND.NoiseEerieSoft,
  SOUND.NoiseEerieLoud,
  SOUND.WaterDripHigh,
  SOUND.WaterDripMedium,
  SOUND.Raven,
  SOUND.Crickets,
  SOUND.BellTower,
  SOUND.WolfHowl,
]);

export const isOfSurroundings = (sound: number): boolean => SURROUNDINGS.has(sound);

/** The three sounds of a foe: from afar, close by, and when it strikes. */
export function foeVoice(foe: number, voice: 0 | 1 | 2): number {
  return 10000 + foe * 10 + voice;
}
