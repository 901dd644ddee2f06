/** The end of a life: the picture goes dark, and the way leads back to a save or to the menu. */

import { saveGame } from '../../systems/saves/saveGame';
import { Button } from '../parts/button';
import { showWindow } from '../parts/windowStack';
import { t } from '../words';
import { type MenuHost, pickSave } from './menuActions';
import { showLoadWindow } from './savesWindow';
import './deathScreen.css';

export function showDeathScreen({ onAction }: MenuHost): () => void {
  const { keptElsewhere } = saveGame;
  const hasSaves = keptElsewhere || saveGame.slots.list().length > 0;
  return showWindow((close) => {
    const leave = () => {
      close();
      onAction('leave');
    };
    const rejoin = () => {
      close();
      onAction('load');
    };
    const load = () =>
      showLoadWindow(({ slot }) => {
        pickSave(slot);
        close();
        onAction('load');
      });
    return (
      <div class="death" role="dialog" aria-label={t('death.title')}>
        <h1>{t('death.youDied')}</h1>
        <div class="buttons">
          {hasSaves && (
            <Button main onPress={keptElsewhere ? rejoin : load}>
              {t('death.key.load')}
            </Button>
          )}
          <Button main={!hasSaves} onPress={leave}>
            {t('death.key.end')}
          </Button>
        </div>
      </div>
    );
  });
}
