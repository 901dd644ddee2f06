/**
 * Converts a save between its own clock and the shared world's. All times keep their distance from the present: a
 * quest with two days left still has two days.
 */

import { MINUTES_PER_DAY } from '../../core/clock';
import { isRecord, numberOf } from '../../core/loose';
import type { Json, TimePaths } from '../../core/saveSection';
import { convertForOwn, convertForShared } from './customs';

type SaveBody = { readonly [section: string]: Json };

/** The part of a save that matters here. */
interface Sections {
  readonly sections: SaveBody;
}

/** The section that only saves of the shared world have. */
export const ONLINE_SECTION = 'online';

/** For each section, the paths of its times. */
export type SectionTimes = ReadonlyMap<string, TimePaths>;

/** The player's own time and the world's, in game minutes. */
interface Clocks {
  readonly own: number;
  readonly world: number;
}

/** Zero means "never", and stays. */
const shifted = (value: Json, by: number): Json =>
  typeof value === 'number' && value !== 0 ? value + by : value;

function shiftAt(value: Json, path: readonly string[], by: number): Json {
  const [step, ...rest] = path;
  if (step === undefined) return shifted(value, by);
  const inside = (key: string, entry: Json) =>
    step === '*' || step === key ? shiftAt(entry, rest, by) : entry;
  if (Array.isArray(value)) return value.map((entry: Json, place) => inside(String(place), entry));
  if (typeof value !== 'object' || value === null) return value;
  return Object.fromEntries(Object.entries(value).map(([key, entry]) => [key, inside(key, entry)]));
}

const dayOf = (minute: number): number => Math.floor(minute / MINUTES_PER_DAY);

/** Shifts all times by the difference between the clocks, in minutes or days. */
function shiftTimes(sections: SaveBody, known: SectionTimes, from: Clocks, to: Clocks): SaveBody {
  const shifts: Record<keyof TimePaths, number> = {
    minutes: to.own - from.own,
    days: dayOf(to.own) - dayOf(from.own),
    worldMinutes: to.world - from.world,
    worldDays: dayOf(to.world) - dayOf(from.world),
  };
  const units = Object.keys(shifts) as (keyof TimePaths)[];
  return Object.fromEntries(
    Object.entries(sections).map(([key, body]) => {
      const moments = known.get(key) ?? {};
      const moves = units.flatMap((unit) =>
        (moments[unit] ?? []).map((path) => ({ path: path.split('.'), by: shifts[unit] })),
      );
      return [key, moves.reduce((now, { path, by }) => shiftAt(now, path, by), body)];
    }),
  );
}

function minutesOf({ clock }: SaveBody): number | null {
  const minutes = isRecord(clock) ? clock['minutes'] : undefined;
  return typeof minutes === 'number' && Number.isFinite(minutes) ? minutes : null;
}

/** Returns a copy for the shared world, whose time is `worldMinute`. The save itself does not change. */
export function convertSaveForJoin<Save extends Sections>(
  save: Save,
  worldMinute: number,
  known: SectionTimes,
): Save {
  if (!Number.isFinite(worldMinute) || isRecord(save.sections[ONLINE_SECTION])) return structuredClone(save);
  const own = minutesOf(save.sections);
  const worldMinutes = Math.floor(worldMinute);
  const shift = own === null ? 0 : worldMinutes - Math.floor(own);
  // Offline both clocks are the same.
  const hands = { own: own ?? 0, world: own ?? 0 };
  const there = { own: hands.own + shift, world: hands.world + shift };
  const brought = structuredClone(save.sections);
  convertForShared(brought);
  const sections = shiftTimes(brought, known, hands, there);
  return { ...save, sections: { ...sections, [ONLINE_SECTION]: { joinFresh: true, worldMinutes, shift } } };
}

/** Returns a copy for the player's own saves, on the clock that the character came with. */
export function convertSaveForLeaving<Save extends Sections>(save: Save, known: SectionTimes): Save {
  const { [ONLINE_SECTION]: online, ...sections } = structuredClone(save.sections);
  if (!isRecord(online)) return save;
  convertForOwn(sections);
  const own = minutesOf(sections) ?? 0;
  // The world's clock may be ahead of the player's, or behind it after sleep.
  const hands = { own, world: own + numberOf(online['ahead']) };
  const home = own - numberOf(online['shift']);
  return { ...save, sections: shiftTimes(sections, known, hands, { own: home, world: home }) };
}
