/*
 * Drives the player's maps without their screens. Both screens are replaced by spies, and the
 * tests take the host object that a spy received and call its functions, or read its lists, as the
 * screen would. A shared helper builds the world and the maps; each test then adds the answers it
 * needs before it opens a map or starts a journey.
 */
import { expect, test, vi } from 'vitest';
import { BUILDING, CLIMATE, LOCATION } from '../../core/codes/places';
import { Emitter } from '../../core/emitter';
import { testCharacter } from '../../rules/testCharacter';
import type { MapPlace } from '../../ui/map/mapPlaces';
import type { TownMapHost } from '../../ui/map/townMap';
import type { PlayerLife } from '../character/playerLife';
import type { Work } from '../crafts/work';
import type { Fights } from '../fights/fights';
import { inMiddle } from '../landings';
import { testWorld } from '../testWorld';
import type { TownTalk } from '../towns/townTalk';
import type { OwnMark } from './ownMark';
import { PlayerMaps } from './playerMaps';
import type { RoadJourney } from './roadJourney';

/**
 * Mocks are moved above the imports, so their factories would run before ordinary constants exist.
 * Hoisting creates the spies early enough.
 */
const { showTravelMap, showTownMap } = vi.hoisted(() => ({
  showTravelMap:
    vi.fn<
      (host: {
        teleport(to: MapPlace): void;
        arrival(to: MapPlace, plan: { minutes: number }): string;
      }) => void
    >(),
  showTownMap: vi.fn<(host: TownMapHost) => void>(),
}));
vi.mock('../../ui/map/townMap', () => ({ showTownMap }));
vi.mock('../../ui/map/travelMap', () => ({ showTravelMap }));
// The atlas comes as a promise, so the travel map is shown only after the opening call has
// returned. The tests therefore wait for the spy.
vi.mock('./atlas', () => ({ atlasOf: () => Promise.resolve({}) }));

const PIXEL = { x: 5, y: 6 };
const PLACE: MapPlace = { name: 'Breach', region: '', kind: 'spots', rank: 1, pixel: PIXEL };

/**
 * Gives the maps only what these tests reach. The empty objects stand for parts that are not used
 * here; a call to one of their methods would throw.
 */
function openMaps(talk: Partial<TownTalk> = {}) {
  const moveTo = vi.fn(() => Promise.resolve());
  const world = testWorld({
    played: new Emitter(),
    // Drops work that is put off for later, so none of it runs during or after a test.
    deferWork: () => {},
    life: { over: false },
    player: testCharacter(),
    body: { eye: [0, 0, 0] },
    clock: { advance: () => {} },
    controller: { mode: 'exterior' },
    location: () => null,
    // The clock stands at midnight, so the length of a journey is also its hour of arrival.
    minutes: () => 0,
    streamer: { current: { x: 1, y: 1 } },
    data: {
      maps: {
        regions: [],
        placeOn: () => null,
        getClimateIndex: () => CLIMATE.Woodlands,
        planes: { roads: new Uint8Array() },
      },
    },
    moveTo,
    playAt: () => {},
  });
  world.combat.isPlayerDown.answer('fights', () => false);
  world.mount.journeyPace.answer('riding', () => 1);
  world.mount.travelled.answer('riding', () => {});
  const maps = new PlayerMaps(
    world,
    { enemiesNearby: false } as unknown as Fights,
    { catchUp: () => {} } as unknown as PlayerLife,
    talk as TownTalk,
    {} as RoadJourney,
    {} as OwnMark,
    {} as Work,
  );
  return { world, maps, moveTo };
}

test('teleportation does not lead into the middle of a dangerous place', async () => {
  const { world, maps, moveTo } = openMaps();
  world.journeys.keepAwayM.answer('breach', () => 330);
  maps.openTeleportMap(() => true);
  await vi.waitFor(() => expect(showTravelMap).toHaveBeenCalled());
  showTravelMap.mock.lastCall![0].teleport(PLACE);
  // The 330 metres to keep away show up as an offset from the middle of the map pixel, along one
  // axis only.
  expect(moveTo).toHaveBeenCalledWith(inMiddle(PIXEL, 0, -330));
});

