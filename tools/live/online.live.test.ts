/** Two real games in the shared world: their players see each other, walk, talk and trade. */

import { expect, test } from 'vitest';
import { createFileStorage } from '../../app/lib/fileStorage';
import { until } from '../drive/app';
import { acceptOffer } from '../drive/friends';
import { signIn } from '../drive/joining';
import type { KeyPlayer } from '../drive/keyPlayer';
import { createRandomCharacter, enterWorld } from '../drive/newCharacter';
import { hostFriends } from './hostFriends';

/**
 * Runs whole games against a service that `hostFriends` provides, and drives them through keys,
 * menus and the page's `hands` object. The numbers 1 to 3 tie a game to its storage folder and to
 * its character at the service. In the first test each stage leans on the one before: a trade
 * needs two players who already stand within reach, and the walk is measured once the trade is
 * settled. The other tests need one game each, to carry an offline character over and to create an
 * account.
 */
const friendsHere = hostFriends();

/** Distance in metres at which one player sees the other; null if not in view. */
const distance = (player: KeyPlayer, name: string) =>
  player.read<number | null>(`hands.distance('person', ${JSON.stringify(name)})`);

test('two players start in the same cell, read what the other says, trade, and see each other walk', async () => {
  const friends = friendsHere();
  // One enters the service's address by hand; for the other it is preset.
  const first = await friends.join(1, true);
  const second = await friends.join(2);
  // The results keep the order 1, 2, so `ann` belongs to the first game and `ben` to the second.
  // People, party entries and trade windows are all looked up by these names.
  const [ann = '', ben = ''] = (await Promise.all([1, 2].map((one) => friends.characterOf(one)))).map(
    ({ name }) => name,
  );
  await until(
    'the second to stand beside the first',
    async () => {
      // Each game is asked about the other player, because one may already show its neighbour
      // while the other does not.
      const [near, far] = [await distance(first, ben), await distance(second, ann)];
      // Above 0.5 rules out two players on the same spot. A false result becomes undefined, which
      // these waits take as "not yet".
      return (near !== null && near > 0.5 && far !== null && far > 0.5) || undefined;
    },
    90,
  );
  // Both games must show the same foes.
  await until(
    'both to see the same foes',
    async () => {
      const [host, guest] = [await first.look(), await second.look()];
      // Two empty views would agree as well, so 0 and 0 keeps waiting, while 3 and 3 ends it.
      return (host.foes > 0 && host.foes === guest.foes) || undefined;
    },
    60,
  );

  await first.press('Enter');
  await first.type('Hail, friend');
  await first.press('Enter');
  await second.waitForTextIn('.chat-log', `${ann}: Hail, friend`);

  // They form a party.
  expect(await first.act('use', 'person', ben)).toBe(true);
  await first.waitForWindow(ben);
  await first.choose('Invite to your party');
  await acceptOffer(second, ann);
  for (const [player, friend] of [
    [first, ben],
    [second, ann],
  ] as const)
    await player.waitForTextIn('.party', friend);

  // One offers the other some gold, thinks better of it, and then gives it after all.
  const purses = async () => [(await first.look()).gold, (await second.look()).gold];
  // Gold of the first and the second player before any trade; both attempts below are measured
  // against it.
  const [rich = 0, poor = 0] = await purses();
  // Takes a trade to the point where only the second player's agreement is missing. The caller
  // then decides how it ends.
  const offerGold = async () => {
    expect(await first.act('use', 'person', ben)).toBe(true);
    await first.waitForWindow(ben);
    await first.choose('Offer a trade');
    await acceptOffer(second, 'would like to trade');
    await first.waitForWindow(`Trade with ${ben}`);
    await second.waitForWindow(`Trade with ${ann}`);
    await first.choose('Gold');
    await first.choose('Offer');
    await first.choose('Agree');
    // Read in the second game, so that the agreement has arrived there before the caller breaks
    // off or agrees as well.
    await second.waitForText('agrees');
  };
  await offerGold();
  // The first player has agreed by now, so this also shows that one agreement alone moves no gold.
  await first.press('Escape');
  await first.waitForTextIn('body', 'Nothing has changed hands');
  await first.waitForWindow('');
  await second.waitForWindow('');
  expect(await purses()).toEqual([rich, poor]);
  await offerGold();
  await second.choose('Agree');
  await first.waitForWindow('');
  await second.waitForWindow('');
  const [left = 0, grown = 0] = await purses();
  expect(left).toBeLessThan(rich);
  // The amount is left to the game, so only the direction and the sum count: from 100 and 20, a
  // result of 90 and 30 passes, but 90 and 20 would mean that gold was lost.
  expect(left + grown).toBe(rich + poor);
  await until(
    'the service to have both saves',
    async () =>
      (await Promise.all([1, 2].map((one) => friends.characterOf(one)))).every(
        ({ deals }) => deals.length === 0,
      ) || undefined,
  );

  const apart = (await distance(first, ben)) ?? 0;
  // On a slow machine a key press is a short step, and there may be a wall.
  const ways = ['KeyS', 'KeyA', 'KeyW', 'KeyD'];
  await until(
    'the second to be seen walking',
    async () => {
      // The way just taken goes to the end of the list, so the attempts run S, A, W, D and then S
      // again, and a wall costs one attempt at most before another direction is tried.
      const way = ways.shift() ?? 'KeyS';
      ways.push(way);
      await second.press(`${way}:800`);
      // Out of view counts as not moved: the difference is then 0 and the next way is tried.
      const now = (await distance(first, ben)) ?? apart;
      return Math.abs(now - apart) > 0.1 || undefined;
    },
    60,
  );
  for (const { app } of friends.players) expect(app.errors).toEqual([]);
}, 420_000);

