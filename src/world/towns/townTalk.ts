/** Talking to residents: greetings, directions, rumours and facts about themselves. */

import * as v from 'valibot';
import { BUILDING } from '../../core/codes/places';
import { seededRandom } from '../../core/random';
import { savedForm, section } from '../../core/saveSection';
import { directionOf, type Vec3 } from '../../core/units';
import { splitBuildingKey } from '../../land/places/buildingKey';
import { holidayAt, restsToday } from '../../life/towns/holidays';
import { isOpen, openingHours } from '../../life/towns/openingHours';
import { type PersonCard, personCardText } from '../../life/towns/personCard';
import { faceOf, type Person, residentOf } from '../../life/towns/resident';
import { tradeAtWork } from '../../life/towns/voices';
import { practise } from '../../rules/character/practise';
import { attitudeOf, factionOf } from '../../rules/guilds/factions';
import { isOwnHall } from '../../rules/guilds/guilds';
import { charmPeople } from '../../rules/magic/cast';
import { spellNotice } from '../../rules/magic/spellNotice';
import { nameOf } from '../../rules/tableNames';
import { KeySubjectHints } from '../../rules/talk/keySubjectHints';
import { TalkTopics, type TopicEntry } from '../../rules/talk/talkTopics';
import { isWillingToTalk, skillOfTone, type Tone } from '../../rules/talk/tones';
import type { TownStage } from '../../scenes/exterior/townStage';
import type { BuildingSite, StandingPerson } from '../../scenes/scene';
import { sentences } from '../../text/compose';
import { capitalised, t } from '../../text/textManager';
import type { CompassMark } from '../../ui/hud/compass';
import { hudText } from '../../ui/notify';
import { mountEnhancedTalk, type TalkTopic } from '../../ui/talk/enhancedTalk';
import type { Refusal } from '../subjects/doors';
import type { WorldRuntime } from '../worldRuntime';
import { askAfter, askWhoLodges } from './askAfter';
import { askForBoats } from './askForBoats';
import { peopleHere } from './peopleHere';
import { SmallTalk } from './smallTalk';
import type { TownServices } from './townServices';

/**
 * Moods run from 0, the worst, to 4.
 */
const MOODS = 5;
/** Chance that somebody knows a building. */
const KNOWS_CHANCE = 0.9;
/** Building types for which nobody gives directions. */
const UNNAMED_TYPES: readonly number[] = [BUILDING.HouseForSale];

/** Whether somebody knows a building. The same result each time. */
const knowsOf = (
  { nameSeed, who, scene: { site } }: StandingPerson,
  { buildingKey, regional }: TopicEntry,
): boolean =>
  (buildingKey !== undefined && [site?.key, who?.work, who?.home].includes(buildingKey)) ||
  seededRandom(nameSeed * 31 + (buildingKey ?? -1 - (regional ?? 0)) * 7919)() < KNOWS_CHANCE;

/**
 * Null means that no house is marked. The key holds only the block and the place in it, so it can
 * occur in several towns; the map id in `town` tells them apart.
 */
const SAVED = savedForm('markedHouse', v.nullable(v.object({ town: v.number(), key: v.number() })));

/**
 * Runs conversations with residents. The constructor hooks it into the world, `talkTo` gathers who
 * is speaking and opens the window, and the questions lead through `#places` to `#way`, which can
 * mark a house for the compass.
 */
export class TownTalk {
  readonly #marks: CompassMark[] = [];
  readonly #smallTalk: SmallTalk;
  /** The building that is marked on the player's compass. */
  #marked: { readonly town: number; readonly key: number } | null = null;

