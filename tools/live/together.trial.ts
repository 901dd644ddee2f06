/**
 * An evening of two friends, by keyboard: npm run together. Each test is a part that can also be the first: it goes on
 * with the players of the part before, or begins with new ones.
 */

import { afterAll, afterEach, beforeAll, expect, test } from 'vitest';
import { until } from '../drive/app';
import { acceptOffer } from '../drive/friends';
import { escapeRegExp, type KeyPlayer } from '../drive/keyPlayer';
import { Newcomer } from '../drive/newcomer';
import { temporaryFolder } from '../drive/onlinePlayer';
import { removeFolder } from '../drive/removeFolder';
import { CHAT, TwoFriends } from '../drive/twoFriends';

const TOWN = 'Corvelline';
const PORT = 'Yarbridge';
const BOAT = 'Large Boat';
/** The quest hint. */
const HINT = `document.querySelector('.quest-card:not([hidden]) p')?.textContent ?? ''`;
/** Quest hints of errands. */
const HAS_WORK = /^(Take|Speak|Go back|Defeat|Find|Be at) (?!a room|a way)/;
/**
 * The label of the breach on the map. Its apostrophe is why the expressions below insert it with
 * JSON.stringify: between plain single quotes it would end the string early.
 */
const BREACH = "Ruvaz's Breach";
const IS_AT_BREACH = `hands.look().mode === 'exterior' && hands.markedAt(${JSON.stringify(BREACH)}) === 0`;
/** The cheapest action that keeps the player in the hand, or '' if it is not their turn. */
const CHEAPEST_MOVE = `[...document.querySelectorAll('.layer:not([inert]) button:not([disabled])')]
  .map(({ textContent }) => textContent).find((text) => /^(Check|Call)/.test(text)) ?? ''`;
/**
 * Needs an open window: without an active layer querySelector gives null, and reading its text
 * throws in the page.
 */
const IS_HAND_OVER = `document.querySelector('.layer:not([inert])').textContent.includes('Next hand')`;
/** Won duels that give a beginner the renown for a guild. */
const DUELS = 5;

const folder = temporaryFolder();
/**
 * Shared by all parts. Each part takes ann and ben from it anew, because the players can be
 * replaced between parts.
 */
let friends: TwoFriends;

beforeAll(async () => {
  friends = await TwoFriends.host(folder);
});
// A part that passed its own checks still fails here if errors were collected on the way. After a
// failure the errors are not checked, so that the first cause stays the one reported.
afterEach(async ({ task }) => {
  // The next part begins with new players.
  if (task.result?.state === 'fail') await friends.closeGames();
  else expect(friends.errors).toEqual([]);
});
// The friends end first, so that their games are done with the folder before it is removed.
afterAll(async () => {
  await friends.end();
  removeFolder(folder);
});

/**
 * Runs a part once, without a retry, for at most 1,800,000 ms, which is 30 minutes. The limits
 * given to single steps are much shorter and name the step that hangs.
 */
const part = (name: string, play: () => Promise<void>) => test(name, { retry: 0, timeout: 1_800_000 }, play);
/**
 * Results come as a pair, Ann's first and Ben's second. The callers rely on this order when they
 * unpack hers and his.
 */
const both = <T>(deed: (player: KeyPlayer) => Promise<T>) => friends.both(deed);
const bothLook = () => both((player) => player.look());
const purses = async () => (await bothLook()).map(({ gold }) => gold);
/**
 * Measured in the given player's own game, so it also tests whether that game shows the other
 * person where they should be.
 */
const isWithin = (player: KeyPlayer, name: string, metres: number) =>
  player.read<boolean>(`hands.distance('person', ${JSON.stringify(name)}) < ${metres}`);

const hintOf = (player: KeyPlayer) => player.read<string>(HINT);
/** Ben joins the quest that Ann follows. */
async function share(): Promise<void> {
  const { ann, ben } = friends;
  await ann.press('KeyL');
  await ann.choose('Share with the party');
  await acceptOffer(ben, 'Do it together');
  await both((player) => player.closeWindows());
  // Two empty hints are equal as well, so hers must also have text. Without that condition the
  // wait could end before either game shows the quest.
  await until('both to read the same', async () => {
    const [hers, his] = await both(hintOf);
    return (hers !== '' && hers === his) || undefined;
  });
}

