/** The army game against a computer opponent: setup, army, battle and result. */

import { useEffect, useState } from 'preact/hooks';
import { pick } from '../../core/random';
import { autoFill, CROWNS, type Crown, OWN_ARMY } from '../../rules/cards/gambit/army';
import { type Action, type Battle, dealBattle, playAction } from '../../rules/cards/gambit/battle';
import { chooseNpcAction } from '../../rules/cards/gambit/regular';
import { labelled, quoted, sentences } from '../../text/compose';
import { messageBox, say } from '../notify';
import { Button } from '../parts/button';
import { ChoiceRow } from '../parts/choiceRow';
import { Announced } from '../parts/notice';
import { Section } from '../parts/rows';
import { useChanges } from '../parts/useChanges';
import { Window } from '../parts/window';
import { showWindow } from '../parts/windowStack';
import { playUiSound } from '../skin/uiSounds';
import { t } from '../words';
import { ArmyPicker, CrownRow } from './armyPicker';
import { BattleBoard, type BattleEnd } from './battleBoard';
import { showGambitGuide } from './gambitGuide';
import type { GambitSetup } from './gambitSetup';
import type { Opponent } from './opponent';
import { PersonFace } from './personFace';

/** Milliseconds between the opponent's actions. */
const ACTION_DELAY_MS = 800;

/**
 * One battle from the deal to its result. The same object stays in the state throughout:
 * playAction changes the battle in place and settle fills in the end, so neither is seen until
 * something redraws the window.
 */
interface Game {
  /** How many battles were fought before it. */
  readonly number: number;
  readonly battle: Battle;
  /** The player's crown, then the opponent's. */
  readonly crowns: readonly [Crown, Crown];
  readonly foe: Opponent;
  /** 0 for fun. */
  readonly stake: number;
  /** Null until the stake is paid. */
  end: BattleEnd | null;
}

/**
 * Gold changes hands only when a battle is won, lost or given up. If the window is closed otherwise, for example
 * because the world ends, nobody has lost anything. `playNimbrel` opens another game of the card table, and `getUp`
 * closes that table's window.
 */
export function showGambit(
  table: GambitSetup,
  you: string,
  playNimbrel: () => void,
  getUp: () => void,
): void {
  showWindow(
    (close) => <Gambit {...{ table, you, playNimbrel, getUp, close }} />,
    () => {
      table.staked = 0;
    },
  );
}

/**
 * Draws its pages from two sources: the table keeps opponent, stake, king and phase, while the
 * army and the current battle are kept here. A battle takes precedence over the phase, which stays
 * 'army' while it is fought.
 */
