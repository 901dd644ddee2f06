/**
 * Moves a save between its own clock and the shared world's. Every time in it keeps its distance from the present:
 * a quest that runs out in two days still does.
 */

import { isRecord, type Json } from '../core/saveSection';
import type { SaveBody } from '../systems/saves/saveSections';
import type { Save } from '../systems/saves/saveSlots';

/** The section that a save has only in the shared world. */
export const ONLINE_SECTION = 'online';

/** By section: the fields that hold game minutes; a star stands for every entry. */
export type TimeStamps = ReadonlyMap<string, readonly string[]>;

/** Zero says "never" in every field that can say so. */
const moved = (value: Json, by: number): Json =>
  typeof value === 'number' && value !== 0 ? value + by : value;

function moveAt(value: Json, path: readonly string[], by: number): Json {
  const [step, ...rest] = path;
  if (step === undefined) return moved(value, by);
  if (Array.isArray(value)) {
    return value.map((entry: Json, place) =>
      step === '*' || step === String(place) ? moveAt(entry, rest, by) : entry,
    );
  }
  if (!isRecord(value)) return value;
  return Object.fromEntries(
    Object.entries(value).map(([key, entry]) => [
      key,
      step === '*' || step === key ? moveAt(entry, rest, by) : entry,
    ]),
  );
}

function moveTimes(sections: SaveBody, stamps: TimeStamps, by: number): SaveBody {
  const bodies = Object.entries(sections).map(([key, body]): [string, Json] => [
    key,
    (stamps.get(key) ?? []).reduce((now, path) => moveAt(now, path.split('.'), by), body),
  ]);
  return Object.fromEntries(bodies);
}

function minutesOf({ clock }: SaveBody): number | null {
  const minutes = isRecord(clock) ? clock['minutes'] : undefined;
  return typeof minutes === 'number' && Number.isFinite(minutes) ? minutes : null;
}

/** A copy for the shared world, where it is this minute now; the save itself stays as it is. */
export function convertSaveForJoin(save: Save, worldMinute: number, stamps: TimeStamps): Save {
  if (!Number.isFinite(worldMinute) || isRecord(save.sections[ONLINE_SECTION])) return structuredClone(save);
  const own = minutesOf(save.sections);
  const worldMinutes = Math.floor(worldMinute);
  const shift = own === null ? 0 : worldMinutes - Math.floor(own);
  const sections = moveTimes(structuredClone(save.sections), stamps, shift);
  return { ...save, sections: { ...sections, [ONLINE_SECTION]: { joinFresh: true, worldMinutes, shift } } };
}

/** The way back: a copy for one's own saves, on the clock that the character came with. */
export function convertSaveForLeaving(save: Save, stamps: TimeStamps): Save {
  if (!isRecord(save.sections[ONLINE_SECTION])) return save;
  const { [ONLINE_SECTION]: online, ...sections } = structuredClone(save.sections);
  const shift = isRecord(online) && typeof online['shift'] === 'number' ? online['shift'] : 0;
  return { ...save, sections: moveTimes(sections, stamps, -shift) };
}
