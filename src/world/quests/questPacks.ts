/** Loads the quest packs that are switched on. */

import { QuestLibrary, type QuestPack } from '../../quests/script/library';
import type { TableName } from '../../quests/script/tables';
import { packQuests } from '../../systems/language/language';
import type { FeatureName } from '../../systems/settings/features';
import { isActive } from '../../systems/settings/modSettings';

/** Packs that are loaded only with a mod. Pirates ask for theirs at each voyage. */
const OF_MODS: Readonly<Record<string, FeatureName>> = {
  foraging: 'foraging',
  roleplay: 'roleplayRealism',
};
const OWN_TABLE = /^Quests-(\w+)\.txt$/;

/** The texts of all quests, in a separate chunk because of their size. */
export const fetchQuests = () => import('./allScripts');

export async function openQuestLibrary(): Promise<QuestLibrary> {
  const { QUEST_FILES } = await fetchQuests();
  const packs = new Map<
    string,
    { scripts: Record<string, string>; list?: string; tables: QuestPack['tables'] }
  >();
  for (const [path, text] of Object.entries(QUEST_FILES)) {
    const [folder = '', file = ''] = path.split('/').slice(-2);
    const mod = OF_MODS[folder];
    if (folder === 'tables' || (mod && !isActive(mod))) continue;
    const pack = packs.get(folder) ?? { scripts: {}, tables: {} };
    packs.set(folder, pack);
    const table = OWN_TABLE.exec(file)?.[1];
    if (file.startsWith('QuestList-')) pack.list = text;
    else if (table) pack.tables = { ...pack.tables, [lowerFirst(table) as TableName]: text };
    else pack.scripts[file] = text;
  }
  const library = new QuestLibrary();
  for (const pack of packs.values()) library.loadQuestPack(pack as QuestPack);
  translateQuests(library);
  return library;
}

/** Takes the quests of the current language's pack. Call it again after a change of language. */
export const translateQuests = (library: QuestLibrary): void =>
  library.setTranslations(
    packQuests().map(({ name, bytes }) => [name, new TextDecoder().decode(bytes)] as const),
  );

const lowerFirst = (name: string) => name.charAt(0).toLowerCase() + name.slice(1);
