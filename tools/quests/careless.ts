/**
 * Plays quests out of order: talks to all people early, twice and in any order, and restarts the quest after each
 * payment. Finds rewards that are paid twice, answers from people who are not there, and hints that lead nowhere.
 */

import { nextStep } from '../../src/quests/journal/nextStep';
import { restartQuest } from '../../src/quests/journal/restart';
import { REPUTATION_REWARD } from '../../src/quests/machine/ending';
import { Quest, type QuestTask } from '../../src/quests/machine/quest';
import { TestGame } from '../../src/quests/machine/testGame';
import type { QuestLibrary } from '../../src/quests/script/library';
import type { Evaluation } from '../../src/quests/statements/operands';
import type { QuestAction } from '../../src/quests/statements/statement';
import { LOST_BY_TALKING, REWARDED_ANYWHERE } from './exceptions';
import { isKill, NOT_OFFERED, Player, QUESTOR } from './playQuest';

const TALK_CONDITIONS = ['ClickedNpc', 'TotingItemAndClickedNpc', 'ClickedWithGold'];
const ANSWER_ACTIONS = ['Say', 'GetItem', 'GivePc', 'GivePcNothing'];
/** Chance that a step talks to a random person instead of advancing the quest: in the first steps, and later. */
const [EARLY_TALK_CHANCE, LATE_TALK_CHANCE] = [0.8, 0.35];
const FIRST_STEPS = 4;
/** With this many plays, at least one should win. */
const PLAYS = 60;
const MAX_STEPS = 120;
const MAX_RESTARTS = 6;

interface CarelessPlay {
  readonly canBeWon: boolean;
  readonly isWon: boolean;
  readonly faults: readonly string[];
}

const termsOf = ({ conditions }: QuestTask): readonly (readonly Evaluation[])[] =>
  conditions.flatMap(({ typeName, fields }) =>
    typeName === 'When' ? [fields['expression'] as readonly Evaluation[]] : [],
  );

/** The people to talk to for a task that waits for nothing else. */
function peopleOf(task: QuestTask | undefined): readonly string[] {
  const words = task?.conditions.filter(({ typeName }) => TALK_CONDITIONS.includes(typeName)) ?? [];
  return words.length === task?.conditions.length ? words.map(({ fields }) => String(fields['person'])) : [];
}

/**
 * The person who answers although the player talked to another one or to nobody: an earlier talk was remembered. To be
 * called before the task is set, as many tasks clear themselves and the talk at once.
 */
function absentSpeaker(
  quest: Quest,
  task: QuestTask,
  present: ReadonlySet<string | undefined>,
): string | undefined {
  if (!task.work.some(({ typeName }) => ANSWER_ACTIONS.includes(typeName))) return undefined;
  const met = termsOf(task).find((terms) =>
    terms.every(({ op, task: other }) => op.endsWith('not') !== quest.isSet(other)),
  );
  const words = (met ?? []).filter(({ op }) => !op.endsWith('not')).map(({ task: other }) => other);
  const people = words.map((word) => peopleOf(quest.getTask(word))).filter((some) => some.length > 0);
  const isThere = (person: string) => present.has(quest.getPerson(person)?.npc);
  const isAnswer = people.length === 0 || people.some((some) => some.some(isThere));
  const isMeant = REWARDED_ANYWHERE.includes(`${quest.definition.key} ${task.symbol}`);
  return isAnswer || isMeant ? undefined : people.flat()[0];
}

const reputationGain = ({ typeName, fields }: QuestAction) =>
  typeName === 'ChangeRepute' ? Math.max(0, Number(fields['amount'])) : 0;

/** The most gold and reputation that quests can give if each reward is paid once, however often they are restarted. */
class RewardLimits {
  readonly #gold = new Map<string, number>();
  readonly #standing = new Map<string, number>();

  add({ definition: { key }, resources, tasks }: Quest): void {
    let standing = 0;
    for (const resource of resources.values()) {
      if (resource.kind === 'Person') standing += REPUTATION_REWARD;
      if (resource.kind !== 'Item' || resource.gold === null) continue;
      const item = `${key} ${resource.symbol}`;
      this.#gold.set(item, Math.max(resource.gold, this.#gold.get(item) ?? 0));
    }
    for (const { work } of tasks.values()) for (const line of work) standing += reputationGain(line);
    this.#standing.set(key, standing);
  }

