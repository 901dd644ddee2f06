/**
 * Shares quests with friends: sends their state whenever it has changed, and takes over what friends have done. A friend
 * who was away gets the whole state on return, also of quests that have ended meanwhile.
 */

import type { QuestEngine } from './engine';
import type { Quest } from './quest';
import { putAside, reclaimQuest } from './questSaves';
import { questFrom, type SharedSetUp, setUpOf } from './sharedSetUp';
import { beginTogether, knowsMore, newsOf, type QuestNews, takeNews, takeOverQuestions } from './together';

export interface SharedQuest {
  readonly setUp: SharedSetUp;
  readonly news: QuestNews;
}

export class QuestSharing {
  /** Ids of quests whose state the friends do not have yet. */
  readonly #changed = new Set<string>();
  readonly end: () => void;

  constructor(
    private readonly engine: QuestEngine,
    /** The player's id. */
    private readonly self: string,
    /** Sends a state to all friends. Returns false if that is not possible now. */
    private readonly send: (news: QuestNews) => boolean,
  ) {
    this.end = engine.changedTogether.on((id) => void this.#changed.add(id));
  }

  find(id: string): Quest | undefined {
    return [...this.engine.quests.values()].find(({ together }) => together?.id === id);
  }

  /** Everything that a friend needs to join the quest. */
  share(quest: Quest): SharedQuest | null {
    if (!quest.together) beginTogether(quest, `${this.self}:${Date.now()}:${quest.uid}`, this.self);
    this.engine.update(quest, []);
    const news = newsOf(quest);
    const setUp = setUpOf(quest);
    return news && setUp && { setUp, news };
  }

  /** The player's own quest of the same script, which would be in the way. */
  ownOf(key: string, id: string): Quest | undefined {
    return [...this.engine.quests.values()].find(
      ({ definition, together }) => definition.key === key && together?.id !== id,
    );
  }

  /**
   * Starts a friend's quest here. The player's own one of the same script is put aside, if it has begun, and can be
   * continued from the journal. Null if this game lacks the script.
   */
  join({ setUp, news }: SharedQuest): Quest | null {
    const { engine } = this;
    const known = this.find(news.id) ?? this.#reclaim(news.id);
    if (known) {
      this.take(news);
      return known;
    }
    const { key } = setUp;
    const definition = engine.library.definition(key);
    const quest =
      definition && questFrom(setUp, engine.nextUid, definition, engine, engine.library.tablesOf(key));
    if (!quest) return null;
    engine.nextUid++;
    const own = this.ownOf(key, news.id);
    if (own?.log.size === 0) engine.tearDown(own, false);
    else if (own) putAside(engine, own);
    beginTogether(quest, news.id, this.self);
    engine.byPlayer(() =>
      engine.runUpdate(() => {
        quest.startedAt = engine.time;
        engine.quests.set(quest.uid, quest);
        takeNews(quest, news, true);
        engine.host.onQuestStarted(quest.uid);
        // What the giver says to those who accept.
        if (news.told[1002]) quest.say(1002);
        engine.update(quest, []);
      }),
    );
    return quest;
  }

  /** A quest that the player had given up, and now does again. */
  #reclaim(id: string): Quest | undefined {
    for (const [uid, { quest }] of this.engine.shelved) {
      const { together } = quest as { readonly together?: { readonly id: string } };
      if (together?.id === id) return reclaimQuest(this.engine, uid).quest;
    }
    return undefined;
  }

  /** A friend's game has sent the state of a quest. */
  take(news: QuestNews): void {
    const { engine } = this;
    const quest = this.find(news.id);
    if (!quest) {
      // It ended while the friend was away.
      if (engine.endedTogether.has(news.id) && !isOver(news)) this.#changed.add(news.id);
      return;
    }
    engine.runUpdate(() => {
      const events = takeNews(quest, news);
      const waiting = quest.questions.length > 0 ? [] : quest.waitingEvents.splice(0);
      engine.update(quest, [...waiting, ...events]);
    });
    if (knowsMore(quest, news)) this.#changed.add(news.id);
  }

  /** A friend has left. What they were asked is now this player's decision. */
  friendLeft(friend: string): void {
    const { engine } = this;
    for (const quest of [...engine.quests.values()])
      if (takeOverQuestions(quest, friend)) engine.runUpdate(() => engine.update(quest, []));
  }

  /** Sends the state of all shared quests, as friends have met again. A game that knows more of one replies. */
  tellAll(): void {
    for (const { together } of this.engine.quests.values()) if (together) this.#changed.add(together.id);
  }

  /** Sends what has changed. */
  flush(): void {
    for (const id of this.#changed) {
      const quest = this.find(id);
      const news = (quest && newsOf(quest)) ?? this.engine.endedTogether.get(id);
      if (!news || this.send(news)) this.#changed.delete(id);
    }
  }
}

const isOver = ({ parts }: QuestNews): boolean =>
  parts.some(([name, , , state]) => name === 'end' && Array.isArray(state) && state[2] === true);
