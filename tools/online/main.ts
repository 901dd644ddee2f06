/**
 * The shared world on this machine: `npm run online` starts its service, `npm run online -- --windows 2` opens two
 * games beside it, each with saves of its own. What the service remembers lies in build/online.
 */

import { spawn } from 'node:child_process';
import path from 'node:path';
import { parseArgs } from 'node:util';
import { createFileStorage } from '../../app/lib/fileStorage';
import { writeWhole } from '../../app/lib/wholeFile';
import { OnlineServer } from './server';

/** As the page names them. */
const SERVICE_KEY = 'corvel.online.service';

const { values } = parseArgs({
  options: {
    port: { type: 'string', default: '4190' },
    folder: { type: 'string', default: 'build/online' },
    windows: { type: 'string', default: '0' },
  },
});

const server = new OnlineServer({ keys: values.folder, file: path.join(values.folder, 'state.json') });
const address = await server.listen(Number(values.port));
console.log(`The service of the shared world: ${address}`);
console.log(`A game trusts it when started with CORVEL_TRUSTED_KEY=${server.fingerprint}`);

const games = Array.from({ length: Number(values.windows) }, (_, place) => {
  const storageRoot = path.resolve(values.folder, `player${place + 1}`);
  createFileStorage(storageRoot).setItem(SERVICE_KEY, address);
  const config = JSON.stringify({ kelth2Path: path.resolve('build/province') });
  writeWhole(path.join(storageRoot, 'config.json'), config, '.~');
  return spawn(process.execPath, ['build/shell/main.mjs', '--play'], {
    stdio: 'inherit',
    env: { ...process.env, CORVEL_USER_DATA: storageRoot, CORVEL_TRUSTED_KEY: server.fingerprint },
  });
});
const ended = games.map((game) => new Promise((resolve) => game.on('close', resolve)));
if (games.length > 0) void Promise.all(ended).then(() => server.close());
process.on('SIGINT', () => server.close());
