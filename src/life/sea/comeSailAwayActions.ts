/** Actions of the player at the helm, by key, button or from the ship's book. */

export const comeSailAwayActions = Object.freeze({
  disembark: 'BoatDisembark',
  toggleLight: 'BoatToggleLight',
  toggleSail: 'BoatToggleSail',
  trimRight: 'BoatTrimRight',
  trimLeft: 'BoatTrimLeft',
  trimModifier: 'BoatTrimModifier',
  timeScaleUp: 'BoatTimeScaleUp',
  timeScaleDown: 'BoatTimeScaleDown',
  timeScaleReset: 'BoatTimeScaleReset',
  sailUp: 'BoatSailUp',
  sailDown: 'BoatSailDown',
});
export type BoatAction = keyof typeof comeSailAwayActions;
export type BoatOrder = (typeof comeSailAwayActions)[BoatAction];
