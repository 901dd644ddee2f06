/** The board of the army game. The player selects a piece, then a lit cell or a ringed foe. */

import type { ComponentChildren } from 'preact';
import { useEffect, useRef, useState } from 'preact/hooks';
import { type Crown, DEFAULT_CROWNS, KING } from '../../rules/cards/gambit/army';
import {
  ACTIONS,
  type Action,
  type Battle,
  type Cell,
  COLS,
  type Event,
  type Fighter,
  fighterAt,
  groundAt,
  HAZARD_ROUNDS,
  HAZARDS,
  HEALS,
  MOVE,
  RANGE,
  type Refusal,
  ROWS,
  reachOf,
  type Side,
  strikesFrom,
} from '../../rules/cards/gambit/battle';
import { cardName } from '../../rules/cards/nimbrel/cardSet';
import { sentences } from '../../text/compose';
import { Face } from '../inventory/paperDoll';
import { Button } from '../parts/button';
import { Announced } from '../parts/notice';
import { focusFirst } from '../parts/window';
import { t } from '../words';
import { CardPicture } from './creatureCard';
import { foldSection } from './foldSection';
import './felt.css';
import './gambit.css';

/**
 * Each name serves both as the class of a cell and as the end of its text key, so a new kind of
 * ground needs a style and a text. Characters that are not listed count as floor where this is
 * read.
 */
const GROUND: Readonly<Record<string, string>> = { '.': 'floor', '#': 'wall', o: 'pillar', '~': 'water' };

/** Text keys of what each side has: for the player, then for the opponent. Spectators read both players' names. */
const CHIPS = {
  potions: ['cards.kingsGambit.chip.potionsMine', 'cards.kingsGambit.chip.potionsTheirs'],
  fallen: ['cards.kingsGambit.chip.fallenMine', 'cards.kingsGambit.chip.fallenTheirs'],
} as const;

type NameOf = (fighter: Fighter) => string;

/** How a battle has ended. */
export interface BattleEnd {
  /** Null if the game could not go on. */
  readonly winner: Side | null;
  /** The loser has given up, left, or run out of time. */
  readonly isForfeit: boolean;
  /** What happened to the stakes, and what else there is to say. */
  readonly text: string;
}

/**
 * Side 0 is the player and side 1 the opponent, and `names` and `crowns` are indexed by side. The
 * board does not change the battle itself: a press becomes an action for `play`, and the result
 * arrives as a new `battle` prop. Local state holds only the selection, the message, the cell
 * being described and what is unfolded or armed.
 */
