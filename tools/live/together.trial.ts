/**
 * An evening of two players, by keyboard: from their accounts through a dungeon, a trade, a journey, work that they do
 * together, a fall at a breach and a hand of cards to a voyage home in one boat. In the middle of a fight one game is
 * killed, and rejoins the party.
 */

import { expect, test } from 'vitest';
import { until } from '../drive/app';
import { acceptOffer } from '../drive/friends';
import type { KeyPlayer } from '../drive/keyPlayer';
import { Newcomer } from '../drive/newcomer';
import { hostFriends } from './hostFriends';

const friendsHere = hostFriends();

const BOAT = 'Large Boat';
/** The cheapest action that keeps the player in the hand, or '' if it is not their turn. */
const CHEAPEST_MOVE = `[...document.querySelectorAll('.layer:not([inert]) button:not([disabled])')]
  .map(({ textContent }) => textContent).find((text) => /^(Check|Call)/.test(text)) ?? ''`;
/** The quest hint. */
const HINT = `document.querySelector('.quest-card:not([hidden]) p')?.textContent ?? ''`;
const IS_OVER = `document.querySelector('.layer:not([inert])').textContent.includes('Next hand')`;

const BREACH = "Ruvaz's Breach";
/** The news tells of it. It is gone for some minutes of each hour. */
const BREACH_TIMEOUT_S = 600;
const IS_BREACH_KNOWN = `hands.world.talk.rumour.all(Math.random) && hands.markedAt(${JSON.stringify(BREACH)}) !== null`;
const IS_AT_BREACH = `hands.look().mode === 'exterior' && hands.markedAt(${JSON.stringify(BREACH)}) === 0`;
/** Quest hints of errands. */
const HAS_WORK = /^(Take|Speak|Go back|Defeat|Find|Be at) (?!a room|a way)/;

