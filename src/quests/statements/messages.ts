/** Statements for messages, questions, the journal and topics. */

import { NOT_YET, type Quest } from '../machine/quest';
import { type QuestAction, type StatementType, statement } from './statement';

/** Whether this is only a reply to a player who comes too early. It is not stored, and not sent to friends. */
function isImpatience(message: number, quest: Quest, action: QuestAction): boolean {
  const task = message === NOT_YET ? quest.taskOf(action) : undefined;
  return task?.actions.some(({ typeName }) => typeName === 'ClickedNpc' || typeName === 'ClearTask') ?? false;
}

/** Whether the player reads a letter only after what it leads to. */
const isReadLate = (step: number, { events, hasSkippedFirstStep }: Quest): boolean =>
  step === 0 && hasSkippedFirstStep && events.some(({ kind }) => kind === 'usedItem');

export const MESSAGES: readonly StatementType[] = [
  statement('Say', ['say {message}'], {
    role: 'action',
    run: ({ message }, quest, action) => quest.say(message, isImpatience(message, quest, action)),
  }),
  statement('Prompt', ['prompt {message} yes {yes} no {no}'], {
    role: 'action',
    run({ message, yes, no }, quest) {
      if (!quest.hasText(message)) quest.setTask(no);
      else {
        quest.ask(message, [
          { label: 'yes', task: yes },
          { label: 'no', task: no },
        ]);
      }
    },
  }),
  statement('PromptMulti', ['promptmulti {message} {choices}'], {
    role: 'action',
    run({ message, choices }, quest) {
      if (quest.hasText(message)) quest.ask(message, choices);
    },
  }),
  // `towards` names whom the quest hint leads to next, where the shortest way to the reward is not the one meant.
  statement('LogMessage', ['log {message} step {step}[ towards {target}]'], {
    role: 'action',
    run({ message, step }, quest) {
      if (isReadLate(step, quest)) return;
      const text = quest.wording(message, { reveals: false });
      if (text) quest.writeDown(step, text);
    },
  }),
  statement('RemoveLogMessage', ['remove log step {step}'], {
    role: 'action',
    run: ({ step }, quest) => quest.removeEntry(step),
  }),
  statement('JournalNote', ['journal note {message}'], {
    role: 'action',
    forEach: true,
    run({ message }, quest) {
      const text = quest.wording(message);
      if (text) quest.host.note(text);
    },
  }),
  statement('RumorMill', ['rumor mill {message}'], {
    role: 'action',
    run({ message }, quest) {
      if (quest.hasText(message)) quest.rumours.add(message);
    },
  }),
  statement('DialogLink', ['dialog link for[ location {place}][ person {person}][ item {item}]'], {
    role: 'action',
    run({ place, person, item }, quest) {
      for (const symbol of [place, person, item]) if (symbol) quest.linked.add(symbol);
    },
  }),
  statement('AddDialog', ['add dialog for[ location {place}][ person {person}][ item {item}]'], {
    role: 'action',
    run({ place, person, item }, quest) {
      for (const symbol of [place, person, item]) if (symbol) quest.known.add(symbol);
    },
  }),
];
