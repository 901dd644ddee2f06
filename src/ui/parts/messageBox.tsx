/** Message boxes of the enhanced skin: what `messageBox` of `ui/notify` shows. */

import { type MessageBoxRequest, registerPresenter } from '../notify';
import { t } from '../words';
import { Button } from './button';
import { Window } from './window';
import { showWindow } from './windowStack';

function present({ title, rows, buttons, answer }: MessageBoxRequest): boolean {
  let chosen = -1;
  showWindow(
    (close) => {
      const choose = (button: number) => {
        chosen = button;
        close();
      };
      return (
        <Window title={title ?? ''} size="small" {...(buttons ? {} : { onClose: close })}>
          <p class="message">{rows.join('\n')}</p>
          {buttons && (
            <div class="buttons" style={{ marginTop: '1.2rem' }}>
              {buttons.map((label, index) => (
                <Button key={label} main={index === 0} onPress={() => choose(index)}>
                  {label}
                </Button>
              ))}
            </div>
          )}
        </Window>
      );
    },
    () => answer(chosen),
  );
  return true;
}

export const attachMessageBoxes = (): (() => void) => registerPresenter(present);

/** For screens that ask before they act: true when the first button was chosen. */
export { messageBox } from '../notify';
export const yesNo = (): readonly string[] => [t('pause.ask.yes'), t('pause.ask.no')];
