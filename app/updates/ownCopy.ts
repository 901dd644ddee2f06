/** Properties of this copy: which release file it came from, and whether it can update itself. */

import type { Transport } from '../lib/launcherState';
import { DOWNLOAD_FILES } from './releaseFiles';

export interface CopyFacts {
  readonly platform: string;
  readonly packaged: boolean;
  /** Unpacks itself into a temporary folder at each start. */
  readonly portable: boolean;
}

export interface TransportFacts extends CopyFacts {
  /** Built for a release, with an updater that knows the service. */
  readonly configured?: boolean;
  /** Started from an AppImage, the only Linux format that can be replaced. */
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
  // Unsigned macOS applications cannot replace themselves.
  if (platform === 'darwin') return 'notice';
  return platform === 'linux' && !appImage ? 'notice' : 'updater';
}

/** The release file that this copy came from; null if there is none. */
export function manualDownloadFile({ platform, portable, packaged }: CopyFacts): string | null {
  if (!packaged) return null;
  if (platform === 'darwin') return DOWNLOAD_FILES.mac;
  if (platform === 'win32') return portable ? DOWNLOAD_FILES.winPortable : DOWNLOAD_FILES.winSetup;
  return platform === 'linux' ? DOWNLOAD_FILES.linux : null;
}
