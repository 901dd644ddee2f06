/**
 * Replaces the tutorial quest's message boxes: its pages would interrupt the player, even in a fight. Hints
 * appear when they are needed (`character/hints`), and the pages are in the journal.
 */

import type { QuestHost, QuestText } from '../../../quests/questHost';
import type { QuestLibrary } from '../../../quests/script/library';
import { paragraphsOf } from '../../../quests/talk/paragraphs';
import { withKeys } from '../../../systems/input/keyOf';

const TUTORIAL = '_TUTOR__';
const OFFER = 1010;
const FIRST_PAGE = 1012;
const LAST_PAGE = 1056;

const isPage = ({ of }: QuestText): boolean => of?.quest === TUTORIAL && of.message !== OFFER;

/** `explain` receives whether the player wants hints. */
export function withoutTutorialPages(
  { tell, ask }: Pick<QuestHost, 'tell' | 'ask'>,
  explain: (wanted: boolean) => void,
): Pick<QuestHost, 'tell' | 'ask'> {
  return {
    tell: (text) => !isPage(text) && tell(text),
    ask: (question) => {
      const { answer, of } = question;
      if (isPage(question)) {
        queueMicrotask(() => answer(0));
        return false;
      }
      if (of?.quest !== TUTORIAL) return ask(question);
      return ask({
        ...question,
        answer: (choice) => {
          explain(choice === 0);
          answer(choice);
        },
      });
    },
  };
}

/**
 * The pages of the tutorial, each with a heading first. The last paragraph is left out, as it is about the
 * wait for the next page.
 */
export function tutorialPages(library: QuestLibrary): readonly (readonly string[])[] {
  const messages = [...(library.definition(TUTORIAL)?.messages ?? [])];
  return messages
    .filter(([id]) => id >= FIRST_PAGE && id <= LAST_PAGE)
    .sort(([a], [b]) => a - b)
    .flatMap(([, [page]]) => (page ? [paragraphsOf({ lines: page }).filter((row) => row !== '')] : []))
    .map((rows) => rows.slice(0, -1).map(withKeys));
}
