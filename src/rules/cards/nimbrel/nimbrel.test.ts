/*
 * Tests Nimbrel Hand on several levels: the player's collection, single effects and costs on small
 * tables, whole games that NPCs play to the end, and the contents of decks and texts. The small
 * tables skip dealNimbrel, so a test controls the hand, the pieces and the holding; played then
 * lays one card and reveals it. Random choices come from seeded sources or fixed person numbers,
 * so each run plays the same games, and a change in the order of random draws can change the
 * longer tests.
 */
import { expect, test } from 'vitest';
import { seededRandom } from '../../../core/random';
import { t } from '../../../text/textManager';
import { cardPlayerOf } from '../regulars';
import { DECKS, nimbrelCard, PLAYABLE } from './cardSet';
import { CardCollection, chooseLostCard, copiesIn, DECK_SIZE, isDeck } from './collection';
import {
  beginReveal,
  dealNimbrel,
  handCardCost,
  lay,
  type NimbrelGame,
  type Piece,
  powerOf,
  revealNext,
  TURNS,
  takeBack,
} from './game';
import { deckOfPerson, layNpcCards } from './regular';
import { cardGameResultText } from './resultText';

test('cards are won and lost one at a time, and a player with too few still has a deck', () => {
  const random = seededRandom(3);
  const own = new CardCollection();
  const won = chooseLostCard(DECKS[1]!.cards, own.cards, random);
  own.add(won);
  expect(own.cards).toHaveLength(DECK_SIZE + 1);
  const [first = ''] = own.deck;
  own.put(first, 0);
  // Asks for more than is allowed: put caps the 9 at the copies owned and at MAX_COPIES.
  own.put(won, 9);
  expect(copiesIn(own.deck, won)).toBe(copiesIn(own.cards, won));
  // The collection has 15 cards at first, so 40 losses run past it and remove must keep adding
  // cheap cards. With an empty list for the winner, any card of the deck may be chosen.
  for (let lost = 0; lost < 40; lost++) {
    const card = chooseLostCard(own.deck, [], random);
    own.remove(card);
    expect(
      copiesIn(
        DECKS.flatMap(({ cards }) => cards),
        card,
      ),
    ).toBeGreaterThan(0);
    expect(isDeck(own.deck), `after ${lost + 1}`).toBe(true);
  }
  const house = DECKS[0]!.cards;
  const thrice = new CardCollection();
  // Three copies of the first card, of which a deck has room for two.
  thrice.load({ cards: [...house, house[0]!, house[0]!] });
  // Of 16 cards 14 remain, but the third copy cannot be used, so only 13 fit and remove has to add
  // a cheap one.
  for (const card of house.slice(-2)) thrice.remove(card);
  expect(isDeck(thrice.deck)).toBe(true);
  const kept = new CardCollection();
  kept.load({ cards: [...own.cards], deck: [...own.deck] });
  // Sorted, because load sets the cards through put, which moves all copies of a card to the end.
  expect([kept.cards, [...kept.deck].sort()]).toEqual([own.cards, [...own.deck].sort()]);
  // Only one orc is owned and no lich, so the deck is cut down to what is there.
  kept.load({ cards: ['orc'], deck: ['orc', 'orc', 'lich'] });
  expect([kept.cards, kept.deck]).toEqual([['orc'], ['orc']]);
});

const piece = (id: string, more: Partial<Piece> = {}): Piece => ({
  id,
  form: null,
  down: false,
  change: 0,
  ...more,
});

/** A table of plain holdings, with these cards in the player's hand. */
function table(hand: string[], own: Piece[], theirs: Piece[], holding = 'wayrest'): NimbrelGame {
  return {
    holdings: [
      { id: holding, sides: [own, theirs] },
      { id: 'wayrest', sides: [[], []] },
    ],
    players: [
      { hand, deck: ['orc', 'orc', 'orc'], magicka: 9, extra: 0 },
      { hand: [], deck: [], magicka: 0, extra: 0 },
    ],
    turn: 1,
    laid: [],
    revealing: false,
    result: null,
  };
}

