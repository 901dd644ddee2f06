/**
 * The table of all messages that a player's game sends: to other players (`MESSAGES`) and to the relay itself
 * (`RELAY_REQUESTS`). Sender, relay and listener read the same row, so a message without a shape, a sender, a reach or a
 * rate does not compile.
 *
 * - The relay passes on the value that the schema returns, never the text that it received.
 * - A player whose position is unknown neither sends nor receives anything that has a reach in metres.
 */

import * as v from 'valibot';
import { MINUTES_PER_DAY } from '../../core/clock';
import { isRecord, plainText, type UnknownRecord } from '../../core/loose';
import { count, flag, readBy, text, whole, within } from '../../core/schema';
import { SWINGS, type Swing } from '../combat/blow';
import { BLOW_GUARDS, FOE_ATTACKS } from '../combat/tells';
import { ATTRIBUTES, type Attribute, SKILLS, type Skill } from '../entity';
import { readItemRecord } from '../items/readItem';
import { type BucketRule, bucketOf } from './buckets';
import { isPeerId, readPose } from './frames';
import { LASTING_HARM, readHarmfulSpell, readKindSpell } from './kindSpell';
import { readPeerLook, validateItemLook } from './looks';
import { isValidRoom, MAX_REGION } from './rooms';
import { validateSpotRecord } from './spot';
import { gameOfTable } from './tables';
import { CHAT_CHANNELS, JOINED_CHANNELS, MAX_MUTE_MINUTES, normalizeChatText, ROLL } from './talk';
import { readGoods } from './trade';

interface Limits {
  readonly body: v.GenericSchema;
  /** Limits of the game itself; those of the relay follow from them, see `RELAY_TAKES`. */
  readonly rate: readonly [burst: number, perSecond: number];
  /** Most characters in the whole frame. Default: `USUAL_LENGTH`. */
  readonly length?: number;
  /** Sent periodically: the relay drops what comes too fast, without an error. */
  readonly repeats?: true;
}

export interface Message extends Limits {
  /** `host` of the room. `mate`: only in a party's own room. */
  readonly by: 'anyone' | 'host' | 'mate';
  /** `one`: a player whom the sender names. */
  readonly to: 'one' | 'host' | 'all';
  /** Range in metres, also across the borders of regions. `room`: anywhere in the room. */
  readonly reach: number | 'room';
  /** Reaches players nearby even while the sender travels faster than a horse runs. */
  readonly onTheMove?: true;
  /** Accepted from ignored players, too: it changes the place, which must be the same for all players. */
  readonly ofPlace: boolean;
}

const USUAL_LENGTH = 2000;
const MAX_LENGTH = 131_072;
/** The most health that a foe can lose in one blow. */
export const MAX_LOST_HEALTH = 1000;
/** Lasting effects in one message, and attacks of foes. */
export const [MAX_EFFECTS, MAX_FOE_ACTS] = [8, 40] as const;
export const MAX_EMPTIED = 64;
export const MAX_GONE = 20;
/** For each player: boats, and ships of others that the player's game sails. */
export const [MAX_BOATS, MAX_SHIPS] = [8, 7] as const;

const list = <const S extends v.GenericSchema>(entry: S, most: number) =>
  v.pipe(v.array(entry), v.maxLength(most), v.readonly());
const id = v.custom<string>(isPeerId);
const nothing = v.strictObject({});
const gender = v.picklist(['male', 'female']);
/** Text to show. It is shortened if it is too long, not refused. */
const brief = (longest: number) =>
  v.pipe(
    v.string(),
    v.transform((value) => plainText(value, longest).trim()),
  );
/** Names a foe, a chest or a door; the same for all players in the place. */
const key = text(160);
const item = readBy(readItemRecord);
const items = list(item, 500);
const spot = readBy(validateSpotRecord);
const percent = whole(0, 100);
/** The receiver validates the rows one by one: there may be hundreds, several times a second. */
const row = v.custom<UnknownRecord>(isRecord);
const rows = list(row, 2000);

