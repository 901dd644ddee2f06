/**
 * Tells quests which of their items the player has picked up or put down since the last call. Inventory
 * windows do not report this.
 */

import type { QuestEngine } from '../../quests/machine/engine';
import type { Entity } from '../../rules/entity';

export function syncQuestItems(engine: QuestEngine, player: Entity): void {
  for (const quest of engine.quests.values()) {
    for (const { kind, symbol } of quest.resources.values()) {
      if (kind !== 'Item' || quest.getItem(symbol)?.at !== 'pack') continue;
      if (!engine.host.carriesQuestItem(quest.ref(symbol))) engine.putDown(quest.ref(symbol));
    }
  }
  for (const { quest: ref } of player.items) {
    const item = ref && engine.getQuest(ref.uid)?.getItem(ref.symbol);
    if (ref && item && item.at !== 'pack') engine.pickUp(ref);
  }
}
