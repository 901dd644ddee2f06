/** Quests in the running game: tells them what happens, and puts up what they bring into the world. */

import type { LocationRecord } from '../../assets/records';
import type { Fighter } from '../../combat/battlefield';
import { isDown } from '../../combat/battlefield';
import { BUILDING } from '../../core/codes/places';
import type { SaveSection } from '../../core/saveSection';
import { MAP_PIXEL_METRES, WORLD_WIDTH } from '../../core/units';
import { residentOf } from '../../life/towns/resident';
import { QuestEngine } from '../../quests/machine/engine';
import { questSection } from '../../quests/machine/questSaves';
import type { FoeOrders, QuestRef, QuestSite, QuestText, Whereabouts } from '../../quests/questHost';
import { drawOffer, givesWork, offerQuest, type QuestGiver } from '../../quests/talk/offers';
import { paragraphsOf } from '../../quests/talk/paragraphs';
import { answerTopic, questorGreeting, questRumour, questTopics } from '../../quests/talk/topics';
import type { ItemRecord } from '../../rules/items/item';
import { changeLegalReputation } from '../../rules/law/law';
import { SPELLS } from '../../rules/magic/spells';
import type { QuestPlace } from '../../rules/talk/keySubjectHints';
import type { StandingPerson } from '../../scenes/people/standingPeople';
import type { BuildingSite, Scene } from '../../scenes/scene';
import { input } from '../../systems/input/input';
import { readSetting, watchSetting } from '../../systems/settings/settings';
import { t } from '../../text/textManager';
import { heraldQuest } from '../../ui/journal/questHerald';
import { type JournalPage, showQuestJournal } from '../../ui/journal/questJournal';
import { QuestTracker } from '../../ui/journal/questTracker';
import { hudText, messageBox } from '../../ui/notify';
import type { TalkTopic } from '../../ui/talk/enhancedTalk';
import { questRespawn } from '../character/respawn';
import type { Fights } from '../fights/fights';
import type { WorldRuntime } from '../worldRuntime';
import { taleOfWork } from './foraging';
import { applicantFor, covenOf, giverFrom } from './questGivers';
import { QuestJournalHost } from './questJournalHost';
import { QuestLetters } from './questLetters';
import { questMarks } from './questMarks';
import { QuestMounts, questOfFoe } from './questMounts';
import { openQuestLibrary } from './questPacks';
import { QuestSites } from './questSites';
import { StoryDeeds } from './storyDeeds';
import { Summoning } from './summoning';
import { Voyages } from './voyages';
import { questHost } from './worldQuestHost';

/** Game minutes for which a quest counts as begun just now. */
const NEW_MINUTES = 5;
const FIRST_STORIES = ['_BRISIEN', '_TUTOR__'];

const worded = (text: QuestText | null): string | null => text && paragraphsOf(text).join('\n');

export class WorldQuests {
  /** What people have said of the way to each house that a quest names. */
  readonly #toldOf = new Map<string, QuestPlace>();
  readonly engine: QuestEngine;
  readonly sites: QuestSites;
  readonly #mounts: QuestMounts;
  readonly #journal: QuestJournalHost;
  readonly #tracker: QuestTracker;
  readonly #story: StoryDeeds;
  readonly #summoning: Summoning;
  readonly #letters: QuestLetters;
  readonly #voyages: Voyages;
  readonly #undo: (() => void)[];
  #marks = true;
  #minute = 0;
  /** Quests whose journal has changed since the screen was last told. */
  readonly #changed = new Set<number>();
  #location: LocationRecord | null = null;

  static async open(world: WorldRuntime, fights: Fights): Promise<WorldQuests> {
    return new WorldQuests(world, fights, await openQuestLibrary());
  }

