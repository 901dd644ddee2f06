/*
 * Follows a mark from being put or loaded to its end on arrival. Each world gets its own emitter
 * for played time, and nothing reaches the compass before that emitter fires. One emitted second
 * is enough, as a new mark checks at the first tick.
 */
import { expect, it } from 'vitest';
import { Emitter } from '../../core/emitter';
import { MAP_PIXEL_METRES } from '../../core/units';
import { testWorld } from '../testWorld';
import { OwnMark } from './ownMark';

function markIn(body: readonly [number, number, number], wild: object | null = null) {
  const played = new Emitter<[seconds: number]>();
  const world = testWorld({
    played,
    body: { pos: body },
    controller: { mode: 'exterior' },
    streamer: {
      at: () => ({ wild }) as never,
      // A plain grid from the origin: pixel (3, 4) has its middle at 3.5 and 4.5 map pixels.
      pixelTranslation: (x: number, y: number) => [x * MAP_PIXEL_METRES, 0, y * MAP_PIXEL_METRES],
    },
    data: { maps: { getRegion: () => ({ storedName: 'Corvelline' }), getRegionIndex: () => 1 } },
  });
  const mark = new OwnMark(world);
  // A function, because the marks must be read after the tick that fills them.
  return { mark, played, shown: () => world.hud.compassMarks.all().flat() };
}

it('the compass leads to the marked place, also after loading, and the mark disappears on arrival', () => {
  const before = markIn([0, 0, 0]);
  before.mark.put({ x: 3, y: 4 });
  // The way through JSON shows that the section writes plain data which survives a save.
  const saved = JSON.parse(JSON.stringify(before.mark.section.write()));

  const away = markIn([0, 0, 0]);
  away.mark.section.load(saved);
  away.played.emit(1);
  expect(away.mark.place?.pixel).toEqual({ x: 3, y: 4 });
  expect(away.shown()).toEqual([
    { xz: [3.5 * MAP_PIXEL_METRES, 4.5 * MAP_PIXEL_METRES], mark: 'spot', a: 1 },
  ]);

  // A tenth of a map pixel from the middle, within the 250 metres of arrival. The height of 20
  // does not count.
  const there = markIn([3.4 * MAP_PIXEL_METRES, 20, 4.5 * MAP_PIXEL_METRES]);
  there.mark.section.load(saved);
  there.played.emit(1);
  expect(there.mark.place).toBeNull();
  expect(there.shown()).toEqual([]);
});

it('a marked camp is reached where journeys to it end, not in the middle of its map pixel', () => {
  // Lies 0.4 map pixels from the middle on both axes, too far to count as arrived if the distance
  // were taken to the middle.
  const arrival = [3.9 * MAP_PIXEL_METRES, 20, 4.1 * MAP_PIXEL_METRES] as const;
  const { mark, played } = markIn(arrival, { arrival });
  mark.put({ x: 3, y: 4 });
  played.emit(1);
  expect(mark.place).toBeNull();
});
