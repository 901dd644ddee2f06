/** A parsed script: the template for running quests. */

import type { PersonLook } from '../../core/codes/people';

/** Normalises a symbol: upper and lower case matter, trailing underscores do not. */
export function symbolName(text: string): string {
  let end = text.length;
  while (text[end - 1] === '_') end--;
  return text.slice(0, end);
}

export interface MessageLine {
  readonly text: string;
}
/** One variant of a message. */
export type Variant = readonly MessageLine[];

interface Declared {
  readonly symbol: string;
  readonly line: number;
  /** Numbers of the messages with an answer about it and with a rumour; 0 for none. */
  readonly anyInfo: number;
  readonly rumors: number;
}

export type ItemClass =
  | { readonly by: 'name' | 'artifact' | 'gift'; readonly name: string }
  | { readonly by: 'gold'; readonly range: readonly [number, number] | null }
  | { readonly by: 'number'; readonly group: number; readonly place: number };

export interface ItemDeclaration extends Declared {
  readonly kind: 'Item';
  readonly item: ItemClass;
  /** Replaces the usual name of such an item. */
  readonly title: string;
  /** Message shown each time the player uses it. */
  readonly used: number;
}

export interface PersonDeclaration extends Declared {
  readonly kind: 'Person';
  readonly identity: 'group' | 'faction' | 'factiontype' | 'named';
  readonly name: string;
  readonly sex: 'male' | 'female' | null;
  /** Null draws them at random. */
  readonly looks: PersonLook | null;
  readonly scope: 'local' | 'remote';
  /** Symbol of the place where they live, or of a relative in whose home; empty for a random home that suits them. */
  readonly lives: string;
  /** Their own name; empty for a random one. */
  readonly called: string;
}

export interface PlaceDeclaration extends Declared {
  readonly kind: 'Place';
  readonly scope: 'local' | 'remote' | 'permanent' | 'randompermanent';
  /** A type of place, or names of specific places. */
  readonly names: readonly string[];
  /** During the quest only its own people are in this building. */
  readonly empty: boolean;
}

/** Lengths in game minutes. */
export interface ClockDeclaration extends Declared {
  readonly kind: 'Clock';
  readonly least: number;
  readonly most: number;
  readonly flag: number | null;
  readonly range: readonly [number, number];
  /** Symbols of the only people and places whose distance counts; empty for all of the quest. */
  readonly to: readonly string[];
}

export interface FoeDeclaration extends Declared {
  readonly kind: 'Foe';
  readonly count: number;
  readonly name: string;
  /** Their own name; empty if it is drawn. */
  readonly title: string;
  /** Symbol of the person or other foe whom the player fights in this figure; empty for none. */
  readonly person: string;
}

export type Declaration =
  ItemDeclaration | PersonDeclaration | PlaceDeclaration | ClockDeclaration | FoeDeclaration;

export interface ScriptLine {
  readonly text: string;
  /** Line number in the file, from 1. */
  readonly line: number;
}

export interface TaskDefinition {
  /** "0" for the start-up block. The name of an `until` block contains spaces, so that no symbol can be equal to it. */
  readonly symbol: string;
  readonly head: 'startup' | 'task' | 'until' | 'variable' | 'flag';
  readonly line: number;
  /** The task that ends an `until` block. */
  readonly target?: string;
  /** Name of a flag that all quests share. */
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
  readonly isTranslated?: boolean;
}

/** Whether a script belongs to the main story. */
export const isStory = (key: string): boolean => /^S\d{7}$/.test(key);

/** Key of a main quest, by the number that scripts use. */
export const storyKey = (number: unknown): string => `S${String(number).padStart(7, '0')}`;
