/** Measures of the player's body and how it moves, in metres and seconds. */

export const RADIUS = 0.32;
export const STAND_HEIGHT = 1.8;
export const CROUCH_HEIGHT = 1.05;
/** Whoever is taller bends down where doors are made for men. */
export const TALL = 2.1;
/** The eye lies this far below the top of the head. */
export const EYE_BELOW_TOP = 0.14;

/** The highest step that is climbed without a jump. */
export const STEP = 0.42;
/** How far the feet follow ground that falls away, as on stairs that lead down. */
export const FOLLOW_DOWN = 0.45;
/** Upward part of a face's normal from which on one can stand on it: slopes up to 52 degrees. */
export const WALKABLE = 0.61;

export const WALK_SPEED = 3.1;
export const RUN_SPEED = 6;
export const SNEAK_SPEED = 1.7;
export const CROUCH_SPEED = 1.5;
export const SWIM_SPEED = 2.4;

/** Stronger than the Earth's, so that a jump feels quick and not like floating. */
export const GRAVITY = 17;
/** Takes one about a metre high. */
export const JUMP_SPEED = 5.9;
export const FASTEST_FALL = 45;

/** Water this deep carries the body. */
export const SWIM_DEPTH = 1.25;
/** Whoever walks on water is lifted from this depth, and how fast. */
export const BORNE_DEPTH = 2;
export const BORNE_UP = 3;
/** How deep the feet of someone lie who floats at rest. */
export const FLOAT_DEPTH = 1.45;

/** How quickly a speed becomes the wished one: soon on firm ground, sooner still to a stop, hardly in the air. */
export const GRIP = {
  ground: { going: 13, idle: 17 },
  air: { going: 4, idle: 0.3 },
  water: { going: 5, idle: 5 },
  weightless: { going: 6, idle: 6 },
} as const;
export const SWIM = {
  /** Times the usual speed for whoever would run. */
  hurry: 1.35,
  /** Radians from the level at which a look means to dive, and seconds for which a jump kicks upwards. */
  divesFrom: 0.35,
  kick: 0.2,
  /** Metres a second upwards for each metre too deep, and the most of it. */
  buoyancy: 2.5,
  bobs: 1.5,
  /** From so far below its floating depth a still body drifts up slowly. */
  shallow: 0.9,
  drifts: 0.35,
} as const;

/** Between two steep faces: metres a step below which the body hangs, and seconds until it may jump or is taken back. */
export const WEDGED = { moves: 0.004, mayJump: 0.4, givesUp: 3 } as const;
