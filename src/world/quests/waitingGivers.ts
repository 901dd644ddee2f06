/**
 * Keeps quest givers at the place where they gave the quest, at any hour, unless the quest has moved them. Keepers of
 * shops and inns to whom a quest leads also stay there.
 */

import type { QuestEngine } from '../../quests/machine/engine';
import type { Quest } from '../../quests/machine/quest';
import { isGone } from '../../quests/machine/whereabouts';
import type { Uses } from '../uses';

/** The id that quests have for a resident of a town. `building` is 0 outdoors. */
export const townId = (town: number, building: number, seed: number): string => `${town}:${building}:${seed}`;

/** Reads an id of `townId`. Null for other ids. */
export function readTownId(npc: string): { town: number; building: number; seed: number } | null {
  const parts = /^(\d+):(\d+):(\d+)$/.exec(npc)?.map(Number);
  if (!parts) return null;
  const [, town = 0, building = 0, seed = 0] = parts;
  return { town, building, seed };
}

/** Hidden, dead, or moved by the quest. */
const hasLeft = ({ giver }: Quest): boolean =>
  giver !== undefined && (giver.hidden || giver.destroyed || (giver.at !== null && giver.at !== 'home'));

/** Ids of the shopkeepers and innkeepers to whom a quest leads. */
const keepersOf = (quest: Quest): readonly string[] =>
  [...quest.resources.values()].flatMap((one) =>
    one.kind === 'Person' && one.isIndividualNPC && readTownId(one.npc) && !isGone(quest, one.symbol)
      ? one.npc
      : [],
  );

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
    const quests = [...this.engine.quests.values()];
    const givers = quests.map((quest) => ({ npc: quest.questor, away: hasLeft(quest) }));
    // Later entries win: a keeper stays for one quest even if another quest hides them.
    const keepers = quests.flatMap(keepersOf).map((npc) => ({ npc, away: false }));
    for (const { npc, away } of [...givers, ...keepers]) {
      const person = readTownId(npc);
      // Quest givers outdoors have no building to wait in.
      if (!person?.building) continue;
      const { town, building, seed } = person;
      towns.set(town, (towns.get(town) ?? new Map()).set(seed, away ? null : building));
      askers.push(`${npc} ${away}`);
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
