/** The board of the army game: one chooses a piece, then a lit cell or a ringed foe. */

import { useEffect, useRef, useState } from 'preact/hooks';
import { foeArchive } from '../../core/codes/textures';
import { KING } from '../../rules/cards/gambit/army';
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
  playAction,
  RANGE,
  ROWS,
  reachOf,
  strikesFrom,
} from '../../rules/cards/gambit/battle';
import { regularActs } from '../../rules/cards/gambit/regular';
import { cardName } from '../../rules/cards/nimbrel/cardSet';
import { Button } from '../parts/button';
import { Picture } from '../parts/picture';
import { focusFirst } from '../parts/window';
import { t } from '../words';
import type { Opponent } from './opponent';
import './gambit.css';

/** Milliseconds between the actions of a regular. */
const ACTS = 800;

const GROUND: Readonly<Record<string, string>> = { '.': 'floor', '#': 'wall', o: 'pillar', '~': 'water' };

const key = (name: string, args?: Parameters<typeof t>[1]): string => t(`cards.kingsGambit.${name}`, args);

export function BattleBoard(props: {
  readonly battle: Battle;
  readonly foe: Opponent;
  changed(): void;
  /** What became of the stakes, once the battle is over. */
  readonly result: string | null;
}) {
  const { battle, foe, changed, result } = props;
  const [chosen, choose] = useState<number | null>(null);
  const [told, tell] = useState<string | null>(null);
  const board = useRef<HTMLDivElement>(null);
  const { turn, actions, round, winner, potions } = battle;
  const mine = turn === 0 && winner === null;
  const piece = battle.fighters.find(({ id, side }) => id === chosen && side === 0) ?? null;
  const reach = mine && piece ? reachOf(battle, piece) : [];
  const act = (action: Action) => {
    playAction(battle, action, Math.random);
    changed();
  };
  useEffect(() => {
    if (turn === 0 || winner !== null) return;
    const timer = setTimeout(() => act(regularActs(battle, foe.blunders, Math.random)), ACTS);
    return () => clearTimeout(timer);
  });
  useEffect(() => focusFirst(board.current), [mine]);
  const press = (cell: Cell, fighter: Fighter | undefined) => {
    if (!mine) return;
    if (fighter?.side === 0) choose(fighter.id === chosen ? null : fighter.id);
    else if (piece && fighter && strikesFrom(battle, piece.unit, piece, fighter))
      act({ type: 'attack', piece: piece.id, target: fighter.id });
    else if (piece && reach.some(({ col, row }) => col === cell.col && row === cell.row))
      act({ type: 'move', piece: piece.id, ...cell });
  };
  const next = () => {
    if (winner !== null) return `${key(winner === 0 ? 'result.win' : 'result.lose')}. ${result ?? ''}`;
    if (!mine) return key('next.theirTurn', { name: foe.name });
    if (piece) return key('next.piece');
    return key(round % HAZARD_ROUNDS === 0 ? 'next.warnings' : 'next.yourTurn', { n: actions });
  };
  const healed = piece ? Math.min(HEALS, piece.unit.health - piece.health) : 0;
  return (
    <div class="gambit">
      <div class="now">
        <p class="next">
          <b>{key(turn === 0 ? 'title.mine' : 'title.theirs', { round, name: foe.name })}</b> {next()}
        </p>
        <div class="gambit-moves">
          <span>{key('turn.actions', { n: mine ? actions : 0, max: ACTIONS })}</span>
          <span>{key('chip.potionsMine', { n: potions[0] })}</span>
          {piece && (
            <Button
              disabled={!mine || healed === 0 || potions[0] === 0}
              onPress={() => act({ type: 'potion', piece: piece.id })}
            >
              {key('press.drink', { piece: cardName(piece.unit.id), healed })}
            </Button>
          )}
          <Button main disabled={!mine} onPress={() => act({ type: 'end' })}>
            {key('press.endTurn')}
          </Button>
        </div>
      </div>
      <div class="board" ref={board}>
        {Array.from({ length: COLS * ROWS }, (_, index) => {
          const cell = { col: index % COLS, row: Math.floor(index / COLS) };
          const at = ({ col, row }: Cell) => col === cell.col && row === cell.row;
          const fighter = fighterAt(battle, cell);
          const ground = GROUND[groundAt(battle, cell)] ?? 'floor';
          const hazard = battle.hazards.find(at);
          const warning = battle.warnings.find(at);
          const struck =
            mine && piece && fighter?.side === 1 && strikesFrom(battle, piece.unit, piece, fighter);
          const classes = [
            'choosable cell',
            ground,
            hazard && `hazard ${hazard.kind}`,
            warning && 'warning',
            reach.some(at) && 'lit',
            struck && 'ringed',
            fighter && (fighter.side === 0 ? 'mine' : 'theirs'),
            fighter?.id === chosen && 'chosen',
          ];
          const text = () => {
            if (fighter) return fighterText(fighter, foe.name);
            if (hazard)
              return key('cell.hazard', { kind: key(`hazard.${hazard.kind}`), damage: HAZARDS[hazard.kind] });
            if (warning) {
              const turns = Math.ceil(round / HAZARD_ROUNDS) * HAZARD_ROUNDS;
              return key('cell.warning', { kind: warning.kind, round: turns });
            }
            return key(`cell.${ground}`);
          };
          return (
            <button
              key={index}
              type="button"
              class={classes.filter(Boolean).join(' ')}
              data-first={fighter?.side === 0 && fighter.unit === KING ? '' : undefined}
              aria-label={text()}
              onFocus={() => tell(text())}
              onClick={() => press(cell, fighter)}
            >
              {fighter && (
                <>
                  <Picture layers={[{ archive: foeArchive(fighter.unit.foe), record: 0 }]} />
                  <span class="health">{fighter.health}</span>
                </>
              )}
            </button>
          );
        })}
      </div>
      <p class="card-words">
        {battle.last
          ? eventText(battle.last, foe.name)
          : key('log.game', { layout: key(`layout.${battle.layout}`) })}
      </p>
      <p class="card-words">{told}</p>
    </div>
  );
}

function fighterText({ unit, side, health }: Fighter, regular: string): string {
  const name = cardName(unit.id);
  const whose = side === 0 ? key('info.mine', { name }) : key('info.theirs', { name, regular });
  const { level, attack, reach } = unit;
  const king =
    unit === KING ? ` ${key(side === 0 ? 'info.kingMine' : 'info.kingTheirs', { name: regular })}` : '';
  return `${whose}. ${key('info.health', { hp: health, max: unit.health })}. ${key(`unit.${reach}`, { level, hp: unit.health, attack, range: RANGE })}.${king}`;
}

function eventText(event: Event, name: string): string {
  const { by } = event;
  const whose = by.side === 0 ? 'Mine' : 'Theirs';
  const piece = cardName(by.unit.id);
  switch (event.what) {
    case 'move':
      return key(`log.move${whose}`, { piece, name });
    case 'potion':
      return key(`log.potion${whose}`, { piece, name, healed: event.healed });
    case 'hazard': {
      const { kind, damage, falls } = event;
      return key(`log.hazard${falls ? 'Kill' : ''}${whose}`, { piece, name, kind, damage });
    }
    case 'strike': {
      const way = event.falls ? 'kill' : by.unit.reach === 'ranged' ? 'shot' : 'strike';
      const target = cardName(event.target.unit.id);
      return key(`log.${way}${whose}`, { piece, name, target, damage: event.damage });
    }
  }
}
