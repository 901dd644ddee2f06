/** Courtship, marriage and children, through dialogue. */

import * as v from 'valibot';
import { MINUTES_PER_DAY } from '../../core/clock';
import { RACE_KEYS } from '../../core/codes/races';
import { savedForm, section } from '../../core/saveSection';
import { list, moment } from '../../core/schema';
import { nameOfPlace } from '../../land/places/placeNames';
import { ageInFamily, anniversary, yearsSince } from '../../life/family/ages';
import { GROWN_AFTER_DAYS, rollChild } from '../../life/family/children';
import {
  type Ask,
  answerAsk,
  courtshipLine,
  courtshipState,
  MIN_PROPOSAL_FAVOUR,
  type Reply,
  tasteOf,
} from '../../life/family/courtship';
import {
  type Bond,
  type Family,
  type FamilyMember,
  isFormerPlayer,
  memberOf,
  PLAYER_ID,
  setBond,
  surnameFrom,
} from '../../life/family/family';
import { familyTalk, memberName } from '../../life/family/familyTalk';
import { outingOf } from '../../life/family/outings';
import { BOND, MEMBER, withRelations } from '../../life/family/savedFamily';
import { personCardText } from '../../life/towns/personCard';
import { portraitOf } from '../../life/towns/resident';
import { personKey, type Resident } from '../../life/towns/residents';
import { TONES } from '../../rules/talk/tones';
import type { BuildingSite, StandingPerson } from '../../scenes/scene';
import type { WorldData } from '../../scenes/worldData';
import { sentences } from '../../text/compose';
import { t } from '../../text/textManager';
import type { Holding } from '../../ui/character/sheetHost';
import { showCutscene } from '../../ui/journal/cutscene';
import { hudText } from '../../ui/notify';
import type { TalkTopic } from '../../ui/talk/useTalk';
import type { Uses } from '../uses';

/** Days on which the player must have spoken to somebody before they can court them. */
const MIN_DAYS_SPOKEN = 2;
/** Gold that the neighbours collect for a wedding, for each guest. */
const GIFT_PER_GUEST = 15;
/**
 * The cap also limits the gift: five guests bring 75 gold.
 */
const MAX_GUESTS = 5;

const SAVED = savedForm('family', {
  members: list(MEMBER, 100),
  bond: v.nullable(BOND),
  others: list(BOND, 100),
  day: v.optional(moment('days'), 0),
});

/**
 * Keeps the player's family and bonds, and links them to the world through answers for doors,
 * homes and talk, hooks on the living towns, and the tick of time. Dialogue changes the bonds
 * through #ask, and a wedding adds a member. Loading a save replaces the whole family object, so
 * callbacks must read this.#family anew at each call and not hold on to it.
 */
export class Household {
  #family: Family;
  /**
   * The last day that #passDays has dealt with; 0 before the first tick of a new game.
   */
  #day = 0;
  readonly #unsubscribe: () => void;

