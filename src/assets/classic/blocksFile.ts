/** Reads and writes blocks, the parts of towns and dungeons, by name. */

import { TILES_PER_BLOCK } from '../../core/units';
import type {
  BuildingData,
  DungeonBlock,
  Marker,
  PlacedDoor,
  PlacedFlat,
  PlacedLight,
  PlacedModel,
  Portal,
  SceneAction,
  ScenePart,
  TownBlock,
  TownBuilding,
} from '../records';
import { DataFileError } from './bytes';
import {
  f32,
  flag,
  i16,
  i32,
  type Layout,
  list,
  oneOf,
  optional,
  record,
  text,
  u8,
  u16,
  u32,
  vec3,
} from './layout';
import { encode, type FileKind, RecordFile, writeRecordFile } from './recordFile';
import { packRuns, unpackRuns } from './runLengths';

export const BLOCKS_FILE = 'BLOCKS.QBA';
export const BLOCKS_KIND: FileKind = { tag: 'blocks', kind: 'BLKS', version: 1 };

/** Record 0 lists the names; town blocks follow it, dungeon blocks start at FIRST_DUNGEON_ID. */
const NAMES_ID = 0;
/**
 * Town blocks have the ids from 1 to 0xffff, so the id alone tells the two kinds apart.
 */
const FIRST_TOWN_ID = 1;
const FIRST_DUNGEON_ID = 0x10000;

/**
 * The fields named as unknown are stored and read back like the rest, so that rewriting a file
 * does not lose them.
 */
export const buildingDataLayout = record<BuildingData>('BuildingData', {
  nameSeed: u16,
  serviceTimeLimit: u32,
  unknown: u16,
  unknown2: u16,
  unknown3: u32,
  unknown4: u32,
  factionId: u16,
  sector: i16,
  locationId: u16,
  buildingType: u8,
  quality: u8,
});

/**
 * One layout for all places: the inside and outside of buildings, the scenery of a town block and
 * a dungeon block. `action` and `next` are indices into the `actions` of the same part, which
 * `checkActions` verifies after reading.
 */
export const scenePartLayout = record<ScenePart>('ScenePart', {
  models: list(
    record<PlacedModel>('PlacedModel', { modelId: u32, position: vec3, yaw: f32, action: optional(u16) }),
  ),
  flats: list(
    record<PlacedFlat>('PlacedFlat', {
      archive: u16,
      record: u16,
      position: vec3,
      person: optional(
        record<NonNullable<PlacedFlat['person']>>('Person', { factionId: u16, nameSeed: u32, yaw: f32 }),
      ),
    }),
  ),
  doors: list(
    record<PlacedDoor>('PlacedDoor', {
      modelId: u32,
      hinge: vec3,
      yaw: f32,
      swing: f32,
      lock: u8,
      action: optional(u16),
    }),
  ),
  portals: list(
    record<Portal>('Portal', {
      to: oneOf(['interior', 'outside', 'dungeon']),
      position: vec3,
      yaw: f32,
      width: f32,
      height: f32,
    }),
  ),
  lights: list(
    record<PlacedLight>('PlacedLight', { position: vec3, radius: f32, colour: vec3, flickers: flag }),
  ),
  markers: list(
    record<Marker>('Marker', {
      kind: oneOf([
        'start',
        'enter',
        'rest',
        'quest',
        'questItem',
        'foe',
        'treasure',
        'ladderBottom',
        'ladderTop',
        'seat',
        'notice',
        'cards',
      ]),
      position: vec3,
      yaw: f32,
      value: i32,
    }),
  ),
  actions: list(
    record<SceneAction>('SceneAction', {
      kind: oneOf(['none', 'move', 'turn', 'door', 'teleport', 'harm', 'text', 'sound']),
      trigger: oneOf(['use', 'step', 'strike', 'chain']),
      by: vec3,
      seconds: f32,
      sound: u32,
      value: i32,
      next: i16,
    }),
  ),
});

/** A square of bytes, run-length encoded. */
function square(side: number): Layout<Uint8Array> {
  // `minBytes` covers the length field alone, the only part whose size is fixed.
  return {
    name: `length (u32), then ${side} × ${side} bytes in runs`,
    minBytes: 4,
    // The side is not stored, so it has to be the same for reading as it was for writing.
    read: (from) => unpackRuns(from.bytes(from.u32()), side * side),
    write(to, value) {
      // Refused here because reading expects exactly this many bytes. Nothing has been written yet
      // when it throws.
      if (value.length !== side * side)
        throw new RangeError(`${value.length} bytes are not ${side} × ${side}`);
      const packed = packRuns(value);
      to.u32(packed.length);
      to.bytes(packed);
    },
  };
}

/**
 * The automap has four cells along each side of a tile, so its square unpacks to 16 times as many
 * bytes as the ground.
 */