function Gambit(props: {
  readonly table: GambitSetup;
  readonly you: string;
  playNimbrel(): void;
  getUp(): void;
  close(): void;
}) {
  const { table, you, playNimbrel, getUp, close } = props;
  useChanges(table.changed);
  const { foe, stake: staked, crown } = table;
  // Filled at random once, when the window opens. The army then outlasts battles and changes of
  // opponent, until the player edits it.
  const [army, setArmy] = useState<readonly string[]>(() => autoFill([], OWN_ARMY.points, Math.random));
  const [game, setGame] = useState<Game | null>(null);
  const [, draw] = useState({});
  /** Pays the stake once. Without a winner on the board, the player has given up. */
  const settle = (over: Game) => {
    // A battle can be ended by a last action, by giving up on the board and by the answer to the
    // question in leave; the first one counts.
    if (over.end) return;
    const { battle, stake, foe: regular } = over;
    const hasWon = battle.winner === 0;
    if (stake > 0) regular.settle(hasWon ? stake : -stake);
    table.staked = 0;
    // Built after the stake is settled, because resultText looks at what the opponent has left in
    // the purse.
    over.end = { winner: hasWon ? 0 : 1, isForfeit: battle.winner === null, text: resultText(over, hasWon) };
    draw({});
  };
  // The board calls this for the player, the timer below for the opponent. The battle is settled
  // in the same step in which a winner appears, so that the redraw shows the last action together
  // with the result.
  const act = (action: Action) => {
    if (!game) return null;
    const refusal = playAction(game.battle, action, Math.random);
    if (game.battle.winner !== null) settle(game);
    draw({});
    return refusal;
  };
  // Without a list of dependencies this runs after every redraw. It has to: the battle is the same
  // object before and after an action, so a comparison would miss the change.
  useEffect(() => {
    if (game) table.lay(game.battle, game.crowns);
  });
  useEffect(() => {
    if (!game || game.battle.turn === 0 || game.end) return;
    const { battle, foe: regular } = game;
    // The action redraws, which runs this effect again; while the turn stays with the opponent,
    // the actions thus follow 800 ms apart.
    const timer = setTimeout(
      () => act(chooseNpcAction(battle, regular.blunders, Math.random)),
      ACTION_DELAY_MS,
    );
    // Any redraw before the delay is over cancels the pending action and starts the delay again,
    // so two actions cannot be pending. Closing the window cancels it too.
    return () => clearTimeout(timer);
  });
  const start = (against: Opponent) => {
    // mayBegin drops a stake that can no longer be paid. With a stake of 80 and 79 gold left it
    // refuses at a base stake of 20, since 20 and 40 are still possible, and the player is sent
    // back to choose.
    if (!table.mayBegin()) {
      chooseAnew();
      return;
    }
    // Read from the table, not from `staked` above, because mayBegin may have just set the stake
    // to 0.
    const { stake } = table;
    if (stake > 0) playUiSound('CoinsDrop');
    const { name } = against;
    say(
      stake > 0
        ? t('cards.kingsGambit.say.deal', { stake, name })
        : t('cards.kingsGambit.say.dealFun', { name }),
    );
    // The player's army is used again as it is; the opponent's is filled anew for each battle,
    // from that opponent's points.
    const armies = [army, autoFill([], against.points, Math.random)] as const;
    const battle = dealBattle(armies, [OWN_ARMY.potions, against.potions], Math.random);
    const others = CROWNS.filter((_, at) => at !== crown);
    const crowns = [CROWNS[crown]!, pick(Math.random, others)] as const;
    table.staked = stake;
    // The number is the board's key: a rematch goes from 1 to 2 and so gets a fresh board. After a
    // change of army it starts at 1 again, which does no harm, as the board was gone in between.
    setGame({ number: (game?.number ?? 0) + 1, battle, crowns, foe: against, stake, end: null });
  };
  // Clearing the game alone leads back to the army, since the phase is still 'army'. The table has
  // to go back to 'setup' as well.
  const chooseAnew = () => {
    setGame(null);
    table.chooseAnew();
  };
  const leave = () => {
    // Closing means three things: a step back from the army, leaving the table from the setup or
    // after a result, and a question during a battle.
    if (!game || game.end) {
      if (!game && table.phase === 'army') chooseAnew();
      else {
        close();
        getUp();
      }
      return;
    }
    const { stake } = game;
    const buttons = [
      stake > 0 ? t('cards.kingsGambit.press.standCost', { stake }) : t('cards.kingsGambit.press.forfeitFun'),
      t('cards.kingsGambit.press.cancel'),
    ];
    const question = stake > 0 ? t('cards.kingsGambit.words.forfeit.meaning') : t('cards.table.leaveSure');
    void messageBox(question, { buttons, destroys: true }).then((choice) => {
      // Only the first button gives up. The window stays open and shows the result; if the battle
      // was settled while the question was open, settle does nothing.
      if (choice === 0) settle(game);
    });
  };
  const isArmy = !game && table.phase === 'army';
  const title = () => {
    if (game?.end) return t('cards.kingsGambit.title.over');
    return t(isArmy ? 'cards.kingsGambit.title.army' : 'cards.kingsGambit.title.setup');
  };
  const closeLabel = () => {
    if (isArmy) return t('cards.kingsGambit.press.back');
    return t(game && !game.end ? 'cards.kingsGambit.press.stand' : 'cards.kingsGambit.press.leave');
  };
  // Both buttons skip getUp, so the window of the card table stays.
  const otherGames = (
    <>
      <Button onPress={close}>{t('cards.kingsGambit.press.holdem')}</Button>
      <Button
        onPress={() => {
          close();
          playNimbrel();
        }}
      >
        {t('cards.kingsGambit.press.nimbrel')}
      </Button>
    </>
  );
  return (
    <Window
      title={title()}
      size="large"
      page={game ? 'battle' : table.phase}
      onClose={leave}
      closeLabel={closeLabel()}
      footer={
        <>
          <Button onPress={() => showGambitGuide()}>{t('cards.kingsGambit.guide.title')}</Button>
          {!game && foe && table.phase === 'setup' && (
            <Button main first disabled={!table.canPlay} onPress={() => table.chooseSetup('next')}>
              {t('cards.kingsGambit.press.next')}
            </Button>
          )}
          <b>{t('gear.gold', { gold: table.gold() })}</b>
        </>
      }
    >
      {game ? (
        <BattleBoard
          key={game.number}
          battle={game.battle}
          crowns={game.crowns}
          names={[you, game.foe.name]}
          play={act}
          end={game.end}
          stake={game.stake}
          giveUp={() => settle(game)}
          after={
            <>
              <Button main first ignoresDoublePress onPress={() => start(game.foe)}>
                {t('cards.kingsGambit.press.again')}
              </Button>
              <Button onPress={() => setGame(null)}>{t('cards.kingsGambit.press.changeArmy')}</Button>
              <Button onPress={chooseAnew}>{t('cards.kingsGambit.press.otherRegular')}</Button>
              {otherGames}
            </>
          }
        />
      ) : !foe ? (
        <p class="message">{t('cards.kingsGambit.next.noRegular')}</p>
      ) : table.phase === 'setup' ? (
        <div class="before-game">
          <Setup table={table} foe={foe} />
          <div class="buttons other-games">{otherGames}</div>
        </div>
      ) : (
        <ArmyPicker
          army={army}
          change={setArmy}
          king={CROWNS[crown]!.king}
          begin={
            staked > 0
              ? t('cards.kingsGambit.press.start', { stake: staked })
              : t('cards.kingsGambit.press.startFun')
          }
          onBegin={() => start(foe)}
        />
      )}
    </Window>
  );
}

