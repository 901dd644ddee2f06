/** Builds a person's mesh from body parts and worn items. */

import { RAMP, SHADES } from '../../core/codes/ramps';
import {
  type BodyStock,
  type Clip,
  type Dye,
  GRAINS,
  type Mount,
  type Skeleton,
  type SkinMesh,
} from './body';
import type { Hue } from './tarnItemMap';
import { readClip, readMesh, readSkeleton } from './tarnNifMesh';
import { readMaster, Wardrobe } from './tarnNpc';
import { TarnQbaFile } from './tarnQbaFile';
import { MATRIX, restBones } from './tarnSkin';

export const SKELETON_ENTRY = 'skeleton.nif';
export const MESHES = 'meshes/';
export const CLIPS = 'clips/';
/** Bones, animations and mesh of the horse. */
export const HORSE = 'horse/';
export const HORSE_MESH = `${HORSE}body.nif`;
/** Prefix of the settings that give the speed of an animation. */
export const PACE = 'pace.';

/**
 * Skeletons, clips and the horse are read at once, so a fault in one of them rejects the whole
 * stock. Meshes of people are read only when `dress` first needs them.
 */
export async function readStock(archive: Uint8Array, master: Uint8Array): Promise<BodyStock> {
  const files = new TarnQbaFile(archive);
  const contents = readMaster(master);
  const wardrobe = new Wardrobe(contents);
  const paces = new Map(contents.settings.map(({ name, value }) => [name, value]));
  /** Reads bones and animations below a folder. */
  const readMoving = async (folder: string) => {
    const skeleton = readSkeleton(await files.read(folder + SKELETON_ENTRY));
    // A clip named Walk below horse/ looks for the setting pace.horse/walk; without one its pace
    // is 0.
    const paceOf = (clip: string) => Number(paces.get(PACE + folder + clip.toLowerCase()) ?? 0);
    const clips = await Promise.all(
      files.entries
        .filter(({ name }) => name.startsWith(folder + CLIPS))
        .map(async ({ name }) => readClip(await files.read(name), skeleton.bones.length, paceOf)),
    );
    // The key is the name stored in the clip, not its path in the archive. If two clips share a
    // name, the later entry stays.
    return { skeleton, clips: new Map(clips.map((clip): [string, Clip] => [clip.name, clip])) };
  };
  const { skeleton, clips } = await readMoving('');
  const bones = skeleton.bones.length;
  const readHorse = async (): Promise<Mount> => {
    const moving = await readMoving(HORSE);
    return { ...moving, mesh: readMesh(await files.read(HORSE_MESH), moving.skeleton.bones.length) };
  };
  // Holds promises instead of finished meshes, so that pieces asking for one model at the same
  // time share a single read.
  const meshes = new Map<string, Promise<SkinMesh>>();
  const meshOf = (model: string): Promise<SkinMesh> => {
    let mesh = meshes.get(model);
    if (!mesh) {
      mesh = files.read(MESHES + model).then((file) => readMesh(file, bones));
      meshes.set(model, mesh);
    }
    return mesh;
  };
  return {
    skeleton,
    clips,
    peoples: wardrobe.peoples,
    horse: files.entries.some(({ name }) => name === HORSE_MESH) ? await readHorse() : null,
    async dress(look) {
      const pieces = wardrobe.assemble(look).flatMap(({ layer, adds }) => {
        const dye = look.worn.find((worn) => worn.layer === layer)?.dye ?? null;
        // `recolour` applies the first colour that matches a ramp, so the order here is a ranking:
        // paleness, then the record's own hues, then the dye.
        return adds.map(
          async ({ model, bones, recordId }): Promise<Piece> => ({
            mesh: await meshOf(model),
            colours: [
              ...(look.isPale && layer === null ? PALE : []),
              ...wardrobe.huesOf(recordId),
              ...(dye ? [recolouringOf(dye)] : []),
            ],
            bone: bones[0] ?? null,
          }),
        );
      });
      return joinPieces(skeleton, await Promise.all(pieces));
    },
  };
}

/** The colours of skin, without blood. */
const PALE: readonly Hue[] = [
  { from: RAMP.skin, to: RAMP.cream, lighter: 1, grain: null },
  { from: RAMP.tan, to: RAMP.stone, lighter: 1, grain: null },
];

/** A colour of the data folder or a dye, which may also polish the surface. */
interface Recolouring extends Hue {
  readonly shine?: number;
}

/**
 * Without a finish the grain stays null and the shine 1, which leave the model's own surface as it
 * is.
 */
export const recolouringOf = ({ from, to, lighter, finish }: Dye): Recolouring => ({
  from,
  to,
  lighter,
  grain: finish ? GRAINS.indexOf(finish.grain) : null,
  shine: finish?.shine ?? 1,
});

