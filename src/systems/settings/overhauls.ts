/** Complete looks of the game: each sets several preferences and options. */

import { readSetting, writeSetting } from './settings';
import { getPref, resetPrefs, setPref, type UiPrefs } from './uiPrefs';
import { LOOK_WINDOWS, lookOf } from './windowLooks';

interface Overhaul {
  readonly skin: UiPrefs['skin'];
  readonly foeBar: UiPrefs['foeBar'];
  readonly cursor: UiPrefs['cursor'];
  readonly retroPicture: boolean;
}

export const OVERHAULS = {
  enhanced: { skin: 'enhanced', foeBar: 'bar', cursor: 'system', retroPicture: false },
  pixels: { skin: 'enhanced', foeBar: 'blade', cursor: 'gauntlet', retroPicture: true },
  classic: { skin: 'classic', foeBar: 'bar', cursor: 'gauntlet', retroPicture: true },
} as const satisfies Record<string, Overhaul>;

export type OverhaulName = keyof typeof OVERHAULS;
export const OVERHAUL_NAMES = Object.keys(OVERHAULS) as readonly OverhaulName[];

/** Returns the function that restores the look before. */
export function applyOverhaul(name: OverhaulName): () => void {
  const [before, windowLooks] = [lookNow(), getPref('windowLooks')];
  wear(OVERHAULS[name]);
  return () => {
    wear(before);
    setPref('windowLooks', windowLooks);
  };
}

const lookNow = (): Overhaul => ({
  skin: getPref('skin'),
  foeBar: getPref('foeBar'),
  cursor: getPref('cursor'),
  retroPicture: readSetting('Video', 'RetroPicture'),
});

function wear({ skin, foeBar, cursor, retroPicture }: Overhaul): void {
  setPref('skin', skin);
  resetPrefs(['windowLooks']);
  setPref('foeBar', foeBar);
  setPref('cursor', cursor);
  writeSetting('Video', 'RetroPicture', retroPicture);
}

/**
 * Runs `reset`, which may reset only a part of the look, such as the settings of one page. If nothing complete is left,
 * the look becomes `whole`, or else stays as it was.
 */
export function resetWithLook(reset: () => void, whole?: OverhaulName): void {
  const before = currentOverhaul();
  reset();
  if (before && !currentOverhaul()) applyOverhaul(whole ?? before);
}

/** The look that matches the current settings; undefined if none does. */
export const currentOverhaul = (): OverhaulName | undefined =>
  OVERHAUL_NAMES.find((name) => {
    const { skin, foeBar, cursor, retroPicture } = OVERHAULS[name];
    const now = lookNow();
    return (
      now.skin === skin &&
      LOOK_WINDOWS.every((window) => lookOf(window) === skin) &&
      now.foeBar === foeBar &&
      now.cursor === cursor &&
      now.retroPicture === retroPicture
    );
  });
