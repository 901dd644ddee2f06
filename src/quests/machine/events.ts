/** What happens in the game that quests may wait for. */

export type QuestEvent =
  | {
      readonly kind: 'clickedPerson';
      readonly npc: string;
      /** Set by the first quest that takes a thing for this click: nobody else hears of it. */
      taken: boolean;
      /** Whether anything was said. */
      answered: boolean;
    }
  | { readonly kind: 'talk'; readonly faction: number }
  | {
      readonly kind: 'clickedItem' | 'usedItem' | 'droppedItem' | 'clickedFoe' | 'injured' | 'killed';
      readonly uid: number;
      readonly symbol: string;
      /** A death that the quest itself brought about and counted. */
      readonly counted?: boolean;
    }
  | { readonly kind: 'cast'; readonly spell: number }
  /** Into or out of a location by its kind; -1 for a building or dungeon within one. */
  | { readonly kind: 'enters' | 'exits'; readonly locationType: number };
