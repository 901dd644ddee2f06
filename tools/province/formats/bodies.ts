/** Writes the two files of bodies. */

import { deflateRawSync } from 'node:zlib';
import { ByteWriter } from '../../../src/assets/classic/bytes';
import { encode, writeRecordFile } from '../../../src/assets/classic/recordFile';
import type { Clip, Mount, Skeleton, SkinMesh } from '../../../src/assets/tarnwick/body';
import { MASTER_KIND } from '../../../src/assets/tarnwick/masterFile';
import {
  CLIPS,
  HORSE,
  HORSE_MESH,
  MESHES,
  PACE,
  SKELETON_ENTRY,
} from '../../../src/assets/tarnwick/tarnCharacter';
import { type Hue, PART_ROWS, type PartName } from '../../../src/assets/tarnwick/tarnItemMap';
import { TEX_SLOT, writeNif } from '../../../src/assets/tarnwick/tarnNifFile';
import { TURN_STEPS } from '../../../src/assets/tarnwick/tarnNifMesh';
import { faceId } from '../../../src/assets/tarnwick/tarnNpc';
import { ARCHIVE_KIND, indexLayout } from '../../../src/assets/tarnwick/tarnQbaFile';
import { heldLike, type PlayerLayer, SHIELD_LAYERS } from '../../../src/core/codes/players';
import type { Gender, RaceKey } from '../../../src/core/codes/races';

/**
 * A piece of a body. Pieces that share a mesh object are written once. If a piece belongs to a single bone (see
 * `PART_ROWS`), its vertices are relative to that bone.
 */
export interface Piece {
  readonly mesh: SkinMesh;
  /**
   * Colour changes for this use of the mesh; without them the mesh keeps its own ramps.
   */
  readonly hues?: readonly Hue[];
}
export type Pieces = Readonly<Partial<Record<PartName, Piece>>>;

/**
 * Everything that goes into the stock. Entries for the two genders of one race, face or layer are
 * separate here and are merged into one record by `writeStock`.
 */
export interface StockPlan {
  readonly skeleton: Skeleton;
  readonly clips: readonly Clip[];
  readonly horse?: Mount;
  readonly bodies: readonly { readonly race: RaceKey; readonly gender: Gender; readonly pieces: Pieces }[];
  readonly heads: readonly {
    readonly race: RaceKey;
    readonly gender: Gender;
    readonly face: number;
    readonly pieces: Pieces;
  }[];
  readonly worn: readonly {
    readonly layer: PlayerLayer;
    readonly gender: Gender;
    readonly pieces: Pieces;
    /** Parts that the item hides without replacing them. */
    readonly hides?: readonly PartName[];
  }[];
}

/**
 * The archive holds meshes and movements by name; the master holds records that refer to them by
 * those names.
 */
export interface StockFiles {
  readonly archive: Uint8Array<ArrayBuffer>;
  readonly master: Uint8Array<ArrayBuffer>;
}

/**
 * Decides the kind of a worn item's record. What is neither here nor, by its `heldLike` layer, in
 * `ARMS` is written as clothing.
 */
const ARMOUR: ReadonlySet<PlayerLayer> = new Set([
  'greaves',
  'cuirass',
  'plateBoots',
  'gauntlets',
  'pauldrons',
  'helm',
  ...SHIELD_LAYERS,
]);
const ARMS: ReadonlySet<PlayerLayer> = new Set([
  'dagger',
  'sword',
  'greatsword',
  'axe',
  'mace',
  'staff',
  'bow',
]);

/**
 * Gathers archive entries and master records side by side. Pieces come first, because the records
 * of races, faces and items refer to their ids; these are written last, once both genders are
 * known.
 */
