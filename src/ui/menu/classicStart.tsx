/** Starts with the classic look: a short menu with three entries. */

import { applyOverhaul } from '../../systems/settings/overhauls';
import { Button } from '../parts/button';
import { ActionRow } from '../parts/rows';
import { Window } from '../parts/window';
import { showWindow } from '../parts/windowStack';
import { t } from '../words';
import { quitGame } from './quitGame';

export interface ClassicStartHost {
  load(): void;
  begin(): void;
}

const showOldMenu = (host: ClassicStartHost): (() => void) =>
  showWindow((close) => (
    <Window title={t('menu.home.aria')} size="small" onClose={close} closeLabel={t('menu.home.back')}>
      <ActionRow label={t('menu.rail.load')} onPress={host.load} />
      <ActionRow label={t('menu.continue.startNew')} onPress={host.begin} />
      <ActionRow label={t('menu.rail.exit')} onPress={() => void quitGame()} />
    </Window>
  ));

/** The look changes only when the player confirms. */
export const showClassicStart = (host: ClassicStartHost): (() => void) =>
  showWindow((close) => (
    <Window title={t('menu.begin.title')} size="small" onClose={close} closeLabel={t('menu.home.back')}>
      <p class="message">{t('menu.begin.blurb')}</p>
      <div class="buttons" style={{ marginTop: '1.2rem' }}>
        <Button
          main
          first
          onPress={() => {
            close();
            applyOverhaul('classic');
            showOldMenu(host);
          }}
        >
          {t('menu.act.begin')}
        </Button>
      </div>
    </Window>
  ));
