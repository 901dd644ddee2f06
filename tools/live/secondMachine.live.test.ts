/**
 * A friend on another machine joins with nothing but what the host's terminal prints. The other machine is a network
 * namespace, in which this file runs again for the friend's part. Only root can create one.
 */

import { execFile, execFileSync } from 'node:child_process';
import path from 'node:path';
import { promisify } from 'node:util';
import { expect, test } from 'vitest';
import { enterAddress, signIn } from '../drive/joining';
import { KeyPlayer } from '../drive/keyPlayer';
import { createRandomCharacter, enterWorld } from '../drive/newCharacter';
import { temporaryFolder } from '../drive/onlinePlayer';
import { removeFolder } from '../drive/removeFolder';
import { type Hosted, host } from '../online/host';

/** The relay's answer to a new guest who talks to the whole world. */
const ANSWER = 'New guests can talk to those near them';
const invitation = process.env['CORVEL_INVITATION'];

const [OURS, THEIRS] = ['10.213.77.1', '10.213.77.2'];
const ip = (words: string) => execFileSync('ip', words.split(' '), { stdio: 'ignore' });

/**
 * Creates a network namespace connected to this machine. Returns the function that deletes it, or null without the
 * rights.
 */
function createNetwork(name: string): (() => void) | null {
  try {
    ip(`netns add ${name}`);
  } catch {
    return null;
  }
  const pullOut = () => ip(`netns delete ${name}`);
  try {
    ip(`link add ${name} type veth peer name cable netns ${name}`);
    ip(`addr add ${OURS}/30 dev ${name}`);
    ip(`link set ${name} up`);
    ip(`-n ${name} addr add ${THEIRS}/30 dev cable`);
    ip(`-n ${name} link set cable up`);
    ip(`-n ${name} link set lo up`);
    ip(`-n ${name} route add default via ${OURS}`);
    return pullOut;
  } catch {
    pullOut();
    return null;
  }
}

test.skipIf(invitation !== undefined)(
  'a friend on another machine enters the world by the address that the host sees',
  async ({ skip }) => {
    const name = `door${process.pid}`;
    const pullOut = createNetwork(name);
    if (!pullOut) return skip('This machine lets nobody set up a network.');
    const folder = temporaryFolder();
    let hosted: Hosted | undefined;
    try {
      hosted = await host(folder, [], { isOpen: true });
      const vitest = [
        process.execPath,
        'node_modules/vitest/vitest.mjs',
        'run',
        '--config',
        'scripts/live.config.ts',
      ];
      const env = { ...process.env, CORVEL_INVITATION: hosted.invitation };
      const part = ['netns', 'exec', name, ...vitest, '--retry', '0', 'tools/live/secondMachine'];
      await promisify(execFile)('ip', part, { env }).catch(({ stdout, stderr }) =>
        expect.fail(stdout + stderr),
      );
    } finally {
      await hosted?.stop();
      pullOut();
      removeFolder(folder);
    }
  },
  420_000,
);

test.skipIf(invitation === undefined)(
  'the friend enters the address, creates a character, and the relay answers',
  async () => {
    const player = await KeyPlayer.start({ dataFolder: path.resolve('build/province') });
    try {
      await enterAddress(player, invitation!);
      await player.disableRendering();
      await signIn(player);
      await player.choose('New online character');
      await createRandomCharacter(player);
      await enterWorld(player, false);
      await player.press('Enter');
      await player.type('/world Hail from next door');
      await player.press('Enter');
      await player.waitForTextIn('.chat-log', ANSWER);
      expect(player.app.errors).toEqual([]);
    } finally {
      await player.app.close();
    }
  },
  400_000,
);
