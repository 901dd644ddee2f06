/** The law of each region: charges, reputation, sentences and banishment. */

import crimesSource from '../../../data/tables/crimes.csv?raw';
import { MINUTES_PER_DAY } from '../../core/clock';
import type { RandomSource } from '../../core/random';
import { readTable, text, whole } from '../../core/table';
import { translate } from '../../text/textManager';
import { attributeOf, skillOf } from '../character/attributes';
import type { Entity } from '../entity';
import { noTimers, type StandingTimers } from '../guilds/membership';
import type { LegalStanding } from '../lifeRecords';
import { pay } from '../shops/services';

export const CRIMES = readTable('crimes', crimesSource, {
  crime: text,
  name: text,
  fine: whole,
  days: whole,
  repute: whole,
});
const crimeRow = (key: string) => CRIMES.find(({ crime }) => crime === key);

/** The crime's name in the player's language. */
export const crimeName = (crime: string): string =>
  translate(`crime.${crime}.name`, crimeRow(crime)?.name ?? crime);

/** Crimes that need no witness: the court knows of them itself. */
export const PROVEN_CRIMES: readonly string[] = ['LoanDefault', 'Escape'];

const MAX_REPUTATION = 100;
/** With a reputation below this, a court also banishes the character. */
const BANISHED_BELOW = -70;
const BANISHED_DAYS = 60;
/** Hours without arrest after a court or a promise to leave. */
export const GRACE_HOURS = 2;
const PARDON_BASE_PRICE = 600;
/** A second pardon within this many game minutes costs double. */
const REPEAT_PARDON_WITHIN = 360 * MINUTES_PER_DAY;
/** Game minutes in which a region forgets a point of a bad reputation. */
const FORGETS_EVERY = 3 * MINUTES_PER_DAY;
/** Game minutes between two challenges by the watch. */
const CHALLENGE_INTERVAL = 9;

export const standingIn = (character: Pick<Entity, 'legal'>, region: number): LegalStanding =>
  character.legal?.[region] ?? { reputation: 0, charges: [] };

function change(character: Pick<Entity, 'legal'>, region: number, by: Partial<LegalStanding>): void {
  character.legal = { ...character.legal, [region]: { ...standingIn(character, region), ...by } };
}

export function changeLegalReputation(character: Pick<Entity, 'legal'>, region: number, by: number): void {
  const { reputation } = standingIn(character, region);
  if (Number.isFinite(by))
    change(character, region, {
      reputation: Math.max(-MAX_REPUTATION, Math.min(MAX_REPUTATION, reputation + by)),
    });
}

/** Bad reputations heal with time. */
export function forget(character: Pick<Entity, 'legal'>, from: number, to: number): void {
  const points = Math.floor(to / FORGETS_EVERY) - Math.floor(from / FORGETS_EVERY);
  if (points <= 0) return;
  for (const region of Object.keys(character.legal ?? {}).map(Number)) {
    const { reputation } = standingIn(character, region);
    if (reputation < 0) changeLegalReputation(character, region, Math.min(points, -reputation));
  }
}

/** Records a witnessed crime and ends any time of grace; false if it is not a crime. */
export function charge(
  character: Pick<Entity, 'legal' | 'standing'>,
  region: number,
  crime: string,
): boolean {
  const row = crimeRow(crime);
  if (!row) return false;
  delete character.standing?.graceUntil[region];
  changeLegalReputation(character, region, -row.repute);
  change(character, region, { charges: [...standingIn(character, region).charges, crime] });
  return true;
}

const timers = (character: Pick<Entity, 'standing'>): StandingTimers => (character.standing ??= noTimers());

/** Withdraws all charges of a kind. */
export function dropCharge(character: Pick<Entity, 'legal'>, region: number, crime: string): void {
  change(character, region, {
    charges: standingIn(character, region).charges.filter((charged) => charged !== crime),
  });
}

/** The only witness of the newest charge is dead. Nothing changes if it is for another crime. */
export function silenceWitness(character: Pick<Entity, 'legal'>, region: number, crime: string): void {
  const { charges } = standingIn(character, region);
  if (charges.at(-1) !== crime) return;
  change(character, region, { charges: charges.slice(0, -1) });
  changeLegalReputation(character, region, crimeRow(crime)?.repute ?? 0);
}

/** Days of banishment left in a region; 0 if not banished. */
export function banishedFor(character: Pick<Entity, 'standing'>, region: number, now: number): number {
  const until = character.standing?.penance[region] ?? 0;
  return Math.max(0, Math.ceil((until - now) / MINUTES_PER_DAY));
}

/** Removes the banishments that are over. Returns their regions. */
export function endBanishments({ standing }: Pick<Entity, 'standing'>, now: number): number[] {
  const penance = standing?.penance ?? {};
  return Object.keys(penance).flatMap((region) => {
    const until = penance[region] ?? 0;
    if (until > now) return [];
    delete penance[region];
    // A pardon sets the time to 0.
    return until > 0 ? [Number(region)] : [];
  });
}

/** Whether the watch arrests the character. */
export function isWanted(
  character: Pick<Entity, 'legal' | 'standing'>,
  region: number,
  now: number,
): boolean {
  if (now < (character.standing?.graceUntil[region] ?? 0)) return false;
  return standingIn(character, region).charges.length > 0 || banishedFor(character, region, now) > 0;
}

/**
 * Whether the watch may challenge again: after the last challenge the player gets some time to comply or
 * escape.
 */
export const mayChallenge = ({ standing }: Pick<Entity, 'standing'>, region: number, now: number): boolean =>
  now >= (standing?.challengeAt[region] ?? 0);

