/** Plays the great story from the first waking on, as somebody who does only what the card on the screen says. */

import { nextStep } from '../../src/quests/journal/nextStep';
import { beginsAgain, restartQuest } from '../../src/quests/journal/restart';
import { TestGame } from '../../src/quests/machine/testGame';
import type { QuestLibrary } from '../../src/quests/script/library';
import type { Entity } from '../../src/rules/entity';
import { changeReputation, reputationWith } from '../../src/rules/guilds/factions';
import { Player } from './playQuest';

/** Days in which somebody who also earns a living gains a level. */
const DAYS_A_LEVEL = 12;
const [FIRST_ENDING, LAST_ENDING] = [11, 18];
const MOST_STEPS = 4000;

/** People remember what was done for them, and tell their own. */
class Courts extends TestGame {
  readonly #memory: Pick<Entity, 'factionReputation'> = {};
  override reputation = (faction: number) => reputationWith(this.#memory, faction);
  override changeReputation = (faction: number, by: number) => {
    changeReputation(this.#memory, faction, by);
    return this as never;
  };
}

export interface PlayedStory {
  /** Whether it came to one of its endings. */
  readonly isTold: boolean;
  readonly lines: readonly string[];
  /** Every link that has run. */
  readonly links: ReadonlySet<string>;
  readonly days: number;
}

export function playStory(library: QuestLibrary, seed: number): PlayedStory {
  const game = new Courts(seed);
  game.level = 1;
  const player = new Player(library, { seed, manner: 'obedient' }, game);
  const { engine } = player;
  const begun = game.minutes;
  const links = new Set<string>();
  const hasEnded = () =>
    [...engine.flags].some((flag) => flag >= FIRST_ENDING && flag <= LAST_ENDING && flag !== 15);
  engine.startQuest('_BRISIEN');
  player.answerAll();
  for (let step = 0; step < MOST_STEPS && !hasEnded(); step++) {
    game.level = Math.min(20, 1 + Math.floor((game.minutes - begun) / 1440 / DAYS_A_LEVEL));
    for (const { definition } of player.running) links.add(definition.key);
    // Here nothing happens elsewhere: each link has to bring about what the others wait for.
    const isOwn = ({ tells }: { tells: string }) =>
      !player.futile.has(tells) && !tells.startsWith('Elsewhere:');
    const deed = player.choose(player.deeds().filter(isOwn));
    if (deed) player.act(deed);
    else player.act({ tells: 'Wait 24 hours', times: 1, do: () => player.wait(24) });
    // What was refused or came too late is begun again from the journal.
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
  return { isTold: hasEnded(), lines: player.story, links, days: (game.minutes - begun) / 1440 };
}