/** Wider than any value in the game. */
const figure = within(-10_000, 10_000);
/** The state of a door or a lever. */
const moved = v.object({
  key,
  state: v.picklist(['start', 'end']),
  currentLockValue: v.exactOptional(figure),
});

const metres = within(-1_000_000, 1_000_000);
const speed = within(-20, 20);
const boat = v.object({
  uid: count(Number.MAX_SAFE_INTEGER),
  hull: text(40),
  x: metres,
  z: metres,
  lit: v.boolean(),
  /** Course, speed and sails, in the order of `boatState`. */
  moved: list(figure, 9),
  condition: v.exactOptional(v.object({ hull: figure, sails: figure, fire: figure })),
  /**
   * Her deck is fought on, or that of the ship beside her: her height on the waves, which do not move her. Twice as high
   * as any wave: who stands on her is lifted with her.
   */
  still: v.exactOptional(within(-5, 5)),
  /** The fight is on this deck. */
  fought: v.exactOptional(v.boolean()),
});
const rider = v.object({ boat: text(120), steers: v.boolean(), seat: whole(0, 99) });

const parked = v.nullable(v.object({ x: metres, z: metres, yaw: figure }));

const terms = v.object({ season: count(1_000_000) });
const round = count(1_000_000);
const operations = list(v.object({ id: text(100), item }), 100);

const figures = <const Name extends string>(names: readonly Name[]) =>
  v.object(Object.fromEntries(names.map((name) => [name, figure])) as Record<Name, typeof figure>);
const sheet = v.object({
  race: brief(40),
  gender,
  career: brief(60),
  expertIn: v.exactOptional(list(v.picklist(SKILLS), SKILLS.length)),
  level: figure,
  attributes: figures<Attribute>(ATTRIBUTES),
  skills: figures<Skill>(SKILLS),
});
const blow = v.union([
  v.object({ spell: readBy(readHarmfulSpell) }),
  v.object({
    weapon: v.nullable(item),
    swing: v.exactOptional(v.picklist(Object.keys(SWINGS) as Swing[])),
    draw: v.exactOptional(within(0, 1)),
    /** Damage that the attacker's enchanted things add. */
    sharp: v.exactOptional(figure),
  }),
]);

const foeHurt = v.object({
  foe: key,
  /** 0 for a miss, which the foe notices as well. */
  lost: whole(0, MAX_LOST_HEALTH),
  /** Spell points that it lost. */
  burnt: v.exactOptional(whole(0, MAX_LOST_HEALTH)),
  staggered: v.exactOptional(v.boolean()),
  /** The roar of a beast puts it to flight. */
  afraid: v.exactOptional(v.boolean()),
  /** Metres per second, east and north. */
  push: v.exactOptional(v.object({ x: speed, z: speed })),
  effects: v.exactOptional(
    list(
      v.object({
        kind: v.picklist(LASTING_HARM),
        source: text(120),
        name: text(120),
        magnitude: within(0, 100),
        minutesLeft: v.nullable(within(0, MINUTES_PER_DAY)),
        stat: v.exactOptional(v.picklist(ATTRIBUTES)),
        target: v.exactOptional(text(40)),
      }),
      MAX_EFFECTS,
    ),
  ),
});
const foeAct = v.object({
  foe: key,
  /** `stop`: it was interrupted. */
  does: v.picklist([...FOE_ATTACKS, 'stop']),
  guard: v.picklist(BLOW_GUARDS),
  yaw: figure,
  /** Seconds left of the windup. */
  seconds: within(0, 10),
  spell: v.exactOptional(text(120)),
});

/** Ranges in metres: of foes and boats, of what else happens around, and of a town. */
const [IN_SIGHT, AROUND, IN_TOWN] = [900, 400, 1500];
/** Ranges in metres between two players: to trade, to cast on the other, to fight, to see the other's profile. */
const [TRADES, CASTS, FIGHTS, MEETS] = [20, 60, 80, 250];

