/** The results of checking the player's disks. Types only, for all parts of the shell. */

export type Source = 'cvu' | 'steam' | 'gog' | 'folder';

export interface Find {
  readonly dir: string;
  readonly source: Source;
}

export interface Whole {
  readonly dir: string;
}

export interface NotWhole {
  /** Missing files; null if the folder has none of the game's files. */
  readonly missing: readonly string[] | null;
  readonly unreadable: boolean;
  /** The search below the folder stopped at its limit. */
  readonly cut?: boolean;
}

export type Judgement = Whole | NotWhole;

export type Question =
  | { readonly op: 'judge' | 'pick'; readonly dir: string }
  | { readonly op: 'detect'; readonly looseDirs: readonly string[] };

export type Answer = Judgement | { readonly done: true } | { readonly failed: true };
