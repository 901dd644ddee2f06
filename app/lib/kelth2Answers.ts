/** What a look at the player's disks can tell; pure words, for every part of the shell. */

export type Source = 'cvu' | 'steam' | 'gog' | 'folder';

export interface Find {
  readonly dir: string;
  readonly source: Source;
}

export interface Whole {
  readonly dir: string;
}

export interface NotWhole {
  /** What the folder lacks; null when it holds none of the game's files. */
  readonly missing: readonly string[] | null;
  readonly unreadable: boolean;
  /** The search under the folder ended before it ran out of folders. */
  readonly cut?: boolean;
}

export type Judgement = Whole | NotWhole;

export type Question =
  | { readonly op: 'judge' | 'pick'; readonly dir: string }
  | { readonly op: 'detect'; readonly looseDirs: readonly string[] };

export type Answer = Judgement | { readonly done: true } | { readonly failed: true };
