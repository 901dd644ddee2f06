/**
 * Requests to the service of the shared world, one row each. The game and the service read the same rows, so a request
 * that has no answer, or a field that nobody sends, does not compile.
 */

import * as v from 'valibot';
import { isRecord, recordOf } from '../../core/loose';
import { count, flag, line, list, readBy, text, whole } from '../../core/schema';
import { mapIdOf, WORLD_HEIGHT, WORLD_WIDTH } from '../../core/units';
import { TABLE_GAMES } from '../cards/online/game';
import { PROFESSION_IDS, QUALITIES } from '../crafts/professions';
import { readItemRecord } from '../items/readItem';
import { isPeerId } from './frames';
import { MAX_MERIT } from './guilds/chapters';
import { LOWEST_RANK } from './guilds/guild';
import { CURRENCIES, MARKET_VIEWS } from './market';
import type { Deed } from './renown';
import { readGoods } from './trade';
import { LARGEST_KEY } from './yards';

export type Right =
  | 'anyone'
  /** A signed-in account, guests included. */
  | 'account'
  /** A registered account. */
  | 'member'
  /** The account of the character. */
  | 'character'
  /** The device that plays the character now. Only this one can change what the character owns. */
  | 'player';

interface Terms {
  /** Names of the answer's fields. */
  readonly reply: readonly string[];
  /** Carried out once: a repeated request gets the stored answer. */
  readonly once?: true;
  /** The service checks what the character owns, so the game sends a save first. */
  readonly weighsGoods?: true;
  /**
   * Has a rate limit of its own for each address, against guessed passwords, mass registration, or invitations to
   * everybody in the world.
   */
  readonly limit?: 'guess' | 'newcomer' | 'invite';
  /** The body holds a save, which may have several megabytes. */
  readonly holdsSave?: true;
}
export type Row = Terms &
  (
    | { readonly by: 'anyone' | 'account' | 'member'; readonly body: v.GenericSchema }
    | {
        readonly by: 'character' | 'player';
        readonly body: v.GenericSchema<unknown, { readonly character: string } | { readonly id: string }>;
      }
  );

const id = v.custom<string>(isPeerId);
/** Optional: the body may give a name or a code instead. */
const idOrNone = v.optional(v.union([id, v.literal('')]), '');

const item = readBy(readItemRecord);
const goods = readBy(readGoods);

// Generous limits: the handler refuses what is too long or too much, with a text for the player.
const words = text(10_000);
const name = line(10_000);
const sum = count(Number.MAX_SAFE_INTEGER);

const currency = v.picklist(CURRENCIES);
/** Template of an item. */
const kind = whole(0, 100_000);
const region = line(40);
/** Map id of a place. */
const map = count(0xffffffff);
const seat = whole(0, mapIdOf({ x: WORLD_WIDTH - 1, y: WORLD_HEIGHT - 1 }));

const deed = v.optional(sum, 0);
const DEEDS = {
  felled: deed,
  duels: deed,
  duelsWon: deed,
  gates: deed,
  hours: deed,
  raids: deed,
  serpents: deed,
} satisfies Readonly<Record<Deed, typeof deed>>;

/** Games with a board for each season. */
const RATED = [...TABLE_GAMES, 'arena'] as const;
export type RatedGame = (typeof RATED)[number];

const save = v.pipe(
  v.custom<object>(isRecord),
  v.transform((raw: object) => recordOf(raw)),
);
const key = v.pipe(line(200), v.nonEmpty());
const level = v.optional(whole(1, 999), 1);

/** Requests about the character itself name it `id`, all others `character`. */
const itself = v.object({ id });
const own = <const E extends v.ObjectEntries>(entries: E) => v.object({ character: id, ...entries });
const ofListing = own({ listing: id });
const ofCommission = own({ commission: id });
const ofTrade = { trade: v.pipe(id, v.minLength(8)), with: id };

const TRADE = ['state', 'why'] as const;
const PARTY = ['party', 'invitations'] as const;
const GUILD = ['guild', 'invitations', 'guilds', 'renown'] as const;
const CHARTER = ['holder', 'battle', 'past', 'tourney'] as const;

