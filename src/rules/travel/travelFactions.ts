/** Carriage drivers and seafarers as factions. */

import { FACTION } from '../../core/codes/factions';
import { type Faction, registerFaction } from '../guilds/factions';

/**
 * Both travel factions differ only in id and name: groups without parent or enemies.
 */
const row = (id: number, name: string): Faction => ({
  id,
  name,
  kind: 'group',
  parent: null,
  social: 'merchants',
  enemies: [],
});
export const TRAVEL_FACTIONS: readonly Faction[] = [
  row(FACTION.CarriageDrivers, 'Carriage Drivers'),
  row(FACTION.Seafarers, 'Seafarers'),
];

let isDone = false;

/** Registers them, once after loading the page. */
export function registerTravelFactions(): void {
  // The flag is set before registering, so a failed attempt gives one warning and is not repeated
  // by later calls.
  if (isDone) return;
  isDone = true;
  if (!TRAVEL_FACTIONS.every(registerFaction))
    console.warn('[ImmersiveTravel] Error: could not register custom factions!');
}
