/** Windows of the shared world, with fake replies instead of a service. */

import { Emitter } from '../../core/emitter';
import type { UnknownRecord } from '../../core/loose';
import { accountClient } from '../../net/account/accountClient';
import { CHAT_HELP } from '../../net/relay/chatCommands';
import { TradeSession } from '../../net/relay/tradeSession';
import { CardCollection } from '../../rules/cards/nimbrel/collection';
import { MATERIALS_OF_WORK } from '../../rules/crafts/stores';
import type { Entity } from '../../rules/entity';
import { makeByName } from '../../rules/items/makeItem';
import { FIRST_GRANTS } from '../../rules/online/guilds/guild';
import { FIRST_ARMS } from '../../rules/online/guilds/heraldry';
import { readHonours } from '../../rules/online/honours';
import { t } from '../../text/textManager';
import { showNimbrel } from '../../ui/cards/nimbrelWindow';
import { showAccountCard, showRegistration } from '../../ui/online/accountCard';
import { showChatHelp } from '../../ui/online/chatHelp';
import { showFirmament } from '../../ui/online/firmamentWindow';
import { showCharter } from '../../ui/online/guild/charterBoard';
import { showGuild } from '../../ui/online/guild/guildWindow';
import { showLetters } from '../../ui/online/lettersWindow';
import { showMarket } from '../../ui/online/marketBoard';
import { showOnline } from '../../ui/online/onlineWindow';
import { showPartyWindow } from '../../ui/online/partyWindow';
import { showPeerCard } from '../../ui/online/peerCard';
import { showTrade } from '../../ui/online/tradeWindow';

/**
 * Passes through the same reader as the game's rules use, so the peer card gets honours in their
 * finished form.
 */
const HONOURS = readHonours({ glyphs: ['sprout', 'laurel'], aura: 'ember', title: 'grandmaster' });

/**
 * In milliseconds, to match Date.now().
 */
const HOUR = 3_600_000;
/**
 * One report with two lines, one and two hours old. The first body has a line break and a line
 * starting with ">", so both can be seen in the window.
 */
const REPORTS = [
  {
    about: 'pest',
    name: 'Grimwald the Loud',
    count: 2,
    lines: [
      { name: 'Ysolde', body: 'He shouts at newcomers.\n> GO HOME', at: Date.now() - HOUR },
      { name: 'Anja', body: 'Again.', at: Date.now() - 2 * HOUR },
    ],
  },
];
/**
 * A short, a long and an empty subject. The letters are 0, 40 and 80 hours old, counted from the
 * loading of the module, and only the first is unread.
 */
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
/**
 * The order matters: MARKET decides by place which row gets which special case.
 */
const wares = ['Steel:Longsword', 'Sage', 'Iron Bar', 'Silver:Cuirass', 'Torch'].map(makeByName);
/**
 * Each row shows another case. Place 0 has a count, a quality and a condition, place 1 is a stack
 * of 20, place 3 is marked as one's own, and place 4 carries the bidding fields. Prices grow with
 * the cube: 12, 96, 324, 768 and 1500, so the purse of 260 silver in the market entry covers only
 * the first two.
 */
const MARKET = {
  rows: wares.map((item, place) => ({
    id: String(place),
    item: { ...item, ...(place === 1 ? { stackCount: 20 } : {}) },
    owner: ['Ysolde of Ravenfield', 'Wilard'][place % 2],
    region: '17',
    map: 1,
    price: 12 * (place + 1) ** 3,
    currency: 'silver',
    mine: place === 3,
    ofAccount: place > 2,
    ...(place === 0 ? { count: 3, quality: 1, condition: 50 } : {}),
    ...(place === 4 ? { minutes: 210, bid: true, leads: false } : {}),
  })),
  more: true,
  counts: [{ view: 'goods', currency: 'silver', count: 5 }],
  goldHeld: 40,
  goldElsewhere: [{ region: '18', gold: 95 }],
};
/**
 * Serves for the actions that a window may await: it resolves at once with null and changes
 * nothing.
 */
const nothing = async (): Promise<null> => null;

/**
 * The short form of the guild. GUILD, the invitation, the guild list and the charter all spread or
 * reuse it, so name and arms agree in all of them.
 */
const SIGN = { id: 'owls', name: 'The Owls of Ravenfield', tag: 'OWL', arms: FIRST_ARMS };
const PEOPLE = ['Ysolde of Ravenfield', 'Grimwald the Loud', 'Wilard'];
/**
 * The place in PEOPLE serves as rank and as hours since the member was seen: 0, 1 and 2. The
 * guild's own rank field is 0, the same as that of the first member.
 */
const GUILD = {
  ...SIGN,
  words: 'We meet at the Laughing Herring, every evening after dark. Bring a lamp.',
  gold: 1240,
  grants: FIRST_GRANTS,
  rank: 0,
  left: 3,
  members: PEOPLE.map((name, rank) => ({
    id: name,
    name,
    level: 12,
    rank,
    seenAt: Date.now() - rank * HOUR,
  })),
  wishes: [{ id: 'new', name: 'Anja', level: 2 }],
  pieces: [{ id: 'one', item: makeByName('Dagger'), giver: 'Wilard' }],
  seat: 1,
  materials: [{ material: [...MATERIALS_OF_WORK.keys()][0], count: 120, own: 20 }],
};
/**
 * Makes an entry for the table below. Whatever the window asks, the service gives the same answer;
 * ok stands last, so the news cannot replace it. Each opening gets its own emitter, and nothing
 * here fires it.
 */