  constructor(
    private readonly world: Uses<
      'clock' | 'data' | 'doors' | 'homes' | 'living' | 'played' | 'player' | 'talk'
    >,
  ) {
    this.#family = { members: [this.#player()], bond: null, others: [] };
    const { doors, homes, talk, living } = world;
    // A false result becomes null, which counts as no answer and leaves the question to others.
    homes.isOfFamily.answer('household', (site) => this.#livesIn(site) || null);
    doors.admits.answer('household', (site) => (this.#livesIn(site) ? 'open' : null));
    talk.greeting.answer('household', (person) => this.#talk(person)?.word ?? this.#fondWord(person));
    talk.relation.answer('household', (person) => this.#talk(person)?.is ?? null);
    talk.isCourted.answer('household', (person) => this.#fondWord(person) !== null || null);
    talk.topics.answer('household', (person) => this.#topics(person));
    living.newcomers = (town, known) =>
      this.#family.members.flatMap((member) => residentOf(member, town, known));
    // Keys are looked up among the members first, then in the current bond, then in the other
    // bonds, so a relative's full name wins over the name noted in a bond.
    living.nameInFamily = (key) => {
      const { bond, others } = this.#family;
      const member = memberOf(this.#family, key);
      return member ? memberName(member) : ([bond, ...others].find((one) => one?.with === key)?.name ?? null);
    };
    // A spouse who has moved in comes back through residentOf under a new id, so the old one is
    // reported as gone from its town. For 7/3.a that is 3.a in town 7; ids without a slash, such
    // as child2, have no old town.
    living.emigrants.push((town) =>
      this.#family.members.flatMap(({ id, movedIn }) => {
        const [from, name] = id.split('/');
        return movedIn && Number(from) === town && name !== undefined ? [name] : [];
      }),
    );
    this.#unsubscribe = world.played.on(() => this.#passDays());
  }

  get family(): Family {
    return this.#family;
  }

  get today(): number {
    return Math.floor(this.world.clock.ownMinutes / MINUTES_PER_DAY);
  }

  #player(): FamilyMember {
    const { name, gender, race } = this.world.player;
    // The first word is the given name and the rest the surname: Anna Maria Smith becomes Anna,
    // with the surname Maria Smith.
    const [given = name, ...rest] = name.split(' ');
    return {
      id: PLAYER_ID,
      kind: 'player',
      given,
      surname: rest.join(' '),
      gender,
      look: gender === 'female' ? 'northWomanA' : 'northManA',
      coat: 0,
      race: RACE_KEYS.find((known) => known === race) ?? 'breton',
      born: this.today - GROWN_AFTER_DAYS,
      home: null,
    };
  }

  /** The current bond. Ends when the partner has died. */
  get #bond(): Bond | null {
    // Reading this can change the family, since a bond with a dead partner is cleared on the way.
    // Code that reads #family.bond directly may still see that partner.
    const family = this.#family;
    if (family.bond && this.isDead(family.bond.with)) family.bond = null;
    return family.bond;
  }

  isDead(id: string): boolean {
    const { living } = this.world;
    const member = memberOf(this.#family, id);
    if (member?.died !== undefined) return true;
    const home = member?.home?.town;
    // The id 7/3.a gives the name 3.a and the town 7. An id without a slash, such as child2, is
    // its own name and takes the town from the member's home.
    const [name = id, town = home] = id.split('/').reverse();
    // The second question covers those who moved in, because their new town knows them by the kin:
    // id.
    return living.isDead(Number(town), name) || (home !== undefined && living.isDead(home, kinId(id)));
  }

  /** Not for children who lodge somewhere: they have one bed. */
  #livesIn({ location, key }: BuildingSite): boolean {
    const { mapId } = location.mapTableData;
    return this.#family.members.some(
      ({ id, home, visits }) =>
        home?.town === mapId && home.door === key && visits === undefined && !this.isDead(id),
    );
  }

  /** The family without the dead. */
  get #alive(): Family {
    // Dialogue uses this view, while lines() goes through the whole family so that the dead keep
    // their entries.
    const members = this.#family.members.filter(({ id }) => !this.isDead(id));
    return { ...this.#family, members };
  }

  #passDays(): void {
    const day = this.today;
    // The tick comes far more often than the day changes. Several days may also pass between two
    // ticks, so events below are tested against the span from the old day to the new one.
    if (day === this.#day) return;
    const before = this.#day;
    // Stored before the early returns below, or the day would never advance for a player without a
    // spouse.
    this.#day = day;
    const family = this.#family;
    const bond = this.#bond;
    // The wedding waits for the player, who may be far away by then.
    if (bond?.stage === 'betrothed' && bond.wedding !== null && bond.wedding > before && bond.wedding <= day)
      hudText(t('family.wedding.today', { name: bond.name }));
    const spouse = bond?.stage === 'wed' ? memberOf(family, bond.with) : null;
    if (!bond || !spouse) return;
    // A day of 0 says nothing about the time before, so no anniversary is counted from it.
    const years = before > 0 && bond.wedding !== null ? anniversary(bond.wedding, before, day) : null;
    if (years !== null) hudText(t('family.anniversary', { n: years, name: spouse.given }));
    const settings = { race: this.world.player.race };
    const child = rollChild(family, spouse, { day, rng: Math.random, at: spouse.home, settings });
    if (!child) return;
    hudText(t(`family.born.${child.gender === 'male' ? 'son' : 'daughter'}`, { name: child.given }));
    // A child without a home joins no town. The loop is then empty, so the fallback to town 0 is
    // never used.
    for (const one of child.home ? residentOf(child, child.home.town) : []) {
      this.world.living.join(child.home?.town ?? 0, one);
    }
  }

  // --- Dialogue

  keyOf({ who, scene }: StandingPerson): string | null {
    if (!who || !scene.location) return null;
    // The result must equal the id of a member or the key in a bond: kin:7/3.a gives 7/3.a, child2
    // stays as it is, and 3.a in town 7 gives 7/3.a. The prefix is tested first because the map id
    // here is that of the present town, which may differ from the old one.
    if (who.id.startsWith(KIN)) return who.id.slice(KIN.length);
    return who.id.startsWith('child') ? who.id : personKey(scene.location.mapTableData.mapId, who);
  }

  /** The family never comes along, and the betrothed could not be married on the road. */
  staysHome(person: StandingPerson): boolean {
    const bond = this.#bond;
    return (bond?.stage === 'betrothed' && bond.with === this.keyOf(person)) || this.#talk(person) !== null;
  }

  /**
   * Callers take any result other than null as a sign that the person is kin.
   */
  #talk(person: StandingPerson) {
    const key = this.keyOf(person);
    return key === null ? null : familyTalk(this.#alive, key, this.today);
  }

  /** A greeting for the person whom the player is courting or engaged to. */
  #fondWord(person: StandingPerson): string | null {
    const bond = this.#bond;
    if (!bond || bond.with !== this.keyOf(person) || bond.stage === 'wed' || bond.favour === 0) return null;
    // The day chooses one of three greetings, so the words stay the same until midnight: day 17
    // gives number 2.
    return t(`family.greet.${bond.stage}.${this.today % 3}`);
  }

  #topics(person: StandingPerson): readonly TalkTopic[] {
    const { who, scene } = person;
    const kin = this.#talk(person);
    if (kin) {
      return [
        { label: courtshipLine('family'), answer: () => sentences(...kin.lines) },
        { label: t('family.come'), answer: () => kin.refusal },
      ];
    }
    const key = this.keyOf(person);
    if (!who || !scene.location || key === null || who.job === 'child' || who.job === 'elder') return [];
    const bond = this.#bond;
    // This comes before the refusal below, so people whom the player hardly knows do not offer the
    // topic at all.
    if (this.world.living.daysSpoken(scene.location, who) < MIN_DAYS_SPOKEN) return [];
    // A betrothal or marriage blocks courting others, but a mere courtship does not.
    if (bond && bond.with !== key && bond.stage !== 'courting')
      return [{ label: t('family.topic.court'), answer: () => t('family.reply.refusedWed') }];
    // A courtship that was set aside is found among the others and goes on with the favour it had.
    const ours = [bond, ...this.#family.others].find((one) => one?.with === key);
    if (ours?.stage === 'betrothed') {
      const come = { label: t('family.come'), answer: () => t('family.refusal.spouse') };
      return [this.#ask('wedding', ours, who, key), come];
    }
    // A new bond is not part of the family yet. It is stored when the player first asks, so
    // opening the dialogue changes nothing.
    const courted: Bond = ours ?? {
      with: key,
      name: who.name,
      stage: 'courting',
      favour: 0,
      asked: 0,
      wedding: null,
    };
    return [
      this.#ask('court', courted, who, key),
      ...(courted.favour >= MIN_PROPOSAL_FAVOUR ? [this.#ask('propose', courted, who, key)] : []),
    ];
  }

  #ask(ask: Exclude<Ask, 'family'>, bond: Bond, who: Resident, key: string): TalkTopic {
    return {
      label: t(`family.topic.${ask}`),
      ...(ask === 'court' ? { note: courtshipState(bond) } : {}),
      // The question and its answer use the same index into TONES, so the order of that list
      // matters to both.
      asks: (tone) => courtshipLine(ask, TONES.indexOf(tone)),
      answer: (tone) => {
        setBond(this.#family, bond);
        const reply = answerAsk(bond, ask, TONES.indexOf(tone), tasteOf(who), this.today);
        const { kind } = reply;
        // The scene is not awaited, because the dialogue needs its reply at once.
        if (ask === 'court' && (kind === 'warmed' || kind === 'charmed')) void this.#goOut(bond, who);
        if (kind === 'promised')
          void this.#tell('family.promised', who, [t('family.promised', { name: who.name })]);
        if (kind === 'wed') this.#wed(who, key);
        return wordsOf(reply, who.name);
      },
    };
  }

  /** Shows a scene with the person's portrait. Returns the index of the answer. */
  #tell(title: string, who: Resident, rows: readonly string[], choices?: readonly string[]) {
    return showCutscene({
      title: t(`${title}.title`),
      rows,
      picture: portraitOf(who),
      ...(choices ? { choices, mustChoose: true } : {}),
    });
  }

  async #goOut(bond: Bond, who: Resident): Promise<void> {
    const { key, scene, choices, end } = outingOf(bond, tasteOf(who), this.world.clock.hour);
    const choice = await this.#tell(key, who, [scene], choices);
    // A negative index is no answer, and the closing scene depends on one.
    if (choice < 0) return;
    await this.#tell(key, who, [end(choice)]);
  }

  /** The wedding, with the spouse's family and neighbours as guests. */
  #celebrate(who: Resident, town: number): void {
    const { living, player } = this.world;
    const guests = living.neighboursOf(town, who).slice(0, MAX_GUESTS);
    // At least two gifts are counted, so a wedding without guests still brings 30 gold.
    const gold = GIFT_PER_GUEST * Math.max(2, guests.length);
    player.gold += gold;
    living.noteDeed(town, 'wed', who);
    void this.#tell('family.wedding', who, [
      guests.length > 0
        ? t('family.wedding.bell', { guests: guests.map(({ name }) => name) })
        : t('family.wedding.alone'),
      t('family.wedding.words', { name: who.name }),
      t('family.wedding.gift', { gold }),
    ]);
  }