/** The choice of opponent, stake and king. */
function Setup({ table, foe }: { readonly table: GambitSetup; readonly foe: Opponent }) {
  // Its properties stay the same when a choice changes.
  useChanges(table.changed);
  const { regs, regular, stakes, refusedStake, stakeMult, stake, crown, said, forGold } = table;
  const { name } = foe;
  // With no stake on offer, refusedStake tells whose gold is short for the base stake. At 20, an
  // opponent with 19 gives 'night' even if the player has nothing, because the opponent is checked
  // first.
  const advice = () => {
    if (!forGold) return t('cards.kingsGambit.next.rarezi');
    if (stakes.length > 0)
      return t(stake > 0 ? 'cards.kingsGambit.next.chooseKing' : 'cards.kingsGambit.next.chooseStake');
    return refusedStake?.why === 'night'
      ? t('cards.kingsGambit.next.forFun', { name })
      : t('cards.kingsGambit.next.short', { name, stake: foe.stake });
  };
  /** Why no higher stake is offered. */
  const limit = () => {
    // With 50 gold, a base stake of 20 and an opponent who can pay more, 20 and 40 are offered and
    // this names 80 as out of reach.
    if (!refusedStake) return '';
    return refusedStake.why === 'purse'
      ? t('cards.kingsGambit.stake.purse', { gold: table.gold(), stake: refusedStake.stake })
      : t('cards.kingsGambit.stake.night', { name, left: foe.purse() });
  };
  // `pay` is both stakes together, 80 for a stake of 40, whereas settle is called with only the 40
  // that one side wins from the other.
  const stakeNote = sentences(
    stake > 0 ? t('cards.kingsGambit.stake.what', { pay: stake * 2, stake, name }) : t('cards.holdem.fun'),
    limit(),
  );
  return (
    <>
      <p class="message">
        <Announced
          text={sentences(
            said ? labelled(name, quoted(said)) : t('cards.kingsGambit.next.chooseRegular'),
            advice(),
          )}
        />
      </p>
      <Section title={t('cards.kingsGambit.head.regulars')} />
      <div class="opponents">
        {regs.map((one, at) => (
          <button
            key={one.name}
            type="button"
            class="choosable card"
            aria-pressed={at === regular}
            onClick={() => table.chooseSetup('regular', at)}
          >
            <PersonFace person={one} />
            <h3>{one.name}</h3>
            <p>{t(`cards.kingsGambit.tier.${one.tier}.name`)}</p>
          </button>
        ))}
      </div>
      <p class="plain">{regularText(foe, forGold)}</p>
      {stakes.length > 0 && (
        <ChoiceRow
          label={t('cards.kingsGambit.head.stake')}
          note={stakeNote}
          value={stakeMult ?? 0}
          choices={[
            { value: 0, label: t('cards.kingsGambit.words.forFun.term') },
            ...stakes.map((value) => ({
              value,
              label: t('cards.kingsGambit.stake.pick', { m: value, gold: foe.stake * value }),
            })),
          ]}
          onChange={(value: number) => table.chooseSetup('stake', value)}
        />
      )}
      <CrownRow crown={crown} change={(value) => table.chooseSetup('crown', value)} />
    </>
  );
}

