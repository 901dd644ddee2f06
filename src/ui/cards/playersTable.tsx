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
import { readBattle } from '../../rules/cards/online/gambit';
import type { TableGame } from '../../rules/cards/online/game';
import { GRANDMASTER } from '../../rules/online/honours';
import type { PeerLook } from '../../rules/online/looks';
import { crownsOf, type TableState } from '../../rules/online/tables';
import { Face } from '../inventory/paperDoll';
import { messageBox } from '../notify';
import { useIsGuest } from '../online/guestNote';
import { Button } from '../parts/button';
import { ActionRow, ChoiceRow, Section, SwitchRow } from '../parts/rows';
import { useChanges } from '../parts/useChanges';
import { focusFirst, Window } from '../parts/window';
import { showWindow } from '../parts/windowStack';
import { t } from '../words';
import { ArmyPicker, CrownRow } from './armyPicker';
import { BattleBoard } from './battleBoard';
import { cardsOf, DeckPicker, OWN_DECK } from './deckPicker';
import { Felt, Moves } from './felt';
import { PLAYERS_STAKES, showGambitGuide } from './gambitGuide';
import { FOE, NimbrelBoard, REVEAL_MS } from './nimbrelBoard';
import { gambitPotText, gambitSeatText, tableEndText } from './seatWords';

/** The deck or army and the stake of a player. */
export interface SeatSetup {
  readonly setup: readonly string[];
  readonly gold: number;
  /** A ranked game: the service checks that the cards belong to the player. */
  readonly ranked: boolean;
  /** The king that leads the army: an index into CROWNS. */
  readonly crown: number;
}

export interface PlayersTableHost {
  readonly game: TableGame;
  readonly changed: Emitter;
  readonly state: TableState | null;
  /** Why the table refused the last request; null if it succeeded. */
  readonly refusal: string | null;
  readonly gold: number;
  /** The player's own cards of Nimbrel Hand. */
  readonly collection: CardCollection;
  lookOf(id: string): PeerLook | null;
  sit(): void;
  ready(brought: SeatSetup): void;
  unready(): void;
  act(action: UnknownRecord): void;
  /** The player's setup, and the season's ranking. */
  readonly seat: TableSeat;
  /** The service is checking the deck or the stake. */
  readonly staking: boolean;
  toggleBoard(): void;
}

const key = (name: string, args?: Parameters<typeof t>[1]): string => t(`cards.kingsGambit.${name}`, args);

const STAKES = [0, ...PLAYERS_STAKES] as const;

export const showPlayersTable = (host: PlayersTableHost, onClose: () => void): (() => void) =>
  showWindow((close) => <PlayersTable host={host} close={close} />, onClose);

const TITLES = {
  holdem: 'cards.holdem.title',
  nimbrel: 'cards.nimbrel.title',
  gambit: 'cards.kingsGambit.title.setup',
} as const;

function PlayersTable({ host, close }: { readonly host: PlayersTableHost; close(): void }) {
  useChanges(host.changed);
  const { state, game } = host;
  const isRated = game !== 'holdem';
  const leave = () => {
    const loss = lossOf(game, state);
    if (!loss) {
      close();
      return;
    }
    void messageBox(loss.text, { buttons: [loss.stand, key('press.cancel')] }).then((choice) => {
      if (choice === 0) close();
    });
  };
  return (
    <Window
      title={t(TITLES[game])}
      size="large"
      onClose={leave}
      closeLabel={key(state?.playing && state.you !== null ? 'press.stand' : 'rarezi.press.leave')}
      footer={
        <>
          {game === 'gambit' && (
            <Button onPress={() => showGambitGuide('players')}>{key('guide.title')}</Button>
          )}
          <b>{t('gear.gold', { gold: host.gold })}</b>
        </>
      }
    >
      {host.refusal !== null && (
        <p class="trouble" role="status">
          {host.refusal}
        </p>
      )}
      {host.seat.why !== null && <p role="status">{host.seat.why}</p>}
      {!state && <p>{t('menu.realm.asking')}</p>}
      {state && (state.playing || state.end) && state.view ? (
        <Game host={host} state={state} view={state.view} />
      ) : (
        state && <Seats host={host} state={state} />
      )}
      {state && !state.playing && isRated && <SeasonBoard host={host} />}
    </Window>
  );
}

