/** The classic start: the old game's look and its three ways to go on. */

import { wearOverhaul } from '../../systems/settings/overhauls';
import { ActionRow } from '../parts/rows';
import { Window } from '../parts/window';
import { showWindow } from '../parts/windowStack';
import { t } from '../words';
import { quitGame } from './quitGame';

export interface ClassicStartHost {
  load(): void;
  begin(): void;
}

export function showClassicStart(host: ClassicStartHost): () => void {
  // Whoever only looks in keeps their own look.
  const inOldClothes = (go: () => void) => () => {
    wearOverhaul('classic');
    go();
  };
  return showWindow((close) => (
    <Window title={t('menu.begin.title')} size="small" onClose={close} closeLabel={t('menu.home.back')}>
      <p class="message">{t('menu.begin.blurb')}</p>
      <ActionRow label={t('menu.rail.load')} onPress={inOldClothes(host.load)} />
      <ActionRow label={t('menu.rail.new')} onPress={inOldClothes(host.begin)} />
      <ActionRow label={t('menu.rail.exit')} onPress={() => void quitGame()} />
    </Window>
  ));
}