export function BattleBoard(props: {
  readonly battle: Battle;
  /** The player's crown, then the opponent's. */
  readonly crowns?: readonly [Crown, Crown];
  /** The player and the opponent; for spectators, both players. */
  readonly names: readonly [string, string];
  /** The player looks on at a battle of others. */
  readonly watches?: boolean;
  /** Carries out the action, or returns why it is not allowed. */
  play(action: Action): Refusal | null;
  /** The end of the turn was sent, and the table has not answered yet. */
  readonly ending?: boolean;
  /** Null until the stakes are settled. */
  readonly end: BattleEnd | null;
  /** Time left in this turn, if turns are timed. */
  readonly clock?: string | null;
  /** The gold that is lost by giving up. */
  readonly stake: number;
  giveUp(): void;
  /** Buttons shown after the battle. */
  readonly after: ComponentChildren;
}) {
  const { battle, crowns = DEFAULT_CROWNS, names, watches = false, play, ending = false } = props;
  const { end, clock, stake, giveUp, after } = props;
  // The id of the selected fighter, not the fighter itself, so that the selection survives a new
  // battle object.
  const [chosen, choose] = useState<number | null>(null);
  const [message, setMessage] = useState<string | null>(null);
  // The cell is kept and not its text, so that the description follows the battle while the focus
  // stays in place.
  const [shown, show] = useState<Cell | null>(null);
  const [unfolded, unfold] = useState(false);
  // True after the first press on giving up. Only a second press calls `giveUp`.
  const [isArmed, arm] = useState(false);
  const body = useRef<HTMLDivElement>(null);
  const { turn, actions, round, winner, potions } = battle;
  // There are two signs of the end: `winner` comes from the battle, while `end` also covers a
  // forfeit or a game that could not go on. Either one stops play.
  const isOver = winner !== null || end !== null;
  // Guards everything the player can do. It is false for spectators even in the turn of side 0.
  const mine = turn === 0 && !isOver && !watches;
  const [, foe] = names;
  // Looked up at each render, so a selected piece that is no longer among the fighters becomes
  // null without any clearing. The check of the side keeps a foe from ever being the selected
  // piece.
  const piece = battle.fighters.find(({ id, side }) => id === chosen && side === 0) ?? null;
  const reach = mine && piece ? reachOf(battle, piece) : [];
  // The king is recognised by identity, so his fighter must hold the very `KING` object and not a
  // copy; a copy would be named like a card.
  const nameOf: NameOf = ({ unit, side }) =>
    unit === KING ? t('cards.kingsGambit.king.short', { name: crowns[side].king }) : cardName(unit.id);
  // A refusal becomes a message with the names filled in, and a null one clears the message. Only
  // attacks have a target; for other actions its name is an empty string.
  const act = (action: Action) => {
    const refusal = play(action);
    const target = 'target' in action && battle.fighters.find(({ id }) => id === action.target);
    const name = (fighter: Fighter | false | null | undefined) => (fighter ? nameOf(fighter) : '');
    setMessage(
      refusal && t(`cards.kingsGambit.refuse.${refusal}`, { piece: name(piece), target: name(target) }),
    );
  };
  // Moves the focus when the turn passes or the battle ends, but not after each action, which
  // would tear it away from the cell just pressed. Comparing `end` with null avoids another move
  // when only the object is replaced.
  useEffect(() => focusFirst(body.current), [mine, isOver, end !== null]);
  // Arming must not outlast the turn, or a single press much later would give up the battle. A
  // refusal from the turn before would also no longer apply.
  useEffect(() => {
    arm(false);
    setMessage(null);
  }, [turn, isOver]);
  // The general refusals come first, so that nothing can be selected out of turn. An own piece is
  // always a selection, and pressing it again deselects it. With a piece selected, any other
  // fighter is attacked and an empty cell is moved to; whether that is allowed is left to `play`.
  const press = (cell: Cell, fighter: Fighter | undefined) => {
    if (watches) return;
    if (isOver) setMessage(t('cards.kingsGambit.refuse.over'));
    else if (!mine) setMessage(t('cards.kingsGambit.refuse.turn'));
    else if (ending) setMessage(t('cards.kingsGambit.refuse.ending'));
    else if (fighter?.side === 0) {
      choose(fighter.id === chosen ? null : fighter.id);
      setMessage(null);
    } else if (!piece) setMessage(t('cards.kingsGambit.refuse.piece'));
    else if (fighter) act({ type: 'attack', piece: piece.id, target: fighter.id });
    else act({ type: 'move', piece: piece.id, ...cell });
  };
  // The order matters: a settled end hides all else, and a decided battle without settled stakes
  // comes next. For spectators `mine` is always false, so they must be dealt with before that
  // check.
  const next = () => {
    if (end) return resultText(end.text);
    if (winner !== null) return t('cards.kingsGambit.next.decided');
    if (watches) return t('cards.kingsGambit.rarezi.next.watch', { a: names[0], b: names[1] });
    if (!mine) return t('cards.kingsGambit.next.theirTurn', { name: foe });
    if (ending) return t('cards.kingsGambit.next.ending');
    if (piece) return t('cards.kingsGambit.next.piece');
    // The last round of each hazard period has its own hint: with a period of 3, these are rounds
    // 3, 6 and 9.
    return t(
      round % HAZARD_ROUNDS === 0 ? 'cards.kingsGambit.next.warnings' : 'cards.kingsGambit.next.yourTurn',
      { n: actions },
    );
  };
  // Names the fallen king before the text about the stakes. After a forfeit no king has fallen;
  // the side then defaults to 0 only so that the lookup works, and the sentence is left out.
  const resultText = (text: string) => {
    const fallen = battle.log.map(fallenIn).find((fighter) => fighter?.unit === KING);
    const { king, land } = crowns[fallen?.side ?? 0];
    return sentences(fallen && t('cards.kingsGambit.result.kingFalls', { name: king, crown: land }), text);
  };
  // A void game has no winner to look up, so it goes first. A forfeit changes the heading only
  // when the player has lost.
  const headingOf = ({ winner: won, isForfeit }: BattleEnd) => {
    if (won === null) return t('cards.kingsGambit.result.void');
    if (watches) return t('cards.kingsGambit.rarezi.watchWin', { name: names[won] });
    if (won === 0) return t('cards.kingsGambit.result.win');
    return t(isForfeit ? 'cards.kingsGambit.result.loseForfeit' : 'cards.kingsGambit.result.lose');
  };
  // Losses per side, counted from the whole log, since a fighter may no longer be on the board to
  // be counted.
  const fallen = [0, 1].map(
    (side) => battle.log.filter((event) => fallenIn(event)?.side === side).length,
  ) as [number, number];
  // Ends of turns are passed over, so that the opponent's last deed stays marked when the player's
  // turn begins.
  const last = battle.log.findLast((event) => event.what !== 'end');
  // Marks the place of the acting piece and, after a strike, that of its target too, using the
  // positions held in the event.
  const isTouched = (cell: Cell): boolean =>
    [last?.by, last?.what === 'strike' && last.target].some(
      (one) => one && one.col === cell.col && one.row === cell.row,
    );
  // What a potion would really give: if it heals 5, a piece with 8 of 10 health gets 2. At 0 the
  // button for drinking is not shown.
  const healed = piece ? Math.min(HEALS, piece.unit.health - piece.health) : 0;
  // True for a foe that the selected piece can strike from where it stands, and only in the
  // player's turn.
  const isStruck = (fighter: Fighter | undefined): boolean =>
    mine && piece !== null && fighter?.side === 1 && strikesFrom(battle, piece.unit, piece, fighter);
  // Serves as the label of the cell and as the text in the info section. The first match decides:
  // a fighter, then a hazard, then a warning, and last the bare ground, which may carry the hint
  // that the piece can move there.
  const cellText = (cell: Cell): string => {
    const at = ({ col, row }: Cell) => col === cell.col && row === cell.row;
    const fighter = fighterAt(battle, cell);
    if (fighter) {
      const strike = t('cards.kingsGambit.press.strike', { name: nameOf(fighter) });
      const about = fighterText(battle, fighter, nameOf, names, watches);
      return isStruck(fighter) ? sentences(strike, about) : about;
    }
    const hazard = battle.hazards.find(at);
    if (hazard)
      return t('cards.kingsGambit.cell.hazard', {
        kind: t(`cards.kingsGambit.hazard.${hazard.kind}`),
        damage: HAZARDS[hazard.kind],
      });
    const warning = battle.warnings.find(at);
    if (warning) {
      // Rounds up to the end of the current hazard period: with a period of 3, rounds 4, 5 and 6
      // all give 6.
      const turns = Math.ceil(round / HAZARD_ROUNDS) * HAZARD_ROUNDS;
      return t('cards.kingsGambit.cell.warning', { kind: warning.kind, round: turns });
    }
    const what = t(`cards.kingsGambit.cell.${GROUND[groundAt(battle, cell)] ?? 'floor'}`);
    return reach.some(at) ? sentences(t('cards.kingsGambit.press.moveHere'), what) : what;
  };
  // Row by row from the top left: on a board 7 cells wide, index 9 is column 2 of row 1. The index
  // can serve as the key because the cells never change places.
  const cells = Array.from({ length: COLS * ROWS }, (_, index) => {
    const cell = { col: index % COLS, row: Math.floor(index / COLS) };
    const at = ({ col, row }: Cell) => col === cell.col && row === cell.row;
    const fighter = fighterAt(battle, cell);
    const hazard = battle.hazards.find(at);
    const classes = [
      'choosable cell',
      GROUND[groundAt(battle, cell)] ?? 'floor',
      hazard && `hazard ${hazard.kind}`,
      battle.warnings.some(at) && 'warning',
      reach.some(at) && 'lit',
      isStruck(fighter) && 'ringed',
      fighter && (fighter.side === 0 ? 'mine' : 'theirs'),
      fighter && fighter.id === chosen && 'chosen',
      isTouched(cell) && 'touched',
    ];
    return (
      <button
        key={index}
        type="button"
        class={classes.filter(Boolean).join(' ')}
        data-first={mine && fighter?.side === 0 && fighter.unit === KING ? '' : undefined}
        aria-label={cellText(cell)}
        onFocus={() => show(cell)}
        onClick={() => press(cell, fighter)}
      >
        {fighter && (
          <>
            {fighter.unit === KING ? (
              <Face gender="male" {...crowns[fighter.side]} />
            ) : (
              <CardPicture id={fighter.unit.id} />
            )}
            <span class="health">{fighter.health}</span>
          </>
        )}
      </button>
    );
  });
  // For spectators the turn of side 0 is also described as somebody else's, with that player's
  // name.
  const title = () => {
    const name = names[turn];
    return t(turn === 0 && !watches ? 'cards.kingsGambit.title.mine' : 'cards.kingsGambit.title.theirs', {
      round,
      name,
    });
  };
  // The first wording is used only for side 0 when the player takes part; otherwise the second one
  // names the owner.
  const chip = (lines: readonly [string, string], side: number, n: number) => (
    <span key={side}>{t(lines[watches || side === 1 ? 1 : 0], { n, name: names[side]! })}</span>
  );
  return (
    <div class="gambit at-table" ref={body}>
      <div class="board">{cells}</div>
      <div class="beside">
        <div class={mine ? 'next mine' : 'next'}>
          {end ? <h3>{headingOf(end)}</h3> : <b>{title()}</b>} <Announced text={next()} />
        </div>
        {end && <div class="buttons">{after}</div>}
        {!isOver && (
          <p class="chips">
            <span>
              {mine
                ? t('cards.kingsGambit.turn.actions', { n: actions, max: ACTIONS })
                : t('cards.kingsGambit.turn.actionsOf', { name: names[turn], n: actions, max: ACTIONS })}
            </span>
            {clock && <b>{clock}</b>}
            {potions.map((n, side) => chip(CHIPS.potions, side, n))}
            {fallen.map((n, side) => n > 0 && chip(CHIPS.fallen, side, n))}
          </p>
        )}
        {!isOver && !watches && (
          <div class="buttons">
            <Button main disabled={!mine || ending} onPress={() => act({ type: 'end' })}>
              {t('cards.kingsGambit.press.endTurn')}
            </Button>
            {piece && healed > 0 && (
              <Button
                disabled={!mine || potions[0] === 0}
                onPress={() => act({ type: 'potion', piece: piece.id })}
              >
                {t('cards.kingsGambit.press.drink', { piece: nameOf(piece), healed })}
              </Button>
            )}
          </div>
        )}
        {message && (
          <p class="trouble">
            <Announced text={message} />
          </p>
        )}
        <p class="log">
          <Announced text={logText(battle, nameOf, names, watches, end)} />
        </p>
        <section class="info" aria-label={t('cards.kingsGambit.head.info')}>
          {shown && cellText(shown)}
        </section>
        {foldSection((_, open) => unfold(open))(
          'armies',
          t('cards.kingsGambit.head.armies'),
          unfolded,
          <Armies battle={battle} nameOf={nameOf} />,
        )}
        {!isOver && !watches && (
          <div class="buttons">
            <Button onPress={() => (isArmed ? giveUp() : arm(true))} ignoresDoublePress={isArmed}>
              {isArmed
                ? t('cards.kingsGambit.press.armed')
                : stake > 0
                  ? t('cards.kingsGambit.press.forfeit', { stake })
                  : t('cards.kingsGambit.press.forfeitFun')}
            </Button>
          </div>
        )}
      </div>
    </div>
  );
}