test('two players fight, loot, trade, travel, work, play cards and sail home, and a killed game can rejoin', async () => {
  const friends = friendsHere();
  const ann = await friends.join(1);
  let ben = await friends.join(2);
  const [annsName, bensName] = [(await friends.characterOf(1)).name, (await friends.characterOf(2)).name];
  const both = <T>(deed: (player: KeyPlayer) => Promise<T>) => Promise.all([deed(ann), deed(ben)]);
  const bothLook = () => both((player) => player.look());

  await ann.waitForObject('person', bensName);
  expect(await ann.act('use', 'person', bensName)).toBe(true);
  await ann.waitForWindow(bensName);
  await ann.choose('Invite to your party');
  await acceptOffer(ben, annsName);
  await both((player) => player.waitForTextIn('.party', bensName));

  // One game is killed in the middle of their first fight. The other player fights on.
  await both((player) => player.act('fight', 'Rat', 'blood'));
  await friends.kill(2);
  while (await ann.act('fight', 'Rat')) if ((await ann.look()).foes === 1) break;
  ben = await friends.rejoin(2);
  await both((player) => player.waitForTextIn('.party', annsName));
  await until('both to have the same foes', async () => {
    const [one, other] = await bothLook();
    return (one.foes === 1 && other.foes === 1) || undefined;
  });
  await ben.wait(5);
  await ben.closeWindows();
  expect(await ann.act('use', 'lever')).toBe(true);
  await both((player) => player.act('fight', 'Skeletal'));
  await until('both to see that all have fallen', async () => {
    return (await bothLook()).every(({ foes }) => foes === 0) || undefined;
  });

  // Both take everything at the same moment, and each item must go to only one of them.
  for (const player of [ann, ben]) {
    expect(await player.act('use', 'loot', 'Chest')).toBe(true);
    await player.wait(2);
    await player.closeWindows();
  }
  const before = await bothLook();
  await both((player) => player.press('KeyE'));
  await until('the chest', async () => (await both((one) => one.title())).includes('Chest') || undefined, 60);
  await both((player) => player.wait(2));
  await both((player) => player.press('KeyE'));
  // The second request finds the chest empty a moment later.
  await both((player) => player.wait(2));
  await both((player) => player.closeWindows());
  const found = (await bothLook()).flatMap(({ carried }, at) =>
    carried.filter((name) => !before[at]!.carried.includes(name)),
  );
  expect(found.length).toBeGreaterThan(0);
  expect(new Set(found).size).toBe(found.length);

  const purses = async () => (await bothLook()).map(({ gold }) => gold);
  const [rich = 0, poor = 0] = await purses();
  expect(await ann.act('use', 'person', bensName)).toBe(true);
  await ann.waitForWindow(bensName);
  await ann.choose('Offer a trade');
  await acceptOffer(ben, 'would like to trade');
  await both((player) => player.waitForText('Agree'));
  await ann.choose('Gold');
  await ann.choose('Do it');
  await ann.choose('Agree');
  await ben.waitForText('agrees');
  await ben.choose('Agree');
  await both((player) => player.waitForWindow(''));
  const [left = 0, grown = 0] = await purses();
  expect([left < rich, left + grown]).toEqual([true, rich + poor]);

  expect(await both((player) => player.goThrough('Way out', 'exterior'))).toEqual([true, true]);

  // Ann enters a dungeon of the party's own, and Ben finds her there.
  expect(await ann.act('use', 'portal')).toBe(true);
  await ann.choose('Only you and your party');
  await until('Ann to be inside', async () => (await ann.look()).mode === 'dungeon' || undefined, 60);
  await ben.wait(3);
  expect(await ben.act('use', 'portal')).toBe(true);
  await ben.choose(`Follow ${annsName}`);
  await ben.waitForObject('person', annsName);
  expect(await both((player) => player.goThrough('Way out', 'exterior'))).toEqual([true, true]);

  const setOut = async (place: string) => {
    await ann.press('KeyV');
    await ann.waitForWindow('Travel Map');
    // The search field is above the list.
    await ann.press('ArrowUp');
    await ann.type(place);
    await ann.press('ArrowDown');
    await ann.press('Enter');
    await ann.choose('Set out');
    await acceptOffer(ben, `Travel to ${place}`);
  };
  const travel = async (town: string) => {
    await setOut(town);
    const areThere = async () => (await bothLook()).every(({ place }) => place.includes(town)) || undefined;
    await until(`both to be in ${town}`, () => areThere().catch(() => undefined), 300);
  };
  await travel('Corvelline');
  // Once the gate is open, both can enter.
  for (const player of [ann, ben]) await player.enterCity();

  // Ann finds work, and Ben does it with her. Both are paid.
  const newcomer = new Newcomer(ann);
  await until(
    'Ann to find work',
    async () => {
      await ann.closeWindows();
      if (HAS_WORK.test(await ann.read<string>(HINT))) return true;
      await newcomer.playStep();
      return undefined;
    },
    600,
  );
  await ann.press('KeyL');
  await ann.choose('Share with the party');
  await acceptOffer(ben, 'Do it together');
  await both((player) => player.closeWindows());
  const hints = () => both((player) => player.read<string>(HINT));
  await until('both to have the same work', async () => {
    const [hers, his] = await hints();
    return (hers !== '' && hers === his) || undefined;
  });
  const unpaid = await purses();
  const worker = new Newcomer(ben);
  await until(
    'the pay',
    async () => {
      await worker.playStep();
      return (await purses()).every((gold, at) => gold > unpaid[at]!) || undefined;
    },
    900,
  );
  const [hers, his] = (await purses()).map((gold, at) => gold - unpaid[at]!);
  expect(his).toBe(hers);
  await both((player) => player.closeWindows());
  for (const player of [ann, ben])
    if ((await player.look()).mode !== 'exterior') expect(await player.goThrough('', 'exterior')).toBe(true);

  // At a breach Ben falls twice. Ann helps him up, and then he rises alone, far from the foes.
  await until(
    'a breach',
    async () => (await ann.read<boolean>(IS_BREACH_KNOWN)) || undefined,
    BREACH_TIMEOUT_S,
  );
  await setOut(BREACH);
  await until(
    'both to be at the breach',
    async () => {
      const isThere = (player: KeyPlayer) => player.read<boolean>(`(${IS_AT_BREACH})`).catch(() => false);
      return (await both(isThere)).every(Boolean) || undefined;
    },
    300,
  );
  await ben.read('hands.fall()');
  await ann.waitForTextIn('.party .down', bensName);
  expect(await ann.act('use', 'person', bensName)).toBe(true);
  await ann.choose('Help them up');
  await until('Ben to stand', async () => (await ben.look()).health > 0 || undefined);
  await ann.closeWindows();
  await ben.read('hands.fall()');
  await ben.waitForText('Rise now');
  await ben.choose('Rise now');
  await ben.waitForWorld();
  await until('Ben to be far away', async () => {
    const away = await ben.read<number>(`hands.distance('person', ${JSON.stringify(annsName)})`);
    return away > 100 || undefined;
  });
  // He comes back to her side.
  await ben.press('KeyJ');
  await ben.choose(annsName);
  await ben.choose('Set out');
  await ben.waitForWorld();
  await until('Ben to be back', async () => {
    const away = await ben.read<number>(`hands.distance('person', ${JSON.stringify(annsName)})`);
    return away < 10 || undefined;
  });
  await travel('Corvelline');
  for (const player of [ann, ben]) await player.enterCity();

  expect(await ann.goThrough(' Inn$', 'interior')).toBe(true);
  const [inn = ''] = (await ann.look()).place.split(',');
  expect(await ben.goThrough(inn, 'interior')).toBe(true);
  for (const player of [ann, ben]) {
    expect(await player.act('use', 'thing', 'Play cards')).toBe(true);
    await player.waitForText('Play another player');
    await player.choose("Hold'em");
    await player.waitForText('Sit at the table');
    await player.choose('Sit at the table');
    await player.waitForText('Ready');
  }
  await both((player) => player.choose('Ready'));
  await both((player) => player.waitForText('Fold'));
  await until(
    'the end of the hand',
    async () => {
      for (const player of [ann, ben]) {
        if (await player.read<boolean>(IS_OVER)) return true;
        const stays = await player.read<string>(CHEAPEST_MOVE);
        if (stays) await player.choose(stays);
      }
      return undefined;
    },
    120,
  );
  await both((player) => player.closeWindows());
  expect(await both((player) => player.goThrough('', 'exterior'))).toEqual([true, true]);

  await travel('Yarbridge');
  await both((player) => player.read('hands.go(seaHands.quay())'));
  // The player with more gold after the card game hires the boat.
  const [annsGold = 0, bensGold = 0] = await purses();
  const [captain, guest, owner] = annsGold < bensGold ? [ben, ann, bensName] : [ann, ben, annsName];
  const findsBoats = () => captain.talkToPeople(() => captain.ask('I want a boat'));
  await until('the harbour master to be about', async () => (await findsBoats()) || undefined, 60);
  await captain.choose(`Hire a ${BOAT}`);
  await captain.waitForText('lies by the quay');
  await captain.closeWindows();
  expect(await captain.act('use', 'thing', BOAT)).toBe(true);
  await guest.waitForObject('thing', `${BOAT} of ${owner}`);
  expect(await guest.act('use', 'thing', `${BOAT} of ${owner}`)).toBe(true);
  await guest.waitForTextIn('body', 'You sit down in the boat');
  await captain.read('seaHands.calmSea()');
  const areTogether = () =>
    until(
      'the friend to sit in the same boat',
      async () =>
        (await guest.read<number>(`hands.distance('person', ${JSON.stringify(owner)})`)) < 10 || undefined,
      30,
    );
  expect(await captain.read(`seaHands.sail('Corvelline', 400)`)).toBe('out');
  await areTogether();
  expect(await captain.read(`seaHands.sail('Yarbridge')`)).toBe('arrived');
  await areTogether();
  expect([...ann.app.errors, ...ben.app.errors]).toEqual([]);
}, 3_600_000);
