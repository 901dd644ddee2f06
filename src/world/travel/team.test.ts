/*
 * Runs a `Team` against stubbed worlds to check where a waiting or following horse ends up. The
 * first test loads no figure, so only the periodic sync can move the recorded position, which is
 * read back through `distanceTo`. The second lets a figure load and collects the feet handed to
 * the stage while the ground goes from missing to loaded.
 */
import { expect, it } from 'vitest';
import { mapPixelOrigin, metresFromUnits, type Vec3 } from '../../core/units';
import { makeByName } from '../../rules/items/makeItem';
import { command, freshTransport, leaveHorse } from '../../rules/property/transport';
import type { Creature } from '../../scenes/people/creatures';
import { testWorld } from '../testWorld';
import { Team, type TeamHost } from './team';

// The horse starts at the pixel's origin and the player stands 300 m along x. So 300 means the
// record was left alone, and 0 that the sync wrote the player's position into it.
it.each([
  { told: 'follows', follow: true, on: 'boat:1', away: 0 },
  { told: 'waits', follow: false, on: 'boat:1', away: 300 },
  { told: 'follows', follow: true, on: 'wayside:5,5', away: 300 },
  { told: 'follows', follow: true, on: 'a raided ship', away: 0, isRaided: true },
])('a horse that $told is $away m from a player who stands on $on', ({ follow, on, away, isRaided }) => {
  const raycastHit = () => ({ dist: 2, normal: [0, 1, 0] as const, key: on, back: false });
  const origin = mapPixelOrigin(5, 5);
  const world = testWorld({
    player: { items: [makeByName('Horse')] },
    body: { pos: [300, 0, 0] },
    controller: {
      mode: 'exterior',
      outsidePosition: [300, 0, 0],
      scene: { waterAt: () => 0, stage: { collider: { raycastHit } } },
    },
    groundHeight: (x) => (x > 10 ? -20 : 1),
    streamer: {
      current: { x: 5, y: 5 },
      pixelTranslation: () => [0, 0, 0],
      // Must undo `toWorld`, or a position written by the sync would not read back as 0 m away.
      localFromWorld: (x, z) => [metresFromUnits(x - origin.x), metresFromUnits(z - origin.z)],
    },
  });
  // Gives `afloat.first()` a result, which the sync asks for when the player's own spot does not
  // count as deep.
  if (isRaided) world.sea.afloat.answer('voyage', () => true);
  const record = freshTransport();
  leaveHorse(record, origin.x, origin.z, 0);
  command(record, follow);
  // Without `persistence` no figure is loaded.
  const host = { record, transport: 'Foot', wishes: { persistence: false } } as unknown as TeamHost;
  const team = new Team(world, host);
  // The countdown starts at 0, so the first update already syncs.
  team.update(1);
  expect(team.distanceTo(record.HorseWorldX, record.HorseWorldZ)).toBeCloseTo(away);
});

it('a horse that waits where the land is not loaded yet stands on it later, not below', async () => {
  const [origin, land] = [mapPixelOrigin(5, 5), { isLoaded: false }];
  const feet: Vec3[] = [];
  const figure = { release: () => {} };
  const stage = {
    art: { showArchives: async () => {}, renderer: { createFigure: () => figure } },
    creatures: { add: (horse: Creature) => feet.push(horse.feet) },
    things: { add: () => {} },
  };
  const world = testWorld({
    player: { items: [makeByName('Horse')] },
    body: { pos: [300, 0, 0] },
    controller: { mode: 'exterior', scene: { waterAt: () => 0, stage: stage as never } },
    groundHeight: () => (land.isLoaded ? 60 : 0),
    streamer: {
      current: { x: 5, y: 5 },
      pixelTranslation: () => [0, 0, 0],
      localFromWorld: () => [0, 0],
      isReadyAt: () => land.isLoaded,
    },
    wardrobe: { createHorse: async () => null, generation: 0 },
  });
  const record = freshTransport();
  leaveHorse(record, origin.x, origin.z, 0);
  const host = { record, transport: 'Foot', wishes: { persistence: true } } as unknown as TeamHost;
  const team = new Team(world, host);
  // Each pass advances 1 s, more than the 0.5 s check interval, so both sync. The first finds the
  // ground not ready and shows no horse.
  for (const isLoaded of [false, true]) {
    land.isLoaded = isLoaded;
    team.update(1);
    // Lets the awaited loading of the horse finish before the next pass or the check.
    await new Promise((done) => setTimeout(done));
  }
  // A single entry at height 60; a horse placed in the first pass would have stood at 0.
  expect(feet).toEqual([[0, 60, 0]]);
});
