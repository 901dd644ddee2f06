/** The army game against a computer opponent: setup, army and battle. */

import { useEffect, useState } from 'preact/hooks';
import { pick } from '../../core/random';
import { autoFill, CROWNS, type Crown, OWN_ARMY } from '../../rules/cards/gambit/army';
import { type Action, type Battle, dealBattle, playAction } from '../../rules/cards/gambit/battle';
import { chooseNpcAction } from '../../rules/cards/gambit/regular';
import { messageBox, say } from '../notify';
import { Button } from '../parts/button';
import { ChoiceRow } from '../parts/rows';
import { useChanges } from '../parts/useChanges';
import { Window } from '../parts/window';
import { showWindow } from '../parts/windowStack';
import { playUiSound } from '../skin/uiSounds';
import { t } from '../words';
import { ArmyPicker, CrownRow } from './armyPicker';
import { BattleBoard } from './battleBoard';
import { showGambitGuide } from './gambitGuide';
import type { GambitSetup } from './gambitSetup';
import type { Opponent } from './opponent';

/** Milliseconds between the opponent's actions. */
const ACTION_DELAY_MS = 800;

interface Game {
  readonly battle: Battle;
  /** The player's crown, then the opponent's. */
  readonly crowns: readonly [Crown, Crown];
  readonly foe: Opponent;
  /** 0 for fun. */
  readonly stake: number;
  /** Whether the stake has been paid. */
  settled: boolean;
}

/** Pays the stake once, when the battle is over or the player leaves. */
function settle(game: Game | null): void {
  if (!game || game.settled) return;
  game.settled = true;
  if (game.stake > 0) game.foe.settle(game.battle.winner === 0 ? game.stake : -game.stake);
}

export function showGambit(table: GambitSetup): void {
  let played: Game | null = null;
  const plays = (game: Game | null) => (played = game);
  showWindow(
    (close) => <Gambit table={table} plays={plays} close={close} />,
    () => settle(played),
  );
}

const key = (name: string, args?: Parameters<typeof t>[1]): string => t(`cards.kingsGambit.${name}`, args);

function Gambit(props: { readonly table: GambitSetup; plays(game: Game | null): void; close(): void }) {
  const { table, plays, close } = props;
  useChanges(table.changed);
  const { foe, stake: staked } = table;
  const [army, setArmy] = useState<readonly string[]>(() => autoFill([], OWN_ARMY.points, Math.random));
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
    if (game) table.lay(game.battle, game.crowns);
  });
  useEffect(() => {
    if (!game || game.battle.turn === 0 || game.battle.winner !== null) return;
    const { battle, foe: regular } = game;
    const timer = setTimeout(
      () => act(chooseNpcAction(battle, regular.blunders, Math.random)),
      ACTION_DELAY_MS,
    );
    return () => clearTimeout(timer);
  });
  const start = (against: Opponent) => {
    const { stake } = table;
    if (stake > 0) playUiSound('CoinsDrop');
    say(key(stake > 0 ? 'say.deal' : 'say.dealFun', { stake, name: against.name }));
    const armies = [army, autoFill([], against.points, Math.random)] as const;
    const battle = dealBattle(armies, [OWN_ARMY.potions, against.potions], Math.random);
    const others = CROWNS.filter((_, at) => at !== table.crown);
    const crowns = [CROWNS[table.crown]!, pick(Math.random, others)] as const;
    play({ battle, crowns, foe: against, stake, settled: false });
  };
  const chooseAnew = () => {
    play(null);
    table.chooseAnew();
  };
  const leave = () => {
    if (!game || game.settled) {
      if (game || table.phase === 'army') chooseAnew();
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
      chooseAnew();
    });
  };
  const title = game?.settled ? 'title.over' : !game && table.phase === 'army' ? 'title.army' : 'title.setup';
  return (
    <Window
      title={key(title)}
      size="large"
      onClose={leave}
      closeLabel={key(game && !game.settled ? 'press.stand' : 'press.back')}
      footer={
        <>
          <Button onPress={() => showGambitGuide()}>{key('guide.title')}</Button>
          {!game && foe && table.phase === 'setup' && (
            <Button main first onPress={() => table.chooseSetup('next')}>
              {key('press.next')}
            </Button>
          )}
          {game?.settled && (
            <>
              <Button onPress={() => play(null)}>{key('press.changeArmy')}</Button>
              <Button onPress={chooseAnew}>{key('press.otherRegular')}</Button>
            </>
          )}
          <b>{t('gear.gold', { gold: table.gold() })}</b>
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
      ) : !foe ? (
        <p class="message">{key('next.noRegular')}</p>
      ) : table.phase === 'setup' ? (
        <Setup table={table} foe={foe} />
      ) : (
        <ArmyPicker
          army={army}
          change={setArmy}
          begin={staked > 0 ? key('press.start', { stake: staked }) : key('press.startFun')}
          onBegin={() => start(foe)}
        />
      )}
    </Window>
  );
}