  constructor(
    private readonly world: WorldRuntime,
    private readonly services: TownServices,
  ) {
    this.#smallTalk = new SmallTalk(world);
    const { hud, controller, doors, boards, talk, events } = world;
    talk.personName.answer('town', (person) => this.whoIs(person).name);
    talk.begins.answer('town', (person) => {
      this.talkTo(person);
      return true;
    });
    doors.buildingName.answer('sign', (site) => this.#signOf(site));
    events.spellCast.on((spell, target) => {
      const { player } = world;
      // Only a spell cast without a target is tried as a charm. Spells without an outcome or a
      // notice show nothing.
      const outcome = target ? null : charmPeople(player, spell);
      const notice = outcome && spellNotice(outcome, { player, target: player, name: '' });
      if (notice) hudText(notice);
    });
    doors.admits.answer('openingHours', (site) => this.#closedDoor(site));
    boards.sheets.answer('holiday', () => {
      // Region -1 stands for a place without a location.
      const today = holidayAt(world.minutes(), world.location()?.regionIndex ?? -1);
      return today && t(`holiday.${today.key}.about`);
    });
    hud.compassMarks.answer('town', () => this.#compassMarks());
    // The mark has served its purpose once the player enters that building. Going outdoors has no
    // site and leaves it in place.
    controller.entered.on(({ site }) => {
      if (site && this.isMarked(site)) this.#marked = null;
    });
  }

  #signOf({ building, key, location }: BuildingSite): string | null {
    const { buildingType, factionId } = building.data;
    // Halls and temples bear the name of their faction. All other buildings, and houses whose
    // faction has no name, use the sign from the world data, or null if there is none.
    const house = buildingType === BUILDING.GuildHall || buildingType === BUILDING.Temple;
    const owner = house ? factionOf(factionId)?.name : undefined;
    return owner
      ? nameOf('faction', owner)
      : (this.world.data.signOf(location, { building, key })?.name ?? null);
  }

  #closedDoor({ building, location }: BuildingSite): Refusal | null {
    const { buildingType } = building.data;
    // Asked first, so a feast closes a building at any hour, even the player's own hall.
    const feast = restsToday(buildingType, this.world.minutes(), location.regionIndex);
    if (feast) return { why: t('holiday.closed', { name: t(`holiday.${feast.key}.name`) }) };
    if (isOpen(buildingType, this.world.clock.hour) || isOwnHall(this.world.player, building.data))
      return null;
    const hours = openingHours(buildingType);
    // Buildings without opening hours are not refused here.
    if (!hours) return null;
    // Building types from `House1` upwards are homes: their door is locked, while a business is
    // closed.
    const isHouse = buildingType >= BUILDING.House1;
    return {
      why: t(isHouse ? 'talk.doorLocked' : 'talk.closed', { opens: hours.opens, closes: hours.closes }),
    };
  }

  whoIs({ who, flat, nameSeed }: StandingPerson): Person {
    return who ?? residentOf(flat, nameSeed, this.world.climateHere());
  }

  talkTo(person: StandingPerson): void {
    const { world } = this;
    const who = this.whoIs(person);
    // The seed changes every 720 minutes, so a person says the same things for half a day. Minutes
    // 1000 and 1400 both give 1, and minute 1440 gives 2.
    const random = seededRandom(person.nameSeed + Math.floor(world.clock.ownMinutes / 720));
    // Uses `||` so that faction 0 also falls through, first to the owner of the building and then
    // to the people of the area.
    const faction = person.factionId || person.scene.site?.building.data.factionId || peopleHere(world);
    const liking = attitudeOf(faction, world.player);
    // Shifts and scales the liking, then limits it to 0 to 4. A liking of 0 gives 2, -60 gives -1
    // and so 0, and 100 gives 7 and so 4.
    const mood = Math.max(0, Math.min(MOODS - 1, Math.round((liking + 40) / 20)));
    const { site } = person.scene;
    const trade = tradeAtWork(person);
    const room = site ? world.buildingName(site) : world.placeName();
    const place = trade === null ? room : t('person.workplace', { trade, place: room });
    const card = this.#cardOf(person);
    // An enemy does not talk: the text appears on the screen and no window opens.
    if (card?.standing === 'enemy') {
      hudText(personCardText(card));
      return;
    }
    const relation = world.talk.relation.first(person) ?? (card ? personCardText(card) : null);
    const about = relation === null ? place : sentences(place, relation);
    // Built once for the conversation, outside `topics`. The news, the count of facts told and the
    // remembered knowledge of places would otherwise start again after each answer.
    const asking = this.#questions(person, faction, random);
    const isGuild = site?.building.data.buildingType === BUILDING.GuildHall;
    mountEnhancedTalk({
      face: faceOf(person.flat, who),
      name: world.personName(person),
      about,
      greeting:
        world.talk.greeting.first(person) ?? this.#smallTalk.greeting(person, who, { card, mood, random }),
      // Read again after each answer, because joining a guild may add topics. Guilds are for work, others for their
      // services; small talk comes last.
      topics: () => {
        const services = this.services.topics(person, who);
        const work = world.talk.work.all(person);
        return [
          ...(isGuild ? [...work, ...services] : [...services, ...work]),
          ...world.talk.topics.all(person).flat(),
          ...asking,
        ];
      },
    });
  }

  #cardOf({ who, scene }: StandingPerson): PersonCard | null {
    // People without a resident record, or in a scene without a location, have no card.
    return who && scene.location ? this.world.living.meet(scene.location, who) : null;
  }

