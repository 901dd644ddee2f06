/** Puts back what a quest is missing. Only a running game can do it, so it lends its hands to this row. */

import { signal } from '@preact/signals';
import { messageBox } from '../notify';
import { ActionRow } from '../parts/rows';
import { t } from '../words';

/** Repairs all quests, and answers what came of it. */
type Repair = () => string;
const repair = signal<Repair | null>(null);

/** The game that runs can repair its quests, until the answer is called. */
export function offerQuestRepair(work: Repair): () => void {
  repair.value = work;
  return () => {
    if (repair.value === work) repair.value = null;
  };
}

async function ask(work: Repair): Promise<void> {
  const title = t('menu.questRepair.title');
  const buttons = [t('menu.questRepair.go'), t('keys.cancel')];
  if ((await messageBox(t('menu.questRepair.ask'), { title, buttons })) !== 0) return;
  let line: string;
  try {
    line = work();
  } catch (error) {
    console.error('[quest] the quests could not be repaired:', error);
    line = t('menu.questRepair.failed');
  }
  void messageBox(line, { title });
}

export function QuestRepairRow() {
  const { value: work } = repair;
  return (
    <ActionRow
      label={t('menu.questRepair.name')}
      note={t(work ? 'menu.questRepair.note' : 'menu.questRepair.away')}
      disabled={!work}
      onPress={() => work && void ask(work)}
    />
  );
}
