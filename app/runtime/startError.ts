/** Why the application cannot start, in words for the player. Every line is a text to translate. */

export interface StartProblem {
  readonly message: string;
  readonly detail: string;
}

const NO_WINDOW = 'The game window could not be opened';

/** Released in 2023. The game's pages are built for it and later ones. */
export const OLDEST_BROWSER = 111;

/**
 * `satisfies` checks each entry but keeps its exact type, so folderLocked can be called directly
 * and a misspelt key does not compile.
 */
export const START_PROBLEMS = {
  noBrowser: {
    message: 'One thing is missing',
    detail:
      'CVO Zuvuvu plays in a window of Chromium, Chrome or Edge, and none of them was found on this computer.\n' +
      "Install Chrome or Edge, or take Chromium from your system's own software shop. Then start the game again.",
  },
  browserTooOld: (version: string) => ({
    message: NO_WINDOW,
    detail: `Your browser is too old for the game: it is version ${version}, and ${OLDEST_BROWSER} is needed. Update it, then start the game again.`,
  }),
  browserForbidden: {
    message: NO_WINDOW,
    detail:
      'An administrator of this computer forbids the game to open a window of the browser. Ask them to change the policy RemoteDebuggingAllowed.',
  },
  browserSilent: {
    message: NO_WINDOW,
    detail: 'The browser did not answer. Restart your computer, then start the game again.',
  },
  browserEnded: {
    message: NO_WINDOW,
    detail: 'The browser closed at once. Is there a screen, and does the browser open without the game?',
  },
  folderLocked: (folder: string) => ({
    message: 'The game may not write to its own folder',
    detail: `Saves and settings are in ${folder}. It is read-only, or something in it belongs to another user, as after a start with sudo.`,
  }),
  diskFull: {
    message: 'The disk is full',
    detail: 'There is no room left for saves. Free some space, then start the game again.',
  },
  silentInstance: {
    message: 'CVO Zuvuvu is already open, but does not answer',
    detail: 'Wait a moment or end it, then start the game again.',
  },
} satisfies Readonly<Record<string, StartProblem | ((...facts: string[]) => StartProblem)>>;

export class StartError extends Error {
  readonly problem: StartProblem;

  constructor(problem: StartProblem) {
    // The detail becomes the error's message, so code that reads only `message` still gets the
    // explanation; `problem` keeps the heading as well.
    super(problem.detail);
    this.problem = problem;
  }
}

/** The browser opens no window, so not even one with this message. */
export class BrowserError extends StartError {}

/**
 * Typed as unknown because `includes` on a list of strings would not accept a code that may be
 * undefined.
 */
const LOCKED: readonly unknown[] = ['EACCES', 'EPERM', 'EROFS'];
const FULL: readonly unknown[] = ['ENOSPC', 'EDQUOT'];

/** `folder` has the player's saves and settings. */
export function problemOf(error: unknown, folder: string): StartProblem {
  // Comes first because these errors already carry their text. They have no code, so further down
  // they would lose their own heading and get NO_WINDOW. BrowserError is covered by inheritance.
  if (error instanceof StartError) return error.problem;
  // The cast checks nothing at run time. It expects an Error or similar object: destructuring null
  // or undefined would throw here.
  const { code, message } = error as NodeJS.ErrnoException;
  // An error with code EROFS, for example, gives the text with `folder` in it, whichever path the
  // failed call had used.
  if (LOCKED.includes(code)) return START_PROBLEMS.folderLocked(folder);
  if (FULL.includes(code)) return START_PROBLEMS.diskFull;
  // Reached with any other code or none, such as ENOENT; the error's own message is shown
  // untranslated.
  return { message: NO_WINDOW, detail: message };
}
