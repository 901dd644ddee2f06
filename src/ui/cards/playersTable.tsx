/** A card table for games between players: seats, stakes, the game, and the season's ranking. */

import { useEffect, useRef, useState } from 'preact/hooks';
import type { Emitter } from '../../core/emitter';
import type { UnknownRecord } from '../../core/loose';
import type { TableSeat } from '../../net/relay/tableSeat';
import { type TablePlayer, YOU } from '../../rules/cards/cardTable';
import { autoFill, CROWNS, DEFAULT_CROWNS, OWN_ARMY } from '../../rules/cards/gambit/army';
import type { Hand } from '../../rules/cards/holdem';
import { type CardCollection, isDeck } from '../../rules/cards/nimbrel/collection';
import type { NimbrelGame } from '../../rules/cards/nimbrel/game';
import { readBattle, refusalOn } from '../../rules/cards/online/gambit';
import { SEATS, type TableGame } from '../../rules/cards/online/game';
import { GRANDMASTER } from '../../rules/online/honours';
import type { PeerLook } from '../../rules/online/looks';
import { crownsOf, type TableSeat as StateSeat, type TableState } from '../../rules/online/tables';
import { sentences } from '../../text/compose';
import { listText } from '../../text/textManager';
import { Face } from '../inventory/paperDoll';
import { messageBox } from '../notify';
import { useIsGuest } from '../online/guestNote';
import { Button } from '../parts/button';
import { ChoiceRow } from '../parts/choiceRow';
import { Announced } from '../parts/notice';
import { ActionRow, Section, SwitchRow } from '../parts/rows';
import { useChanges } from '../parts/useChanges';
import { focusFirst, Window } from '../parts/window';
import { showWindow } from '../parts/windowStack';
import { t } from '../words';
import { ArmyPicker, CrownRow } from './armyPicker';
import { BattleBoard } from './battleBoard';
import { cardsOf, DeckPicker, OWN_DECK } from './deckPicker';
import { amountText, Felt, Moves } from './felt';
import { PLAYERS_STAKES, showGambitGuide } from './gambitGuide';
import { FOE, NimbrelBoard, REVEAL_MS } from './nimbrelBoard';
import { cardText, gambitPotText, gambitSeatText, stakeText, tableEndText } from './seatWords';

/** The deck or army and the stake of a player. */
export interface SeatSetup {
  /**
   * The army in King's Gambit, the cards of the chosen deck in Nimbrel Hand, and an empty list in
   * hold'em, where nothing is brought.
   */
  readonly setup: readonly string[];
  /**
   * The stake; 0 for a game for fun. If an opponent is already waiting, Setup sends exactly their
   * stake.
   */
  readonly gold: number;
  /** A ranked game: the service checks that the cards belong to the player. */
  readonly ranked: boolean;
  /** The loser pays one of these cards. */
  readonly forCard: boolean;
  /** The king that leads the army: an index into CROWNS. */
  readonly crown: number;
}

/**
 * What the window reads and calls. The methods return nothing: the outcome of a request shows in
 * `state`, `refusal` or `seat`, which the components read again when `changed` fires.
 */
export interface PlayersTableHost {
  readonly game: TableGame;
  readonly changed: Emitter;
  /**
   * While this is null the window shows that it is asking, and neither seats nor a game.
   */
  readonly state: TableState | null;
  /** Why the table refused the last request; null if it succeeded. */
  readonly refusal: string | null;
  readonly gold: number;
  /** The player's own cards of Nimbrel Hand. */
  readonly collection: CardCollection;
  /**
   * Null if the look is not known; the table then shows no face for that player.
   */
  lookOf(id: string): PeerLook | null;
  sit(): void;
  ready(brought: SeatSetup): void;
  unready(): void;
  /** Gives up the running game, and stays seated. */
  giveUp(): void;
  /**
   * The shape depends on the game: King's Gambit sends a copy of the board's action, Nimbrel Hand
   * `{ lays }`, and hold'em `{ move }`, or an empty record to go on to the next hand.
   */
  act(action: UnknownRecord): void;
  /** The player's setup, and the season's ranking. */
  readonly seat: TableSeat;
  /** The service is checking the deck or the stake. */
  readonly staking: boolean;
  toggleBoard(): void;
}

