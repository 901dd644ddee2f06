/** A game of cards: first what one plays for and with whom, then the table itself. */

import { useEffect, useRef, useState } from 'preact/hooks';
import { PERSON_LOOKS } from '../../core/codes/people';
import { PORTRAITS_ARCHIVE } from '../../core/codes/textures';
import type { Person } from '../../life/towns/resident';
import { type CardTable, YOU } from '../../rules/cards/cardTable';
import { handKind, handValue } from '../../rules/cards/deck';
import { COLS, ROWS } from '../../rules/cards/gambit/battle';
import { choicesOf, type Hand, type Move, potOf } from '../../rules/cards/holdem';
import { modEnabled } from '../../systems/settings/modSettings';
import { messageBox } from '../notify';
import { Button } from '../parts/button';
import { Picture } from '../parts/picture';
import { ActionRow, Section } from '../parts/rows';
import { focusFirst, Window } from '../parts/window';
import { showWindow } from '../parts/windowStack';
import { playUiSound } from '../skin/uiSounds';
import { t } from '../words';
import { showGambit } from './gambitWindow';
import { showNimbrel } from './nimbrelWindow';
import type { Opponent } from './opponent';
import { PlayingCard } from './playingCard';
import './cardTable.css';

export interface Seating {
  readonly table: CardTable;
  /** Of everyone but the player. */
  readonly faces: readonly Person[];
}

export interface CardsHost {
  readonly you: string;
  /** Else the gold on the table is only counted. */
  readonly forGold: boolean;
  gold(): number;
  offers(): readonly {
    readonly bigBlind: number;
    readonly with: readonly string[];
    /** Gold without which nobody sits down, and what the player would play with. */
    readonly least: number;
    readonly cost: number;
  }[];
  sit(bigBlind: number): Seating;
  readonly company: readonly Opponent[];
}

/** Milliseconds that a regular thinks. */
const THINKS = 850;

export function showCardTable(host: CardsHost): void {
  let seated: Seating | null = null;
  showWindow(
    (close) => <Cards host={host} sat={(seating) => (seated = seating)} close={close} />,
    // Whatever ends the game: the hand is played out, and everyone has what is theirs.
    () => seated?.table.playOut(),
  );
}

function Cards(props: { readonly host: CardsHost; sat(seating: Seating | null): void; close(): void }) {
  const { host, sat, close } = props;
  const [seating, setSeating] = useState<Seating | null>(null);
  const [, draw] = useState({});
  const sit = (next: Seating | null) => {
    sat(next);
    setSeating(next);
  };
  const { table } = seating ?? {};
  const leave = () => {
    const own = table?.hand.seats[YOU];
    const atStake = table && table.hand.turn !== null && own && !own.folded && own.paid > 0;
    if (!atStake) {
      close();
      return;
    }
    const buttons = [t('cards.holdem.press.stay'), t('cards.holdem.press.getUp')];
    void messageBox(t('cards.holdem.leaveSure', { gold: own.paid }), { buttons }).then((choice) => {
      if (choice === 1) close();
    });
  };
  return (
    <Window
      title={t('cards.holdem.title')}
      size="large"
      onClose={leave}
      closeLabel={t('cards.holdem.press.getUp')}
      footer={<b>{host.forGold ? t('gear.gold', { gold: host.gold() }) : t('cards.holdem.fun')}</b>}
    >
      {seating ? (
        <Table {...seating} changed={() => draw({})} back={() => sit(null)} />
      ) : (
        <Offers host={host} choose={(bigBlind) => sit(host.sit(bigBlind))} />
      )}
    </Window>
  );
}

