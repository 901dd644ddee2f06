/** Dungeons in which people went missing: rumours in near towns, and screams at the entrance. */

import type { LocationRecord } from '../../assets/records';
import { MINUTES_PER_DAY } from '../../core/clock';
import { DUNGEON, type DungeonType, isTown } from '../../core/codes/places';
import { chanceOf, seededRandom } from '../../core/random';
import { nameOfPlace } from '../../land/places/placeNames';
import { drawName } from '../../rules/character/names';
import { t, tAny } from '../../text/textManager';
import { hudText } from '../../ui/notify';
import type { Uses } from '../uses';

/** Greatest distance in map pixels of a dungeon that people talk about. */
const RUMOUR_DISTANCE = 14;
/** Fraction of the dungeons in which people go missing on a day. */
const VICTIM_CHANCE = 0.25;
const MAX_LOST = 6;

/** Dungeons with the name of those who live there: nobody goes down 'into the Witches of Ralmere'. */
const NAMED_AFTER_PEOPLE: readonly (DungeonType | null)[] = [DUNGEON.Coven, DUNGEON.GiantStronghold];

interface Fate {
  /** Number of people missing. */
  readonly lost: number;
  readonly when: string;
  readonly seed: number;
}

/**
 * Who went missing in a dungeon in the last 24 hours, or null. It depends only on place and time, so all people tell
 * the same.
 */
export function fateOf(mapId: number, minutes: number): Fate | null {
  /** Each dungeon has its own time of day at which people go missing. */
  const offset = chanceOf(mapId) * MINUTES_PER_DAY;
  const day = Math.floor((minutes - offset) / MINUTES_PER_DAY);
  const seed = mapId * 31 + day * 7919;
  if (chanceOf(seed) > VICTIM_CHANCE) return null;
  const since = minutes - offset - day * MINUTES_PER_DAY;
  const isToday = since <= minutes % MINUTES_PER_DAY;
  const when = since < 60 ? 'whenHour' : isToday ? 'whenToday' : 'whenYesterday';
  return { lost: 1 + Math.floor(chanceOf(seed + 2) ** 2 * MAX_LOST), when: t(`lawless.rumor.${when}`), seed };
}

export function lawlessRumour(name: string, { lost, when, seed }: Fate): string {
  const turn = Math.floor(chanceOf(seed + 3) * 2);
  const random = seededRandom(seed);
  const somebody = () => drawName('breton', random() < 0.5 ? 'male' : 'female', random);
  if (chanceOf(seed + 4) < 0.3) {
    if (lost === 1) return t('lawless.rumor.adventurer', { name, when, who: somebody() });
    if (lost === 2)
      return t('lawless.rumor.company', { name, when, who: [somebody(), somebody(), somebody()] });
    const who = tAny('band.name', random);
    return t(`lawless.rumor.${lost >= MAX_LOST ? 'bandWiped' : 'bandLost'}`, { name, when, who });
  }
  if (lost === 1) return t(`lawless.rumor.${turn === 0 ? 'one' : 'oneCrows'}`, { name, when });
  if (lost >= MAX_LOST) return t('lawless.rumor.many', { name });
  const count = t(`lawless.rumor.n${lost}`);
  if (lost === 5) return t('lawless.rumor.haunted', { name, count });
  return t(`lawless.rumor.${turn === 0 ? 'some' : 'someAdventurers'}`, { name, count, when });
}

export function tellOfLawless(
  world: Uses<'controller' | 'data' | 'location' | 'minutes' | 'played' | 'streamer' | 'talk'>,
): () => void {
  const { talk, controller, data, played } = world;
  talk.rumour.answer('lawless', () => {
    const { x, y } = world.streamer.current;
    const away = ({ mapPixel }: LocationRecord) => Math.hypot(mapPixel.x - x, mapPixel.y - y);
    const region = data.maps.getRegion(data.maps.getRegionIndex(x, y) ?? -1);
    const told = (region?.mapTable ?? []).flatMap(({ dungeonType, locationType, mapId }, place) => {
      // Nobody calls the cellars under their own town by the town's name.
      const isToldOf =
        dungeonType !== null && !isTown(locationType) && !NAMED_AFTER_PEOPLE.includes(dungeonType);
      const fate = isToldOf ? fateOf(mapId, world.minutes()) : null;
      const location = fate && data.maps.getLocation(region!.index, place);
      return location && away(location) < RUMOUR_DISTANCE ? [{ location, fate }] : [];
    });
    const [nearest] = told.sort((a, b) => away(a.location) - away(b.location));
    return nearest ? lawlessRumour(nameOfPlace(nearest.location), nearest.fate) : null;
  });
  const fateIn = (location: LocationRecord | null) =>
    location?.dungeon ? fateOf(location.mapTableData.mapId, world.minutes()) : null;
  let last: LocationRecord | null = null;
  /** Seed of the fate whose scream was heard outside, so that it is heard once. */
  let heard = 0;
  const undo = [
    controller.entered.on(({ mode, location }) => {
      if (mode === 'dungeon' && fateIn(location)) hudText(t('lawless.scream.deep'));
    }),
    // Outdoors the player walks from place to place without entering another scene.
    played.on(() => {
      const location = controller.mode === 'exterior' ? world.location() : last;
      if (location === last) return;
      last = location;
      const fate = isTown(location?.mapTableData.locationType) ? null : fateIn(location);
      if (!fate || fate.seed === heard) return;
      heard = fate.seed;
      hudText(t('lawless.scream.mouth', { name: nameOfPlace(location) }));
    }),
  ];
  return () => {
    for (const stop of undo) stop();
  };
}
