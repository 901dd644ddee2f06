/** Conversations about quests: quest givers, rumours, and people with a part in a quest. */

import { faceOf, type Person, portraitOf, residentOf } from '../../life/towns/resident';
import type { QuestEngine } from '../../quests/machine/engine';
import type { Quest } from '../../quests/machine/quest';
import { syncQuestItems } from '../../quests/machine/questPack';
import { isAtSite } from '../../quests/machine/whereabouts';
import type { QuestSite, QuestText } from '../../quests/questHost';
import { siteNameOf, townNameOf } from '../../quests/siteNames';
import {
  drawOffer,
  firstToDo,
  givesWork,
  HouseOffers,
  jobsOf,
  offerOf,
  offerQuest,
  openOffers,
  type QuestGiver,
} from '../../quests/talk/offers';
import { paragraphsOf } from '../../quests/talk/paragraphs';
import {
  answerTopic,
  mentionedSites,
  type QuestTopic,
  questorGreeting,
  questRumour,
  questTopics,
  siteLeftOut,
  wayQuestion,
} from '../../quests/talk/topics';
import type { StandingPerson } from '../../scenes/scene';
import { readSetting } from '../../systems/settings/settings';
import { addressText } from '../../text/compose';
import { t } from '../../text/textManager';
import { hudText, messageBox } from '../../ui/notify';
import { pickFromList } from '../../ui/parts/pickFromList';
import type { TalkTopic } from '../../ui/talk/enhancedTalk';
import { peopleHere } from '../towns/peopleHere';
import type { WorldRuntime } from '../worldRuntime';
import type { QuestMessages, Speaker } from './host/messages';
import { applicantFor, covenOf, giverFrom } from './questGivers';
import { wayOutdoors } from './questMarks';
import type { QuestPeople } from './questPeople';
import type { QuestSites } from './questSites';
import type { CovenCure } from './starters/covenCure';
import type { Summoning } from './starters/summoning';
import { readTownId } from './waitingGivers';
import type { WorkNearby } from './workNearby';

/**
 * Null stays null, so a hook without quest text gives no answer.
 */
const textOf = (text: QuestText | null): string | null => text && paragraphsOf(text).join('\n');

/**
 * Adds the quests' part to conversations. It has no public methods: the constructor registers
 * callbacks with `world.talk`, and everything runs from there. `begins` has to come before
 * `greeting`, because it leaves the word that the greeting then speaks.
 */
export class QuestTalk {
  /** What a giver who waits for their errand says first in the conversation that begins. */
  #word: QuestText | null = null;
  /**
   * Givers whom the player has already asked for work. `#work` looks here for a colleague to name
   * instead of starting another offer.
   */
  readonly #offers = new HouseOffers();