  // --- Questions

  #questions(person: StandingPerson, faction: number, random: () => number): readonly TalkTopic[] {
    const { world } = this;
    const topics = new TalkTopics({
      currentRegionIndex: () =>
        world.data.maps.getRegionIndex(world.streamer.current.x, world.streamer.current.y) ?? -1,
      buildings: () => this.#buildings(),
      kindName: (type) => t(`world.building.${type}`),
    });
    // A generator that moves on by one piece with each answered question. As `next` is called only
    // after the willingness check, a refusal uses up no news.
    const news = this.#smallTalk.news(person, this.whoIs(person), random);
    const facts = world.talk.relation.first(person)
      ? []
      : this.#smallTalk.facts(person, random, (key) => this.#way(key));
    // Counts the facts already told. With 3 facts, the fourth question gets index 2 again, so the
    // last one is repeated. Refusals do not count.
    let told = 0;
    const town = world.townHere();
    return [
      ...(town
        ? [
            {
              label: t('talk.whereIs'),
              topics: () => [
                ...this.#places(topics.locations(), faction, person),
                askAfter(world, person, (key) => this.#way(key)),
                ...askForBoats(world),
              ],
            },
          ]
        : []),
      ...(news
        ? [
            {
              label: t('talk.news'),
              answer: (tone: Tone) =>
                this.#isWilling(tone, faction) ? news.next().value : t('talk.nothingToSay'),
            },
          ]
        : []),
      ...askWhoLodges(world, person),
      ...(facts.length > 0
        ? [
            {
              label: t('talk.self'),
              answer: (tone: Tone) =>
                this.#isWilling(tone, faction)
                  ? facts[Math.min(told++, facts.length - 1)]!()
                  : t('talk.nothingToSay'),
            },
          ]
        : []),
    ];
  }

