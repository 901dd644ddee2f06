/** How the player likes to be led along the road: the settings of journeys, as they stand when one begins. */

import { readModSetting } from '../../systems/settings/modSettings';

const MOD = 'travelOptions';

/** Passes by places, halts where one comes near, or only once one stands in the streets. */
export type LocationPause = 'off' | 'nearby' | 'entered';

export const journeySettings = () => ({
  maxAvoidChance: readModSetting(MOD, 'CautiousTravel.MaxChanceToAvoidEncounter', 90),
  /** Percent by which whoever is careful goes slower, and what ends a careful journey. */
  speedPenalty: readModSetting(MOD, 'CautiousTravel.SpeedPenalty', 20),
  leastHealth: readModSetting(MOD, 'CautiousTravel.HealthMinimumPercentage', 5),
  leastFatigue: readModSetting(MOD, 'CautiousTravel.FatigueMinimumValue', 6),
  pause: readModSetting<LocationPause>(MOD, 'GeneralOptions.LocationPause', 'nearby'),
  firstPerson: readModSetting(MOD, 'GeneralOptions.FirstPersonTravel', false),
  avoidsObstacles: readModSetting(MOD, 'GeneralOptions.AvoidObstacles', true),
  roads: readModSetting(MOD, 'RoadsIntegration.Enable', true),
});
export type JourneySettings = ReturnType<typeof journeySettings>;

/** The map of the roads around, and where on the screen it lies, in shares of it. */
export const junctionMapSettings = () => ({
  on: readModSetting(MOD, 'RoadsJunctionMap.Enable', true),
  stays: readModSetting(MOD, 'RoadsJunctionMap.PersistentMap', false),
  circular: readModSetting(MOD, 'RoadsJunctionMap.Circular', true),
  opaque: readModSetting(MOD, 'RoadsJunctionMap.Opaque', false),
  offPaths: readModSetting(MOD, 'RoadsJunctionMap.ToggleMapOffPaths', true),
  x: readModSetting(MOD, 'RoadsJunctionMap.ScreenPositionX', 0.85),
  y: readModSetting(MOD, 'RoadsJunctionMap.ScreenPositionY', 0.2),
  size: readModSetting(MOD, 'RoadsJunctionMap.ScreenSize', 0.2),
});