function Offers({ host, choose }: { readonly host: CardsHost; choose(bigBlind: number): void }) {
  const offers = host.offers();
  if (offers.every(({ with: others }) => others.length === 0)) {
    return <p class="message">{t('cards.holdem.nobody')}</p>;
  }
  return (
    <>
      <p class="message">{t('cards.holdem.choose')}</p>
      {offers.map(({ bigBlind, with: others, least, cost }) => {
        const poor = host.gold() < least;
        const note = () => {
          if (others.length === 0) return t('cards.holdem.nobodySoRich');
          return poor
            ? t('cards.holdem.tooPoor', { gold: least })
            : t('cards.holdem.with', { names: others.join(', ') });
        };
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
      <ActionRow
        label={t('cards.nimbrel.play')}
        note={t('cards.nimbrel.playWhy')}
        onPress={() => showNimbrel(host.you, host.company)}
      />
      {modEnabled('kingsGambit') && (
        <>
          <Section title={t('cards.kingsGambit.title.setup')} />
          <ActionRow
            label={t('cards.kingsGambit.press.play')}
            note={t('cards.kingsGambit.what', { cols: COLS, rows: ROWS })}
            onPress={() => showGambit(host.company, host.gold)}
          />
        </>
      )}
    </>
  );
}

function Table({ table, faces, changed, back }: Seating & { changed(): void; back(): void }) {
  const body = useRef<HTMLDivElement>(null);
  const { hand, players } = table;
  const { turn } = hand;
  const own = hand.seats[YOU]!;
  const act = (does: () => void) => {
    does();
    changed();
  };
  useEffect(() => {
    if (turn === null || turn === YOU) {
      focusFirst(body.current);
      return;
    }
    const timer = setTimeout(() => act(() => table.regularPlays()), THINKS);
    return () => clearTimeout(timer);
  });
  useEffect(() => playUiSound('CoinsDrop'), [potOf(hand)]);
  const play = (move: Move) => act(() => table.move(move));
  return (
    <div class="card-table" ref={body}>
      <div class="felt">
        <ul class="regulars">
          {faces.map((face, at) => (
            <li key={at} class={seatClass(hand, at + 1)}>
              <h3>{players[at + 1]!.name}</h3>
              <Picture
                class="face"
                layers={[
                  { archive: PORTRAITS_ARCHIVE, record: PERSON_LOOKS.indexOf(face.look), coat: face.coat },
                ]}
              />
              {placeOf(table, at + 1)}
            </li>
          ))}
        </ul>
        <div class="board">
          <span class="hand">
            {Array.from({ length: 5 }, (_, at) =>
              hand.board[at] ? <PlayingCard key={at} card={hand.board[at]} /> : <i key={at} class="place" />,
            )}
          </span>
          <p class="pot" aria-live="polite">
            {turn === null ? resultText(table) : t('cards.holdem.pot', { gold: potOf(hand) })}
          </p>
        </div>
        <div class={`own ${seatClass(hand, YOU)}`}>
          {placeOf(table, YOU)}
          {!own.folded && hand.board.length > 0 && (
            <p class="kind">{t(`cards.holdem.kind.${handKind(handValue([...own.cards, ...hand.board]))}`)}</p>
          )}
        </div>
      </div>
      <div class="moves">
        {turn === null ? (
          <>
            {table.goesOn && (
              <Button main first onPress={() => act(() => table.next())}>
                {t('cards.holdem.press.next')}
              </Button>
            )}
            <Button first={!table.goesOn} onPress={back}>
              {t('cards.holdem.press.stakes')}
            </Button>
          </>
        ) : own.folded ? (
          <Button first onPress={() => act(() => table.playOut())}>
            {t('cards.holdem.press.skip')}
          </Button>
        ) : (
          <Moves hand={hand} play={play} />
        )}
      </div>
    </div>
  );
}

function Moves({ hand, play }: { readonly hand: Hand; play(move: Move): void }) {
  const waits = hand.turn !== YOU;
  const { call, raise } = choicesOf(hand, YOU);
  const { stack, bet } = hand.seats[YOU]!;
  // One raises a little, by the pot, or by everything one has.
  const steps = [hand.bet + potOf(hand) + call];
  const raises = raise
    ? [...new Set([raise.least, ...steps])].filter((to) => to >= raise.least && to < raise.most)
    : [];
  return (
    <>
      <Button disabled={waits} onPress={() => play('fold')}>
        {t('cards.holdem.press.fold')}
      </Button>
      <Button main first disabled={waits} onPress={() => play('call')}>
        {call === 0 ? t('cards.holdem.press.check') : t('cards.holdem.press.call', { gold: call })}
      </Button>
      {raises.map((to) => (
        <Button key={to} disabled={waits} onPress={() => play({ raiseTo: to })}>
          {t('cards.holdem.press.raise', { gold: to })}
        </Button>
      ))}
      {raise && (
        <Button disabled={waits} onPress={() => play({ raiseTo: raise.most })}>
          {t('cards.holdem.press.allIn', { gold: stack + bet })}
        </Button>
      )}
    </>
  );
}

function seatClass({ seats, turn, won }: Hand, seat: number): string {
  const { folded, paid } = seats[seat]!;
  if (folded) return 'out';
  if (turn === null) return (won[seat] ?? 0) > paid ? 'winner' : '';
  return turn === seat ? 'turn' : '';
}

/** Cards, gold and the last word of a seat: no component, which would not notice that the table changes in itself. */
function placeOf({ hand, players }: CardTable, seat: number) {
  const { cards, folded } = hand.seats[seat]!;
  const { said, stack } = players[seat]!;
  const shown = hand.turn === null && hand.seats.filter((other) => !other.folded).length > 1;
  const gold = hand.turn === null ? stack : hand.seats[seat]!.stack;
  return (
    <>
      <span class="hand">
        {cards.map((card, at) => (
          <PlayingCard key={at} card={seat === YOU || (shown && !folded) ? card : null} />
        ))}
      </span>
      <p class="stack">{t('trade.price', { gold })}</p>
      <p class="word">{said && t(`cards.holdem.said.${said.word}`, { gold: said.bet })}</p>
    </>
  );
}

function resultText({ hand, players }: CardTable): string {
  const { seats, won, board } = hand;
  const shown = seats.filter(({ folded }) => !folded).length > 1;
  return (
    seats
      .flatMap(({ paid, cards }, seat) => {
        const gold = won[seat]! - paid;
        if (gold <= 0) return [];
        const who = seat === YOU ? 'you' : 'other';
        const args = { name: players[seat]!.name, gold };
        if (!shown) return [t(`cards.holdem.won.${who}`, args)];
        const kind = t(`cards.holdem.kind.${handKind(handValue([...cards, ...board]))}`);
        return [t(`cards.holdem.won.${who}With`, { ...args, kind })];
      })
      .join(' ') || t('cards.holdem.won.nobody')
  );
}