/** Lists the surviving fighters of both sides, the player's first. */
const Armies = ({ battle, nameOf }: { readonly battle: Battle; readonly nameOf: NameOf }) => (
  <div class="armies">
    {([0, 1] as const).map((side) => (
      <ul key={side}>
        {battle.fighters
          .filter((fighter) => fighter.side === side)
          .map((fighter) => (
            <li key={fighter.id}>
              {nameOf(fighter)}
              <span>
                {t('cards.kingsGambit.armies.health', { hp: fighter.health, max: fighter.unit.health })}
              </span>
            </li>
          ))}
      </ul>
    ))}
  </div>
);

/**
 * Describes one fighter. Foes in reach are listed only for the player's own pieces, and a king
 * gets a closing line that depends on whose he is.
 */
function fighterText(
  battle: Battle,
  fighter: Fighter,
  nameOf: NameOf,
  names: readonly [string, string],
  watches: boolean,
): string {
  const { unit, side, health } = fighter;
  const isMine = side === 0 && !watches;
  const args = { name: nameOf(fighter), regular: names[side] };
  const { level, attack, reach } = unit;
  // Measured from where the fighter stands now, without counting what it could reach after a move.
  const targets = battle.fighters.filter(
    (other) => other.side !== side && strikesFrom(battle, unit, fighter, other),
  );
  return sentences(
    t(isMine ? 'cards.kingsGambit.info.mine' : 'cards.kingsGambit.info.theirs', args),
    t('cards.kingsGambit.info.health', { hp: health, max: unit.health }),
    t(`cards.kingsGambit.info.${reach}`, { level, attack, range: RANGE }),
    t('cards.kingsGambit.info.moves', { move: MOVE }),
    isMine && t('cards.kingsGambit.info.foes', { n: targets.length, names: targets.map(nameOf) }),
    unit === KING && isMine && t('cards.kingsGambit.info.kingMine'),
    unit === KING && !isMine && t('cards.kingsGambit.info.kingTheirs', { name: names[side] }),
  );
}

