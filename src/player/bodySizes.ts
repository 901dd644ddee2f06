/** Measures of the player's body and how it moves, in metres and seconds. */

export const RADIUS = 0.32;
export const STAND_HEIGHT = 1.8;
export const CROUCH_HEIGHT = 1.05;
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
/** Share of the full speed when walking backwards. */
export const BACKWARDS = 0.8;

/** Stronger than the Earth's, so that a jump feels quick and not like floating. */
export const GRAVITY = 17;
/** Takes one about a metre high. */
export const JUMP_SPEED = 5.9;
export const FASTEST_FALL = 45;

/** Water this deep carries the body. */
export const SWIM_DEPTH = 1.25;
/** How deep the feet of someone lie who floats at rest. */
export const FLOAT_DEPTH = 1.45;