part('fight: a killed game comes back to it, and what they find is divided', async () => {
  await friends.meet();
  const { ann, annsName } = friends;
  await friends.step(
    'both fight, and a game is killed',
    async () => {
      await both((player) => player.act('fight', 'Rat', 'blood'));
      // Ann fights on while Ben's game is killed, and stops with one foe left. The next step waits
      // for both to count exactly one, so a fight to the last foe would let it time out.
      await friends.killBensGame(async () => {
        while (await ann.act('fight', 'Rat')) if ((await ann.look()).foes === 1) break;
      });
    },
    240,
  );
  // Taken only now, after the kill, so that it is the player that friends holds from here on and
  // not one from before.
  const { ben } = friends;
  await friends.step('both have the same foes', () =>
    until('one foe', async () => (await bothLook()).every(({ foes }) => foes === 1) || undefined, 60),
  );
  await friends.step('both fight behind the grating', async () => {
    await ben.wait(5);
    await ben.closeWindows();
    await friends.pullLever();
    await both((player) => player.act('fight', 'Skeletal'));
    await until(
      'all to have fallen',
      async () => (await bothLook()).every(({ foes }) => foes === 0) || undefined,
    );
  });
  await friends.step('both empty a chest at once', async () => {
    // One after the other, each walks to the chest, opens it and closes it again without taking
    // anything. After this both stand before it, and a single key can open it for both at the same
    // moment.
    for (const player of [ann, ben]) {
      expect(await player.act('use', 'loot', 'Chest')).toBe(true);
      await player.wait(2);
      await player.closeWindows();
    }
    // Read before anything is taken, so that the packs can be compared afterwards.
    const before = await bothLook();
    await both((player) => player.press('KeyE'));
    // The includes is that of an array, so one of the two titles must be exactly Chest. It need
    // not be both.
    await until(
      'the chest',
      async () => (await both((one) => one.title())).includes('Chest') || undefined,
      60,
    );
    await both((player) => player.wait(2));
    // The first press opened the chest, and this one takes what is in it, for both at once.
    await both((player) => player.press('KeyE'));
    // The second request finds the chest empty a moment later.
    await both((player) => player.wait(2));
    await both((player) => player.closeWindows());
    // Each item goes to one of them only.
    const found = (await bothLook()).flatMap(({ carried }, at) =>
      carried.filter((name) => !before[at]!.carried.includes(name)),
    );
    expect(found.length).toBeGreaterThan(0);
    // Compares names, so a name in both packs shows up as a duplicate: Dagger and Robe give 2 = 2,
    // but Dagger twice gives 1 instead of 2.
    expect(new Set(found).size).toBe(found.length);
  });
  await friends.step('a trade', async () => {
    const [rich = 0, poor = 0] = await purses();
    await friends.chooseFor('Offer a trade');
    await acceptOffer(ben, `${annsName} would like to trade`);
    await both((player) => player.waitForText('Agree'));
    await ann.choose('Gold');
    await ann.choose('Offer');
    await ann.choose('Agree');
    // Ben agrees only after his window shows that Ann has, so the trade is closed by the second
    // consent.
    await ben.waitForText('agrees');
    await ben.choose('Agree');
    await both((player) => player.waitForWindow(''));
    const [left = 0, grown = 0] = await purses();
    // The amount offered is left to the window, so only its effect is checked. From 100 and 40 to
    // 90 and 50 is right: 90 < 100, and both sums are 140. Gold that is lost or doubled on the way
    // changes the sum.
    expect([left < rich, left + grown]).toEqual([true, rich + poor]);
  });
});

part('a dungeon of their own', async () => {
  await friends.goOutside();
  const { ann, ben, annsName } = friends;
  await friends.step('Ann enters the dungeon for the party', async () => {
    expect(await ann.act('use', 'portal')).toBe(true);
    await ann.choose('Only you and your party');
    await until('Ann to be inside', async () => (await ann.look()).mode === 'dungeon' || undefined, 60);
  });
  await friends.step('Ben follows her', async () => {
    await ben.wait(3);
    expect(await ben.act('use', 'portal')).toBe(true);
    await ben.choose(`Follow ${annsName}`);
    // Seeing Ann in his own game proves that Ben is in her dungeon and not in another copy of it.
    await ben.waitForObject('person', annsName);
  });
  await friends.goOutside();
});