/**
 * The 0 in front keeps a game for fun on offer to a player without gold.
 */
const STAKES = [0, ...PLAYERS_STAKES] as const;

/**
 * The same `host` object serves as long as the window is open, so new values reach the components
 * through `host.changed` and not through new props.
 */
export const showPlayersTable = (host: PlayersTableHost, onClose: () => void): (() => void) =>
  showWindow((close) => <PlayersTable host={host} close={close} />, onClose);

const TITLES = {
  holdem: 'cards.holdem.title',
  nimbrel: 'cards.nimbrel.title',
  gambit: 'cards.kingsGambit.title.setup',
} as const;

/**
 * Switches between two screens. The game shows while one is running, or has ended with its result
 * still there, provided there is a view; otherwise a known state shows the seats, with the
 * season's ranking below them in the games for two.
 */
function PlayersTable({ host, close }: { readonly host: PlayersTableHost; close(): void }) {
  useChanges(host.changed);
  const { state, game, seat } = host;
  // False for spectators even during a game, so their close button says "leave" and not "stand".
  const isPlaying = state?.playing === true && state.you !== null;
  // Serves the window's own close button as well as the buttons inside the page, so the question
  // about a loss cannot be skipped by choosing another of them.
  const leave = () => {
    const loss = lossOf(game, state);
    if (!loss) {
      close();
      return;
    }
    // The order matters: the answer is compared with index 0, the button that accepts the loss.
    const buttons = [loss.press, t('cards.kingsGambit.press.cancel')];
    void messageBox(loss.text, { buttons, destroys: true }).then((choice) => {
      // Any other answer changes nothing, and the game goes on.
      if (choice !== 0) return;
      // After giving up a game for two, the player stays seated and sees the result.
      if (game === 'holdem') close();
      else host.giveUp();
    });
  };
  const closeLabel = () => {
    if (isPlaying) return t('cards.kingsGambit.press.stand');
    return game === 'gambit' ? t('cards.kingsGambit.rarezi.press.leave') : t('cards.kingsGambit.press.leave');
  };
  return (
    <Window
      title={t(TITLES[game])}
      size="large"
      onClose={leave}
      closeLabel={closeLabel()}
      footer={
        <>
          {game === 'gambit' && (
            <Button onPress={() => showGambitGuide('players')}>{t('cards.kingsGambit.guide.title')}</Button>
          )}
          <b>{t('gear.gold', { gold: host.gold })}</b>
        </>
      }
    >
      {host.refusal !== null && (
        <p class="trouble">
          <Announced text={host.refusal} />
        </p>
      )}
      {seat.why !== null && (
        <p class="trouble">
          <Announced text={seat.why} />
        </p>
      )}
      {!state && <p>{t('menu.realm.asking')}</p>}
      {state && (state.playing || state.end) && state.view ? (
        <Game host={host} state={state} view={state.view} leave={leave} />
      ) : (
        state && (
          <>
            <Seats host={host} state={state} leave={leave} />
            {game !== 'holdem' && <SeasonBoard host={host} />}
          </>
        )
      )}
    </Window>
  );
}

/** What the player loses by leaving now, and the button that does it; null if nothing. */
function lossOf(game: TableGame, state: TableState | null): { text: string; press: string } | null {
  // Spectators, and players between games, have nothing at stake and may leave without a question.
  if (!state?.playing || state.you === null) return null;
  const { gold: stake, forCard } = state.seats[state.you] ?? { gold: 0, forCard: false };
  if (game !== 'holdem') {
    // The games for two have seats 0 and 1, so `1 - you` is the other one: 1 - 0 = 1 and 1 - 1 =
    // 0.
    const rival = state.seats[1 - state.you]?.name ?? '';
    const text = sentences(
      t(stake > 0 ? 'cards.kingsGambit.words.forfeit.meaning' : 'cards.table.leaveSure'),
      forCard && t('cards.nimbrel.leaveSure', { name: rival }),
    );
    // A stake is named on the button itself; a game for a card alone uses the button of a game for
    // fun, and the card is mentioned in the text.
    const press =
      stake > 0 ? t('cards.kingsGambit.press.forfeit', { stake }) : t('cards.kingsGambit.press.forfeitFun');
    return { text, press };
  }
  // The view may be null, hence the empty object and `Partial`: without a view, `own` is undefined
  // and no loss is reported.
  const { turn, seats } = (state.view ?? {}) as Partial<Hand>;
  // The hand lists its seats from the player's point of view, so the index is YOU and not
  // `state.you`.
  const own = seats?.[YOU];
  // Between hands, after folding, or before paying anything into the pot, getting up costs nothing
  // in this hand. With 20 paid and cards still held, the question names those 20, as chips if the
  // stake is 0.
  if (turn === null || !own || own.folded || own.paid === 0) return null;
  return {
    text: t('cards.holdem.leaveSure', { amount: amountText(own.paid, stake === 0) }),
    press: t('cards.holdem.press.getUp'),
  };
}

