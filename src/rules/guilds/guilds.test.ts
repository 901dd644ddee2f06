/*
 * Checks the guild rules from service access and joining to promotion, reputation, work and
 * reviews. The guild and faction rows come from the real data tables, so a change to those tables
 * can break expectations here. Joining, promotion and reviews change the character in place, so
 * the order of calls within a test matters. Times are game minutes, 1440 to a day.
 */
import { expect, it } from 'vitest';
import { t } from '../../text/textManager';
import type { Entity } from '../entity';
import { testCharacter } from '../testCharacter';
import { changeReputation, reputationWith } from './factions';
import {
  affiliationRows,
  GUILDS,
  guildServiceAllowed,
  guildsWithWork,
  isOwnHall,
  joinGuild,
  lacksForRank,
  promote,
  skillsForRank,
} from './guilds';
import { daysToReview, review, verdictOn } from './reviews';

const row = (key: string) => GUILDS.find((guild) => guild.key === key)!;
/**
 * Only the rank counts here, since guildServiceAllowed never reads the membership's guild key.
 */
const member = (rank: number) => ({ guild: '', rank, joinedAt: 0 });

// A null rank stands for a stranger and compares as -1, except for Training, which depends on the
// guild's kind.
it.each<[string, number | null, string, boolean]>([
  ['Arkay', null, 'Training', true],
  ['MagesGuild', null, 'Training', false],
  ['MagesGuild', null, 'BuySpells', true],
  ['MagesGuild', 0, 'Teleport', false],
  ['MagesGuild', 8, 'Teleport', true],
  ['Dragon', 0, 'Repair', true],
  ['Dragon', 9, 'Teleport', false],
])('%s lets rank %j use %s: %j', (guild, rank, service, allowed) => {
  expect(guildServiceAllowed(row(guild), rank === null ? null : member(rank), service)).toBe(allowed);
});

it('accepts and promotes characters who qualify, and lists their guilds', () => {
  const ada = testCharacter();
  const none = affiliationRows(ada);
  expect(none).toEqual([['You have no affiliations.', '']]);
  expect(joinGuild(ada, row('MagesGuild'), 0)).toBeNull();
  joinGuild(ada, row('FightersGuild'), 0);
  // Joining twice gives null, and so does promotion while the reputation is 0, because rank 1
  // needs 5.
  expect([joinGuild(ada, row('FightersGuild'), 0), promote(ada, row('FightersGuild'), 0)]).toEqual([
    null,
    null,
  ]);
  expect(lacksForRank(ada, row('FightersGuild'), 1)).toEqual([{ what: 'reputation', need: 5, have: 0 }]);
  // Ranks end at 9, so 10 gives null; an empty list would mean that nothing is lacking.
  expect(lacksForRank(ada, row('FightersGuild'), 10)).toBeNull();
  expect(
    ['FightersGuild', 'ThievesGuild'].map((guild) => isOwnHall(ada, { factionId: row(guild).faction })),
  ).toEqual([true, false]);
  // A reputation of 50 would do for rank 6, yet one call to promote raises the rank by one.
  changeReputation(ada, row('FightersGuild').faction, 50);
  expect(promote(ada, row('FightersGuild'), 0)).toBe('Guard');
  expect(affiliationRows(ada)).toEqual([
    ['Affiliation', 'Rank'],
    ['Fighters Guild', 'Guard (reputation 50)'],
  ]);
});

it('a change of reputation spreads to allies, and with the opposite sign to enemies', () => {
  const ada: Pick<Entity, 'factionReputation'> = {};
  const [apothecaries, temple, god, thieves, fighters] = [453, 82, 21, 42, 41];
  changeReputation(ada, apothecaries, 20);
  changeReputation(ada, thieves, 300);
  // The share halves at each step: 20, 10, 5. It is halved before clamping, so 300 gives the
  // thieves 100 and their enemies -150, held at -100.
  const remembered = [apothecaries, temple, god, thieves, fighters].map((id) => reputationWith(ada, id));
  expect(remembered).toEqual([20, 10, 5, 100, -100]);
});