/** The number of latest events that are listed under the board. */
const LOG_LINES = 3;

/** The latest events, and who has won in the end. */
function logText(
  battle: Battle,
  nameOf: NameOf,
  names: readonly [string, string],
  watches: boolean,
  end: BattleEnd | null,
): string {
  const { log, layout, round, turn, actions } = battle;
  const [, name] = names;
  // Before the first event the layout is described instead. A game that ended without any event
  // skips this and still gets its closing line.
  if (log.length === 0 && !end)
    return t('cards.kingsGambit.log.game', { layout: t(`cards.kingsGambit.layout.${layout}`) });
  // With 5 events this takes the last 3 in their order; a shorter log is taken whole.
  const lines = log.slice(-LOG_LINES).map((event) => eventText(event, nameOf, names, watches));
  if (!end) {
    const isMine = turn === 0 && !watches;
    const begins = t(isMine ? 'cards.kingsGambit.log.turnMine' : 'cards.kingsGambit.log.turnTheirs', {
      round,
      name: names[turn],
    });
    // A full number of actions means that nothing has been spent in this turn, so its beginning is
    // still news. After the first action, that line and the news of the ground disappear.
    return sentences(...lines, ...(actions === ACTIONS ? [begins, ...groundNews(battle)] : []));
  }
  const { winner, isForfeit } = end;
  if (winner === null) return sentences(...lines, t('cards.kingsGambit.log.void'));
  const isWon = winner === 0 && !watches;
  // Names the loser: side 1 if side 0 has won, and side 0 otherwise. A player who has lost is
  // addressed without a name. The text is used only after a forfeit.
  const gaveUp =
    winner === 0 || watches
      ? t('cards.kingsGambit.log.forfeitTheirs', { name: names[winner === 0 ? 1 : 0] })
      : t('cards.kingsGambit.log.forfeit');
  return sentences(
    ...lines,
    isForfeit && gaveUp,
    isWon
      ? t('cards.kingsGambit.log.won')
      : t('cards.kingsGambit.log.lost', { name: watches ? names[winner] : name }),
  );
}

