/** The army game: whom one challenges and for how much, the army, and the battle on the board. */

import { useRef, useState } from 'preact/hooks';
import {
  type ArmyRefusal,
  armyRefusal,
  autoFill,
  costOf,
  MOST_UNITS,
  OWN_ARMY,
  RECRUITS,
  type Unit,
} from '../../rules/cards/gambit/army';
import { type Battle, dealBattle, RANGE } from '../../rules/cards/gambit/battle';
import { cardName } from '../../rules/cards/nimbrel/cardSet';
import { messageBox } from '../notify';
import { Button } from '../parts/button';
import { ActionRow, ChoiceRow, Section, StepRow } from '../parts/rows';
import { Window } from '../parts/window';
import { showWindow } from '../parts/windowStack';
import { playUiSound } from '../skin/uiSounds';
import { t } from '../words';
import { BattleBoard } from './battleBoard';
import type { Opponent } from './opponent';

const STAKES = [1, 2, 4] as const;

interface Game {
  readonly battle: Battle;
  readonly foe: Opponent;
  /** 0 for fun. */
  readonly stake: number;
  /** The gold has changed hands. */
  settled: boolean;
}

/** Gold goes from one purse to the other once, when the battle is over or the player gives it up. */
function settle(game: Game | null): void {
  if (!game || game.settled) return;
  game.settled = true;
  if (game.stake > 0) game.foe.settle(game.battle.winner === 0 ? game.stake : -game.stake);
}

export function showGambit(company: readonly Opponent[], gold: () => number): void {
  let played: Game | null = null;
  showWindow(
    (close) => <Gambit company={company} gold={gold} plays={(game) => (played = game)} close={close} />,
    () => settle(played),
  );
}

const key = (name: string, args?: Parameters<typeof t>[1]): string => t(`cards.kingsGambit.${name}`, args);

function Gambit(props: {
  readonly company: readonly Opponent[];
  gold(): number;
  plays(game: Game | null): void;
  close(): void;
}) {
  const { company, gold, plays, close } = props;
  const [foe, challenge] = useState<Opponent | null>(null);
  const [army, setArmy] = useState<readonly string[]>(() => autoFill([], OWN_ARMY.points, Math.random));
  const [game, setGame] = useState<Game | null>(null);
  const [, draw] = useState({});
  const play = (next: Game | null) => {
    plays(next);
    setGame(next);
  };
  const start = (against: Opponent, stake: number) => {
    if (stake > 0) playUiSound('CoinsDrop');
    const armies = [army, autoFill([], against.points, Math.random)] as const;
    const battle = dealBattle(armies, [OWN_ARMY.potions, against.potions], Math.random);
    play({ battle, foe: against, stake, settled: false });
  };
  const leave = () => {
    if (!game || game.settled) {
      if (game) play(null);
      else if (foe) challenge(null);
      else close();
      return;
    }
    const { stake } = game;
    const buttons = [
      key('press.cancel'),
      stake > 0 ? key('press.standCost', { stake }) : key('press.forfeitFun'),
    ];
    void messageBox(key('words.forfeit.meaning'), { buttons }).then((choice) => {
      if (choice !== 1) return;
      settle(game);
      play(null);
    });
  };
  return (
    <Window
      title={key(game ? 'title.setup' : foe ? 'title.army' : 'title.setup')}
      size="large"
      onClose={leave}
      closeLabel={game && !game.settled ? key('press.stand') : t('chargen.back')}
      footer={<b>{t('gear.gold', { gold: gold() })}</b>}
    >
      {game ? (
        <BattleBoard
          battle={game.battle}
          foe={game.foe}
          changed={() => {
            if (game.battle.winner !== null) settle(game);
            draw({});
          }}
          result={game.settled ? resultText(game) : null}
        />
      ) : foe ? (
        <Army foe={foe} gold={gold()} army={army} change={setArmy} start={(stake) => start(foe, stake)} />
      ) : (
        <>
          <Section title={key('head.regulars')} />
          {company.map((one) => (
            <ActionRow
              key={one.name}
              label={one.name}
              note={regularText(one)}
              value={key(`tier.${one.tier}.name`)}
              onPress={() => challenge(one)}
            />
          ))}
        </>
      )}
    </Window>
  );
}

