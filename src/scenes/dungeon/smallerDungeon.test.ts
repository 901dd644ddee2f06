/*
 * Feeds dungeons of a given block count to smallerDungeon and compares the names and positions of
 * the blocks that remain.
 */
import { expect, it } from 'vitest';
import type { LocationRecord } from '../../assets/records';
import { smallerDungeon } from './smallerDungeon';

const [SOMEWHERE, SCOURG_BARROW] = [7, 0xc378];

/** Names of the blocks that are left of a dungeon with `count` blocks. */
function leftOf(count: number, locationId = SOMEWHERE, first = 'CRSTART.RDB'): string {
  const blocks = Array.from({ length: count }, (_, at) => ({
    name: at === 0 ? first : 'CRHALLS.RDB',
    x: 0,
    z: at,
    start: at === 0,
  }));
  const location = { mapTableData: { locationId }, dungeon: { blocks, waterLevel: null } };
  // The cast suffices because only these fields are read. A block exists here if its name starts
  // with CR.
  const smaller = smallerDungeon(location as unknown as LocationRecord, (name) => name.startsWith('CR'));
  return (smaller.dungeon?.blocks ?? []).map(({ name, x, z }) => `${name}@${x},${z}`).join(' ');
}

it('reduces a large dungeon to its first block with all sides closed, and keeps all others', () => {
  const small = 'CRSTART.RDB@0,0 CRGREAT3.RDB@-1,0 CRENDS0.RDB@0,1 CRENDS1.RDB@1,0';
  expect(leftOf(6)).toBe(small);
  const whole = (text: string) => text.split(' ').length;
  // Five blocks are still within the limit, the second case is a story place, and XXSTART would
  // need closing blocks such as XXGREAT3, which hasBlock denies.
  expect([leftOf(5), leftOf(6, SCOURG_BARROW), leftOf(6, SOMEWHERE, 'XXSTART.RDB')].map(whole)).toEqual([
    5, 6, 6,
  ]);
});
