/** Starts with the classic look: a short menu with three entries. */

import type { SlotEntry } from '../../systems/saves/saveSlots';
import { applyOverhaul } from '../../systems/settings/overhauls';
import { Button } from '../parts/button';
import { ActionRow } from '../parts/rows';
import { Window } from '../parts/window';
import { showWindow } from '../parts/windowStack';
import { t } from '../words';
import { quitGame } from './quitGame';
import { showLoadWindow } from './savesWindow';

/**
 * What the caller must supply to start a game. `load` gets the entry that the player chose, after
 * the classic look was applied.
 */
export interface ClassicStartHost {
  load(entry: SlotEntry): void;
  /** Begins a new game in the classic look. */
  begin(): void;
}

/** The look changes only when a game begins. */
const showOldMenu = (host: ClassicStartHost): (() => void) =>
  showWindow((close) => (
    <Window title={t('menu.home.aria')} size="small" onClose={close} closeLabel={t('menu.home.back')}>
      <ActionRow
        label={t('menu.rail.load')}
        onPress={() =>
          showLoadWindow((entry) => {
            // This runs once a save was picked, so closing the load window without a choice leaves
            // the look alone. It comes before `host.load`, so the game starts loading with the new
            // look set. For a new game, the look is left to `host.begin`.
            applyOverhaul('classic');
            host.load(entry);
          })
        }
      />
      <ActionRow label={t('menu.continue.startNew')} onPress={host.begin} />
      <ActionRow label={t('menu.rail.exit')} onPress={() => void quitGame()} />
    </Window>
  ));

/**
 * Opens an introduction first and the short menu after its button is pressed. Going back from
 * either window starts nothing.
 */
export const showClassicStart = (host: ClassicStartHost): (() => void) =>
  showWindow((close) => (
    <Window title={t('menu.begin.title')} size="small" onClose={close} closeLabel={t('menu.home.back')}>
      <p class="message">{t('menu.begin.blurb')}</p>
      <div class="buttons" style={{ marginTop: '1.2rem' }}>
        <Button
          main
          first
          onPress={() => {
            // The introduction closes before the short menu opens, so the two are not stacked and
            // going back does not lead through it again.
            close();
            showOldMenu(host);
          }}
        >
          {t('menu.act.begin')}
        </Button>
      </div>
    </Window>
  ));