// --- Before the game

/** A hint before the game. */
function nextText(game: TableGame, { seats, you }: TableState): string {
  // The cases are tried in order, and the first that fits is shown: no seat, ready, somebody
  // waiting with terms, somebody waiting without, and last nobody ready.
  const own = you === null ? null : seats[you];
  // Drops empty seats and the player's own. With seats [A, null, B] and `you` = 2, only A is left;
  // a spectator gets both.
  const others = seats.flatMap((seat, at) => (seat && at !== you ? [seat] : []));
  const name = listText(others.map((one) => one.name));
  const waiting = others.find(({ ready }) => ready);
  const isBoard = game === 'gambit';
  if (!own) {
    // Without a seat of one's own, `others` holds all taken seats, so equal lengths mean that none
    // is free.
    if (others.length === seats.length)
      return t(isBoard ? 'cards.kingsGambit.rarezi.next.full' : 'cards.table.next.full');
    return t(isBoard ? 'cards.kingsGambit.rarezi.next.sit' : 'cards.table.next.sit');
  }
  if (own.ready) {
    // An empty text stands for an empty table here and in the last case, so `listText` has to
    // return '' for an empty list.
    if (name === '') return t('cards.kingsGambit.rarezi.next.aloneReady');
    // A player who is ready but away still counts as awaited, so the hint does not announce the
    // deal too early.
    const unready = others.flatMap((one) => (one.ready && !one.away ? [] : [one.name]));
    return unready.length === 0
      ? t('cards.kingsGambit.rarezi.next.dealing')
      : t('cards.kingsGambit.rarezi.next.readyWait', { name: listText(unready) });
  }
  // Gold comes before the card. If the waiting player wants both, this hint names the gold, and
  // the line of their seat mentions the card.
  if (waiting && waiting.gold > 0)
    return t('cards.kingsGambit.rarezi.stake.differs', { name: waiting.name, n: waiting.gold });
  if (waiting?.forCard) return t('cards.nimbrel.playsForCard', { name: waiting.name });
  if (waiting)
    return isBoard
      ? t('cards.kingsGambit.rarezi.next.theirReady', { name: waiting.name })
      : t(`cards.${game}.theirReady`, { name: waiting.name });
  const how = name === '' ? 'alone' : 'ready';
  return isBoard
    ? t(`cards.kingsGambit.rarezi.next.${how}`, { name })
    : t(`cards.table.next.${how}`, { name });
}

/**
 * Used before a game and, for spectators, below the result of one.
 */
const SitButton = ({ host, disabled }: { readonly host: PlayersTableHost; readonly disabled: boolean }) => (
  <Button main first disabled={disabled} onPress={() => host.sit()}>
    {t(host.game === 'gambit' ? 'cards.kingsGambit.rarezi.press.sit' : 'cards.table.press.sit')}
  </Button>
);

/**
 * Shows one of three sets of controls: a seat to take, a way back from being ready, or the Setup.
 * Since Setup is only there while the player is seated and not ready, its choices start afresh
 * each time it returns.
 */
