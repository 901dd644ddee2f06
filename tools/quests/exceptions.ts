/** Exceptions to the rules for scripts, with their reasons. */

/** Quests that no list offers: a letter, an event of the game, another quest or the console starts them. */
export const STARTED_OTHERWISE =
  /^(__DEMO\d\d|S\d{7}|_BRISIEN|_TUTOR__|_CUREVAM|_CUREWER|TWOSWIM1|VUR_SHIP_(BASE|RAID)|[1-9T-Z]0C0[0X]Y00|K0C00Y06|R0C11Y27)$/;

/** Faults that a script may have, as patterns for their text. */
export const ALLOWED: Readonly<Record<string, readonly RegExp[]>> = {
  // Shows how to write a statement that a mod defines.
  __DEMO01: [/no statement/, /never ends/],
  __DEMO02: [/never ends/],
  // Shows references to undeclared symbols.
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
  // The game sets it: `callOffHunt`.
  _CUREVAM: [/nothing sets the task _cured/],
  _CUREWER: [/nothing sets the task _cured/],
  // Has a line that only the original game understood.
  B0B71Y03: [/no statement/],
};

/** Flags that the game raises itself. */
export const RAISED_BY_THE_GAME = ['FinishedMantellanCrux', 'LysandusSatisfied'];
/** Flags that are never raised, on purpose. */
export const NEVER_RAISED = [
  'TookTheCure',
  'Unused1',
  'Unused2',
  'OpenedShapeshifters',
  'UnknownElysanna',
  'UnknownHelseth',
];

/**
 * Tasks that pay the reward as soon as the last goal is reached, wherever the player is, if the player has talked to
 * the giver before. The quest hints say so.
 */
export const REWARDED_ANYWHERE: readonly string[] = [
  'A0C00Y00 _questdone',
  'A0C00Y00 _badend',
  'A0C0XY04 _givereward',
  'L0A01L00 _S.06',
  'N0B00Y17 _S.19',
  'N0B11Y18 _success',
  'N0B40Y07 _reward',
  'N0B40Y07 _S.09',
  'W0C00Y00 _pcgetsgold',
];

/** Quests that are lost by talking: it wakes the person who must stay asleep. */
export const LOST_BY_TALKING: readonly string[] = ['N0B20Y02'];

/** Messages in which "he" or "she" means somebody else than the person named last. */
export const MEANS_ANOTHER: readonly string[] = [
  '40C00Y00 1020',
  'A0C00Y06 1010',
  'A0C01Y06 1030',
  'A0C01Y09 1002',
  'A0C01Y13 1015',
  'A0C01Y13 1022',
  'A0C0XY04 1000',
  'A0C0XY04 1014',
  'A0C10Y05 1006',
  'B0B00Y00 1002',
  'B0B00Y00 1004',
  'B0B60Y12 1002',
  'C0B00Y02 1014',
  'F0B00Y00 1004',
  'K0C00Y06 1012',
  'K0C00Y06 1013',
  'K0C00Y06 1014',
  'K0C00Y06 1046',
  'L0B20Y02 1020',
  'L0B40Y04 1020',
  'L0B50Y11 1010',
  'M0B00Y16 1002',
  'M0B00Y17 1004',
  'N0B00Y09 1005',
  'N0B00Y16 1002',
  'N0B00Y16 1020',
  'N0B21Y14 1018',
  'Q0C0XY02 1009',
  'R0C10Y04 1011',
  'R0C10Y15 1007',
  'R0C11Y26 1020',
  'R0C11Y26 1021',
  'R0C20Y22 1013',
  'R0C20Y22 1015',
  'S0000009 1002',
  'FetchWood04 1010',
];
