/** Quests that a party does together: sends what happens in them to the other members, and takes over what they do. */

import type { Quest } from '../../../quests/machine/quest';
import { QuestSharing, type SharedQuest } from '../../../quests/machine/questSharing';
import { readSetUp } from '../../../quests/machine/sharedSetUp';
import { readNews } from '../../../quests/machine/together';
import type { Body } from '../../../rules/online/messages';
import { readSetting } from '../../../systems/settings/settings';
import { t } from '../../../text/textManager';
import { hudText } from '../../../ui/notify';
import type { Offers } from '../../../ui/online/offers';
import type { WorldQuests } from '../../quests/worldQuests';
import type { Party } from './party';

/** Milliseconds until the question disappears. */
const QUESTION_MS = 45_000;
/** Quests with which all characters begin. Friends who begin together do them together, without a question. */
const BEGINNINGS = ['TWOSWIM1'];
/** Seconds after which both games know that the other player is in the party. */
const MEETING_DELAY_S = 3;
/** Seconds between updates for friends. */
const SEND_INTERVAL_S = 0.25;

type Answer = Body<'questAnswered'>['answer'];

const offerOf = (id: string): string => `quest ${id}`;

export class SharedQuests {
  readonly #sharing: QuestSharing;
  /** Quests that the player was asked about, with their latest state. */
  readonly #offered = new Map<string, SharedQuest>();
  #wait = 0;
  /** Seconds until the player's quests are sent to friends who have just come. */
  #untilMeeting = Number.POSITIVE_INFINITY;
  readonly #undo: readonly (() => void)[];

