/** Short quests for tests, and functions to play them. */

import { QuestLibrary, type QuestPack } from '../script/library';
import { QuestEngine } from './engine';
import { completeHost, insideOf, TestGame, townOf } from './testGame';

const NPC = { npc: 'smith', name: 'Orla Fenn', sex: 'female', faction: 41, site: null } as const;
const TEXTS = [...Array(100).keys()].map((at) => `Message:  ${1000 + at}\n${1000 + at}\n`).join('\n');

/** A quest that another one can start; it ends immediately. */
const NEXT = 'QRC:\nQBN:\n\tgive pc nothing\n\tend quest\n';

export const PEOPLE = `Item _gold_ gold
Item _thing_ trinket
Person _giver_ group Questor
Person _friend_ group Resident1 local
Place _house_ local house2
Place _cave_ remote dungeon
Foe _beast_ is Giant_rat
`;

/** Foes come for as long as the player is in `_cave_`, until the task `_done_`. */
export const HUNT = `pc at _cave_ set _there_

variable _there_

_hunt_ task:
when _there_ and not _done_
create foe _beast_ every 15 minutes indefinitely with 50% success

`;

interface Circumstances {
  readonly seed?: number;
  readonly hour?: number;
  /** Symbol of the place where the player is at the start. */
  readonly inside?: string;
  /** Declarations before those of the quest. */
  readonly people?: string;
  /** Number of a message that the script lacks. */
  readonly without?: number;
  /** Text of message 1099. */
  readonly says?: string;
  /** Row of the quest `T` in a pack's list. */
  readonly row?: string;
  /** The pack's own people and places. */
  readonly tables?: QuestPack['tables'];
}

/** Starts a quest from its logic. The text of each message is its number. */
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
    tables = {},
  }: Circumstances = {},
) {
  const game = new TestGame(seed, hour);
  const library = new QuestLibrary();
  const texts = TEXTS.replace(`Message:  ${without}\n${without}\n`, '').replace('\n1099\n', `\n${says}\n`);
  library.loadQuestPack({
    scripts: { 'T.txt': `QRC:\n${texts}\nQBN:\n${people}\n${logic}`, 'NEXT.txt': NEXT },
    list: `schema: *name, group, membership, minReq, flag, notes\n${row}\n`,
    tables,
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
    /** Messages since the last call. */
    heard: () => game.said.splice(0).join(' '),
    click: (symbol: string) => engine.clickPerson(quest.getPerson(symbol)?.npc ?? ''),
    kill: (symbol = '_beast') =>
      engine.handle({ kind: 'injured', uid, symbol }, { kind: 'killed', uid, symbol }),
    use: (symbol: string) => engine.use({ uid, symbol }),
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
    /** Advances the time minute by minute, as in normal play. */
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
