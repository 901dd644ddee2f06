/**
 * Fifteen years in one town of the province, with a marriage, children, a debt, a crew, a guild and two heirs. What
 * people say on the way must agree with what is.
 */

import { readFileSync } from 'node:fs';
import { expect, it, vi } from 'vitest';
import { BLOCKS_FILE, BlocksFile } from '../../src/assets/classic/blocksFile';
import { MAPS_FILE, MapsFile } from '../../src/assets/classic/mapsFile';
import { MINUTES_PER_DAY, WorldClock } from '../../src/core/clock';
import { BUILDING } from '../../src/core/codes/places';
import { Emitter } from '../../src/core/emitter';
import { seededRandom } from '../../src/core/random';
import { runToEnd } from '../../src/core/steps';
import { DAYS_PER_YEAR } from '../../src/land/weather/season';
import { ageOf } from '../../src/life/family/ages';
import { tasteOf } from '../../src/life/family/courtship';
import { PLAYER_ID } from '../../src/life/family/family';
import { memberName } from '../../src/life/family/familyTalk';
import { HULLS } from '../../src/life/sea/hulls';
import type { PersonCard } from '../../src/life/towns/personCard';
import type { Resident } from '../../src/life/towns/residents';
import { loadCharacter } from '../../src/rules/character/savedCharacter';
import { testCharacter } from '../../src/rules/character/testCharacter';
import type { Entity } from '../../src/rules/entity';
import { changeReputation } from '../../src/rules/guilds/factions';
import { GUILDS, membershipIn } from '../../src/rules/guilds/guilds';
import { review } from '../../src/rules/guilds/reviews';
import { charge, dropCharge, standingIn } from '../../src/rules/law/law';
import { accountOf, borrow, repay } from '../../src/rules/property/accounts';
import { TONES } from '../../src/rules/talk/tones';
import { housesOf } from '../../src/scenes/exterior/townPlaces';
import { planTown } from '../../src/scenes/exterior/townPlan';
import type { StandingPerson } from '../../src/scenes/scene';
import { saveGame } from '../../src/systems/saves/saveGame';
import { saveSections } from '../../src/systems/saves/saveSections';
import type { Save } from '../../src/systems/saves/saveSlots';
import { t, wordingsOf } from '../../src/text/textManager';
import { onHudText } from '../../src/ui/notify';
import { FamilyLife } from '../../src/world/home/familyLife';
import { launch } from '../../src/world/sailing/boat';
import { askForWages, wagesOwed } from '../../src/world/sailing/harbour/shipyard';
import { testWorld } from '../../src/world/testWorld';
import { Holdings } from '../../src/world/towns/holdings';
import { Household } from '../../src/world/towns/household';
import { LivingTowns } from '../../src/world/towns/livingTowns';
import { SmallTalk } from '../../src/world/towns/smallTalk';

// Outings and weddings are told in windows, which need a page.
vi.mock('../../src/ui/journal/cutscene', () => ({ showCutscene: () => Promise.resolve(0) }));

const YEARS = 15;
const FIRST_DAY = 150;
/** Years of each generation, and days between two rounds through the town. */
const GENERATION_YEARS = 5;
const ROUND_DAYS = 45;
const PEOPLE_PER_ROUND = 12;
const SAILORS = 6;

const read = (name: string) => readFileSync(`build/province/${name}`);
const maps = new MapsFile(read(MAPS_FILE));
const blocks = new BlocksFile(read(BLOCKS_FILE));
const home = maps.regions
  .flatMap(({ index, mapTable }) => mapTable.flatMap((_, place) => maps.getLocation(index, place) ?? []))
  .find(({ storedName }) => storedName === 'Corvelline')!;
const { mapId } = home.mapTableData;
const region = home.regionIndex;
const plan = planTown(home, (name) => blocks.getTownBlock(name));
const sites = housesOf(plan).map(({ key, building }) => ({ key, building, location: home }));
const data = { maps, blocksOf: () => (name: string) => blocks.getTownBlock(name) };

/** Matches the wordings of a text, with any names and numbers. */
const saying = (key: string) => {
  const escaped = (text: string) => text.replace(/[.*+?^$()|[\]\\{}]/g, '\\$&');
  const patterns = wordingsOf(key).map((wording) =>
    escaped(t(wording, { n: 7_777_777, name: '@@', parent: '' })).replace(/@@|7,?777,?777/g, '.*'),
  );
  return new RegExp(`^(${patterns.join('|')})$`);
};
const OF_ACQUAINTANCES = ['known', 'friend', 'years'].map((kind) => saying(`talk.greet.${kind}`));