const guildWith = (news: UnknownRecord) => (trader: Entity) =>
  void showGuild({
    service: { ask: async () => ({ ...news, ok: true }) },
    character: 'me',
    trader,
    changed: new Emitter(),
    townOf: () => 'Ravenfield',
    settle: () => {},
  });

/**
 * Window openers by name. Each takes the entity, but only those that deal in goods or show a guild
 * pass it on as the trader. Changes made in a window do not reach the constants above through
 * these services, which return fixed answers.
 */
export const TOGETHER_WINDOWS: Readonly<Record<string, (entity: Entity) => void>> = {
  letters: () =>
    void showLetters({
      character: 'me',
      changed: new Emitter(),
      service: { ask: async () => ({ ok: true, letters: LETTERS, reported: 1, reports: REPORTS }) },
    }),
  // The viewer is also the leader, so the window is seen from the leader's side, with one other
  // member and one ignored person.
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
      guild: () => {},
    }),
  guild: guildWith({ guild: GUILD }),
  findGuild: guildWith({
    guild: null,
    invitations: [SIGN],
    guilds: [{ ...SIGN, words: GUILD.words, members: 12, asked: true }],
  }),
  // The answer is built at each opening and not with the module, so the battle is still ahead
  // however long the page has been open.
  charter: () => {
    // These times are in seconds, unlike the milliseconds elsewhere in these replies: 200 and 900
    // seconds from now. They are rounded down where the record is put together.
    const battle = { s: 'battle', x: 1, y: 1, c: 1, i: Date.now() / 1000 + 200, e: Date.now() / 1000 + 900 };
    // One fighter on each side, one standing and one down, so both states appear.
    const roll = { one: { side: 'attack', down: false }, two: { side: 'defend', down: true } };
    const answer = {
      ok: true,
      holder: SIGN,
      battle: {
        record: { ...battle, i: Math.floor(battle.i), e: Math.floor(battle.e) },
        attack: { id: 'wolves', name: 'Wolves' },
        defend: SIGN,
        roll,
      },
      past: [
        {
          record: { f: ['wolves', 'owls'], w: 1, n: 'Ravenfield', i: 1000, e: 2000 },
          names: ['Wolves', 'Owls'],
        },
      ],
      tourney: { prize: 1500, ladder: [{ name: 'Wilard', wins: 3, losses: 1 }] },
      guild: GUILD,
    } as const;
    // Seat 1 is also the seat in GUILD, which the same answer carries.
    showCharter({
      service: { ask: async () => answer },
      character: 'me',
      seat: 1,
      name: 'Corvelline',
      storedName: 'Corvelline',
      tier: 'crown',
      kingdom: 'Corvelline',
    });
  },
  realm: () => void showOnline({ play: () => {}, create: () => {} }),
  account: () => void showAccountCard(accountClient),
  registration: () => void showRegistration(accountClient),
  chatHelp: () => void showChatHelp(CHAT_HELP.map((key) => t(key))),
  // Region and map are those of all the rows, so the goods count as being here. The gold held
  // elsewhere lies in region 18.
  market: (trader) =>
    void showMarket({
      service: { ask: async () => ({ ok: true, ...MARKET }) },
      character: 'me',
      trader,
      purse: { silver: 260 },
      isGuest: false,
      region: '17',
      map: 1,
      // Any region other than 17 gets the second name, which covers region 18 of the gold held
      // elsewhere.
      regionName: (region) => (region === '17' ? 'Corvelline' : 'Frostmere Fens'),
      townOf: () => 'Ravenfield',
      townsNamed: () => [],
      dealsCame: new Emitter(),
      settle: () => {},
      settleGold: () => {},
    }),
  // The view and the rows are functions that build their result at each call, but the values stay
  // the same.
  peer: () =>
    void showPeerCard(
      {
        changed: new Emitter(),
        view: () => ({
          name: 'Wilard',
          look: null,
          renown: 3,
          honours: HONOURS,
          guild: null,
          card: 'silent',
        }),
        // One row without a reason against it and one with a reason, to show both forms.
        rows: () => [
          { label: 'Trade', why: '', act: () => {} },
          { label: 'Duel', why: 'Not in a town.', act: () => {} },
        ],
      },
      () => {},
    ),
  // A real trade session over a link that leads nowhere: send reports success, but no reply from
  // the other side is ever produced here.
  exchange: (trader) => {
    const link = { send: () => true, commit: nothing, withdraw: nothing, settled: () => {} };
    showTrade({ name: 'Wilard', trader, purse: { silver: 40 }, session: new TradeSession(link) });
  },
  firmament: () => {
    // A fixed set of stars, returned for each request, so a star chosen in the window is not added
    // to later answers.
    const stars = ['plough1', 'plough2', 'plough4'];
    const service = { ask: async () => ({ ok: true, stars, renown: 6 }) as const };
    showFirmament({ service, character: 'me', shine: () => {} });
  },
  // Starts with an empty list and a new collection at each opening, so nothing carries over from
  // the last one.
  nimbrel: () => showNimbrel('Ysolde', [], new CardCollection()),
};
