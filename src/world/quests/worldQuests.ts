/**
 * Connects the quest engine to the world. `host` answers the scripts; `QuestStaging` and `QuestFoes` show
 * people, items and foes; `QuestTravels`, `QuestTalk` and `QuestNews` handle location, conversations and
 * messages.
 */

import * as v from 'valibot';
import { BUILDING } from '../../core/codes/places';
import { seededRandom } from '../../core/random';
import { type SaveSection, savedForm, section } from '../../core/saveSection';
import { list } from '../../core/schema';
import { placesOf } from '../../quests/journal/notebook';
import { isSameHouse } from '../../quests/machine/ending';
import { QuestEngine } from '../../quests/machine/engine';
import { syncQuestItems } from '../../quests/machine/questPack';
import { questSection } from '../../quests/machine/questSaves';
import type { QuestHost, QuestSite } from '../../quests/questHost';
import type { QuestLibrary } from '../../quests/script/library';
import { siteNameOf, townNameOf } from '../../quests/siteNames';
import { factionOf } from '../../rules/guilds/factions';
import { isOwnHall } from '../../rules/guilds/guilds';
import { SPELLS } from '../../rules/magic/spells';
import { liveVampirism } from '../../rules/magic/vampirism';
import { nameOf } from '../../rules/tableNames';
import type { BuildingSite, Scene } from '../../scenes/scene';
import { input } from '../../systems/input/input';
import { languageChanged } from '../../systems/language/language';
import { watchSetting } from '../../systems/settings/settings';
import { t } from '../../text/textManager';
import type { Hints } from '../character/hints';
import type { Company } from '../company/company';
import type { Fights } from '../fights/fights';
import type { Sailing } from '../sailing/sailing';
import type { Soundscape } from '../soundscape';
import type { WorldRuntime } from '../worldRuntime';
import { landAnswers } from './host/landAnswers';
import { QuestMessages } from './host/messages';
import { playerAnswers } from './host/playerAnswers';
import { withoutTutorialPages } from './host/tutorial';
import { PlaceHints } from './placeHints';
import { QuestCompany } from './questCompany';
import { QuestFoes } from './questFoes';
import { type Meanwhile, type Pressing, QuestJournalHost } from './questJournalHost';
import { questMarks, questsOnMap, wayTo } from './questMarks';
import { QuestNews } from './questNews';
import { openQuestLibrary, translateQuests } from './questPacks';
import { QuestSites } from './questSites';
import { QuestStaging } from './questStaging';
import { QuestTalk } from './questTalk';
import { QuestTravels } from './questTravels';
import { CovenCure } from './starters/covenCure';
import { FirstLetter } from './starters/firstLetter';
import { fatigueOf, foragingQuest } from './starters/foraging';
import { QuestLetters } from './starters/questLetters';
import { Summoning } from './starters/summoning';
import { Voyages } from './starters/voyages';
import { StoryDeeds } from './storyDeeds';
import { tellNews } from './tellNews';
import { WaitingGivers } from './waitingGivers';
import { WorkNearby } from './workNearby';
import { WorldUpdates } from './worldUpdates';

const FIRST_STORIES = ['_BRISIEN', '_TUTOR__', 'TWOSWIM1'];

const spellNumber = (name: string) => SPELLS.find((known) => known.name === name)?.id;

/** Other features that quests control. */
export interface QuestNeighbours {
  readonly company: Company;
  readonly sailing: Sailing;
  readonly hints: Hints;
  readonly soundscape: Soundscape;
}

/** Map ids of the places that the player knows. */
const KNOWN_PLACES = savedForm('knownPlaces', list(v.number(), 15_000));

export class WorldQuests {
  readonly engine: QuestEngine;
  readonly sites: QuestSites;
  readonly #hints = new PlaceHints((mapId, key) => this.#usesBuilding(mapId, key));
  readonly travels: QuestTravels;
  readonly #messages: QuestMessages;
  readonly foes: QuestFoes;
  readonly #staging: QuestStaging;
  readonly #journal: QuestJournalHost;
  readonly #news: QuestNews;
  readonly #company: QuestCompany;
  readonly #story: StoryDeeds;
  readonly #letters: QuestLetters;
  readonly #firstLetter: FirstLetter;
  readonly #voyages: Voyages;
  readonly #updates: WorldUpdates;
  readonly #givers: WaitingGivers;
  readonly #undo: readonly (() => void)[];
  #minute = 0;
  /** Items and the tracker must be updated before the next game minute, for example after a door or a window. */
  #isStale = false;

  static async open(world: WorldRuntime, fights: Fights, near: QuestNeighbours): Promise<WorldQuests> {
    return new WorldQuests(world, fights, near, await openQuestLibrary());
  }