function resultText({ battle, foe, stake }: Game): string {
  if (stake === 0) return key('result.fun');
  return battle.winner === 0
    ? key('result.collect', { stake, name: foe.name })
    : key('result.keeps', { stake, name: foe.name });
}

function regularText({ points, potions, blunders, stake, purse }: Opponent): string {
  const fields = key(blunders > 0 ? 'regular.fields' : 'regular.fieldsNever', {
    points,
    potions,
    pct: Math.round(blunders * 100),
  });
  return `${fields}. ${purse() >= stake ? key('regular.least', { stake }) : key('regular.forFun')}.`;
}

function unitText({ level, health, attack, reach }: Unit): string {
  return key(`unit.${reach}`, { level, hp: health, attack, range: RANGE });
}

function Army(props: {
  readonly foe: Opponent;
  readonly gold: number;
  readonly army: readonly string[];
  change(army: readonly string[]): void;
  start(stake: number): void;
}) {
  const { foe, gold, army, change, start } = props;
  const payable = STAKES.filter((times) => foe.stake * times <= Math.min(gold, foe.purse()));
  const [times, choose] = useState<number>(0);
  const [said, say] = useState<string | null>(null);
  const list = useRef<HTMLDivElement>(null);
  const { points } = OWN_ARMY;
  const left = points - costOf(army);
  const refusal: ArmyRefusal | null = armyRefusal(army, points);
  const stake = foe.stake * times;
  const step = ({ id, cost }: Unit, by: 1 | -1) => {
    const name = cardName(id);
    const at = army.indexOf(id);
    if (by < 0) {
      if (at < 0) return;
      change(army.filter((_, index) => index !== at));
      say(key('army.left', { name }));
    } else if (army.length >= MOST_UNITS) say(key('army.full', { max: MOST_UNITS }));
    else if (cost > left) say(key('army.tooDear', { name, cost, left }));
    else {
      change([...army, id]);
      say(key('army.joined', { name }));
    }
  };
  return (
    <div class="gambit-army" ref={list}>
      <div class="gambit-moves">
        <b>{key('army.units', { n: army.length, max: MOST_UNITS })}</b>
        <b>{key('army.pointsLeft', { left, budget: points })}</b>
        <Button onPress={() => change([])}>{key('press.clear')}</Button>
        <Button onPress={() => change(autoFill(army, points, Math.random))}>{key('press.autofill')}</Button>
        <Button main first disabled={refusal !== null} onPress={() => start(stake)}>
          {stake > 0 ? key('press.start', { stake }) : key('press.startFun')}
        </Button>
      </div>
      <p aria-live="polite">{said ?? key('next.start')}</p>
      {payable.length > 0 && (
        <ChoiceRow
          label={key('head.stake')}
          note={stake > 0 ? key('stake.what', { pay: stake * 2, stake, name: foe.name }) : key('result.fun')}
          value={times}
          choices={[
            { value: 0, label: key('words.forFun.term') },
            ...payable.map((value) => ({
              value,
              label: key('stake.pick', { m: value, gold: foe.stake * value }),
            })),
          ]}
          onChange={(value: number) => choose(value)}
        />
      )}
      <Section title={key('head.grid')} />
      {RECRUITS.map((unit) => {
        const count = army.filter((id) => id === unit.id).length;
        return (
          <StepRow
            key={unit.id}
            label={`${cardName(unit.id)} - ${key('unit.cost', { cost: unit.cost })}`}
            note={unitText(unit)}
            value={count}
            text={`${count}`}
            onStep={(by) => step(unit, by)}
          />
        );
      })}
    </div>
  );
}