  private constructor(
    private readonly world: WorldRuntime,
    private readonly fights: Fights,
    library: Awaited<ReturnType<typeof openQuestLibrary>>,
  ) {
    const { hooks, controller } = world;
    this.sites = new QuestSites(world);
    this.engine = new QuestEngine(
      {
        ...questHost(world, this.sites),
        whereabouts: () => this.whereabouts(),
        mountCurrentSite: () => this.#mounts?.mount(),
        spawnFoes: (foe, count) => this.#mounts.spawn(foe, count),
        removeFoes: (ref) => this.#removeFoes(ref),
        killFoes: (ref) => this.#killFoes(ref),
        commandFoes: (foe) => this.#command(foe),
        foeCarries: (foe, record, ref) => this.#carries(foe, { ...record, quest: ref }),
        questChanged: (uid) => {
          this.#journal.touched(uid);
          this.#changed.add(uid);
        },
        onQuestEnded: (uid, won) => {
          if (won !== null) this.#tellNews(uid, won ? 'won' : 'lost');
          this.#voyages.ended(this.engine.getQuest(uid)?.definition.key);
        },
        leaveShip: () => this.#voyages.goOn(),
        discoverLocation: ({ mapId }) => void hooks.knownPlaces.add(mapId),
        discoverByNumber: (mapId) => {
          if (world.data.maps.locationAt(mapId % WORLD_WIDTH, Math.floor(mapId / WORLD_WIDTH)))
            hooks.knownPlaces.add(mapId);
        },
        changeLegalRep: (amount) => {
          const { x, y } = world.streamer.current;
          changeLegalReputation(world.player, world.data.maps.getRegionIndex(x, y) ?? -1, amount);
        },
        moveTo: (site, marker) => void this.moveTo(site, marker),
        note: (text) => {
          this.#journal.write(text);
          hudText(t('quest.news.note'));
        },
      },
      library,
    );
    this.#mounts = new QuestMounts(world, fights, this.engine);
    this.#journal = new QuestJournalHost(this.engine, (site) => this.sites.isOnMap(site));
    this.#tracker = new QuestTracker(world.canvas.parentElement ?? document.body);
    this.#story = new StoryDeeds(world, this.engine);
    this.#summoning = new Summoning(world, this.engine);
    this.#letters = new QuestLetters(world, this.engine);
    this.#voyages = new Voyages(world, this.engine);
    const { talkTo, personName, compassMarks, buildingName, closedDoor } = hooks;
    const isOfQuest = ({ location, key }: BuildingSite) =>
      this.engine.usesSite(location.mapTableData.mapId, key);
    const isHouse = ({ building }: BuildingSite) => building.data.buildingType >= BUILDING.House1;
    hooks.buildingName = (site) =>
      isHouse(site) && isOfQuest(site) ? this.sites.nameOf(site) : buildingName(site);
    hooks.questPlace = (site) => {
      if (!isOfQuest(site)) return null;
      const key = `${site.location.mapTableData.mapId}/${site.key}`;
      const told = this.#toldOf.get(key) ?? { questPlaceResourceHintTypeReceived: 'None' };
      this.#toldOf.set(key, told);
      return told;
    };
    // Whoever is expected is let in at any hour.
    hooks.closedDoor = (site) => (isOfQuest(site) ? null : closedDoor(site));
    hooks.compassMarks = () =>
      this.#marks
        ? [...compassMarks(), ...questMarks(world, this.engine, this.#journal.pinned)]
        : compassMarks();
    hooks.personName = (person) => this.#mounts.people.roleOf(person)?.name ?? personName(person);
    hooks.talkTo = (person) => {
      if (!this.#hears(person)) talkTo(person);
    };
    hooks.useQuestItem = (ref) => {
      const hasText = this.engine.use(ref);
      return this.#story.used(ref) || hasText;
    };
    hooks.tellWork = (tool) => {
      const tale = taleOfWork(world, tool);
      return tale !== null && this.engine.library.definition(tale) !== undefined
        ? this.engine.startQuest(tale) !== null
        : false;
    };
    hooks.greeting = (person) => this.#greeting(person);
    hooks.rumour = () => this.#rumour();
    hooks.talkTopics.push((person) => this.#topics(person));
    this.#undo = [
      watchSetting('Gameplay', 'QuestMarks', (on) => {
        this.#marks = on;
      }),
      hooks.foeStruck.on((foe) => this.#struck(foe)),
      hooks.foeDied.on(({ key }, byPlayer) => {
        const ref = questOfFoe(key);
        if (!ref) return;
        // One blow may wound and kill.
        if (byPlayer) this.engine.handle({ kind: 'injured', ...ref }, { kind: 'killed', ...ref });
        else this.engine.handle({ kind: 'killed', ...ref });
      }),
      hooks.spellCast.on(({ name }) => {
        const spell = SPELLS.find((known) => known.name === name)?.id;
        if (spell !== undefined) this.engine.handle({ kind: 'cast', spell });
      }),
      controller.entered.on(() => {
        this.#mounts.clear();
        this.#mounts.mount();
        this.engine.handle();
      }),
      controller.left.on((scene) => this.#left(scene)),
      world.played.on(() => this.#played()),
      input.onPressed('logBook', () => this.openJournal()),
      input.onPressed('notebook', () => this.openJournal('notes')),
    ];
  }

  #tellEntry(uid: number): void {
    const quest = this.engine.getQuest(uid);
    if (!quest || quest.log.size === 0) return;
    this.#tellNews(uid, this.engine.time - quest.startedAt < NEW_MINUTES ? 'begun' : 'entry');
  }

  /** A quest without a title or a word in the journal runs unseen. */
  #tellNews(uid: number, news: 'begun' | 'entry' | 'won' | 'lost'): void {
    const { displayName: name, log } = this.engine.getQuest(uid) ?? {};
    if (!name || (news === 'lost' && log?.size === 0) || !readSetting('Gameplay', 'QuestHerald')) return;
    const line = t(`quest.news.${news}`, { name });
    hudText(line);
    heraldQuest(line);
  }

  /** A new life begins with the stories that are written for its first moments. */
  beginStory(): void {
    for (const key of FIRST_STORIES) if (this.engine.library.definition(key)) this.engine.startQuest(key);
  }

  get sections(): readonly SaveSection[] {
    const { knownPlaces } = this.world.hooks;
    const running = questSection(this.engine);
    return [
      {
        ...running,
        load: (raw) => {
          running.load(raw);
          this.sites.rehouse(this.engine.quests.values());
        },
      },
      this.#journal.section,
      this.#voyages.section,
      {
        key: 'knownPlaces',
        write: () => [...knownPlaces],
        load: (raw) => {
          knownPlaces.clear();
          for (const mapId of Array.isArray(raw) ? raw : [])
            if (Number.isInteger(mapId)) knownPlaces.add(mapId);
        },
      },
    ];
  }

  openJournal(page: JournalPage = 'lasting'): void {
    showQuestJournal(this.#journal, page, () => this.#tracker.show(this.#journal.tracked()));
  }

  // --- Where the player is

  whereabouts(): Whereabouts {
    const { controller, data, streamer } = this.world;
    const { scene, mode } = controller;
    const location = this.sites?.here() ?? null;
    const { x, y } = streamer.current;
    const region = data.maps.getRegionIndex(x, y);
    return {
      mapId: location?.mapTableData.mapId ?? 0,
      buildingKey: scene.site?.key ?? 0,
      insideDungeon: mode === 'dungeon',
      locationType: location?.mapTableData.locationType ?? -1,
      dungeonType: location?.mapTableData.dungeonType ?? -1,
      climate: data.maps.getClimateIndex(x, y),
      regionName: region === null ? '' : (data.maps.getRegion(region)?.name ?? ''),
      townName: location?.name ?? '',
    };
  }

  #played(): void {
    const location = this.sites.here();
    if (location !== this.#location) this.#moved(location);
    const minute = Math.floor(this.world.clock.minutes);
    if (minute === this.#minute && this.#changed.size === 0) return;
    this.#minute = minute;
    this.#noticeThings();
    this.engine.passTime();
    this.#story.look();
    this.#letters.look();
    for (const uid of this.#changed) this.#tellEntry(uid);
    this.#changed.clear();
    this.#tracker.show(this.#journal.tracked());
  }

  #moved(location: LocationRecord | null): void {
    const from = this.#location?.mapTableData.locationType;
    this.#location = location;
    if (from !== undefined) this.engine.handle({ kind: 'exits', locationType: from });
    if (location) this.engine.handle({ kind: 'enters', locationType: location.mapTableData.locationType });
  }

  #left(scene: Scene): void {
    this.#mounts.clear();
    // Whoever came for the player loses the trail.
    for (const { resources } of this.engine.quests.values()) {
      for (const foe of resources.values()) if (foe.kind === 'Foe') foe.spawned = 0;
    }
    if (scene.mode !== 'exterior') this.engine.handle({ kind: 'exits', locationType: -1 });
  }

  /** Things of quests that the player has taken from a heap or a body, or has put down. */
  #noticeThings(): void {
    for (const quest of this.engine.quests.values()) {
      for (const { kind, symbol } of quest.resources.values()) {
        if (kind !== 'Item' || quest.getItem(symbol)?.at !== 'pack') continue;
        if (!this.engine.host.carriesQuestItem(quest.ref(symbol))) this.engine.putDown(quest.ref(symbol));
      }
    }
    for (const { quest: ref } of this.world.player.items) {
      const item = ref && this.engine.getQuest(ref.uid)?.getItem(ref.symbol);
      if (ref && item && item.at !== 'pack') this.engine.pickUp(ref);
    }
  }

  /** Wakes the player elsewhere. */
  async moveTo({ mapId, buildingKey, siteType }: QuestSite, marker: number | null): Promise<void> {
    const { world } = this;
    const pixel = { x: mapId % 1000, y: Math.floor(mapId / 1000) };
    const at = world.data.maps.locationAt(pixel.x, pixel.y);
    const site = at && world.data.maps.getLocation(at.region, at.location);
    if (siteType === 'Dungeon' && marker === null && site) {
      await questRespawn(
        {
          forceExitToExterior: () => world.controller.forceExitToExterior(),
          moveTo: (place) => world.moveTo(place),
          startInDungeon: () => world.startInDungeon(),
          refreshPlayer: () => {},
        },
        site,
        null,
      );
      return;
    }
    const middle = MAP_PIXEL_METRES / 2;
    await world.arrive(pixel, ([x, y, z]) => [x + middle, y, z + middle], 0);
    if (siteType === 'Town') return;
    const { bootDungeon } = await import('../bootDungeon');
    await bootDungeon(world, {
      pixel,
      buildingKey,
      arrive: (scene) => {
        const spots = [...scene.markers()].filter(({ what }) => what.kind === 'quest');
        return (marker !== null && spots[marker]) || scene.arrival(0);
      },
      outsideYaw: 0,
    });
  }

  end(): void {
    for (const undo of this.#undo) undo();
    this.#mounts.clear();
    this.#tracker.end();
  }

  // --- Talk

  #npcOf(person: StandingPerson): string {
    const { scene, nameSeed } = person;
    const place = `${scene.location?.mapTableData.mapId ?? 0}:${scene.site?.key ?? 0}`;
    return this.#mounts.people.roleOf(person)?.npc ?? `${place}:${nameSeed}`;
  }

  /** Whether a quest had something to say. */
  #hears(person: StandingPerson): boolean {
    this.#noticeThings();
    const npc = this.#npcOf(person);
    if (this.engine.isMuted(npc)) hudText(t('quest.silent', { name: this.world.personName(person) }));
    return this.engine.clickPerson(npc) || this.engine.beginTalk(person.factionId);
  }

  giverOf(person: StandingPerson): QuestGiver | null {
    const { site, location } = person.scene;
    if (!location || this.#mounts.people.roleOf(person)) return null;
    return giverFrom(person, {
      npc: this.#npcOf(person),
      name: this.world.personName(person),
      sex: residentOf(person.flat, person.nameSeed, this.world.climateHere()).gender,
      faction: site?.building.data.factionId || covenOf(person),
      site: site ? this.sites.of(site) : this.sites.town(location),
    });
  }

  /** The player asks for work. */
  askForWork(giver: QuestGiver): null {
    const quest = drawOffer(this.engine, giver, applicantFor(giver, this.world.player));
    if (quest) offerQuest(this.engine, quest);
    else void messageBox(t('quest.work.none'), { title: giver.name });
    return null;
  }

  #topics(person: StandingPerson): readonly TalkTopic[] {
    const topics = [
      ...this.#summoning.topics(person),
      ...questTopics(this.engine).map(
        (topic): TalkTopic => ({
          label: t('quest.topic.about', { name: topic.name }),
          answer: () => worded(answerTopic(this.engine, topic)),
        }),
      ),
    ];
    const giver = this.giverOf(person);
    if (!giver) return topics;
    const work: TalkTopic = givesWork(this.engine, giver)
      ? { label: t('quest.work.ask'), answer: () => this.askForWork(giver), ends: true }
      : { label: t('quest.work.ask'), answer: () => t('quest.work.none') };
    return [work, ...topics];
  }

  #greeting(person: StandingPerson): string | null {
    return worded(questorGreeting(this.engine, this.#npcOf(person)));
  }

  #rumour(): string | null {
    return worded(questRumour(this.engine, this.whereabouts().regionName));
  }

  // --- Foes

  /** The living ones on stage. */
  foesOfQuests() {
    return (this.fights.stage?.foes ?? []).filter(({ key, dead }) => !dead && questOfFoe(key) !== null);
  }

  #struck(fighter: Fighter): void {
    const foe = this.fights.stage?.foes.find(({ ai }) => ai === fighter);
    const ref = foe && questOfFoe(foe.key);
    // Whoever was held back fights again once it is hurt.
    if (foe && ref) foe.yielded = false;
    if (ref && !isDown(fighter)) this.engine.handle({ kind: 'injured', ...ref });
  }

  #removeFoes(ref: QuestRef): void {
    for (const foe of this.#mounts.foesOf(ref)) if (!foe.dead) this.fights.stage?.remove(foe);
  }

  #killFoes(ref: QuestRef): void {
    for (const { dead, entity } of this.#mounts.foesOf(ref)) if (!dead) entity.health = 0;
  }

  #command(orders: FoeOrders): void {
    for (const foe of this.#mounts.foesOf(orders.ref)) if (!foe.dead) this.#mounts.command(foe, orders);
  }

  #carries(ref: QuestRef, item: ItemRecord): void {
    const foes = this.#mounts.foesOf(ref);
    const carrier = foes.find(({ dead }) => !dead) ?? foes.at(-1);
    if (!carrier) return;
    (carrier.pile?.items ?? carrier.loot).push(item);
  }
}
