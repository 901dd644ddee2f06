/** How somebody talks: their trade decides which greetings and news are theirs. Each voice has its texts. */

import { FACTION } from '../../core/codes/factions';
import { genderOfLook, lookOfPicture, type PersonLook } from '../../core/codes/people';
import { t } from '../../text/textManager';
import type { Job, Resident } from './residents';

export type Voice =
  | 'smith'
  | 'trader'
  | 'clerk'
  | 'innkeeper'
  | 'healer'
  | 'mage'
  | 'witch'
  | 'fighter'
  | 'shadow'
  | 'priest'
  | 'noble'
  | 'guard'
  | 'worker'
  | 'farmer'
  | 'child'
  | 'elder'
  | 'guest'
  | 'visitor'
  | 'stallkeeper'
  | 'home';

export interface Speaker {
  readonly look: PersonLook;
  /** Null for people who are no residents, such as stallkeepers. */
  readonly job: Job | null;
  readonly keepsStall?: boolean;
  readonly isVisitor: boolean;
  /** `home` is a private house, `indoors` any other building than a tavern that they visit. */
  readonly where: 'street' | 'tavern' | 'home' | 'indoors';
  /** In a village or on a farm. */
  readonly isRural: boolean;
  /** In a palace, where also the servants talk like the court. */
  readonly isInPalace?: boolean;
  /** A ruler or a courtier whom the whole land knows by name. */
  readonly isOfCourt?: boolean;
}

/** Trades by the start of a look's name. */
const TRADES: readonly (readonly [RegExp, Voice])[] = [
  [/^boy|^girl/, 'child'],
  [/^old/, 'elder'],
  [/^guard/, 'guard'],
  [/^innkeeper/, 'innkeeper'],
  [/^shopkeeper/, 'trader'],
  [/^smith/, 'smith'],
  [/^alchemist/, 'healer'],
  [/^scholar|^banker/, 'clerk'],
  [/^priest/, 'priest'],
  [/^mage/, 'mage'],
  [/^witch/, 'witch'],
  [/^fighter|^knight/, 'fighter'],
  [/^thief|^assassin/, 'shadow'],
  [/^noble|^king|^queen|^courtier/, 'noble'],
];

/** Voices whose texts fit wherever the person is. The others speak of their workplace. */
const ANYWHERE: readonly Voice[] = ['child', 'elder', 'guard', 'priest', 'witch'];

const tradeOf = (look: PersonLook): Voice | undefined => TRADES.find(([start]) => start.test(look))?.[1];

/** Trades that are named beside a person at their workplace, so that the player knows whom to ask. */
const NAMED = ['innkeeper', 'trader', 'smith', 'healer', 'clerk', 'mage', 'fighter', 'priest'] as const;

/** A person whom the player can talk to. */
interface Met {
  readonly flat: { readonly archive: number; readonly record: number };
  readonly factionId: number;
  readonly who?: Resident;
  readonly trade?: () => string;
  readonly scene: { readonly site: { readonly key: number } | null };
}

/** Name of somebody's trade at their place of work; otherwise null. */
export function tradeAtWork({ flat, factionId, who, trade, scene: { site } }: Met): string | null {
  if (trade) return trade();
  if (factionId === FACTION.CarriageDrivers) {
    const look = lookOfPicture(flat.archive, flat.record);
    return t('person.trade.driver', { sex: look ? genderOfLook(look) : 'male' });
  }
  if (!site || who?.work !== site.key) return null;
  const { look, gender: sex } = who;
  // Servants of an inn let rooms at night, when the innkeeper sleeps.
  if (look.startsWith('servant')) return t('person.trade.servant', { sex });
  const named = NAMED.find((voice) => voice === tradeOf(look));
  if (named === undefined) return null;
  return t(`person.trade.${look.startsWith('knight') ? 'knight' : named}`, { sex });
}

export function voiceOf(speaker: Speaker): Voice {
  const { look, job, keepsStall, isVisitor, where, isRural, isOfCourt, isInPalace } = speaker;
  if (isOfCourt) return 'noble';
  if (isVisitor) return 'visitor';
  const trade = tradeOf(look);
  if (trade && ANYWHERE.includes(trade)) return trade;
  const hand = isInPalace ? 'noble' : isRural ? 'farmer' : 'worker';
  if (where === 'street') return keepsStall ? 'stallkeeper' : hand;
  if (where === 'tavern' && trade !== 'innkeeper') return 'guest';
  if (where === 'home') return 'home';
  // Hired hands may look like members of another trade than that of their workplace.
  return (job === 'hand' ? null : trade) ?? hand;
}
