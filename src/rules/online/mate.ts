/** What the members of a party tell each other of themselves, wherever they are. */

import { type Loose, plainText, wholeUpTo } from '../../core/loose';
import { type SpotRecord, validateSpotRecord } from './spot';

export interface MateNews {
  /** Per cent of their health. */
  readonly health: number;
  /** Where they are in the land, and the room that they stand in. */
  readonly spot: SpotRecord;
  /** Name of the place, empty in the wilds. */
  readonly place: string;
  /** What they are inside of. */
  readonly inside: 'dungeon' | 'building' | null;
}

export function readMate(raw: Loose): MateNews | null {
  const spot = validateSpotRecord(raw['spot']);
  const health = wholeUpTo(raw['health'], 100);
  if (!spot || health === null) return null;
  const inside = (['dungeon', 'building'] as const).find((kind) => kind === raw['inside']) ?? null;
  return { health, spot, place: plainText(raw['place'], 60).trim(), inside };
}