/** In rounds in which warnings become hazards: the hazards now active, and the next warnings. */
function groundNews({ round, hazards, warnings }: Battle): readonly string[] {
  // With a period of 3 there is news in rounds 4, 7 and 10. Round 1 would match the remainder too,
  // but no period has passed by then.
  if (round === 1 || round % HAZARD_ROUNDS !== 1) return [];
  // One line for each kind: two warnings of one kind and one of another give two lines, with the
  // counts 2 and 1.
  const coming = [...new Set(warnings.map(({ kind }) => kind))].map((kind) =>
    t('cards.kingsGambit.log.warning', { kind, n: warnings.filter((one) => one.kind === kind).length }),
  );
  return [
    ...(hazards.length > 0 ? [t('cards.kingsGambit.log.armed', { n: hazards.length })] : []),
    ...coming,
  ];
}

/** Text keys of each event: for the player's side, then for the opponent's. */
const LINES = {
  end: ['cards.kingsGambit.log.endMine', 'cards.kingsGambit.log.endTheirs'],
  late: ['cards.kingsGambit.log.timeoutMine', 'cards.kingsGambit.log.timeoutTheirs'],
  move: ['cards.kingsGambit.log.moveMine', 'cards.kingsGambit.log.moveTheirs'],
  potion: ['cards.kingsGambit.log.potionMine', 'cards.kingsGambit.log.potionTheirs'],
  hazard: ['cards.kingsGambit.log.hazardMine', 'cards.kingsGambit.log.hazardTheirs'],
  hazardKill: ['cards.kingsGambit.log.hazardKillMine', 'cards.kingsGambit.log.hazardKillTheirs'],
  strike: ['cards.kingsGambit.log.strikeMine', 'cards.kingsGambit.log.strikeTheirs'],
  shot: ['cards.kingsGambit.log.shotMine', 'cards.kingsGambit.log.shotTheirs'],
  kill: ['cards.kingsGambit.log.killMine', 'cards.kingsGambit.log.killTheirs'],
} as const;

