/*
 * Compares the table of dungeon walls with the themes, row by row and in the same order.
 */
import { expect, test } from 'vitest';
import source from '../../../../data/tables/dungeonWalls.csv?raw';
import { surfaceTexture } from '../../catalogue';
import { THEMES } from './themes';

test('the game knows the wall textures of every dungeon theme, which it replaces in other dungeons', () => {
  const rows = source.split('\n').filter((line) => /^\d/.test(line));
  const walls = Object.entries(THEMES).map(([kind, { look, made }]) => {
    const { textureArchive, textureRecord } = surfaceTexture(look.wall);
    const wall = `${textureArchive}_${textureRecord}`;
    return made === 'built' ? `${kind},${wall},-` : `${kind},-,${wall}`;
  });
  // The second column is cut out before comparing, as themes have no counterpart: `7,abc,12_3,-`
  // becomes `7,12_3,-`.
  expect(rows.map((row) => row.replace(/,[^,]*/, ''))).toEqual(walls);
});
