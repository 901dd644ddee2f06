/** Charters: each region's first town has one, and whichever guild holds it. A crown's capital also has the Royal Tourney. */

import { t } from '../../../text/textManager';
import { formatEventTime } from '../letters';
import type { ChapterRecord } from './battle';

export interface Seat {
  readonly name: string;
  readonly tier: 'crown' | 'palace';
  /** Name of the kingdom that a crown's seat rules. */
  readonly kingdom: string;
  /** The guild that holds it. */
  readonly holder: string | null;
  /** A battle that was called for it. */
  readonly battle: Pick<ChapterRecord, 'i' | 'e'> | null;
}

/** Gold that a held Charter brings its guild in a day of the wall clock. */
export const CHARTER_PAYS = { crown: 400, palace: 150 } as const;

function battleNote({ battle }: Seat, now: number): string {
  if (!battle || now >= battle.e * 1000) return '';
  const from = battle.i * 1000;
  return now < from
    ? ` ${t('charter.soon', { time: formatEventTime(from, now) })}`
    : ` ${t('charter.fought')}`;
}

/** Whose a town is, in a sentence or two. */
export function charterLine(seat: Seat, holder = seat.holder, now = Date.now()): string {
  const { name, tier, kingdom } = seat;
  const key = `charter.${tier}.${holder === null ? 'unheld' : 'held'}`;
  return t(key, { name, kingdom: kingdom || name, holder: holder ?? '' }) + battleNote(seat, now);
}

// --- The Royal Tourney

export interface Tourney {
  /** Gold for whoever leads the ladder when the week ends. */
  readonly prize?: number;
  /** Best first. */
  readonly ladder: readonly { readonly name: string; readonly wins: number; readonly losses: number }[];
}

const WEEK = 7 * 24 * 3_600_000;
/** The first Turning after the clock's own beginning: a Sunday, 18:00 UTC. */
const FIRST_TURNING = (3 * 24 + 18) * 3_600_000;
/** The week of the realm that a moment falls into; it turns on Sundays at 18:00 UTC. */
export const weekOf = (now: number): number => Math.floor((now - FIRST_TURNING) / WEEK);
export const TOURNEY_PRIZE = 1500;
/** Bouts that the week's champion has won at least, so that nobody wins it alone. */
export const TOURNEY_LEAST = 3;

export function royalTourneyLines(tourney: Tourney | null): readonly string[] {
  if (!tourney) return [];
  const prize = (tourney.prize ?? 0).toLocaleString('en-US');
  const rows = tourney.ladder.map(({ name, wins, losses }, at) =>
    t('tourney.row', { place: at + 1, name: name || t('tourney.someone'), wins, losses }),
  );
  return [t('tourney.called', { prize }), ...(rows.length > 0 ? rows : [t('tourney.none')])];
}