test.each([
  [{ locationType: LOCATION.City }, 'You arrive at 3:00, when gates and shops are shut.'],
  [{ locationType: LOCATION.Graveyard }, 'You arrive at 3:00.'],
])(
  'the plan of a journey to a quest mark says whether the town will be closed',
  async (mapTableData, text) => {
    // The spy is shared by all tests. With an earlier call still recorded, the wait would end at
    // once and the last call could be the host of another world.
    showTravelMap.mockClear();
    const { world, maps } = openMaps();
    // Only the type of the place differs between the rows, so it alone decides about the note on
    // shut gates.
    Object.assign(world.data.maps, { placeOn: () => ({ mapTableData }) });
    maps.openTeleportMap(() => true);
    await vi.waitFor(() => expect(showTravelMap).toHaveBeenCalled());
    // From midnight, 180 minutes lead to 180 / 60 = 3:00. Gates are locked then, but a graveyard
    // is no town and gets the plain text.
    expect(showTravelMap.mock.lastCall![0].arrival(PLACE, { minutes: 180 })).toBe(text);
  },
);

test('pirates do not part friends who travel together by ship', async () => {
  const { world, maps, moveTo } = openMaps();
  const waylaid = vi.fn(async () => true);
  world.sea.waylaid.answer('quest', waylaid);
  // The player's boat brings them there.
  world.sea.sailsTo.answer('sailing', () => true);
  world.sea.sail.answer('sailing', () => null);
  await maps.travelTo(PLACE);
  // The question must not even be asked, since asking could already start an attack. The single
  // move shows that the journey still takes place.
  expect(waylaid).not.toHaveBeenCalled();
  expect(moveTo).toHaveBeenCalledTimes(1);
});

test('the map of a town lists its shops, and the homes to which quests lead', () => {
  // The index serves as the x position, from 0 for the shop to 3 for the last home, so a compass
  // mark can be matched to a house by place.
  const [shop, home, other, goal] = ['The Scales', 'Fenn House', 'Ash House', 'Hill House'].map(
    (name, x) => ({
      name,
      x,
      building: { data: { buildingType: x === 0 ? BUILDING.GeneralStore : BUILDING.House1 } },
    }),
  );
  const { world, maps } = openMaps({
    // Only the shop is known by name. The homes can enter the list by another way alone, which is
    // what the test is about.
    namedSites: () => [shop] as never,
    positionOf: (_, site) => [(site as never as typeof shop)!.x, 0, 0],
    isMarked: () => false,
  });
  const location = { mapTableData: { mapId: 1 }, storedName: '', exterior: { exteriorData: {} } };
  const plan = { blocks: [{ x: 0, z: 0, column: 0, row: 0 }], location };
  Object.assign(world, {
    // All four houses stand in the town, also the one without a mark, which must stay off the
    // list.
    townHere: () => ({ plan, sites: [shop, home, other, goal] }),
    buildingName: ({ name }: { name: string }) => name,
    control: { camera: { yaw: 0 } },
    body: { pos: [0, 0, 0] },
    streamer: { current: { x: 1, y: 1 }, pixelTranslation: () => [0, 0, 0] },
  });
  // No home is the player's own, so ownership cannot be what puts a home on the map.
  world.homes.owns.answer('holdings', () => false);
  world.hud.compassMarks.answer('quest', () => [
    { mark: 'quest', xz: [home!.x, 0], a: 1 },
    { mark: 'goal', xz: [goal!.x, 0], a: 1 },
  ]);
  // No waiting here: the town map is shown before the call returns.
  maps.openAutomap();
  const { places = [] } = showTownMap.mock.lastCall?.[0] ?? {};
  // Both kinds of compass mark bring a home onto the list, but only the quest mark sets marked.
  // The comparison also fixes the order.
  expect(places.map(({ name, marked }) => [name, marked])).toEqual([
    ['Fenn House', true],
    ['Hill House', false],
    ['The Scales', false],
  ]);
});
