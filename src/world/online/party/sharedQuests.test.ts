import { expect, test } from 'vitest';
import { Emitter } from '../../../core/emitter';
import { start } from '../../../quests/machine/testQuest';
import type { Body, MessageKind } from '../../../rules/online/messages';
import type { Offer, Offers } from '../../../ui/online/offers';
import type { WorldQuests } from '../../quests/worldQuests';
import type { Party } from './party';
import { SharedQuests } from './sharedQuests';

type Take = (from: string, body: never) => void;

/**
 * Both keys need a row: an offer whose key has none is answered with 'cannot' at once, and no
 * question appears.
 */
const OFFERED = 'T, Merchants, N, 0, 0, x\nNEXT, Merchants, N, 0, 0, x';

/** A player who has taken the quest alone. `send` brings messages to the friend. */
function player(
  self: string,
  friend: string,
  send: (kind: MessageKind, body: unknown) => void,
  row = OFFERED,
) {
  const { engine, quest } = start('log 1010 step 0', { row });
  const takers = new Map<MessageKind, Take>();
  const offers = new Map<string, Offer>();
  // With no peers, share would send nothing and still return a text.
  const line = {
    peers: new Map([[friend, {}]]),
    on: (kind: MessageKind, take: Take) => takers.set(kind, take),
    send: (kind: MessageKind, body: unknown) => {
      // The copy through JSON keeps the two games from holding the same objects, as with a real
      // message.
      send(kind, JSON.parse(JSON.stringify(body)));
      return true;
    },
    ...{ peerLeft: new Emitter(), peerCame: new Emitter(), welcomed: new Emitter() },
  };
  // Sharing needs at least two members.
  const state = { leader: 'ann', members: [{ id: 'ann' }, { id: 'ben' }] };
  const party = { self, line, state, isMate: () => true, nameOf: (id: string) => id };
  const shared = new SharedQuests(
    party as unknown as Party,
    {
      make: (offer: Offer) => offers.set(offer.key, offer),
      withdraw: (key: string) => offers.delete(key),
    } as unknown as Offers,
    { engine, sites: { rehouse: () => {} } } as unknown as WorldQuests,
    self,
  );
  return {
    offers,
    share: () => shared.share(quest.uid)?.() ?? null,
    receive: (kind: MessageKind, body: unknown) => takers.get(kind)?.(friend, body as never),
    ids: () => [...engine.quests.values()].map(({ together }) => together?.id),
  };
}

test('if two friends offer each other the same quest, the first answer counts for both', () => {
  const ann = player('ann', 'ben', (kind, body) => ben.receive(kind, body));
  const ben: ReturnType<typeof player> = player('ben', 'ann', (kind, body) => ann.receive(kind, body));
  for (const { share } of [ann, ben]) share();
  expect([ann.offers.size, ben.offers.size]).toEqual([1, 1]);
  // Ben's offers are copied only after Ann has answered. Her 'joins' withdraws his offer of the
  // same quest, so he has nothing left to accept and keeps the id she joined.
  for (const { offers } of [ann, ben]) for (const offer of [...offers.values()]) offer.answer(true);
  expect(ann.ids()).toEqual(ben.ids());
});

test('a friend who offers two quests gets an answer to both', () => {
  const answers: unknown[] = [];
  const ben = player('ben', 'ann', (_kind, body) => answers.push(body));
  const ann = player('ann', 'ben', (kind, body) => {
    const { setUp, news } = body as Body<'questShared'>;
    ben.receive(kind, body);
    // A new key and id make this a second quest, so Ben holds two open offers.
    const other = { setUp: { ...setUp, key: 'NEXT' }, news: { ...news, id: 'ann:next' } };
    ben.receive(kind, { name: 'Next', ...other });
  });
  ann.share();
  for (const offer of [...ben.offers.values()]) offer.answer(false);
  expect(answers).toMatchObject([{ answer: 'declines' }, { id: 'ann:next', answer: 'declines' }]);
});

test('a quest that nobody offers, such as a letter to the player, is not shared: friends would have to refuse', () => {
  const sent: MessageKind[] = [];
  // The empty list gives the quest no row, so share returns null before anything is sent.
  const ann = player('ann', 'ben', (kind) => sent.push(kind), '');
  expect([ann.share(), sent]).toEqual([null, []]);
});