  private constructor(
    private readonly world: WorldRuntime,
    fights: Fights,
    private readonly near: QuestNeighbours,
    library: QuestLibrary,
  ) {
    this.sites = new QuestSites(world);
    this.#messages = new QuestMessages(world);
    this.travels = new QuestTravels(world, this.sites);
    this.foes = new QuestFoes(world, fights, near.sailing, () => this.engine);
    this.engine = new QuestEngine(this.#host(), library);
    const { engine, sites } = this;
    this.#staging = new QuestStaging(world, fights, engine, this.foes);
    const work = new WorkNearby(world, engine, sites);
    this.#journal = new QuestJournalHost(
      engine,
      (site) => sites.isOnMap(site),
      () => this.#meanwhile(work),
      (uid) => world.others.shareQuest(uid),
      () => this.#duty(),
      () => world.hud.promised.all().flat(),
    );
    const hud = world.canvas.parentElement ?? document.body;
    this.#news = new QuestNews(hud, engine, this.#journal, (site) => wayTo(world, site));
    this.#company = new QuestCompany(world, engine, near.company);
    this.#story = new StoryDeeds(world, engine);
    this.#letters = new QuestLetters(world, engine);
    this.#firstLetter = new FirstLetter(world, engine);
    this.#updates = new WorldUpdates(world);
    this.#givers = new WaitingGivers(world, engine);
    this.#voyages = new Voyages(world, engine, this.#updates);
    const [summoning, cure] = [new Summoning(world, engine), new CovenCure(world, engine)];
    new QuestTalk(world, engine, sites, this.#staging.people, summoning, cure, work, this.#messages);
    this.#answerForHouses();
    this.#answerForThings();
    this.#undo = [this.#showMarks(), ...this.#listen()];
  }

  /** The engine's interface to the game. The parts that are created later are used only once a quest runs. */
  #host(): QuestHost {
    const { world, travels } = this;
    const random = seededRandom(Math.floor(Math.random() * 0xffffffff));
    const telling = this.#messages.answers;
    return {
      now: () => world.clock.ownMinutes,
      sharedMinutes: () => world.clock.sharedMinutes?.() ?? null,
      random,
      ...playerAnswers(world, random),
      ...landAnswers(world, this.sites, random),
      ...telling,
      ...withoutTutorialPages(telling, (wanted) => this.near.hints.setWanted(wanted)),
      ...this.foes.answers,
      whereabouts: () => travels.whereabouts(),
      moveTo: (site, marker) => this.#messages.moveAfter(() => travels.moveTo(site, marker)),
      mountCurrentSite: () => this.#staging.update(),
      questChanged: (uid) => this.#news.changed(uid, this.engine.isByPlayer),
      onQuestStarted: (uid) => {
        if (this.engine.isByPlayer) this.#journal.noteChange(uid, true);
      },
      onQuestEnded: (uid, outcome) => {
        if (outcome) this.#news.ended(uid, outcome);
        const quest = this.engine.getQuest(uid);
        if (quest && (outcome === 'won' || outcome === 'lost'))
          void this.#company.rememberGiver(quest, outcome);
        this.#voyages.ended(quest?.definition.key);
      },
      leaveShip: () => this.#messages.runAfter(() => this.#voyages.goOn()),
      note: (text) => {
        this.#journal.write(text);
        tellNews(t('quest.news.note'));
      },
      playSong: (name) => this.near.soundscape.playStory(name),
      updateWorld: (change) => this.#updates.update(change),
    };
  }