export function writeStock(plan: StockPlan): StockFiles {
  const entries = new Map<string, Uint8Array>();
  const records: Uint8Array[] = [];
  // The folder is put before both entry names and pace names, so the horse's clips cannot replace
  // the player's clips of the same name.
  const addMoving = (folder: string, skeleton: Skeleton, clips: Iterable<Clip>) => {
    entries.set(folder + SKELETON_ENTRY, skeletonFile(skeleton));
    for (const clip of clips) {
      entries.set(`${folder}${CLIPS}${clip.name}.nif`, clipFile(clip));
      // The pace goes into the master, as `clipFile` leaves it out.
      records.push(recordOf('GMST', ['NAME', PACE + folder + clip.name], ['FLTV', floatOf(clip.pace)]));
    }
  };
  addMoving('', plan.skeleton, plan.clips);
  if (plan.horse) {
    addMoving(HORSE, plan.horse.skeleton, plan.horse.clips.values());
    entries.set(HORSE_MESH, meshFile(plan.horse.mesh));
  }

  // Keyed by the object itself: two equal meshes in separate objects are stored twice.
  const models = new Map<SkinMesh, string>();
  const parts = new Map<string, string>();
  /** The id of a piece's record. Model and record are named after the first piece that uses them. */
  const pieceId = ({ mesh, hues = [] }: Piece, wished: string): string => {
    const model = models.get(mesh) ?? `${wished}.nif`;
    if (!models.has(mesh)) {
      models.set(mesh, model);
      entries.set(MESHES + model, meshFile(mesh));
    }
    const key = JSON.stringify([model, hues]);
    const id = parts.get(key) ?? wished;
    if (!parts.has(key)) {
      parts.set(key, id);
      records.push(recordOf('BODY', ['NAME', id], ['MODL', model], ['HUES', huesOf(hues)]));
    }
    return id;
  };

  const things = new Map<string, Thing>();
  const add = (kind: string, id: string, gender: Gender, pieces: Pieces, hides: readonly PartName[] = []) => {
    // The second gender finds the thing of the first and adds to it, so the first call decides the
    // kind.
    const thing = things.get(id) ?? { kind, model: '', parts: new Map() };
    things.set(id, thing);
    for (const { name } of PART_ROWS) {
      const piece = pieces[name];
      // A hidden part without a piece still gets a row, but an empty one: this is how a helm
      // removes hair.
      if (!piece && !hides.includes(name)) continue;
      const row = thing.parts.get(name) ?? {};
      thing.parts.set(name, row);
      if (piece) row[gender] = pieceId(piece, `${id}/${gender}/${name}`.toLowerCase());
      // The first piece in the order of `PART_ROWS` also serves as the thing's own model.
      // `pieceId` has just registered its mesh, so the lookup succeeds. A thing without pieces
      // keeps an empty model.
      if (piece) thing.model ||= models.get(piece.mesh)!;
    }
  };
  for (const { race, gender, pieces } of plan.bodies) add('RACE', race, gender, pieces);
  for (const { race, gender, face, pieces } of plan.heads) add('FACE', faceId(race, face), gender, pieces);
  for (const { layer, gender, pieces, hides } of plan.worn) {
    add(
      ARMOUR.has(layer) ? 'ARMO' : ARMS.has(heldLike(layer)) ? 'WEAP' : 'CLOT',
      layer,
      gender,
      pieces,
      hides,
    );
  }
  for (const [id, { kind, model, parts }] of things) {
    // The order matters: an INDX field names the part, and the BNAM and CNAM after it are its male
    // and female pieces. A part that is only hidden is an INDX alone.
    const fields = [...parts].flatMap(([name, { male, female }]): Field[] => [
      ['INDX', Uint8Array.of(PART_ROWS.findIndex((row) => row.name === name))],
      ...(male ? [['BNAM', male] as const] : []),
      ...(female ? [['CNAM', female] as const] : []),
    ]);
    records.push(recordOf(kind, ['NAME', id], ['MODL', model], ['FNAM', id], ...fields));
  }
  // Records are numbered by their place in the list, from 0.
  return {
    archive: writeArchive(entries),
    master: writeRecordFile(MASTER_KIND, new Map(records.entries())),
  };
}

interface Thing {
  readonly kind: string;
  model: string;
  readonly parts: Map<PartName, Partial<Record<Gender, string>>>;
}

type Field = readonly [tag: string, value: string | Uint8Array];

/**
 * The kind comes first, without a length; then for each field its tag, the length in bytes and the
 * value. A NAME of `walk` takes 4 + 4 + 4 = 12 bytes. Text gets no closing zero, so its length is
 * what ends it.
 */
