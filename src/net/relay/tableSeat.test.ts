/** A ranked seat at a card table and the season's board, with all kinds of answers from the service. */

import { expect, test } from 'vitest';
import type { UnknownRecord } from '../../core/loose';
import { approveDeck, type TableLane, TableSeat, toggleSeasonBoard, vouchRankedDeck } from './tableSeat';

const FRIENDLY = ' You play friendly at this table from now.';

/**
 * The default `vouch` rejects, which stands for a service that gives no answer; a test overrides
 * only what it needs through `lane`.
 */
function seatWith(lane: Partial<TableLane>) {
  const sent: UnknownRecord[] = [];
  // `push` returns the new length, so this is true for each message, and `vouched` becomes true as
  // soon as an approval is sent.
  const send = (message: UnknownRecord) => sent.push(message) > 0;
  const seat = new TableSeat(
    { table: 'nimbrel:1:2', vouch: () => Promise.reject(new Error('silent')), send, ...lane },
    () => {},
  );
  return { seat, sent };
}

test('a ranked game begins only with an approved deck; after a refusal the next one is friendly', async () => {
  const told = { op: 'vouch', table: 'nimbrel:1:2', order: 'paper' };
  // The last two columns are the message sent to the table and the reason shown. Approval needs
  // both `ok` and an `order`, so the second row counts as a refusal. The last row has no answer:
  // the seat stays ranked without a reason, so the player can ask again.
  const cases: [answer: Awaited<ReturnType<TableLane['vouch']>> | null, ranked: boolean, unknown, unknown][] =
    [
      [{ ok: true, order: 'paper' }, true, told, null],
      [{ ok: true }, false, undefined, `The server could not vouch for that deck.${FRIENDLY}`],
      [{ ok: false, why: 'Not your cards.' }, false, undefined, `Not your cards.${FRIENDLY}`],
      [null, true, undefined, null],
    ];
  for (const [answer, ranked, message, why] of cases) {
    const { seat, sent } = seatWith(answer ? { vouch: () => Promise.resolve(answer) } : {});
    expect(await approveDeck(seat, ['rat'], true)).toBe(message !== undefined);
    expect([seat.rankedSeat, sent[0], seat.why, seat.vouching]).toEqual([ranked, message, why, false]);
    // An unranked deck needs no approval, and `bring` clears the reason left by the refusal.
    expect([await approveDeck(seat, ['rat'], false), seat.why]).toEqual([true, null]);
  }
});

test('an answer is ignored if the player has changed the deck, the ranking or the seat meanwhile', async () => {
  // Decks are compared by identity, not by content, so a new array counts as another deck even
  // with the same cards.
  const changes: ((seat: TableSeat) => void)[] = [
    (seat) => seat.bring(['imp'], true),
    (seat) => seat.bring(['rat'], false),
    (seat) => {
      seat.closed = true;
    },
  ];
  for (const change of changes) {
    const { seat, sent } = seatWith({ vouch: () => Promise.resolve({ ok: true, order: 'paper' }) });
    seat.bring(['rat'], true);
    // Runs up to its `await` before returning, so the request holds the old deck when `change` is
    // applied, although the answer is already resolved.
    const asked = vouchRankedDeck(seat);
    change(seat);
    await asked;
    expect([sent.length, seat.why]).toEqual([0, null]);
  }
});

test('the board is requested only once at a time, and again with the next press after an error', async () => {
  const data = { season: 3, rows: [], champion: null };
  const answers = [Promise.reject(new Error('silent')), Promise.resolve({ ok: true, data })];
  let asked = 0;
  const { seat } = seatWith({ board: () => answers[asked++]! });
  const first = toggleSeasonBoard(seat);
  // The first press set `boardBusy` before it began to wait, so this one returns without a
  // request.
  await toggleSeasonBoard(seat);
  await first;
  expect([asked, seat.board]).toEqual([1, { error: 'The season board is not answering - try again.' }]);
  // The error occupies `board` like a real one, so this press only closes it and the following
  // press asks again.
  await toggleSeasonBoard(seat);
  expect(seat.board).toBeNull();
  await toggleSeasonBoard(seat);
  expect(seat.board).toEqual(data);
});
