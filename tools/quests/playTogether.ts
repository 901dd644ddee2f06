/**
 * Plays a quest as one that a player shares with a friend: two quest engines, and the messages between them. Finds
 * quests that end differently for the two, or pay only one.
 */

import { QuestSharing } from '../../src/quests/machine/questSharing';
import { readSetUp } from '../../src/quests/machine/sharedSetUp';
import { TestGame } from '../../src/quests/machine/testGame';
import { type QuestNews, readNews } from '../../src/quests/machine/together';
import type { QuestRef } from '../../src/quests/questHost';
import type { QuestLibrary } from '../../src/quests/script/library';
import { NOT_OFFERED, Player, QUESTOR } from './playQuest';

const MAX_STEPS = 250;
/** Steps after which the friend goes away, and for how long. */
const AWAY_AFTER = 6;
const AWAY_STEPS = 10;
/** More exchanges of news than two games ever need to agree. */
const MAX_EXCHANGES = 40;

/** As the relay passes it on. */
const sent = <T>(value: unknown, read: (raw: unknown) => T | null): T => {
  const text = JSON.stringify(value);
  const received = read(JSON.parse(text));
  if (received === null) throw new Error(`the friend's game refuses ${text.slice(0, 2000)}`);
  return received;
};

class Friend {
  readonly game: TestGame;
  readonly player: Player;
  sharing: QuestSharing;
  /** Items of quests that the player may keep. */
  kept = 0;
  readonly outbox: QuestNews[] = [];

  constructor(
    library: QuestLibrary,
    readonly id: string,
    seed: number,
    private readonly isSaving: boolean,
  ) {
    this.game = new TestGame(seed);
    const { releaseItem } = this.game;
    this.game.releaseItem = (ref: QuestRef) => {
      this.kept++;
      releaseItem(ref);
    };
    this.player = new Player(library, { seed, saving: isSaving }, this.game);
    this.sharing = this.#attach();
  }

  #attach(): QuestSharing {
    return new QuestSharing(this.player.engine, this.id, (news) => {
      this.outbox.push(sent(news, readNews));
      return true;
    });
  }

  act(): void {
    const { player } = this;
    const actions = player.possibleActions().filter(({ text }) => !player.futile.has(text));
    const action = player.choose(actions);
    if (action) player.act({ ...action, text: `${this.id}: ${action.text}` });
    if (action) player.futile.add(action.text);
    if (!this.isSaving) return;
    this.sharing.end();
    this.sharing = this.#attach();
  }

  wait(hours: number): void {
    this.player.wait(hours);
    this.player.futile.clear();
    this.player.recordMessages();
    this.player.answerAll();
  }
}

/** Returns false if the two games never agree. */
function exchange(friends: readonly Friend[]): boolean {
  for (let round = 0; round < MAX_EXCHANGES; round++) {
    for (const { sharing } of friends) sharing.flush();
    const posts = friends.map(({ outbox }) => outbox.splice(0));
    if (posts.every((post) => post.length === 0)) return true;
    for (const [from, post] of posts.entries())
      for (const [at, { sharing, player }] of friends.entries()) {
        if (at === from) continue;
        for (const news of post) sharing.take(news);
        player.recordMessages();
        player.answerAll();
      }
  }
  return false;
}

export interface PlayedTogether {
  readonly outcomes: readonly string[];
  readonly faults: readonly string[];
  readonly lines: readonly string[];
}

/** Returns null if the quest cannot be set up. */
export function playTogether(library: QuestLibrary, key: string, seed: number): PlayedTogether | null {
  const isSaving = seed % 3 === 0;
  const ann = new Friend(library, 'ann', seed, isSaving);
  const ben = new Friend(library, 'ben', seed + 1000, isSaving);
  const both = [ann, ben];
  // Both have met the same people. The friend is somebody else otherwise.
  ben.game.standing = ann.game.standing;
  const first = ann.player.engine.setUp(key, NOT_OFFERED.test(key) ? null : QUESTOR);
  if (!first) return null;
  ann.player.engine.startQuestImmediate(first, true);
  ann.player.recordMessages();
  ann.player.answerAll();
  const faults = new Set<string>();
  const sharesAt = Math.floor(seed / 2) % 3;
  for (let step = 0; step < MAX_STEPS; step++) {
    const quest = [...ann.player.engine.quests.values()].find(({ definition }) => definition.key === key);
    if (step === sharesAt) {
      // It may be over already.
      if (!quest) return { outcomes: [], faults: [], lines: ann.player.story };
      const shared = ann.sharing.share(quest);
      if (!shared) return { outcomes: [], faults: ['it cannot be shared'], lines: ann.player.story };
      const setUp = sent(shared.setUp, readSetUp);
      if (!ben.sharing.join({ setUp, news: sent(shared.news, readNews) })) {
        return { outcomes: [], faults: ['a friend cannot join it'], lines: ann.player.story };
      }
      ben.player.recordMessages();
      ben.player.answerAll();
    }
    const isAway = step > AWAY_AFTER && step < AWAY_AFTER + AWAY_STEPS && seed % 2 === 0;
    // A friend who comes back gets the news first.
    if (step === AWAY_AFTER + AWAY_STEPS) exchange(both);
    const actors = step < sharesAt || isAway ? [ann] : both;
    actors[Math.floor(ann.game.random() * actors.length)]!.act();
    const agree = () => {
      // After loading, the friends meet again.
      if (isSaving) for (const { sharing } of both) sharing.tellAll();
      if (step >= sharesAt && !isAway && !exchange(both)) faults.add('the two games never agree');
    };
    agree();
    // No time passes for a friend who is away.
    if (step % 3 === 2) for (const one of isAway ? [ann] : both) one.wait([1, 5, 11, 24][step % 4]!);
    agree();
    if (step > sharesAt && !isAway && both.some(({ game }) => game.outcomes.length > 0)) break;
  }
  const outcomes = both.map(
    ({
      game: {
        outcomes: [outcome = 'endless'],
      },
    }) => outcome ?? 'left',
  );
  if (outcomes[0] !== outcomes[1]) faults.add(`it ends differently: ${outcomes.join(' and ')}`);
  const pays = both.map(({ game, kept }) => `${game.earned} gold and ${kept} items`);
  if (outcomes[0] === 'won' && pays[0] !== pays[1]) faults.add(`it pays differently: ${pays.join(' and ')}`);
  return { outcomes, faults: [...faults], lines: [...ann.player.story, '=====', ...ben.player.story] };
}

/** The faults that occur in this many plays. Players can only share quests that somebody offers. */
export function findSharingFaults(library: QuestLibrary, key: string, plays = 12): readonly string[] {
  if (!library.rowOf(key)) return [];
  const faults = new Set<string>();
  for (let seed = 1; seed <= plays; seed++)
    for (const fault of playTogether(library, key, seed)?.faults ?? []) faults.add(`${fault} (seed ${seed})`);
  return [...faults];
}
