/** The card table's window: the choice of game, stakes and opponents, then the table itself. */

import { useEffect, useState } from 'preact/hooks';
import type { Person } from '../../life/towns/resident';
import { type CardTable, YOU } from '../../rules/cards/cardTable';
import { COLS, ROWS } from '../../rules/cards/gambit/battle';
import type { CardCollection } from '../../rules/cards/nimbrel/collection';
import type { TableGame } from '../../rules/cards/online/game';
import { isActive } from '../../systems/settings/modSettings';
import { messageBox } from '../notify';
import { Button } from '../parts/button';
import { ActionRow, Section } from '../parts/rows';
import { Window } from '../parts/window';
import { showWindow } from '../parts/windowStack';
import { t } from '../words';
import { amountText, Felt, Moves } from './felt';
import type { GambitSetup } from './gambitSetup';
import { showGambit } from './gambitWindow';
import { showNimbrel } from './nimbrelWindow';
import type { Opponent } from './opponent';
import { PersonFace } from './personFace';

/**
 * What `host.sit` gives back: the table with its rules and the people to draw around it. `faces`
 * leaves out the user, so `Felt` puts face 0 at seat 1, face 1 at seat 2 and so on. Both have to
 * keep the same seat order, or a face stands beside another player's name and cards.
 */
export interface Seating {
  readonly table: CardTable;
  /** One for each player but the user, in seat order. */
  readonly faces: readonly Person[];
}

/**
 * What the window needs from the place where the table stands. Gold, offers and the names of other
 * players are methods, not values, because the window asks again on each draw and has to show the
 * present state.
 */
export interface CardsHost {
  /** Sits down with other players; null in the offline game. */
  readonly withOthers: ((game: TableGame) => void) | null;
  /** Names of other players who are seated here for a game. */
  playersAt(game: TableGame): readonly string[];
  /** Names of other players in this house. */
  playersHere(): readonly string[];
  /** The army game at this table. */
  gambit(): GambitSetup;
  /**
   * The user's name, handed on to the windows of Nimbrel Hand and the army game.
   */
  readonly you: string;
  /** If false, the gold on the table is only counted, not paid. */
  readonly forGold: boolean;
  /**
   * Read on each draw, for the footer and to decide which offers the player can afford.
   */
  gold(): number;
  /**
   * The big blind is also the key of the offer's row, so two offers in one list must not share it.
   */
  offers(): readonly {
    readonly bigBlind: number;
    readonly with: readonly string[];
    /** The least gold needed to sit down, and what the player would bring. */
    readonly least: number;
    /**
     * Shown as the row's price if it is above zero and the player has the `least` gold.
     */
    readonly cost: number;
  }[];
  /**
   * Called from the press on an offer, not while drawing. The result is kept in the state of
   * `Cards`, so redraws go on with the same table.
   */
  sit(bigBlind: number): Seating;
  readonly company: readonly Opponent[];
  /** The player's own cards of Nimbrel Hand. */
  readonly collection: CardCollection;
}

/** Thinking time of a computer opponent in milliseconds. */
const THINKING_MS = 850;
/** Milliseconds between checks which game other players have chosen. */
const CHECK_INTERVAL_MS = 1000;

/**
 * `seated` is a plain variable beside the component's state because the second callback lies
 * outside the component and can't read that state. `Cards` reports through `sat` what it shows,
 * and the callback leaves that table before it calls `gotUp`.
 */
export function showCardTable(host: CardsHost, gotUp: () => void = () => {}): void {
  let seated: Seating | null = null;
  showWindow(
    (close) => <Cards host={host} sat={(seating) => (seated = seating)} close={close} />,
    () => {
      // Without a table, as when the player just looked at the offers, there is nothing to leave,
      // but `gotUp` is still called.
      seated?.table.leave();
      gotUp();
    },
  );
}

