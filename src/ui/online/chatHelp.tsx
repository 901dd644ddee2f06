/** The commands of the chat, each with what it does. */

import { Window } from '../parts/window';
import { showWindow } from '../parts/windowStack';
import { t } from '../words';
import './onlineWindow.css';

/** Between a command and its explanation, in the help texts. */
const SEPARATOR = ' - ';

/** `lines` are help texts such as "/point - show others what you look at". */
export const showChatHelp = (lines: readonly string[]): (() => void) =>
  showWindow((close) => (
    <Window title={t('chat.help.title')} size="middle" onClose={close}>
      <dl class="commands">
        {lines.map((line) => {
          const [command = '', ...words] = line.split(SEPARATOR);
          return (
            <div key={line}>
              <dt>{command}</dt>
              <dd>{words.join(SEPARATOR)}</dd>
            </div>
          );
        })}
      </dl>
    </Window>
  ));
