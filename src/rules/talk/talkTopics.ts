/** What one can ask the people of a place about: its houses, people and things, and what lies beyond it. */

import placesSource from '../../../data/tables/talkPlaces.csv?raw';
import { optional, readTable, text, whole } from '../../core/table';

export interface TalkBuilding {
  readonly buildingKey: number;
  readonly buildingType: number;
  readonly factionId: number;
  readonly name: string;
}

export interface TopicEntry {
  readonly label: string;
  readonly buildingKey?: number;
  /** What kind of house it is, for the only one of its kind: its name may not say so. */
  readonly kind?: string;
  /** Place in the table of houses that the town may lack. */
  readonly regional?: number;
  /** Whether the speaker knows about it; null while that is undecided. */
  knows: boolean | null;
  readonly entries?: readonly TopicEntry[];
}

export interface TalkDeps {
  readonly currentRegionIndex?: () => number;
  readonly isPlayerInside?: () => boolean;
  /** The direction from the player to a building, in words. */
  readonly buildingCompassDirection?: (buildingKey: number) => string | null;
  /** The buildings of the place at hand. */
  readonly buildings?: () => readonly TalkBuilding[];
  /** What a group of buildings is called. */
  readonly kindName?: (buildingType: number) => string;
}

const REGIONAL = readTable('talkPlaces', placesSource, { kind: whole, region: optional(whole), name: text });
const FIRST_OF_A_REGION = 8;
const LAST_OF_A_REGION = 17;
const FIRST_OF_A_FACTION = 20;

export class TalkTopics {
  listBuildings: readonly TalkBuilding[] | null = null;
  listTopicLocation: TopicEntry[] = [];
  listTopicPerson: TopicEntry[] = [];
  listTopicThing: TopicEntry[] = [];
  listTopicTellMeAbout: TopicEntry[] = [];
  rebuildTopicLists = true;

  constructor(readonly deps: TalkDeps = {}) {}

  getBuildingList(): readonly TalkBuilding[] {
    this.listBuildings ??= this.deps.buildings?.() ?? [];
    return this.listBuildings;
  }

  private theBuilding(buildingKey: number, asker: string): TalkBuilding {
    const found = this.getBuildingList().filter((building) => building.buildingKey === buildingKey);
    const [building] = found;
    if (!building) throw new Error(`${asker}(): No building with the queried key found`);
    if (found.length > 1) throw new Error(`${asker}(): More than one building with the queried key found`);
    return building;
  }

  getBuildingTypeForBuildingKey(buildingKey: number): number {
    return this.theBuilding(buildingKey, 'GetBuildingTypeForBuildingKey').buildingType;
  }

  getBuildingNameForBuildingKey(buildingKey: number): string {
    return this.theBuilding(buildingKey, 'GetBuildingNameForBuildingKey').name;
  }

  /** Another speaker knows other things. */
  resetNPCKnowledge(): void {
    this.resetNPCKnowledgeInTopicListRecursively(this.listTopicLocation);
    this.resetNPCKnowledgeInTopicListRecursively(this.listTopicPerson);
    this.resetNPCKnowledgeInTopicListRecursively(this.listTopicThing);
    this.resetNPCKnowledgeInTopicListRecursively(this.listTopicTellMeAbout);
    this.rebuildTopicLists = true;
  }

  resetNPCKnowledgeInTopicListRecursively(list: readonly TopicEntry[]): void {
    for (const entry of list) {
      entry.knows = null;
      if (entry.entries) this.resetNPCKnowledgeInTopicListRecursively(entry.entries);
    }
  }

  doesBuildingExistLocally(kind: number, byFaction: boolean): boolean {
    return this.getBuildingList().some(
      ({ buildingType, factionId }) => (byFaction ? factionId : buildingType) === kind,
    );
  }

  addRegionalBuildingTalkItem(index: number, list: TopicEntry[]): void {
    const row = REGIONAL[index];
    if (row) list.push({ label: row.name, regional: index, knows: null });
  }

  /** Houses that the place lacks, as far as people here speak of them. */
  addRegionalItems(list: TopicEntry[]): void {
    const here = this.deps.currentRegionIndex?.() ?? -1;
    for (const [index, { kind, region }] of REGIONAL.entries()) {
      if (index >= FIRST_OF_A_REGION && index <= LAST_OF_A_REGION && region !== here) continue;
      if (!this.doesBuildingExistLocally(kind, index >= FIRST_OF_A_FACTION)) {
        this.addRegionalBuildingTalkItem(index, list);
      }
    }
  }

  /** The list of places: the town's houses by their kind, then what it lacks. */
  locations(): readonly TopicEntry[] {
    if (!this.rebuildTopicLists) return this.listTopicLocation;
    this.rebuildTopicLists = false;
    const kinds = new Map<number, TopicEntry[]>();
    for (const { buildingKey, buildingType, name } of this.getBuildingList()) {
      const entries = kinds.get(buildingType) ?? [];
      kinds.set(buildingType, entries);
      entries.push({ label: name, buildingKey, knows: null });
    }
    const list: TopicEntry[] = [...kinds].map(([type, entries]) => {
      const kind = this.deps.kindName?.(type) ?? String(type);
      const [only] = entries;
      return only && entries.length === 1 ? { ...only, kind } : { label: kind, entries, knows: null };
    });
    this.addRegionalItems(list);
    this.listTopicLocation = list;
    return list;
  }
}