  #wed(who: Resident, key: string): void {
    const { name, gender, look, coat, race, job, work } = who;
    const town = Number(key.split('/')[0]);
    this.#celebrate(who, town);
    const [given = name, ...rest] = name.split(' ');
    const own = memberOf(this.#family, PLAYER_ID);
    // The id must be the key of the bond, because #passDays finds the spouse by it. A work number
    // is a building within the old town, so the town is stored beside it.
    this.#family.members.push({
      id: key,
      kind: 'resident',
      given,
      surname: rest.join(' '),
      ...(own ? { marriedName: surnameFrom(own) } : {}),
      gender,
      look,
      coat,
      race: RACE_KEYS.find((known) => known === race) ?? 'breton',
      job,
      ...(work === undefined ? {} : { work: { town, building: work } }),
      born: this.today - GROWN_AFTER_DAYS,
      partner: PLAYER_ID,
      home: oldHomeOf(key),
    });
  }

  #noteOn(member: FamilyMember, is: string): string {
    if (!this.isDead(member.id)) return this.#aged(member, is);
    // Former characters died in their own story.
    return isFormerPlayer(member.id) ? t('family.is.dead', { is }) : personCardText({ fate: 'slain' });
  }

  /** A member's relation to the player with their age, or with the years of marriage. */
  #aged(member: FamilyMember, is: string): string {
    const { bond } = this.#family;
    const { today } = this;
    if (member.partner === PLAYER_ID) {
      // Before the first full year the count is 0, and the plain relation is shown.
      const years = bond?.with === member.id && bond.wedding !== null ? yearsSince(bond.wedding, today) : 0;
      return years > 0 ? t('family.is.spouseSince', { n: years }) : is;
    }
    // Ages are shown for children and retired members; others get the relation alone.
    const age = member.kind === 'child' || member.retired ? ageInFamily(this.#family, member, today) : null;
    return age === null ? is : t('family.is.aged', { is, n: age });
  }

  /** The player's age in years; null if it is not known. */
  get age(): number | null {
    const own = memberOf(this.#family, PLAYER_ID);
    return own && ageInFamily(this.#family, own, this.today);
  }

  /** Entries for the character sheet. */
  lines(): readonly Holding[] {
    const { members } = this.#family;
    const bond = this.#bond;
    // Without a bond the key is empty, which gives no home and so an empty town name.
    const value = homeTown(this.world.data, oldHomeOf(bond?.with ?? ''));
    return [
      ...(bond?.stage === 'betrothed' ? [{ label: bond.name, note: t('family.is.promised'), value }] : []),
      ...(bond?.stage === 'courting' ? [{ label: t('family.courts', { name: bond.name }), value }] : []),
      ...members.flatMap((member) => {
        const talk = familyTalk(this.#family, member.id, this.today);
        if (!talk) return [];
        const note = this.#noteOn(member, talk.is);
        const home = this.isDead(member.id) ? null : member.home;
        return [{ label: memberName(member), note, value: homeTown(this.world.data, home) }];
      }),
    ];
  }

  // --- Saves

  readonly section = section(SAVED, {
    write: () => ({ ...this.#family, day: this.#day }),
    load: ({ members: saved, bond, others, day }) => {
      const members = withRelations(saved);
      // The player comes first and appears once, even if the save has no such member; a new record
      // is then made from the current character.
      const own = members.find(({ id }) => id === PLAYER_ID) ?? this.#player();
      this.#family = { members: [own, ...members.filter(({ id }) => id !== PLAYER_ID)], bond, others };
      this.#day = day;
    },
  });

  end(): void {
    this.#unsubscribe();
  }
}

/**
 * Kinds other than the two named here are looked up by their own name, so a new kind of reply
 * needs a text under family.reply.
 */
function wordsOf(reply: Reply, name: string): string {
  if (reply.kind === 'cooled') return t('legacy.court.cooled', { name });
  return reply.kind === 'wait' ? t('family.reply.wait', { n: reply.days }) : t(`family.reply.${reply.kind}`);
}

/**
 * Prefix of a resident's id after they have moved into the player's house: their old id stays reserved in
 * their old town.
 */
const KIN = 'kin:';
/**
 * Must stay the reverse of the cut in keyOf, or a spouse who has moved in would no longer be
 * recognised as family.
 */
const kinId = (id: string): string => KIN + id;

/** Name of the town of a home, or ''. */
export function homeTown({ maps }: Pick<WorldData, 'maps'>, home: FamilyMember['home']): string {
  if (!home) return '';
  const { x, y } = maps.pixelOf(home.town);
  return nameOfPlace(maps.placeOn(x, y));
}

/** The home where somebody lived before, taken from their id, which contains town and door. */
export function oldHomeOf(key: string): FamilyMember['home'] {
  // The key 7/3.a splits into 7, 3 and a part that is no number. For child2 the town itself is no
  // number, which fails the test below and gives null.
  const [town = 0, door = 0] = key.split(/[/.]/).map(Number);
  return town > 0 && door > 0 ? { town, door } : null;
}

/**
 * A family member as a resident of a town, if they live there and are not among its generated residents:
 * children, a spouse who has moved in, and a spouse whom the town no longer generates since it has changed.
 */
export function residentOf(member: FamilyMember, town: number, known?: ReadonlySet<string>): Resident[] {
  const { kind, home, gender, look, coat, movedIn, minor, work, visits, race = 'breton' } = member;
  if (home?.town !== town) return [];
  const [, own] = member.id.split('/');
  // Can be true only if the caller passes the names that the town generates. Without them, a
  // spouse who still lives in the old home is left out.
  const isForgotten = kind === 'resident' && known !== undefined && own !== undefined && !known.has(own);
  if (kind !== 'child' && !movedIn && !isForgotten) return [];
  const id = movedIn ? kinId(member.id) : isForgotten ? own : member.id;
  // Built from the digits of the id, so the same id gives the same seed each time: child2 gives 3,
  // and an id without digits gives 1.
  const seed = (Number(id.replace(/\D/g, '')) + 1) % 0x7fffffff;
  // People of a shop keep their place behind its counter.
  const [building = 0, flat = NaN] = (own ?? '').split('.').map(Number);
  // An old id such as 3.1 names flat 1 of building 3. With 3.a the second part is no number, so no
  // place is kept.
  const isOfShop = movedIn && work?.town === town && work.building === building && Number.isInteger(flat);
  const job = minor ? 'child' : (member.job ?? 'hand');
  return [
    {
      id,
      seed,
      job,
      name: memberName(member),
      race,
      gender,
      look,
      coat,
      home: home.door,
      ...(work?.town === town ? { work: work.building } : {}),
      ...(isOfShop ? { place: { building, flat } } : {}),
      ...(visits?.town === town ? { visits: visits.door } : {}),
      homely: true,
    },
  ];
}
