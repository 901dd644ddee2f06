/*
 * Builds small valid files with the file classes' own writers, damages them, and checks that the
 * matching reader either copes or throws a DataFileError that opens with its tag. The sample
 * values must pass the readers' own checks, because the intact bytes are the starting point of the
 * damage. `readers` pairs these bytes with a function that opens the file and asks for its
 * content, and `describe.each` runs the same fixed and random damage over each pair.
 */
import { describe, expect, it } from 'vitest';
import { CLIMATE } from '../../core/codes/places';
import { rollBetween, seededRandom } from '../../core/random';
import type { ScenePart, TownBlock } from '../records';
import { Arch3dFile } from './arch3dFile';
import { encodePicture, writePictures } from './baseImageFile';
import { BlocksFile } from './blocksFile';
import { DataFileError } from './bytes';
import { CORVPalette } from './corvPalette';
import { FntFile } from './fntFile';
import { type MapPlanes, MapsFile } from './mapsFile';
import { MonsterFile } from './monsterFile';
import { SongFile } from './songFile';
import { encodeClip, SoundFile } from './soundFile';
import { TextRsc } from './textRsc';
import { TextureFile } from './textureFile';

const triangle = {
  positions: Float32Array.of(0, 0, 0, 0, 1, 0, 1, 0, 0),
  normals: Float32Array.of(0, 0, 1, 0, 0, 1, 0, 0, 1),
  uvs: Float32Array.of(0, 0, 0, 1, 1, 0),
  indices: Uint32Array.of(0, 1, 2),
  subMeshes: [{ textureArchive: 10, textureRecord: 2, startIndex: 0, primitiveCount: 1 }],
};
/**
 * Shared by the town block and the dungeon block. Lists with an entry let damage reach the layouts
 * of the entries, not only the counts.
 */
const scene: ScenePart = {
  models: [{ modelId: 7, position: [1, 2, 3], yaw: 1, action: 0 }],
  flats: [{ archive: 220, record: 1, position: [0, 0, 0], person: { factionId: 40, nameSeed: 3, yaw: 0 } }],
  doors: [{ modelId: 8, hinge: [0, 0, 0], yaw: 0, swing: 1.5, lock: 3 }],
  portals: [],
  lights: [{ position: [0, 3, 0], radius: 8, colour: [1, 1, 0], flickers: true }],
  markers: [{ kind: 'start', position: [0, 0, 0], yaw: 0, value: 0 }],
  actions: [{ kind: 'move', trigger: 'use', by: [0, 2, 0], seconds: 1, sound: 0, value: 0, next: -1 }],
};
const block: TownBlock = {
  name: 'A',
  fldHeader: { groundData: new Uint8Array(256), autoMapData: new Uint8Array(4096) },
  buildings: [],
  scenery: scene,
};
/**
 * 1000 × 500 map pixels, the length to which each plane must unpack.
 */
const size = 500000;
/**
 * The zeros in `regions` give all land to region 0, the one region written below. The maps reader
 * refuses planes that name a climate or region it does not know, so neither can be arbitrary.
 */
const planes: MapPlanes = {
  climates: new Uint8Array(size).fill(CLIMATE.Moor),
  regions: new Uint8Array(size),
  roads: new Uint8Array(size),
  tracks: new Uint8Array(size),
};
/**
 * With 128 units to a map pixel, 700 lies in column 5 from the west and row 5 from the south. Rows
 * are stored southwards, so y is 499 - 5 = 494, as in `place`.
 */
const row = {
  mapId: 5,
  locationId: 9,
  longitude: 700,
  latitude: 700,
  locationType: 0,
  dungeonType: null,
  discovered: true,
} as const;
/**
 * The index must equal the region's position, and there must be as many names as rows, or the
 * constructor of MapsFile fails.
 */
const region = { index: 0, storedName: 'R', factionId: 1, mapNames: ['Ford'], mapTable: [row] };
/**
 * A size of 1 × 1 needs exactly one block name; `getLocation` checks this.
 */
const place = {
  regionIndex: 0,
  locationIndex: 0,
  storedName: 'Ford',
  mapPixel: { x: 5, y: 494 },
  mapTableData: row,
  exterior: { exteriorData: { width: 1, height: 1, blockNames: ['A'], port: false, walled: false } },
  dungeon: { blocks: [{ name: 'D', x: 0, z: 0, start: true }], waterLevel: 1 },
};
const picture = {
  frames: [{ width: 4, height: 4, data: new Uint8Array(16).fill(3), palette: null }],
  framesPerSecond: 1,
  worldWidth: 1,
  worldHeight: 1,
  glows: false,
};
/** Has runs, repeated sequences and a repeated frame. */
const woven = {
  ...picture,
  frames: [0, 1, 0].map((first) => ({
    width: 32,
    height: 8,
    data: Uint8Array.from({ length: 256 }, (_, at) => (at % 16 < 6 ? first : ((at % 16) * 7) % 5)),
    palette: null,
  })),
};
const monster = {
  name: 'Rat',
  figure: 1000,
  farVoice: 1,
  nearVoice: 2,
  attackVoice: 3,
  height: 1,
  flies: false,
  swims: false,
};
const clip = { id: 3, name: 'tap', samplesPerSecond: 8000, samples: Int16Array.of(1, -1), loops: false };
const song = {
  name: 's',
  ticksPerBeat: 96,
  lengthInTicks: 96,
  events: [{ tick: 3, type: 'tempo', beatsPerMinute: 90 }],
} as const;