export const townBlockLayout = record<TownBlock>('TownBlock', {
  name: text,
  fldHeader: record<TownBlock['fldHeader']>('FldHeader', {
    groundData: square(TILES_PER_BLOCK),
    autoMapData: square(TILES_PER_BLOCK * 4),
  }),
  buildings: list(
    record<TownBuilding>('TownBuilding', {
      data: buildingDataLayout,
      position: vec3,
      yaw: f32,
      exterior: scenePartLayout,
      interior: scenePartLayout,
    }),
  ),
  scenery: scenePartLayout,
});

export const dungeonBlockLayout = record<DungeonBlock>('DungeonBlock', {
  name: text,
  scene: scenePartLayout,
});

/**
 * The position of a name in its list determines the id of its block, so the order must match that
 * of the records.
 */
interface BlockNames {
  readonly town: readonly string[];
  readonly dungeon: readonly string[];
}
export const blockNamesLayout = record<BlockNames>('BlockNames', { town: list(text), dungeon: list(text) });

/**
 * Finds blocks by name in a file that numbers them. The constructor reads only the list of names;
 * a block is read and checked each time it is requested, and is not kept.
 */
export class BlocksFile {
  readonly townBlockNames: readonly string[];
  readonly dungeonBlockNames: readonly string[];
  readonly #file: RecordFile;
  /**
   * Holds town and dungeon blocks together, which is why a name may occur only once across both.
   */
  readonly #ids = new Map<string, number>();

  constructor(bytes: Uint8Array, name = BLOCKS_FILE) {
    this.#file = new RecordFile(BLOCKS_KIND, name, bytes);
    // Without the names no block could be found, so a file that lacks them is refused at once.
    const names = this.#file.read(NAMES_ID, blockNamesLayout) ?? this.#file.fail('has no list of names');
    this.townBlockNames = names.town;
    this.dungeonBlockNames = names.dungeon;
    // The first town block gets id 1, as 0 is taken by the names. The third dungeon block gets
    // 0x10002.
    for (const [index, block] of names.town.entries()) this.#ids.set(block, FIRST_TOWN_ID + index);
    for (const [index, block] of names.dungeon.entries()) this.#ids.set(block, FIRST_DUNGEON_ID + index);
  }

  /** Null if there is no such block. */
  getTownBlock(name: string): TownBlock | null {
    const id = this.#ids.get(name);
    // The name of a dungeon block is also in `#ids`, but its record has another layout and must
    // not be read with this one.
    if (id === undefined || id >= FIRST_DUNGEON_ID) return null;
    const block = this.#file.read(id, townBlockLayout);
    if (block) {
      // Each scene part has its own actions, so the scenery and both parts of every building are
      // checked separately.
      this.#file.guard(id, () => {
        checkActions(block.scenery);
        for (const building of block.buildings) {
          checkActions(building.exterior);
          checkActions(building.interior);
        }
      });
    }
    return block;
  }

  getDungeonBlock(name: string): DungeonBlock | null {
    const id = this.#ids.get(name);
    // The reverse of the test in `getTownBlock`: ids below the limit belong to town blocks.
    if (id === undefined || id < FIRST_DUNGEON_ID) return null;
    const block = this.#file.read(id, dungeonBlockLayout);
    if (block) this.#file.guard(id, () => checkActions(block.scene));
    return block;
  }

  /**
   * The inverse of the constructor: ids follow from the order of the two arrays, so they change if
   * blocks are reordered. Readers are not affected, because they go by name.
   */
  static write(town: readonly TownBlock[], dungeon: readonly DungeonBlock[]): Uint8Array<ArrayBuffer> {
    const names = { town: town.map(({ name }) => name), dungeon: dungeon.map(({ name }) => name) };
    const all = [...names.town, ...names.dungeon];
    // `indexOf` gives the first place of a name, so a later occurrence differs from its own index:
    // in a, b, a the last one is found at 0 instead of 2. In `#ids` the second block would replace
    // the first.
    const twice = all.find((name, index) => all.indexOf(name) !== index);
    if (twice !== undefined) throw new RangeError(`two blocks are named ${twice}`);
    const records = new Map([[NAMES_ID, encode(blockNamesLayout, names)]]);
    for (const [index, block] of town.entries()) {
      records.set(FIRST_TOWN_ID + index, encode(townBlockLayout, block));
    }
    for (const [index, block] of dungeon.entries()) {
      records.set(FIRST_DUNGEON_ID + index, encode(dungeonBlockLayout, block));
    }
    return writeRecordFile(BLOCKS_KIND, records);
  }
}

/** Validates action indices: scenes follow them without further checks. */
function checkActions({ actions, models, doors }: ScenePart): void {
  // No index means no action, which is fine. With 3 actions, 0 to 2 pass and 3 does not. `next` is
  // signed, and negative values pass as well.
  const known = (index: number | undefined) => index === undefined || index < actions.length;
  if (
    ![...models, ...doors].every(({ action }) => known(action)) ||
    !actions.every(({ next }) => known(next))
  ) {
    // One wrong index rejects the whole block, so callers do not get a scene that works only in
    // part.
    throw new DataFileError('names an action that it does not have');
  }
}