function recordOf(kind: string, ...fields: readonly Field[]): Uint8Array {
  const to = new ByteWriter();
  const letters = new TextEncoder();
  to.bytes(letters.encode(kind));
  for (const [tag, value] of fields) {
    const bytes = typeof value === 'string' ? letters.encode(value) : value;
    to.bytes(letters.encode(tag));
    to.u32(bytes.length);
    to.bytes(bytes);
  }
  return to.finish();
}

const floatOf = (value: number): Uint8Array => new Uint8Array(Float32Array.of(value).buffer);

/**
 * Four bytes per hue. `lighter` is kept in sixteenths in a signed byte, so 2 becomes 32, -1
 * becomes -16, and the value has to stay from -8 to just below 8. A missing grain is written as
 * 255.
 */
function huesOf(hues: readonly Hue[]): Uint8Array {
  const to = new ByteWriter();
  for (const { from, to: ramp, lighter, grain } of hues) {
    to.u8(from);
    to.u8(ramp);
    to.i8(Math.round(lighter * 16));
    to.u8(grain ?? 255);
  }
  return to.finish();
}

/** Steps per metre. Rounded positions compress to half the size. */
const POINTS = 2048;

/**
 * The shape points to the other blocks by their place in the list, so their order must not change.
 * Normals travel with the skin, and `looks` is stored as a picture one pixel high, with one
 * four-byte pixel per vertex. A position of 0.3 is rounded to 614 / 2048, about 0.2998.
 */
function meshFile({ positions, normals, looks, bones, shares, triangles }: SkinMesh): Uint8Array {
  const numVertices = positions.length / 3;
  return writeNif({
    blocks: [
      { type: 'Shape', data: { geometry: 1, skin: 2, textures: Object.assign([], { [TEX_SLOT.base]: 3 }) } },
      {
        type: 'NiGeometryData',
        data: {
          numVertices,
          vertices: positions.map((value) => Math.round(value * POINTS) / POINTS),
          normals: null,
          center: [0, 0, 0],
          radius: reachOf(positions),
          colors: null,
          uvSets: [],
        },
      },
      { type: 'Skin', data: { bones, shares, normals, triangles } },
      {
        type: 'NiPixelData',
        data: {
          pixelFormat: 1,
          redMask: 0xff,
          greenMask: 0xff00,
          blueMask: 0xff0000,
          alphaMask: 0xff000000,
          bitsPerPixel: 32,
          oldFastCompare: new Uint8Array(8),
          palette: -1,
          bytesPerPixel: 4,
          mipmaps: [{ width: numVertices, height: 1, offset: 0 }],
          pixels: looks,
        },
      },
    ],
  });
}

/**
 * The distance of the farthest vertex from the origin, which is also the centre written with it; 0
 * for an empty mesh.
 */
function reachOf(positions: Float32Array): number {
  let reach = 0;
  for (let at = 0; at < positions.length; at += 3)
    reach = Math.max(reach, Math.hypot(positions[at]!, positions[at + 1]!, positions[at + 2]!));
  return reach;
}

/**
 * Bones keep their order, since `parent` and the bone numbers in meshes are places in this list.
 */
const skeletonFile = ({ bones }: Skeleton): Uint8Array =>
  writeNif({ blocks: bones.map((data) => ({ type: 'Bone', data })) });

/**
 * Turns shrink to 16-bit steps. Their parts must lie within -1 to 1, as an `Int16Array` wraps
 * values that do not fit instead of limiting them.
 */
function clipFile({ pace: _, turns, ...clip }: Clip): Uint8Array {
  const data = { ...clip, turns: Int16Array.from(turns, (part) => Math.round(part * TURN_STEPS)) };
  return writeNif({ blocks: [{ type: 'Movement', data }] });
}

/**
 * Record 0 is the index and the packed entries follow in the same order, so entry 0 of the index
 * is record 1. The index gives the lengths before packing.
 */
function writeArchive(entries: ReadonlyMap<string, Uint8Array>): Uint8Array<ArrayBuffer> {
  const index = [...entries].map(([name, { length }]) => ({ name, bytes: length }));
  const packed = [...entries.values()].map((bytes) => new Uint8Array(deflateRawSync(bytes, { level: 9 })));
  return writeRecordFile(ARCHIVE_KIND, new Map([encode(indexLayout, index), ...packed].entries()));
}
