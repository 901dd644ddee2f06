/** Quest items that a player carries. The game, and the tool that plays quests, use the same functions. */

import type { Entity } from '../../rules/entity';
import type { ItemRecord } from '../../rules/items/item';
import { takeOut } from '../../rules/items/pack';
import { canMerge, countOf, takeFromList } from '../../rules/items/stacks';
import type { QuestHost, QuestRef } from '../questHost';
import type { QuestEngine } from './engine';

type PackAnswers = Pick<QuestHost, 'addToPack' | 'removeFromPack' | 'carriesQuestItem' | 'releaseItem'>;

/** A quest item as it lies in the world or is carried by a foe. */
export const inWorld = (record: ItemRecord, quest: QuestRef): ItemRecord => ({ ...record, quest });

/** Finds the item or the foes with this reference. */
export const isOfQuest =
  ({ uid, symbol }: QuestRef) =>
  ({ quest }: { readonly quest?: QuestRef | null | undefined }): boolean =>
    quest?.uid === uid && quest.symbol === symbol;

export function questPack(player: () => Entity): PackAnswers {
  const itemOf = (ref: QuestRef) =>
    player().items.find(isOfQuest(ref)) ?? (player().wagonItems ?? []).find(isOfQuest(ref));
  return {
    addToPack: (item, ref) => {
      const carried = itemOf(ref);
      // Picked up from a pile or a body, the item has no `drops` flag yet, so its reference is replaced.
      if (carried) carried.quest = ref;
      else player().items.push({ ...item, questItem: true, quest: ref });
    },
    removeFromPack: (ref) => {
      for (const list of [player().items, player().wagonItems ?? []]) {
        const item = list.find(isOfQuest(ref));
        if (item) takeOut(player(), item, countOf(item), list);
      }
    },
    carriesQuestItem: (ref) => itemOf(ref) !== undefined,
    releaseItem: (ref, letter) => {
      const item = itemOf(ref);
      if (!item) return;
      delete item.questItem;
      delete item.quest;
      if (letter) item.letter = letter;
      for (const list of [player().items, player().wagonItems ?? []]) {
        const stack = list.includes(item) && list.find((other) => canMerge(other, item));
        if (!stack) continue;
        stack.stackCount = countOf(stack) + countOf(item);
        takeFromList(list, item);
      }
    },
  };
}

/**
 * Tells quests which of their items the player has picked up or put down since the last call. Inventory windows do not
 * report this.
 */
export function syncQuestItems(engine: QuestEngine, player: Entity): void {
  for (const quest of engine.quests.values()) {
    for (const { kind, symbol } of quest.resources.values()) {
      if (kind !== 'Item' || quest.getItem(symbol)?.at !== 'pack') continue;
      if (!engine.host.carriesQuestItem(quest.ref(symbol))) engine.putDown(quest.ref(symbol));
    }
  }
  for (const { quest: ref } of [...player.items]) {
    // Taken from a body, or given back by a court, after the quest had ended: without this, it could never be put down.
    if (ref && engine.isOver(ref.uid)) engine.host.releaseItem(ref);
    const item = ref && engine.getQuest(ref.uid)?.getItem(ref.symbol);
    if (ref && item && item.at !== 'pack') engine.pickUp(ref);
  }
}
