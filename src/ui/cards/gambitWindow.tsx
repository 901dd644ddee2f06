/** The army game: whom one challenges and for how much, the army, and the battle on the board. */

import { useEffect, useState } from 'preact/hooks';
import { pick } from '../../core/random';
import { autoFill, CROWNS, type Crown, KING, OWN_ARMY } from '../../rules/cards/gambit/army';
import { type Action, type Battle, dealBattle, playAction } from '../../rules/cards/gambit/battle';
import { regularActs } from '../../rules/cards/gambit/regular';
import { messageBox, say } from '../notify';
import { Button } from '../parts/button';
import { ActionRow, ChoiceRow, Section } from '../parts/rows';
import { Window } from '../parts/window';
import { showWindow } from '../parts/windowStack';
import { playUiSound } from '../skin/uiSounds';
import { t } from '../words';
import { ArmyPicker } from './armyPicker';
import { BattleBoard } from './battleBoard';
import { STAKES, showGambitGuide } from './gambitGuide';
import type { Opponent } from './opponent';

/** Milliseconds between the actions of a regular. */
const ACTS = 800;

interface Game {
  readonly battle: Battle;
  /** Whose king leads the player's army, and the regular's. */
  readonly crowns: readonly [Crown, Crown];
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

/** Shows those around what stands on the board. */
export type LayBattle = (battle: Battle, crowns?: readonly [Crown, Crown]) => void;

export function showGambit(company: readonly Opponent[], gold: () => number, lay: LayBattle): void {
  let played: Game | null = null;
  const plays = (game: Game | null) => (played = game);
  showWindow(
    (close) => <Gambit company={company} gold={gold} plays={plays} lay={lay} close={close} />,
    () => settle(played),
  );
}

const key = (name: string, args?: Parameters<typeof t>[1]): string => t(`cards.kingsGambit.${name}`, args);

function Gambit(props: {
  readonly company: readonly Opponent[];
  gold(): number;
  plays(game: Game | null): void;
  readonly lay: LayBattle;
  close(): void;
}) {
  const { company, gold, plays, lay, close } = props;
  const [foe, challenge] = useState<Opponent | null>(null);
  const [army, setArmy] = useState<readonly string[]>(() => autoFill([], OWN_ARMY.points, Math.random));
  const [crown, wear] = useState(0);
  const [game, setGame] = useState<Game | null>(null);
  const [, draw] = useState({});
  const play = (next: Game | null) => {
    plays(next);
    setGame(next);
  };
  const act = (action: Action) => {
    if (!game) return null;
    const refusal = playAction(game.battle, action, Math.random);
    if (game.battle.winner !== null) settle(game);
    draw({});
    return refusal;
  };
  useEffect(() => {
    if (game) lay(game.battle, game.crowns);
  });
  useEffect(() => {
    if (!game || game.battle.turn === 0 || game.battle.winner !== null) return;
    const { battle, foe: regular } = game;
    const timer = setTimeout(() => act(regularActs(battle, regular.blunders, Math.random)), ACTS);
    return () => clearTimeout(timer);
  });
  const start = (against: Opponent, stake: number) => {
    if (stake > 0) playUiSound('CoinsDrop');
    say(key(stake > 0 ? 'say.deal' : 'say.dealFun', { stake, name: against.name }));
    const armies = [army, autoFill([], against.points, Math.random)] as const;
    const battle = dealBattle(armies, [OWN_ARMY.potions, against.potions], Math.random);
    const others = CROWNS.filter((_, at) => at !== crown);
    const crowns = [CROWNS[crown]!, pick(Math.random, others)] as const;
    play({ battle, crowns, foe: against, stake, settled: false });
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
      stake > 0 ? key('press.standCost', { stake }) : key('press.forfeitFun'),
      key('press.cancel'),
    ];
    void messageBox(key('words.forfeit.meaning'), { buttons }).then((choice) => {
      if (choice !== 0) return;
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
      footer={
        <>
          <Button onPress={() => showGambitGuide()}>{key('guide.title')}</Button>
          {game?.settled && (
            <>
              <Button onPress={() => play(null)}>{key('press.changeArmy')}</Button>
              <Button
                onPress={() => {
                  play(null);
                  challenge(null);
                }}
              >
                {key('press.otherRegular')}
              </Button>
            </>
          )}
          <b>{t('gear.gold', { gold: gold() })}</b>
        </>
      }
    >
      {game ? (
        <BattleBoard
          battle={game.battle}
          crowns={game.crowns}
          foe={game.foe.name}
          play={act}
          result={game.settled ? resultText(game) : null}
        />
      ) : foe ? (
        <Army
          foe={foe}
          gold={gold()}
          army={army}
          change={setArmy}
          crown={crown}
          wear={wear}
          start={(stake) => start(foe, stake)}
        />
      ) : (
        <>
          <Section title={key('head.regulars')} />
          <p class="message">{key(company.length > 0 ? 'next.chooseRegular' : 'next.noRegular')}</p>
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

const BARKS = {
  won: ['bark.won1', 'bark.won2', 'bark.won3'],
  lost: ['bark.lost1', 'bark.lost2', 'bark.lost3'],
} as const;

/** What became of the gold, and what the regular has to say to it. */
function resultText({ battle, foe, stake }: Game): string {
  const hasWon = battle.winner === 0;
  const gold =
    stake === 0
      ? key('result.fun')
      : key(hasWon ? 'result.collect' : 'result.keeps', { stake, name: foe.name });
  // Of the three things to say, the one that belongs to this battle's end.
  const bark = key(BARKS[hasWon ? 'lost' : 'won'][battle.round % 3]!);
  const spent =
    stake > 0 && foe.purse() < foe.stake ? ` ${key('result.nightSpent', { name: foe.name })}` : '';
  return `${gold} “${bark}”${spent}`;
}

function regularText({ points, potions, blunders, stake, purse }: Opponent): string {
  const fields = key(blunders > 0 ? 'regular.fields' : 'regular.fieldsNever', {
    points,
    potions,
    pct: Math.round(blunders * 100),
  });
  const left = purse();
  const pays = [key('regular.least', { stake }), key('regular.nightLeft', { left })].join('. ');
  return `${fields}. ${left >= stake ? pays : key('regular.forFun')}.`;
}

function Army(props: {
  readonly foe: Opponent;
  readonly gold: number;
  readonly army: readonly string[];
  change(army: readonly string[]): void;
  readonly crown: number;
  wear(crown: number): void;
  start(stake: number): void;
}) {
  const { foe, gold, army, change, crown, wear, start } = props;
  const payable = STAKES.filter((times) => foe.stake * times <= Math.min(gold, foe.purse()));
  const [times, choose] = useState<number>(0);
  const stake = foe.stake * times;
  return (
    <ArmyPicker
      army={army}
      change={change}
      advice={key(payable.length > 0 ? 'next.chooseStake' : 'next.chooseKing')}
      begin={stake > 0 ? key('press.start', { stake }) : key('press.startFun')}
      onBegin={() => start(stake)}
    >
      <ChoiceRow
        label={key('head.crown')}
        note={key('king.line', { level: KING.level, hp: KING.health, attack: KING.attack })}
        value={crown}
        choices={CROWNS.map(({ king, land }, value) => ({
          value,
          label: key('king.name', { name: king, crown: land }),
        }))}
        onChange={wear}
      />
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
    </ArmyPicker>
  );
}
