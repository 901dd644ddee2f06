/**
 * Rules of Nimbrel Hand: both sides lay cards face down at the holdings, then all are revealed one by one.
 * After shuffling nothing is random, so a copy of the game can be played ahead.
 */

import type { RandomSource } from '../../../core/random';
import { shuffled } from '../deck';
import { type Effect, HOLDINGS, type NimbrelCard, nimbrelCard } from './cardSet';

export type Side = 0 | 1;
const SIDES = [0, 1] as const;
const other = (side: Side): Side => (side === 0 ? 1 : 0);

/**
 * A card on the table. The id stays that of the card as it was laid, while formOf reads the form
 * first. Pieces are found by object identity in remove and endTurn, so a move passes on the same
 * object and never a copy.
 */
export interface Piece {
  readonly id: string;
  /** The card that it was turned into. */
  form: string | null;
  down: boolean;
  /** Permanent change of its power. */
  change: number;
}

export interface Holding {
  readonly id: string;
  readonly sides: readonly [Piece[], Piece[]];
}

interface Player {
  hand: string[];
  readonly deck: string[];
  magicka: number;
  /** Additional magicka in the next turn. */
  extra: number;
}

interface Laid {
  readonly side: Side;
  readonly at: number;
  readonly id: string;
  /** Its index in the hand, to which it returns if it is taken back. */
  readonly inHand: number;
  readonly paid: number;
  /** Null for a spell. */
  readonly piece: Piece | null;
}

export interface GameResult {
  readonly how: 'void' | 'left' | 'holdings' | 'power' | 'drawn';
  readonly winner: Side | null;
}

/**
 * Plain data without methods, so that the NPC strategy can copy it with structuredClone, which
 * keeps a laid piece and the piece at the holding one shared object.
 */
export interface NimbrelGame {
  readonly holdings: readonly Holding[];
  readonly players: readonly [Player, Player];
  turn: number;
  /** Cards of this turn that are not revealed yet. */
  laid: Laid[];
  /** The cards are being revealed. */
  revealing: boolean;
  result: GameResult | null;
}

export const TURNS = 6;
const ROOM = 4;
const AROUND = 4;
const FIRST_HAND = 4;
const MAX_HAND = 7;

/**
 * Uses the random source for the holdings first, then for each deck in turn, so another order
 * would deal other games from the same seed. The turn starts at 0 because beginTurn raises it to 1
 * and deals the fifth card.
 */
export function dealNimbrel(
  decks: readonly [readonly string[], readonly string[]],
  random: RandomSource,
): NimbrelGame {
  const player = (cards: readonly string[]): Player => {
    const deck = shuffled(cards, random);
    return { hand: deck.splice(0, FIRST_HAND), deck, magicka: 0, extra: 0 };
  };
  const game: NimbrelGame = {
    holdings: shuffled(HOLDINGS, random)
      .slice(0, AROUND)
      .map((id) => ({ id, sides: [[], []] })),
    players: [player(decks[0]), player(decks[1])],
    turn: 0,
    laid: [],
    revealing: false,
    result: null,
  };
  beginTurn(game);
  return game;
}

function beginTurn(game: NimbrelGame): void {
  game.turn += 1;
  game.revealing = false;
  for (const player of game.players) {
    // Overwrites what was left, so unspent magicka is lost. In turn 3 with 2 extra a player has 5,
    // and the extra is then cleared so that it counts once.
    player.magicka = game.turn + player.extra;
    player.extra = 0;
    draw(player, 1);
  }
}

/**
 * Stops at a full hand or an empty deck, and cards that are not drawn stay in the deck. With 6
 * cards in hand, drawing 2 adds only 1.
 */
function draw(player: Player, cards: number): void {
  player.hand.push(...player.deck.splice(0, Math.min(cards, MAX_HAND - player.hand.length)));
}

// --- Power and costs

export const formOf = ({ form, id }: Piece): NimbrelCard => nimbrelCard(form ?? id);

const ruleAt = ({ id }: Holding, does: Effect['does']): Effect | undefined =>
  nimbrelCard(id).does.find((effect) => effect.on === 'ongoing' && effect.does === does);

