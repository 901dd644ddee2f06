import { expect, it } from 'vitest';
import { GROUND } from '../../core/codes/ground';
import { CLIMATE } from '../../core/codes/places';
import { WEATHER } from '../../land/weather/weather';
import { makeByName } from '../../rules/items/makeItem';
import { SPOILT } from '../../rules/survival/food';
import { ensureSurvival } from '../../rules/survival/survivalRecord';
import { switches } from '../../rules/switches';
import { testCharacter } from '../../rules/testCharacter';
import { writeModSetting } from '../../systems/settings/modSettings';
import { testWorld } from '../testWorld';
import { BodilyNeeds } from './bodilyNeeds';

it('the temperature disappears when the needs mod is disabled and returns when it is enabled', () => {
  const needs = new BodilyNeeds(testWorld({}));
  writeModSetting('climatesCalories', 'TempHud', true);
  writeModSetting('climatesCalories', 'Enabled', false);
  expect([needs.degreesShown(), needs.felt()]).toEqual([null, null]);
  writeModSetting('climatesCalories', 'Enabled', true);
  needs.end();
});

it.each([
  ['off', 3],
  ['boons', 0],
] as const)('with needs set to %s, %i loaves are left after a journey with camps', (rule, left) => {
  const player = testCharacter({ items: Array.from({ length: 3 }, () => makeByName('Bread')) });
  const needs = new BodilyNeeds(testWorld({ player, clock: { ownMinutes: 20_000 } }));
  switches.needs = rule;
  needs.travelled(20_000, false);
  expect(player.items.length).toBe(left);
  needs.end();
});

it('food in the pack ages during a journey', () => {
  const player = testCharacter({ items: [makeByName('Bread')] });
  const needs = new BodilyNeeds(testWorld({ player, clock: { ownMinutes: 50_000 } }));
  switches.needs = 'boons';
  needs.travelled(50_000, true);
  expect(player.items[0]?.foodStage).toBe(SPOILT);
  needs.end();
});

it.each([
  ['on the bare ground', false],
  ['in a tent', true],
])('asleep %s in the rain, the player stays dry: %s', (_, inTent) => {
  const player = testCharacter();
  const world = testWorld({
    player,
    clock: { ownMinutes: 0, worldMinutes: 0, hour: 23 },
    body: { pos: [0, 5, 0], eye: [0, 6, 0], isPlayerSwimming: false, groundKey: 'road' },
    controller: {
      mode: 'exterior',
      scene: { waterAt: () => null, stage: { collider: { raycast: () => 0 } } },
    },
    sky: { environment: { air: WEATHER.rain.air } },
    climateHere: () => CLIMATE.Woodlands,
  });
  const needs = new BodilyNeeds(world);
  switches.needs = 'boons';
  needs.inTent = inTent;
  needs.pass(0, 60);
  expect(ensureSurvival(player, 60).wet === 0).toBe(inTent);
  needs.end();
});

it('a prisoner is fed, and no longer weak from hunger', () => {
  const player = testCharacter();
  const world = testWorld({
    player,
    clock: { ownMinutes: 0, worldMinutes: 0, hour: 12 },
    body: { pos: [0, 0, 0], isPlayerSwimming: false },
    controller: { mode: 'interior', scene: { waterAt: () => null } },
    sky: { environment: { air: WEATHER.sunny.air } },
    climateHere: () => CLIMATE.Woodlands,
  });
  const needs = new BodilyNeeds(world);
  switches.needs = 'hard';
  const isHungry = () => player.activeEffects.some(({ source }) => source === 'needs:food');
  needs.pass(0, 60 * 60);
  expect(isHungry()).toBe(true);
  world.combat.isFed.answer('arena', () => true);
  needs.pass(60 * 60, 61 * 60);
  expect(isHungry()).toBe(false);
  needs.end();
});

it.each([
  { who: 'swims in a lake', y: -1.4, beside: CLIMATE.Woodlands, drinks: true },
  { who: 'swims in a bay', y: -1.4, beside: CLIMATE.Sea, drinks: false },
  { who: 'stands in a river near the coast', y: 3, grounded: true, beside: CLIMATE.Sea, drinks: true },
  { who: 'sits in a boat', y: 0.1, beside: CLIMATE.Sea, drinks: false },
])('a thirsty player who $who drinks: $drinks', ({ y, grounded = false, beside, drinks }) => {
  const player = testCharacter();
  const here = { x: 5, y: 5 };
  const world = testWorld({
    player,
    clock: { ownMinutes: 0, worldMinutes: 0, hour: 12 },
    body: { pos: [0, y, 0], eye: [0, y, 0], isPlayerSwimming: y < -1, grounded, groundKey: null },
    controller: {
      mode: 'exterior',
      scene: { waterAt: () => 0, stage: { collider: { raycast: () => 0 } } },
    },
    sky: { environment: { air: WEATHER.sunny.air } },
    climateHere: () => CLIMATE.Woodlands,
    data: { maps: { getClimateIndex: (x) => (x === here.x ? CLIMATE.Woodlands : beside) } },
    streamer: {
      current: here,
      pixelAt: () => here,
      pixelTranslation: () => [0, 0, 0],
      at: () => ({ ground: { picture: { surfaces: new Uint8Array(1e5).fill(GROUND.Water) } } }),
    },
  });
  const needs = new BodilyNeeds(world);
  switches.needs = 'boons';
  needs.pass(0, 5 * 60);
  expect(ensureSurvival(player, 300).thirst === 0).toBe(drinks);
  needs.end();
});
