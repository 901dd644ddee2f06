/**
 * Shared by all worlds of a page and prepared while the menu is open: the data folder, the terrain workers,
 * and a renderer whose shaders are already compiling.
 */

import { WOODS_FILE } from '../assets/classic/woodsFile';
import { landMapOf } from '../land/wilderness/sites';
import { Renderer } from '../render/renderer';
import { WorldData } from '../scenes/worldData';
import { folderChanged, getBytes } from '../systems/data/dataSource';
import { packChanged } from '../systems/packs/packs';
import { Terrain } from '../systems/workers/terrain';

export interface SharedLand {
  readonly data: WorldData;
  readonly terrain: Terrain;
}

let land: Promise<SharedLand> | null = null;

async function open(): Promise<SharedLand> {
  const [data, heights] = await Promise.all([WorldData.open(getBytes), getBytes(WOODS_FILE)]);
  return { data, terrain: await Terrain.start(heights, landMapOf(data.maps)) };
}

/** A failed load is tried again at the next call. */
export function loadLand(): Promise<SharedLand> {
  land ??= open().catch((error: unknown) => {
    land = null;
    throw error;
  });
  return land;
}

let spare: Renderer | null = null;

export function prepareRenderer(): void {
  spare ??= new Renderer(document.createElement('canvas'));
}

/** For one world, which disposes of it. */
export function takeRenderer(): Renderer {
  const renderer = spare ?? new Renderer(document.createElement('canvas'));
  spare = null;
  return renderer;
}

folderChanged.on(() => {
  void land?.then(({ terrain }) => terrain.stop()).catch(() => {});
  land = null;
});
packChanged.on((pack) => {
  if (pack === 'textures') void land?.then(({ data }) => data.reloadPacks()).catch(() => {});
});