function Seats(props: { readonly host: PlayersTableHost; readonly state: TableState; leave(): void }) {
  const { host, state, leave } = props;
  const { seats, you } = state;
  const isBoard = host.game === 'gambit';
  const head = useRef<HTMLDivElement>(null);
  // Null for a spectator. The effect below depends on `own === null` and `own.ready` rather than
  // on the seat object, so a new state with the same answers does not pull the focus away from
  // what the player is using.
  const own = you === null ? null : seats[you];
  // After taking or leaving a seat, or getting ready, focus moves to the next step.
  useEffect(() => focusFirst(head.current), [own === null, own?.ready]);
  const others = seats.flatMap((seat, at) => (seat && at !== you ? [seat] : []));
  // The first ready opponent in seat order sets the terms that Setup offers.
  const waiting = others.find(({ ready }) => ready);
  return (
    <div class="before-game">
      <div ref={head}>
        <Section title={t(isBoard ? 'cards.kingsGambit.rarezi.head' : 'cards.table.head')} />
      </div>
      {seats.map((seat, at) => (
        <p key={at} class="plain">
          {gambitSeatText(seat)}
          {seat?.ranked && ` · ${t('cards.nimbrel.setup.ranked')}`}
          {seat?.ready && seat.forCard && ` · ${t('cards.nimbrel.setup.keeps')}`}
        </p>
      ))}
      <p class="message">
        <Announced text={nextText(host.game, state)} />
      </p>
      {!own && (
        <div class="buttons">
          <SitButton host={host} disabled={seats.every((seat) => seat !== null)} />
          <Button onPress={leave}>{t('cards.kingsGambit.rarezi.press.regulars')}</Button>
        </div>
      )}
      {own?.ready && (
        <>
          {own.gold > 0 && <p class="plain">{t('cards.kingsGambit.rarezi.stake.whileReady')}</p>}
          <Button first onPress={() => host.unready()}>
            {t('cards.kingsGambit.rarezi.press.unready')}
          </Button>
        </>
      )}
      {own && !own.ready && <Setup host={host} seat={you ?? 0} waiting={waiting ?? null} />}
    </div>
  );
}

/**
 * Collects the choices of the player and hands them to `host.ready`. A waiting opponent overrides
 * the chosen stake and card through the values derived below; the choices themselves stay
 * untouched and count again if that opponent is no longer ready.
 */
