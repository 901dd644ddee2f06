/** The launcher page's bridge: receives views and sends actions. */

import type { LauncherView } from '../lib/launcherView';
import { openPort } from '../runtime/browser/pagePort';
import type { LauncherMessage, ToLauncher } from './messages';

export interface CorvelLauncher {
  onView(callback: (view: LauncherView, words: ToLauncher['words'], language: string) => void): void;
  act(action: string, arg?: unknown): void;
}

declare global {
  var corvelLauncher: CorvelLauncher | undefined;
}

const port = openPort('launcher.localhost');
if (port) {
  const post = (message: LauncherMessage) => port.post(message);
  const bridge: CorvelLauncher = {
    onView(callback) {
      // The listener is set before `view` is posted, so the reply cannot arrive unheard. Every
      // later message is passed on the same way, so the callback runs once for each view that the
      // shell sends.
      port.onMessage((message) => {
        const { view, words, language } = message as ToLauncher;
        callback(view, words, language);
      });
      post('view');
    },
    // An omitted `arg` is sent as null, so the message carries the field in either case.
    act: (action, arg = null) => post({ action: String(action), arg }),
  };
  Object.defineProperty(globalThis, 'corvelLauncher', { value: Object.freeze(bridge), enumerable: true });
}
