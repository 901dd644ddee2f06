/*
 * Chases a herd towards a long wall and checks that no animal gets through it. The ground and the
 * wall are real collision shapes, while the rest of the world is faked. Herds moves the figures
 * that the fake renderer hands out, so the test reads the animals' paths from their positions.
 */
import { expect, it } from 'vitest';
import { CLIMATE } from '../../core/codes/places';
import { Emitter } from '../../core/emitter';
import { herdsOn } from '../../life/wilds/herds';
import { HeightField } from '../../physics/heightField';
import { SolidWorld } from '../../physics/solidWorld';
import { boxMesh } from '../../scenes/foes/testFights';
import { testWorld } from '../testWorld';
import { Herds } from './herds';

const NOON = 12 * 60;

it('animals run around rocks and walls, not through them', async () => {
  // Takes the first map pixel in the row that has a herd at noon, so the test does not depend on
  // one fixed place.
  const px = [1, 2, 3, 4, 5, 6, 7, 8].find((x) => herdsOn(x, 5, CLIMATE.Desert, NOON).length > 0)!;
  const herd = herdsOn(px, 5, CLIMATE.Desert, NOON)[0]!;
  const collider = new SolidWorld();
  collider.addGround(
    'ground',
    new HeightField({ cells: 1, cellSize: 2000, height: () => 10 }, -500, 0, -500),
  );
  // A long wall in the west of the herd. The player comes from the east.
  const wall = boxMesh([herd.x - 32, 9, -500], [herd.x - 30, 14, 1500]);
  collider.addMesh('wall', wall.positions, wall.indices, [1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1]);
  // The player starts 100 m away: near enough for the herd to be added, which ends at 230 m.
  const pos: [number, number, number] = [herd.x + 100, 10, herd.z];
  const played = new Emitter<[number]>();
  const figures: { position: number[] }[] = [];
  const world = testWorld({
    played,
    departing: new Emitter(),
    origin: { register: () => () => {} },
    clock: { worldMinutes: NOON },
    body: { pos, crouching: false },
    data: {
      maps: { locationAt: () => null, getClimateIndex: (x) => (x === px ? CLIMATE.Desert : CLIMATE.Sea) },
    },
    streamer: { current: { x: px, y: 5 }, isReadyAt: () => true, pixelTranslation: () => [0, 0, 0] },
    renderer: {
      createFigure: () => {
        const figure = { position: [0, 0, 0], release: () => {} };
        figures.push(figure);
        return figure as never;
      },
    },
    controller: {
      mode: 'exterior',
      left: new Emitter(),
      visit: { after: async (_: unknown, then: () => void) => then() } as never,
      scene: { stage: { collider: collider as never, art: { showArchives: async () => {} } } },
    },
  });
  new Herds(world);
  played.emit(3);
  await new Promise((done) => setTimeout(done));
  expect(figures.length).toBeGreaterThan(0);
  for (let step = 0; step < 600; step++) {
    // Keeps the player 8 m east of the westernmost animal. Animals flee directly away, give or
    // take a small random angle, so this drives them west for 600 steps of 0.05 s, or 30 s.
    pos[0] = Math.min(...figures.map(({ position }) => position[0]!)) + 8;
    played.emit(0.05);
  }
  // The wall's near face is at herd.x - 30, and animals start less than 14 m from the herd's
  // middle, so all begin east of it.
  for (const { position } of figures) expect(position[0]).toBeGreaterThan(herd.x - 30);
});