function Cards(props: { readonly host: CardsHost; sat(seating: Seating | null): void; close(): void }) {
  const { host, sat, close } = props;
  // Null shows the offers, a seating shows the table.
  const [seating, setSeating] = useState<Seating | null>(null);
  // The table changes in place, which Preact does not notice. A new object differs from the last
  // one each time, so setting it forces a redraw, and the footer's gold is then read again too.
  const [, draw] = useState({});
  // Sets the outer variable and the state together. If one were set alone, closing the window
  // would act on another table than the one on the screen.
  const sit = (next: Seating | null) => {
    sat(next);
    setSeating(next);
  };
  const { table } = seating ?? {};
  // Serves as the window's `onClose`. It asks first if the player would give up gold in a running
  // hand. With 20 paid, not folded and a turn still to come, the question names 20. After a fold,
  // between hands or with nothing paid, the window closes at once.
  const leave = () => {
    const own = table?.hand.seats[YOU];
    const atStake = table && table.hand.turn !== null && own && !own.folded && own.paid > 0;
    if (!atStake) {
      close();
      return;
    }
    const buttons = [t('cards.holdem.press.getUp'), t('cards.holdem.press.stay')];
    const question = t('cards.holdem.leaveSure', { amount: amountText(own.paid, !host.forGold) });
    // The answer is the index in `buttons`, so 0 is getting up. Changing the order of the buttons
    // means changing this check too.
    void messageBox(question, { buttons, destroys: true }).then((choice) => {
      if (choice !== 0) return;
      // Comes before `close`, so that the hand has been played out by the time the window's
      // closing callback leaves the table.
      table.playOut();
      close();
    });
  };
  return (
    <Window
      title={t('cards.holdem.title')}
      size="large"
      onClose={leave}
      closeLabel={t('cards.holdem.press.getUp')}
      footer={
        <b>{seating && !host.forGold ? t('cards.holdem.fun') : t('gear.gold', { gold: host.gold() })}</b>
      }
    >
      {seating ? (
        <Table {...seating} chips={!host.forGold} changed={() => draw({})} back={() => sit(null)} />
      ) : (
        <Offers host={host} choose={(bigBlind) => sit(host.sit(bigBlind))} getUp={close} />
      )}
    </Window>
  );
}

/** Games that can be played with other players at this table. */
const GAMES = [
  ['holdem', 'cards.holdem.name'],
  ['nimbrel', 'cards.nimbrel.title'],
  ['gambit', 'cards.kingsGambit.title.setup'],
] as const satisfies readonly (readonly [TableGame, string])[];

/**
 * Lists the stakes and the other games. The rows for playing with others are built once as
 * `players` and placed at the top if somebody is there to play with, otherwise at the bottom.
 */
function Offers(props: { readonly host: CardsHost; choose(bigBlind: number): void; getUp(): void }) {
  const { host, choose, getUp } = props;
  const offers = host.offers();
  const { withOthers } = host;
  const [, draw] = useState({});
  // The host is asked at intervals, as nothing here is told when other players sit down. The
  // offline game has no such rows and needs no timer. The cleanup stops the timer when the player
  // sits down or the window goes away.
  useEffect(() => {
    if (!withOthers) return;
    const timer = setInterval(() => draw({}), CHECK_INTERVAL_MS);
    return () => clearInterval(timer);
  }, [withOthers]);
  // A game with a friend comes before those against the house.
  const here = host.playersHere();
  // One person in the house or seated at one of the games is enough to move the section up.
  const hasFriends = here.length > 0 || GAMES.some(([game]) => host.playersAt(game).length > 0);
  const playNimbrel = () => showNimbrel(host.you, host.company, host.collection);
  // Null in the offline game, which Preact draws as nothing, so the places that use it need no
  // further check.
  const players = withOthers && (
    <>
      <Section title={t('cards.kingsGambit.rarezi.press.rarezi')} />
      {GAMES.filter(([game]) => game !== 'gambit' || isActive('kingsGambit')).map(([game, title]) => {
        const seated = host.playersAt(game);
        // Players already seated for this game matter more than those who are merely in the house.
        // If there are neither, the note is the general one.
        const note = () => {
          if (seated.length > 0) return t('cards.table.seated', { names: seated });
          return here.length > 0 ? t('cards.table.here', { names: here }) : t('cards.table.free');
        };
        return <ActionRow key={game} label={t(title)} note={note()} onPress={() => withOthers(game)} />;
      })}
    </>
  );
  // Without opponents, the stakes, Nimbrel Hand and the army game against the house are left out,
  // and games with others remain. This return has to stay below the hooks, which must run in the
  // same order on each draw.
  if (host.company.length === 0) {
    return (
      <>
        <p class="message">{t('cards.holdem.nobody')}</p>
        {players}
      </>
    );
  }
  return (
    <>
      {hasFriends && players}
      <p class="message">{t('cards.holdem.choose')}</p>
      {offers.map(({ bigBlind, with: others, least, cost }) => {
        // With 150 gold and a `least` of 200 the row is disabled, its note names the 200 and its
        // price is hidden. Exactly 200 is enough.
        const poor = host.gold() < least;
        // The lack of opponents is told first, since more gold would not open that offer.
        const note = () => {
          if (others.length === 0) return t('cards.holdem.nobodySoRich');
          return poor
            ? t('cards.holdem.tooPoor', { gold: least })
            : t('cards.holdem.with', { names: others });
        };
        // The small blind is half of the big one: a big blind of 10 is labelled with 5 and 10.
        return (
          <ActionRow
            key={bigBlind}
            label={t('cards.holdem.blinds', { small: bigBlind / 2, big: bigBlind })}
            note={note()}
            value={cost > 0 && !poor ? t('trade.price', { gold: cost }) : undefined}
            disabled={poor || others.length === 0}
            onPress={() => choose(bigBlind)}
          />
        );
      })}
      <Section title={t('cards.nimbrel.title')} />
      <ActionRow label={t('cards.nimbrel.play')} note={t('cards.nimbrel.playWhy')} onPress={playNimbrel} />
      {isActive('kingsGambit') && (
        <>
          <Section title={t('cards.kingsGambit.title.setup')} />
          <ActionRow
            label={t('cards.kingsGambit.press.play')}
            note={t('cards.kingsGambit.what', { cols: COLS, rows: ROWS })}
            onPress={() => showGambit(host.gambit(), host.you, playNimbrel, getUp)}
          />
        </>
      )}
      {!hasFriends && players}
    </>
  );
}