test('an offline character is copied into the shared world, and the offline save stays', async () => {
  const friends = friendsHere();
  const player = await friends.openGame(3);
  await player.pressMenuEntry('New Game');
  await createRandomCharacter(player);
  await enterWorld(player, false);
  await player.press('F9');
  // Taken right after the quick save, so that it describes the state that is carried over. The
  // comparison at the end is for equality, so each value in it has to survive the copying.
  const before = await player.look();
  await player.press('Escape');
  await player.waitForWindow('Menu');
  await player.choose('Leave this game');
  await player.waitForText('Last saved');
  await player.choose('Leave without saving');

  await signIn(player);
  // The character was created at random, so its name is read from what the offline game wrote to
  // its own storage.
  const { name } = JSON.parse(createFileStorage(friends.storageOf(3)).getItem('corvel.saveinfo.0') ?? '') as {
    name: string;
  };
  await player.choose(name);
  await player.waitForText('is in the shared world now');
  await player.choose(`${name}, Level 1`);
  await player.waitForWorld();
  expect(await player.look()).toEqual(before);
  // Being in the world is not enough; the service must also hold a save, which shows as `seq`
  // above 0.
  await until('the service to have a save', async () => (await friends.characterOf(3)).seq > 0 || undefined);
  expect(player.app.errors).toEqual([]);
}, 300_000);

test('a player registers, and the recovery codes stay until they are written down', async () => {
  const player = await friendsHere().openGame(1);
  await player.chooseFromMenu('Play together');
  await player.waitForWindow('Play together');
  await player.choose('Sign in or continue as guest');
  await player.waitForWindow('Sign in');
  await player.choose('Create account');
  await player.waitForWindow('Create an account');
  // The texts go in by position, with Tab after each one, so their order must be that of the
  // form's fields. The time in milliseconds gives the name a different ending from run to run.
  for (const text of [`Kay${Date.now()}`, 'long enough', 'long enough']) {
    await player.type(text);
    await player.press('Tab:20');
  }
  await player.choose('I have read and agree to the Terms');
  await player.choose('I have read and agree to the Privacy');
  await player.choose('Create account');
  await player.waitForWindow('Your recovery codes');
  // Must close neither the codes nor the window below.
  await player.press('Escape');
  // Finding this button proves that Escape has left the codes open.
  await player.choose('I have written them down');
  await player.waitForWindow('Signed in');
  await player.press('Escape');
  await player.waitForWindow('Play together');
}, 300_000);
