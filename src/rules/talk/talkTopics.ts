/** Topics that the player can ask townspeople about: buildings, people, things, and places elsewhere. */

import placesSource from '../../../data/tables/talkPlaces.csv?raw';
import { optional, readTable, text, whole } from '../../core/table';
import { translate } from '../../text/textManager';

export interface TalkBuilding {
  readonly buildingKey: number;
  readonly buildingType: number;
  readonly factionId: number;
  readonly name: string;
}

export interface TopicEntry {
  readonly label: string;
  readonly buildingKey?: number;
  /** Type of the building, if it is the only one of its type: its name may not contain it. */
  readonly kind?: string;
  /** Index in the table of buildings that a town may lack. */
  readonly regional?: number;
  /** Whether the speaker knows about it; null until that is decided. */
  knows: boolean | null;
  readonly entries?: readonly TopicEntry[];
}

export interface TalkDeps {
  readonly currentRegionIndex?: () => number;
  /** Buildings of the current place. */
  readonly buildings?: () => readonly TalkBuilding[];
  /** Name of a type of building. */
  readonly kindName?: (buildingType: number) => string;
}

const REGIONAL = readTable('talkPlaces', placesSource, { kind: whole, region: optional(whole), name: text });
const keyOf = ({ kind }: { readonly kind: number }) => `place.${kind}.name`;
/** Names of the places that a town may lack, by their text keys. */
export const placeWords = REGIONAL.map((row) => [keyOf(row), row.name] as const);
const FIRST_OF_A_REGION = 8;
const LAST_OF_A_REGION = 17;
const FIRST_OF_A_FACTION = 20;

export class TalkTopics {
  listBuildings: readonly TalkBuilding[] | null = null;
  listTopicLocation: readonly TopicEntry[] | null = null;

  constructor(readonly deps: TalkDeps = {}) {}

  getBuildingList(): readonly TalkBuilding[] {
    this.listBuildings ??= this.deps.buildings?.() ?? [];
    return this.listBuildings;
  }

  doesBuildingExistLocally(kind: number, byFaction: boolean): boolean {
    return this.getBuildingList().some(
      ({ buildingType, factionId }) => (byFaction ? factionId : buildingType) === kind,
    );
  }

  addRegionalBuildingTalkItem(index: number, list: TopicEntry[]): void {
    const row = REGIONAL[index];
    if (row) list.push({ label: translate(keyOf(row), row.name), regional: index, knows: null });
  }

  /** Adds types of building that the town lacks. */
  addRegionalItems(list: TopicEntry[]): void {
    const here = this.deps.currentRegionIndex?.() ?? -1;
    for (const [index, { kind, region }] of REGIONAL.entries()) {
      if (index >= FIRST_OF_A_REGION && index <= LAST_OF_A_REGION && region !== here) continue;
      if (!this.doesBuildingExistLocally(kind, index >= FIRST_OF_A_FACTION)) {
        this.addRegionalBuildingTalkItem(index, list);
      }
    }
  }

  /** Topics about places: the town's buildings by type, then types that it lacks. */
  locations(): readonly TopicEntry[] {
    if (this.listTopicLocation) return this.listTopicLocation;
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