/** What the player loses by leaving now; null if nothing. */
function lossOf(game: TableGame, state: TableState | null): { text: string; stand: string } | null {
  if (!state?.playing || state.you === null) return null;
  const stake = state.seats[state.you]?.gold ?? 0;
  if (game !== 'holdem') {
    const stand = stake > 0 ? key('press.standCost', { stake }) : key('press.forfeitFun');
    return { text: stake > 0 ? key('words.forfeit.meaning') : t('cards.table.leaveSure'), stand };
  }
  const { turn, seats } = (state.view ?? {}) as Partial<Hand>;
  const own = seats?.[YOU];
  if (turn === null || !own || own.folded || own.paid === 0) return null;
  return { text: t('cards.holdem.leaveSure', { gold: own.paid }), stand: t('cards.holdem.press.getUp') };
}

// --- Before the game

/** A hint before the game. */
function nextText(game: TableGame, { seats, you }: TableState): string {
  const own = you === null ? null : seats[you];
  const others = seats.flatMap((seat, at) => (seat && at !== you ? [seat] : []));
  const name = others.map((one) => one.name).join(', ');
  const waiting = others.find(({ ready }) => ready);
  if (!own) return key(others.length === seats.length ? 'rarezi.next.full' : 'rarezi.next.sit');
  if (own.ready) return key(name === '' ? 'rarezi.next.aloneReady' : 'rarezi.next.readyWait', { name });
  if (waiting && waiting.gold > 0)
    return key('rarezi.stake.differs', { name: waiting.name, n: waiting.gold });
  if (waiting) return readyText(game, waiting.name);
  const how = name === '' ? 'alone' : 'ready';
  return game === 'gambit' ? key(`rarezi.next.${how}`, { name }) : t(`cards.table.next.${how}`, { name });
}

function Seats({ host, state }: { readonly host: PlayersTableHost; readonly state: TableState }) {
  const { seats, you } = state;
  const head = useRef<HTMLDivElement>(null);
  // After taking or leaving a seat, focus moves to the next step.
  useEffect(() => focusFirst(head.current), [you === null]);
  const own = you === null ? null : seats[you];
  const others = seats.flatMap((seat, at) => (seat && at !== you ? [seat] : []));
  const waiting = others.find(({ ready }) => ready);
  return (
    <>
      <div ref={head}>
        <Section title={key('rarezi.head')} />
      </div>
      {seats.map((seat, at) => (
        <p key={at} class="plain">
          {gambitSeatText(seat)}
          {seat?.ranked && ` · ${t('cards.nimbrel.setup.ranked')}`}
        </p>
      ))}
      {!own && (
        <Button main first disabled={seats.every((seat) => seat !== null)} onPress={() => host.sit()}>
          {key('rarezi.press.sit')}
        </Button>
      )}
      <p role="status">{nextText(host.game, state)}</p>
      {own?.ready && (
        <>
          {own.gold > 0 && <p class="plain">{key('rarezi.stake.whileReady')}</p>}
          <Button onPress={() => host.unready()}>{key('rarezi.press.unready')}</Button>
        </>
      )}
      {own && !own.ready && <Setup host={host} seat={you ?? 0} wanted={waiting?.gold ?? null} />}
    </>
  );
}

/** The opponent is ready and waits for the player. */
const readyText = (game: TableGame, name: string): string =>
  game === 'gambit' ? key('rarezi.next.theirReady', { name }) : t(`cards.${game}.theirReady`, { name });