export interface Piece {
  readonly mesh: SkinMesh;
  readonly colours: readonly Recolouring[];
  /** The only bone that the piece follows; its vertices are then relative to that bone. Null for skinned pieces. */
  readonly bone: string | null;
}

/**
 * Sizes are summed first, as typed arrays cannot grow; then each piece is copied behind the
 * previous one. Source meshes are cached and shared between looks, so only the copies may be
 * changed.
 */
export function joinPieces(skeleton: Skeleton, pieces: readonly Piece[]): SkinMesh {
  const sum = (count: (mesh: SkinMesh) => number) => pieces.reduce((all, { mesh }) => all + count(mesh), 0);
  const corners = sum(({ positions }) => positions.length / 3);
  // Triangles address corners with 16 bits: 65535 corners use the indices 0 to 65534.
  if (corners > 0xffff) throw new Error(`[tarn] a body of ${corners} corners`);
  const whole = {
    positions: new Float32Array(corners * 3),
    normals: new Float32Array(corners * 3),
    looks: new Uint8Array(corners * 4),
    bones: new Uint8Array(corners * 4),
    shares: new Uint8Array(corners * 4),
    triangles: new Uint16Array(sum(({ triangles }) => triangles.length)),
  };
  let corner = 0;
  let triangle = 0;
  for (const { mesh, colours, bone } of pieces) {
    whole.positions.set(mesh.positions, corner * 3);
    whole.normals.set(mesh.normals, corner * 3);
    whole.looks.set(mesh.looks, corner * 4);
    whole.bones.set(mesh.bones, corner * 4);
    whole.shares.set(mesh.shares, corner * 4);
    // Indices count from the start of their own piece: corner 5 of a piece that follows 100
    // corners becomes 105.
    for (let at = 0; at < mesh.triangles.length; at++)
      whole.triangles[triangle + at] = mesh.triangles[at]! + corner;
    const next = corner + mesh.positions.length / 3;
    // `subarray` is a view, so the recolouring lands in `whole` and covers this piece alone.
    if (colours.length > 0) recolour(whole.looks.subarray(corner * 4, next * 4), colours);
    if (bone !== null) hang(skeleton, bone, whole, corner, next);
    corner = next;
    triangle += mesh.triangles.length;
  }
  return whole;
}

/**
 * Lightness counts in sixteenths of a shade, so `lighter: 1` adds 16.
 */
const LIGHTEST = SHADES * 16 - 1;

/**
 * The low four bits of a vertex's first byte are its ramp, the high four its grain. With from 5,
 * to 9 and no grain, 53 (3 × 16 + 5) becomes 57; with grain 2 it becomes 41.
 */
export function recolour(looks: Uint8Array, colours: readonly Recolouring[]): void {
  for (let at = 0; at < looks.length; at += 4) {
    const ramp = looks[at]! & 15;
    for (const { from, to, lighter, grain, shine = 1 } of colours) {
      if (from !== ramp) continue;
      looks[at] = to + (grain === null ? looks[at]! & 240 : grain * 16);
      looks[at + 1] = Math.min(LIGHTEST, Math.max(0, looks[at + 1]! + lighter * 16));
      looks[at + 3] = Math.min(255, looks[at + 3]! * shine);
      // The ramp was read before the loop, so without this a second entry for it would lighten the
      // vertex again.
      break;
    }
  }
}

/** Moves vertices from a bone's frame to the bone's rest position. */
function hang(skeleton: Skeleton, name: string, mesh: SkinMesh, from: number, to: number): void {
  const bone = skeleton.bones.findIndex((one) => one.name === name);
  if (bone < 0) throw new Error(`[tarn] no bone is named ${name}`);
  const m = restBones(skeleton).subarray(bone * MATRIX, (bone + 1) * MATRIX);
  for (let corner = from; corner < to; corner++) {
    turnInto(m, mesh.positions, corner * 3, 1);
    // Normals are directions: they turn with the bone but must not be shifted by its position.
    turnInto(m, mesh.normals, corner * 3, 0);
    mesh.bones[corner * 4] = bone;
    // 255 is the full weight: the piece follows this bone alone, whatever its file said.
    mesh.shares.set([255, 0, 0, 0], corner * 4);
  }
}

function turnInto(m: Float32Array, values: Float32Array, at: number, moved: 0 | 1): void {
  // All three are read first, because the loop overwrites them row by row.
  const x = values[at]!;
  const y = values[at + 1]!;
  const z = values[at + 2]!;
  for (let row = 0; row < 3; row++) {
    values[at + row] = m[row * 4]! * x + m[row * 4 + 1]! * y + m[row * 4 + 2]! * z + m[row * 4 + 3]! * moved;
  }
}
