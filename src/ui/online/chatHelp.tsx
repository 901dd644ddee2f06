/** The commands of the chat, each with what it does. */

import { Window } from '../parts/window';
import { showWindow } from '../parts/windowStack';
import { t } from '../words';
import './onlineWindow.css';

/** Splits a help text into command and explanation. The separator depends on the language. */
export function splitHelp(line: string): readonly [command: string, explanation: string] {
  const [sign = ''] = / [-–—] |：/.exec(line) ?? [];
  const end = line.indexOf(sign);
  return [line.slice(0, end), line.slice(end + sign.length)];
}

/** `lines` are help texts such as "/point - show others what you look at". */
export const showChatHelp = (lines: readonly string[]): (() => void) =>
  showWindow((close) => (
    <Window title={t('chat.help.title')} size="middle" onClose={close}>
      <dl class="commands">
        {lines.map((line) => {
          const [command, explanation] = splitHelp(line);
          return (
            <div key={line}>
              <dt>{command}</dt>
              <dd>{explanation}</dd>
            </div>
          );
        })}
      </dl>
    </Window>
  ));
