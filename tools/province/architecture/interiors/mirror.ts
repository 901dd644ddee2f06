/** Mirrored interiors, so that neighbours with the same design can differ. */

import type { CpuMesh, ScenePart } from '../../../../src/assets/records';
import type { Vec3 } from '../../../../src/core/units';
import type { ModelStore } from '../stage';

/**
 * Reflects a finished interior in the plane x = 0: every x coordinate is negated, yaws change
 * sign, and y and z stay as they are. `mirrored` returns a new part and leaves the old one alone,
 * but it reads meshes from the shared store and adds reflected ones there when a model is off
 * centre. Negating x alone would turn triangles inside out, so the mesh copy also swaps the second
 * and third index of each.
 */
function mirroredMesh(mesh: CpuMesh): CpuMesh {
  const flip = (values: Float32Array): Float32Array =>
    values.map((value, index) => (index % 3 === 0 ? -value : value));
  const indices = mesh.indices.slice();
  for (let at = 0; at < indices.length; at += 3) {
    indices[at + 1] = mesh.indices[at + 2]!;
    indices[at + 2] = mesh.indices[at + 1]!;
  }
  return { ...mesh, positions: flip(mesh.positions), normals: flip(mesh.normals), indices };
}

const over = ([x, y, z]: Vec3): Vec3 => [-x, y, z];

function turned<T extends { readonly position: Vec3; readonly yaw: number }>(things: readonly T[]): T[] {
  return things.map((thing) => ({ ...thing, position: over(thing.position), yaw: -thing.yaw }));
}

function reach(mesh: CpuMesh): { low: number; high: number } {
  const xs = mesh.positions.filter((_, index) => index % 3 === 0);
  return { low: Math.min(...xs), high: Math.max(...xs) };
}

/** Most furniture is symmetric. Only models with an off-centre origin need a mirrored copy. */
export function mirrored(store: ModelStore, name: string, part: ScenePart): ScenePart {
  if (part.actions.length > 0) throw new Error(`[province] ${name}: what moves cannot be mirrored`);
  // Keyed by the original id, so a model placed many times is measured once and gets one copy at
  // most.
  const others = new Map<number, number>();
  const twin = (modelId: number): number => {
    const known = others.get(modelId);
    if (known !== undefined) return known;
    const mesh = store.models.get(modelId)!;
    const { low, high } = reach(mesh);
    // Only the extents along x count: -0.5 to 0.51 sums to 0.01 and reuses the model, while 0 to
    // 1.1 needs a copy.
    const same = Math.abs(low + high) < 0.02;
    const other = same ? modelId : store.add(`${name} mirrored ${modelId}`, mirroredMesh(mesh));
    others.set(modelId, other);
    return other;
  };
  return {
    ...part,
    models: turned(part.models).map((model) => ({ ...model, modelId: twin(model.modelId) })),
    flats: part.flats.map(({ person, ...flat }) => ({
      ...flat,
      position: over(flat.position),
      ...(person ? { person: { ...person, yaw: -person.yaw } } : {}),
    })),
    doors: part.doors.map((door) => {
      // The hinge moves to the other end of the leaf.
      const width = Math.max(
        ...store.models.get(door.modelId)!.positions.filter((_, index) => index % 3 === 0),
      );
      // The leaf keeps its model, which extends from the hinge towards positive x. With yaw 0,
      // hinge x 2 and width 1.1 it ends at 3.1, so a hinge at -3.1 makes it span -3.1 to -2.
      const [x, y, z] = door.hinge;
      const end: Vec3 = [x + Math.cos(door.yaw) * width, y, z - Math.sin(door.yaw) * width];
      return { ...door, hinge: over(end), yaw: -door.yaw };
    }),
    portals: turned(part.portals),
    lights: part.lights.map((light) => ({ ...light, position: over(light.position) })),
    markers: turned(part.markers),
  };
}