function Setup(props: {
  readonly host: PlayersTableHost;
  readonly seat: number;
  /** An opponent who is ready; the player has to play for the same. */
  readonly waiting: StateSeat | null;
}) {
  const { host, seat, waiting } = props;
  useChanges(host.changed);
  const { game, gold, staking } = host;
  const { why } = host.seat;
  const isGuest = useIsGuest();
  // Passed as a function so that the random army is drawn once, when Setup appears. A direct call
  // would draw another one at each render.
  const [army, setArmy] = useState<readonly string[]>(() => autoFill([], OWN_ARMY.points, Math.random));
  const [chosenDeck, setDeck] = useState(OWN_DECK);
  const [ranked, setRanked] = useState(false);
  const [wantsCard, setWantsCard] = useState(false);
  const [chosen, setChosen] = useState<number>(0);
  // Different defaults, so that two players who change nothing have different kings.
  const [crown, setCrown] = useState(CROWNS.indexOf(DEFAULT_CROWNS[seat === 0 ? 0 : 1]));
  // The service has refused the deck: the next game is friendly, once the player is ready for that.
  useEffect(() => {
    // Only switches off. When `why` becomes null again, the player has to choose a ranked game
    // anew.
    if (why !== null) setRanked(false);
  }, [why]);
  // A waiting opponent leaves a single stake on offer, so `payable` has at most one entry and no
  // choice is shown.
  const offered = waiting ? [waiting.gold] : STAKES;
  const payable = offered.filter((one) => one <= gold);
  // A choice that the player can no longer pay counts as 0: with 30 gold, a chosen 50 gives 0. The
  // opponent's stake is not lowered like this, because both have to play for the same; it leads to
  // `isShort` instead.
  const stake = waiting ? waiting.gold : chosen > gold ? 0 : chosen;
  const forCard = waiting ? waiting.forCard : wantsCard;
  // Only the player's own cards can be lost.
  const deck = waiting?.forCard ? OWN_DECK : chosenDeck;
  // Can be true only with a waiting opponent, as the player's own choice has just been limited to
  // their gold.
  const isShort = stake > gold;
  const ready =
    stake > 0
      ? t('cards.kingsGambit.rarezi.press.readyStake', { n: stake })
      : t('cards.kingsGambit.rarezi.press.ready');
  const begin = staking ? t('cards.kingsGambit.rarezi.press.staking') : ready;
  // Hold'em is tested first because its stake has a note of its own. The other games have two
  // players, so the pot is twice the stake: 25 each makes 50.
  const stakeNote = () => {
    if (stake > 0 && game === 'holdem') return t('cards.holdem.stake');
    if (stake > 0) return t('cards.kingsGambit.rarezi.stake.what', { pot: stake * 2 });
    return payable.length > 1 ? t('cards.kingsGambit.rarezi.stake.choose') : t('cards.holdem.fun');
  };
  const short = t('cards.kingsGambit.rarezi.stake.short', { gold });
  // Three outcomes: a warning if the gold is short, a row of choices if there is more than one
  // stake to choose from, and otherwise nothing.
  const stakes = isShort ? (
    <p class="trouble">{short}</p>
  ) : (
    payable.length > 1 && (
      <ChoiceRow
        label={t('cards.kingsGambit.rarezi.stake.head')}
        note={stakeNote()}
        value={stake}
        choices={payable.map((value) => ({
          value,
          label:
            value === 0
              ? t('cards.kingsGambit.words.forFun.term')
              : t('cards.kingsGambit.rarezi.stake.pick', { n: value }),
        }))}
        onChange={(value: number) => setChosen(value)}
      />
    )
  );
  // The reason why the player cannot begin; null if they can. Checking comes first, since the gold
  // may be changing at that time.
  const waits = staking ? t('cards.kingsGambit.rarezi.stake.wait') : isShort ? short : null;
  // Ranked games and games for a card need the player's own deck. The switches disappear with
  // another deck but keep their values, so `sit` combines them with this flag again.
  const isOwnDeck = game === 'nimbrel' && deck === OWN_DECK;
  // Reports the player as ready; the seat itself was taken earlier through `host.sit`. The crown
  // goes along in all three games, though only King's Gambit shows a choice of kings.
  const sit = (setup: readonly string[]) =>
    host.ready({ setup, gold: stake, ranked: ranked && isOwnDeck, forCard: forCard && isOwnDeck, crown });
  if (game === 'gambit')
    return (
      <ArmyPicker
        army={army}
        change={setArmy}
        king={CROWNS[crown]!.king}
        begin={begin}
        waits={waits}
        advice=""
        onBegin={() => sit(army)}
      >
        {stakes}
        <CrownRow crown={crown} change={setCrown} />
      </ArmyPicker>
    );
  // Hold'em gets an empty list, which is why the button below applies `isDeck` only to Nimbrel
  // Hand.
  const setup = game === 'nimbrel' ? cardsOf(deck, host.collection) : [];
  return (
    <>
      {game === 'nimbrel' && (
        <DeckPicker
          collection={host.collection}
          deck={deck}
          ownOnly={waiting?.forCard === true}
          change={setDeck}
        />
      )}
      {isOwnDeck && (
        <>
          {!waiting && (
            <SwitchRow
              label={t('cards.nimbrel.setup.keeps')}
              note={t('cards.nimbrel.setup.keepsWhy')}
              on={forCard}
              onChange={setWantsCard}
            />
          )}
          <SwitchRow
            label={t('cards.nimbrel.setup.ranked')}
            note={t(isGuest ? 'account.refusal.rankedNeedsAccount' : 'cards.nimbrel.setup.rankedWhy')}
            on={ranked && !isGuest}
            disabled={isGuest}
            onChange={setRanked}
          />
        </>
      )}
      {stakes}
      {staking && <Announced text={t('cards.kingsGambit.rarezi.stake.wait')} />}
      <Button
        main
        first
        disabled={waits !== null || (game === 'nimbrel' && !isDeck(setup))}
        onPress={() => sit(setup)}
      >
        {begin}
      </Button>
    </>
  );
}

// --- The game

/** Seconds before the end of a turn at which cards that are laid are played. */
const HURRY_S = 2;

/**
 * Turns the shared state of a table into what the board of each game expects, and sends the
 * player's actions to the host. Clock, result and the buttons after the end are made once here for
 * all three games.
 */
