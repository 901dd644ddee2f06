/** Pictures of what a data folder holds, read back from its files, to look at and judge. */

import { mkdirSync, readFileSync, writeFileSync } from 'node:fs';
import path from 'node:path';
import { MAPS_FILE, MapsFile } from '../../../src/assets/classic/mapsFile';
import { WOODS_FILE, WoodsWldReader } from '../../../src/assets/classic/woodsFile';
import { encodePng } from '../art/png';
import { drawMap } from './map';

export function writeSheets(folder: string, target: string): void {
  mkdirSync(target, { recursive: true });
  const read = (name: string) => readFileSync(path.join(folder, name));
  const maps = new MapsFile(read(MAPS_FILE));
  const woods = new WoodsWldReader();
  woods.load(read(WOODS_FILE));
  const map = drawMap(maps, woods);
  writeFileSync(path.join(target, 'map.png'), encodePng(map.width, map.height, map.rgb));
}