function Setup(props: {
  readonly host: PlayersTableHost;
  readonly seat: number;
  /** The opponent's stake; null if they have not chosen one. */
  readonly wanted: number | null;
}) {
  const { host, seat, wanted } = props;
  useChanges(host.changed);
  const { game, gold } = host;
  const isGuest = useIsGuest();
  const [army, setArmy] = useState<readonly string[]>(() => autoFill([], OWN_ARMY.points, Math.random));
  const [deck, setDeck] = useState(OWN_DECK);
  const [ranked, setRanked] = useState(false);
  const [stake, setStake] = useState<number>(wanted ?? 0);
  // Different defaults, so that two players who change nothing have different kings.
  const [crown, setCrown] = useState(CROWNS.indexOf(DEFAULT_CROWNS[seat === 0 ? 0 : 1]));
  // Both pay the same stake: the second player starts with the first one's.
  useEffect(() => {
    if (wanted !== null && wanted <= gold) setStake(wanted);
  }, [wanted]);
  const payable = [...new Set([...STAKES, ...(wanted === null ? [] : [wanted])])].filter(
    (one) => one <= gold,
  );
  const ready = stake > 0 ? key('rarezi.press.readyStake', { n: stake }) : key('rarezi.press.ready');
  const begin = host.staking ? key('rarezi.press.staking') : ready;
  const stakes = payable.length > 1 && (
    <ChoiceRow
      label={key('rarezi.stake.head')}
      note={stake > 0 ? key('rarezi.stake.what', { pot: stake * 2 }) : t('cards.holdem.fun')}
      value={stake}
      choices={payable.map((value) => ({
        value,
        label: value === 0 ? key('words.forFun.term') : key('rarezi.stake.pick', { n: value }),
      }))}
      onChange={(value: number) => setStake(value)}
    />
  );
  if (game === 'gambit')
    return (
      <ArmyPicker
        army={army}
        change={setArmy}
        advice=""
        begin={begin}
        onBegin={() => host.ready({ setup: army, gold: stake, ranked: false, crown })}
      >
        <CrownRow crown={crown} change={setCrown} />
        {stakes}
      </ArmyPicker>
    );
  const setup = game === 'nimbrel' ? cardsOf(deck, host.collection) : [];
  return (
    <>
      {game === 'nimbrel' && <DeckPicker collection={host.collection} deck={deck} change={setDeck} />}
      {game === 'nimbrel' && deck === OWN_DECK && (
        <SwitchRow
          label={t('cards.nimbrel.setup.ranked')}
          note={t(isGuest ? 'account.refusal.rankedNeedsAccount' : 'cards.nimbrel.setup.rankedWhy')}
          on={ranked && !isGuest}
          disabled={isGuest}
          onChange={setRanked}
        />
      )}
      {stakes}
      <Button
        main
        first
        disabled={game === 'nimbrel' && !isDeck(setup)}
        onPress={() => host.ready({ setup, gold: stake, ranked: ranked && deck === OWN_DECK, crown })}
      >
        {begin}
      </Button>
    </>
  );
}

// --- The game

function Game(props: {
  readonly host: PlayersTableHost;
  readonly state: TableState;
  readonly view: UnknownRecord;
}) {
  const { host, state, view } = props;
  const { seats, you, playing, due, end } = state;
  const names = seats.map((seat) => seat?.name ?? '');
  const own = you ?? 0;
  const mine = playing && you !== null && due.includes(you);
  const rival = seats.find((_, at) => at !== own) ?? null;
  const [left, setLeft] = useState(state.left);
  useEffect(() => {
    setLeft(state.left);
    const timer = setInterval(() => setLeft((seconds) => Math.max(0, seconds - 1)), 1000);
    return () => clearInterval(timer);
  }, [state]);
  const faceOf = (id: string | undefined) => {
    const look = id === undefined ? null : host.lookOf(id);
    return look && <Face race={look.race.toLowerCase()} gender={look.gender} face={look.face} />;
  };
  const again = (
    <Button main first onPress={() => host.unready()}>
      {t('cards.nimbrel.press.again')}
    </Button>
  );
  const result = end && gambitPotText(end, end.pot, names);
  const clock = key('rarezi.clock', { n: left });
  const isAwaited = playing && host.game === 'holdem' && view['turn'] !== null;
  const awaited = due.map((seat) => names[seat] ?? '').join(', ');
  return (
    <>
      <p class="plain" role="status">
        {you === null && playing && key('rarezi.next.watch', { a: names[0] ?? '', b: names[1] ?? '' })}{' '}
        {isAwaited && <b>{t(mine ? 'cards.table.yourTurn' : 'cards.table.theirTurn', { name: awaited })}</b>}{' '}
        {playing && host.game === 'holdem' && clock}
        {end && host.game !== 'holdem' && tableEndText(end, you, names)} {result}{' '}
        {end?.season && seasonText(host.game, end.season)}
      </p>
      {host.game === 'gambit' && (
        <>
          {end && again}
          <BattleBoard
            battle={readBattle(view)}
            crowns={crownsOf(state)}
            foe={rival?.name ?? ''}
            play={(action) => {
              host.act({ ...action });
              return null;
            }}
            result={result}
            clock={playing ? clock : null}
          />
        </>
      )}
      {host.game === 'nimbrel' && (
        <NimbrelTable
          view={view}
          names={[names[own] ?? '', rival?.name ?? '']}
          face={faceOf(rival?.id)}
          waits={!mine}
          committed={playing && !due.includes(1 - own)}
          clock={playing ? clock : ''}
          end={(lays) => host.act({ lays })}
          after={end && again}
        />
      )}
      {host.game === 'holdem' && (
        <HoldemTable
          view={view}
          names={names}
          faceOf={(at) => faceOf(seats[at]?.id)}
          mine={mine}
          act={host.act}
          after={end && again}
        />
      )}
    </>
  );
}

