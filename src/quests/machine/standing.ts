/** Finds the faction that a name in a script refers to. */

import type { Quest } from './quest';

/** Faction of one of the quest's people, or of a name in the table; 0 if there is none. */
export function factionNamed(quest: Quest, name: string): number {
  const person = quest.getPerson(name);
  if (person) return person.faction;
  const [, kind, faction = 0] = quest.tables.row('factions', name) ?? [];
  return kind === -1 ? faction : 0;
}

export function reputeWith(quest: Quest, name: string): number {
  const faction = factionNamed(quest, name);
  return faction > 0 ? quest.host.reputation(faction) : Number.NEGATIVE_INFINITY;
}
