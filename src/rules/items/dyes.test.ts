/*
 * Recolours a picture of a single pixel in each case and compares its colour index, covering the
 * ramp a dye replaces, the shift in shade and the pixels it must leave alone.
 */
import { expect, test } from 'vitest';
import { CLOTH_RAMP, METAL_RAMP, RAMP, SHADES } from '../../core/codes/ramps';
import { DYES, dyePicture } from './dyes';

/**
 * `dyePicture` undoes this sum with a division and a remainder by SHADES.
 */
const at = (ramp: number, shade: number): number => ramp * SHADES + shade;
const MASK = 255;

// Black is one shade lighter, so shade 15 would become 16, but the limit of SHADES - 2 makes it
// 14. BlackWood replaces wood instead of cloth and turns shade 6 into 7.
test.each([
  {
    dye: DYES.Red,
    of: at(CLOTH_RAMP, 6),
    gives: at(RAMP.red, 6),
    what: 'cloth takes the dye and keeps its shade',
  },
  {
    dye: DYES.Red,
    of: at(METAL_RAMP, 6),
    gives: at(METAL_RAMP, 6),
    what: 'a buckle on a red shirt stays steel',
  },
  {
    dye: DYES.Ebony,
    of: at(CLOTH_RAMP, 6),
    gives: at(CLOTH_RAMP, 6),
    what: 'the strap of an ebony shield stays cloth',
  },
  {
    dye: DYES.Black,
    of: at(CLOTH_RAMP, 15),
    gives: at(RAMP.dark, 14),
    what: 'the lightest black is not the mask',
  },
  {
    dye: DYES.BlackWood,
    of: at(RAMP.wood, 6),
    gives: at(RAMP.dark, 7),
    what: 'a famous staff does not look like a plain one',
  },
  { dye: DYES.White, of: MASK, gives: MASK, what: 'transparent pixels stay transparent' },
  {
    dye: DYES.Unchanged,
    of: at(CLOTH_RAMP, 6),
    gives: at(CLOTH_RAMP, 6),
    what: 'an artifact keeps its own colours',
  },
])('$what', ({ dye, of, gives }) => {
  const picture = { width: 1, height: 1, data: Uint8Array.of(of), palette: null };
  expect(dyePicture(picture, dye).data?.[0]).toBe(gives);
});
