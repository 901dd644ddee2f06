/** Quests of a few lines for tests, and the hands to play them. */

import { QuestLibrary } from '../script/library';
import { QuestEngine } from './engine';
import { completeHost, insideOf, TestGame, townOf } from './testGame';

const NPC = { npc: 'smith', name: 'Orla Fenn', sex: 'female', faction: 41, site: null } as const;
const TEXTS = [...Array(100).keys()].map((at) => `Message:  ${1000 + at}\n${1000 + at}\n`).join('\n');

/** What a quest may start in its turn: it is over at once. */
const NEXT = 'QRC:\nQBN:\n\tgive pc nothing\n\tend quest\n';

export const PEOPLE = `Item _gold_ gold
Item _thing_ trinket
Person _giver_ group Questor
Person _friend_ group Resident1 local
Place _house_ local house2
Place _cave_ remote dungeon
Foe _beast_ is Giant_rat
`;

interface Circumstances {
  readonly seed?: number;
  readonly hour?: number;
  /** The place in which the player is when it begins. */
  readonly inside?: string;
  /** Declarations that come before the quest's own. */
  readonly people?: string;
  /** A message that the script does not have. */
  readonly without?: number;
  /** The words of message 1099. */
  readonly says?: string;
  /** Who gives out the quest `T`, as a line of a pack's list. */
  readonly row?: string;
}

/** A quest from its logic alone: every message says its number. */
export function start(
  logic: string,
  {
    seed = 1,
    hour = 12,
    inside = '',
    people = PEOPLE,
    without = 0,
    says = '1099',
    row = '',
  }: Circumstances = {},
) {
  const game = new TestGame(seed, hour);
  const library = new QuestLibrary();
  const texts = TEXTS.replace(`Message:  ${without}\n${without}\n`, '').replace('\n1099\n', `\n${says}\n`);
  library.loadQuestPack({
    scripts: { 'T.txt': `QRC:\n${texts}\nQBN:\n${people}\n${logic}`, 'NEXT.txt': NEXT },
    list: `schema: *name, group, membership, minReq, flag, notes\n${row}\n`,
  });
  const engine = new QuestEngine(completeHost(game), library);
  const quest = engine.setUp('T', NPC);
  if (!quest) throw new Error('the quest was refused');
  const site = quest.getPlace(inside)?.siteDetails;
  if (site) game.place = insideOf(site);
  engine.startQuestImmediate(quest);
  const { uid } = quest;
  return {
    game,
    engine,
    quest,
    /** What was said since the last look. */
    heard: () => game.said.splice(0).join(' '),
    click: (symbol: string) => engine.clickPerson(quest.getPerson(symbol)?.npc ?? ''),
    kill: (symbol = '_beast') =>
      engine.handle({ kind: 'injured', uid, symbol }, { kind: 'killed', uid, symbol }),
    hurt: (symbol = '_beast') => engine.handle({ kind: 'injured', uid, symbol }),
    go(symbol: string | null) {
      const site = symbol ? quest.getPlace(symbol)?.siteDetails : undefined;
      game.place = site ? insideOf(site) : townOf(1000);
      engine.handle();
    },
    wait(hours: number) {
      game.minutes += hours * 60;
      engine.passTime();
    },
    /** Minute by minute, as the player lives through it. */
    live(hours: number) {
      for (let minute = 0; minute < hours * 60; minute++) {
        game.minutes++;
        engine.passTime();
      }
    },
    answer: (choice: number) => game.questions.shift()?.answer(choice),
  };
}

export type Play = ReturnType<typeof start>;