const toOne = (reach: Message['reach']) => ({ by: 'anyone', to: 'one', reach, ofPlace: false }) as const;
const toAll = (reach: Message['reach']) => ({ by: 'anyone', to: 'all', reach, ofPlace: true }) as const;
const toHost = { by: 'anyone', to: 'host', reach: 'room', ofPlace: true } as const;
const byHost = { by: 'host', to: 'one', reach: 'room', ofPlace: true } as const;
const inParty = { by: 'mate', to: 'all', reach: 'room', ofPlace: false } as const;

export const MESSAGES = {
  // --- Foes, boats, doors and gates
  /** Foes of a dungeon, from its host. `whole`: there are no others. */
  world: {
    ...byHost,
    to: 'all',
    rate: [16, 7],
    repeats: true,
    length: MAX_LENGTH,
    body: v.object({ foes: rows, moved: list(moved, 1000), whole: flag() }),
  },
  /** Foes in the open that the sender's game moves. */
  foes: {
    ...toAll(IN_SIGHT),
    rate: [14, 10],
    repeats: true,
    length: 65_536,
    /** `gone`: foes that have left without dying. */
    body: v.object({ foes: rows, gone: v.exactOptional(list(key, MAX_GONE)) }),
  },
  /** The sender's boats, the ships around them, and the seat that the sender has in any boat. */
  boats: {
    ...toAll(IN_SIGHT),
    onTheMove: true,
    rate: [14, 7],
    repeats: true,
    length: 6000,
    body: v.object({
      boats: list(boat, MAX_BOATS),
      ships: list(v.object({ ...boat.entries, name: text(60) }), MAX_SHIPS),
      rider: v.nullable(rider),
    }),
  },
  /** A ship that the sender's game has sailed was sunk or taken. `won`: by the sender or a friend. */
  shipLost: {
    ...toAll(IN_SIGHT),
    onTheMove: true,
    rate: [8, 1],
    body: v.object({ uid: count(Number.MAX_SAFE_INTEGER), sunk: v.boolean(), won: v.boolean() }),
  },
  /** Where the sender's horse and wagon wait. */
  team: {
    ...toAll(IN_SIGHT),
    rate: [6, 1],
    repeats: true,
    body: v.object({ horse: parked, wagon: parked }),
  },
  /** A boat or ship of the sender's game fires all guns of a side. */
  broadside: {
    ...toAll(IN_SIGHT),
    rate: [10, 3],
    body: v.object({
      uid: count(Number.MAX_SAFE_INTEGER),
      side: v.picklist([1, -1]),
      yaw: figure,
      range: within(0, 1000),
      shot: v.picklist(['round', 'chain']),
    }),
  },
  /** What the sender has done to a foe of the receiver: a blow, or a spell. */
  foeHurt: { ...toOne(IN_SIGHT), ofPlace: true, rate: [30, 12], body: foeHurt },
  /** Attacks of the sender's foes, as they begin. Each game calculates what they do to its own player. */
  foeActs: { ...toAll(IN_SIGHT), rate: [30, 15], length: 10_000, body: list(foeAct, MAX_FOE_ACTS) },
  doorsMoved: { ...toAll('room'), rate: [20, 5], length: 20_000, body: list(moved, 1000) },
  gateOpened: { ...toAll(AROUND), rate: [6, 1], body: key },
  /** The lord of this breach is dead. */
  breachClosed: { ...toAll(IN_TOWN), rate: [4, 0.2], body: key },
  /** How many foes the sender has beaten in a raid, and real milliseconds since it began. */
  raidCount: {
    ...toAll(IN_TOWN),
    rate: [8, 2],
    body: v.object({
      key: v.pipe(text(20), v.regex(/^\d{1,9}\.\d{1,7}$/)),
      n: whole(0, 999),
      age: whole(-1, 7_200_000),
    }),
  },

  // --- Contents of chests; the host has the true ones
  chestOpened: { ...toHost, rate: [8, 2], length: MAX_LENGTH, body: v.object({ key, terms, items }) },
  /** Reply to `chestOpened`. Null if the host knows nothing of it: then the offered items count. */
  chestHolds: {
    ...byHost,
    rate: [20, 5],
    length: MAX_LENGTH,
    body: v.object({ key, items: v.nullable(items) }),
  },
  chestBusy: { ...byHost, rate: [20, 5], body: v.object({ key, by: id }) },
  /**
   * What the sender has taken out and put in, until the host settles it. `before`: the contents without that, for a host
   * who does not know them.
   */
  chestChanged: {
    ...toHost,
    rate: [20, 5],
    length: MAX_LENGTH,
    body: v.object({ key, terms, claims: operations, puts: operations, before: items }),
  },
  /**
   * Reply to `chestChanged`, with the new contents. All players get it: the next host must neither repeat a change nor
   * miss it.
   */
  chestSettled: {
    ...byHost,
    to: 'all',
    rate: [30, 10],
    length: MAX_LENGTH,
    body: v.object({
      key,
      terms,
      ids: list(text(100), 200),
      refused: list(text(100), 200),
      items: v.nullable(items),
    }),
  },
  chestClosed: { ...toHost, rate: [10, 3], body: v.object({ key, terms }) },
  chestLeft: {
    ...byHost,
    to: 'all',
    reach: AROUND,
    rate: [20, 5],
    length: MAX_LENGTH,
    body: v.object({ key, terms, items }),
  },
  chestsEmptied: { ...byHost, to: 'all', rate: [20, 5], length: 20_000, body: list(key, MAX_EMPTIED) },

  // --- Between two players
  /**
   * The sender helps the fallen receiver up. The receiver's game checks the distance: the relay would drop it in the
   * first moments after a journey.
   */
  helpsUp: { ...toOne('room'), rate: [6, 1], body: nothing },
  spell: { ...toOne(CASTS), rate: [10, 4], body: readBy(readKindSpell) },
  spot: { ...toAll(AROUND), ofPlace: false, rate: [6, 1], body: spot },
  profileAsked: { ...toOne(MEETS), rate: [8, 1], body: nothing },
  profile: {
    ...toOne(MEETS),
    rate: [8, 1],
    length: 8000,
    body: v.object({ gender, worn: list(readBy(validateItemLook), 27) }),
  },
  tradeAsked: { ...toOne(TRADES), rate: [8, 1], body: v.object({ trade: id }) },
  tradeAnswered: {
    ...toOne(TRADES),
    rate: [8, 1],
    body: v.object({ trade: id, answer: v.picklist(['accept', 'refuse', 'busy']) }),
  },
  tradeStep: {
    ...toOne(TRADES),
    rate: [15, 3],
    length: 40_000,
    body: v.object({
      trade: id,
      /** Number of this step, and of the last one that the sender has got. */
      no: round,
      taken: round,
      /** Null if the sender only confirms. */
      step: v.nullable(
        v.variant('k', [
          v.object({ k: v.literal('goods'), goods: readBy(readGoods), round }),
          /** Rounds of both sides' goods that the sender agrees to. */
          v.object({ k: v.literal('confirm'), mine: round, yours: round }),
          v.object({ k: v.literal('cancel'), why: brief(40) }),
        ]),
      ),
    }),
  },

  // --- Fights between players
  duelAsked: {
    ...toOne(FIGHTS),
    rate: [6, 1],
    length: 4000,
    /** `gear`: the winner may claim a piece of the loser's gear. */
    body: v.object({ sheet, sand: v.boolean(), gear: v.boolean() }),
  },
  duelAccepted: { ...toOne(FIGHTS), rate: [6, 1], length: 4000, body: sheet },
  /** `lost` by the sender. */
  duelOver: { ...toOne(FIGHTS), rate: [6, 1], body: v.picklist(['declined', 'drawn', 'lost']) },
  duelHealth: { ...toOne(FIGHTS), rate: [10, 4], body: percent },
  duelBlow: { ...toOne(FIGHTS), rate: [20, 6], length: 4000, body: blow },
  /** In a battle of guilds. */
  battleBlow: { ...toOne(FIGHTS), rate: [20, 6], length: 8000, body: v.object({ blow, sheet }) },
  /** The sender has come to the arena's sand. */
  onSand: { ...toOne(FIGHTS), reach: 'room', rate: [6, 0.5], body: nothing },

  // --- In a party, wherever its members are
  mate: {
    ...inParty,
    rate: [6, 1.5],
    body: v.object({
      health: percent,
      /** Null beyond the edge of the map, where the sea goes on. */
      spot: v.nullable(spot),
      room: v.optional(text(60), ''),
      /** Empty in the wilds. */
      place: brief(60),
      inside: v.nullable(v.picklist(['dungeon', 'building'])),
    }),
  },
  mateSpot: { ...inParty, rate: [6, 1], body: spot },
  /** What the sender has found: a share of the gold for each of these members, and things that they keep. */
  spoils: {
    ...inParty,
    rate: [10, 2],
    body: v.object({ to: list(id, 8), gold: count(100_000), things: list(brief(60), 8) }),
  },
  /** The sender goes to sleep for this many hours. */
  mateSleeps: { ...inParty, rate: [4, 0.5], body: whole(1, 96) },
  /** People, places and state of a quest that the sender wants to do with others. The receiver validates them. */
  questShared: {
    ...inParty,
    rate: [4, 0.5],
    length: 65_536,
    body: v.object({ name: brief(80), setUp: row, news: row }),
  },
  questAnswered: {
    ...inParty,
    rate: [8, 1],
    body: v.object({ id: text(120), answer: v.picklist(['joins', 'declines', 'has', 'cannot']) }),
  },
  /** What has happened in a quest that the party does together. */
  questNews: { ...inParty, rate: [20, 4], length: 40_000, body: row },
  /** The leader suggests a journey to the members who are near. */
  journeyCalled: {
    ...inParty,
    rate: [4, 0.5],
    body: v.object({
      name: brief(60),
      pixel: v.object({ x: count(10_000), y: count(10_000) }),
      members: list(id, 8),
      /** The leader arrives by ship. */
      aboard: v.optional(v.boolean()),
    }),
  },
  /** Whether the sender comes along. */
  journeyAnswered: { ...inParty, rate: [4, 0.5], body: v.boolean() },
  /** True when the leader sets out, false if the journey is cancelled. */
  journeyBegins: { ...inParty, rate: [4, 0.5], body: v.boolean() },
} as const satisfies Readonly<Record<string, Message>>;