it.each<[string, readonly string[], readonly string[]]>([
  ['Warrior', [], ['FightersGuild']],
  ['Mage', [], ['MagesGuild']],
  ['Burglar', [], ['ThievesGuild']],
  ['Mage', ['FightersGuild'], ['FightersGuild']],
  ['Mage', ['Akatosh'], ['Akatosh']],
  ['Warrior', ['MagesGuild', 'Dragon'], ['MagesGuild', 'Dragon']],
])('a %s who is in %j gets work from %j', (className, joined, expected) => {
  const guilds = joined.map((guild) => ({ guild, rank: 0, joinedAt: 0 }));
  expect(guildsWithWork(testCharacter({ guilds }, 'breton', className)).map(({ key }) => key)).toEqual(
    expected,
  );
});

it('reviews members every four weeks: probation, then expulsion', () => {
  const ada = testCharacter();
  const fighters = row('FightersGuild');
  const day = 1440;
  const membership = joinGuild(ada, fighters, 0)!;
  const thinks = (of: number) => {
    ada.factionReputation = { [fighters.faction]: of };
  };
  thinks(20);
  // The two promotions lie 1e9 minutes apart, which satisfies the seven-day wait.
  for (let rank = 0; rank < 2; rank++) promote(ada, fighters, -1e9 * (2 - rank));
  thinks(5);
  // Half a day left rounds up to 1. Rank 2 needs a reputation of 10, so 5 lowers the member.
  expect([daysToReview(membership, 27.5 * day), verdictOn(ada, fighters)]).toEqual([1, 'lowered']);
  expect(review(ada, fighters, 27 * day)).toBeNull();
  expect([review(ada, fighters, 28 * day), membership.rank]).toEqual(['lowered', 1]);
  thinks(-5);
  // Reputations are -5, -5, 0, -1 and -30. Ending probation takes no account of the rank's own
  // requirement, so 0 is enough at rank 1; expulsion needs less than -20 while on probation.
  const verdicts = [56, 84, 112, 140, 168].map((days) => {
    if (days === 112) thinks(0);
    if (days === 168) thinks(-30);
    else if (days === 140) thinks(-1);
    return review(ada, fighters, days * day);
  });
  expect(verdicts).toEqual(['probation', 'renewed', 'ended', 'probation', 'expelled']);
  expect(ada.guilds).toEqual([]);
});

it('puts members without the skill of a new one on probation until they have learnt it', () => {
  const ada = testCharacter();
  const mages = row('MagesGuild');
  const day = 1440;
  // By a letter, without the guild's requirements.
  ada.guilds = [{ guild: mages.key, rank: 0, joinedAt: 0 }];
  expect(lacksForRank(ada, mages, 0)).not.toEqual([]);
  const verdicts = [28, 56].map((days) => review(ada, mages, days * day));
  // Rank 0 asks for 20 and 20 - 12 = 8; exact values suffice.
  const [best, second] = skillsForRank(0)!;
  ada.skills.Destruction = best;
  ada.skills.Illusion = second;
  verdicts.push(review(ada, mages, 84 * day));
  expect(verdicts).toEqual(['probation', 'renewed', 'ended']);
});

it('promotes a member once in some days', () => {
  const ada = testCharacter();
  const fighters = row('FightersGuild');
  joinGuild(ada, fighters, 0);
  ada.factionReputation = { [fighters.faction]: 50 };
  // At 6.9 days the remaining 0.1 rounds up to 1, so promotion still waits.
  const titles = [0, 1, 6.9, 7].map((days) => promote(ada, fighters, days * 1440));
  expect(titles).toEqual(['Guard', null, null, 'Veteran']);
});

it.each([
  ['MakePotions', 'brew.title'],
  ['MakeSpells', 'make.title'],
])('a promotion names the service %s as the guild offers it', (service, topic) => {
  expect(t(`guild.service.${service}`)).toBe(t(topic).toLowerCase());
});