export function recordChallenge(character: Pick<Entity, 'standing'>, region: number, now: number): void {
  timers(character).challengeAt[region] = now + CHALLENGE_INTERVAL;
}

/** A banished character can promise to leave once, and then has some hours for it. */
export const hasPromised = ({ standing }: Pick<Entity, 'standing'>, region: number): boolean =>
  standing?.warned[region] !== undefined;

export function promiseToLeave(character: Pick<Entity, 'standing'>, region: number, now: number): void {
  const { warned, graceUntil } = timers(character);
  warned[region] = now;
  graceUntil[region] = now + GRACE_HOURS * 60;
}

export interface Sentence {
  readonly gold: number;
  readonly days: number;
}

/** The full sentence for all charges. Fines rise with the character's level. */
export function sentenceFor(character: Pick<Entity, 'legal' | 'level'>, region: number): Sentence {
  const rows = standingIn(character, region).charges.flatMap((crime) => crimeRow(crime) ?? []);
  const rank = 1 + (character.level - 1) / 10;
  return {
    gold: Math.round(rows.reduce((sum, { fine }) => sum + fine, 0) * rank),
    days: rows.reduce((sum, { days }) => sum + days, 0),
  };
}

/** Gold that ends a banishment at once. */
export function pardonPrice(
  { level, standing }: Pick<Entity, 'level' | 'standing'>,
  region: number,
  now: number,
): number {
  const last = standing?.pardons[region];
  const again = last !== undefined && now - last < REPEAT_PARDON_WITHIN;
  return (PARDON_BASE_PRICE + level * 100) * (again ? 2 : 1);
}

export function buyPardon(character: Entity, region: number, now: number): boolean {
  const price = pardonPrice(character, region, now);
  if (banishedFor(character, region, now) === 0 || !pay(character, price)) return false;
  const { penance, pardons, warned } = timers(character);
  penance[region] = 0;
  pardons[region] = now;
  delete warned[region];
  changeLegalReputation(character, region, BANISHED_BELOW / -2);
  return true;
}

export const PLEAS = ['guilty', 'notGuilty'] as const;
export type Plea = (typeof PLEAS)[number];
export interface Verdict extends Sentence {
  readonly kind: 'free' | 'guilty';
  readonly banished: boolean;
}

/** Fraction of the sentence after a guilty plea. */
const GUILTY_PLEA_FACTOR = 0.6;

/** The sentence of a character who is found guilty after this plea. */
export function sentenceAfter(
  character: Pick<Entity, 'legal' | 'level'>,
  region: number,
  plea: Plea,
): Sentence {
  const { gold, days } = sentenceFor(character, region);
  const share = plea === 'guilty' ? GUILTY_PLEA_FACTOR : 1;
  return { gold: Math.ceil(gold * share), days: Math.ceil(days * share) };
}

const FAILED_DENIAL_PENALTY = 3;
const [LEAST_CHANCE, GREATEST_CHANCE] = [3, 85];

/** Chance in percent that a court believes a denial: by language skills, personality and reputation. */
export function believedChance(character: Entity, region: number): number {
  if (standingIn(character, region).charges.some((crime) => PROVEN_CRIMES.includes(crime)))
    return LEAST_CHANCE;
  const words = Math.max(skillOf(character, 'Etiquette'), skillOf(character, 'Streetwise'));
  const looks = (attributeOf(character, 'personality') - 50) / 3;
  const heavy = sentenceFor(character, region).days;
  const chance = 25 + words * 0.6 + looks + standingIn(character, region).reputation / 3 - heavy;
  return Math.round(Math.max(LEAST_CHANCE, Math.min(GREATEST_CHANCE, chance)));
}

/** Holds the trial. The charges stay until `settle`, as the player may leave the game before they serve the sentence. */
export function hearCourt(
  character: Entity,
  region: number,
  plea: Plea,
  now: number,
  random: RandomSource,
): Verdict {
  const free = plea === 'notGuilty' && random() * 100 < believedChance(character, region);
  if (free) {
    const verdict = { kind: 'free', gold: 0, days: 0, banished: false } as const;
    settle(character, region, verdict, now);
    return verdict;
  }
  if (plea === 'notGuilty') changeLegalReputation(character, region, -FAILED_DENIAL_PENALTY);
  const banished = standingIn(character, region).reputation <= BANISHED_BELOW;
  return { kind: 'guilty', ...sentenceAfter(character, region, plea), banished };
}

/**
 * After the sentence is served or paid: clears the charges, and starts the time of grace, and the banishment if there is
 * one.
 */
export function settle(character: Entity, region: number, { banished }: Verdict, now: number): void {
  change(character, region, { charges: [] });
  timers(character).graceUntil[region] = now + GRACE_HOURS * 60;
  if (!banished) return;
  timers(character).penance[region] = now + BANISHED_DAYS * MINUTES_PER_DAY;
  delete timers(character).warned[region];
}

/** The character has served a sentence, in a cell or in the pit. */
export function recordRelease(character: Pick<Entity, 'standing'>, region: number, now: number): void {
  timers(character).released[region] = now;
}

/** Legal reputation of which people are afraid. */
export const isFeared = (reputation: number): boolean => reputation <= -30;

/** The word for a legal reputation, from worst to best. */
export function legalWord(
  reputation: number,
): 'outlaw' | 'feared' | 'shady' | 'unknown' | 'decent' | 'honoured' {
  if (reputation <= BANISHED_BELOW) return 'outlaw';
  if (isFeared(reputation)) return 'feared';
  if (reputation <= -8) return 'shady';
  if (reputation < 8) return 'unknown';
  return reputation < 40 ? 'decent' : 'honoured';
}
