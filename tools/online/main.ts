/**
 * `npm run online -- --windows 2`: hosts the shared world and opens games that know its address, each with its own
 * saves.
 */

import { spawn } from 'node:child_process';
import path from 'node:path';
import { parseArgs } from 'node:util';
import { writeAtomic } from '../../app/lib/atomicFile';
import { createFileStorage } from '../../app/lib/fileStorage';
import { online } from '../../scripts/commands.mjs';
import { AccountClient } from '../../src/net/account/accountClient';
import { host } from './host';

/** All other arguments go to the service. */
const args = process.argv.slice(2);
const { windows } = parseArgs({ args, ...online }).values;

const hosted = await host(null, args);
console.log(`The shared world is open: ${hosted.invitation}`);
const games = Array.from({ length: Number(windows) || 1 }, (_, place) => {
  const storageRoot = path.join(hosted.folder, `player${place + 1}`);
  new AccountClient(createFileStorage(storageRoot)).setAddress(hosted.invitation);
  const config = JSON.stringify({ kelth2Path: path.resolve('build/province') });
  writeAtomic(path.join(storageRoot, 'config.json'), config);
  const env = { ...process.env, CORVEL_USER_DATA: storageRoot };
  const game = spawn(process.execPath, ['build/shell/main.mjs', '--play'], { stdio: 'inherit', env });
  return new Promise((resolve) => game.on('close', resolve));
});
process.once('SIGINT', () => void hosted.stop());
await Promise.all(games);
await hosted.stop();
