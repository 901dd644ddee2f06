/** Statements that control tasks, clocks and other quests. */

import { pick } from '../../core/random';
import type { Quest } from '../machine/quest';
import { choiceOf } from '../machine/togetherState';
import { storyKey } from '../script/definition';
import { type QuestAction, type StatementType, statement } from './statement';

/** Whether a letter of the same task is not delivered yet. The quest neither ends nor sets a deadline before that. */
const isBeforeLetter = (quest: Quest, action: QuestAction): boolean =>
  quest
    .taskOf(action)
    ?.work.some(({ typeName, isComplete }) => typeName === 'GivePcQuietly' && !isComplete) ?? false;

export const FLOW: readonly StatementType[] = [
  statement('StartTask', ['start task {task}'], {
    role: 'action',
    run: ({ task }, quest) => quest.setTask(task),
  }),
  statement('SetVar', ['setvar {task}'], {
    role: 'action',
    run: ({ task }, quest) => quest.setTask(task),
  }),
  statement('ClearTask', ['clear {tasks}'], {
    role: 'action',
    run({ tasks }, quest) {
      for (const symbol of tasks) {
        const task = quest.getTask(symbol);
        if (task) quest.clear(task);
      }
    },
  }),
  statement('UnsetTask', ['unset {tasks}'], {
    role: 'action',
    run({ tasks }, quest) {
      for (const symbol of tasks) {
        const task = quest.getTask(symbol);
        if (task) quest.drop(task);
      }
    },
  }),
  statement('PickOneOf', ['pick one of {tasks}'], {
    role: 'action',
    run: ({ tasks }, quest) => quest.setTask(pick(choiceOf(quest.together, quest.host.random), tasks)),
  }),
  statement('StartStopTimer', ['{order} timer {clock}'], {
    role: 'action',
    run({ order, clock }, quest, action) {
      const timer = quest.getClock(clock);
      if (!timer) return false;
      if (order === 'stop') timer.endsAt = null;
      else {
        if (isBeforeLetter(quest, action)) return true;
        const task = quest.getTask(clock);
        if (task) quest.clear(task);
        timer.endsAt = quest.commons.time + timer.length;
      }
      return false;
    },
  }),
  statement('StartQuest', ['start quest {number} {again}', 'start quest {key}'], {
    role: 'action',
    run({ number, key }, quest) {
      const wanted = key || storyKey(number);
      quest.commons.defer(() => quest.commons.startQuest(wanted));
    },
  }),
  statement('EndQuest', ['end quest[ saying {message}]'], {
    role: 'action',
    run({ message }, quest, action) {
      if (isBeforeLetter(quest, action)) return true;
      quest.say(message);
      quest.ending = true;
      quest.endedBy = quest.taskOf(action)?.symbol ?? '';
      return false;
    },
  }),
  statement(
    'PayMoney',
    [
      'pay {gold} gold do {task} otherwise do {otherwise}',
      'pay {money} money do {task} otherwise do {otherwise}',
    ],
    {
      role: 'action',
      run({ gold, money, task, otherwise }, quest) {
        const paid = quest.host.pay(gold || money, money > 0);
        quest.setTask(paid ? task : otherwise);
      },
    },
  ),
];
