/** Buttons for players without a keyboard: in the menu over the game, and on touch screens. */

import { t } from '../../text/textManager';
import { readSetting } from '../settings/settings';
import type { Action } from './actions';
import { actionName } from './controlsConfig';

/** Actions with a button in the menu over the game, with the text keys of their names there. */
export const MENU_BUTTONS: readonly (readonly [Action, label?: string])[] = [
  ['characterSheet', 'pause.stats.character'],
  ['inventory'],
  ['castSpell', 'pause.door.spellbook'],
  ['masterSkills'],
  ['logBook'],
  ['automap'],
  ['travelMap'],
  ['professions', 'prof.page.rail.professions'],
  ['rest'],
  ['transport'],
  ['decorate'],
  ['ownPlaces'],
  ['stealMode'],
  ['talkMode'],
  ['grabMode'],
  ['viewFarther'],
  ['viewNearer'],
];
/** Only in the shared world. */
export const ONLINE_MENU_BUTTONS: readonly Action[] = ['party', 'chat', 'firmament'];

export function menuButtonName(action: Action): string {
  const label = MENU_BUTTONS.find(([name]) => name === action)?.[1];
  return label ? t(label) : actionName(action);
}

export const hasMenuButton = (action: Action): boolean =>
  ONLINE_MENU_BUTTONS.includes(action) || MENU_BUTTONS.some(([name]) => name === action);

/** The buttons on touch screens, downwards. The player chooses the last three. */
export const touchButtons = (): readonly Action[] => [
  'pause',
  'inventory',
  readSetting('Touch', 'ThirdButton'),
  readSetting('Touch', 'SecondButton'),
  readSetting('Touch', 'CornerButton'),
];
