/** Measures a sea fight around the player's ship: `&boat=SmallShip&fleet=8`. */

import { asBuilt } from '../../life/sea/condition';
import { SEA_SHIPS } from '../../life/sea/ships';
import { writeSetting } from '../../systems/settings/settings';
import type { Sailing } from '../sailing/sailing';
import type { SeaShip } from '../sailing/ships/seaShip';
import type { WorldRuntime } from '../worldRuntime';

/** Starting distances in metres from the player, and the number of measured frames. */
const [NEAR, FARTHER, FRAMES] = [110, 22, 900];
/** Updates of an empty sea that are timed together, as the page's clock is coarse. */
const MOMENTS = 20_000;

export async function seaFight(
  world: WorldRuntime,
  { fleet, ships }: Sailing,
  count: number,
): Promise<Record<string, number>> {
  // No boarding, which would end the fight.
  writeSetting('Naval', 'Boarders', false);
  ships.clear();
  const begun = performance.now();
  for (let moment = 0; moment < MOMENTS; moment++) ships.update(0);
  const emptyMs = (performance.now() - begun) / MOMENTS;

  const factions = ['pirate', 'navy', 'pirate', 'merchant'] as const;
  const met: SeaShip[] = [];
  for (let turn = 0; met.length < count && turn < count * 8; turn++) {
    const isFree = ({ name }: (typeof SEA_SHIPS)[number]) => met.every(({ record }) => record.name !== name);
    const wanted = SEA_SHIPS.filter((ship) => ship.faction === factions[met.length % 4] && isFree(ship));
    const record = wanted[0] ?? SEA_SHIPS.find(isFree);
    const place = { range: NEAR + FARTHER * (met.length % 5), bearing: turn * 2.4 };
    const ship = record && ships.spawnShip(record, place);
    if (ship) met.push(ship);
  }
  await world.until(() => met.every(({ boat }) => fleet.isInScene(boat)));
  // Repairs all ships, so that none sinks during the measurement.
  const stop = world.played.on(() => {
    for (const ship of met) {
      ship.mood = 'free';
      ship.boat.crew = ship.record.hull.crew;
      Object.assign(ship.boat.condition, asBuilt(ship.record.hull));
    }
    const own = fleet.playersBoat();
    if (own) Object.assign(own.condition, asBuilt(own.hull));
  });
  let frames = 0;
  const shots = ships.guns.fired;
  const counted = world.drawn.on(() => {
    frames++;
  });
  performance.mark('sea');
  await world.until(() => frames > FRAMES / 3);
  // By now all shaders and code are compiled.
  performance.mark('fight');
  await world.until(() => frames > FRAMES);
  performance.mark('fought');
  counted();
  stop();
  return { ships: met.length, shots: ships.guns.fired - shots, emptyMs };
}
