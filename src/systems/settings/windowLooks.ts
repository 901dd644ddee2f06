/** Looks of single windows that override the general look. */

import { getPref, setPref, type UiPrefs } from './uiPrefs';

type Look = UiPrefs['skin'];
export const LOOKS: readonly Look[] = ['enhanced', 'classic'];

/** Windows that exist in both looks. `character` also has the journal and the rest window. */
export const LOOK_WINDOWS = ['inventory', 'talk', 'trade', 'character'] as const;
export type LookWindow = (typeof LOOK_WINDOWS)[number];

export const lookOf = (window: LookWindow): Look => {
  const look = getPref('windowLooks')[window];
  return look && LOOKS.includes(look) ? look : getPref('skin');
};

export function setLook(window: LookWindow, look: Look): void {
  const { [window]: _, ...others } = getPref('windowLooks');
  setPref('windowLooks', look === getPref('skin') ? others : { ...others, [window]: look });
}