/**
 * Reveals once and not a second time, since a further call would end the turn and start the next.
 */
function played(game: NimbrelGame): NimbrelGame {
  lay(game, 0, 0, 0);
  beginReveal(game);
  revealNext(game);
  return game;
}

// Each row starts from a cost of 2, so 1 means one discount and 0 means two or more. The first row
// shows that units get none.
test.each([
  ['a unit', 'unit', 'magesGuildHall', [], 2],
  ['a spell', 'spell', 'wayrest', [], 2],
  ['a spell at its own hall', 'spell', 'magesGuildHall', [], 1],
  ['a spell with a discount card elsewhere', 'spell', 'magesGuildHall', [piece('clavicusVile')], 0],
  ['at a cost of at least 0', 'spell', 'magesGuildHall', [piece('clavicusVile'), piece('clavicusVile')], 0],
  ['with a card that is face down', 'spell', 'wayrest', [piece('clavicusVile', { down: true })], 2],
  [
    'with a card that was turned into another',
    'spell',
    'wayrest',
    [piece('rat', { form: 'clavicusVile' })],
    1,
  ],
] as const)('what a card costs: %s', (_, kind, holding, own, cost) =>
  expect(handCardCost(table([], [...own], [], holding), { kind, cost: 2 }, 0, 0)).toBe(cost),
);

// Lists what is left on the other side, by form before id. After wabbajack the giant therefore
// reads as rat 1, and after mehrunesRazor it is missing.
test.each([
  ['fireball', [], ['giant', 'rat'], ['giant 6', 'rat 1']],
  ['mehrunesRazor', [], ['giant', 'rat'], ['rat 1']],
  ['wabbajack', [], ['giant', 'zombie'], ['rat 1', 'zombie 5']],
  ['turnUndead', [], ['rat', 'zombie', 'lich'], ['rat 1', 'lich 7']],
  ['wraith', [], ['giant', 'rat'], ['giant 8', 'rat 0']],
  ['spider', [], ['giant', 'rat'], ['giant 9', 'rat 0']],
] as const)('%s does to others what it says', (card, own, theirs, left) => {
  const game = played(
    table(
      [card],
      own.map((id) => piece(id)),
      theirs.map((id) => piece(id)),
    ),
  );
  const pieces = game.holdings[0]!.sides[1];
  expect(pieces.map((one) => `${one.form ?? one.id} ${powerOf(game, 0, 1, one)}`)).toEqual(left);
});

test('cards revealed at the end of the game affect the hidden cards of both sides', () => {
  const hidden = () => ['darkBrotherhoodAssassin', 'rat'].map((id) => piece(id, { down: true }));
  const game = table([], hidden(), hidden(), 'privateersHold');
  // With no cards laid, the first revealNext ends the turn, and in the last turn that turns up the
  // hidden cards and ends the game.
  game.turn = TURNS;
  beginReveal(game);
  revealNext(game);
  const left = game.holdings[0]!.sides.map((pieces) => pieces.map(({ id }) => id));
  expect(left[0]).toEqual(left[1]);
  expect(game.result?.how).toBe('drawn');
});

test('cards that are taken back return to their places in the hand and are refunded, unless they were revealed', () => {
  const game = table(['rat', 'orc', 'imp', 'archer'], [], []);
  lay(game, 0, 1, 0);
  lay(game, 0, 0, 0);
  // The hand is now imp, archer, so index 1 is the archer: each lay shifts the indexes for the
  // next.
  lay(game, 0, 1, 1);
  expect(game.players[0]).toMatchObject({ hand: ['imp'], magicka: 5 });
  takeBack(game, 0);
  expect(game.players[0]).toMatchObject({ hand: ['rat', 'orc', 'imp', 'archer'], magicka: 9 });
  played(game);
  // The reveal has begun, so this changes nothing: the rat stays laid and its cost of 1 stays
  // paid.
  takeBack(game, 0);
  expect(game.players[0]).toMatchObject({ hand: ['orc', 'imp', 'archer'], magicka: 8 });
});

