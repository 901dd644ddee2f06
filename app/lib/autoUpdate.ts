/** Whether a copy can put a newer one in its own place, or can only tell of it. */

import type { CopyFacts } from './downloads';
import type { Transport } from './launcherState';

export interface TransportFacts extends CopyFacts {
  /** Built for a release, with an updater that knows where it comes from. */
  readonly configured?: boolean;
  /** Started from its AppImage, the one Linux file that can be replaced. */
  readonly appImage?: boolean;
}

export function updateTransport({
  packaged,
  platform,
  portable,
  configured = true,
  appImage = true,
}: TransportFacts): Transport {
  if (!packaged || portable || !configured) return 'notice';
  // An unsigned application cannot replace itself there.
  if (platform === 'darwin') return 'notice';
  return platform === 'linux' && !appImage ? 'notice' : 'updater';
}