export const REQUESTS = {
  // --- The account
  /** The texts that the player agrees to. */
  documents: { by: 'anyone', body: v.object({}), reply: ['terms', 'privacy', 'revision'] },
  guest: { by: 'anyone', body: v.object({}), once: true, limit: 'newcomer', reply: ['session'] },
  signIn: {
    by: 'anyone',
    body: v.object({ name, password: words }),
    once: true,
    limit: 'guess',
    reply: ['session'],
  },
  /** A new account, or a name for the guest who asks. */
  register: {
    by: 'anyone',
    body: v.object({
      name,
      password: words,
      terms: v.boolean(),
      privacy: v.boolean(),
      documents: text(200),
    }),
    once: true,
    limit: 'newcomer',
    reply: ['session', 'codes'],
  },
  recover: {
    by: 'anyone',
    body: v.object({ name, code: words, password: words }),
    once: true,
    limit: 'guess',
    reply: ['left'],
  },
  changePassword: {
    by: 'member',
    body: v.object({ old: words, password: words }),
    once: true,
    limit: 'guess',
    reply: [],
  },
  newCodes: {
    by: 'member',
    body: v.object({ password: words, code: words }),
    once: true,
    limit: 'guess',
    reply: ['codes'],
  },
  signOut: { by: 'account', body: v.object({ everywhere: flag() }), once: true, reply: [] },
  record: {
    by: 'account',
    body: v.object({}),
    reply: [
      'name',
      'guest',
      'characters',
      'registeredAt',
      'minutesPlayed',
      'silver',
      'codesLeft',
      'deeds',
      'renown',
      'held',
    ],
  },
  lamp: { by: 'member', body: v.object({}), once: true, reply: ['isNew'] },
  /** Shows or hides an aura, a title or a glyph. */
  wear: {
    by: 'account',
    body: v.object({
      on: v.boolean(),
      glyph: v.optional(name),
      aura: v.optional(name),
      title: v.optional(name),
    }),
    once: true,
    reply: ['shown', 'aura', 'title'],
  },

  backups: { by: 'account', body: v.object({}), reply: ['backups'] },
  backup: { by: 'account', body: v.object({ key }), reply: ['save'] },
  backUp: { by: 'account', body: v.object({ key, save }), once: true, holdsSave: true, reply: ['at'] },
  deleteBackup: { by: 'account', body: v.object({ key }), once: true, reply: [] },

  // --- Characters
  characters: { by: 'account', body: v.object({}), reply: ['characters'] },
  create: {
    by: 'account',
    /** `attempt` stays the same when the player tries again: a character that was never played is replaced. */
    body: v.object({ name, level, attempt: v.exactOptional(id) }),
    once: true,
    reply: ['character'],
  },
  bring: {
    by: 'account',
    body: v.object({ name, level, save, origin: id }),
    once: true,
    holdsSave: true,
    reply: ['character'],
  },
  undoBring: { by: 'character', body: itself, once: true, reply: [] },
  delete: { by: 'character', body: itself, once: true, reply: [] },
  copy: { by: 'character', body: itself, reply: ['save'] },
  /** From now on only this device plays the character. */
  play: { by: 'character', body: itself, reply: ['character', 'seq', 'save', 'deals'] },
  save: {
    by: 'player',
    body: v.object({ id, seq: sum, save }),
    once: true,
    holdsSave: true,
    reply: ['seq'],
  },
  /** Deals since the character's last save, such as an item won in an auction. */
  deals: { by: 'player', body: itself, reply: ['deals'] },

  // --- Trade between characters
  askTrade: { by: 'player', body: own(ofTrade), reply: TRADE },
  commitTrade: {
    by: 'player',
    body: own({ ...ofTrade, gives: goods, gets: goods }),
    once: true,
    weighsGoods: true,
    reply: TRADE,
  },
  cancelTrade: { by: 'player', body: own(ofTrade), once: true, reply: TRADE },

  market: {
    by: 'character',
    body: own({
      region,
      view: v.picklist(MARKET_VIEWS),
      family: v.optional(line(40), ''),
      /** Tier and kinds of materials. */
      tier: v.optional(v.nullable(whole(0, 20)), null),
      materials: v.optional(list(kind, 100), []),
      currency: v.optional(currency, 'silver'),
      /** Each must be in the name, the seller's name, or among these kinds or places. */
      search: v.optional(
        list(v.object({ text: line(60), kinds: list(kind, 1000), maps: list(map, 1000) }), 8),
        [],
      ),
      page: v.optional(whole(0, 1000), 0),
    }),
    reply: ['rows', 'more', 'counts', 'goldHeld', 'goldElsewhere'],
  },
  sell: {
    by: 'player',
    body: own({ item, price: sum, currency, region, map }),
    once: true,
    weighsGoods: true,
    reply: ['deal'],
  },
  buy: {
    by: 'player',
    body: own({ listing: id, price: sum }),
    once: true,
    weighsGoods: true,
    reply: ['deal'],
  },
  withdraw: { by: 'player', body: ofListing, once: true, reply: ['deal'] },
  reportListing: { by: 'player', body: ofListing, once: true, reply: [] },
  collectGold: { by: 'player', body: own({ region }), once: true, reply: ['deal', 'gold'] },

  order: {
    by: 'player',
    body: own({
      item,
      quality: whole(0, QUALITIES.length - 1),
      condition: whole(0, 100),
      price: sum,
      currency,
      count: sum,
      region,
      map,
    }),
    once: true,
    weighsGoods: true,
    reply: ['deal'],
  },
  deliver: {
    by: 'player',
    body: own({ listing: id, item }),
    once: true,
    weighsGoods: true,
    reply: ['deal'],
  },
  withdrawOrder: { by: 'player', body: ofListing, once: true, reply: ['deal'] },
  auction: {
    by: 'player',
    body: own({ item, price: sum, currency, region, map }),
    once: true,
    weighsGoods: true,
    reply: ['deal'],
  },
  bid: {
    by: 'player',
    body: own({ listing: id, price: sum }),
    once: true,
    weighsGoods: true,
    reply: ['deal'],
  },
  withdrawAuction: { by: 'player', body: ofListing, once: true, reply: ['deal'] },

  // --- Duels for a piece of gear
  /** The player has lost one to `to`. */
  fall: { by: 'player', body: own({ to: id }), once: true, weighsGoods: true, reply: [] },
  spoils: { by: 'character', body: own({ from: id }), reply: ['items'] },
  claimPiece: { by: 'player', body: own({ from: id, item }), once: true, reply: ['minutes'] },
  collectPiece: { by: 'player', body: own({ item: v.exactOptional(item) }), once: true, reply: ['deal'] },

  commissions: { by: 'character', body: own({ region }), reply: ['rows'] },
  commission: {
    by: 'player',
    body: own({ region, recipe: name, quality: sum, pay: sum, currency, crafter: v.optional(name, '') }),
    once: true,
    weighsGoods: true,
    reply: ['deal'],
  },
  fillCommission: {
    by: 'player',
    body: own({ commission: id, region, item }),
    once: true,
    weighsGoods: true,
    reply: ['deal'],
  },
  declineCommission: { by: 'player', body: ofCommission, once: true, reply: [] },
  withdrawCommission: { by: 'player', body: ofCommission, once: true, reply: ['deal'] },

  // --- Card tables and boards
  board: { by: 'character', body: own({ game: v.picklist(RATED) }), reply: ['data'] },
  /** Approves a deck for a ranked game. The service knows the player's cards from the last save. */
  vouch: {
    by: 'player',
    body: own({ deck: list(text(60), 200) }),
    once: true,
    weighsGoods: true,
    reply: ['order'],
  },
  /** With a deck, the loser also pays one of its cards. */
  stake: {
    by: 'player',
    body: own({ gold: sum, deck: v.exactOptional(list(text(60), 200)), place: v.optional(line(200), '') }),
    once: true,
    weighsGoods: true,
    reply: ['deal', 'stake'],
  },
  cashOut: { by: 'player', body: own({}), once: true, reply: ['deal', 'gold', 'waiting'] },

  // --- Renown
  arenaHall: { by: 'character', body: own({}), reply: ['hall'] },
  boutLost: {
    by: 'player',
    body: own({ to: id, seat: v.optional(seat) }),
    once: true,
    reply: ['kept'],
  },
  deeds: { by: 'player', body: own(DEEDS), once: true, reply: ['xp', 'level', 'capped', 'auras'] },
  stars: { by: 'character', body: own({}), reply: ['stars', 'renown'] },
  lightStar: { by: 'player', body: own({ star: text(60) }), once: true, reply: ['stars'] },
  putOutStars: { by: 'player', body: own({}), once: true, reply: ['stars'] },

  // --- Other players
  party: { by: 'character', body: own({}), reply: PARTY },
  partyFound: { by: 'player', body: own({}), once: true, reply: PARTY },
  /** By id for a player nearby, else by name. */
  partyInvite: {
    by: 'player',
    body: own({ to: idOrNone, name: v.optional(name, '') }),
    once: true,
    limit: 'invite',
    reply: [...PARTY, 'name'],
  },
  /** By an invitation, or by a code that the player has typed. */
  partyJoin: {
    by: 'player',
    body: own({ party: idOrNone, code: v.optional(name, '') }),
    once: true,
    reply: PARTY,
  },
  partyLeave: { by: 'player', body: own({ who: id }), once: true, reply: PARTY },
  partyLead: { by: 'player', body: own({ who: id }), once: true, reply: PARTY },

  letters: { by: 'character', body: own({}), reply: ['letters', 'reported'] },
  sendLetter: { by: 'player', body: own({ to: name, subject: name, body: words }), once: true, reply: [] },
  openLetter: { by: 'player', body: own({ letter: id }), once: true, reply: [] },
  burnLetter: { by: 'player', body: own({ letter: id }), once: true, reply: [] },
  report: { by: 'player', body: own({ who: id, body: words }), once: true, reply: [] },

  /** Only for moderators, as is the next one. */
  reports: { by: 'account', body: v.object({}), reply: ['reports'] },
  /** Removes all reports about one player. */
  settleReports: { by: 'account', body: v.object({ who: id }), once: true, reply: [] },

  /** Ground that is proven for precious ore, null if all is; and how often the account has gathered today. */
  ground: { by: 'account', body: v.object({}), reply: ['proven', 'today'] },
  harvest: {
    by: 'player',
    body: own({ ground: seat, profession: v.picklist(PROFESSION_IDS), great: v.boolean() }),
    once: true,
    reply: ['today'],
  },

  yards: { by: 'account', body: v.object({ town: whole(0, LARGEST_KEY) }), reply: ['yards'] },

  // --- Guilds of players
  guild: { by: 'character', body: own({}), reply: GUILD },
  foundGuild: {
    by: 'player',
    body: own({ name, tag: name, arms: v.unknown() }),
    once: true,
    reply: GUILD,
  },
  askGuild: { by: 'player', body: own({ guild: id }), once: true, reply: GUILD },
  inviteToGuild: {
    by: 'player',
    body: own({ to: idOrNone, name: v.optional(name, '') }),
    once: true,
    limit: 'invite',
    reply: GUILD,
  },
  joinGuild: { by: 'player', body: own({ guild: id }), once: true, reply: GUILD },
  refuseMember: { by: 'player', body: own({ who: id }), once: true, reply: GUILD },
  leaveGuild: { by: 'player', body: own({}), once: true, reply: GUILD },
  sendFromGuild: { by: 'player', body: own({ who: id }), once: true, reply: GUILD },
  setRank: {
    by: 'player',
    body: own({ who: id, rank: whole(0, LOWEST_RANK) }),
    once: true,
    reply: GUILD,
  },
  setGuildWords: { by: 'player', body: own({ words: name }), once: true, reply: GUILD },
  setGrants: { by: 'player', body: own({ grants: list(sum, 20) }), once: true, reply: GUILD },
  renameGuild: { by: 'player', body: own({ name }), once: true, reply: GUILD },
  setArms: { by: 'player', body: own({ arms: v.unknown() }), once: true, reply: GUILD },

  payGuild: {
    by: 'player',
    body: own({ gold: sum }),
    once: true,
    weighsGoods: true,
    reply: [...GUILD, 'deal'],
  },
  drawGold: { by: 'player', body: own({ gold: sum }), once: true, reply: [...GUILD, 'deal'] },
  giveGuild: {
    by: 'player',
    body: own({ item }),
    once: true,
    weighsGoods: true,
    reply: [...GUILD, 'deal'],
  },
  takePiece: { by: 'player', body: own({ piece: id }), once: true, reply: [...GUILD, 'deal'] },
  takeStores: {
    by: 'player',
    body: own({ material: whole(0, 65_535), count: sum }),
    once: true,
    reply: [...GUILD, 'deal'],
  },

  charter: { by: 'character', body: own({ seat }), reply: CHARTER },
  takeCharter: { by: 'player', body: own({ seat }), once: true, reply: CHARTER },
  giveUpCharter: { by: 'player', body: own({ seat }), once: true, reply: CHARTER },
  callBattle: { by: 'player', body: own({ seat, town: name }), once: true, reply: CHARTER },
  ownBattle: { by: 'character', body: own({}), reply: ['battle', 'town'] },
  joinBattle: { by: 'player', body: own({ battle: id }), once: true, reply: ['battle'] },
  fellInBattle: { by: 'player', body: own({ battle: id, by: idOrNone }), once: true, reply: ['battle'] },

  /** With the classic guilds that the character belongs to: chairs are for members of some days. */
  chairs: {
    by: 'player',
    body: own({ memberOf: v.optional(list(name, 40)) }),
    once: true,
    reply: ['chairs'],
  },
  merit: {
    by: 'player',
    body: own({
      guilds: list(v.object({ guild: name, merit: count(MAX_MERIT), high: v.boolean() }), 40),
    }),
    once: true,
    reply: [],
  },
} as const satisfies Readonly<Record<string, Row>>;

type Rows = typeof REQUESTS;
export type RequestName = keyof Rows;
export const rowOf = (request: RequestName): Row => REQUESTS[request];
export const isRequest = (asked: string): asked is RequestName => Object.hasOwn(REQUESTS, asked);
export type RightTo<N extends RequestName> = Rows[N]['by'];
/** The body as the game sends it. */
export type Sent<N extends RequestName> = v.InferInput<Rows[N]['body']>;
/** The body as the service reads it. */
export type Body<N extends RequestName> = v.InferOutput<Rows[N]['body']>;
export type ReplyField<N extends RequestName> = Rows[N]['reply'][number];
