/** Restores what running quests have lost. */

import type { QuestEngine } from '../machine/engine';

export interface Repaired {
  /** Items put back into the pack. */
  readonly items: number;
  /** Places marked on the map again. */
  readonly places: number;
}

export function repairQuests(engine: QuestEngine): Repaired {
  const { host } = engine;
  let items = 0;
  let places = 0;
  for (const quest of engine.quests.values()) {
    for (const task of quest.tasks.values()) {
      for (const { typeName, fields, isComplete } of task.work) {
        const site = quest.getPlace(String(fields['place']))?.siteDetails;
        if (typeName !== 'RevealLocation' || !isComplete || !site) continue;
        host.discoverLocation(site);
        places++;
      }
    }
    for (const resource of quest.resources.values()) {
      if (resource.kind !== 'Item' || resource.at !== 'pack') continue;
      if (!host.carriesQuestItem(quest.ref(resource.symbol))) items++;
      quest.putIntoPack(resource);
    }
  }
  host.mountCurrentSite();
  return { items, places };
}
