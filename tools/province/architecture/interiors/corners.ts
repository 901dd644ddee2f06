/** Groups of furniture that many houses share: a laid table, a sleeping corner, a kitchen. */

import type { Surface } from '../../catalogue';
import { onWall, type Room, type WallSide } from '../kit/rooms';
import { drawBox, drawColumn } from '../kit/shapes';
import type { Decor, FlatName } from '../stage';
import type { Furniture } from './furniture';
import type { InteriorBuilder } from './interiorBuilder';

type Loot = FlatName<'loot'>;

const MEAL: readonly Decor[] = ['plateOfFood', 'goblet', 'jug', 'bread', 'cheese', 'bottles'];

/** A table with seats on its long sides and things on it. */
export function laidTable(
  d: InteriorBuilder,
  room: Room,
  x: number,
  z: number,
  table: 'tableSmall' | 'tableSquare' | 'tableLong' | 'tableFeast',
  options: { readonly seat?: Furniture; readonly yaw?: number; readonly on?: readonly Decor[] } = {},
): void {
  const yaw = options.yaw ?? 0;
  const seat = options.seat ?? 'stool';
  d.stage.within([x, room.floor, z], yaw, () => {
    d.piece(table, [0, 0, 0]);
    const away = table === 'tableSquare' ? 0.95 : table === 'tableFeast' ? 0.95 : 0.78;
    const benches = seat === 'bench';
    const places =
      benches || table === 'tableSmall' || table === 'tableSquare'
        ? [0]
        : table === 'tableFeast'
          ? [-1.5, -0.5, 0.5, 1.5]
          : [-0.65, 0.65];
    for (const place of places) {
      d.piece(seat, [place, 0, -away], 0);
      d.piece(seat, [place, 0, away], Math.PI);
    }
    if (table === 'tableSquare') {
      d.piece(seat, [-away, 0, 0], Math.PI / 2);
      d.piece(seat, [away, 0, 0], -Math.PI / 2);
    }
    const things = options.on ?? MEAL.slice((Math.round(x * 3 + z) % 3) + 1).slice(0, 2);
    things.forEach((thing, index) => {
      d.stage.flat('decor', thing, [
        (index - (things.length - 1) / 2) * 0.5,
        0.78,
        0.06 * (index % 2 ? 1 : -1),
      ]);
    });
  });
}

const ALONG = { north: 'x', south: 'x', east: 'z', west: 'z' } as const;

/** Places a container against a wall. */
export function container(d: InteriorBuilder, room: Room, side: WallSide, at: number, name: Loot): void {
  const [x, y, z] = onWall(room, side, at);
  const off = 0.35;
  const out = { north: [0, -off], south: [0, off], east: [-off, 0], west: [off, 0] }[side] as [
    number,
    number,
  ];
  d.stage.flat('loot', name, [x + out[0], y, z + out[1]]);
}

/** A bed in a corner, with a chest at its foot, a light, and a marker for resting. */
export function sleepingCorner(
  d: InteriorBuilder,
  room: Room,
  headboard: WallSide,
  at: number,
  bed: 'bedPoor' | 'bedInn' | 'bedDouble' | 'bedRich',
  options: { readonly chest?: Loot; readonly rest?: boolean } = {},
): void {
  d.against(room, headboard, at, bed);
  const axis = ALONG[headboard];
  const middle = (room[axis][0] + room[axis][1]) / 2;
  // The bed's free side faces the middle of the room.
  const free = at < middle ? 1 : -1;
  const width = { bedPoor: 0.95, bedInn: 1.05, bedDouble: 1.5, bedRich: 1.7 }[bed];
  const beside = at + free * (width / 2 + 0.35);
  const [tx, ty, tz] = onWall(room, headboard, beside);
  const into = { north: [0, -1], south: [0, 1], east: [-1, 0], west: [1, 0] }[headboard] as [number, number];
  d.piece('bedside', [tx + into[0] * 0.25, ty, tz + into[1] * 0.25]);
  d.stage.lamp('candle', [tx + into[0] * 0.25, ty + 0.46, tz + into[1] * 0.25]);
  if (options.chest) container(d, room, headboard, beside + free * 0.85, options.chest);
  if (options.rest !== false) {
    d.stage.marker('rest', [tx + into[0] * 1.2, ty, tz + into[1] * 1.2], 0);
  }
}

/** Hearth, table and stores. The hearth stands in the middle of its wall. */
export function kitchen(d: InteriorBuilder, room: Room, hearth: WallSide, stores: WallSide): void {
  const axis = ALONG[hearth];
  const middle = (room[axis][0] + room[axis][1]) / 2;
  hearthFire(d, room, hearth, middle);
  const storesAxis = ALONG[stores];
  const from = room[storesAxis][0];
  const names: readonly Decor[] = ['barrel', 'sack', 'crate', 'basket'];
  const length = room[storesAxis][1] - from;
  for (let i = 0; i < Math.min(4, Math.floor(length / 0.9)); i++) {
    const [x, y, z] = onWall(room, stores, from + 0.45 + i * 0.75);
    const into = { north: [0, -0.4], south: [0, 0.4], east: [-0.4, 0], west: [0.4, 0] }[stores] as [
      number,
      number,
    ];
    d.stage.flat('decor', names[i]!, [x + into[0], y, z + into[1]]);
  }
}

/** A burning fireplace with something hanging above it. */
export function hearthFire(d: InteriorBuilder, room: Room, side: WallSide, at: number): void {
  d.against(room, side, at, 'fireplace');
  const [x, y, z] = onWall(room, side, at);
  const into = { north: [0, -0.42], south: [0, 0.42], east: [-0.42, 0], west: [0.42, 0] }[side] as [
    number,
    number,
  ];
  d.stage.flat('light', 'fireplace', [x + into[0], y + 0.1, z + into[1]]);
  // The light is in front of the hearth, or the mantelpiece would cast a shadow over the room.
  d.stage.light([x + into[0] * 2.6, y + 0.9, z + into[1] * 2.6], 8, [1, 0.6, 0.3], true);
}

/** Rows of pillars with a stone beam, from south to north. */
export function colonnade(
  d: InteriorBuilder,
  room: Room,
  rows: readonly number[],
  places: readonly number[],
  height: number,
  surface: Surface = 'marble',
): void {
  const radius = height / 14;
  const pillar = d.store.named(`pillar ${surface} ${height}`, (b) => {
    const foot = radius * 1.4;
    drawBox(b, surface, [-foot, 0, -foot], [foot, 0.35, foot], { hidden: ['bottom'] });
    drawColumn(b, surface, [0, 0], 0.35, height - 0.3, radius, { topRadius: radius * 0.88 });
    drawBox(b, surface, [-foot, height - 0.3, -foot], [foot, height, foot], { hidden: ['top'] });
  });
  const length = room.z[1] - room.z[0];
  const beam = d.store.named(`stone beam ${surface} ${length.toFixed(1)} ${height}`, (b) => {
    drawBox(b, surface, [-radius * 1.2, height, 0], [radius * 1.2, height + 0.55, length], {
      hidden: ['north', 'south'],
    });
  });
  for (const x of rows) {
    d.stage.model(beam, [x, room.floor, room.z[0]]);
    for (const z of places) d.stage.model(pillar, [x, room.floor, z]);
  }
}
