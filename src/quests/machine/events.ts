/** Events in the game that quests react to. */

export type QuestEvent =
  | {
      readonly kind: 'clickedPerson';
      readonly npc: string;
      /** Set by the first quest that takes an item for this click: the others no longer see the event. */
      taken: boolean;
      /** Whether a quest showed a message. */
      answered: boolean;
    }
  | { readonly kind: 'talk'; readonly faction: number }
  | {
      readonly kind: 'clickedItem' | 'usedItem' | 'droppedItem' | 'clickedFoe' | 'injured' | 'killed';
      readonly uid: number;
      readonly symbol: string;
      /** `killCount` already includes this death. */
      readonly counted?: boolean;
    }
  | { readonly kind: 'cast'; readonly spell: number }
  /** Entering or leaving a location, by its type; -1 for a building or dungeon within one. */
  | { readonly kind: 'enters' | 'exits'; readonly locationType: number };
