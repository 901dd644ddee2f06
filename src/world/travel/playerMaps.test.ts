import { expect, test, vi } from 'vitest';
import { CLIMATE } from '../../core/codes/places';
import { Emitter } from '../../core/emitter';
import { testCharacter } from '../../rules/testCharacter';
import type { MapPlace } from '../../ui/map/mapPlaces';
import type { PlayerLife } from '../character/playerLife';
import type { Work } from '../crafts/work';
import type { Fights } from '../fights/fights';
import { inMiddle } from '../landings';
import { testWorld } from '../testWorld';
import type { TownTalk } from '../towns/townTalk';
import type { OwnMark } from './ownMark';
import { PlayerMaps } from './playerMaps';
import type { RoadJourney } from './roadJourney';

const { showTravelMap } = vi.hoisted(() => ({
  showTravelMap: vi.fn<(host: { teleport(to: MapPlace): void }) => void>(),
}));
vi.mock('../../ui/map/travelMap', () => ({ showTravelMap }));
vi.mock('./atlas', () => ({ atlasOf: () => Promise.resolve({}) }));

test('teleportation does not lead into the middle of a dangerous place', async () => {
  const pixel = { x: 5, y: 6 };
  const moveTo = vi.fn(() => Promise.resolve());
  const world = testWorld({
    played: new Emitter(),
    deferWork: () => {},
    life: { over: false },
    player: testCharacter(),
    body: { eye: [0, 0, 0] },
    streamer: { current: { x: 1, y: 1 } },
    data: { maps: { regions: [], placeOn: () => null, getClimateIndex: () => CLIMATE.Woodlands } },
    moveTo,
    playAt: () => {},
  });
  world.combat.isPlayerDown.answer('fights', () => false);
  world.journeys.keepAwayM.answer('breach', () => 330);
  const maps = new PlayerMaps(
    world,
    { enemiesNearby: false } as unknown as Fights,
    {} as PlayerLife,
    {} as TownTalk,
    {} as RoadJourney,
    {} as OwnMark,
    {} as Work,
  );
  maps.openTeleportMap(() => true);
  await vi.waitFor(() => expect(showTravelMap).toHaveBeenCalled());
  showTravelMap.mock.lastCall![0].teleport({ name: 'Breach', region: '', kind: 'spots', rank: 1, pixel });
  expect(moveTo).toHaveBeenCalledWith(inMiddle(pixel, 0, -330));
});
