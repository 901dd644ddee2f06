/*
 * Tests which sounds `Footsteps` asks for, without playing any. `walk` builds a small world whose
 * step and time emitters the tests fire by hand, and replaces `playOneShot` by a spy that records
 * the calls. The tests cover the sound of each ground, the rhythm of swimming strokes, and the
 * frequency sliders of the footstep mod. Spies and changed switches are undone at the end, because
 * audio and settings are shared between tests.
 */
import { expect, it, vi } from 'vitest';
import { audio } from '../audio/audio';
import { GROUND } from '../core/codes/ground';
import { SOUND, takesOf } from '../core/codes/sounds';
import { Emitter } from '../core/emitter';
import { SLOT, SLOT_COUNT } from '../rules/items/equipSlots';
import type { ItemRecord } from '../rules/items/item';
import { makeByName } from '../rules/items/makeItem';
import { modCatalogue, writeModSetting } from '../systems/settings/modSettings';
import { Footsteps } from './footsteps';
import { testWorld } from './testWorld';

/** Returns the player's steps, and the sounds that they make. */
function walk(
  key: string | null,
  snowy = false,
  slots: readonly (ItemRecord | null)[] = [],
  surface: number = GROUND.Grass,
) {
  // The empty implementation keeps the calls countable while nothing is played.
  const played = vi.spyOn(audio, 'playOneShot').mockImplementation(() => {});
  const stepped = new Emitter<[number]>();
  const passed = new Emitter<[number]>();
  const wearing = (name: string, texture: string) => ({ key: name, surfaceUnder: () => texture });
  const groups = [wearing('town:7:0,0', '10_20'), wearing('town:7:1,0', '10_3')];
  const wild = (layoutName: string) => ({ wild: { site: { layoutName } } });
  const loaded = new Map([
    ['5,5', wild('WOX_Poor_Docks_North_00')],
    ['5,6', wild('WOX_Ruins_01')],
  ]);
  const world = testWorld({
    control: { bob: { stepped } },
    played: passed,
    body: {
      ...{ landed: new Emitter(), pos: [0, 0, 0], groundKey: key, crouching: false },
      ...{ isPlayerSwimming: true, velocity: [1, 0, 0] },
    },
    controller: { inner: null, scene: { mode: 'exterior', site: null, waterAt: () => null } },
    streamer: {
      here: { town: { groups }, wayside: wearing('wayside:5,5', '10_6') } as never,
      loaded: loaded as never,
      // The player is always at pixel 5,5. The tile `5,6` is therefore found only through the
      // ground key.
      pixelAt: () => ({ x: 5, y: 5 }),
      pixelTranslation: () => [0, 0, 0],
      at: () => ({ ground: { picture: { surfaces: Uint8Array.of(surface) } } }),
    },
    sky: { environment: { air: { snow: 0, rain: 0 } } },
    renderer: { isSnowyAt: () => snowy },
    player: { equip: { slots } },
  });
  // Both answers are needed: `Footsteps` is silent for riders and when steps are not to be heard.
  world.mount.rides.answer('riding', () => false);
  world.mount.stepsHeard.answer('journey', () => true);
  // The instance is not kept, since its constructor subscribes to the emitters and the tests work
  // through those.
  new Footsteps(world);
  return { stepped, passed, played };
}

// The key names the structure underfoot, and its suffix or the layout name separates wood from
// stone. With a null key the terrain decides, by its surface and by snow.
it.each([
  { on: 'the deck of a boat', key: 'boat:3', heard: SOUND.StepWood },
  { on: 'a pier', key: 'town:7:0,0/pier', heard: SOUND.StepWood },
  { on: 'a wooden bridge', key: 'wayside:5,5', heard: SOUND.StepWood },
  { on: 'a jetty in the wild', key: 'wild:5,5', heard: SOUND.StepWood },
  { on: 'a ruin in the wild', key: 'wild:5,6', heard: SOUND.StepStone },
  { on: 'a city wall', key: 'town:7:1,0/wall', heard: SOUND.StepStone },
  { on: 'a meadow', key: null, heard: SOUND.StepGrass },
  { on: 'a meadow under snow', key: null, heard: SOUND.StepSnow, snowy: true },
  // Also where neighbouring ground is the same, which has a mark of its own.
  { on: 'the paving of a road', key: null, heard: SOUND.StepStone, surface: GROUND.Cobbles | 128 },
])('a step on $on', ({ key, heard, snowy, surface }) => {
  const { stepped, played } = walk(key, snowy, [], surface);
  stepped.emit(2);
  // Left and right foot have neighbouring sound codes, and each code can have several takes chosen
  // at random. Any take of either foot is therefore accepted.
  expect([0, 1].flatMap((left) => takesOf(heard + left))).toContain(played.mock.calls[0]?.[0]);
  vi.restoreAllMocks();
});

// The body moves at 1 m/s, so four ticks of one second make 4 m. Two sounds mean that a stroke is
// complete at the second metre and counting starts again from zero.
it('swimming plays a sound at each stroke', () => {
  const { passed, played } = walk(null);
  for (let second = 0; second < 4; second++) passed.emit(1);
  expect(played.mock.calls.map(([sound]) => sound)).toEqual([SOUND.Swim, SOUND.Swim]);
  vi.restoreAllMocks();
});

const MOD = 'immersiveFootsteps';
// `other` is the switch that silences the other kind of sound, so that the calls counted are of
// one kind. `steps` is the number of steps in one unit of the slider: armour counts in pairs of
// steps.
it.each([
  {
    heard: 'armour',
    other: 'FootstepSettings.AllowFootstepSounds',
    often: 'ArmorSwaySettings.ArmorSwayFrequency',
    steps: 2,
  },
  {
    heard: 'footsteps',
    other: 'ArmorSwaySettings.AllowArmorSwaySounds',
    often: 'FootstepSettings.FootstepFrequency',
    steps: 1,
  },
])('$heard sound as often as each position of the slider says', ({ other, often, steps }) => {
  // Without armour on the chest there would be no armour sound to count.
  const slots = Array.from({ length: SLOT_COUNT }, () => null as ItemRecord | null);
  slots[SLOT.ChestArmor] = makeByName('Iron:Cuirass');
  const { stepped, played } = walk(null, false, slots);
  writeModSetting(MOD, other, false);
  const slider = modCatalogue[MOD]!.keys[often]!;
  // Narrows the type, so that `min`, `max` and `step` can be used below.
  if (slider.kind !== 'slider') throw new Error(`${often} is no slider`);
  for (let value = slider.min; value <= slider.max; value += slider.step) {
    writeModSetting(MOD, often, value);
    // Only the calls are cleared. The step counters inside `Footsteps` run on, which is harmless
    // as long as the 60 steps end exactly on a sound.
    played.mockClear();
    for (let step = 0; step < 60; step++) stepped.emit(2);
    // At position 2, 60 steps give 30 footsteps but 15 armour sounds. The value stands in both
    // arrays so that a failure shows the slider position.
    expect([value, played.mock.calls.length]).toEqual([value, 60 / value / steps]);
  }
  // Removes the test's own value, so that the next case hears its sound again.
  writeModSetting(MOD, other, undefined);
  vi.restoreAllMocks();
});