/** One character in the town, with the features that remember. */
function beginLife(clock: WorldClock, character: Entity, save: Save | null, next: (slot: number) => void) {
  const played = new Emitter<[number]>();
  const living = new LivingTowns(data as never, clock, () => plan);
  const world = testWorld({
    data: data as never,
    clock,
    living,
    played,
    player: character,
    controller: { entered: new Emitter(), scene: {} } as never,
    streamer: { current: home.mapPixel },
    peopleOf: (location) => runToEnd(living.loadTown(location as never)),
    townHere: () => ({ sites }) as never,
    buildingName: ({ key }) => `House ${key}`,
    placeName: () => home.storedName,
    weather: () => 'sunny',
    sharesLand: false,
  });
  const holdings = new Holdings(world, { stage: null } as never, { boats: [] } as never);
  const household = new Household(world);
  const family = new FamilyLife(world, household, holdings, next);
  const small = new SmallTalk(world);
  const sections = [living.section, holdings.section, household.section];
  const ends = [
    ...sections.map((section) => saveSections.register(section)),
    saveGame.begin({
      summary: () => ({ name: character.name, level: 1, place: '', gold: 0, minutes: 0, life: 'x' }),
    }),
    world.events.crime.on((crime, where = region) => void charge(world.player, where, crime)),
    () => holdings.end(),
    () => family.end(),
    () => household.end(),
  ];
  if (save) saveSections.load(save.sections);
  const scene = { site: null, location: home };
  const personOf = (who: Resident) =>
    ({ who, scene, nameSeed: who.seed, factionId: 0 }) as unknown as StandingPerson;
  return {
    world,
    living,
    holdings,
    household,
    family,
    small,
    personOf,
    people: () => world.peopleOf(home).people(),
    passDay() {
      clock.advance(MINUTES_PER_DAY);
      // The player is in town every day.
      world.peopleOf(home);
      played.emit(0.1);
    },
    end() {
      for (const end of ends) end();
    },
  };
}
type Life = ReturnType<typeof beginLife>;

/** Courts a neighbour until they are married, and moves them into the house. */
function marry(life: Life): boolean {
  const { world, living, people, personOf, passDay, household } = life;
  const suitors = people().filter(({ job, from, id }) => job === 'hand' && !from && !/kin|child/.test(id));
  const who = suitors[Math.floor(Math.random() * suitors.length)]!;
  const choose = (label: string) =>
    world.talk.topics
      .all(personOf(who))
      .flat()
      .find((topic) => topic.label === label)
      ?.answer?.(TONES[tasteOf(who)]!);
  for (let day = 0; day < 60 && household.family.bond?.stage !== 'wed'; day++) {
    living.meet(home, who);
    if (!choose(t('family.topic.wedding')) && !choose(t('family.topic.propose')))
      choose(t('family.topic.court'));
    passDay();
  }
  choose(t('family.topic.moveIn', { place: home.storedName }));
  return household.family.bond?.stage === 'wed';
}

/** Reads what people say, and returns what is not true. */
function contradictions({ world, living, household, small, people, personOf }: Life): string[] {
  const found: string[] = [];
  const { player, clock } = world;
  const { today } = household;
  const random = seededRandom(today);
  const everybody = people();
  const names = new Set(everybody.map(({ name }) => name));
  const gone = household.family.members.filter(({ died }) => died !== undefined).map(memberName);
  const isWanted = standingIn(player, region).charges.length > 0;
  const ofFamily = everybody.filter(({ homely }) => homely);
  const strangers = everybody.filter(({ homely }) => !homely);
  const first = Math.floor(random() * strangers.length);
  for (const who of [...ofFamily, ...strangers.slice(first, first + PEOPLE_PER_ROUND)]) {
    const person = personOf(who);
    const card: PersonCard | null = living.meet(home, who);
    const relation = world.talk.relation.first(person);
    const greeting =
      world.talk.greeting.first(person) ?? small.greeting(person, who, { card, mood: 2, random });
    const tell = (what: string) => found.push(`day ${today}, ${who.name} to ${player.name}: ${what}`);
    if (card === null && !relation && OF_ACQUAINTANCES.some((known) => known.test(greeting)))
      tell(`a stranger says "${greeting}"`);
    const years = Math.floor((card?.days ?? 0) / DAYS_PER_YEAR);
    const isOfYears = OF_ACQUAINTANCES[2]!.test(greeting);
    if (isOfYears && !new RegExp(years === 1 ? 'year' : `${years} years`, 'i').test(greeting))
      tell(`after ${years} years: "${greeting}"`);
    if (!isWanted && saying('talk.remark.wanted').test(greeting)) tell(`not wanted: "${greeting}"`);
    const facts = relation ? [] : small.facts(person, random, () => 'there').map((fact) => fact());
    for (const name of gone)
      if (!names.has(name) && facts.some((fact) => fact.includes(name))) tell(`${name} is dead`);
    const member = household.family.members.find((one) => memberName(one) === who.name && one.home);
    if (!relation || !member) continue;
    const isChild = who.job === 'child' && /boy|girl/.test(who.look);
    const age = ageOf(member, today);
    if (member.kind === 'child' && age !== null && isChild !== age < 18) tell(`looks wrong at ${age}`);
    if (
      member.parent === PLAYER_ID &&
      relation !== t(`family.is.${who.gender === 'male' ? 'son' : 'daughter'}`)
    )
      tell(`is not "${relation}"`);
    if (
      member.visits &&
      world.peopleOf(home).buildingOf(who, Math.floor(clock.worldMinutes / 1440) * 1440 + 180, false) ===
        member.visits.door
    )
      tell('sleeps with the parents, although there is a room');
    const line = household.lines().find(({ label }) => label === who.name)?.note ?? '';
    if (member.kind === 'child' && age && !line.includes(String(age)))
      tell(`is ${age}, and the page says "${line}"`);
  }
  return found;
}