  /** Whether somebody answers. Each question trains the skill of its tone. */
  #isWilling(tone: Tone, faction: number): boolean {
    const { player } = this.world;
    const skill = skillOfTone(tone);
    // Comes before the check, so a question that is refused trains the skill too. A tone without a
    // skill trains nothing.
    if (skill) practise(player, skill);
    return isWillingToTalk(player, faction, tone);
  }

  /**
   * Buildings of the current town that people name, nearest first. With `askable`, also places of quests that
   * the player can ask for.
   */
  namedSites(askable = false): readonly BuildingSite[] {
    const town = this.world.townHere();
    if (!town) return [];
    const [x, , z] = this.world.controller.outsidePosition;
    // The player's homes, own halls and places of quests are named whatever their type. `filter`
    // and `map` make new arrays, so sorting leaves `town.sites` as it was.
    return town.sites
      .filter(
        (site) =>
          this.world.homes.owns(site) ||
          isOwnHall(this.world.player, site.building.data) ||
          this.#isSought(site, askable) ||
          (site.building.data.buildingType < BUILDING.House1 &&
            !UNNAMED_TYPES.includes(site.building.data.buildingType)),
      )
      .map((site) => {
        const [sx, , sz] = this.positionOf(town, site);
        return { site, away: Math.hypot(sx - x, sz - z) };
      })
      .sort((a, b) => a.away - b.away)
      .map(({ site }) => site);
  }

  /** A place of a quest: it is shown on the map once somebody has marked it, and can be asked for before. */
  #isSought(site: BuildingSite, askable: boolean): boolean {
    // Undefined if nobody has told of the place. With `askable`, any kind of hint is enough.
    const told = this.world.quests.placeTold(site)?.questPlaceResourceHintTypeReceived;
    return told === 'LocationWasMarkedOnMap' || (askable && told !== undefined);
  }

  mark({ location, key }: BuildingSite): void {
    this.#marked = { town: location.mapTableData.mapId, key };
  }

  /**
   * An arrow function because `#compassMarks` passes it to `find` bare, where a method would lose
   * `this`.
   */
  isMarked = ({ location, key }: BuildingSite): boolean =>
    this.#marked?.key === key && this.#marked.town === location.mapTableData.mapId;

  #buildings() {
    return this.namedSites(true).map((site) => ({
      buildingKey: site.key,
      buildingType: site.building.data.buildingType,
      factionId: site.building.data.factionId,
      name: this.world.buildingName(site),
    }));
  }

  /** Topics for places. Buildings of one kind are sorted by distance. */
  #places(
    entries: readonly TopicEntry[],
    faction: number,
    speaker: StandingPerson,
    isOfOneKind = false,
  ): readonly TalkTopic[] {
    // A group opens a further list through the same method, with `isOfOneKind` set. There the
    // first entry is called the nearest, which holds because `namedSites` sorts by distance and
    // the entries keep that order.
    return entries.map((entry, place): TalkTopic => {
      const { entries: within, label: what } = entry;
      const label = capitalised(what);
      const note = isOfOneKind && place === 0 ? t('talk.nearest') : entry.kind;
      if (within) return { label, topics: () => this.#places(within, faction, speaker, true) };
      return {
        label,
        ...(note && note !== what ? { note } : {}),
        answer: (tone) => {
          // Remembered on the entry, so that asking again with another tone cannot change what the
          // person knows, only whether they answer.
          entry.knows ??= knowsOf(speaker, entry);
          if (!this.#isWilling(tone, faction)) return t('talk.nothingToSay');
          if (!entry.knows) return t('talk.doesNotKnow');
          // An entry without a building key is known of, but does not stand in this town.
          if (entry.buildingKey === undefined) return t('talk.notHere', { what });
          return this.#way(entry.buildingKey);
        },
      };
    });
  }

  #way(buildingKey: number): string {
    const town = this.world.townHere();
    const site = town?.sites.find(({ key }) => key === buildingKey);
    if (!town || !site) return t('talk.doesNotKnow');
    if (this.world.controller.scene.site?.key === buildingKey) return t('talk.youAreThere');
    // The hint object decides between describing the way and marking the house; `markOnMap` is how
    // an answer reaches the compass.
    const hints = new KeySubjectHints({
      isPlayerInside: () => this.world.controller.mode !== 'exterior',
      buildingCompassDirection: () => this.directionTo(town, site),
      questPlace: () => this.world.quests.placeTold(site),
      markOnMap: () => this.mark(site),
    });
    // Has to be set before the hint is asked for, as that call takes no key itself.
    hints.currentKeySubjectBuildingKey = buildingKey;
    return hints.getKeySubjectBuildingHint();
  }

  // --- Positions

  positionOf(town: TownStage, site: BuildingSite): Vec3 {
    // The building's position is relative to its block, and the key tells which block that is. The
    // sum is map pixel corner, block offset and own position: 1000 + 200 + 15 gives 1215. Blocks
    // add no height, and one that is not found counts as offset 0.
    const { column, row } = splitBuildingKey(site.key);
    const block = town.plan.blocks.find((planned) => planned.column === column && planned.row === row);
    const { x, y } = site.location.mapPixel;
    const corner = this.world.streamer.pixelTranslation(x, y);
    const [px, py, pz] = site.building.position;
    return [corner[0] + (block?.x ?? 0) + px, corner[1] + py, corner[2] + (block?.z ?? 0) + pz];
  }

  /** Name of the compass direction from the player. */
  directionTo(town: TownStage, site: BuildingSite): string {
    const [x, , z] = this.positionOf(town, site);
    const [fromX, , fromZ] = this.world.controller.outsidePosition;
    // Target minus player. The other way round, every direction would be reversed.
    return t(`talk.direction.${directionOf(x - fromX, z - fromZ)}`);
  }

  #compassMarks(): readonly CompassMark[] {
    // The same array is emptied and handed out each time, so callers must not keep it.
    this.#marks.length = 0;
    const town = this.#marked && this.world.controller.mode === 'exterior' ? this.world.townHere() : null;
    // A mark in another town finds no site here: it is not shown, but stays stored.
    const site = town?.sites.find(this.isMarked);
    if (town && site) {
      const [x, , z] = this.positionOf(town, site);
      this.#marks.push({ xz: [x, z], mark: 'quest', a: 1 });
    }
    return this.#marks;
  }

  readonly section = section(SAVED, {
    write: () => this.#marked,
    load: (marked) => {
      this.#marked = marked;
    },
  });
}
