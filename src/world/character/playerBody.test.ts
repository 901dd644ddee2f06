/*
 * Plays frames of a PlayerBody in a small made-up world and checks where they leave the camera,
 * the aim, the footsteps and the sprite. `play` builds the world and the body; a test then changes
 * settings or the world, emits `played` with some seconds, and reads the shared `control` and
 * `figure` objects that the frame wrote to. The camera glides to its place, so tests that measure
 * its position emit one or ten seconds at once.
 */
import { expect, it, vi } from 'vitest';
import { Emitter } from '../../core/emitter';
import type { MutableVec3 } from '../../core/units';
import type { Figure } from '../../render/types';
import type { Entity } from '../../rules/entity';
import { testCharacter } from '../../rules/testCharacter';
import { writeModSetting } from '../../systems/settings/modSettings';
import type { Fights } from '../fights/fights';
import { testWorld } from '../testWorld';
import type { WorldRuntime } from '../worldRuntime';
import { PlayerBody } from './playerBody';

/** Whether the data folder has 3D bodies. */
const folder = vi.hoisted(() => ({ hasBodies: true }));
// When `show` returns false, PlayerBody draws the sprite instead. The constant is needed too,
// because playerBody.ts imports it from the same module.
vi.mock('./ownBody', () => ({
  IN_FIRST_PERSON: 'Graphics.FirstPersonBillboard',
  OwnBody: class {
    constructor(private readonly world: WorldRuntime) {}
    show(): boolean {
      if (folder.hasBodies) this.world.control.bob.paced = true;
      return folder.hasBodies;
    }
    hide() {}
  },
}));

/**
 * The setting is written first because the constructor reads it once, to change `behind` from 0 to
 * the usual distance.
 */
function play(fromBehind: boolean, player: Entity = testCharacter(), water: number | null = null) {
  writeModSetting('eyeOfTheBeholder', 'Camera.StartInThirdPerson', fromBehind);
  const played = new Emitter<[seconds: number]>();
  const aside: MutableVec3 = [0, 0, 0];
  const bob = { paced: false };
  const figure = { position: [0, 0, 0], opacity: 1 } as unknown as Figure;
  const world = testWorld({
    played,
    player,
    body: {
      eye: [0, 1.6, 0],
      shown: [0, 0, 0],
      velocity: [0, 0, 0],
      height: 1.1,
      collider: { raycast: () => Infinity },
    },
    control: {
      aside,
      behind: 0,
      bob,
      lift: 0.6,
      fallen: null,
      look: [0, 0, 1],
      camera: { position: [0, 1.6, 0], yaw: 0, pitch: 0 },
      climber: { grip: null },
      sitter: { seatPose: () => null },
    },
    controller: { entered: new Emitter(), scene: { waterAt: () => water } },
    figures: { archiveOf: async () => 1 },
    renderer: { createFigure: () => figure, waveSeconds: 0 },
  });
  world.journeys.isWalking.answer('journey', () => false);
  world.mount.pace.answer('riding', () => 1);
  world.mount.rides.answer('riding', () => false);
  world.mount.drives.answer('riding', () => false);
  world.sea.steers.answer('helm', () => false);
  new PlayerBody(world, { weapon: { arm: {} } } as unknown as Fights);
  return { world, played, aside, bob, figure };
}

it('swimmers whom a wave has lifted use what is at the crosshair', () => {
  const { played, aside } = play(false);
  played.emit(0.1);
  expect(aside).toEqual([0, 0.6, 0]);
});

// The frame clears `paced` before it calls the body's `show`, which sets it. In the other order
// the flag would be lost.
it('in third person, each step is heard once', () => {
  const { played, bob } = play(true);
  played.emit(0.1);
  expect(bob.paced).toBe(true);
});

it('in third person, a new distance in the settings moves the camera at once', () => {
  const { world, played } = play(true);
  writeModSetting('eyeOfTheBeholder', 'LongitudinalDistance', 6);
  played.emit(10);
  expect(world.control.camera.position[2]).toBeCloseTo(-6);
  writeModSetting('eyeOfTheBeholder', 'LongitudinalDistance', undefined);
});

it.each([
  ['a swimmer who looks up', 1.4, 0.5, 1],
  ['a diver who looks down', 2.5, -1, -1],
])('the camera stays on the same side of the water as %s', (_, water, pitch, side) => {
  const { world, played } = play(true, testCharacter(), water);
  Object.assign(world.control, { lift: 0 });
  Object.assign(world.control.camera, { pitch });
  played.emit(10);
  expect(Math.sign(world.control.camera.position[1] - water)).toBe(side);
});

// The wagon's radius of 0.75 and the 0.25 that the camera keeps beside obstacles make the 1 metre
// expected here.
it('players who get off their wagon do not look out of it', () => {
  const { world, played } = play(true);
  const wagon = { feet: [0.9, 0, -2.4], radius: 0.75, height: 1.9, dead: false } as const;
  world.events.seeksObstacles.on((to) => to.push(wagon));
  played.emit(1);
  const [x, , z] = world.control.camera.position;
  expect(Math.hypot(x - wagon.feet[0], z - wagon.feet[2])).toBeGreaterThan(1);
});

// `hasBodies` stays false from here on, so a test placed after this one would get the sprite as
// well.
it('players who are drawn as a sprite see that they are invisible, and sit in a small boat', async () => {
  folder.hasBodies = false;
  const invisible = { kind: 'invisibility', source: '', name: '', magnitude: 0, minutesLeft: 5 } as const;
  const { world, played, figure } = play(true, testCharacter({ activeEffects: [invisible] }));
  world.sea.heading.answer('helm', () => 0);
  played.emit(0.1);
  // The sprite is loaded.
  await Promise.resolve();
  // `archiveOf` is async. Each await lets waiting promise callbacks run, so that the next frame
  // finds the sprite.
  await Promise.resolve();
  played.emit(0.1);
  expect(figure.opacity).toBeLessThan(0.2);
  expect(figure.pose).toBe('sit');
});
