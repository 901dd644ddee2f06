/** Gear that the winner of a duel claims: held for some minutes, then collected or given back. */

import { expect, test } from 'vitest';
import { recordsOf } from '../src/core/loose';
import { makeByName } from '../src/rules/items/makeItem';
import { readItemRecord } from '../src/rules/items/readItem';
import { readDeals } from '../src/rules/online/trade';
import { ask, askAsPlayer, type Player } from '../tools/drive/onlinePlayer';
import { runJobs } from './accounts/requestHandler';
import { database, join, start, trust } from './testing/realm';

const sword = readItemRecord(makeByName('Steel:Longsword'))!;
const torch = readItemRecord(makeByName('Torch'))!;

/** What deals have brought and taken, and why. */
async function news({ service, character: id }: Player) {
  // Deals are listed for one character, so the same piece appears in the list of the player who
  // loses it and in that of the player who gets it.
  const deals = readDeals((await ask(service, 'deals', { id }))['deals']);
  // The number is pieces received minus pieces given: -1 for a piece that left, 1 for one that
  // came, 0 for a deal that moved none. A deal without a note has an undefined reason.
  return deals.map(({ gives, gets, note }) => [gets.items.length - gives.items.length, note?.why]);
}

test('a claimed piece is collected once, or goes back to its owner in time', async () => {
  // The service takes its time from `now`, so raising `later` makes minutes pass without a wait.
  let later = 0;
  const now = () => Date.now() + later;
  const { place } = await start({ now });
  const [ann, ben] = [await join('Ann', place), await join('Ben', place)];
  await trust(ann);
  // Two equal swords, because the test claims one twice: the first is collected for good, the
  // second goes back.
  const save = { info: { stamp: 'a' }, sections: { character: { items: [sword, sword, torch] } } };
  await ask(ann.service, 'save', { id: ann.character, save, seq: 0 });
  const from = ann.character;
  const claim = () => askAsPlayer(ben, 'claimPiece', { from, item: sword });

  // Ann has not fallen to Ben yet, so he has nothing to claim.
  expect(await claim()).toMatchObject({ code: 'grace' });
  expect(await askAsPlayer(ann, 'fall', { to: ann.character })).toMatchObject({ code: 'self' });
  await askAsPlayer(ann, 'fall', { to: ben.character });
  const spoils = await askAsPlayer(ben, 'spoils', { from });
  expect(recordsOf(spoils.ok && spoils['items']).map(({ name }) => name)).toEqual([
    'Steel Longsword',
    'Steel Longsword',
  ]);
  expect(await askAsPlayer(ben, 'claimPiece', { from, item: torch })).toMatchObject({
    code: 'marketNotListable',
  });
  expect(await claim()).toMatchObject({ ok: true, minutes: 10 });
  // One fall allows one claim. The second sword is still Ann's, but Ben needs another fall of hers
  // to claim it.
  expect(await claim()).toMatchObject({ code: 'grace' });
  expect(await askAsPlayer(ben, 'collectPiece')).toMatchObject({ ok: true });
  expect(await askAsPlayer(ben, 'collectPiece')).toMatchObject({ code: 'noEscrow' });

  await askAsPlayer(ann, 'fall', { to: ben.character });
  await claim();
  // Another piece than the one that the player can carry now.
  expect(await askAsPlayer(ben, 'collectPiece', { item: torch })).toMatchObject({ code: 'noEscrow' });
  // One minute past the 10 that the claim allows. The piece is still held at this point, so the
  // answer is `escrowLate`; once the jobs have run, it is `noEscrow`.
  later = 11 * 60_000;
  expect(await askAsPlayer(ben, 'collectPiece')).toMatchObject({ code: 'escrowLate' });
  // The jobs give the late piece back, which Ann sees as her last deal, `[1, 'back']`.
  await runJobs(await database(), now());
  expect(await askAsPlayer(ben, 'collectPiece')).toMatchObject({ code: 'noEscrow' });
  expect(await news(ann)).toEqual([
    [-1, 'claimed'],
    [0, 'taken'],
    [-1, 'claimed'],
    [1, 'back'],
  ]);
  // The second claim leaves no trace with Ben, since a deal reaches him only when he collects.
  expect(await news(ben)).toEqual([[1, undefined]]);
});