const roomOf = (holding: Holding): number => ruleAt(holding, 'room')?.n ?? ROOM;

/** The number of cards that each side may have at a holding. */
export const roomAt = ({ holdings }: NimbrelGame, at: number): number => roomOf(holdings[at]!);

const hasRoom = (holding: Holding, side: Side): boolean => holding.sides[side].length < roomOf(holding);

/** Cost of a card at a holding. The holding's rule and the side's revealed cards can make spells cheaper. */
export function handCardCost(
  { holdings }: Pick<NimbrelGame, 'holdings'>,
  { kind, cost }: Pick<NimbrelCard, 'kind' | 'cost'>,
  at: number,
  side: Side,
): number {
  if (kind !== 'spell') return cost;
  // Counts the side's pieces at all holdings, not just this one, and by their form, so a card
  // turned into a discount card helps too.
  const standing = holdings.flatMap(({ sides }) => sides[side].filter(({ down }) => !down).map(formOf));
  const discount = [nimbrelCard(holdings[at]!.id), ...standing]
    .flatMap(({ does }) => does)
    .reduce((sum, { on, does, n }) => sum + (on === 'ongoing' && does === 'discount' ? n : 0), 0);
  // Two cards and a hall with a discount of 1 each would bring a cost of 2 to -1, so it stops at
  // 0.
  return Math.max(0, cost - discount);
}

/**
 * Judges the piece by its current form. Cheap means a cost of 1 or 2 and dear means 4 or more, so
 * a cost of 3 is neither.
 */
function reaches(effect: Effect, piece: Piece): boolean {
  const { breed, cost } = formOf(piece);
  if (effect.breed && effect.breed !== breed) return false;
  if (effect.cost === 'cheap') return cost === 1 || cost === 2;
  return effect.cost !== 'dear' || cost >= 4;
}

/**
 * Works out the ongoing effects anew at each call, so nothing has to be undone when their source
 * leaves. A source can reach itself, and the sum may fall below 0.
 */
export function powerOf({ holdings }: NimbrelGame, at: number, side: Side, piece: Piece): number {
  let power = formOf(piece).power + piece.change;
  const add = (effect: Effect, from: number, whose: Side) => {
    if (effect.on !== 'ongoing' || effect.does !== 'power' || !reaches(effect, piece)) return;
    if ((effect.everywhere || from === at) && (effect.whose === 'enemy') === (whose !== side))
      power += effect.n;
  };
  // Passes the piece's own side as the owner, so the holding's rule works alike for both sides.
  for (const effect of nimbrelCard(holdings[at]!.id).does) add(effect, at, side);
  for (const [from, { sides }] of holdings.entries()) {
    for (const whose of SIDES) {
      for (const source of sides[whose]) {
        if (!source.down) for (const effect of formOf(source).does) add(effect, from, whose);
      }
    }
  }
  return power;
}

/** Total power of a side at a holding; `known` includes its face-down cards. */
export const strengthAt = (game: NimbrelGame, at: number, side: Side, known = false): number =>
  game.holdings[at]!.sides[side].reduce(
    (sum, piece) => sum + (piece.down && !known ? 0 : powerOf(game, at, side, piece)),
    0,
  );

// --- Laying cards

export function mayLay(game: NimbrelGame, side: Side, inHand: number, at: number): boolean {
  const id = game.players[side].hand[inHand];
  const holding = game.holdings[at];
  if (id === undefined || !holding || game.revealing || game.result) return false;
  const card = nimbrelCard(id);
  if (handCardCost(game, card, at, side) > game.players[side].magicka) return false;
  return card.kind === 'spell' ? !ruleAt(holding, 'bar') : hasRoom(holding, side);
}

export function lay(game: NimbrelGame, side: Side, inHand: number, at: number): void {
  if (!mayLay(game, side, inHand, at)) return;
  const player = game.players[side];
  const [id = ''] = player.hand.splice(inHand, 1);
  const card = nimbrelCard(id);
  const paid = handCardCost(game, card, at, side);
  player.magicka -= paid;
  const piece = card.kind === 'unit' ? { id, form: null, down: true, change: 0 } : null;
  if (piece) game.holdings[at]!.sides[side].push(piece);
  game.laid.push({ side, at, id, inHand, paid, piece });
}