/** The choice of opponent, stake and king. */
function Setup({ table, foe }: { readonly table: GambitSetup; readonly foe: Opponent }) {
  const { regs, regular, stakes, stakeMult, stake, crown, said } = table;
  const { name } = foe;
  const advice = () => {
    if (stakes.length > 0) return key(stake > 0 ? 'next.chooseKing' : 'next.chooseStake');
    return foe.purse() < foe.stake
      ? key('next.forFun', { name })
      : key('next.short', { name, stake: foe.stake });
  };
  return (
    <>
      <p class="message" role="status">
        {said ? `${name}: “${said}”` : key('next.chooseRegular')} {advice()}
      </p>
      <ChoiceRow
        label={key('head.regulars')}
        note={regularText(foe)}
        value={regular}
        choices={regs.map((one, value) => ({ value, label: one.name }))}
        onChange={(value: number) => table.chooseSetup('regular', value)}
      />
      {stakes.length > 0 && (
        <ChoiceRow
          label={key('head.stake')}
          note={stake > 0 ? key('stake.what', { pay: stake * 2, stake, name }) : key('result.fun')}
          value={stakeMult ?? 0}
          choices={[
            { value: 0, label: key('words.forFun.term') },
            ...stakes.map((value) => ({
              value,
              label: key('stake.pick', { m: value, gold: foe.stake * value }),
            })),
          ]}
          onChange={(value: number) => table.chooseSetup('stake', value)}
        />
      )}
      <CrownRow crown={crown} change={(value) => table.chooseSetup('crown', value)} />
    </>
  );
}

const BARKS = {
  won: ['bark.won1', 'bark.won2', 'bark.won3'],
  lost: ['bark.lost1', 'bark.lost2', 'bark.lost3'],
} as const;

/** The gold won or lost, and the opponent's comment. */
function resultText({ battle, foe, stake }: Game): string {
  const hasWon = battle.winner === 0;
  const gold =
    stake === 0
      ? key('result.fun')
      : key(hasWon ? 'result.collect' : 'result.keeps', { stake, name: foe.name });
  // Each outcome has three comments; the number of rounds picks one.
  const bark = key(BARKS[hasWon ? 'lost' : 'won'][battle.round % 3]!);
  const spent =
    stake > 0 && foe.purse() < foe.stake ? ` ${key('result.nightSpent', { name: foe.name })}` : '';
  return `${gold} “${bark}”${spent}`;
}

function regularText({ tier, points, potions, blunders, stake, purse }: Opponent): string {
  const fields = key(blunders > 0 ? 'regular.fields' : 'regular.fieldsNever', {
    points,
    potions,
    pct: Math.round(blunders * 100),
  });
  const left = purse();
  const pays = [key('regular.least', { stake }), key('regular.nightLeft', { left })].join('. ');
  const plays = `${key(`tier.${tier}.name`)}: ${key(`tier.${tier}.blurb`)}`;
  return `${plays} ${fields}. ${left >= stake ? pays : key('regular.forFun')}.`;
}
