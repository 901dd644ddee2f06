/** The board of the army game. The player selects a piece, then a lit cell or a ringed foe. */

import { useEffect, useRef, useState } from 'preact/hooks';
import { foeArchive } from '../../core/codes/textures';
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
  strikesFrom,
} from '../../rules/cards/gambit/battle';
import { cardName } from '../../rules/cards/nimbrel/cardSet';
import { Face } from '../inventory/paperDoll';
import { Button } from '../parts/button';
import { Picture } from '../parts/picture';
import { focusFirst } from '../parts/window';
import { t } from '../words';
import { foldSection } from './foldSection';
import './gambit.css';

const GROUND: Readonly<Record<string, string>> = { '.': 'floor', '#': 'wall', o: 'pillar', '~': 'water' };

const key = (name: string, args?: Parameters<typeof t>[1]): string => t(`cards.kingsGambit.${name}`, args);

type NameOf = (fighter: Fighter) => string;

export function BattleBoard(props: {
  readonly battle: Battle;
  /** The player's crown, then the opponent's. */
  readonly crowns?: readonly [Crown, Crown];
  /** The opponent's name. */
  readonly foe: string;
  /** Carries out the action, or returns why it is not allowed. */
  play(action: Action): Refusal | null;
  /** What happened to the stakes; null until the battle is over. */
  readonly result: string | null;
  /** Time left in this turn, if turns are timed. */
  readonly clock?: string | null;
}) {
  const { battle, crowns = DEFAULT_CROWNS, foe, play, result, clock } = props;
  const [chosen, choose] = useState<number | null>(null);
  const [message, setMessage] = useState<string | null>(null);
  const board = useRef<HTMLDivElement>(null);
  const [unfolded, unfold] = useState(false);
  const { turn, actions, round, winner, potions } = battle;
  // A player left the table, or the clock ended the battle: there is a result but no winner on the board.
  const isBrokenOff = result !== null && winner === null;
  const mine = turn === 0 && winner === null && !isBrokenOff;
  const piece = battle.fighters.find(({ id, side }) => id === chosen && side === 0) ?? null;
  const reach = mine && piece ? reachOf(battle, piece) : [];
  const nameOf: NameOf = ({ unit, side }) =>
    unit === KING ? key('king.short', { name: crowns[side].king }) : cardName(unit.id);
  const act = (action: Action) => {
    const refusal = play(action);
    if (refusal) {
      const target = 'target' in action && battle.fighters.find(({ id }) => id === action.target);
      const name = (fighter: Fighter | false | null | undefined) => (fighter ? nameOf(fighter) : '');
      setMessage(key(`refuse.${refusal}`, { piece: name(piece), target: name(target) }));
    }
  };
  useEffect(() => focusFirst(board.current), [mine, isBrokenOff]);
  const press = (cell: Cell, fighter: Fighter | undefined) => {
    if (!mine) setMessage(key(winner === null && !isBrokenOff ? 'refuse.turn' : 'refuse.over'));
    else if (fighter?.side === 0) choose(fighter.id === chosen ? null : fighter.id);
    else if (!piece) setMessage(key('refuse.piece'));
    else if (fighter) act({ type: 'attack', piece: piece.id, target: fighter.id });
    else act({ type: 'move', piece: piece.id, ...cell });
  };
  const next = () => {
    if (winner !== null) {
      const fallen = battle.log.map(fallenIn).find((fighter) => fighter?.unit === KING);
      const { king, land } = crowns[fallen?.side ?? 0];
      const falls = fallen ? `${key('result.kingFalls', { name: king, crown: land })} ` : '';
      return `${key(winner === 0 ? 'result.win' : 'result.lose')}. ${falls}${result ?? ''}`;
    }
    if (!mine) return key('next.theirTurn', { name: foe });
    if (piece) return key('next.piece');
    return key(round % HAZARD_ROUNDS === 0 ? 'next.warnings' : 'next.yourTurn', { n: actions });
  };
  const fallen = [0, 1].map(
    (side) => battle.log.filter((event) => fallenIn(event)?.side === side).length,
  ) as [number, number];
  const last = battle.log.findLast((event) => event.what !== 'end');
  const isTouched = (cell: Cell): boolean =>
    [last?.by, last?.what === 'strike' && last.target].some(
      (one) => one && one.col === cell.col && one.row === cell.row,
    );
  const healed = piece ? Math.min(HEALS, piece.unit.health - piece.health) : 0;
  return (
    <div class="gambit">
      <div class={mine ? 'now mine' : 'now'} hidden={isBrokenOff}>
        <p class="next">
          <b>{key(turn === 0 ? 'title.mine' : 'title.theirs', { round, name: foe })}</b> {next()}
        </p>
        <div class="gambit-moves">
          <span>
            {mine
              ? key('turn.actions', { n: actions, max: ACTIONS })
              : key('turn.actionsOf', { name: foe, n: actions, max: ACTIONS })}
          </span>
          {clock && <b>{clock}</b>}
          <span>{key('chip.potionsMine', { n: potions[0] })}</span>
          <span>{key('chip.potionsTheirs', { n: potions[1], name: foe })}</span>
          {fallen[0] > 0 && <span>{key('chip.fallenMine', { n: fallen[0] })}</span>}
          {fallen[1] > 0 && <span>{key('chip.fallenTheirs', { n: fallen[1], name: foe })}</span>}
          {piece && healed > 0 && (
            <Button
              disabled={!mine || potions[0] === 0}
              onPress={() => act({ type: 'potion', piece: piece.id })}
            >
              {key('press.drink', { piece: nameOf(piece), healed })}
            </Button>
          )}
          <Button main disabled={!mine} onPress={() => act({ type: 'end' })}>
            {key('press.endTurn')}
          </Button>
        </div>
      </div>
      <p class="card-words" aria-live="polite">
        {battle.log.length === 0
          ? key('log.game', { layout: key(`layout.${battle.layout}`) })
          : [
              ...battle.log.slice(-LOG_LINES).map((event) => eventText(event, nameOf, foe)),
              ...(winner === null && actions === ACTIONS
                ? [key(mine ? 'log.turnMine' : 'log.turnTheirs', { round, name: foe }), ...groundNews(battle)]
                : []),
            ].join(' ')}
      </p>
      <div class="board" ref={board}>
        {Array.from({ length: COLS * ROWS }, (_, index) => {
          const cell = { col: index % COLS, row: Math.floor(index / COLS) };
          const at = ({ col, row }: Cell) => col === cell.col && row === cell.row;
          const fighter = fighterAt(battle, cell);
          const ground = GROUND[groundAt(battle, cell)] ?? 'floor';
          const hazard = battle.hazards.find(at);
          const warning = battle.warnings.find(at);
          const isLit = reach.some(at);
          const struck =
            mine && piece && fighter?.side === 1 && strikesFrom(battle, piece.unit, piece, fighter);
          const classes = [
            'choosable cell',
            ground,
            hazard && `hazard ${hazard.kind}`,
            warning && 'warning',
            isLit && 'lit',
            struck && 'ringed',
            fighter && (fighter.side === 0 ? 'mine' : 'theirs'),
            fighter?.id === chosen && 'chosen',
            isTouched(cell) && 'touched',
          ];
          const text = () => {
            if (fighter) return fighterText(fighter, nameOf(fighter), foe);
            if (hazard)
              return key('cell.hazard', { kind: key(`hazard.${hazard.kind}`), damage: HAZARDS[hazard.kind] });
            if (warning) {
              const turns = Math.ceil(round / HAZARD_ROUNDS) * HAZARD_ROUNDS;
              return key('cell.warning', { kind: warning.kind, round: turns });
            }
            const what = key(`cell.${ground}`);
            return isLit ? `${key('press.moveHere')}. ${what}` : what;
          };
          return (
            <button
              key={index}
              type="button"
              class={classes.filter(Boolean).join(' ')}
              data-first={fighter?.side === 0 && fighter.unit === KING ? '' : undefined}
              aria-label={text()}
              onFocus={() => setMessage(text())}
              onClick={() => press(cell, fighter)}
            >
              {fighter && (
                <>
                  {fighter.unit === KING ? (
                    <Face gender="male" {...crowns[fighter.side]} />
                  ) : (
                    <Picture layers={[{ archive: foeArchive(fighter.unit.foe), record: 0 }]} />
                  )}
                  <span class="health">{fighter.health}</span>
                </>
              )}
            </button>
          );
        })}
      </div>
      <p class="card-words">{message}</p>
      {foldSection((_, open) => unfold(open))(
        'armies',
        key('head.armies'),
        unfolded,
        <Armies battle={battle} nameOf={nameOf} />,
      )}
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
              <span>{key('armies.health', { hp: fighter.health, max: fighter.unit.health })}</span>
            </li>
          ))}
      </ul>
    ))}
  </div>
);

