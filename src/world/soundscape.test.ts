/*
 * Builds a Soundscape over a stubbed world and checks which looping sounds it keeps, and how loud,
 * by place, hour, weather, people, fires and shore. For this, loopsIn merges the defaults with
 * what a test overrides, emits one drawn frame and collects what is handed to audio.keepFar. A
 * loop that is not wanted is missing from the map, which the tests of volume read as 0.
 */
import { expect, it, vi } from 'vitest';
import { SOUNDS_FILE, SoundFile } from '../assets/classic/soundFile';
import { audio } from '../audio/audio';
import { BUILDING, CLIMATE, LOCATION } from '../core/codes/places';
import { SOUND } from '../core/codes/sounds';
import { Emitter } from '../core/emitter';
import type { Vec3 } from '../core/units';
import { WEATHER, type Weather } from '../land/weather/weather';
import { ARENA_KEY } from '../scenes/arena/arenaPlan';
import { Soundscape } from './soundscape';
import { testWorld } from './testWorld';
import type { WorldRuntime } from './worldRuntime';

// The sounds must be started before the songs are read: here reading the songs fails, and the
// error ends the rest of the loading with a warning.
it('has sounds even if the data folder has no songs', async () => {
  const start = vi.spyOn(audio, 'start').mockReturnValue();
  const warn = vi.spyOn(console, 'warn').mockReturnValue();
  new Soundscape({
    controller: { left: new Emitter(), entered: new Emitter() },
    origin: { register: () => () => {} },
    drawn: new Emitter(),
    data: {
      readFile: async (name: string) => {
        if (name !== SOUNDS_FILE) throw new Error('404');
        return SoundFile.write(new Map());
      },
    },
  } as unknown as WorldRuntime);
  await vi.waitFor(() => expect(start).toHaveBeenCalled());
  start.mockRestore();
  warn.mockRestore();
});

/** The looping sounds that play in a scene, with their volume. */
function loopsIn(
  scene: { readonly location?: object; readonly [part: string]: unknown },
  {
    weather = 'sunny',
    ground = 'green',
    hour = 12,
    metresEast = 50,
    people = [{ living: {} }],
    inner = null,
    fires = [],
  }: {
    weather?: Weather;
    ground?: string;
    hour?: number;
    metresEast?: number;
    people?: readonly object[];
    inner?: object | null;
    fires?: readonly Vec3[];
  } = {},
): ReadonlyMap<number, number> {
  const playing = vi.spyOn(audio, 'keepFar').mockImplementation(() => {});
  const drawn = new Emitter<[number]>();
  const world = testWorld({
    drawn,
    clock: { hour },
    body: { pos: [metresEast, 0, 50] },
    control: { camera: { position: [0, 0, 0], yaw: 0 } },
    controller: {
      mode: 'exterior',
      inner,
      left: new Emitter(),
      entered: new Emitter(),
      scene: {
        location: null,
        stage: { collider: { groundHeight: () => 5 }, creatures: { near: () => people as never } },
        ...scene,
      },
    },
    data: { readFile: () => new Promise<never>(() => {}) },
    location: () => (scene.location ?? null) as never,
    climateHere: () => CLIMATE.Woodlands,
    streamer: { pixelAt: () => ({ x: 5, y: 5 }), pixelTranslation: () => [0, 0, 0], at: () => null },
    // The town's only block has its corner at the origin, so a player 50 metres east is in it and
    // one 300 metres east is outside.
    townOn: () => ({ corner: [0, 0, 0], plan: { blocks: [{ x: 0, z: 0 }] } }) as never,
    origin: { register: () => () => {} },
    renderer: { isSnowyAt: () => ground === 'white' },
    sky: { environment: { air: WEATHER[weather].air, seconds: 0, submerged: false } },
  });
  world.crafts.fires.answer('places', () => fires);
  const sounds = new Soundscape(world);
  // One frame is enough, because a new Soundscape starts with its check interval already used up.
  // It counts as 2 seconds, which leaves 2 of the 4 until the first random call.
  drawn.emit(1);
  const loops = playing.mock.calls.map(([, sound, volume]) => [sound, volume] as const);
  sounds.end();
  // Some tests call this several times. Without restoring, the next spy would still hold the calls
  // of the previous scene, and its loops would be counted again.
  vi.restoreAllMocks();
  return new Map(loops);
}

// Falling rain or snow silences both, but snow on the ground silences only the crickets.
it.each<
  [weather: Weather, ground: 'green' | 'white', hour: number, heard: 'NightLoop' | 'ForestLoop' | null]
