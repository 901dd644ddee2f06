/** Places the player at the start of a game: from a save, as a new character, or at a named place. */

import { MINUTES_PER_DAY } from '../core/clock';
import { DAYS_PER_MONTH } from '../land/weather/season';
import { reportLoaded } from '../systems/pageReport';
import type { Save } from '../systems/saves/saveSlots';
import type { TestDoor, WorldStart } from '../systems/worldStart';
import { NamedPlaces, type Spot } from './namedPlaces';
import { returnToPlace } from './returnToPlace';
import type { SavedPlace } from './savedPlace';
import type { WorldRuntime } from './worldRuntime';

/** A new game begins on a summer morning. */
export const FIRST_MORNING = (5 * DAYS_PER_MONTH + 3) * MINUTES_PER_DAY + 9 * 60;

export interface StartHandlers {
  /** Restores a save and returns the player's position. */
  restore(save: Save): SavedPlace | null;
  /** Called for a new character. */
  begin(): void;
  /** Runs the action of a test door. */
  tries(door: TestDoor): Promise<void>;
  /** Called when a named place has loaded. Returns the measurements. */
  trials(place: string, places: NamedPlaces): Promise<Readonly<Record<string, number>>>;
}

/** The place for each test door. */
const TEST_PLACES: Readonly<Record<TestDoor, string>> = {
  ladder: 'Town4',
  spawn: 'crypt',
  ride: 'gate',
  sail: 'harbour',
};

/**
 * Adds whole months, eight days and the hour of the spot. Month 5 and hour 9 give the same hour as
 * FIRST_MORNING, five days later.
 */
const clockAt = ({ month, hour }: Spot): number => (month * DAYS_PER_MONTH + 8) * MINUTES_PER_DAY + hour * 60;

/**
 * Tries the cases in order: a save with a position, a test, no named place, then a named place.
 * The first that applies ends the function, so a valid save wins over both a test and a place.
 */
export async function placePlayer(
  world: WorldRuntime,
  { save, place, test }: WorldStart,
  { restore, begin, tries, trials }: StartHandlers,
): Promise<void> {
  const begun = performance.now();
  const saved = save ? restore(save) : null;
  if (save && saved) {
    await returnToPlace(world, saved, save.info.place);
    return;
  }
  if (save) console.warn('[save] the save has no valid position, using the start of a new game');
  const places = new NamedPlaces(world.data);
  if (test) {
    const { door, outdoors } = test;
    const spot = outdoors
      ? places.someTown(outdoors.season, outdoors.weather)
      : places.find(door ? TEST_PLACES[door] : 'square')!;
    world.clock.ownMinutes = clockAt(spot);
    await moveToSpot(world, spot);
    // Not awaited: the caller goes on while the door's action is still running.
    if (door) void tries(door);
    if (!outdoors) return;
    world.sky.held = true;
    world.sky.set(spot.weather);
    console.info(`[world] the test is in ${world.placeName()}`);
    return;
  }
  if (place === undefined) {
    // A save without a position starts at the beginning but keeps the clock as it stands after
    // restore(). For the same reason begin() is skipped below: the character is not new.
    world.clock.ownMinutes = save ? world.clock.ownMinutes : FIRST_MORNING;
    await moveToSpot(world, places.beginning());
    if (!save) begin();
    return;
  }
  const spot = places.find(place);
  if (!spot) throw new Error(`There is no place called ${place}.`);
  world.clock.ownMinutes = clockAt(spot);
  world.sky.held = true;
  await moveToSpot(world, spot);
  world.sky.set(spot.weather);
  const arrivedMs = performance.now() - begun;
  world.landIsAwaited = true;
  // Runs on after this function has returned. Until the streamer is complete and the controller
  // has stopped changing, landIsAwaited stays true.
  void world
    .until(() => world.streamer.isComplete && !world.controller.changing)
    .then(async () => {
      world.landIsAwaited = false;
      const wholeMs = performance.now() - begun;
      // Both times count from the call of placePlayer. wholeMs is taken before trials() runs, so
      // the measurements do not lengthen it.
      reportLoaded({ arrivedMs, wholeMs, ...(await trials(place, places)) });
    });
}

/**
 * Loads the land around the spot first. The interior follows in the callback, because it looks up
 * the town on that land.
 */
export async function moveToSpot(world: WorldRuntime, spot: Spot): Promise<void> {
  const { bootExterior } = await import('./bootExterior');
  await bootExterior(world, spot, async () => {
    if (spot.inside === null) return;
    const town = world.townOn(spot.pixel);
    const site = town?.sites.find(({ building }) => building.data.buildingType === spot.inside);
    const { bootDungeon } = await import('./bootDungeon');
    // Without a town or a matching building the key is 0. Only 'wake' looks for the start marker;
    // other interiors, or a scene without that marker, use arrival 0.
    await bootDungeon(world, {
      pixel: spot.pixel,
      buildingKey: site?.key ?? 0,
      arrive: (scene) => (spot.inside === 'wake' ? scene.marked('start') : null) ?? scene.arrival(0),
      outsideYaw: spot.yaw,
    });
  });
}