function Game(props: {
  readonly host: PlayersTableHost;
  readonly state: TableState;
  readonly view: UnknownRecord;
  leave(): void;
}) {
  const { host, state, view, leave } = props;
  const { game } = host;
  const { seats, you, playing, due, end } = state;
  // Empty seats get '' instead of being left out, so that the index remains the seat number.
  const names = seats.map((seat) => seat?.name ?? '');
  // Spectators look from seat 0. This makes `own` unfit for telling whether somebody plays, hence
  // the separate `watches`.
  const own = you ?? 0;
  const watches = you === null;
  // Without `!watches`, a spectator would seem to be on turn whenever seat 0 is.
  const mine = playing && !watches && due.includes(own);
  // Meant for the games for two. In hold'em, seat 2 would look up index -1 and get null.
  const rival = seats[1 - own] ?? null;
  const bothNames = [names[own] ?? '', rival?.name ?? ''] as const;
  const stake = seats[own]?.gold ?? 0;
  // Counts down here between two states, and each new state corrects it.
  const [left, setLeft] = useState(state.left);
  const [ending, setEnding] = useState(false);
  // Runs for each new state object. The host therefore has to replace `state` and not alter it in
  // place, or the clock would not be set and `ending` would stay true.
  useEffect(() => {
    setEnding(false);
    setLeft(state.left);
    // Stops at 0: from 3 it goes 2, 1, 0, and stays there until a new state arrives.
    const timer = setInterval(() => setLeft((seconds) => Math.max(0, seconds - 1)), 1000);
    return () => clearInterval(timer);
  }, [state]);
  // Null for an empty seat or an unknown look, so callers can place the result without checking.
  const faceOf = (id: string | undefined) => {
    const look = id === undefined ? null : host.lookOf(id);
    return look && <Face {...look} race={look.race.toLowerCase()} />;
  };
  // The result stays on the table until the next game, also for players who have got up and come back.
  const isFull = seats.length === SEATS[game] && !seats.some((seat) => seat?.away);
  // A spectator can ask for a seat if one is missing or its player is away. Seated players send
  // `unready` rather than `ready`, because deck and stake are chosen in Setup first.
  const again = watches ? (
    <SitButton host={host} disabled={isFull} />
  ) : (
    <>
      <Button main first ignoresDoublePress onPress={() => host.unready()}>
        {t('cards.nimbrel.press.again')}
      </Button>
      <Button onPress={leave}>{t('cards.kingsGambit.rarezi.press.regulars')}</Button>
    </>
  );
  const clock = playing ? t('cards.kingsGambit.rarezi.clock', { n: left }) : '';
  // The result of Nimbrel Hand already says who has given up.
  const explainsEnd = game === 'gambit' || (game === 'nimbrel' && end?.by === 'idle');
  // Texts that don't apply are '' and are filtered out. In a game for two, the sentence about the
  // stake is dropped if a card changed hands and the pot is 0, as the card's sentence then says it
  // all.
  const results = end
    ? [
        explainsEnd ? tableEndText(end, you, names) : '',
        game === 'holdem' ? gambitPotText(end, end.pot, names) : '',
        game !== 'holdem' && (end.card === null || end.pot > 0) ? stakeText(end, you, names) : '',
        end.card === null ? '' : cardText(end, end.card, you, names),
        end.season ? seasonText(game, end.season) : '',
      ].filter((text) => text !== '')
    : [];
  // The winner is given relative to the viewed side: 0 is `own`, 1 the rival. If the player sits
  // on seat 1 and seat 1 won, the board gets 0.
  if (game === 'gambit')
    return (
      <BattleBoard
        battle={readBattle(view)}
        crowns={crownsOf(state)}
        names={bothNames}
        watches={watches}
        play={(action) => {
          // Checked here first, so a move against the rules is answered at once and is not sent.
          // Null tells the board that the action has gone out.
          const refusal = refusalOn(view, action);
          if (refusal) return refusal;
          // Stays set until the next state arrives and the effect above clears it.
          if (action.type === 'end') setEnding(true);
          host.act({ ...action });
          return null;
        }}
        ending={ending}
        end={
          end && {
            winner: end.winner === null ? null : end.winner === own ? 0 : 1,
            isForfeit: end.by !== 'won',
            text: sentences(...results, !watches && t('cards.kingsGambit.rarezi.next.over')),
          }
        }
        clock={clock}
        stake={stake}
        giveUp={() => host.giveUp()}
        after={again}
      />
    );
  // Used by hold'em only. Nimbrel Hand gets the same sentences as `news` and the buttons
  // separately.
  const after = end && (
    <>
      <p>
        <Announced text={sentences(...results)} />
      </p>
      {again}
    </>
  );
  // The rival counts as committed once the game runs and no longer waits for their seat. `hurries`
  // turns true in the last HURRY_S seconds of a running game.
  if (game === 'nimbrel')
    return (
      <NimbrelTable
        view={view}
        names={bothNames}
        face={faceOf(rival?.id)}
        waits={!mine}
        committed={playing && !due.includes(1 - own)}
        watches={watches}
        clock={clock}
        hurries={playing && left <= HURRY_S}
        lostCard={end?.card ?? null}
        news={sentences(...results)}
        end={(lays) => host.act({ lays })}
        after={again}
      />
    );
  const awaited = listText(due.map((seat) => names[seat] ?? ''));
  const status = () => {
    // The last hand is over, and the stakes are being paid back.
    if (!playing || due.length === 0) return '';
    // A turn that is not null means that a hand is being played; null means the pause between two
    // hands.
    if (view['turn'] !== null)
      return t(mine ? 'cards.table.yourTurn' : 'cards.table.theirTurn', { name: awaited });
    // Between two hands. A player who has lost everything looks on.
    const isReady = !mine && !watches && (view['stacks'] as readonly number[])[YOU]! > 0;
    // Shown to a player who has chips left and is not awaited, so has already agreed to the next
    // hand. `stacks` is in table order, so YOU finds the player's own.
    return isReady ? t('cards.kingsGambit.rarezi.next.readyWait', { name: awaited }) : '';
  };
  return (
    <HoldemTable
      view={view}
      names={names}
      faceOf={(at) => faceOf(seats[at]?.id)}
      chips={stake === 0}
      watches={watches}
      mine={mine}
      clock={clock}
      status={status()}
      act={host.act}
      after={after}
    />
  );
}