  #usesBuilding(mapId: number, buildingKey: number): boolean {
    return this.engine.usesSite(mapId, buildingKey) || this.#givers.isExpected(mapId, buildingKey);
  }

  /**
   * Names buildings that a quest has spoken of, and the player's own guild hall. Where a quest
   * giver waits, the door is open at any hour.
   */
  #answerForHouses(): void {
    const { quests, doors } = this.world;
    const isOfQuest = ({ location: { mapTableData }, key }: BuildingSite) =>
      this.#usesBuilding(mapTableData.mapId, key);
    const isHouse = ({ building }: BuildingSite) => building.data.buildingType >= BUILDING.House1;
    const isSpokenOf = ({ location: { mapTableData }, key }: BuildingSite) => {
      const isIt = (site: QuestSite | null) => site?.buildingKey === key && site.mapId === mapTableData.mapId;
      return (
        isIt(this.#journal.goal) ||
        [...this.engine.quests.values()].flatMap(placesOf).some(isIt) ||
        this.engine.ended.some(({ houses }) => houses?.some(isSameHouse([mapTableData.mapId, key])))
      );
    };
    const isMarked = ({ location: { mapTableData }, key }: BuildingSite) =>
      this.#hints.of(mapTableData.mapId, key)?.questPlaceResourceHintTypeReceived ===
      'LocationWasMarkedOnMap';
    const isKnown = (site: BuildingSite) =>
      isMarked(site) || isSpokenOf(site) || isOwnHall(this.world.player, site.building.data);
    doors.buildingName.answer('quest', (site) =>
      isHouse(site) && isKnown(site) ? this.sites.nameOf(site) : null,
    );
    // Vampires cannot come by day.
    const isOfClan = ({ location: { mapTableData }, key }: BuildingSite) =>
      liveVampirism(this.world.player) !== null &&
      this.engine
        .settlersAt([mapTableData.mapId, key])
        .some(({ faction }) => factionOf(faction)?.kind === 'clan');
    doors.admits.answer('quest', (site) => (isOfQuest(site) || isOfClan(site) ? 'open' : null));
    quests.isEmptied.answer('quest', ({ location: { mapTableData }, key }) =>
      this.engine.empties(mapTableData.mapId, key),
    );
    quests.leadsTo.answer('quest', (dungeon) =>
      [...this.engine.quests.values()]
        .flatMap(placesOf)
        .some(({ siteType, mapId }) => siteType === 'Dungeon' && mapId === dungeon),
    );
    quests.placeTold.answer('quest', ({ location: { mapTableData }, key }) =>
      this.#hints.of(mapTableData.mapId, key),
    );
  }

  #answerForThings(): void {
    const { engine, world } = this;
    world.quests.isRunning.answer('quest', (uid) => engine.quests.has(uid));
    world.quests.isOnBody.answer(
      'quest',
      ({ uid, symbol }) => engine.getQuest(uid)?.getItem(symbol)?.at?.startsWith('foe ') ?? false,
    );
    world.quests.awaitsSpell.answer('quest', (name) => {
      const spell = spellNumber(name);
      return spell !== undefined && [...engine.quests.values()].some((quest) => quest.waitsForSpell(spell));
    });
    world.quests.useItem.answer('quest', (ref) => {
      const isAwaited = engine.getQuest(ref.uid)?.waitsForUse(ref.symbol);
      const hasText = engine.use(ref);
      // Without another errand, the tracker follows the letter that was read last.
      if (hasText) this.#journal.noteChange(ref.uid);
      if (this.#story.used(ref) || hasText) return 'told';
      return isAwaited ? 'done' : null;
    });
  }

  /** Fatigue that the quest about work with a tool here costs. Undefined if there is none. */
  workFatigue(tool: string): number | undefined {
    const { engine, world } = this;
    const quest = engine.library.definition(foragingQuest(world, tool) ?? '');
    return quest && (world.player.maxFatigue * fatigueOf(quest)) / 100;
  }

  /**
   * Starts the quest about work with a tool, which brings its own duration and fatigue. False if there is
   * none.
   */
  startWork(tool: string): boolean {
    const { engine, world } = this;
    const tale = foragingQuest(world, tool);
    return tale !== null && engine.library.definition(tale) !== undefined
      ? engine.startQuest(tale) !== null
      : false;
  }

  #showMarks(): () => void {
    let isOn = true;
    this.world.hud.compassMarks.answer('quest', () =>
      isOn ? questMarks(this.world, this.engine, this.#journal, this.#staging.people) : [],
    );
    this.world.hud.mapMarks.answer('quest', () =>
      isOn ? questsOnMap(this.#journal, this.engine.host, this.world.data.maps) : [],
    );
    return watchSetting('Gameplay', 'QuestMarks', (on) => {
      isOn = on;
    });
  }

  #duty(): Pressing | null {
    const duty = this.world.hud.duty.first();
    if (!duty) return null;
    const { name, task, timeLeft, to } = duty;
    return { name, text: task, timeLeft, site: to && this.sites.town(to) };
  }

  /** What to do while the main quest can only wait: leave the dungeon, sleep or find work. */
  #meanwhile(work: WorkNearby): Meanwhile | null {
    if (this.world.controller.mode === 'dungeon')
      return { name: t('quest.meanwhile.way'), text: t('quest.meanwhile.out'), site: null };
    const site = work.nearest();
    if (!site) return null;
    const name = t('quest.meanwhile.living');
    const { buildingName } = site;
    const bed = work.isHere(site) ? null : work.bedUntil(site);
    if (bed) {
      const inn = bed.buildingName;
      const elsewhere = inn ? 'quest.meanwhile.bed' : 'quest.meanwhile.bedTown';
      const text = work.isHere(bed) ? 'quest.meanwhile.sleep' : elsewhere;
      return { name, text: t(text, { where: buildingName, inn, town: townNameOf(bed) }), site: bed };
    }
    const circle = work.membersOnlyGuild(site);
    if (circle) {
      const text = work.isHere(site) ? 'quest.meanwhile.joinHere' : 'quest.meanwhile.join';
      return { name, text: t(text, { guild: nameOf('guild', circle.name), where: buildingName }), site };
    }
    const text = work.isHere(site)
      ? t(work.isAtInn ? 'quest.meanwhile.askHost' : 'quest.meanwhile.ask')
      : t(buildingName ? 'quest.meanwhile.work' : 'quest.meanwhile.town', {
          where: siteNameOf(site),
        });
    return { name, text, site };
  }

  #listen(): readonly (() => void)[] {
    const { engine, world } = this;
    return [
      world.events.spellCast.on(({ name }) => {
        const spell = spellNumber(name);
        if (spell !== undefined) engine.handle({ kind: 'cast', spell });
      }),
      world.controller.entered.on(() => {
        this.#staging.clear();
        this.#staging.update();
        // As in `#left`: a player who loads a game in a house has not left it.
        if (!world.isTravelling) engine.handle();
        void this.foes.restrainReturned();
      }),
      world.arrived.on(() => engine.handle()),
      world.controller.left.on((scene) => this.#left(scene)),
      ...[
        input.windowsChanged,
        world.controller.entered,
        world.controller.left,
        world.arrived,
        world.events.looted,
      ].map((change) =>
        change.on(() => {
          this.#isStale = true;
        }),
      ),
      world.events.personSlain.on(({ living }) => {
        if (living) this.#company.slain(living.res);
      }),
      languageChanged.on(() => {
        translateQuests(engine.library);
        this.#updateSites();
        this.#isStale = true;
      }),
      world.played.on(() => this.#played()),
      // While the player rests, only the time left of a quest changes.
      world.drawn.on(() => {
        const hour = Math.floor(world.clock.ownMinutes / 60);
        if (hour === this.#shownHour) return;
        this.#shownHour = hour;
        this.#news.passHour();
      }),
    ];
  }

  #left(scene: Scene): void {
    this.#staging.clear();
    // The street through which a loaded game or a journey leads into a house.
    if (this.world.isTravelling) return;
    this.engine.leaveFoes();
    if (scene.mode !== 'exterior') this.engine.handle({ kind: 'exits', locationType: -1 });
  }

  /** Towns may have changed since the quests were saved. Names of houses follow the language. */
  #updateSites(): void {
    const { engine } = this;
    const quests = [...engine.quests.values(), ...engine.offers.map(({ quest }) => quest)];
    this.sites.rehouse(quests, (mapId, key) => engine.usesSite(mapId, key));
  }

  /** Game hour in which the tracker was last updated. */
  #shownHour = 0;

  #played(): void {
    this.travels.reportMoves(this.engine);
    const minute = Math.floor(this.world.clock.ownMinutes);
    const isSameMinute = minute === this.#minute && !this.#news.hasNews;
    if (isSameMinute && !this.#isStale) return;
    this.#isStale = false;
    syncQuestItems(this.engine, this.world.player);
    if (isSameMinute) {
      this.#news.showTracker();
      return;
    }
    this.#minute = minute;
    this.engine.passTime();
    this.foes.releaseOrphans();
    this.#story.update();
    this.#letters.update();
    this.#firstLetter.update();
    this.#news.showNews();
    this.#company.update();
    this.#givers.update();
    this.#voyages.update();
  }

  /** Starts the quests for a new character. */
  beginStory(): void {
    for (const key of FIRST_STORIES) if (this.engine.library.definition(key)) this.engine.startQuest(key);
  }

  /** Moves the player to a site. */
  moveTo(site: QuestSite, marker: number | null): Promise<void> {
    return this.travels.moveTo(site, marker);
  }

  get sections(): readonly SaveSection[] {
    const { knownPlaces } = this.world.quests;
    const running = questSection(this.engine);
    return [
      {
        ...running,
        write: () => {
          this.foes.saveWounds();
          this.foes.countComing();
          return running.write();
        },
        load: (raw) => {
          running.load(raw);
          this.#updateSites();
          this.#givers.update();
        },
      },
      this.#journal.section,
      this.#voyages.section,
      this.#updates.section,
      this.#hints.section,
      section(KNOWN_PLACES, {
        write: () => [...knownPlaces],
        load: (places) => {
          knownPlaces.clear();
          for (const mapId of places) knownPlaces.add(mapId);
        },
      }),
    ];
  }

  end(): void {
    for (const undo of this.#undo) undo();
    this.#staging.clear();
    this.foes.end();
    this.#news.end();
    this.#letters.end();
  }
}