it('fifteen years in one town: nobody says what is not true', { timeout: 300_000 }, () => {
  vi.spyOn(Math, 'random').mockImplementation(seededRandom(11));
  const clock = new WorldClock(FIRST_DAY * MINUTES_PER_DAY + 12 * 60);
  const told: string[] = [];
  const stop = onHudText((text) => told.push(text));
  const found: string[] = [];
  const slots: number[] = [];
  const guild = GUILDS.find(({ key }) => key === 'FightersGuild')!;
  let character = testCharacter('Knight');
  character.name = 'Ada Vale';
  let life = beginLife(clock, character, null, (slot) => slots.push(slot));
  let [weddings, births, defaults, crewsGone] = [0, 0, 0, 0];
  const verdicts = new Set<string>();
  const house = sites.find(({ building }) => building.data.buildingType === BUILDING.HouseForSale)!;
  const since = FIRST_DAY;
  life.holdings.homes.push({
    region,
    location: home.storedName,
    mapId,
    buildingKey: house.key,
    price: 1000,
    since,
  });
  for (let generation = 0; generation < YEARS / GENERATION_YEARS; generation++) {
    const end = clock.ownMinutes + GENERATION_YEARS * DAYS_PER_YEAR * MINUTES_PER_DAY;
    const { player } = life.world;
    for (const skill of ['LongBlade', 'ShortBlade', 'Axe', 'Archery'] as const) player.skills[skill] = 60;
    player.guilds = [{ guild: guild.key, rank: 0, joinedAt: clock.ownMinutes }];
    const account = accountOf(life.holdings.accounts, region);
    account.accountGold = 0;
    expect(borrow(player, account, 500, clock.ownMinutes)).toBe(true);
    const due = account.loan;
    const boat = launch(1, HULLS.find(({ crew }) => crew > 0)!, { x: 0, z: 0, yaw: 0 });
    Object.assign(boat, { crew: SAILORS, paid: clock.ownMinutes });
    const fleet = { boats: [boat], hasPlayer: () => false };
    let asked: number | null = null;
    if (marry(life)) weddings++;
    for (let day = 0; clock.ownMinutes < end; day++) {
      life.passDay();
      const before = told.length;
      asked = askForWages(life.world, fleet, asked);
      const owed = wagesOwed(boat, clock.ownMinutes).toLocaleString('en');
      for (const text of told.slice(before)) if (!text.includes(owed)) found.push(`owed ${owed}: ${text}`);
      if (day % ROUND_DAYS !== 0) continue;
      found.push(...contradictions(life));
      // An errand is lost in the second year, and two are done in the third.
      if (day === 10 * ROUND_DAYS) changeReputation(player, guild.faction, -2);
      if (day === 20 * ROUND_DAYS) changeReputation(player, guild.faction, 10);
      const verdict = review(player, guild, clock.ownMinutes);
      if (verdict) verdicts.add(verdict);
      // The debt is paid a year late.
      if (account.defaulted && day > 2 * DAYS_PER_YEAR) {
        defaults++;
        player.gold += account.loan;
        repay(player, account, account.loan);
        dropCharge(player, region, 'LoanDefault');
      }
    }
    if (boat.crew === 0) crewsGone++;
    const reminders = told.filter(
      (text) => text.includes(due.toLocaleString('en')) && /bank|loan|owe/i.test(text),
    );
    if (reminders.length < 3) found.push(`reminded ${reminders.length} times of ${due} gold`);
    expect(membershipIn(player, guild.key)).not.toBeNull();
    births += life.household.family.members.filter(({ parent }) => parent === PLAYER_ID).length;
    if (generation === YEARS / GENERATION_YEARS - 1) break;
    const heir = life.family.nextOfKin();
    expect(heir).not.toBeNull();
    heir!.rise();
    const answer = saveGame.slots.read(slots.at(-1)!);
    if (!answer.ok) throw new Error('the heir has no save');
    life.end();
    character = loadCharacter(answer.save.sections['character'] as never) ?? character;
    life = beginLife(clock, character, answer.save, (slot) => slots.push(slot));
    found.push(...contradictions(life));
  }
  life.end();
  stop();
  expect(found).toEqual([]);
  expect({ weddings, heirs: slots.length, defaults, crewsGone }).toEqual({
    weddings: 3,
    heirs: 2,
    defaults: 3,
    crewsGone: 3,
  });
  expect(births).toBeGreaterThan(3);
  expect([...verdicts].sort()).toEqual(['ended', 'probation', 'renewed']);
  expect(told).toContain(
    t('family.anniversary', { n: 1, name: life.household.family.bond!.name.split(' ')[0]! }),
  );
});