/** Revealed cards are shown one by one, also to spectators. */
function NimbrelTable(props: {
  readonly view: UnknownRecord;
  readonly names: readonly [string, string];
  readonly face: ReturnType<typeof Face> | null;
  readonly waits: boolean;
  /**
   * The rival has made their move for this turn.
   */
  readonly committed: boolean;
  readonly watches: boolean;
  readonly clock: string;
  readonly hurries: boolean;
  readonly lostCard: string | null;
  readonly news: string;
  end(lays: readonly (readonly [number, number])[]): void;
  readonly after: preact.ComponentChildren;
}) {
  const { view, names, face, waits, committed, watches, clock, hurries, lostCard, news, end, after } = props;
  // The positions to reveal before `game`, which is the position they lead to. Without steps,
  // `game` is shown at once.
  const steps = (view['steps'] ?? []) as readonly NimbrelGame[];
  const game = view['game'] as NimbrelGame;
  const [step, setStep] = useState(0);
  // Despite its name a text, not a flag: it changes when the turn, the number of steps or the kind
  // of result does. The clock redraws this table every second, and comparing a text keeps that
  // from starting the reveal again.
  const isNew = `${game.turn} ${steps.length} ${game.result?.how}`;
  useEffect(() => setStep(0), [isNew]);
  useEffect(() => {
    // With two steps, `step` goes 0, 1, 2; at 2 there is nothing left to reveal and no timer is
    // set.
    if (step >= steps.length) return;
    const timer = setTimeout(() => setStep(step + 1), REVEAL_MS);
    // Without this, a timer from the previous turn could skip a step of the new one.
    return () => clearTimeout(timer);
  }, [step, isNew]);
  // Undefined once all steps have been shown. Until then the board is told to wait and that the
  // rival has committed, so no cards are laid on a position that is already past.
  const shown = steps[step];
  return (
    <NimbrelBoard
      game={shown ?? game}
      you={names[YOU]}
      foe={names[FOE]}
      face={face}
      waits={waits || shown !== undefined}
      committed={committed || shown !== undefined}
      watches={watches}
      clock={clock}
      hurries={hurries}
      lostCard={lostCard}
      news={news}
      end={end}
      after={after}
    />
  );
}

/**
 * Combines the view, which is in table order, with names and faces, which go by seat number.
 */