const channel = v.exactOptional(v.picklist(CHAT_CHANNELS));
/** Language or region of the speaker, for channels whose listeners have the same one. */
const speaker = { lang: v.exactOptional(text(12)), region: v.exactOptional(whole(0, MAX_REGION)) };
const table = v.pipe(
  text(60),
  v.check((name) => gameOfTable(name) !== null),
);
const look = readBy(readPeerLook);

/** What the relay handles itself. */
export const RELAY_REQUESTS = {
  /** The frame has `protocol` beside its kind, where a relay of any version finds it. */
  join: {
    body: v.object({
      token: text(200),
      character: id,
      room: v.custom<string>(isValidRoom),
      look: v.nullable(look),
      /** Looks in from across the border of a region, without being in the room. */
      halo: flag(),
      /**
       * When the connection was opened, by the sender's clock. After a network failure, a request from a previous
       * connection may still arrive. It must not end the newer session.
       */
      opened: v.exactOptional(count(Number.MAX_SAFE_INTEGER)),
      /** Number of this request; the welcome repeats it. */
      ask: v.exactOptional(count(Number.MAX_SAFE_INTEGER)),
    }),
    rate: [10, 0.4],
  },
  pose: { body: readBy(readPose), rate: [20, 12], length: 400, repeats: true },
  look: { body: look, rate: [5, 0.5] },
  /** The game still runs, although its player does not move. */
  beat: { body: nothing, rate: [8, 1.5], length: 200, repeats: true },
  /** State of a dungeon or a house, from its host: for players who come when no host is there. */
  keep: {
    body: v.object({ foes: v.exactOptional(rows), moved: list(moved, 1000), chests: rows }),
    ...{ rate: [6, 3], length: MAX_LENGTH, repeats: true },
  },
  chat: {
    body: v.object({
      text: v.pipe(
        v.string(),
        v.transform((value) => normalizeChatText(value)),
        v.minLength(1),
      ),
      ch: channel,
      me: flag(),
      ...speaker,
    }),
    rate: [5, 0.7],
  },
  roll: { body: v.object({ roll: ROLL, ch: channel, ...speaker }), rate: [4, 0.5] },
  channel: {
    body: v.object({ id: v.picklist(JOINED_CHANNELS), on: v.boolean() }),
    /** Games join each channel again in every room, so as often as `join` for each. */
    rate: [10 * JOINED_CHANNELS.length, 0.4 * JOINED_CHANNELS.length],
  },
  mute: {
    /** Without minutes, the mute ends. */
    body: v.object({ name: brief(60), minutes: v.nullable(whole(1, MAX_MUTE_MINUTES)) }),
    rate: [5, 0.4],
  },
  /** Starts a raid or a breach in this room. An empty kind ends it. */
  event: { body: v.object({ kind: text(20) }), rate: [5, 0.4] },
  /** The sender's renown has changed in the database. */
  renown: { body: nothing, rate: [5, 0.4] },
  table: {
    body: v.variant('op', [
      v.object({ op: v.picklist(['look', 'away', 'sit', 'unready', 'giveUp']), table }),
      v.object({
        op: v.literal('ready'),
        table,
        setup: list(text(40), 100),
        crown: v.exactOptional(count(100)),
        stake: v.exactOptional(text(60)),
      }),
      v.object({ op: v.literal('vouch'), table, order: text(60) }),
      /** Each game reads its own actions. */
      v.object({ op: v.literal('act'), table, action: v.custom<UnknownRecord>(isRecord) }),
    ]),
    rate: [15, 3],
  },
} as const satisfies Readonly<Record<string, Limits>>;

