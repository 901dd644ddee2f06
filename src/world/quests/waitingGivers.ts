/**
 * Keeps quest givers at the place where they gave the quest, at any hour, unless the quest has moved them.
 */

import type { QuestEngine } from '../../quests/machine/engine';
import type { Quest } from '../../quests/machine/quest';
import type { Uses } from '../uses';

/** Reads the id that `QuestTalk` gives to people of a town. `building` is 0 outdoors. Null for other ids. */
export function readTownId(npc: string): { town: number; building: number; seed: number } | null {
  const parts = /^(\d+):(\d+):(\d+)$/.exec(npc)?.map(Number);
  if (!parts) return null;
  const [, town = 0, building = 0, seed = 0] = parts;
  return { town, building, seed };
}

/** Hidden, dead, or moved by the quest. */
const hasLeft = ({ giver }: Quest): boolean =>
  giver !== undefined && (giver.hidden || giver.destroyed || (giver.at !== null && giver.at !== 'home'));

export class WaitingGivers {
  #known = '';
  /** Buildings with a waiting quest giver, as "mapId:buildingKey". */
  readonly #houses = new Set<string>();

  constructor(
    private readonly world: Uses<'living'>,
    private readonly engine: QuestEngine,
  ) {}

  /** Once per game minute. */
  update(): void {
    const towns = new Map<number, Map<number, number | null>>();
    const askers: string[] = [];
    this.#houses.clear();
    for (const quest of this.engine.quests.values()) {
      const giver = readTownId(quest.questor);
      // Quest givers outdoors have no building to wait in.
      if (!giver?.building) continue;
      const { town, building, seed } = giver;
      const away = hasLeft(quest);
      towns.set(town, (towns.get(town) ?? new Map()).set(seed, away ? null : building));
      askers.push(`${quest.questor} ${away}`);
      if (!away) this.#houses.add(`${town}:${building}`);
    }
    const known = askers.join();
    if (known === this.#known) return;
    this.#known = known;
    this.world.living.appoint(towns);
  }

  isExpected(mapId: number, buildingKey: number): boolean {
    return this.#houses.has(`${mapId}:${buildingKey}`);
  }
}
