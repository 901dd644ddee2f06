/** What the scripts may do against the rules, and why. */

/** Quests that begin without a list's row: by a letter, a moment of the game, another quest or the console. */
export const STARTED_OTHERWISE =
  /^(__DEMO\d\d|S\d{7}|_BRISIEN|_TUTOR__|_CUREVAM|_CUREWER|TWOSWIM1|VUR_SHIP_(BASE|RAID)|[1-9T-Z]0C0[0X]Y00|K0C00Y06|R0C11Y27)$/;

/** Faults that a script is allowed, by their words. */
export const ALLOWED: Readonly<Record<string, readonly RegExp[]>> = {
  // Shows how a mod's own statement is written.
  __DEMO01: [/no statement/, /never ends/],
  __DEMO02: [/never ends/],
  // Shows references to what was never declared.
  __DEMO03: [/never ends/, /names nothing/],
  __DEMO04: [/never ends/, /never started/, /nothing shows/],
  __DEMO06: [/never ends/],
  __DEMO08: [/never ends/, /names nothing/, /nothing sets/, /nothing shows/, /is not used/],
  __DEMO10: [/never ends/, /is not used/],
  __DEMO13: [/never ends/],
  __DEMO14: [/never ends/],
  __DEMO15: [/never ends/],
  __DEMO16: [/never ends/],
  __DEMO17: [/never ends/],
  __DEMO18: [/never ends/],
  __DEMO20: [/never ends/],
  // An old machine's leftover.
  B0B71Y03: [/no statement/],
};

/** Flags that the game itself raises. */
export const RAISED_BY_THE_GAME = ['FinishedMantellanCrux', 'LysandusSatisfied'];
/** Flags that stand for what never comes to pass. */
export const NEVER_RAISED = [
  'TookTheCure',
  'Unused1',
  'Unused2',
  'OpenedShapeshifters',
  'UnknownElysanna',
  'UnknownHelseth',
];

/**
 * Quests whose last deed brings the reward at once, wherever the player is, if they have spoken to its giver before: their
 * errands are told so.
 */
export const REWARDED_AT_ONCE: readonly string[] = [
  'A0C00Y00 _questdone',
  'A0C00Y00 _badend',
  'A0C0XY04 _givereward',
  'L0A01L00 _S.06',
  'N0B11Y18 _success',
  'N0B40Y07 _S.09',
  'W0C00Y00 _pcgetsgold',
];

/** Whoever speaks to the sleeper has woken him. */
export const LOST_BY_A_WORD: readonly string[] = ['N0B20Y02'];