/** Revealed cards are shown one by one, also to spectators. */
function NimbrelTable(props: {
  readonly view: UnknownRecord;
  readonly names: readonly [string, string];
  readonly face: ReturnType<typeof Face> | null;
  readonly waits: boolean;
  readonly committed: boolean;
  readonly clock: string;
  end(lays: readonly (readonly [number, number])[]): void;
  readonly after: preact.ComponentChildren;
}) {
  const { view, names, face, waits, committed, clock, end, after } = props;
  const steps = (view['steps'] ?? []) as readonly NimbrelGame[];
  const game = view['game'] as NimbrelGame;
  const [step, setStep] = useState(0);
  const isNew = `${game.turn} ${steps.length} ${game.result?.how}`;
  useEffect(() => setStep(0), [isNew]);
  useEffect(() => {
    if (step >= steps.length) return;
    const timer = setTimeout(() => setStep(step + 1), REVEAL_MS);
    return () => clearTimeout(timer);
  }, [step, isNew]);
  const shown = steps[step];
  return (
    <NimbrelBoard
      game={shown ?? game}
      you={names[YOU]}
      foe={names[FOE]}
      face={face}
      waits={waits || shown !== undefined}
      committed={committed || shown !== undefined}
      clock={clock}
      end={end}
      after={after}
    />
  );
}

function HoldemTable(props: {
  readonly view: UnknownRecord;
  readonly names: readonly string[];
  faceOf(seat: number): preact.ComponentChildren;
  readonly mine: boolean;
  act(action: UnknownRecord): void;
  readonly after: preact.ComponentChildren;
}) {
  const { view, names, faceOf, mine, act, after } = props;
  const hand = view as unknown as Hand;
  // Seats in table order, starting with the player's.
  const order = view['order'] as readonly number[];
  const stacks = view['stacks'] as readonly number[];
  const said = (view['said'] ?? []) as readonly TablePlayer['said'][];
  const players = order.map(
    (seat, at): Pick<TablePlayer, 'name' | 'stack' | 'said'> => ({
      name: names[seat] ?? '',
      stack: stacks[at] ?? 0,
      said: said[at] ?? null,
    }),
  );
  return (
    <Felt hand={hand} players={players} faces={order.slice(1).map(faceOf)}>
      {hand.turn === null
        ? after ||
          (mine && (
            <Button main first onPress={() => act({})}>
              {t('cards.holdem.press.next')}
            </Button>
          ))
        : !hand.seats[YOU]!.folded && <Moves hand={hand} play={(move) => act({ move })} />}
    </Felt>
  );
}

// --- The season

function seasonText(
  game: TableGame,
  { kept, rating, change }: NonNullable<NonNullable<TableState['end']>['season']>,
): string {
  const args = { rating, change: change > 0 ? `+${change}` : String(change) };
  return game === 'gambit' ? key(`season.${kept}`, args) : t(`cards.nimbrel.season.${kept}`, args);
}

function SeasonBoard({ host }: { readonly host: PlayersTableHost }) {
  useChanges(host.changed);
  const { seat, game } = host;
  const { board, boardBusy } = seat;
  return (
    <>
      <ActionRow
        label={key(board ? 'rarezi.press.boardHide' : 'rarezi.press.board')}
        onPress={() => host.toggleBoard()}
      />
      {boardBusy && <p>{key('rarezi.board.reading')}</p>}
      {board && 'error' in board && (
        <p class="trouble">{game === 'gambit' ? key('rarezi.board.failed') : board.error}</p>
      )}
      {board && 'rows' in board && (
        <>
          <Section title={key('rarezi.board.head', { n: board.season })} />
          {game === 'gambit' && (
            <p class="plain">
              {board.champion === null
                ? `${key('rarezi.board.noChampion')} ${key('rarezi.board.needs', GRANDMASTER)}`
                : key('rarezi.board.champion', { name: board.champion })}
            </p>
          )}
          {board.rows.map((row) => (
            <p key={row.rank + row.name} class="plain">
              {key(row.mine ? 'rarezi.board.you' : 'rarezi.board.row', { ...row, mine: '' })}
            </p>
          ))}
          {!board.rows.some(({ mine }) => mine) && <p class="plain">{key('rarezi.board.youNone')}</p>}
        </>
      )}
    </>
  );
}
