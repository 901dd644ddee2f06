/** Whoever has given the player something to do is found where they gave it, at any hour, unless the quest has taken them elsewhere. */

import type { QuestEngine } from '../../quests/machine/engine';
import type { Quest } from '../../quests/machine/quest';
import type { Uses } from '../uses';

/** Somebody of a town as `QuestTalk` names them: its number on the map, the building, and who of those there. */
const OF_A_TOWN = /^(\d+):(\d+):(\d+)$/;

/** Hidden, dead, or gone along with the player. */
function isAway({ questor, resources }: Quest): boolean {
  for (const person of resources.values()) {
    if (person.kind !== 'Person' || person.npc !== questor) continue;
    return person.hidden || person.destroyed || (person.at !== null && person.at !== 'home');
  }
  return false;
}

export class Askers {
  #known = '';
  /** Buildings in which somebody waits, each with the town's number before it. */
  readonly #houses = new Set<string>();

  constructor(
    private readonly world: Uses<'living'>,
    private readonly engine: QuestEngine,
  ) {}

  /** Once a game minute. */
  look(): void {
    const towns = new Map<number, Map<number, number | null>>();
    const askers: string[] = [];
    this.#houses.clear();
    for (const quest of this.engine.quests.values()) {
      const [, town = 0, building = 0, seed = 0] = OF_A_TOWN.exec(quest.questor)?.map(Number) ?? [];
      // Whoever asks under the open sky has no house to go to.
      if (building === 0) continue;
      const away = isAway(quest);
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