/**
 * Draws the running hand and plays the opponents' turns. It keeps no state of its own: each action
 * changes `table`, and the owner then draws again.
 */
function Table(
  props: Seating & {
    /** Played for fun, with chips instead of gold. */
    readonly chips: boolean;
    /**
     * Has to be called after each change to the table, or the screen keeps showing the old hand.
     */
    changed(): void;
    /**
     * Returns to the choice of stakes. Offered when the hand is over.
     */
    back(): void;
  },
) {
  const { table, faces, chips, changed, back } = props;
  const { hand, players } = table;
  // Null once the hand is over, otherwise the seat that is to move.
  const { turn } = hand;
  const own = hand.seats[YOU]!;
  // Each move goes through here, the user's and the opponents' alike, so that none is left without
  // a redraw.
  const act = (does: () => void) => {
    does();
    changed();
  };
  // Has no dependency list on purpose: it runs after each draw, so one opponent's move leads to a
  // redraw and that starts the timer for the next. The chain ends at the user's turn or at the end
  // of the hand. The cleanup drops the old timer, so two never run at once, but a redraw in
  // between starts the wait anew.
  useEffect(() => {
    if (turn === null || turn === YOU) return;
    const timer = setTimeout(() => act(() => table.playNpcTurn()), THINKING_MS);
    return () => clearTimeout(timer);
  });
  // The buttons follow the state of the hand: over, folded, or still in it. After a fold the
  // opponents go on at their own pace, and the button plays out the rest at once. `Moves` is also
  // shown during opponents' turns, with its buttons disabled.
  return (
    <Felt
      hand={hand}
      players={players}
      chips={chips}
      faces={faces.map((face, at) => <PersonFace key={at} person={face} />)}
    >
      {turn === null ? (
        <>
          {table.canContinue && (
            <Button main first ignoresDoublePress onPress={() => act(() => table.next())}>
              {t('cards.holdem.press.next')}
            </Button>
          )}
          <Button first={!table.canContinue} ignoresDoublePress onPress={back}>
            {t('cards.holdem.press.stakes')}
          </Button>
        </>
      ) : own.folded ? (
        <Button first onPress={() => act(() => table.playOut())}>
          {t('cards.holdem.press.skip')}
        </Button>
      ) : (
        <Moves hand={hand} play={(move) => act(() => table.move(move))} />
      )}
    </Felt>
  );
}
