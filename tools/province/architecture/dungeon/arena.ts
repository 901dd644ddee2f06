/**
 * The dungeon block of the arena under the city: the fighting pit with its stands, the fighters' hall, and prison
 * cells.
 */

import type { DungeonBlock } from '../../../../src/assets/records';
import { DUNGEON } from '../../../../src/core/codes/places';
import type { Room, WallSide } from '../kit/rooms';
import { drawBox } from '../kit/shapes';
import type { ModelStore, Person } from '../stage';
import { DungeonBuilder } from './dungeonBuilder';
import { THEMES, type Theme } from './themes';

/** The game looks the block up by this name. */
const ARENA = 'ARENAPIT.RDB';

/**
 * Whatever is not replaced here, such as `made`, stays that of the human stronghold. `look` and
 * `clutter` are replaced whole, not merged.
 */
const THEME: Theme = {
  ...THEMES[DUNGEON.HumanStronghold],
  code: 'AREN',
  look: { wall: 'castleStone', floor: 'flagstones', ceiling: 'dungeonCeiling', trim: 'ashlar' },
  clutter: ['weaponRack', 'barrel', 'armourStand', 'bucket'],
};

const HOUSE: readonly Person[] = [
  'drinkerMan',
  'nobleWoman',
  'farmerMan',
  'oldWoman',
  'bardMan',
  'scholarMan',
  'servantWoman',
  'drinkerWoman',
  'boy',
];
/**
 * Height of the stands' floor. The people and both openings of a stand are measured from it, so
 * they move together.
 */
const LOWEST_SEAT = 3;

/** A balcony above the pit, full of spectators. */
function stand(
  d: DungeonBuilder,
  sand: Room,
  side: WallSide,
  x: Room['x'],
  z: Room['z'],
  at: number,
  first: number,
): void {
  const seats = d.room(x, z, { floor: LOWEST_SEAT, height: 3.4 });
  const upright = side === 'east' || side === 'west';
  const [from, to] = upright ? z : x;
  // Leaves 0.7 of wall at both ends of the opening: a stand from 19 to 37 gets one of 16.6.
  const width = to - from - 1.4;
  const inwards = ({ east: 'west', west: 'east', north: 'south', south: 'north' } as const)[side];
  // The wall is cut twice, once for each room, and each height counts from that room's own floor:
  // 3.9 above the sand is 0.9 above the seats. The two cuts must agree, or the view would be
  // blocked.
  d.hollow.opening(sand, side, { at, above: LOWEST_SEAT + 0.9, width, height: 2.2 });
  d.hollow.opening(seats, inwards, { at, above: 0.9, width, height: 2.2 });
  // The side of the stand that faces the pit; `into` points from there away from the sand, so that
  // the second row is behind the first.
  const edge = { east: x[0], west: x[1], north: z[0], south: z[1] }[side];
  const into = side === 'east' || side === 'north' ? 1 : -1;
  for (let row = 0; row < 2; row++) {
    // A width of 16.6 gives nine seats, at 1.4 to 15 from the stand's end. The second row is
    // shifted by 0.8, about half a seat, to show between the heads of the first.
    for (let seat = 0; seat < Math.floor(width / 1.7); seat++) {
      const along = from + 1.4 + seat * 1.7 + row * 0.8;
      const away = edge + into * (0.9 + row * 1.5);
      const place = upright ? ([away, along] as const) : ([along, away] as const);
      // Nine people and steps of two: a row of nine seats shows nobody twice. Another length of
      // the list, such as an even one, would repeat people within a row.
      const who = HOUSE[(first + seat * 2 + row * 5) % HOUSE.length]!;
      d.stage.flat('people', who, [place[0], LOWEST_SEAT + row * 0.35, place[1]]);
    }
  }
}

export function buildArena(store: ModelStore): DungeonBlock {
  const d = new DungeonBuilder(store, 'arena', THEME);
  const sand = d.room([16, 36], [18, 38], {
    height: 7,
    vault: 3,
    look: { ...THEME.look, wall: 'ashlar', floor: 'strawFloor' },
  });
  const hall = d.room([17, 35], [7, 17.4], { height: 3.8 });
  d.arch(hall, sand, 3);
  d.entrance(hall, 'south', 26, 'doorIron', { width: 1.8, height: 2.6 });
  stand(d, sand, 'east', [36, 40.4], [19, 37], 28, 0);
  stand(d, sand, 'west', [11.6, 16], [19, 37], 28, 3);
  stand(d, sand, 'north', [17, 35], [38, 42.4], 26, 6);
  // Its origin is at the lower edge of the cloth. The pole covers the top of the cloth, so that
  // face is left out.
  const banner = store.named('arena banner', (b) => {
    drawBox(b, 'woodDark', [-0.8, 2.5, -0.05], [0.8, 2.6, 0.05]);
    drawBox(b, 'clothRed', [-0.7, 0, -0.02], [0.7, 2.5, 0.02], { hidden: ['top'] });
  });
  // Half the pole's depth from the walls at 18 and 38, so the pole touches them. The banners end
  // at 3.1, below the stand's opening at 3.9.
  for (const x of [19, 33]) {
    d.stage.model(banner, [x, 0.5, 37.95]);
    d.stage.model(banner, [x, 0.5, 18.05]);
  }
  for (const at of [21, 35]) for (const side of ['east', 'west'] as const) d.torch(sand, side, at);
  for (const at of [18, 34]) d.torch(sand, 'north', at);
  d.stage.light([26, 6.4, 28], 17, [1, 0.86, 0.62]);
  // Starting positions of the player and of the opponent.
  d.stage.marker('quest', [26, 0, 21], 0);
  d.stage.marker('quest', [26, 0, 35], Math.PI);

  d.light(hall, 18, 8);
  d.light(hall, 34, 16.4);
  for (const x of [20, 32]) d.piece('bench', [x, 0, 12], Math.PI / 2);
  d.piece('tableLong', [23, 0, 9.6]);
  d.scatter(hall, [
    [17.8, 16.6],
    [34.2, 8],
    [30.4, 8],
    [21, 16.6],
  ]);
  const cell = d.room([11, 16.7], [7, 12], { height: 2.8, look: { ...THEME.look, floor: 'strawFloor' } });
  // The door's place, 9.4, has to lie within the z range of both rooms: 7 to 12 for the cell, 7 to
  // 17.4 for the hall.
  d.hang(cell, hall, { at: 9.4, leaf: 'doorIron' });
  d.piece('bedPoor', [11, 0, 9.6], Math.PI / 2);
  d.stage.marker('rest', [12.6, 0, 8], 0);
  d.stage.marker('start', [14.4, 0, 9.4], Math.PI / 2);
  d.lamp(cell, 'candle', 16, 11.4, 0);
  return { name: ARENA, scene: d.finish() };
}
