/** All available scripts. Each is parsed on first use. */

import type { QuestDefinition } from './definition';
import { type PackRow, readPackList } from './packList';
import { parseQuestScript, questFileKey } from './readScript';
import { QuestTables, type TableName } from './tables';

export interface QuestPack {
  /** Scripts by file name. */
  readonly scripts: Readonly<Record<string, string>>;
  /** The list of offers. Packs whose quests start automatically have none. */
  readonly list?: string;
  /** Additional rows for the shared tables. */
  readonly tables?: Partial<Record<TableName, string>>;
}

interface Shelf {
  readonly text: string;
  readonly tables: QuestTables;
  definition?: QuestDefinition | null;
}

type QuestWords = Pick<QuestDefinition, 'displayName' | 'messages'>;

export class QuestLibrary {
  private readonly shelves = new Map<string, Shelf>();
  private readonly offers = new Map<string, PackRow>();
  private readonly shared = new QuestTables();
  /** Translated scripts, of which only the messages are used. */
  #translations: ReadonlyMap<string, string> = new Map();
  /** Names and messages of the translated scripts, each read on first use. Null if it cannot be read. */
  readonly #words = new Map<string, QuestWords | null>();

  loadQuestPack({ scripts, list, tables }: QuestPack): void {
    const own = new QuestTables(tables);
    for (const [path, text] of Object.entries(scripts)) {
      this.shelves.set(questFileKey(path), { text, tables: own });
    }
    if (list !== undefined) for (const row of readPackList(list)) this.offers.set(row.name, row);
  }

  get keys(): readonly string[] {
    return [...this.shelves.keys()];
  }

  get rows(): readonly PackRow[] {
    return [...this.offers.values()];
  }

  rowOf(key: string): PackRow | undefined {
    return this.offers.get(key);
  }

  tablesOf(key: string): QuestTables {
    return this.shelves.get(key)?.tables ?? this.shared;
  }

  /** Replaces the translated scripts. Running quests use them at once. */
  setTranslations(scripts: Iterable<readonly [path: string, text: string]>): void {
    this.#translations = new Map([...scripts].map(([path, text]) => [questFileKey(path), text]));
    this.#words.clear();
  }

  #wordsOf({ key, displayName, messages }: QuestDefinition): QuestWords | null {
    const text = this.#translations.get(key);
    if (text === undefined) return null;
    let words = this.#words.get(key);
    if (words === undefined) {
      try {
        const read = parseQuestScript(key, text);
        const own = [...read.messages].filter(([id]) => messages.has(id));
        words = {
          displayName: read.displayName || displayName,
          messages: new Map([...messages, ...own]),
        };
      } catch (error) {
        console.warn(`[quests] the translation of ${key} cannot be read:`, error);
        words = null;
      }
      this.#words.set(key, words);
    }
    return words;
  }

  /** The definition with the name and messages in the current language. */
  #translated(definition: QuestDefinition): QuestDefinition {
    const words = () => this.#wordsOf(definition);
    return {
      ...definition,
      get displayName() {
        return (words() ?? definition).displayName;
      },
      get messages() {
        return (words() ?? definition).messages;
      },
      get isTranslated() {
        return words() !== null;
      },
    };
  }

  /** Undefined if the script is missing or invalid; errors are logged once. */
  definition(key: string): QuestDefinition | undefined {
    const shelf = this.shelves.get(key);
    if (!shelf) return undefined;
    if (shelf.definition === undefined) {
      try {
        shelf.definition = this.#translated(parseQuestScript(key, shelf.text));
      } catch (error) {
        console.error(error instanceof Error ? error.message : error);
        shelf.definition = null;
      }
    }
    return shelf.definition ?? undefined;
  }
}
