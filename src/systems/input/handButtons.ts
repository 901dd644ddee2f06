/** Buttons for players without a keyboard: in the menu over the game, and on touch screens. */

import { Emitter } from '../../core/emitter';
import { t } from '../../text/textManager';
import { readSetting } from '../settings/settings';
import type { Action } from './actions';
import { actionName } from './controlsConfig';

/** Actions with a button in the menu over the game, with the text keys of their names there. */
export const MENU_BUTTONS: readonly (readonly [Action, label?: string])[] = [
  ['characterSheet', 'pause.stats.character'],
  ['inventory'],
  ['castSpell', 'pause.door.spellbook'],
  ['recastSpell'],
  ['useMagicItem'],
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

/** Buttons that touch screens have only at times, as for flying. */
export class OfferedButtons {
  static readonly #shown = new Set<OfferedButtons>();
  /** Fires when `all` changes. */
  static readonly changed = new Emitter();

  /** Without those that are always there. */
  static get all(): readonly Action[] {
    const always = touchButtons();
    const actions = new Set([...OfferedButtons.#shown].flatMap((offer) => offer.actions));
    return [...actions].filter((action) => !always.includes(action));
  }

  constructor(private readonly actions: readonly Action[]) {}

  show(on: boolean): void {
    const shown = OfferedButtons.#shown;
    if (on === shown.has(this)) return;
    if (on) shown.add(this);
    else shown.delete(this);
    OfferedButtons.changed.emit();
  }
}
