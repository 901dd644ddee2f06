/** Messages between the bridges and the shell. */

import type { UpdateLine } from '../../src/core/shell';
import type { LauncherView } from '../lib/launcherView';
import type { StorageSnapshot } from './snapshot';

/** The reply to the game page's first question. */
export interface GameStart {
  readonly platform: string;
  readonly versions: Readonly<Record<string, string>>;
  readonly savesPath: string;
  readonly framesLifted: boolean;
  /** Whether this copy includes a province. */
  readonly province: boolean;
  readonly links: Readonly<Record<string, string>>;
  readonly storage: StorageSnapshot;
}

export type GameMessage = 'came-up' | 'relock-pointer' | 'full-screen' | 'start-anew';

export interface ToGame {
  readonly updateLine: UpdateLine;
}

/** Requests the view, or reports the action of a button. */
export type LauncherMessage = 'view' | { readonly action: string; readonly arg: unknown };

export interface ToLauncher {
  readonly view: LauncherView;
  /** The page's fixed texts by their English wording. */
  readonly words: Readonly<Record<string, string>>;
  readonly language: string;
}
