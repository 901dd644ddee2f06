/** The game page's bridge. Creates `corvelShell` before any of the game's scripts run. */

import type { CorvelShell, UpdateLine } from '../../src/core/shell';
import { openPort, type PagePort } from '../runtime/browser/pagePort';
import type { GameMessage, GameStart, ToGame } from './messages';
import { createPageStorage } from './pageStorage';

declare global {
  var corvelShell: CorvelShell | undefined;
}

function makeShell(port: PagePort): CorvelShell {
  // The reply is needed at once, because the object below is built from it and then frozen. A null
  // reply becomes '', which JSON.parse rejects with an error, so no shell is defined without its
  // start data.
  const start = JSON.parse(port.ask('start') ?? '') as GameStart;
  const listeners: ((line: UpdateLine) => void)[] = [];
  // A download can finish before the page has a listener, so the last line is kept for it.
  let lastLine: UpdateLine | null = null;
  port.onMessage((message) => {
    lastLine = (message as ToGame).updateLine;
    for (const listener of listeners) listener(lastLine);
  });
  const post = (message: GameMessage) => port.post(message);

  return Object.freeze({
    platform: start.platform,
    versions: Object.freeze(start.versions),
    savesPath: start.savesPath,
    links: Object.freeze(start.links),
    relockPointer: () => post('relock-pointer'),
    toggleFullScreen: () => post('full-screen'),
    startAnew: () => post('start-anew'),
    ...(start.province ? { playProvince: () => void port.ask('province') } : {}),
    // A callback that registers late gets the kept line at once, and later lines as they arrive.
    // Each registration also posts `came-up`, and callbacks stay in the list for the life of the
    // page.
    onUpdateReady(callback: (line: UpdateLine) => void) {
      listeners.push(callback);
      if (lastLine) callback(lastLine);
      post('came-up');
    },
    framesLifted: start.framesLifted,
    storage: Object.freeze(createPageStorage(port, start.storage)),
  });
}

const port = openPort('game.localhost');
// Without a port the global stays undefined, which its declared type allows for.
if (port) {
  // A property defined this way is neither writable nor configurable, so later scripts cannot
  // replace it.
  Object.defineProperty(globalThis, 'corvelShell', { value: makeShell(port), enumerable: true });
}