/**
 * Takes back the cards laid in this turn, unless the reveal has begun. The hand is in the same order as before: games
 * between players name cards by their index.
 */
export function takeBack(game: NimbrelGame, side: Side): void {
  if (game.revealing) return;
  // The last card laid goes back first, because each index refers to the hand as it was at that
  // lay. With rat, orc, imp, archer, laying index 1 and then 0 takes orc and then rat; returning
  // rat to 0 and orc to 1 restores the order.
  for (const { id, inHand, paid, piece, at } of game.laid.filter((laid) => laid.side === side).reverse()) {
    if (piece) remove(game.holdings[at]!.sides[side], piece);
    game.players[side].hand.splice(inHand, 0, id);
    game.players[side].magicka += paid;
  }
  game.laid = game.laid.filter((laid) => laid.side !== side);
}

// --- Revealing cards

/** The side that is ahead reveals first. */
export function beginReveal(game: NimbrelGame): void {
  if (game.revealing || game.result) return;
  // Counts only face-up cards, so the cards just laid do not affect who goes first.
  const [a, b] = SIDES.map((side) =>
    game.holdings.reduce((sum, _, at) => sum + strengthAt(game, at, side), 0),
  );
  // On equal power side 0 goes first in even turns and side 1 in odd ones.
  const first: Side = a === b ? (game.turn % 2 === 0 ? 0 : 1) : a! > b! ? 0 : 1;
  // The sort is stable, so each side's cards keep the order in which they were laid.
  game.laid.sort((x, y) => Number(x.side !== first) - Number(y.side !== first));
  game.revealing = true;
}

/** Reveals the next card. After the last one the turn ends. */
export function revealNext(game: NimbrelGame): void {
  if (!game.revealing || game.result) return;
  const laid = game.laid.shift();
  // Ending the turn takes a call of its own: after 3 laid cards the fourth call ends it, and with
  // none laid the first.
  if (!laid) {
    endTurn(game);
    return;
  }
  const { side, at, id, piece } = laid;
  const holding = game.holdings[at]!;
  // The piece stays face down until endGame, and neither its own reveal effects nor the holding's
  // run now. Spells are not held back.
  if (piece && ruleAt(holding, 'hide')) return;
  if (piece) piece.down = false;
  for (const effect of nimbrelCard(id).does) if (effect.on === 'reveal') act(game, effect, side, at, piece);
  for (const effect of nimbrelCard(holding.id).does)
    if (effect.on === 'after') act(game, effect, side, at, null);
}

function endTurn(game: NimbrelGame): void {
  // Listed before any effect runs, so a piece that is summoned by one of them does not act in the
  // same turn.
  const standing = game.holdings.flatMap(({ sides }) =>
    SIDES.flatMap((side) => sides[side].filter(({ down }) => !down).map((piece) => ({ side, piece }))),
  );
  for (const [at, { id }] of game.holdings.entries()) {
    for (const effect of nimbrelCard(id).does)
      if (effect.on === 'end') for (const side of SIDES) act(game, effect, side, at, null);
  }
  for (const { side, piece } of standing) {
    for (const effect of formOf(piece).does) {
      // Looked up again for each effect, as an earlier one may have moved the piece. A destroyed
      // piece gives -1 and no longer acts.
      const at = game.holdings.findIndex(({ sides }) => sides[side].includes(piece));
      if (effect.on === 'end' && at >= 0) act(game, effect, side, at, piece);
    }
  }
  if (game.turn < TURNS) beginTurn(game);
  else endGame(game);
}