/**
 * Named from the opponent's side: a win of the player picks from `lost`.
 */
const BARKS = {
  won: ['cards.kingsGambit.bark.won1', 'cards.kingsGambit.bark.won2', 'cards.kingsGambit.bark.won3'],
  lost: ['cards.kingsGambit.bark.lost1', 'cards.kingsGambit.bark.lost2', 'cards.kingsGambit.bark.lost3'],
} as const;

/** The gold won or lost, the opponent's comment, and what comes next. */
function resultText({ battle, foe, stake }: Game, hasWon: boolean): string {
  const { name } = foe;
  const gold = () => {
    if (stake === 0) return t('cards.kingsGambit.result.fun');
    return t(hasWon ? 'cards.kingsGambit.result.collect' : 'cards.kingsGambit.result.keeps', { stake, name });
  };
  // Each outcome has three comments; the number of rounds picks one.
  const bark = t(BARKS[hasWon ? 'lost' : 'won'][battle.round % 3]!);
  // Below the base stake the opponent has no stake left to offer: at a base stake of 20 that is so
  // with 19, not with 20. After a battle for fun this is not mentioned, as no gold has moved.
  const isSpent = stake > 0 && foe.purse() < foe.stake;
  return sentences(
    gold(),
    quoted(bark),
    isSpent && t('cards.kingsGambit.result.nightSpent', { name }),
    t('cards.kingsGambit.next.over'),
  );
}

function regularText(regular: Opponent, forGold: boolean): string {
  // `purse` is called apart from its object, so an Opponent has to supply a function that does not
  // use `this`.
  const { tier, points, potions, blunders, stake, purse } = regular;
  const fields = t(
    blunders > 0 ? 'cards.kingsGambit.regular.fields' : 'cards.kingsGambit.regular.fieldsNever',
    {
      points,
      potions,
      pct: Math.round(blunders * 100),
    },
  );
  const left = purse();
  const pays = () => {
    if (!forGold) return t('cards.kingsGambit.regular.rarezi');
    if (left < stake) return t('cards.kingsGambit.regular.forFun');
    const least = t('cards.kingsGambit.regular.least', { stake });
    return sentences(least, t('cards.kingsGambit.regular.nightLeft', { left }));
  };
  return sentences(t(`cards.kingsGambit.tier.${tier}.blurb`), fields, pays());
}
