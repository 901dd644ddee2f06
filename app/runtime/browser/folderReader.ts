/** The process that reads folders for the folder picker. */

import { listFolder } from './folders';

process.once('message', (folder: string) => {
  process.send?.(listFolder(folder));
});
