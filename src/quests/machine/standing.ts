/** Whose opinion a name in a script stands for. */

import type { Quest } from './quest';

/** The faction of one of the quest's people, or of a name of the table; 0 for neither. */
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
