/** Repairs quests with missing parts. Needs a running game, which registers its repair function here. */

import { signal } from '@preact/signals';
import { messageBox } from '../notify';
import { ActionRow } from '../parts/rows';
import { t } from '../words';

/** Repairs all quests. Returns a message about the result. */
type Repair = () => string;
const repair = signal<Repair | null>(null);

/** Registers the running game's repair function. Returns the unsubscribe function. */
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