  constructor(
    private readonly party: Party,
    private readonly offers: Offers,
    private readonly quests: Pick<WorldQuests, 'engine' | 'sites'>,
    character: string,
  ) {
    const { line } = party;
    this.#sharing = new QuestSharing(quests.engine, character, (news) => {
      // Without anybody to listen it counts as sent: friends who come later get everything.
      return line.peers.size === 0 || line.send('questNews', { ...news });
    });
    this.#undo = [
      () => this.#sharing.end(),
      line.on('questShared', (from, offer) => this.#receiveOffer(from, offer)),
      line.on('questAnswered', (from, { id, answer }) => this.#hearAnswer(from, id, answer)),
      line.on('questNews', (from, raw) => this.#receiveNews(from, raw)),
      line.peerLeft.on(({ id }) => this.#sharing.friendLeft(id)),
      ...[line.peerCame, line.welcomed].map((met) =>
        met.on(() => {
          this.#untilMeeting = MEETING_DELAY_S;
        }),
      ),
    ];
  }

  /** Call once a frame. */
  update(seconds: number): void {
    this.#untilMeeting -= seconds;
    if (this.#untilMeeting <= 0) this.#meet();
    this.#wait -= seconds;
    if (this.#wait > 0) return;
    this.#wait = SEND_INTERVAL_S;
    this.#sharing.flush();
  }

  #meet(): void {
    this.#untilMeeting = Number.POSITIVE_INFINITY;
    this.#sharing.tellAll();
    for (const key of BEGINNINGS) {
      const quest = this.quests.engine.running(key);
      if (quest && this.party.line.peers.size > 0) this.#send(quest);
    }
  }

  /**
   * Returns a function that shares the quest and returns a text for the player. Null without a party, and for quests that
   * are not in a pack's list: the main story, letters, and what the princes wish. Friends would refuse those.
   */
  share(uid: number): (() => string) | null {
    const { party } = this;
    const { engine } = this.quests;
    const quest = engine.getQuest(uid);
    if (!quest || !engine.library.rowOf(quest.definition.key)) return null;
    if (!party.state || party.state.members.length < 2) return null;
    return () => {
      const isSent = party.line.peers.size > 0 && this.#send(quest);
      return t(isSent ? 'quest.shared' : 'quest.notShared', { name: quest.title });
    };
  }

  #send(quest: Quest): boolean {
    const shared = this.#sharing.share(quest);
    if (!shared) return false;
    const { setUp, news } = shared;
    return this.party.line.send('questShared', {
      name: quest.title,
      setUp: { ...setUp },
      news: { ...news },
    });
  }

  /** Both send theirs: that of the player who has begun it counts, otherwise that of the lower id. */
  #beginTogether(from: string, offer: SharedQuest): void {
    const own = this.#sharing.ownOf(offer.setUp.key, offer.news.id);
    const hasBegun = offer.news.parts.some(
      ([name, , , log]) => name === 'log' && Array.isArray(log) && log.length > 0,
    );
    if (own?.log.size === 0 && (hasBegun || from < this.party.self)) this.#join(offer);
  }

  #receiveOffer(from: string, { name: sent, setUp: rawSetUp, news: rawNews }: Body<'questShared'>): void {
    const [setUp, news] = [readSetUp(rawSetUp), readNews(rawNews)];
    if (!this.party.isMate(from) || !setUp || !news) return;
    const { id } = news;
    if (BEGINNINGS.includes(setUp.key)) {
      this.#beginTogether(from, { setUp, news });
      return;
    }
    const answer = (answer: Answer) => void this.party.line.send('questAnswered', { id, answer });
    const { library } = this.quests.engine;
    if (this.#sharing.find(id)) {
      answer('has');
      return;
    }
    const row = library.rowOf(setUp.key);
    const isUnwanted = row?.flag === 'X' && !readSetting('World', 'AdultQuests');
    if (!row || isUnwanted || !library.definition(setUp.key)) {
      answer('cannot');
      return;
    }
    this.#offered.set(id, { setUp, news });
    // Not in the friend's language.
    const name = library.definition(setUp.key)?.displayName || sent;
    const hasOwn = this.#sharing.ownOf(setUp.key, id) !== undefined;
    this.offers.make({
      key: offerOf(id),
      text: t(hasOwn ? 'quest.sharedInstead' : 'quest.sharedBy', { who: this.party.nameOf(from), name }),
      lapsesAfterMs: QUESTION_MS,
      answer: (agrees) => {
        const offer = this.#offered.get(id);
        this.#offered.delete(id);
        const quest = agrees && offer ? this.#join(offer) : null;
        answer(quest ? 'joins' : agrees ? 'cannot' : 'declines');
        if (agrees && !quest) hudText(t('quest.friend.cannotJoin', { name }));
      },
    });
  }

  #join(offer: SharedQuest): Quest | null {
    const quest = this.#sharing.join(offer);
    // Houses have the names that this game gives them.
    if (quest) this.quests.sites.rehouse([quest], (mapId, key) => this.quests.engine.usesSite(mapId, key));
    return quest;
  }

  #hearAnswer(from: string, id: string, answer: Answer): void {
    const quest = this.#sharing.find(id);
    if (!quest || !this.party.isMate(from)) return;
    if (answer === 'joins') this.#withdrawOffers(quest.definition.key);
    hudText(t(`quest.friend.${answer}`, { who: this.party.nameOf(from), name: quest.title }));
  }

  /**
   * Withdraws friends' offers of the same quest once one of them has joined the player's. Accepting an offer then would
   * take the player out of the quest that they share.
   */
  #withdrawOffers(key: string): void {
    for (const [id, { setUp }] of this.#offered) {
      if (setUp.key !== key) continue;
      this.#offered.delete(id);
      this.offers.withdraw(offerOf(id));
    }
  }

  #receiveNews(from: string, raw: Body<'questNews'>): void {
    const news = this.party.isMate(from) ? readNews(raw) : null;
    if (!news) return;
    const offer = this.#offered.get(news.id);
    if (offer) {
      this.#offered.set(news.id, { ...offer, news });
      return;
    }
    const { engine } = this.quests;
    const { messageCount } = engine;
    const name = this.#sharing.find(news.id)?.title ?? '';
    this.#sharing.take(news);
    // The player reads the same as the friend, and from whom it comes.
    if (engine.messageCount === messageCount) return;
    const isAsked = news.parts.some(([part, , , state]) => part === 'asked' && String(state) !== '');
    hudText(t(`quest.friend.${isAsked ? 'decides' : 'did'}`, { who: this.party.nameOf(from), name }));
  }

  end(): void {
    for (const undo of this.#undo) undo();
  }
}
