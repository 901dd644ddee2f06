/** Windows in which players meet, without a service behind them. */

import { Emitter } from '../../core/emitter';
import { accountClient } from '../../net/account/accountClient';
import { TradeSession } from '../../net/relay/tradeSession';
import { CardCollection } from '../../rules/cards/nimbrel/collection';
import type { Entity } from '../../rules/entity';
import { readHonours } from '../../rules/online/honours';
import { showNimbrel } from '../../ui/cards/nimbrelWindow';
import { showAccountCard } from '../../ui/online/accountCard';
import { showFirmament } from '../../ui/online/firmamentWindow';
import { showLetters } from '../../ui/online/lettersWindow';
import { showMarket } from '../../ui/online/marketBoard';
import { showOnline } from '../../ui/online/onlineWindow';
import { showPartyWindow } from '../../ui/online/partyWindow';
import { showPeerCard } from '../../ui/online/peerCard';
import { showTrade } from '../../ui/online/tradeWindow';

const HONOURS = readHonours({ glyphs: ['sprout', 'laurel'], aura: 'ember', title: 'grandmaster' });

const HOUR = 3_600_000;
const LETTERS = [
  'The rats are back',
  'Corvelline, on the third: bring a lamp, a rope and somebody taller',
  '',
].map((subject, place) => ({
  id: String(place),
  name: 'Ysolde of Ravenfield',
  subject,
  body: 'Come quickly.',
  at: Date.now() - place * 40 * HOUR,
  read: place > 0,
}));
const nothing = async (): Promise<null> => null;

export const TOGETHER_WINDOWS: Readonly<Record<string, (entity: Entity) => void>> = {
  letters: () =>
    void showLetters({ character: 'me', service: { ask: async () => ({ ok: true, letters: LETTERS }) } }),
  social: () =>
    void showPartyWindow({
      changed: new Emitter(),
      state: {
        id: 'party',
        leader: 'me',
        code: 'code',
        members: ['me', 'friend'].map((id) => ({ id, name: 'Ysolde of Ravenfield', level: 12 })),
      },
      self: 'me',
      placeOf: () => 'The Laughing Herring, Corvelline',
      link: async () => '',
      invite: nothing,
      join: nothing,
      travelTo: nothing,
      handOver: nothing,
      sendAway: nothing,
      leave: nothing,
      ignored: [{ id: 'pest', name: 'Grimwald the Loud' }],
      forgive: () => '',
      letters: () => {},
    }),
  realm: () => void showOnline({ play: () => {}, create: () => {} }),
  account: () => void showAccountCard(accountClient),
  market: (trader) =>
    void showMarket({
      service: { ask: async () => ({ ok: true, rows: [], goldHeld: 40 }) },
      character: 'me',
      trader,
      region: 'corvelline',
      regionName: 'Corvelline',
      map: 1,
      townOf: () => 'Ravenfield',
      settle: () => {},
      settleGold: () => {},
    }),
  peer: () =>
    void showPeerCard(
      {
        changed: new Emitter(),
        view: () => ({ name: 'Wilard', look: null, renown: 3, honours: HONOURS, card: 'silent' }),
        rows: () => [
          { label: 'Trade', why: '', act: () => {} },
          { label: 'Duel', why: 'Not in a town.', act: () => {} },
        ],
      },
      () => {},
    ),
  exchange: (trader) => {
    const link = { send: () => true, commit: nothing, withdraw: nothing, settled: () => {} };
    showTrade({ name: 'Wilard', trader, session: new TradeSession(link) });
  },
  firmament: () => {
    const stars = ['plough1', 'plough2', 'plough4'];
    const service = { ask: async () => ({ ok: true, stars, renown: 6 }) as const };
    showFirmament({ service, character: 'me', shine: () => {} });
  },
  nimbrel: () => showNimbrel('Ysolde', [], new CardCollection()),
};
