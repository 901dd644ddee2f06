/** Sync from server: one's own game by the rules of the shared world, and back again. */

import { useState } from 'preact/hooks';
import { saveGame } from '../../systems/saves/saveGame';
import { outOfStep, syncedLast, syncWithRealm, undoSync } from '../../systems/settings/realmRules';
import { ActionRow, Section } from '../parts/rows';
import { t } from '../words';

export function SyncRow() {
  const [, redraw] = useState({});
  // There everything is in step already, and one's own choice rests.
  if (saveGame.usesExternalStore) return null;
  const then = (work: () => void) => () => {
    work();
    redraw({});
  };
  const n = outOfStep().length;
  const changed = syncedLast().length;
  return (
    <>
      <Section title={t('menu.sync.title')} />
      <ActionRow
        label={n > 0 ? t('menu.sync.go', { n }) : t('menu.sync.same')}
        note={t('menu.sync.note')}
        disabled={n === 0}
        onPress={then(syncWithRealm)}
      />
      {changed > 0 && (
        <ActionRow
          label={t('menu.sync.undo')}
          note={t('menu.sync.undoTip', { n: changed })}
          onPress={then(undoSync)}
        />
      )}
    </>
  );
}
