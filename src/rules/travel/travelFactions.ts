/** Carriage drivers and seafarers as factions. */

import { FACTION } from '../../core/codes/factions';
import { type Faction, registerFaction } from '../guilds/factions';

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

let asked = false;

/** Registers them. Only the first call after loading the page has an effect and returns true. */
export function registerTravelFactions(enabled: boolean): boolean {
  if (asked) return false;
  asked = true;
  if (enabled && !TRAVEL_FACTIONS.every(registerFaction))
    console.warn('[ImmersiveTravel] Error: could not register custom factions!');
  return true;
}
