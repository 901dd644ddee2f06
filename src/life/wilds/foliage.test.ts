/*
 * Checks that the first minute of each month falls in the expected season, and that summer plants
 * are recoloured by kind of plant. The recolouring cases share one picture of three pixels: a
 * sunlit leaf, a transparent pixel and the darkest leaf. Each case sends it through the archive
 * numbering and then through TurnedPlants, so only the record number and the season decide the new
 * colours.
 */
import { expect, it } from 'vitest';
import { MASK_INDEX, type TextureArchive } from '../../assets/records';
import { MINUTES_PER_DAY } from '../../core/clock';
import { CLIMATE } from '../../core/codes/places';
import { RAMP, SHADES } from '../../core/codes/ramps';
import { natureArchive } from '../../core/codes/textures';
import { FIRST_BUSH, FIRST_ROCK, FIRST_TREE } from '../../core/codes/trees';
import { DAYS_PER_MONTH } from '../../land/weather/season';
import { uncoated } from '../towns/coats';
import { foliageAt, plantArchive, TurnedPlants, turnedBy } from './foliage';

// Months count from 0, so spring covers months 2 to 4 and autumn months 8 to 10. The samples are
// the first minute of each month, where an error of one in a limit shows.
it('has four seasons in a year', () => {
  const year = Array.from({ length: 12 }, (_, month) => foliageAt(month * DAYS_PER_MONTH * MINUTES_PER_DAY));
  expect(year.join(' ')).toBe(
    'winter winter spring spring spring summer summer summer autumn autumn autumn winter',
  );
});

it.each([
  ['an apple tree blooms in spring', FIRST_TREE, 'spring', RAMP.cream],
  ['a birch is golden in autumn', FIRST_TREE + 2, 'autumn', RAMP.gold],
  ['a beech is brown in autumn', FIRST_TREE + 4, 'autumn', RAMP.brick],
  ['a spruce stays green', FIRST_TREE + 3, 'autumn', RAMP.grass],
  ['a bush turns', FIRST_BUSH + 1, 'autumn', RAMP.brick],
  ['a mossy rock does not', FIRST_ROCK, 'autumn', RAMP.grass],
] as const)('%s', (_, record, season, ramp) => {
  // Shade 9 is above the limit of 7 for sunlit leaves, so this pixel takes the second ramp of a
  // plant's colours.
  const leaf = RAMP.grass * SHADES + 9;
  const darkest = RAMP.grass * SHADES;
  const picture = { width: 3, height: 1, data: Uint8Array.of(leaf, MASK_INDEX, darkest), palette: null };
  const summer: TextureArchive = {
    archive: natureArchive(CLIMATE.Woodlands, 'summer'),
    recordCount: 32,
    // The same picture serves every record number, so differing results come from the choice of
    // colours alone.
    getRecord: () => ({ frames: [picture], framesPerSecond: 0, worldWidth: 1, worldHeight: 1, glows: false }),
  };
  // The coated number must split back into the summer archive and a coat that names the season,
  // otherwise the textures to recolour could not be found.
  const { archive, coat } = uncoated(plantArchive(CLIMATE.Woodlands, season));
  expect([archive, turnedBy(coat)]).toEqual([summer.archive, season]);
  // TurnedPlants works out the climate from the summer archive's number, which is why the fixture
  // carries a real one.
  const [turned] = new TurnedPlants(summer, season).getRecord(record).frames;
  // Dividing an index by SHADES gives its ramp, and the remainder is its shade. The mask has to
  // come through unchanged, or the transparent parts would be painted.
  expect([Math.floor(turned!.data![0]! / SHADES), turned!.data![1]]).toEqual([ramp, MASK_INDEX]);
  // Shaded leaves stay dark.
  expect(turned!.data![2]! % SHADES).toBeLessThan(3);
});
