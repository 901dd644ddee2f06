/** How this copy runs: which of a release's files it came from, and whether it can put a newer one in its own place. */

import type { Transport } from '../lib/launcherState';
import { DOWNLOAD_FILES } from './releaseFiles';

/** How a copy runs. */
export interface CopyFacts {
  readonly platform: string;
  readonly packaged: boolean;
  /** Unpacks itself to a temporary folder at each start. */
  readonly portable: boolean;
}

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

/** The file that this copy runs from; null when it has none. */
export function manualDownloadFile({ platform, portable, packaged }: CopyFacts): string | null {
  if (!packaged) return null;
  if (platform === 'darwin') return DOWNLOAD_FILES.mac;
  if (platform === 'win32') return portable ? DOWNLOAD_FILES.winPortable : DOWNLOAD_FILES.winSetup;
  return platform === 'linux' ? DOWNLOAD_FILES.linux : null;
}