test('NPCs can play every deck against every other to the end, and each deck wins sometimes', () => {
  const wins = new Map<string, number>();
  for (const [seed, mine] of DECKS.entries()) {
    for (const theirs of DECKS) {
      const random = seededRandom(seed * 10 + 3);
      const game = dealNimbrel([mine.cards, theirs.cards], random);
      // The limit keeps a game that does not finish from hanging the test; the missing result then
      // fails it.
      for (let steps = 0; steps < 200 && !game.result; steps++) {
        if (!game.revealing) {
          for (const side of [0, 1] as const) layNpcCards(game, side, 0.1, random);
          beginReveal(game);
        } else revealNext(game);
      }
      expect(game.result).not.toBeNull();
      const winner = game.result?.winner === 0 ? mine.id : theirs.id;
      wins.set(winner, (wins.get(winner) ?? 0) + 1);
    }
  }
  expect([...wins.keys()].sort()).toEqual(DECKS.map(({ id }) => id).sort());
});

test('every card is in the deck of some NPC, from whom it can be won', () => {
  const decks = Array.from({ length: 200 }, (_, person) => deckOfPerson(person));
  expect(decks.filter((deck) => !isDeck(deck))).toEqual([]);
  const cards = new Set(decks.flat());
  expect(PLAYABLE.filter(({ id }) => !cards.has(id))).toEqual([]);
});

test('grandmasters beat amateurs in most games, with the same decks', () => {
  const random = seededRandom(8);
  const people = Array.from({ length: 100 }, (_, person) => cardPlayerOf(person));
  const [master, amateur] = (['grandmaster', 'amateur'] as const).map(
    (tier) => people.find((player) => player.tier === tier)!,
  );
  let lead = 0;
  for (let round = 0; round < 40; round++) {
    const { cards } = DECKS[round % DECKS.length]!;
    const game = dealNimbrel([cards, cards], random);
    while (!game.result) {
      if (!game.revealing) {
        layNpcCards(game, 0, master!.slips, random);
        layNpcCards(game, 1, amateur!.slips, random);
        beginReveal(game);
      } else revealNext(game);
    }
    if (game.result.winner !== null) lead += game.result.winner === 0 ? 1 : -1;
  }
  // Without draws, 25 wins to 15 give a lead of just 10 and fail, while 26 to 14 give 12 and pass.
  expect(lead).toBeGreaterThan(10);
});

test('all decks are complete, and every card has a description', () => {
  for (const { id, cards } of DECKS) {
    expect([id, cards.length]).toEqual([id, 14]);
    for (const card of cards) {
      expect(nimbrelCard(card).kind).not.toBe('holding');
      // A text that contains part of its own key is taken as missing.
      expect(t(`cards.nimbrelSet.${card}.rules`)).not.toContain('nimbrelSet');
    }
  }
});

// The void row has a winner and still reads as no contest, and the power row without one reads as
// drawn. An unknown way of winning falls back to the general sentence and names.
test.each([
  [{ how: 'void', winner: 0, names: ['Ann', 'Bert'] }, 'No contest - the game was let go.'],
  [{ how: 'power' }, 'The game is drawn.'],
  [{ how: 'left', winner: 1, names: ['Ann', 'Bert'] }, 'Ann concedes - Bert wins.'],
  [{ how: 'holdings', winner: 0, names: ['Ann', 'Bert'] }, 'Ann beats Bert on the holdings.'],
  [{ how: 'otherwise', winner: 0 }, 'A player beats the other.'],
] as const)('%j reads "%s"', (result, line) => expect(cardGameResultText(result)).toBe(line));