part('a duel for gear in the wild: the winner takes one piece', async () => {
  await friends.goOutside();
  const { ann, ben, annsName, bensName } = friends;
  // The offer and the running duel both appear in the .offers element. The text about health
  // therefore tells that the duel has begun, and its absence that it is over.
  await friends.step('Ann challenges Ben, who gives up', async () => {
    await friends.chooseFor('Challenge to a duel for gear');
    await ben.waitForTextIn('.offers', 'the winner claims one piece');
    await ben.press('KeyY');
    await both((player) => player.waitForTextIn('.offers', '% health'));
    await until('the end', async () => {
      await ben.press('KeyZ:2200');
      return !(await ben.read<boolean>(`document.querySelector('.offers').textContent.includes('% health')`));
    });
  });
  await friends.step('Ann claims a piece, and Ben reads who has it', async () => {
    // Read after the duel and before the claim, so that the difference is the claimed piece alone.
    const before = await bothLook();
    await ann.waitForWindow(`Claim a piece from ${bensName}`);
    // The window comes unasked, so it ignores the first keys.
    await ann.wait(1);
    await ann.press('Enter');
    await ben.waitForTextIn('body', `${annsName} has collected`);
    // Counts pieces instead of comparing names, as the winner may already carry one of the same
    // name. Ann going from 5 to 6 and Ben from 7 to 6 gives 1 and -1.
    const [hers = 0, his = 0] = (await bothLook()).map(
      ({ carried }, at) => carried.length - before[at]!.carried.length,
    );
    expect([hers, his]).toEqual([1, -1]);
  });
});

part('duels: refusing a trade does not lose one, and winning brings renown', async () => {
  await friends.goToTown(TOWN);
  const { ann, ben, annsName, bensName } = friends;
  const begin = async () => {
    await ben.waitForTextIn('.offers', 'challenges you');
    await ben.press('KeyY');
    await both((player) => player.waitForTextIn('.offers', '% health'));
  };
  // Without an .offers element the optional chain gives undefined, which the negation turns into
  // true: no element also means no duel.
  const isOver = () =>
    both((player) =>
      player.read<boolean>(`!document.querySelector('.offers')?.textContent.includes('% health')`),
    );
  const giveUp = async () => {
    // On a busy machine the key may be down for less time than it was held.
    while (!(await isOver()).every(Boolean)) await ben.press('KeyZ:2200');
    // For a moment after a duel, players cannot be talked to.
    await both((player) => player.wait(3));
  };
  await friends.step('a duel with an offer of trade', async () => {
    await friends.chooseFor('Challenge to a duel');
    // Offered before Ben has answered the challenge, so that both offers wait for him. He then
    // takes the duel with one key and refuses the trade with another.
    await friends.chooseFor('Offer a trade');
    await begin();
    await ben.waitForTextIn('.offers', `${annsName} would like to trade`);
    await ben.press('KeyO');
    await ann.waitForTextIn('body', `${bensName} would rather not trade`);
    await both((player) => player.wait(1));
    // Still fighting a second after the refusal: the refusal was not taken for giving up the duel.
    expect(await isOver()).toEqual([false, false]);
    await giveUp();
  });
  // Starts at 2 because the duel with the trade was the first. With DUELS at 5 this adds four
  // more, which Ben gives up each time, so that the wins are Ann's.
  for (let duel = 2; duel <= DUELS; duel++)
    await friends.step(`duel ${duel}`, async () => {
      await friends.chooseFor('Challenge to a duel');
      await begin();
      await giveUp();
    });
  await friends.step('both choose a username', () => both((player) => friends.register(player)));
  await friends.step('Ann founds a guild', async () => {
    await ann.press('KeyJ');
    await ann.choose('Guild');
    await ann.waitForText('Found a guild');
    await ann.choose('Found a guild');
    await ann.waitForText('Its tag');
    await ann.type('The Lame Cooks');
    // Moves from the field for the name to the one for the tag.
    await ann.press('Tab');
    await ann.type('COOK');
    await ann.choose('Found a guild');
    await ann.waitForText('stands. Ask others');
    await ann.closeWindows();
  });
  await friends.step('Ben joins it', async () => {
    await friends.chooseFor('Ask into your guild');
    await acceptOffer(ben, 'to join the guild "The Lame Cooks"');
    await ann.waitForTextIn('body', `${bensName} belongs to your guild now`);
    await ben.press('KeyJ');
    await ben.choose('Guild');
    // Read in Ben's window, so his game must know of the membership too, not just Ann's.
    await ben.waitForText('2 members');
    await ben.closeWindows();
  });
});