function fighterText({ unit, side, health }: Fighter, name: string, regular: string): string {
  const whose = side === 0 ? key('info.mine', { name }) : key('info.theirs', { name, regular });
  const { level, attack, reach } = unit;
  const moves = side === 0 ? ` ${key('info.moves', { move: MOVE })}` : '';
  const king =
    unit === KING ? ` ${key(side === 0 ? 'info.kingMine' : 'info.kingTheirs', { name: regular })}` : '';
  return `${whose}. ${key('info.health', { hp: health, max: unit.health })}. ${key(`unit.${reach}`, { level, hp: unit.health, attack, range: RANGE })}.${moves}${king}`;
}

/** The number of latest events that are listed under the board. */
const LOG_LINES = 3;

/** In rounds in which warnings become hazards: the hazards now active, and the next warnings. */
function groundNews({ round, hazards, warnings }: Battle): readonly string[] {
  if (round === 1 || round % HAZARD_ROUNDS !== 1) return [];
  const coming = [...new Set(warnings.map(({ kind }) => kind))].map((kind) =>
    key('log.warning', { kind, n: warnings.filter((one) => one.kind === kind).length }),
  );
  return [...(hazards.length > 0 ? [key('log.armed', { n: hazards.length })] : []), ...coming];
}

/** Text keys of each event: for the player's side, then for the opponent's. */
const LINES = {
  end: ['log.endMine', 'log.endTheirs'],
  late: ['log.timeoutMine', 'log.timeoutTheirs'],
  move: ['log.moveMine', 'log.moveTheirs'],
  potion: ['log.potionMine', 'log.potionTheirs'],
  hazard: ['log.hazardMine', 'log.hazardTheirs'],
  hazardKill: ['log.hazardKillMine', 'log.hazardKillTheirs'],
  strike: ['log.strikeMine', 'log.strikeTheirs'],
  shot: ['log.shotMine', 'log.shotTheirs'],
  kill: ['log.killMine', 'log.killTheirs'],
} as const;

const fallenIn = (event: Event): Fighter | null => {
  if (event.what === 'hazard' && event.falls) return event.by;
  return event.what === 'strike' && event.falls ? event.target : null;
};

function eventText(event: Event, nameOf: NameOf, name: string): string {
  if (event.what === 'end') return key(LINES[event.late ? 'late' : 'end'][event.side], { name });
  const { by } = event;
  const piece = nameOf(by);
  switch (event.what) {
    case 'move':
      return key(LINES.move[by.side], { piece, name });
    case 'potion':
      return key(LINES.potion[by.side], { piece, name, healed: event.healed });
    case 'hazard': {
      const { kind, damage, falls } = event;
      return key(LINES[falls ? 'hazardKill' : 'hazard'][by.side], { piece, name, kind, damage });
    }
    case 'strike': {
      const way = event.falls ? 'kill' : by.unit.reach === 'ranged' ? 'shot' : 'strike';
      const target = nameOf(event.target);
      return key(LINES[way][by.side], { piece, name, target, damage: event.damage });
    }
  }
}
