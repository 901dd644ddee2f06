/** All scripts, lists and tables of the quest packs, as a separate chunk that is loaded on demand. */

export const QUEST_FILES = import.meta.glob<string>('../../../data/quests/*/*.txt', {
  query: '?raw',
  import: 'default',
  eager: true,
});