part('the market: Ben buys what Ann sells', async () => {
  await friends.goToTown(TOWN);
  const { ann, ben } = friends;
  // Returns only when the list of the market has appeared, so that the next choice finds its
  // button. Seller and buyer both use it, and the player must be in a town with a notice board.
  const openMarket = async (player: KeyPlayer) => {
    expect(await player.act('use', 'sign', 'Notice board')).toBe(true);
    await player.waitForText('Market');
    await player.choose('Market');
    await player.waitForText('Offer something from your pack');
  };
  // The first item in the active window, or '' if there is none. The text can end in a number of
  // pieces, such as (12), which the pack does not show.
  const WARE = `[...document.querySelectorAll('.layer:not([inert]) .item .name')].at(0)?.textContent ?? ''`;
  const ware = await friends.step('Ann puts something up', async () => {
    await openMarket(ann);
    await ann.choose('Offer something');
    await ann.waitForText('worth');
    const name = await ann.read<string>(WARE);
    await ann.choose(name);
    await ann.waitForText('Put it up');
    // Of several pieces, the number comes before the price.
    if (await ann.read<boolean>(`document.querySelectorAll('.market-form input[type=text]').length > 1`))
      await ann.press('Tab');
    // Clears a suggested price of up to four digits. Anything left over would stand before the 7
    // and raise the price.
    for (let digit = 0; digit < 4; digit++) await ann.press('Backspace');
    await ann.type('7');
    // Registered players sell for silver, unless they choose gold. Ben has no silver yet.
    if (
      await ann.read<boolean>(`document.querySelector('.market-form p.note').textContent.includes('silver')`)
    ) {
      await ann.press('Tab');
      await ann.press('ArrowRight');
      await ann.waitForText('gold. The market keeps');
    }
    await ann.choose('Put it up');
    await ann.waitForText('hangs on the market now');
    await ann.closeWindows();
    // Ben's step looks for the ware by this name, so it must be passed on exactly as the window
    // wrote it.
    return name;
  });
  await friends.step('Ben buys it', async () => {
    // Read before the purchase, as the only measure of what it cost him.
    const { gold } = await ben.look();
    await openMarket(ben);
    await ben.waitForText(ware);
    await ben.choose(ware);
    await ben.choose('Buy it for');
    await ben.waitForText('is yours');
    await ben.closeWindows();
    const after = await ben.look();
    // Without the number of pieces.
    expect(after.carried).toContain(ware.replace(/ \(\d+\)$/, ''));
    expect(after.gold).toBeLessThan(gold);
  });
  await friends.step('Ann collects her gold', async () => {
    // Waits for the news of the sale first: before it there may be nothing to collect.
    await ann.waitForTextIn('body', 'is sold');
    await openMarket(ann);
    await ann.choose('Collect');
    await ann.waitForText('into your account');
    await ann.closeWindows();
  });
});

part('work that both are paid for', async () => {
  await friends.goToTown(TOWN);
  const { ann, ben } = friends;
  const newcomer = new Newcomer(ann);
  await friends.step(
    'Ann looks for work',
    async () => {
      await ann.closeWindows();
      // Plays on until the hint is that of an errand. "Take a letter" counts, but "Find a room"
      // does not, because the pattern rules out that ending. Windows are closed after each step,
      // so that none stays open for the next.
      while (!HAS_WORK.test(await hintOf(ann))) {
        await newcomer.playStep();
        await ann.closeWindows();
      }
    },
    400,
  );
  await friends.step('Ben joins in', share);
  // Read after sharing and before Ben starts, so that both gains are counted from the same moment.
  const unpaid = await purses();
  const worker = new Newcomer(ben);
  await friends.step(
    'Ben does it, and both are paid',
    async () => {
      // Index 1 is Ben. A purse that stays equal or shrinks keeps him working; only more gold than
      // before ends the loop.
      while ((await purses())[1]! <= unpaid[1]!) await worker.playStep();
      // Ben's pay ends the loop above, but Ann's can reach her game later, so hers gets its own
      // wait.
      await until('Ann to be paid', async () => (await purses())[0]! > unpaid[0]! || undefined, 60);
      // Both must gain the same amount, whatever they owned: from 50 to 80 and from 20 to 50 is 30
      // each.
      const [hers, his] = (await purses()).map((gold, at) => gold - unpaid[at]!);
      expect(his).toBe(hers);
      await both((player) => player.closeWindows());
    },
    600,
  );
});