  constructor(
    private readonly world: WorldRuntime,
    private readonly engine: QuestEngine,
    private readonly sites: QuestSites,
    private readonly people: QuestPeople,
    private readonly summoning: Summoning,
    private readonly covenCure: CovenCure,
    private readonly nearby: WorkNearby,
    private readonly messages: QuestMessages,
  ) {
    const { talk } = world;
    talk.personName.answer('quest', (person) => people.roleOf(person)?.name ?? null);
    // False becomes null, which leaves the conversation to others. Only true claims it.
    talk.begins.answer(
      'quest',
      (person) => messages.spokenBy(this.#speaker(person), () => this.#begins(person)) || null,
    );
    // A word kept by `#begins` goes before the general greeting of a quest giver.
    talk.greeting.answer('quest', (person) =>
      textOf(this.#word ?? questorGreeting(engine, this.people.npcOf(person))),
    );
    talk.rumour.answer('quest', () => textOf(questRumour(engine, engine.host.whereabouts().regionName)));
    // People of quests and of the story have their own errands, which they offer themselves.
    talk.work.answer('quest', (person) => (person.isOfStory ? null : this.#work(this.#giverOf(person))));
    talk.topics.answer('quest', (person) => this.#topics(person));
  }

  /**
   * People without a ready description get one from their sprite, name seed and the local climate.
   */
  #whoIs({ who, flat, nameSeed }: StandingPerson): Person {
    return who ?? residentOf(flat, nameSeed, this.world.climateHere());
  }

  #speaker(person: StandingPerson): Speaker {
    return { name: this.world.personName(person), face: faceOf(person.flat, this.#whoIs(person)) };
  }

  /** True if a quest has taken over the conversation. */
  #begins(person: StandingPerson): boolean {
    // Comes before the click, so that the engine decides by what the player carries now.
    syncQuestItems(this.engine, this.world.player);
    const npc = this.people.npcOf(person);
    // Has to be taken before the click, as the comparison below shows whether the click moved a
    // quest on.
    const before = this.#progressWith(npc);
    let isAnswered = false;
    // `listen` holds back what the quest says, so that it can become either a message or a
    // greeting. Each new conversation overwrites the word of the last one.
    this.#word = this.messages.listen(() => {
      isAnswered = this.engine.clickPerson(npc);
    });
    // A giver or keeper who only waits still sells, lets rooms and answers questions.
    const isWaiting = before !== '' && before === this.#progressWith(npc);
    // The word stays in `#word`, and the greeting of the usual conversation speaks it.
    if (this.#word && isWaiting) return false;
    // Here the word is shown at once and then forgotten, otherwise the greeting would repeat it.
    if (this.#word) this.messages.tell(this.#word);
    this.#word = null;
    if (isAnswered) return true;
    if (!this.engine.isMuted(npc)) return this.engine.beginTalk(person.factionId);
    // People who are muted do not get the usual conversation: they give their greeting as a quest
    // giver or a short notice, and both end in true.
    const greeting = questorGreeting(this.engine, npc);
    if (greeting) this.messages.tell(greeting);
    else hudText(t('quest.silent', { name: this.world.personName(person) }));
    return true;
  }

  /** Finished tasks of the quests with this resident, as text for comparison. Empty for other people. */
  #progressWith(npc: string): string {
    // A quest's giver always counts. Others with a part count only if their id is that of a town
    // resident, so for the rest a word from the quest takes over the conversation.
    const isIn = ({ questor, resources }: Quest) =>
      questor === npc ||
      (readTownId(npc) !== null &&
        [...resources.values()].some((one) => one.kind === 'Person' && one.npc === npc));
    return [...this.engine.quests.values()]
      .filter(isIn)
      .map(({ uid, tasks }) => {
        // Tasks without work of their own are left out, so they do not pass for progress. A quest
        // with uid 5 gives "5: " before its first finished task and "5: _met" after `_met`. The
        // first is not empty either, which tells a quest without progress from no quest at all.
        const done = [...tasks.values()].filter(({ triggered, work }) => triggered && work.length > 0);
        return `${uid}: ${done.map(({ symbol }) => symbol).join(' ')}`;
      })
      .join();
  }

  /**
   * Null for those who never give work: family, children and people without a location. Callers
   * treat them like people who have none to give.
   */
  #giverOf(person: StandingPerson): QuestGiver | null {
    const { site, location } = person.scene;
    const isFamily = this.world.talk.relation.first(person) !== null;
    if (!location || isFamily || person.who?.job === 'child') return null;
    const { gender, look, coat } = this.#whoIs(person);
    // A faction of 0 counts as none, so the search goes on from the building to the coven and then
    // to the people of the region. Outside a building the town is the site.
    return giverFrom(person, {
      npc: this.people.npcOf(person),
      name: this.world.personName(person),
      sex: gender,
      looks: { look, coat },
      faction: site?.building.data.factionId || covenOf(person) || peopleHere(this.world),
      site: site ? this.sites.of(site) : this.sites.town(location),
    });
  }

  /** Offers the player a quest, or a choice of several. */
  #askForWork(giver: QuestGiver): null {
    // Returns null because the offer appears in windows of its own and leaves no answer to show in
    // the talk.
    const applicant = applicantFor(giver, this.world.player);
    const { engine } = this;
    const offer = (quest: Quest | null) => {
      if (!quest) return void messageBox(t('quest.work.none'), { title: giver.name });
      this.#offers.add(giver);
      const speaker = giver.looks ? { name: giver.name, face: portraitOf(giver.looks) } : null;
      this.messages.spokenBy(speaker, () => offerQuest(engine, quest, applicant));
    };
    if (readSetting('World', 'ChooseGuildJobs')) {
      // Keyed by the name on display, so two jobs with the same name become one entry, and the
      // later one counts. Keys and values keep the same order, which lets the index from the list
      // find its job.
      const jobs = new Map(
        jobsOf(engine, giver, applicant).map(({ name }) => [
          engine.library.definition(name)?.displayName || name,
          name,
        ]),
      );
      const take = (index: number) => offer(offerOf(engine, giver, [...jobs.values()][index]!));
      // A list with a single entry would be no choice, so one job or none goes on to the ordinary
      // draw below.
      if (jobs.size > 1) {
        // The giver is remembered as soon as the list opens, even if the player picks nothing.
        // `take` runs later, after this method has returned.
        this.#offers.add(giver);
        pickFromList([...jobs.keys()], take, giver.name);
        return null;
      }
    }
    offer(drawOffer(engine, giver, applicant));
    return null;
  }

  #wayTo(name: string, site: QuestSite): string {
    const { here, host } = this.engine;
    // Left empty if the question is about the building itself, which would otherwise be named
    // twice.
    const house = site.buildingName === name ? '' : site.buildingName;
    if (site.mapId === here.mapId) {
      // Null if no direction can be given; then the text names only the place.
      const way = wayOutdoors(this.world, site);
      return way === null
        ? t(house ? 'quest.way.house' : 'quest.way.here', { name, house })
        : t(house ? 'quest.way.houseSeen' : 'quest.way.hereSeen', { name, house, way });
    }
    const town = townNameOf(site);
    // A town is not given as its own address. If neither house nor town is left to name, the
    // region takes their place.
    const where = addressText(house, town === name ? '' : town) || host.regionText(site.regionName);
    const way = { name, where, direction: t(`talk.direction.${host.directionTo(site)}`) };
    return t('quest.way.away', way);
  }

