/** What people say of their own accord: greetings, news, and facts about themselves. */

import { MINUTES_PER_DAY } from '../../core/clock';
import { FACTION } from '../../core/codes/factions';
import { BUILDING, LOCATION } from '../../core/codes/places';
import { pick, type RandomSource } from '../../core/random';
import { hasSnow } from '../../land/weather/chooseWeather';
import { DAYS_PER_YEAR, monthAt } from '../../land/weather/season';
import { FALLS, WEATHER } from '../../land/weather/weather';
import { type Deed, isRecentKilling, type ToldDeed } from '../../life/towns/deeds';
import { greetingsFor } from '../../life/towns/greetings';
import type { LivingTown } from '../../life/towns/livingTown';
import { newsOf } from '../../life/towns/news';
import { type Parent, remarksOnHeir } from '../../life/towns/parents';
import type { PersonCard } from '../../life/towns/personCard';
import { Repertoire } from '../../life/towns/repertoire';
import type { Person } from '../../life/towns/resident';
import type { Resident } from '../../life/towns/residents';
import { type Speaker, type Voice, voiceOf } from '../../life/towns/voices';
import type { Entity } from '../../rules/entity';
import { factionOf } from '../../rules/guilds/factions';
import { GUILDS } from '../../rules/guilds/guilds';
import { liveVampirism } from '../../rules/magic/vampirism';
import { remarkChance, remarksOn } from '../../rules/talk/remarks';
import type { StandingPerson } from '../../scenes/scene';
import { t, tAny, wordingsOf } from '../../text/textManager';
import type { Uses } from '../uses';

type World = Uses<
  | 'living'
  | 'buildingName'
  | 'climateHere'
  | 'clock'
  | 'controller'
  | 'location'
  | 'peopleOf'
  | 'player'
  | 'talk'
  | 'townHere'
  | 'weather'
>;

/** Buildings without a name of their own. */
const UNNAMED: Readonly<Record<number, string>> = {
  [BUILDING.Bank]: 'bank',
  [BUILDING.Palace]: 'palace',
  [BUILDING.Town4]: 'townHall',
};

/** Rulers and courtiers with names of their own are no residents of the town. */
const isOfCourt = ({ who, scene: { site } }: StandingPerson): boolean =>
  !who && site?.building.data.buildingType === BUILDING.Palace;

/** Characters of the story speak as themselves, and other people of quests of their errand. Empty for residents. */
function storyGreetings(person: StandingPerson, player: Entity): readonly string[] {
  // An empty result sends `greeting` on to its next choice, so it means "nothing special to say"
  // and not a failure.
  const { isOfStory, factionId, trade } = person;
  if (!isOfStory) return [];
  // This comes before the lookup by faction, so a clan member greets a fellow vampire this way
  // even if the faction has lines of its own.
  if (factionOf(factionId)?.kind === 'clan' && liveVampirism(player)) return wordingsOf('talk.greet.clan');
  const own = wordingsOf(`talk.greet.named.${factionId}`);
  // Traders and courtiers without lines of their own return the empty list and get an ordinary
  // greeting. Others fall back to the general lines for people of quests.
  return own.length > 0 || trade || isOfCourt(person) ? own : wordingsOf('talk.greet.story');
}

const wordsOn = ({ name, gender }: Parent) => ({ name, parent: gender === 'male' ? 'father' : 'mother' });

/** Voices of people who work indoors, and do not talk about the weather and the fields. */
const INDOOR_VOICES: readonly Voice[] = ['noble', 'clerk', 'mage', 'fighter', 'shadow'];

/** What they say of a month with ice and snow. */
const FROSTY: readonly string[] = ['talk.month.0', 'talk.month.1.1', 'talk.month.2', 'talk.month.11.1'];

/**
 * Picks what people say by trying the most pressing subject first, and remembers what was said so
 * that the next answer differs. The constructor registers answers for rumours and for greetings by
 * family or a courted person, while `greeting`, `news` and `facts` are called directly. All of
 * them share one repertoire, and the record of remarks is shared by everybody in the world. These
 * memories belong to the instance, so a new one starts with nothing said.
 */
