/** Messages, questions and scenes from quests, shown one after another. */

import { FACTION } from '../../../core/codes/factions';
import type { Portrait } from '../../../life/towns/resident';
import type { QuestHost, QuestQuestion, QuestText } from '../../../quests/questHost';
import { paragraphsOf } from '../../../quests/talk/paragraphs';
import { withKeys } from '../../../systems/input/keyOf';
import { splitSentences } from '../../../text/compose';
import { hasText, t } from '../../../text/textManager';
import { showCutscene } from '../../../ui/journal/cutscene';
import { hudText, type MessageBoxOptions, messageBox } from '../../../ui/notify';
import { anyWindowOpen } from '../../../ui/parts/windowStack';
import type { Uses } from '../../uses';
import { lookOf } from '../questPeople';

/** The character whose picture a scene shows, by the number of the film. */
const FILMED: Readonly<Record<number, number>> = {
  3: 303,
  5: 1004,
  6: 305,
  7: 390,
  8: 357,
  9: 380,
  10: 352,
  13: 366,
  14: 364,
  15: 353,
};

/** Who says a text. */
export interface Speaker {
  readonly name: string;
  readonly face: Portrait;
}

/** Queue of message boxes: each waits until the player has closed the one before. */
class MessageQueue {
  #last: Promise<unknown> = Promise.resolve();

  /** `seen` resolves once a box covers neither a loading screen, nor a fight that goes on, nor the player's death. */
  constructor(private readonly seen: () => Promise<void>) {}

  show(text: QuestText, speaker: Speaker | null, options: MessageBoxOptions = {}): Promise<number> {
    const rows = paragraphsOf(text).map(withKeys);
    const title = text.title ?? speaker?.name;
    const face = speaker ? { face: speaker.face } : {};
    const shown = this.#last
      .then(this.seen)
      .then(() => messageBox(rows, { ...(title ? { title } : {}), ...face, ...options }));
    this.#last = shown;
    return shown;
  }

  /**
   * Runs `work` after all boxes so far have been closed. Never runs if the player leaves the world first. Later boxes are
   * shown even if it fails.
   */
  runAfter(work: () => unknown): void {
    this.#last = this.#last
      .then(this.seen)
      .then(work)
      .catch((error: unknown) => console.warn('[quest] an action between two texts failed:', error));
  }
}

/** Messages, and actions that must wait until the player has read them. */
export class QuestMessages {
  readonly #queue: MessageQueue;
  /** What a person says while `listen` runs. */
  #heard: QuestText[] | null = null;
  #speaker: Speaker | null = null;
  /** Number of questions and moves in the queue. */
  #urgent = 0;

  constructor(private readonly world: Uses<'clock' | 'combat' | 'until' | 'untilVisible' | 'windowsPause'>) {
    this.#queue = new MessageQueue(async () => {
      // With other players here nothing pauses: a box would cover a fight, or get a click that was meant for another window.
      // Questions and moves cannot wait for the end of a fight: the foe that begs for its life, or sends the player away,
      // would be dead by then.
      const isUndisturbed = () => !anyWindowOpen() && (this.#urgent > 0 || !world.combat.inBattle());
      const isFree = () => !world.combat.isPlayerDown() && (world.windowsPause || isUndisturbed());
      // A fight also ends when the player flees through a door, which shows a loading screen.
      do {
        await world.until(isFree);
        await world.untilVisible();
      } while (!isFree());
    });
  }

  /** Shows the texts of `act`, and those that follow from its questions, with the speaker's face. */
  spokenBy<T>(speaker: Speaker | null, act: () => T): T {
    const before = this.#speaker;
    this.#speaker = speaker;
    try {
      return act();
    } finally {
      this.#speaker = before;
    }
  }

  /**
   * Runs `act`, in which a person may speak. If they only say one thing, returns it, so that a conversation can begin
   * with it; anything else is shown as usual.
   */
  listen(act: () => void): QuestText | null {
    this.#heard = [];
    act();
    const heard: readonly QuestText[] = this.#heard ?? [];
    if (heard.length !== 1) this.#showHeard();
    this.#heard = null;
    return heard.length === 1 ? heard[0]! : null;
  }

  /** Keeps the order when something other than a text follows. */
  #showHeard(): void {
    const heard = this.#heard ?? [];
    this.#heard = null;
    for (const text of heard) void this.#queue.show(text, this.#speaker);
  }

  tell(text: QuestText): void {
    if (text.isAside) hudText(paragraphsOf(text).join(' '));
    else if (this.#heard) this.#heard.push(text);
    else void this.#queue.show(text, this.#speaker);
  }

  /** Runs `work` once the player has read all texts so far. */
  runAfter(work: () => unknown): void {
    this.#showHeard();
    this.#queue.runAfter(work);
  }

  /** Moves the player once they have read all texts so far, even out of a fight. */
  moveAfter(move: () => Promise<void>): void {
    this.#urgent++;
    this.runAfter(() =>
      move().finally(() => {
        this.#urgent--;
      }),
    );
  }

  async #ask({ choices, mustChoose = false, ...question }: QuestQuestion): Promise<void> {
    const labels = choices.map((choice) =>
      hasText(`quest.answer.${choice}`) ? t(`quest.answer.${choice}`) : choice,
    );
    const speaker = this.#speaker;
    this.#urgent++;
    let choice: number;
    // Below 0 if the player has died or was moved elsewhere. That is no answer: a quest asks again, an offer lapses.
    do choice = await this.#queue.show(question, speaker, { buttons: labels, mustChoose });
    while (choice < 0 && mustChoose);
    this.#urgent--;
    if (choice >= 0) this.spokenBy(speaker, () => question.answer(choice));
  }

  readonly answers = {
    tell: (text) => this.tell(text),
    ask: (question: QuestQuestion) => {
      this.#showHeard();
      void this.#ask(question);
    },
    raiseTime: (minutes) => this.runAfter(() => this.world.clock.advance(minutes)),
    playVideo: (number) => {
      const title = `quest.film.${number}.title`;
      if (!hasText(title)) return;
      const rows = splitSentences(t(`quest.film.${number}`));
      const picture = lookOf({ faction: FILMED[number] ?? FACTION.RandomRuler, sex: 'male' });
      this.runAfter(() => showCutscene({ title: t(title), rows, picture }));
    },
  } satisfies Partial<QuestHost>;
}