  /** The answer about a topic, with directions if it does not mention the town. */
  #about(topic: QuestTopic): string | null {
    const answer = textOf(answerTopic(this.engine, topic));
    // A topic without an answer gets no directions either.
    const site = answer && siteLeftOut(this.engine, topic, answer);
    return site ? `${answer}\n${this.#wayTo(topic.name, site)}` : answer;
  }

  #topics(person: StandingPerson): readonly TalkTopic[] {
    const self = this.world.personName(person);
    // The full list is also passed to `wayQuestion`, which words each question with the others in
    // view.
    const ways = mentionedSites(this.engine).filter(
      ({ name, site }) => name !== self && !isAtSite(this.engine.here, site),
    );
    return [
      ...this.summoning.topics(person),
      ...this.covenCure.topics(person),
      // Not about the person themselves, nor the way to the building that the player is in.
      ...questTopics(this.engine)
        .filter(({ name }) => name !== self)
        .map(
          (topic): TalkTopic => ({
            label: t(topic.kind === 'Item' ? 'quest.topic.thing' : 'quest.topic.about', { name: topic.name }),
            // Worked out only when the player asks, so the answer fits the state of the quest at
            // that moment.
            answer: () => this.#about(topic),
          }),
        ),
      ...ways.map(
        ({ name, site }): TalkTopic => ({
          label: wayQuestion(name, site, ways),
          answer: () => this.#wayTo(name, site),
        }),
      ),
    ];
  }

  /**
   * Chooses the answer in a fixed order: an errand that has to be done first, a colleague who
   * already has an offer open, an offer of their own, and last a hint where else to ask. Without a
   * giver the first three drop out, since null runs through each condition.
   */
  #work(giver: QuestGiver | null): TalkTopic {
    const label = t('quest.work.ask');
    const applicant = giver && applicantFor(giver, this.world.player);
    const first = applicant && firstToDo(this.engine, giver, applicant);
    if (first) return { label, answer: () => t('quest.work.first', { name: first.title }) };
    const hasWork = applicant && this.#hasWork(giver);
    // A colleague counts only while they are in the same building as the player.
    const isHere = (npc: string) =>
      [...(this.world.controller.inner?.people ?? [])].some((person) => this.people.npcOf(person) === npc);
    const colleague = hasWork && this.#offers.colleagueOf(this.engine, giver, applicant, isHere);
    if (colleague) return { label, answer: () => t('quest.work.colleague', { name: colleague.name }) };
    // Only a real offer ends the talk, because its own windows follow.
    return hasWork
      ? { label, answer: () => this.#askForWork(giver), ends: true }
      : { label, answer: () => this.#whoHasWork(giver?.group) };
  }

  /** Some guilds give work only to members, and say so at once. */
  #hasWork(giver: QuestGiver): boolean {
    // Someone without a rank needs at least one offer that is open to them. A member passes this
    // part even without one, but `givesWork` has to agree in both cases.
    const applicant = applicantFor(giver, this.world.player);
    return (
      (applicant.rank !== null || openOffers(this.engine, giver, applicant).length > 0) &&
      givesWork(this.engine, giver, applicant)
    );
  }

  /** Whether somebody who works in this building has work for the player. Guests speak only for themselves. */
  #hasWorkHere(): boolean {
    // Family and children drop out here too, as `#giverOf` returns null for them.
    return [...(this.world.controller.inner?.people ?? [])].some((person) => {
      const giver = person.isOfStory ? null : this.#giverOf(person);
      return giver !== null && giver.group !== 'Commoners' && this.#hasWork(giver);
    });
  }

  /** People without work send the player to a colleague, otherwise to the nearest place that has some. */
  #whoHasWork(group?: string): string {
    // Null if no place is known to have work. The building that the player is in can be the
    // nearest one too.
    const site = this.nearby.nearest();
    // Innkeepers do not recommend themselves.
    const isHost = group === 'Merchants' && this.nearby.isAtInn;
    const isHere = site !== null && this.nearby.isHere(site);
    if (isHere && this.nearby.membersOnlyGuild(site)) return t('quest.work.members');
    // The people in the room are looked through only if the nearest place is not this one. A guest
    // at an inn is sent to the host, while the host skips this step.
    if (!isHost && (isHere || this.#hasWorkHere()))
      return t(this.nearby.isAtInn ? 'quest.work.host' : 'quest.work.here');
    // The nearest place can still be this one only if the innkeeper is speaking, and they have
    // nobody else to name.
    if (!site || isHere) return t('quest.work.none');
    return t('quest.work.elsewhere', { way: this.#wayTo(siteNameOf(site), site) });
  }
}