/**
 * The fighter that fell in this event, or null. In a hazard it is the one the event is about, in a
 * strike it is the target and not the attacker.
 */
const fallenIn = (event: Event): Fighter | null => {
  if (event.what === 'hazard' && event.falls) return event.by;
  return event.what === 'strike' && event.falls ? event.target : null;
};

function eventText(event: Event, nameOf: NameOf, names: readonly [string, string], watches: boolean): string {
  /** For spectators, both sides are somebody else's. */
  const lineOf = (lines: readonly [string, string], side: Side) => lines[watches ? 1 : side];
  // Must come first, as the end of a turn has a side but no acting piece, and the lines below read
  // `by`.
  if (event.what === 'end')
    return t(lineOf(LINES[event.late ? 'late' : 'end'], event.side), { name: names[event.side] });
  const { by } = event;
  const piece = nameOf(by);
  const name = names[by.side];
  // There is no default, so a new kind of event needs its own case here or it would yield no text.
  switch (event.what) {
    case 'move':
      return t(lineOf(LINES.move, by.side), { piece, name });
    case 'potion':
      return t(lineOf(LINES.potion, by.side), { piece, name, healed: event.healed });
    case 'hazard': {
      const { kind, damage, falls } = event;
      return t(lineOf(LINES[falls ? 'hazardKill' : 'hazard'], by.side), { piece, name, kind, damage });
    }
    case 'strike': {
      const { target, damage, falls } = event;
      // A deadly hit reads the same from near and far, so the reach matters only if the target
      // survives.
      const way = falls ? 'kill' : by.unit.reach === 'ranged' ? 'shot' : 'strike';
      const args = { piece, name, target: nameOf(target), damage };
      // Strikes seen by spectators have texts of their own, whereas the other events reuse the
      // opponent's wording.
      return watches ? t(`cards.table.watch.${way}`, args) : t(LINES[way][by.side], args);
    }
  }
}