part('a quest with a foe that both fight', async () => {
  await friends.goToTown(TOWN);
  const { ann } = friends;
  await friends.step('Ann has a quest, and Ben joins in', async () => {
    expect(await ann.read(`hands.takeQuest('M0C00Y12')`)).toBe(true);
    // The giver's last words appear a moment later.
    await ann.waitForText("means 'dinner'");
    await ann.closeWindows();
    await share();
  });
  await friends.step('both find the foe in the same house', async () => {
    const hint = await hintOf(ann);
    // Takes the name of the house from the hint, up to the first comma. If the hint has another
    // form the match is null, house becomes '', and the check below fails with the hint as its
    // message.
    const [, house = ''] = /^Go to ([^,]+)/.exec(hint) ?? [];
    expect(house, hint).not.toBe('');
    // goThrough takes a pattern, so characters of the name that mean something in a regular
    // expression are escaped first.
    expect(await both((player) => player.goThrough(escapeRegExp(house), 'interior'))).toEqual([true, true]);
    await until('the spider', async () => (await bothLook()).every(({ foes }) => foes === 1) || undefined);
  });
  await friends.step('it falls for both', async () => {
    // One round of fighting may not be enough, so both attack again until neither game counts a
    // foe.
    await until(
      'its death',
      async () => {
        await both((player) => player.act('fight', 'Spider'));
        return (await bothLook()).every(({ foes }) => foes === 0) || undefined;
      },
      90,
    );
    // Equal hints are not enough, as both could still show the old one. The text must also have
    // moved on from the spider and from the way to the house.
    await until(
      'both to read the same',
      async () => {
        const [hers, his] = await both(hintOf);
        return (hers === his && !/Spider|^Go to/.test(hers)) || undefined;
      },
      30,
    );
    await both((player) => player.closeWindows());
  });
});

part('a hand of cards', async () => {
  await friends.goToTown(TOWN);
  const { ann, ben } = friends;
  await friends.step('both go to the inn', async () => {
    expect(await ann.goThrough(' Inn$', 'interior')).toBe(true);
    // The place reads as the inn and then what follows a comma. Ben gets the part before it, so
    // that he enters the same inn as Ann even if the town has several.
    const [inn = ''] = (await ann.look()).place.split(',');
    expect(await ben.goThrough(inn, 'interior')).toBe(true);
  });
  await friends.step('both sit down to play', async () => {
    for (const player of [ann, ben]) {
      expect(await player.act('use', 'thing', 'Play cards')).toBe(true);
      await player.waitForText('Play another player');
      await player.choose("Hold'em");
      await player.waitForText('Sit at the table');
      await player.choose('Sit at the table');
      await player.waitForText('Ready');
    }
    // Pressed only once both have sat down, so that the hand is dealt to the two of them.
    await both((player) => player.choose('Ready'));
    await both((player) => player.waitForText('Fold'));
  });
  await friends.step('they play a hand', async () => {
    // One player seeing the end is enough to stop. Until then each is asked in turn, and whoever
    // has no Check or Call to press is passed over.
    while (!(await both((player) => player.read<boolean>(IS_HAND_OVER))).some(Boolean))
      for (const player of [ann, ben]) {
        const stays = await player.read<string>(CHEAPEST_MOVE);
        if (stays) await player.choose(stays);
      }
    await both((player) => player.closeWindows());
  });
});

