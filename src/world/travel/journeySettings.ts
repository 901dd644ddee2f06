/** Settings of the mod Travel Options, read when a journey begins. */

import type { Action } from '../../systems/input/actions';
import { buttonText } from '../../systems/input/controlsConfig';
import { input } from '../../systems/input/input';
import { hasKey, keyOf } from '../../systems/input/keyOf';
import { isActive, readModSetting, watchMod } from '../../systems/settings/modSettings';

const MOD = 'travelOptions';

/** Whether the player can travel along the roads themselves, with time running faster. */
export const goesOneself = (): boolean => isActive(MOD);

/** Where a journey pauses at a place: nowhere, near it, or only inside it. */
export type LocationPause = 'off' | 'nearby' | 'entered';

export const journeySettings = () => {
  const firstPerson = readModSetting(MOD, 'GeneralOptions.FirstPersonTravel', false);
  return {
    maxAvoidChance: readModSetting(MOD, 'CautiousTravel.MaxChanceToAvoidEncounter', 90),
    /** Whether the travel map's options for caution and inns also apply to these journeys. */
    mayBeCareful: readModSetting(MOD, 'CautiousTravel.PlayerControlledCautiousTravel', true),
    sleepsAtInns: readModSetting(MOD, 'StopAtInnsTravel.PlayerControlledInnsTravel', true),
    /** A careful journey is this many percent slower, and ends below these values. */
    speedPenalty: readModSetting(MOD, 'CautiousTravel.SpeedPenalty', 20),
    leastHealth: readModSetting(MOD, 'CautiousTravel.HealthMinimumPercentage', 5),
    leastFatigue: readModSetting(MOD, 'CautiousTravel.FatigueMinimumValue', 6),
    pause: readModSetting<LocationPause>(MOD, 'GeneralOptions.LocationPause', 'nearby'),
    firstPerson,
    avoidsObstacles: readModSetting(MOD, 'GeneralOptions.AvoidObstacles', true),
    roads: !firstPerson || readModSetting(MOD, 'GeneralOptions.FirstPersonTravelFollowsRoads', true),
    /** Sounds and sights during the journey. */
    steps: readModSetting(MOD, 'GeneralOptions.AllowAnnoyingSounds', false),
    grass: readModSetting(MOD, 'GeneralOptions.AllowRealGrass', true),
    weather: readModSetting(MOD, 'GeneralOptions.AllowWeather', true),
  };
};
export type JourneySettings = ReturnType<typeof journeySettings>;

/** Keys that follow the road or continue a journey. A dash means no key. */
export const followKeys = (): readonly string[] =>
  [
    readModSetting(MOD, 'RoadsIntegration.FollowPathsKey', 'KeyF'),
    readModSetting(MOD, 'RoadsIntegration.FollowPathsCustomKeyBind', '-'),
  ].filter((code) => code !== '-');

/** Gamepads follow the road with the button of this action, which has the same key on the keyboard. */
export const FOLLOWS_BY_PAD: Action = 'takeAll';

/** Name of the key for the current device; empty if there is none, or if the player has turned it off. */
export function followKeyName(): string {
  if (!goesOneself()) return '';
  if (input.device !== 'keys')
    return input.device === 'pad' && hasKey(FOLLOWS_BY_PAD) ? keyOf(FOLLOWS_BY_PAD) : '';
  const [code] = followKeys();
  return code ? buttonText(code) : '';
}

/** Settings that other ways of travelling follow as well. With the mod off, they have their usual value. */
const whileOn = <Value extends number | boolean>(setting: string, usual: Value) =>
  goesOneself() ? readModSetting<Value>(MOD, setting, usual) : usual;

export const watchJourneySettings = (changed: () => void) => watchMod(MOD, changed);

/** Colours for the maps. */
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

/** What the travel map shows, and whether any point on it can be chosen. */
export const landMapSettings = () => ({
  ways: readModSetting(MOD, 'RoadsIntegration.Enable', true),
  rivers: readModSetting(MOD, 'RoadsIntegration.EnableWaterways', true),
  streams: readModSetting(MOD, 'RoadsIntegration.EnableStreamsToggle', true),
  sized: readModSetting(MOD, 'RoadsIntegration.VariableSizeDots', true),
  names: inkOf('LocationColours', 'ink'),
  marked: inkOf('RoadsIntegration.MarkLocationColor', 'red'),
  anywhere: readModSetting(MOD, 'GeneralOptions.AllowTargetingMapCoordinates', true),
});

/** Costs of inns and ships, and which towns ships call at. */
export const passageSettings = () => ({
  beds: whileOn('FastTravelCostScaling.FastTravelCostScaleFactor', 1),
  passages: whileOn('FastTravelCostScaling.ShipTravelCostScaleFactor', 1),
  onlyFromPorts: whileOn('ShipTravel.OnlyFromPorts', false),
  onlyToPorts: whileOn('ShipTravel.OnlyToPorts', false),
});

/** Whether mages' guilds sell teleportation to members whose rank does not include it yet. */
export const sellsSteps = (): boolean => whileOn('Teleportation.EnablePaidTeleportation', false);

/** The minimap of the roads. Position and size are fractions of the screen. */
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