/** Every reader with a small valid file, and a function that reads all of it. */
const readers: Readonly<
  Record<string, readonly [bytes: Uint8Array, readAll: (bytes: Uint8Array) => unknown]>
> = {
  palette: [CORVPalette.write({ rgb: new Uint8Array(768) }), (bytes) => new CORVPalette(bytes).rgb],
  models: [Arch3dFile.write(new Map([[7, triangle]])), (bytes) => new Arch3dFile(bytes).getMesh(7)],
  blocks: [
    BlocksFile.write([block], [{ name: 'D', scene }]),
    (bytes) => {
      // Asks for a block of each kind, so that damage to either record can come to light.
      const file = new BlocksFile(bytes);
      return [file.getTownBlock('A'), file.getDungeonBlock('D')];
    },
  ],
  maps: [MapsFile.write(planes, [region], [place]), (bytes) => new MapsFile(bytes).getLocation(0, 0)],
  pictures: [
    writePictures([encodePicture(picture), encodePicture(woven)]),
    (bytes) => {
      const file = new TextureFile(3, bytes, null);
      return [file.getFrameCount(0), file.getRecord(0), file.getRecord(1)];
    },
  ],
  fonts: [
    FntFile.write({
      height: 1,
      baseline: 1,
      glyphs: new Map([[65, { advance: 2, width: 1, ink: Uint8Array.of(1) }]]),
    }),
    (bytes) => new FntFile().load(bytes),
  ],
  texts: [TextRsc.write(new Map([[1, 'Beware']])), (bytes) => new TextRsc(bytes).getText(1)],
  monsters: [MonsterFile.write(new Map([[0, monster]])), (bytes) => new MonsterFile(bytes).getMonster(0)],
  sounds: [SoundFile.write(new Map([[3, encodeClip(clip)]])), (bytes) => new SoundFile(bytes).getSound(3)],
  songs: [SongFile.write([song]), (bytes) => new SongFile(bytes).getSong('s')],
};

/** Offsets in the header and in the first row of the directory. */
const VERSION = 12;
const COUNT = 16;
/**
 * The cases patch whichever record comes first in the directory, so their patterns accept any
 * record number.
 */
const FIRST_OFFSET = 28;
const FIRST_LENGTH = 32;

/**
 * Overwrites four bytes, little-endian, in a copy: the valid bytes are shared by all cases of a
 * reader. The copy has a buffer of its own, so `at` counts from the start of the file.
 */
function patched(bytes: Uint8Array, at: number, value: number): Uint8Array {
  const copy = bytes.slice();
  new DataView(copy.buffer).setUint32(at, value, true);
  return copy;
}

// `sound` means the undamaged bytes here, for all readers and not just the one of sounds.
describe.each(Object.entries(readers))('a damaged file of %s', (tag, [sound, readAll]) => {
  it.each([
    [
      'of another layout',
      new TextEncoder().encode('something else entirely, longer than a head'),
      /layout not known/,
    ],
    ['of a later version', patched(sound, VERSION, 99), /layout not known/],
    ['cut in its head', sound.slice(0, 10), /layout not known/],
    ['cut in its middle', sound.slice(0, sound.length >> 1), /length/],
    ['with more records than it can hold', patched(sound, COUNT, 0xffffffff), /directory/],
    [
      'with a record outside of the file',
      patched(sound, FIRST_OFFSET, 0x7fffffff),
      /record \d+ ends past the file/,
    ],
    [
      'whose record is too short',
      patched(sound, FIRST_LENGTH, 1),
      /record \d+ (ends too early|holds a list)/,
    ],
  ])('%s is refused with an error that names file and fault', (_, bytes, fault) => {
    // Opening and reading both happen inside the callback, since a fault may surface in either:
    // MapsFile reads its planes in the constructor, but a place only in `getLocation`.
    expect(() => readAll(bytes)).toThrow(DataFileError);
    // The text between tag and colon is the file name, which must not be empty.
    expect(() => readAll(bytes)).toThrow(new RegExp(`^\\[${tag}\\] [^:]+: `));
    expect(() => readAll(bytes)).toThrow(fault);
  });

  it('with random changes is read or refused with a DataFileError', () => {
    // Without this check, a sample that was refused even when intact would pass all the rounds
    // below.
    expect(readAll(sound)).toBeTruthy();
    // A fixed seed repeats the same damage in each run, so a failure can be reproduced.
    const random = seededRandom(7);
    for (let round = 0; round < 120; round++) {
      const bytes = sound.slice();
      for (let hits = rollBetween(random, 1, 4); hits > 0; hits--) {
        // A roll may hit the same place twice or write the value already there, so a round can
        // leave the file unchanged.
        bytes[rollBetween(random, 0, bytes.length - 1)] = rollBetween(random, 0, 255);
      }
      try {
        // A successful read is fine too, because a changed byte may still be a valid value, such
        // as another colour.
        readAll(bytes);
      } catch (error) {
        // Other errors, such as a RangeError from a DataView or a TypeError, are thrown again and
        // fail the test.
        if (!(error instanceof DataFileError) || !error.message.startsWith(`[${tag}] `)) throw error;
      }
    }
  });
});