export type MessageKind = keyof typeof MESSAGES;
export type RelayRequest = keyof typeof RELAY_REQUESTS;
export type FrameKind = MessageKind | RelayRequest;

export const FRAMES = { ...MESSAGES, ...RELAY_REQUESTS };

export type Body<Kind extends FrameKind> = v.InferOutput<(typeof FRAMES)[Kind]['body']>;
/** The third argument of `send`: the receiver, if the message is for one player. */
export type Named<Kind extends MessageKind> = (typeof MESSAGES)[Kind]['to'] extends 'one' ? [to: string] : [];

export const isFrameKind = (kind: unknown): kind is FrameKind =>
  typeof kind === 'string' && Object.hasOwn(FRAMES, kind);
export const isMessageKind = (kind: unknown): kind is MessageKind =>
  typeof kind === 'string' && Object.hasOwn(MESSAGES, kind);

export const frameOf = (kind: FrameKind): Limits => FRAMES[kind];
export const messageOf = (kind: MessageKind): Message => MESSAGES[kind];
export const lengthOf = (kind: FrameKind): number => frameOf(kind).length ?? USUAL_LENGTH;

const rulesFor = (margin: number) =>
  Object.fromEntries(
    Object.entries(FRAMES).map(([kind, { rate }]) => [kind, bucketOf(rate[0] * margin, rate[1] * margin)]),
  ) as Readonly<Record<FrameKind, BucketRule>>;

export const GAME_SENDS = rulesFor(1);
/** More than the game sends, because all frames of a short interruption arrive at once. */
export const RELAY_TAKES = rulesFor(1.5);