function endGame(game: NimbrelGame): void {
  const hidden = game.holdings.flatMap(({ sides }, at) =>
    SIDES.flatMap((side) => sides[side].filter(({ down }) => down).map((piece) => ({ side, at, piece }))),
  );
  // All of them first: an effect does not reach face-down cards, so the first side's effects would miss.
  for (const { piece } of hidden) piece.down = false;
  // Uses the list made above, so a piece still acts when an earlier one has destroyed it.
  for (const { side, at, piece } of hidden)
    for (const effect of nimbrelCard(piece.id).does)
      if (effect.on === 'reveal') act(game, effect, side, at, piece);
  const leads = game.holdings.map((_, at) => strengthAt(game, at, 0) - strengthAt(game, at, 1));
  const holdings = leads.reduce((sum, lead) => sum + Math.sign(lead), 0);
  const power = leads.reduce((sum, lead) => sum + lead, 0);
  // Holdings led decide first, and total power only when they are equal. Leads of 5, -1, -2 and 0
  // give -1 holdings, so side 1 wins although side 0 has 2 more power.
  const lead = holdings || power;
  game.revealing = false;
  game.result =
    lead === 0
      ? { how: 'drawn', winner: null }
      : { how: holdings === 0 ? 'power' : 'holdings', winner: lead > 0 ? 0 : 1 };
}

/** Ends the game: the side that gives up loses. */
export function concede(game: NimbrelGame, side: Side): void {
  game.result ??= { how: 'left', winner: other(side) };
}

/** Ends the game without a result. */
export function endWithoutResult(game: NimbrelGame): void {
  game.result ??= { how: 'void', winner: null };
}

// --- Effects of cards

function remove(pieces: Piece[], piece: Piece): void {
  const at = pieces.indexOf(piece);
  if (at >= 0) pieces.splice(at, 1);
}

interface Found {
  readonly side: Side;
  readonly piece: Piece;
}

/**
 * An effect on the card itself skips the checks and reaches nothing without a source, as with a
 * spell or a holding. Otherwise only face-up pieces at this one holding are found.
 */
function reachedBy(game: NimbrelGame, effect: Effect, own: Side, at: number, source: Piece | null): Found[] {
  if (effect.whose === 'this') return source ? [{ side: own, piece: source }] : [];
  const sides = effect.whose === 'both' ? SIDES : [effect.whose === 'enemy' ? other(own) : own];
  const found = sides.flatMap((side) =>
    game.holdings[at]!.sides[side].filter((piece) => !piece.down && reaches(effect, piece)).map((piece) => ({
      side,
      piece,
      power: powerOf(game, at, side, piece),
    })),
  );
  if (!effect.pick) return found;
  const way = effect.pick === 'weakest' ? 1 : -1;
  return found.sort((a, b) => way * (a.power - b.power)).slice(0, 1);
}

function act(game: NimbrelGame, effect: Effect, own: Side, at: number, source: Piece | null): void {
  const holding = game.holdings[at]!;
  const player = game.players[own];
  switch (effect.does) {
    case 'draw':
      draw(player, effect.n);
      return;
    case 'magicka':
      player.extra += effect.n;
      return;
    case 'summon':
      // The new piece arrives face up without passing through revealNext, so its reveal effects do
      // not run.
      if (hasRoom(holding, own))
        holding.sides[own].push({ id: effect.card, form: null, down: false, change: 0 });
      return;
  }
  // The found list is a separate array, so removing pieces from the holding in this loop skips
  // none.
  for (const { side, piece } of reachedBy(game, effect, own, at, source)) {
    if (effect.does === 'power') piece.change += effect.n;
    else if (effect.does === 'destroy') remove(holding.sides[side], piece);
    else if (effect.does === 'become') {
      piece.form = effect.card;
      piece.change = 0;
    } else if (effect.does === 'move') move(game, side, at, piece);
  }
}

/**
 * Tries the following holdings in a circle: from index 3 of 4 it tries 0, 1 and 2. If all are
 * full, the piece stays where it is.
 */
function move({ holdings }: NimbrelGame, side: Side, from: number, piece: Piece): void {
  for (let step = 1; step < holdings.length; step++) {
    const next = holdings[(from + step) % holdings.length]!;
    if (!hasRoom(next, side)) continue;
    remove(holdings[from]!.sides[side], piece);
    next.sides[side].push(piece);
    return;
  }
}
