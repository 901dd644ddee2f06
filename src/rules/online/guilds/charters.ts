/** Charters: one for each region's first town, held by a guild. A crown's capital also has the Royal Tourney. */

import { sentences } from '../../../text/compose';
import { numberText, t } from '../../../text/textManager';
import { formatEventTime } from '../letters';
import type { ChapterRecord } from './battle';

export interface Seat {
  readonly name: string;
  readonly tier: 'crown' | 'palace';
  /** The kingdom of a crown's capital. */
  readonly kingdom: string;
  /** The guild that holds it; null if there is none. */
  readonly holder: string | null;
  /** A battle for it that has been called. */
  readonly battle: Pick<ChapterRecord, 'i' | 'e'> | null;
}

/** Gold per real day that a Charter earns for its guild. */
export const CHARTER_PAYS = { crown: 400, palace: 150 } as const;

function battleNote({ battle }: Seat, now: number): string {
  if (!battle || now >= battle.e * 1000) return '';
  const from = battle.i * 1000;
  return now < from ? t('charter.soon', { time: formatEventTime(from, now) }) : t('charter.fought');
}

/** Describes who holds a town, and a coming battle. */
export function charterLine(seat: Seat, holder = seat.holder, now = Date.now()): string {
  const { name, tier, kingdom } = seat;
  const key = `charter.${tier}.${holder === null ? 'unheld' : 'held'}`;
  return sentences(t(key, { name, kingdom: kingdom || name, holder: holder ?? '' }), battleNote(seat, now));
}

// --- The Royal Tourney

export interface Tourney {
  /** Gold for the leader of the ladder at the end of the week. */
  readonly prize?: number;
  /** Best first. */
  readonly ladder: readonly { readonly name: string; readonly wins: number; readonly losses: number }[];
}

const WEEK = 7 * 24 * 3_600_000;
/** The first change of week after the Unix epoch: a Sunday, 18:00 UTC. */
const FIRST_TURNING = (3 * 24 + 18) * 3_600_000;
/** Number of the week. It changes on Sundays at 18:00 UTC. */
export const weekOf = (now: number): number => Math.floor((now - FIRST_TURNING) / WEEK);
export const beginOfWeek = (week: number): number => FIRST_TURNING + week * WEEK;
export const TOURNEY_PRIZE = 1500;
/** Wins that the champion needs, so that nobody wins a week without opponents. */
export const TOURNEY_MIN_WINS = 3;

export function royalTourneyLines(tourney: Tourney | null): readonly string[] {
  if (!tourney) return [];
  const prize = numberText(tourney.prize ?? 0);
  const rows = tourney.ladder.map(({ name, wins, losses }, at) =>
    t('tourney.row', { place: at + 1, name: name || t('tourney.someone'), wins, losses }),
  );
  return [t('tourney.called', { prize }), ...(rows.length > 0 ? rows : [t('tourney.none')])];
}
