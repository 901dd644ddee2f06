import { readSetting } from '../../systems/settings/settings';
import { hudText } from '../../ui/notify';

/** Shows news about the player's quests and journal, unless they want none. */
export function tellNews(text: string): void {
  if (readSetting('Gameplay', 'QuestHerald')) hudText(text);
}