function HoldemTable(props: {
  readonly view: UnknownRecord;
  readonly names: readonly string[];
  faceOf(seat: number): preact.ComponentChildren;
  readonly chips: boolean;
  readonly watches: boolean;
  readonly mine: boolean;
  /** Who is awaited. */
  readonly status: string;
  readonly clock: string;
  act(action: UnknownRecord): void;
  readonly after: preact.ComponentChildren;
}) {
  const { view, names, faceOf, chips, watches, mine, status, clock, act, after } = props;
  // The view holds the fields of a Hand and, beside them, `order`, `stacks` and `said`.
  const hand = view as unknown as Hand;
  // Seats in table order, starting with the player's.
  const order = view['order'] as readonly number[];
  const stacks = view['stacks'] as readonly number[];
  const said = (view['said'] ?? []) as readonly TablePlayer['said'][];
  // `seat` indexes the names and `at` the stacks and words. With order [2, 0, 1], the first player
  // has `names[2]` but `stacks[0]`; mixing the two up would give players the chips of others.
  const players = order.map(
    (seat, at): Pick<TablePlayer, 'name' | 'stack' | 'said'> => ({
      name: names[seat] ?? '',
      stack: stacks[at] ?? 0,
      said: said[at] ?? null,
    }),
  );
  // Faces leave out the first in order, the player's own place. While there is no result, a pause
  // offers the next hand to those awaited, and a running hand offers moves to a player who has not
  // folded.
  return (
    <Felt hand={hand} players={players} chips={chips} watches={watches} faces={order.slice(1).map(faceOf)}>
      {after || (
        <>
          <p>
            <Announced text={status} /> {clock}
          </p>
          {hand.turn === null
            ? mine && (
                <Button main first ignoresDoublePress onPress={() => act({})}>
                  {t('cards.holdem.press.next')}
                </Button>
              )
            : !watches && !hand.seats[YOU]!.folded && <Moves hand={hand} play={(move) => act({ move })} />}
        </>
      )}
    </Felt>
  );
}

// --- The season

function seasonText(
  game: TableGame,
  { kept, rating, change }: NonNullable<NonNullable<TableState['end']>['season']>,
): string {
  // A gain gets a plus sign, as numbers print only a minus: 12 becomes "+12", -8 stays "-8" and 0
  // stays "0".
  const args = { rating, change: change > 0 ? `+${change}` : String(change) };
  return game === 'gambit'
    ? t(`cards.kingsGambit.season.${kept}`, args)
    : t(`cards.nimbrel.season.${kept}`, args);
}

/**
 * The ranking opens and closes through the host, which also holds its content, so it outlasts this
 * component while a game is shown.
 */
function SeasonBoard({ host }: { readonly host: PlayersTableHost }) {
  useChanges(host.changed);
  const { seat, game } = host;
  // An open board holds either `error` or `rows`, which decides what is drawn; without a board
  // only the button is left, and a note while it is being read.
  const { board, boardBusy } = seat;
  return (
    <>
      <ActionRow
        label={t(board ? 'cards.kingsGambit.rarezi.press.boardHide' : 'cards.kingsGambit.rarezi.press.board')}
        onPress={() => host.toggleBoard()}
      />
      {boardBusy && <p>{t('cards.kingsGambit.rarezi.board.reading')}</p>}
      {board && 'error' in board && (
        <p class="trouble">{game === 'gambit' ? t('cards.kingsGambit.rarezi.board.failed') : board.error}</p>
      )}
      {board && 'rows' in board && (
        <>
          <Section title={t('cards.kingsGambit.rarezi.board.head', { n: board.season })} />
          {game === 'gambit' && (
            <p class="plain">
              {board.champion === null
                ? sentences(
                    t('cards.kingsGambit.rarezi.board.noChampion'),
                    t('cards.kingsGambit.rarezi.board.needs', GRANDMASTER),
                  )
                : t('cards.kingsGambit.rarezi.board.champion', { name: board.champion })}
            </p>
          )}
          {board.rows.map((row) => (
            <p key={row.rank + row.name} class="plain">
              {t(row.mine ? 'cards.kingsGambit.rarezi.board.you' : 'cards.kingsGambit.rarezi.board.row', {
                ...row,
                mine: '',
              })}
            </p>
          ))}
          {!board.rows.some(({ mine }) => mine) && (
            <p class="plain">{t('cards.kingsGambit.rarezi.board.youNone')}</p>
          )}
        </>
      )}
    </>
  );
}