  faultsOf({ earned, liked }: TestGame): readonly string[] {
    const sum = (of: ReadonlyMap<string, number>) => [...of.values()].reduce((all, one) => all + one, 0);
    return [
      ...(earned > sum(this.#gold) ? ['it pays twice'] : []),
      ...(liked > sum(this.#standing) ? ['it raises the same reputation twice'] : []),
    ];
  }
}

/** Returns null if the quest cannot be set up. */
function playCarelessly(library: QuestLibrary, key: string, seed: number): CarelessPlay | null {
  const limits = new RewardLimits();
  const onQuestStarted = (uid: number) => limits.add(player.engine.getQuest(uid)!);
  const game = Object.assign(new TestGame(seed), { onQuestStarted });
  const player = new Player(library, { seed, manner: seed % 2 === 0 ? 'eager' : 'obedient' }, game);
  const { engine } = player;
  // In half of the plays, nothing outside the quest raises the flags it waits for.
  const isAlone = seed % 4 < 2;
  // In a third of the plays, the quest is restarted.
  let restarts = seed % 3 === 0 ? MAX_RESTARTS : 0;
  const first = engine.setUp(key, NOT_OFFERED.test(key) ? null : QUESTOR);
  if (!first) return null;
  let quest = first;
  const faults = new Set<string>();
  engine.startQuestImmediate(quest, true);
  player.recordMessages();
  player.answerAll();
  let had = 0;
  for (let step = 0; step < MAX_STEPS && !quest.questComplete; step++) {
    if (restarts > 0 && game.earned + game.liked > had) {
      restarts--;
      had = game.earned + game.liked;
      const again = restartQuest(engine, quest.uid).quest;
      if (again) quest = again;
      player.answerAll();
    }
    const running = quest;
    const people = [...running.resources.values()].flatMap(({ kind, symbol }) =>
      kind === 'Person' ? (player.talkTo(running, symbol) ?? []) : [],
    );
    const isIdle = game.random() < (step < FIRST_STEPS ? EARLY_TALK_CHANCE : LATE_TALK_CHANCE);
    const word = isIdle ? people[Math.floor(game.random() * people.length)] : undefined;
    const open = player
      .possibleActions()
      .filter(({ text }) => !player.futile.has(text) && !(isAlone && text.startsWith('Elsewhere:')));
    const hours = (open.length > 0 ? [1, 5, 11, 24] : [1, 11, 24, 240])[step % 4]!;
    const wait = { text: 'Wait', times: 1, do: () => player.wait(hours) };
    const action = word ? { ...word, times: 2 } : (player.choose(open) ?? wait);
    const [, talkedTo = ''] = /^Speak to .*\((.*)\)$/.exec(action.text) ?? [];
    const present = new Set([running.getPerson(talkedTo)?.npc]);
    for (const one of running.resources.values()) {
      if (one.kind === 'Person' && one.companion) present.add(one.npc);
    }
    running.raiseTask = (task) => {
      const speaker = absentSpeaker(running, task, present);
      if (speaker) faults.add(`${speaker} answers from afar (${task.symbol})`);
      Quest.prototype.raiseTask.call(running, task);
    };
    const hinted = nextStep(running);
    const told = player.story.length + 1;
    player.act(action);
    const isSilent = player.story.slice(told).every((line) => line.startsWith('  ->'));
    const next = nextStep(running);
    const isHinted = talkedTo !== '' && [hinted, next].every((hint) => hint?.symbol === talkedTo);
    if (isSilent && isHinted && !running.questComplete) faults.add(`the hint leads to ${talkedTo} in vain`);
    const isSpared = hinted !== null && !isKill(hinted) && hinted.symbol === next?.symbol;
    if (isSilent && talkedTo !== '' && isSpared && isKill(next))
      faults.add(`after a talk without effect, the hint is to kill ${next.symbol}`);
  }
  const isWon = quest.won || game.outcomes.includes('won');
  return { canBeWon: quest.canBeWon, isWon, faults: [...faults, ...limits.faultsOf(game)] };
}

/** The faults that occur in this many plays. */
export function findCarelessFaults(library: QuestLibrary, key: string, plays = PLAYS): readonly string[] {
  const faults = new Set<string>();
  let isWon = false;
  for (let seed = 1; seed <= plays; seed++) {
    const play = playCarelessly(library, key, seed);
    for (const fault of play?.faults ?? []) faults.add(fault);
    isWon ||= !play?.canBeWon || play.isWon;
  }
  if (!isWon && plays >= PLAYS && !LOST_BY_TALKING.includes(key))
    faults.add('it cannot be won after talking to people early');
  return [...faults];
}
