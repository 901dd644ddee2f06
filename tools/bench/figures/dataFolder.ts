/** Measures how fast records of the data folder are parsed, compared with general formats such as JSON. */

import { readFileSync } from 'node:fs';
import path from 'node:path';
import { deflateSync, inflateSync } from 'node:zlib';
import { BLOCKS_FILE, BlocksFile } from '../../../src/assets/classic/blocksFile';
import { MAPS_FILE, MapsFile } from '../../../src/assets/classic/mapsFile';
import { TextureFile, texName } from '../../../src/assets/classic/textureFile';
import { CLIMATE } from '../../../src/core/codes/places';
import { groundArchive } from '../../../src/core/codes/textures';
import { type Figures, medianMs } from '../figure';

const read = (name: string) => readFileSync(path.join('build/province', name));

export const figures: Figures = {
  'data: town block'() {
    const file = new BlocksFile(read(BLOCKS_FILE));
    // The largest block takes longest to load.
    const json = file.townBlockNames
      .map((name) => ({ name, text: JSON.stringify(file.getTownBlock(name)) }))
      .sort((a, b) => b.text.length - a.text.length)[0];
    if (!json) throw new Error('the province has no town');
    return {
      value: medianMs(200, () => file.getTownBlock(json.name)),
      unit: 'ms',
      yardstick: medianMs(200, () => JSON.parse(json.text)),
      yardstickIs: 'the same block from JSON',
    };
  },

  'data: texture'() {
    const archive = groundArchive(CLIMATE.Woodlands, 'summer');
    const file = new TextureFile(archive, read(texName(archive)), null);
    const packed = deflateSync(file.getRecord(2).frames[0]?.data ?? new Uint8Array());
    return {
      value: medianMs(500, () => file.getRecord(2)),
      unit: 'ms',
      yardstick: medianMs(500, () => inflateSync(packed)),
      yardstickIs: 'the same picture inflated',
    };
  },

  'data: map tables'() {
    const bytes = read(MAPS_FILE);
    const text = JSON.stringify(new MapsFile(bytes).regions);
    return {
      value: medianMs(20, () => new MapsFile(bytes)),
      unit: 'ms',
      yardstick: medianMs(20, () => JSON.parse(text)),
      yardstickIs: 'the tables of places alone from JSON',
    };
  },
};
