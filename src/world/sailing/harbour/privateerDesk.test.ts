/*
 * Drives a real desk over small fake worlds to check piracy, letters of marque, deliveries and
 * offers. Time passes only when a test changes the clock, and the desk's regular check runs only
 * when a test emits `played`. The fleet and ports hold just what each path touches.
 */
import { expect, test, vi } from 'vitest';
import { MINUTES_PER_DAY } from '../../../core/clock';
import { Emitter } from '../../../core/emitter';
import { contractsOf } from '../../../life/sea/contracts';
import { CROWNS, MARQUE, perksOf } from '../../../life/sea/crowns';
import { HULLS } from '../../../life/sea/hulls';
import { writeModSetting } from '../../../systems/settings/modSettings';
import { writeSetting } from '../../../systems/settings/settings';
import { t } from '../../../text/textManager';
import { testWorld } from '../../testWorld';
import { type Boat, launch } from '../boat';
import type { Fleet } from '../fleet';
import { PrivateerDesk } from './privateerDesk';
import type { Port, SeaPorts } from './seaPorts';

test('attacking a ship is piracy unless a letter of marque covers it, and in the end her crown refuses to serve the player', () => {
  const [crown] = CROWNS;
  const foe = CROWNS.find(({ name }) => name === crown!.foe)!;
  const crime = vi.fn();
  // The desk subscribes to `played` when built, so even tests that never emit need an emitter.
  // `getRegionIndex` returns x, which lets the charge below be recognised by the foe's own x.
  const world = testWorld({
    played: new Emitter(),
    clock: { ownMinutes: 1000 },
    player: { gold: 1000 },
    data: { maps: { getRegionIndex: (x: number) => x } },
  });
  world.events.crime.on(crime);
  const desk = new PrivateerDesk(world, {} as Fleet, {} as SeaPorts);
  desk.recordHarm(foe.name, 'attacked');
  expect(crime.mock.calls).toEqual([['Piracy', foe.x]]);
  desk.buyMarque(crown!);
  desk.recordHarm(foe.name, 'attacked');
  // Still one call: the letter covers the second attack, so `recordHarm` returns before any
  // charge.
  expect(crime).toHaveBeenCalledTimes(1);

  const served = () => desk.perksWith(crown!.name).served;
  expect(served()).toBe(true);
  // The letter in force is this crown's own and does not cover her ships, so notoriety grows with
  // each attack.
  for (let attacks = 0; attacks < 20; attacks++) desk.recordHarm(crown!.name, 'attacked');
  expect(served()).toBe(false);
});

test('the player is told once when a letter of marque runs out', () => {
  const played = new Emitter<[seconds: number]>();
  const clock = { ownMinutes: 1000 };
  const world = testWorld({ played, clock, player: { gold: 1000 } });
  const desk = new PrivateerDesk(world, {} as Fleet, {} as SeaPorts);
  desk.buyMarque(CROWNS[0]!);
  const told = () => desk.log.filter(({ text }) => text === t('sea.marque.over')).length;
  // Five seconds exceed the desk's interval of two, so each emit runs a check.
  played.emit(5);
  expect(told()).toBe(0);
  // Now the time equals `until` exactly, which already counts as expired.
  clock.ownMinutes += MARQUE.days * MINUTES_PER_DAY;
  played.emit(5);
  // The first check cleared the letter, so this one has nothing to announce.
  played.emit(5);
  expect(told()).toBe(1);
});

test('renewing a letter of marque early adds to the remaining days', () => {
  const world = testWorld({ played: new Emitter(), clock: { ownMinutes: 1000 }, player: { gold: 5000 } });
  const desk = new PrivateerDesk(world, {} as Fleet, {} as SeaPorts);
  const daysAfter = (crown: number) => {
    desk.buyMarque(CROWNS[crown]!);
    return desk.marqueDays();
  };
  // The purchases run in order on one desk. The second extends the first; the third, from another
  // crown, replaces the letter and drops the days left.
  expect([0, 0, 1].map(daysAfter)).toEqual([MARQUE.days, 2 * MARQUE.days, MARQUE.days]);
});

test('a delivery is paid when the player also has a larger boat in the port', () => {
  const world = testWorld({ played: new Emitter(), clock: { ownMinutes: 1000 }, player: { gold: 0 } });
  const boat = (hull: number) => launch(hull + 1, HULLS[hull]!, { x: 0, z: 0, yaw: 0 });
  const boats: Boat[] = [boat(1)];
  const fleet = { boats, distanceTo: () => 0 } as unknown as Fleet;
  const desk = new PrivateerDesk(world, fleet, { all: new Map() } as unknown as SeaPorts);
  const [offer] = contractsOf(1, 1, CROWNS[0]!, [{ key: 2, away: 10 }], perksOf(0, 0));
  // Only the smaller boat is here yet, so the cargo goes into her.
  desk.take(offer!);
  boats.push(boat(3));
  // The larger boat now comes first but is empty, so the carrier must be found by her cargo and
  // not by her place in the list.
  desk.completeContractsAt(desk.boatsHere, { key: 2 } as Port, () => false);
  expect([world.player.gold, desk.contracts]).toEqual([offer!.pay, []]);
});

test('without battles at sea, or without boats, ports offer no work that needs them', () => {
  const world = testWorld({ played: new Emitter(), clock: { ownMinutes: 1000, worldMinutes: 1000 } });
  const ports = { reachedFrom: () => [{ key: 2, away: 10 }] } as unknown as SeaPorts;
  const desk = new PrivateerDesk(world, {} as Fleet, ports);
  // A function, so that each call asks for offers under the settings of that moment.
  const kinds = () =>
    new Set(desk.offersAt({ key: 1, pixel: CROWNS[0]! } as unknown as Port).map(({ kind }) => kind));
  expect(kinds()).toContain('hunt');
  writeSetting('Naval', 'NavalCombat', false);
  expect([...kinds()]).toEqual(['delivery', 'escort']);
  // Battles are back on before the mod is switched off, so each switch is tested alone.
  writeSetting('Naval', 'NavalCombat', true);
  writeModSetting('comeSailAway', 'Enabled', false);
  expect([...kinds()]).toEqual(['delivery', 'escort']);
  // Settings are not part of the test world, so this one is put back.
  writeModSetting('comeSailAway', 'Enabled', true);
});
