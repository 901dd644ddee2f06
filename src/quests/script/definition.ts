/** What a script says, as read: the template that every running quest of its kind is made from. */

/** A symbol as tasks and resources are known by: letter case counts, trailing underscores do not. */
export function symbolName(text: string): string {
  let end = text.length;
  while (text[end - 1] === '_') end--;
  return text.slice(0, end);
}

export interface MessageLine {
  readonly text: string;
  readonly centred: boolean;
}
/** One way to word a message. */
export type Variant = readonly MessageLine[];

interface Declared {
  readonly symbol: string;
  readonly line: number;
  /** Messages: what people answer about it, and the rumour that tells of it; 0 for none. */
  readonly anyInfo: number;
  readonly rumors: number;
}

export type ItemClass =
  | { readonly by: 'name' | 'artifact'; readonly name: string }
  | { readonly by: 'gold'; readonly range: readonly [number, number] | null }
  | { readonly by: 'number'; readonly group: number; readonly place: number };

export interface ItemDeclaration extends Declared {
  readonly kind: 'Item';
  readonly item: ItemClass;
  /** Shown each time the player uses it. */
  readonly used: number;
}

export interface PersonDeclaration extends Declared {
  readonly kind: 'Person';
  readonly identity: 'group' | 'faction' | 'factiontype' | 'named';
  readonly name: string;
  readonly face: number | null;
  readonly sex: 'male' | 'female' | null;
  readonly scope: 'local' | 'remote';
  readonly atHome: boolean;
}

export interface PlaceDeclaration extends Declared {
  readonly kind: 'Place';
  readonly scope: 'local' | 'remote' | 'permanent' | 'randompermanent';
  /** A kind of place, or places of their own. */
  readonly names: readonly string[];
}

/** Lengths in game minutes. */
export interface ClockDeclaration extends Declared {
  readonly kind: 'Clock';
  readonly least: number;
  readonly most: number;
  readonly flag: number | null;
  readonly range: readonly [number, number];
}

export interface FoeDeclaration extends Declared {
  readonly kind: 'Foe';
  readonly count: number;
  readonly name: string;
}

export type Declaration =
  ItemDeclaration | PersonDeclaration | PlaceDeclaration | ClockDeclaration | FoeDeclaration;

export interface ScriptLine {
  readonly text: string;
  /** Where it stands in the file, from 1. */
  readonly line: number;
}

export interface TaskDefinition {
  /** The start-up block is "0"; an `until` block's name holds blanks, so that no symbol can meet it. */
  readonly symbol: string;
  readonly head: 'startup' | 'task' | 'until' | 'variable' | 'flag';
  readonly line: number;
  /** The task that ends an `until` block. */
  readonly target?: string;
  /** The name of the flag that all quests share. */
  readonly flag?: string;
  readonly lines: ScriptLine[];
}

export interface QuestDefinition {
  readonly key: string;
  readonly questName: string;
  readonly displayName: string;
  readonly messages: ReadonlyMap<number, readonly Variant[]>;
  readonly resources: readonly Declaration[];
  readonly tasks: readonly TaskDefinition[];
  /** Its messages are in another language than English. */
  readonly isTranslated?: true;
}

/** Whether a script is a link of the great story. */
export const isStory = (key: string): boolean => /^S\d{7}$/.test(key);

/** The key of a link, by the number that scripts call it by. */
export const storyKey = (number: unknown): string => `S${String(number).padStart(7, '0')}`;
