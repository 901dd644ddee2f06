/** A world whose land is raised while one reads the menu, around the place where whoever goes on playing will stand. */

import { folderChanged } from '../systems/data/dataSource';
import { packChanged } from '../systems/data/packs';
import { saveGame } from '../systems/saves/saveGame';
import { readyCharacter } from './character/readyCharacter';
import { takeRenderer } from './landAtHand';
import { readPlace } from './savedPlace';
import { WorldRuntime } from './worldRuntime';

/** Milliseconds that raising takes of a page that is never idle, and how long it waits for one that is. */
const LEAST = 2;
const PATIENCE = 100;

const spareTime = () =>
  new Promise<number>((resolve) => {
    requestIdleCallback((idle) => resolve(Math.max(LEAST, idle.timeRemaining())), { timeout: PATIENCE });
  });

/** For whoever measures how long that takes. */
const RAISED = 'raised';

let ahead: Promise<WorldRuntime> | null = null;

const open = () => WorldRuntime.open(takeRenderer(), readyCharacter());

export async function raiseWorld(): Promise<void> {
  ahead ??= open();
  const world = await ahead;
  const entry = saveGame.slots.newest();
  const newest = entry && saveGame.slots.read(entry.slot);
  const place = newest?.ok ? readPlace(newest.save.sections['place']) : null;
  if (newest?.ok && place && (await world.raise(place, newest.save.info.minutes, spareTime)))
    performance.mark(RAISED);
}

/** For one game, which ends it. */
export async function takeWorld(): Promise<WorldRuntime> {
  const taken = ahead;
  ahead = null;
  return (await taken?.catch(() => null)) ?? open();
}

/** What was raised from other data is of no use. */
function drop(): void {
  void ahead?.then((world) => world.close()).catch(() => {});
  ahead = null;
}
folderChanged.on(drop);
packChanged.on(drop);
