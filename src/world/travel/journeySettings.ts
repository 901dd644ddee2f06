/** How the player likes to be led along the road: the settings of journeys, as they stand when one begins. */

import { modEnabled, readModSetting, watchMod } from '../../systems/settings/modSettings';

const MOD = 'travelOptions';

/** Whether one can go a long way oneself, while time runs faster. */
export const goesOneself = (): boolean => modEnabled(MOD);

/** Passes by places, halts where one comes near, or only once one stands in the streets. */
export type LocationPause = 'off' | 'nearby' | 'entered';

export const journeySettings = () => {
  const firstPerson = readModSetting(MOD, 'GeneralOptions.FirstPersonTravel', false);
  return {
    maxAvoidChance: readModSetting(MOD, 'CautiousTravel.MaxChanceToAvoidEncounter', 90),
    /** Whether care is taken on such a way, and a bed at an inn, as the map says. */
    mayBeCareful: readModSetting(MOD, 'CautiousTravel.PlayerControlledCautiousTravel', true),
    sleepsAtInns: readModSetting(MOD, 'StopAtInnsTravel.PlayerControlledInnsTravel', true),
    /** Percent by which whoever is careful goes slower, and what ends a careful journey. */
    speedPenalty: readModSetting(MOD, 'CautiousTravel.SpeedPenalty', 20),
    leastHealth: readModSetting(MOD, 'CautiousTravel.HealthMinimumPercentage', 5),
    leastFatigue: readModSetting(MOD, 'CautiousTravel.FatigueMinimumValue', 6),
    pause: readModSetting<LocationPause>(MOD, 'GeneralOptions.LocationPause', 'nearby'),
    firstPerson,
    avoidsObstacles: readModSetting(MOD, 'GeneralOptions.AvoidObstacles', true),
    roads: !firstPerson || readModSetting(MOD, 'GeneralOptions.FirstPersonTravelFollowsRoads', true),
    /** What one hears and sees of the way. */
    steps: readModSetting(MOD, 'GeneralOptions.AllowAnnoyingSounds', false),
    grass: readModSetting(MOD, 'GeneralOptions.AllowRealGrass', true),
    weather: readModSetting(MOD, 'GeneralOptions.AllowWeather', true),
  };
};
export type JourneySettings = ReturnType<typeof journeySettings>;

/** The keys that follow the road, or go on with a journey; a dash is none. */
export const followKeys = (): readonly string[] =>
  [
    readModSetting(MOD, 'RoadsIntegration.FollowPathsKey', 'KeyF'),
    readModSetting(MOD, 'RoadsIntegration.FollowPathsCustomKeyBind', '-'),
  ].filter((code) => code !== '-');

export const watchJourneySettings = (changed: () => void) => watchMod(MOD, changed);

/** The inks that a mapmaker has. */
const INKS = {
  paper: '#e2cda4',
  ink: '#2a1a12',
  red: '#8f2a1c',
  green: '#2f6b45',
  blue: '#2f5f8f',
  gold: '#9a6b14',
} as const;
type Ink = keyof typeof INKS;
const inkOf = (setting: string, usual: Ink): string => INKS[readModSetting<Ink>(MOD, setting, usual)];

/** What the map of the land shows, and whether open land can be chosen on it. */
export const landMapSettings = () => ({
  ways: readModSetting(MOD, 'RoadsIntegration.Enable', true),
  rivers: readModSetting(MOD, 'RoadsIntegration.EnableWaterways', true),
  streams: readModSetting(MOD, 'RoadsIntegration.EnableStreamsToggle', true),
  sized: readModSetting(MOD, 'RoadsIntegration.VariableSizeDots', true),
  names: inkOf('LocationColours', 'ink'),
  marked: inkOf('RoadsIntegration.MarkLocationColor', 'red'),
  anywhere: readModSetting(MOD, 'GeneralOptions.AllowTargetingMapCoordinates', true),
});

/** What beds and passages cost, and where ships put in. */
export const passageSettings = () => ({
  beds: readModSetting(MOD, 'FastTravelCostScaling.FastTravelCostScaleFactor', 1),
  passages: readModSetting(MOD, 'FastTravelCostScaling.ShipTravelCostScaleFactor', 1),
  onlyFromPorts: readModSetting(MOD, 'ShipTravel.OnlyFromPorts', false),
  onlyToPorts: readModSetting(MOD, 'ShipTravel.OnlyToPorts', false),
});

/** Whether a guild of mages opens its door for gold to members who have not earned it yet. */
export const sellsSteps = (): boolean => readModSetting(MOD, 'Teleportation.EnablePaidTeleportation', false);

/** The map of the roads around, and where on the screen it lies, in shares of it. */
export const junctionMapSettings = () => ({
  on: readModSetting(MOD, 'RoadsJunctionMap.Enable', true),
  stays: readModSetting(MOD, 'RoadsJunctionMap.PersistentMap', false),
  circular: readModSetting(MOD, 'RoadsJunctionMap.Circular', true),
  opaque: readModSetting(MOD, 'RoadsJunctionMap.Opaque', false),
  smooth: readModSetting<'point' | 'bilinear' | 'trilinear'>(MOD, 'RoadsJunctionMap.FilterMode', 'bilinear'),
  background: inkOf('RoadsJunctionMap.BackgroundColor', 'paper'),
  player: inkOf('RoadsJunctionMap.PlayerColor', 'ink'),
  offPaths: readModSetting(MOD, 'RoadsJunctionMap.ToggleMapOffPaths', true),
  x: readModSetting(MOD, 'RoadsJunctionMap.ScreenPositionX', 0.85),
  y: readModSetting(MOD, 'RoadsJunctionMap.ScreenPositionY', 0.35),
  size: readModSetting(MOD, 'RoadsJunctionMap.ScreenSize', 0.2),
});