>([
  ['sunny', 'green', 23, 'NightLoop'],
  ['sunny', 'white', 23, null],
  ['snow', 'green', 23, null],
  ['rain', 'green', 23, null],
  ['sunny', 'white', 12, 'ForestLoop'],
  ['snow', 'white', 12, null],
])('in %s weather on %s land at %i:00, crickets or birds: %s', (weather, ground, hour, heard) => {
  const loops = [...loopsIn({ mode: 'exterior', site: null }, { weather, ground, hour }).keys()];
  expect(loops.filter((sound) => sound === SOUND.NightLoop || sound === SOUND.ForestLoop)).toEqual(
    heard ? [SOUND[heard]] : [],
  );
});

// The one default person is enough for a faint TownLoop, 0.3 * 1 / 16, and for silencing the
// birds. Outside a town people are not counted, so the birds are heard.
it.each([
  ['in a small village', LOCATION.Village, 50, 'TownLoop'],
  ['in the wilds around it', LOCATION.Village, 300, 'ForestLoop'],
  ['on a farm', LOCATION.Farm, 50, 'ForestLoop'],
] as const)('%s, people or the wind in the trees are heard', (_, locationType, metresEast, heard) => {
  const location = { mapTableData: { locationType } };
  const loops = [...loopsIn({ mode: 'exterior', site: null, location }, { metresEast }).keys()];
  expect(loops.filter((sound) => sound === SOUND.TownLoop || sound === SOUND.ForestLoop)).toEqual([
    SOUND[heard],
  ]);
});

it.each([
  [12, [SOUND.TownLoop]],
  [23, []],
])('at %i:00 the arena has %o', (hour, loops) => {
  const inner = { plan: { savedAs: ARENA_KEY } };
  expect([...loopsIn({ mode: 'interior', site: null }, { hour, inner }).keys()]).toEqual(loops);
});

// The volume falls in a straight line to 0 at 9 metres: 0.5 * (1 - 1 / 9) is 0.44 at one metre,
// and 0.22 at five.
it('a fire is heard from near', () => {
  const room = { mode: 'interior', site: null };
  const volume = (east: number) => loopsIn(room, { fires: [[50 + east, 0, 50]] }).get(SOUND.FireLoop) ?? 0;
  expect([volume(1) > volume(5), volume(5) > 0, volume(20)]).toEqual([true, true, 0]);
});

// Ground below -0.5 counts as sea, and the camera is at x = 0. A shore at 5 is found by the ring
// of 30 metres, one at 70 only by that of 90, and one at 200 by none.
it('the sea grows louder towards the shore', () => {
  const volume = (shore: number) => {
    const stage = { collider: { groundHeight: (x: number) => (x > shore ? -2 : 5) } };
    return loopsIn({ mode: 'exterior', site: null, stage }).get(SOUND.SeaLoop) ?? 0;
  };
  const [beach = 0, dunes = 0, inland = 0] = [5, 70, 200].map(volume);
  expect([beach > dunes, dunes > 0, inland]).toEqual([true, true, 0]);
});

// Eight people are half of the 16 that make a town fully loud, so 0.3 becomes 0.15; 40 are capped
// at 0.3.
it.each([12, 19])('at %i:00, streets are as loud as there are people in them', (hour) => {
  const scene = { mode: 'exterior', site: null, location: { mapTableData: { locationType: LOCATION.City } } };
  const volume = (count: number) => {
    const people = Array.from({ length: count }, () => ({ living: {} }));
    return loopsIn(scene, { people, hour }).get(SOUND.TownLoop) ?? 0;
  };
  expect([0, 8, 40].map(volume)).toEqual([0, 0.15, 0.3]);
});

it('the volume of an inn depends on the number of awake guests', () => {
  const key = 7;
  // Whoever works at the key of this building is its keeper and no guest, and the third one
  // sleeps.
  const [keeper, guest, sleeper] = [{ work: key }, {}, {}].map((res, at) => ({
    living: { res },
    isAsleep: at === 2,
  }));
  const volume = (...all: unknown[]) =>
    loopsIn({
      mode: 'interior',
      site: { key, building: { data: { buildingType: BUILDING.Tavern } } },
      stage: { creatures: { all } },
    }).get(SOUND.TavernLoop) ?? 0;
  const crowd = Array.from({ length: 8 }, () => guest);
  // One awake guest of the four needed gives 0.4 / 4, and eight give no more than the full 0.4.
  expect([volume(keeper, sleeper), volume(keeper, guest), volume(keeper, ...crowd)]).toEqual([0, 0.1, 0.4]);
});
