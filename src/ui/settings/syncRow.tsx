/** "Sync from server": uses the shared world's rules in the offline game, and undoes that. */

import { saveGame } from '../../systems/saves/saveGame';
import { anySettingChanged } from '../../systems/settings/modSettings';
import { countChangedLast, countDiffering, syncWithRealm, undoSync } from '../../systems/settings/realmRules';
import { ActionRow, Section } from '../parts/rows';
import { useChanges } from '../parts/useChanges';
import { t } from '../words';
import { resolveAllKeyConflicts } from './modRows';

/**
 * Both counts are taken afresh on each render. The sync row stays visible but disabled at a count
 * of 0, while the undo row exists only when its count is above 0.
 */
export function SyncRow() {
  // Stands above the early return because hooks must run in the same order on every render.
  useChanges(anySettingChanged);
  // The shared world always has its own rules.
  if (saveGame.usesExternalStore) return null;
  // Sync and undo both pass through here, so key conflicts are resolved after either one has run.
  // If the work throws, that step is not reached.
  const then = (work: () => void) => () => {
    work();
    void resolveAllKeyConflicts();
  };
  const n = countDiffering();
  const changed = countChangedLast();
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
