/** Tells players before character creation if this machine cannot draw the game. */

import { t } from '../../text/textManager';
import { messageBox } from '../notify';

function createsWebGL2(): boolean {
  const gl = document.createElement('canvas').getContext('webgl2');
  // Browsers allow only a few contexts at a time.
  gl?.getExtension('WEBGL_lose_context')?.loseContext();
  return gl !== null;
}

let isAvailable = false;

/** Returns false, after a message, if the browser has no WebGL 2. */
export async function ensureWebGL2(): Promise<boolean> {
  isAvailable ||= createsWebGL2();
  if (isAvailable) return true;
  console.warn('[game] the browser offers no WebGL 2');
  await messageBox(t('menu.webgl.missing'), { title: t('menu.webgl.title') });
  return false;
}
