import os from 'node:os';
import path from 'node:path';

const NAME = 'cvo-zuvuvu';

/** The folder in which the user's programs keep their data. Root's is open to the database's user. */
export function dataFolder(): string {
  const home = os.homedir();
  if (process.getuid?.() === 0) return path.join('/var/lib', NAME);
  if (process.platform === 'win32')
    return path.join(process.env['LOCALAPPDATA'] ?? path.join(home, 'AppData', 'Local'), NAME);
  if (process.platform === 'darwin') return path.join(home, 'Library', 'Application Support', NAME);
  return path.join(process.env['XDG_DATA_HOME'] || path.join(home, '.local', 'share'), NAME);
}

/** The folder of the world that this user hosts, unless another one is named. */
export const worldFolder = (): string => path.join(dataFolder(), 'online');
