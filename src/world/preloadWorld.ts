/**
 * Loads a world in the background while the menu is open, around the place where the game will probably
 * start.
 */

import { folderChanged } from '../systems/data/dataSource';
import { packChanged } from '../systems/packs/packs';
import { saveGame } from '../systems/saves/saveGame';
import { readyCharacter } from './character/readyCharacter';
import { inMiddle, type Landing } from './landings';
import { NamedPlaces } from './namedPlaces';
import { FIRST_MORNING } from './placePlayer';
import { readPlace } from './savedPlace';
import { takeRenderer } from './sharedLand';
import { WorldRuntime } from './worldRuntime';

/** Minimum milliseconds per step if the page is never idle, and how long to wait for idle time. */
const MIN_SLICE_MS = 2;
const IDLE_TIMEOUT_MS = 100;

const spareTime = () =>
  new Promise<number>((resolve) => {
    requestIdleCallback((idle) => resolve(Math.max(MIN_SLICE_MS, idle.timeRemaining())), {
      timeout: IDLE_TIMEOUT_MS,
    });
  });

/** Performance mark for measurements. */
const PRELOADED_MARK = 'raised';

let preloaded: Promise<WorldRuntime> | null = null;

const open = () => WorldRuntime.open(takeRenderer(), readyCharacter());

/** Where and when the player will start. */
interface Start {
  readonly there: Landing;
  readonly minutes: number;
  /** In the dungeon under that place. */
  readonly below: boolean;
}

/** Start of the newest save. */
function newestStart(): Start | null {
  const entry = saveGame.slots.newest();
  const newest = entry && saveGame.slots.read(entry.slot);
  const there = newest?.ok ? readPlace(newest.save.sections['place']) : null;
  if (!newest?.ok || !there) return null;
  return { there, minutes: newest.save.info.minutes, below: there.inside?.buildingKey === 0 };
}

/** Loads the place of the newest save, or the start of a new game. */
export async function preloadWorld(begins: boolean): Promise<void> {
  preloaded ??= open();
  const own = preloaded;
  const world = await own;
  let stand = begins ? null : newestStart();
  if (!stand) {
    const { pixel, east, north, yaw, inside } = new NamedPlaces(world.data).beginning();
    stand = { there: inMiddle(pixel, east, north, yaw), minutes: FIRST_MORNING, below: inside === 'wake' };
  }
  // The player may have entered this world meanwhile.
  if (preloaded !== own || !(await world.preload(stand.there, stand.minutes, spareTime))) return;
  const place = stand.below ? world.location() : null;
  if (place?.dungeon) await world.controller.prepareDungeon(place);
  performance.mark(PRELOADED_MARK);
}

/** For one game, which also closes it. */
export async function takeWorld(): Promise<WorldRuntime> {
  const taken = preloaded;
  preloaded = null;
  return (await taken?.catch(() => null)) ?? open();
}

/** Discards the world when the data has changed. */
function discard(): void {
  void preloaded?.then((world) => world.close()).catch(() => {});
  preloaded = null;
}
folderChanged.on(discard);
packChanged.on(discard);
