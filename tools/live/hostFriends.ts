import path from 'node:path';
import { afterAll, afterEach, beforeAll, beforeEach } from 'vitest';
import { Friends } from '../drive/friends';
import { temporaryFolder } from '../drive/onlinePlayer';
import { removeFolder } from '../drive/removeFolder';
import { type Hosted, host } from '../online/host';

/** Hosts a shared world for the tests of a file. Each test, and each retry, gets new players. */
export function hostFriends(): () => Friends {
  const folder = temporaryFolder();
  let hosted: Hosted;
  let friends: Friends;
  let tries = 0;

  beforeAll(async () => {
    hosted = await host(folder);
  });
  beforeEach(() => {
    friends = new Friends(hosted, path.join(folder, `try${tries++}`));
  });
  afterEach(() => friends.closeAll());
  afterAll(async () => {
    await hosted.stop();
    removeFolder(folder);
  });
  return () => friends;
}
