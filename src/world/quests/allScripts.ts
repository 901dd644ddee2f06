/** Every script, list and table of the quest packs, as one part of the game that is fetched with the world. */

export const QUEST_FILES = import.meta.glob<string>('../../../data/quests/*/*.txt', {
  query: '?raw',
  import: 'default',
  eager: true,
});
