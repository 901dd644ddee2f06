/*
 * Puts a fresh transport record into a given state and asks TeamReach what the player can use from
 * there. Distances come from a stubbed team that ignores the coordinates, so the record decides
 * which rule applies and the stub decides whether the limit is met.
 */
import { expect, it } from 'vitest';
import { makeByName } from '../../rules/items/makeItem';
import { command, deploy, freshTransport, leaveHorse, stable } from '../../rules/property/transport';
import { testWorld } from '../testWorld';
import type { Team, TeamHost } from './team';
import { TeamReach } from './teamReach';

type Horse = ReturnType<typeof freshTransport>;

// Distance counts only for a waiting horse: 10 is under the limit of 40 metres and 100 is not. A
// stabled horse is refused before any distance is asked, although 10 would pass.
it.each<[string, (horse: Horse) => void, number, boolean]>([
  ['with its owner', () => {}, 0, true],
  ['loose nearby', (horse) => leaveHorse(horse, 5, 5, 0), 10, true],
  ['loose far off', (horse) => leaveHorse(horse, 5, 5, 0), 100, false],
  ['in a stable, even a near one', (horse) => stable(horse, 5, 5, true), 10, false],
])('whether a horse can be ridden, fed and stabled: one %s', (_, leave, away, isAtHand) => {
  const record = freshTransport();
  leave(record);
  const world = testWorld({
    player: { items: [makeByName('Horse')] },
  });
  const atHand = new TeamReach(
    world,
    { record, transport: 'Foot', wishes: { persistence: true } } as unknown as TeamHost,
    { distanceTo: () => away } as unknown as Team,
  );
  expect(atHand.horse).toBe(isAtHand);
});

// From inside, a wagon must stand outdoors first. One that was never parked counts as being with
// the player, which would pass the distance rule, so it has to be turned down earlier.
it.each<[string, (horse: Horse) => void, boolean]>([
  ['that was parked', (horse) => deploy(horse, 5, 5, 0, 'HitchedToWagon'), true],
  [
    'that the horse pulls behind the player',
    (horse) => {
      deploy(horse, 5, 5, 0, 'HitchedToWagon');
      command(horse, true);
    },
    true,
  ],
  ['that was never parked', () => {}, false],
])('whether the player reaches from a dungeon into a wagon %s', (_, leave, isReached) => {
  const record = freshTransport();
  leave(record);
  const reach = new TeamReach(
    testWorld({ player: { items: [] }, controller: { mode: 'dungeon' } }),
    {
      record,
      transport: 'Foot',
      wishes: { persistence: true, reachFromInside: 20 },
    } as unknown as TeamHost,
    { distanceTo: () => 10 } as unknown as Team,
  );
  expect(reach.reachesWagon()).toBe(isReached);
});

it('a horse in a stable is listed with the town', () => {
  const record = freshTransport();
  // The x coordinate must not be 0, which is read as a stable whose place was not recorded; the
  // text would then name no town.
  stable(record, 5, 5, false);
  const town = { storedName: 'Millford', mapTableData: { mapId: 1 } };
  const reach = new TeamReach(
    testWorld({ player: { items: [makeByName('Horse')] }, data: { maps: { placeOn: () => town } } }),
    { record, transport: 'Foot', wishes: { persistence: true } } as unknown as TeamHost,
    {} as Team,
  );
  expect(reach.horsePlace).toBe('It stands in a stable in Millford');
});
