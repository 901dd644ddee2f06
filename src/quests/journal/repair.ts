/** Restores what running quests have lost. */

import type { QuestEngine } from '../machine/engine';

/**
 * Marks known places again and puts lost items back into the pack. Returns their number. A prisoner gets none, because the
 * court returns them after the sentence.
 */
export function repairQuests(engine: QuestEngine): number {
  const { host } = engine;
  let returned = 0;
  for (const quest of engine.quests.values()) {
    for (const task of quest.tasks.values()) {
      for (const { typeName, fields, isComplete } of task.work) {
        const site = quest.getPlace(String(fields['place']))?.siteDetails;
        if (typeName === 'RevealLocation' && isComplete && site) host.discoverLocation(site);
      }
    }
    for (const item of quest.resources.values()) {
      if (item.kind !== 'Item' || host.isHeld()) continue;
      const isCarried = host.carriesQuestItem(quest.ref(item.symbol));
      // The engine takes a missing item for a dropped one, but players cannot drop most of them.
      const isLost = item.at === 'ground' && !quest.isToBeDropped(item.symbol);
      if (isCarried || !(isLost || item.at === 'pack')) continue;
      item.at = 'pack';
      quest.putIntoPack(item);
      returned++;
    }
  }
  host.mountCurrentSite();
  return returned;
}
