/** Size and movement of the player's body, in metres and seconds. */

export const RADIUS = 0.32;
export const STAND_HEIGHT = 1.8;
export const CROUCH_HEIGHT = 1.05;
/** Distance from the top of the head to the eye. */
export const EYE_BELOW_TOP = 0.14;
/** Taller bodies have to bend under ordinary doors. Up to here the eye is not above a normal body. */
export const TALL = STAND_HEIGHT + EYE_BELOW_TOP;

/** Highest step that needs no jump. */
export const STEP = 0.42;
/** How far down the feet follow the ground without falling, as on stairs. */
export const FOLLOW_DOWN = 0.45;
/** Smallest upward component of a surface normal on which the body can stand: slopes up to 52 degrees. */
export const WALKABLE = 0.61;

export const WALK_SPEED = 3.1;
export const RUN_SPEED = 6;
export const SNEAK_SPEED = 1.7;
export const CROUCH_SPEED = 1.5;
export const SWIM_SPEED = 2.4;

/** Stronger than on Earth, so that a jump feels quick. */
export const GRAVITY = 17;
/** Gives a jump of about one metre. */
export const JUMP_SPEED = 5.9;
export const MAX_FALL_SPEED = 45;

/** Depth from which the body swims. */
export const SWIM_DEPTH = 1.25;
/** With water walking, the body rises at WATER_WALK_RISE_SPEED metres per second if it is less than WATER_WALK_DEPTH deep. */
export const WATER_WALK_DEPTH = 2;
export const WATER_WALK_RISE_SPEED = 3;
/** Metres below a levitating body within which an object, such as the deck of a ship, counts as under it. */
export const HOVER_REACH = 30;
/** Depth of the feet when floating. */
export const FLOAT_DEPTH = 1.45;

/** Rate at which the speed approaches the wished one, while moving and when stopping. */
export const GRIP = {
  ground: { going: 13, idle: 17 },
  air: { going: 4, idle: 0.3 },
  water: { going: 5, idle: 5 },
  weightless: { going: 6, idle: 6 },
} as const;
export const SWIM = {
  /** Factor on the speed when running. */
  hurry: 1.35,
  /** View pitch in radians from which the player dives, and seconds of upward movement after a jump. */
  divesFrom: 0.35,
  kick: 0.2,
  /** Upward speed for each metre below the floating depth, and its maximum. */
  buoyancy: 2.5,
  bobs: 1.5,
  /** Deeper than this below the floating depth, an idle body rises slowly at `drifts` metres per second. */
  shallow: 0.9,
  drifts: 0.35,
} as const;

/**
 * Between two steep surfaces: movement per step below which the body counts as stuck, and seconds until it may jump or
 * is moved back.
 */
export const WEDGED = { moves: 0.004, mayJump: 0.4, givesUp: 3 } as const;

/** A body is pinned if it stays within `within` metres although it has tried each direction for `seconds`. */
export const PINNED = { within: 0.4, seconds: 0.5 } as const;