part('the service restarts, and Ben falls at a breach', async () => {
  await friends.goToTown(TOWN);
  const { ann, ben, annsName, bensName } = friends;
  // The username has to exist before the restart, because the service is started again with it.
  await friends.step('Ann chooses a username', () => friends.register(ann));
  await friends.step('the service restarts', async () => {
    const before = await bothLook();
    await friends.restartService('--developers', friends.usernameOf(ann));
    // Says it again every second, as a message sent while the service is down may not arrive.
    // Seeing it in Ben's chat proves that both are connected again.
    while (!(await ben.read<string>(CHAT)).includes('Still there?')) {
      await friends.say('Still there?');
      await ben.wait(1);
    }
    await both((player) => player.waitForTextIn('.party', bensName));
    const after = await bothLook();
    // Compares only what must survive the restart. Other values from look, such as health, may
    // change meanwhile.
    expect(after.map(({ place, gold, carried }) => ({ place, gold, carried }))).toEqual(
      before.map(({ place, gold, carried }) => ({ place, gold, carried })),
    );
  });
  await friends.step('Ann opens a breach', async () => {
    await friends.say('/event breach');
    await both((player) => player.waitForTextIn('body', 'The sky tears open'));
    // Any mark will do here, however far away. Having arrived is the stricter test, in
    // IS_AT_BREACH, where the value must be 0.
    const isMarked = `hands.markedAt(${JSON.stringify(BREACH)}) !== null`;
    await until('the breach on the map', async () => (await ann.read<boolean>(isMarked)) || undefined);
  });
  await friends.travel(BREACH, (player) => player.read<boolean>(IS_AT_BREACH));
  await friends.step('Ben falls, and Ann helps him up', async () => {
    await ben.read('hands.fall()');
    // Ann's list of the party must show him as down before she can be expected to help him up.
    await ann.waitForTextIn('.party .down', bensName);
    await friends.chooseFor('Help them up');
    await until('Ben to stand', async () => (await ben.look()).health > 0 || undefined);
    await ann.closeWindows();
  });
  await friends.step('Ben falls again, and rises far away', async () => {
    await ben.read('hands.fall()');
    await ben.waitForText('Rise now');
    await ben.choose('Rise now');
    await ben.waitForWorld();
    // Measured from Ben to Ann, who has stayed at the breach. The journey in the next step must
    // then bring him from beyond 100 to within 10 of her.
    await until('Ben to be far away', async () => !(await isWithin(ben, annsName, 100)) || undefined);
  });
  await friends.step('Ben travels to Ann', async () => {
    await ben.press('KeyJ');
    await ben.choose(annsName);
    await ben.choose('Set out');
    await ben.waitForWorld();
    await until('Ben to be back', async () => (await isWithin(ben, annsName, 10)) || undefined);
  });
});

part('a voyage in one boat', async () => {
  await friends.goToTown(PORT);
  // A window that opens on the way stops a walk: the player closes it and goes on.
  const keepTrying = (what: string, player: KeyPlayer, deed: () => Promise<boolean>) =>
    until(
      what,
      async () => {
        await player.closeWindows();
        return (await deed()) || undefined;
      },
      90,
    );
  const goToQuay = (player: KeyPlayer) =>
    keepTrying('a free way to the quay', player, () => player.read('hands.go(seaHands.quay(), 8)'));
  await friends.step('both go to the quay', () => both(goToQuay));
  const { ann, ben, annsName, bensName } = friends;
  // The player with more gold hires the boat.
  const [annsGold = 0, bensGold = 0] = await purses();
  // Owner is the captain's name, as the guest reads it on the boat. With 300 against 500 gold Ben
  // is captain; with equal purses it is Ann.
  const [captain, guest, owner] = annsGold < bensGold ? [ben, ann, bensName] : [ann, ben, annsName];
  await friends.step('a boat is hired', async () => {
    // Goes back to the quay on every try, since a talk can lead the captain away from it.
    await keepTrying('the harbour master to be about', captain, async () => {
      await goToQuay(captain);
      return captain.talkToPeople(() => captain.ask('I want a boat'), 3);
    });
    await captain.choose(`Hire a ${BOAT}`);
    await captain.waitForText('lies by the quay');
    await captain.closeWindows();
  });
  await friends.step('both go aboard', async () => {
    // The captain boards first. The same boat has two labels: plain for its hirer, and with the
    // owner's name for the guest.
    await keepTrying('the captain to be aboard', captain, () => captain.act('use', 'thing', BOAT));
    await guest.waitForObject('thing', `${BOAT} of ${owner}`);
    await keepTrying('the guest to be aboard', guest, () => guest.act('use', 'thing', `${BOAT} of ${owner}`));
    await guest.waitForTextIn('body', 'You sit down in the boat');
  });
  const areTogether = () =>
    until(
      'the friend to sit in the same boat',
      async () => (await isWithin(guest, owner, 10)) || undefined,
      30,
    );
  await friends.step('they sail out', async () => {
    // With a limit the trip must end as 'out', still at sea. The trip home has no limit and must
    // end as 'arrived'.
    expect(await captain.read(`seaHands.sail('Corvelline', 400, true)`)).toBe('out');
    await areTogether();
  });
  await friends.step(
    'they sail home',
    async () => {
      expect(await captain.read(`seaHands.sail('Yarbridge', Infinity, true)`)).toBe('arrived');
      await areTogether();
    },
    300,
  );
});
