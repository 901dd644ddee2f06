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

export class QuestLibrary {
  private readonly shelves = new Map<string, Shelf>();
  private readonly offers = new Map<string, PackRow>();
  private readonly shared = new QuestTables();
  /** Translated scripts, of which only the messages are used. */
  private readonly words = new Map<string, string>();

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

  /** Adds a translated script. Call it before the quest's first use. */
  translate(path: string, text: string): void {
    this.words.set(questFileKey(path), text);
  }

  private translated(definition: QuestDefinition): QuestDefinition {
    const text = this.words.get(definition.key);
    if (text === undefined) return definition;
    try {
      const { messages, displayName } = parseQuestScript(definition.key, text);
      const own = [...messages].filter(([id]) => definition.messages.has(id));
      return {
        ...definition,
        displayName,
        messages: new Map([...definition.messages, ...own]),
        isTranslated: true,
      };
    } catch (error) {
      console.warn(`[quests] the translation of ${definition.key} cannot be read:`, error);
      return definition;
    }
  }

  /** Undefined if the script is missing or invalid; errors are logged once. */
  definition(key: string): QuestDefinition | undefined {
    const shelf = this.shelves.get(key);
    if (!shelf) return undefined;
    if (shelf.definition === undefined) {
      try {
        shelf.definition = this.translated(parseQuestScript(key, shelf.text));
      } catch (error) {
        console.error(error instanceof Error ? error.message : error);
        shelf.definition = null;
      }
    }
    return shelf.definition ?? undefined;
  }
}
