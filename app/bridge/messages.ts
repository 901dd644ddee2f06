/** What the bridges and the shell say to each other. */

import type { UpdateLine } from '../../src/core/shell';
import type { LauncherView } from '../lib/launcherView';
import type { StorageSnapshot } from './snapshot';

/** The answer to the game page's first question. */
export interface GameStart {
  readonly platform: string;
  readonly versions: Readonly<Record<string, string>>;
  readonly savesPath: string;
  readonly framesLifted: boolean;
  /** A province comes with the game. */
  readonly province: boolean;
  readonly storage: StorageSnapshot;
}

export type GameMessage = 'came-up' | 'relock-pointer' | 'full-screen' | 'start-anew';

export interface ToGame {
  readonly updateLine: UpdateLine;
}

/** The launcher page asks for its view, or names the action of a button. */
export type LauncherMessage = 'view' | { readonly action: string; readonly arg: unknown };

export interface ToLauncher {
  readonly view: LauncherView;
  /** What stands on the page whatever the view is, by its English words. */
  readonly words: Readonly<Record<string, string>>;
  readonly language: string;
}
