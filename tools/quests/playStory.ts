/** Plays the main story from the start, following only the quest hints. */

import { nextStep } from '../../src/quests/journal/nextStep';
import { beginsAgain, restartQuest } from '../../src/quests/journal/restart';
import { TestGame } from '../../src/quests/machine/testGame';
import type { QuestLibrary } from '../../src/quests/script/library';
import type { Entity } from '../../src/rules/entity';
import { changeReputation, reputationWith } from '../../src/rules/guilds/factions';
import { Player } from './playQuest';

/** How long a player who also does other things needs for a level. */
const DAYS_PER_LEVEL = 12;
const [FIRST_ENDING, LAST_ENDING] = [11, 18];
const MAX_STEPS = 4000;

/** Reputation changes also affect the parent and the enemies of a faction, as in the game. */
class ReputationGame extends TestGame {
  readonly #memory: Pick<Entity, 'factionReputation'> = {};
  override reputation = (faction: number) => reputationWith(this.#memory, faction);
  override changeReputation = (faction: number, by: number) => {
    changeReputation(this.#memory, faction, by);
    return this as never;
  };
}

export interface PlayedStory {
  /** Whether the story reached one of its endings. */
  readonly isFinished: boolean;
  readonly lines: readonly string[];
  /** Keys of all quests that ran. */
  readonly quests: ReadonlySet<string>;
  readonly days: number;
}

export function playStory(library: QuestLibrary, seed: number): PlayedStory {
  const game = new ReputationGame(seed);
  game.level = 1;
  const player = new Player(library, { seed, manner: 'obedient' }, game);
  const { engine } = player;
  const begun = game.minutes;
  const quests = new Set<string>();
  const hasEnded = () =>
    [...engine.flags].some((flag) => flag >= FIRST_ENDING && flag <= LAST_ENDING && flag !== 15);
  engine.startQuest('_BRISIEN');
  player.answerAll();
  for (let step = 0; step < MAX_STEPS && !hasEnded(); step++) {
    game.level = Math.min(20, 1 + Math.floor((game.minutes - begun) / 1440 / DAYS_PER_LEVEL));
    for (const { definition } of player.running) quests.add(definition.key);
    // Nothing outside raises flags here: the quests of the story must raise them for each other.
    const isOwn = ({ text }: { text: string }) => !player.futile.has(text) && !text.startsWith('Elsewhere:');
    const action = player.choose(player.possibleActions().filter(isOwn));
    if (action) player.act(action);
    else player.act({ text: 'Wait 24 hours', times: 1, do: () => player.wait(24) });
    // Refused and failed quests are restarted from the journal.
    for (const ended of [...engine.ended]) {
      if (!beginsAgain(ended, engine.ended) || engine.running(ended.key)) continue;
      player.story.push(`Begin again: ${ended.key}`);
      restartQuest(engine, ended.uid);
      player.answerAll();
    }
  }
  for (const quest of player.running) {
    const now = nextStep(quest);
    player.story.push(`still running: ${quest.definition.key} ${now ? now.deed : ''}`);
  }
  return { isFinished: hasEnded(), lines: player.story, quests, days: (game.minutes - begun) / 1440 };
}
