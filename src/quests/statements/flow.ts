/** Statements that control tasks, clocks and other quests. */

import { pick } from '../../core/random';
import { choiceOf } from '../machine/togetherState';
import { isPostponed } from '../machine/update';
import { storyKey } from '../script/definition';
import { type StatementType, statement } from './statement';

/**
 * Pairs the wording of each control statement with a `run` that carries it out. Most of them act
 * through the tasks of the quest: they set, clear or drop them by symbol. `causesOf` in the foe
 * statements looks up `StartTask`, `SetVar` and `PickOneOf` by type name and by the fields `task`
 * and `tasks`, so renaming these here would break its search.
 */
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
    run({ order, clock }, quest) {
      const timer = quest.getClock(clock);
      if (!timer) return;
      // The task that shares the clock's symbol.
      const task = quest.getTask(clock);
      // A stopped clock may have run out already, with a task that waits. Then, for example, its letter never comes.
      if (task && (order === 'start' || isPostponed(quest, task))) quest.clear(task);
      // Starting always grants the full length: with length 60, a start at 1000 ends at 1060, and
      // another at 1030 moves that to 1090. Stopping keeps no remainder.
      timer.endsAt = order === 'start' ? quest.commons.time + timer.length : null;
    },
  }),
  statement('StartQuest', ['start quest {number} {again}', 'start quest {key}'], {
    role: 'action',
    forEach: true,
    run({ number, key }, quest) {
      // A written key wins; otherwise number 12 becomes `S0000012`.
      const wanted = key || storyKey(number);
      // A friend who helps may be doing the next part already.
      quest.commons.defer(() => quest.commons.startQuest(wanted, true));
    },
  }),
  statement('EndQuest', ['end quest[ saying {message}]'], {
    role: 'action',
    run({ message }, quest, action) {
      quest.say(message);
      quest.ending = true;
      // Records which task ended the quest, or an empty text if the action belongs to none.
      quest.endedBy = quest.taskOf(action)?.symbol ?? '';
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
        // The two wordings fill different fields. With `gold` 100 and `money` 0 the call is
        // `pay(100, false)`, the other way round `pay(100, true)`.
        const paid = quest.host.pay(gold || money, money > 0);
        quest.setTask(paid ? task : otherwise);
      },
    },
  ),
];