export class SmallTalk {
  readonly #repertoire = new Repertoire();
  /** What somebody has remarked on since the game was loaded. */
  readonly #remarked = new Set<string>();
  /** The deed that each person opened with last, and the day. */
  readonly #lastTold = new WeakMap<Resident, { readonly deed: Deed; readonly day: number }>();

  constructor(private readonly world: World) {
    // Null leaves the rumour to other sources. A caller that passes no voice still hears about the
    // month.
    world.talk.rumour.answer('month', (random, voice) =>
      voice && INDOOR_VOICES.includes(voice) ? null : this.#ofMonth(random),
    );
    const { greeting, relation, isCourted } = world.talk;
    // Speaks only for people with a relation to the player or courted by them. For the rest it
    // answers null, and their remarks come through `greeting` instead, with their own voice.
    greeting.answer('remark', (person) =>
      relation.first(person) === null && !isCourted.first(person)
        ? null
        : this.#remark(person, 'family', Math.random),
    );
  }

  #ofMonth(random: RandomSource): string {
    const { world } = this;
    const isCold = hasSnow(world.climateHere());
    const lines = wordingsOf(`talk.month.${monthAt(world.clock.worldMinutes)}`);
    // In a warm climate the frosty wordings drop out. For month 0 that removes `talk.month.0` but
    // keeps `talk.month.0.1`.
    const fitting = lines.filter((line) => isCold || !FROSTY.includes(line));
    return t(pick(random, fitting));
  }

  #speaker(person: StandingPerson, { look }: Person): Speaker {
    const { who, scene, factionId } = person;
    const { site, location } = scene;
    // Relies on the order of the building codes: every type from House1 upwards counts as a house.
    const isHouse = site !== null && site.building.data.buildingType >= BUILDING.House1;
    // Somebody who works in the house they live in is not "at home" there, but merely indoors like
    // other people at work.
    const isAtHome = isHouse && who?.home === site.key && who.work !== site.key;
    // Anybody who does not work in this tavern is a guest, including people who are no residents,
    // as their missing workplace matches no key.
    const isGuest = site?.building.data.buildingType === BUILDING.Tavern && who?.work !== site.key;
    return {
      look,
      job: who?.job ?? null,
      keepsStall: !who && !site && factionId === FACTION.Merchants,
      isVisitor: who?.from !== undefined,
      where: !site ? 'street' : isGuest ? 'tavern' : isAtHome ? 'home' : 'indoors',
      isRural: location !== null && location.mapTableData.locationType !== LOCATION.City,
      isInPalace: site?.building.data.buildingType === BUILDING.Palace,
      isOfCourt: isOfCourt(person),
    };
  }

  /** `card` is the person's earlier relation to the player. */
  greeting(
    person: StandingPerson,
    who: Person,
    { card, mood, random }: { card: PersonCard | null; mood: number; random: RandomSource },
  ): string {
    const { player, clock } = this.world;
    // The order of the steps below is the priority: lines of the story, a deed of the player,
    // years of acquaintance, a known parent, a remark, and last an ordinary greeting. Each step
    // returns, so a later one is reached only when all before it had nothing.
    const own = storyGreetings(person, player);
    if (own.length > 0) return t(this.#repertoire.choose(own, random) ?? '');
    const speaker = this.#speaker(person, who);
    const voice = voiceOf(speaker);
    // Asking already marks the deed as told for today. A thief who then shrugs it off goes on to
    // the other greetings and is not asked about the same deed again that day.
    const told = this.#deedToldBy(person);
    // Thieves do not mind that others were robbed.
    const isFine = voice === 'shadow' && told?.deed.kind === 'theft' && told.relation !== 'own';
    if (told && !isFine) return this.#ofDeed(told, random);
    // Only whole years count: one day short of a year gives 0 and skips this greeting, as does a
    // missing card.
    const years = Math.floor((card?.days ?? 0) / DAYS_PER_YEAR);
    if (years > 0 && card?.standing !== 'hostile')
      return tAny('talk.greet.years', random, { n: years, name: player.name });
    // The parent is brought up only at a first meeting, when there is no card yet.
    const parent = card === null ? this.#parentKnownTo(person) : null;
    if (parent) return tAny('talk.greet.heir', random, wordsOn(parent));
    // False and null both fall through to the ordinary greeting. Hostile or ill-humoured people do
    // not even try, so no remark is used up on them.
    const remark = card?.standing !== 'hostile' && mood > 1 && this.#remark(person, voice, random);
    if (remark) return remark;
    const { air } = WEATHER[this.world.weather()];
    // Without a parent the town counts as -1, which does not match a missing location either, so
    // `isLocal` is then false. Of several things falling from the sky, the first in `FALLS`
    // counts.
    const meeting = {
      ...speaker,
      mood,
      standing: card?.standing ?? null,
      isLocal: (this.world.living.parent?.town ?? -1) === person.scene.location?.mapTableData.mapId,
      hour: clock.hour,
      fall: FALLS.find((fall) => air[fall] > 0) ?? null,
    };
    return t(this.#repertoire.choose(greetingsFor(meeting, random), random) ?? '', { name: player.name });
  }

  /** What somebody notices about the player. Null if there is nothing, or if they keep it to themselves. */
  #remark(person: StandingPerson, voice: Voice | 'family', random: RandomSource): string | null {
    const { player } = this.world;
    const region = person.scene.location?.regionIndex ?? -1;
    const { parent } = this.world.living;
    // The family does not comment on whose child the player is. Everybody else may, depending on
    // where they stand and on the day.
    const ofHeir = parent && voice !== 'family' ? remarksOnHeir(parent, this.#listener(person)) : [];
    const feat = this.world.talk.feat.first();
    const remarks = [
      ...remarksOn(player, region, this.world.clock.ownMinutes),
      ...(feat ? ['slayer'] : []),
      ...ofHeir,
    ].filter(
      // Guards do not offer to look away.
      (what) => !(what === 'wanted' || what === 'escaped') || voice !== 'guard',
    );
    // A remark can have special wordings for a voice, for instance for a guard or for the family.
    const linesOf = (what: string) => wordingsOf(`talk.remark.${what}.${voice}`);
    // The name under which a remark is remembered. With wordings for guards, "thief" becomes
    // "thief.guard" and is used up separately; voices without their own wordings share the plain
    // "thief".
    const saidAs = (what: string) => (linesOf(what).length > 0 ? `${what}.${voice}` : what);
    // What no guard, priest and so on has spoken of yet is said by the next one.
    const unsaid = remarks.filter((what) => !this.#remarked.has(saidAs(what)));
    // A remark not yet made is certain to come. Once all have been made, the roll decides: with a
    // chance of 0.2, a roll of 0.5 keeps them silent. The roll is drawn only in that case.
    if (remarks.length === 0 || (unsaid.length === 0 && random() >= remarkChance(player, region)))
      return null;
    // New subjects go first, and old ones return only when no new one is left.
    const what = pick(random, unsaid.length > 0 ? unsaid : remarks);
    const own = linesOf(what);
    const lines = own.length > 0 ? own : wordingsOf(`talk.remark.${what}`);
    // An old subject is repeated only with a wording that the repertoire has not used up.
    // Otherwise the greeting goes on to something else.
    if (this.#remarked.has(saidAs(what)) && !this.#repertoire.hasNew(lines)) return null;
    this.#remarked.add(saidAs(what));
    // Spreading a null feat adds no values. The values of the parent come last and would win over
    // a feat's value with the same key.
    return t(this.#repertoire.choose(lines, random) ?? '', { ...feat, ...(parent ? wordsOn(parent) : {}) });
  }

  #listener({ scene: { location, site } }: StandingPerson) {
    // The guild is that of the building and not of the person, so everybody met in a guild hall
    // counts as a listener of that guild. In the open it is null.
    return {
      town: location?.mapTableData.mapId ?? -1,
      region: location?.regionIndex ?? -1,
      guild: GUILDS.find(({ faction }) => faction === site?.building.data.factionId)?.key ?? null,
      day: Math.floor(this.world.clock.worldMinutes / MINUTES_PER_DAY),
    };
  }

  #parentKnownTo({ who, scene }: StandingPerson): Parent | null {
    return who && scene.location ? this.world.living.parentKnownTo(scene.location, who) : null;
  }

  /** The player's deed that somebody opens with. They do so once a day. */
  #deedToldBy(person: StandingPerson): ToldDeed | null {
    const { who } = person;
    const told = who && this.#townOf(person)?.deedToldBy(who);
    if (!told) return null;
    const day = Math.floor(this.world.clock.worldMinutes / MINUTES_PER_DAY);
    // Kept by the resident object itself, so two people of the same name do not share an entry.
    const last = this.#lastTold.get(who);
    // Deeds are compared by identity: a new deed is told at once, even on the day of another one.
    // The same deed told on day 10 is held back until day 11, and comes again if the town still
    // offers it.
    if (last?.deed === told.deed && last.day === day) return null;
    this.#lastTold.set(who, { deed: told.deed, day });
    return told;
  }

  #ofDeed({ deed: { kind, name }, relation }: ToldDeed, random: RandomSource): string {
    // Kind and relation form the key, such as `talk.deed.theft.kin`. In the text, `name` is the
    // person the deed concerns.
    const line = this.#repertoire.choose(wordingsOf(`talk.deed.${kind}.${relation}`), random);
    return t(line ?? '', { name, player: this.world.player.name });
  }

  /** Null for people who live in no town. */
  #townOf({ who, scene }: StandingPerson): LivingTown | null {
    return who && scene.location ? this.world.peopleOf(scene.location) : null;
  }

  /** Null for people of quests, who have other things to speak of. */
  news(person: StandingPerson, who: Person, random: RandomSource): Iterator<string, never> | null {
    // Traders and courtiers do tell news, even when they belong to the story.
    if (person.isOfStory && !person.trade && !isOfCourt(person)) return null;
    // The filter below leaves out deeds that concern the speaker and makes a new array, so
    // reversing it does not disturb the town's own list.
    const deeds = this.#townOf(person)?.deedNews() ?? [];
    // The latest first.
    const others = deeds.filter((deed) => deed.person !== person.who?.seed).reverse();
    const today = Math.floor(this.world.clock.worldMinutes / MINUTES_PER_DAY);
    // Undefined if there are no deeds about others, in which case nobody is shaken.
    const [latest] = others;
    const voice = voiceOf(this.#speaker(person, who));
    // The sentences about deeds are worded here, all at once, and not when the listener gets to
    // them. Their random choices are therefore made before `newsOf` starts.
    const sources = {
      voice,
      events: this.world.talk.rumour.shuffled(random, random, voice),
      deeds: others.map(({ kind, name }) => tAny(`talk.deedNews.${kind}`, random, { name })).values(),
      isShaken: latest !== undefined && isRecentKilling(latest, today),
      text: (key: string) => t(key),
    };
    return newsOf(sources, this.#repertoire, random);
  }

  /**
   * Facts about somebody, the work first: each question gets the next one, and the last one says that this was all.
   * Empty for people without a home, except at court.
   */
  facts(
    person: StandingPerson,
    random: RandomSource,
    way: (building: number) => string,
  ): readonly (() => string)[] {
    const { who } = person;
    // The facts are functions so that most wordings are chosen when the question is asked, not
    // when the conversation begins.
    const all = () => t(this.#repertoire.choose(wordingsOf('talk.self.all'), random) ?? '');
    // Has to come before the check for residents, as courtiers have no `who`.
    if (isOfCourt(person)) return [() => tAny('talk.self.court', random), all];
    if (!who) return [];
    const town = this.#townOf(person);
    // Looks among the sites of the town the player is in. A missing key finds nothing, so `work`
    // is undefined for people without a workplace.
    const site = (key: number | undefined) => this.world.townHere()?.sites.find((one) => one.key === key);
    const [home, work] = [site(who.home), site(who.work)];
    if (!home) return [];
    const { from, job } = who;
    // For visitors the home is the inn where they stay, so neither ties nor trade are mentioned.
    if (from)
      return [() => tAny('talk.self.visitor', random, { from, inn: this.world.buildingName(home) }), all];
    // The ties are worded right away, because the first of them is joined to the sentence about
    // work and the rest follow later in the list.
    const [first, ...others] = town ? this.#ties(town, person, who, random) : [];
    const trade = () => {
      // Children and people without a workplace are described by their job alone. `isFarmer` is
      // declared further down, so this function must not be called before that line has run.
      if (!work || job === 'child') return tAny(`talk.self.${isFarmer ? 'farmer' : job}`, random);
      const unnamed = UNNAMED[work.building.data.buildingType];
      const named = { work: unnamed ? t(`talk.self.at.${unnamed}`) : this.world.buildingName(work) };
      // Both sites come from the same list, so comparing the objects tells whether somebody lives
      // where they work.
      return tAny(work === home ? 'talk.self.livesAbove' : 'talk.self.worksAt', random, named);
    };
    const isFarmer = job === 'hand' && this.#speaker(person, who).isRural;
    const isHome = person.scene.site?.key === home.key;
    // A resident with a tie, a family and a separate workplace gets four entries: work with the
    // tie, home, family, and the closing line. Somebody living above the shop gets three, as the
    // first sentence already tells where they live.
    return [
      () => (first ? `${trade()} ${first}` : trade()),
      ...(work === home
        ? []
        : [
            () =>
              isHome
                ? tAny('talk.self.homeHere', random)
                : tAny('talk.self.home', random, { way: way(home.key) }),
          ]),
      ...others.map((line) => () => line),
      all,
    ];
  }

  /** Sentences about the people around a resident. All of them can be met in this town. */
  #ties(town: LivingTown, person: StandingPerson, who: Resident, random: RandomSource): string[] {
    const tie = town.tieOf(who);
    // Nobody tells the person who courts them that they love another.
    const isSecret = tie?.kind === 'fond' && this.world.talk.isCourted.first(person) !== null;
    // The result may be null, undefined or false when there is nothing to tell; the filter below
    // keeps strings only.
    const tied =
      tie &&
      !isSecret &&
      tAny(`talk.tie.${tie.kind}.${tie.side}`, random, { name: tie.other.name, n: tie.gold });
    // The tie stands before the family. Without a tie, the sentence about the family moves up and
    // joins the one about work.
    return [tied, this.#family(town, who, random)].filter((line) => typeof line === 'string');
  }

  #family(town: LivingTown, who: Resident, random: RandomSource): string | null {
    const kin = town.kinOf(who);
    // Null means that nothing is said of a family at all, while an empty list means that the
    // person lives alone.
    if (kin === null) return null;
    const isChild = who.job === 'child';
    // The other generation: adults for a child, children for an adult. An adult with a spouse and
    // a child speaks of the child, and one with only a spouse gets the general wording for kin.
    const near = kin.filter(({ job }) => (job === 'child') !== isChild);
    // Checked before the empty list, so a child without adults says nothing rather than that they
    // live alone.
    if (isChild)
      return near.length > 0 ? tAny('talk.tie.child.a', random, { name: pick(random, near).name }) : null;
    if (kin.length === 0) return tAny('talk.tie.alone.a', random);
    return tAny(`talk.tie.${near.length > 0 ? 'parent' : 'kin'}.a`, random, {
      name: pick(random, near.length > 0 ? near : kin).name,
    });
  }
}
