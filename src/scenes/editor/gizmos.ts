/** Models of the editor's gizmos: the centre of a place, the selection, the connection of a portal. */

import type { CpuMesh } from '../../assets/records';
import { GROUND, GROUND_SURFACES } from '../../core/codes/ground';
import { CLIMATE } from '../../core/codes/places';
import { groundArchive } from '../../core/codes/textures';
import type { Vec3 } from '../../core/units';

/**
 * Decides the colour, not the shape: the flat ring and the cube for an entrance share one kind.
 */
export type GizmoKind =
  'PLAYER' | 'PIVOT' | 'ENTRANCE' | 'NOTE' | 'PORTAL_ENTRANCE' | 'PORTAL_EXIT' | 'CONNECTION';

/**
 * Least and greatest coordinate on each axis, in the model's own space before any placing or
 * scaling.
 */
export interface Bounds {
  readonly min: Vec3;
  readonly max: Vec3;
}

export interface Gizmo {
  readonly kind: GizmoKind;
  readonly mesh: CpuMesh;
  readonly bounds: Bounds;
}

/** A white texture that every data folder has. The colour is set when drawing. */
export const GIZMO_ARCHIVE = groundArchive(CLIMATE.Mountains, 'winter');
const WHITE = { textureArchive: GIZMO_ARCHIVE, textureRecord: GROUND_SURFACES.indexOf(GROUND.Grass) };

export const GIZMO_COLOURS: Readonly<Record<GizmoKind, Vec3>> = {
  PLAYER: [1, 0.85, 0.3],
  PIVOT: [1, 0.6, 0.15],
  ENTRANCE: [0.5, 1, 0.45],
  NOTE: [1, 1, 0.85],
  PORTAL_ENTRANCE: [0.22, 0.6, 1],
  PORTAL_EXIT: [0.7, 0.28, 1],
  CONNECTION: [0.6, 0.7, 1],
};

/** Texture coordinates within an area of one colour. */
const SPOT = 0.02;

/** A flat face with at least three vertices in clockwise order. */
type Face = readonly Vec3[];

/** Also correct if two vertices of the face are equal. */
function normalOf(face: Face): Vec3 {
  // Sums one term for each edge, so an edge of no length adds nothing, and reversing the corners
  // flips the normal. For the cube's face at z = -0.15, the two horizontal edges add -0.09 each to
  // z and the rest cancels, which gives [0, 0, -1].
  let [x, y, z] = [0, 0, 0];
  for (const [index, [ax, ay, az]] of face.entries()) {
    const [bx, by, bz] = face[(index + 1) % face.length]!;
    x += (by - ay) * (az + bz);
    y += (bz - az) * (ax + bx);
    z += (bx - ax) * (ay + by);
  }
  // A face without area would divide by zero; with 1 it gets a zero normal instead of NaN.
  const long = Math.hypot(x, y, z) || 1;
  return [x / long, y / long, z / long];
}

/**
 * Faces share no vertices, even where they touch, because each corner carries the normal of its
 * own face. This keeps the edges sharp.
 */
function solidOf(faces: readonly Face[]): CpuMesh {
  const positions: number[] = [];
  const normals: number[] = [];
  const uvs: number[] = [];
  const indices: number[] = [];
  for (const face of faces) {
    const normal = normalOf(face);
    // Index of the face's first vertex, so it must be read before the corners are pushed.
    const first = positions.length / 3;
    for (const corner of face) {
      positions.push(...corner);
      normals.push(...normal);
      // Even at a radius of 0.9 this stays within 0.018 of the texture's origin.
      uvs.push(corner[0] * SPOT, corner[2] * SPOT);
    }
    // Splits the face into a fan around its first corner: four corners give the triangles 0, 1, 2
    // and 0, 2, 3. This needs convex faces.
    for (let corner = 2; corner < face.length; corner++)
      indices.push(first, first + corner - 1, first + corner);
  }
  return {
    positions: new Float32Array(positions),
    normals: new Float32Array(normals),
    uvs: new Float32Array(uvs),
    indices: new Uint32Array(indices),
    subMeshes: [{ ...WHITE, startIndex: 0, primitiveCount: indices.length / 3 }],
  };
}

/**
 * Copies first, because reverse changes an array in place. The new order turns the normal and the
 * winding together.
 */
const backwards = (face: Face): Face => [...face].reverse();

/**
 * For flat shapes without thickness, which would otherwise have a front on one side only.
 */
const bothSides = (faces: readonly Face[]): readonly Face[] =>
  faces.flatMap((face) => [face, backwards(face)]);

const SIDES = 28;

/** Upright on the ground. With `hollow` it is a ring, open at the top and bottom. */
function cylinder(radius: number, height: number, hollow = 0): readonly Face[] {
  // Side 0 lies towards +z and the angle grows towards +x. Side SIDES is a full turn and meets
  // side 0 again, so the last wall closes the shape.
  const at = (side: number, away: number, y: number): Vec3 => {
    const angle = (side / SIDES) * Math.PI * 2;
    return [Math.sin(angle) * away, y, Math.cos(angle) * away];
  };
  return Array.from({ length: SIDES }, (_, side) => {
    const wall = (away: number): Face => [
      at(side, away, 0),
      at(side, away, height),
      at(side + 1, away, height),
      at(side + 1, away, 0),
    ];
    // In this order the face points down, so the upper lid is reversed. With hollow 0 the last two
    // corners coincide on the axis and one of the two triangles has no area, which normalOf
    // tolerates.
    const lid = (y: number): Face => [
      at(side, radius, y),
      at(side + 1, radius, y),
      at(side + 1, hollow, y),
      at(side, hollow, y),
    ];
    const outer = [wall(radius), backwards(lid(height)), lid(0)];
    // The inner wall is reversed to face the axis.
    return hollow > 0 ? [...outer, backwards(wall(hollow))] : outer;
  }).flat();
}

function cube(side: number): readonly Face[] {
  const half = side / 2;
  // Each function lays the same square onto one side of the cube. The signs are chosen so that one
  // corner order gives an outward normal on all six. Unlike the cylinder, the cube is centred on
  // its origin and reaches half a side below it.
  const turns: readonly ((x: number, y: number) => Vec3)[] = [
    (x, y) => [x, y, -half],
    (x, y) => [-x, y, half],
    (x, y) => [half, y, x],
    (x, y) => [-half, y, -x],
    (x, y) => [x, half, y],
    (x, y) => [x, -half, -y],
  ];
  return turns.map((turn) => [turn(-half, -half), turn(half, -half), turn(half, half), turn(-half, half)]);
}

/** Two pyramids, base to base. */
function diamond(half: number, height: number): readonly Face[] {
  const corner = (side: number): Vec3 => {
    const angle = (side * Math.PI) / 2;
    return [Math.sin(angle) * half, height / 2, Math.cos(angle) * half];
  };
  // The lower pyramid mirrors the upper one, so its corners have to be reversed to face outwards.
  // Corner 4 meets corner 0 again.
  return [0, 1, 2, 3].flatMap((side): Face[] => [
    [corner(side), [0, height, 0], corner(side + 1)],
    backwards([corner(side), [0, 0, 0], corner(side + 1)]),
  ]);
}

/** Lies on the ground around an object and points clockwise. */
function curvedArrow(radius: number, width: number): readonly Face[] {
  // Radians to both sides of +z, so the band covers about 92 degrees.
  const [from, to] = [-0.8, 0.8];
  const steps = 10;
  const at = (share: number, away: number): Vec3 => {
    const angle = from + (to - from) * share;
    // Slightly above the ground, so that the two surfaces do not coincide.
    return [Math.sin(angle) * away, 0.02, Math.cos(angle) * away];
  };
  const [inner, outer] = [radius - width / 2, radius + width / 2];
  const band = Array.from(
    { length: steps },
    (_, step): Face => [
      at(step / steps, inner),
      at(step / steps, outer),
      at((step + 1) / steps, outer),
      at((step + 1) / steps, inner),
    ],
  );
  // The head is wider than the band by one width on each side: for radius 0.7 and width 0.1 it
  // spans 0.55 to 0.85. A share of 1.35 puts its tip beyond the band's end, at 1.36 radians.
  const head: Face = [at(1, inner - width), at(1, outer + width), at(1.35, radius)];
  return bothSides([...band, head]);
}

function gizmo(kind: GizmoKind, faces: readonly Face[]): Gizmo {
  const mesh = solidOf(faces);
  // Positions are stored as x, y, z in turn, so the remainder by 3 selects an axis. The reductions
  // below have no start value and would throw for a mesh without vertices.
  const along = (axis: number) => mesh.positions.filter((_, index) => index % 3 === axis);
  const least = (axis: number) => along(axis).reduce((a, b) => Math.min(a, b));
  const most = (axis: number) => along(axis).reduce((a, b) => Math.max(a, b));
  return { kind, mesh, bounds: { min: [least(0), least(1), least(2)], max: [most(0), most(1), most(2)] } };
}

const makeModels = () =>
  ({
    cylinderPlayer: gizmo('PLAYER', cylinder(0.35, 0.06)),
    cylinderPivot: gizmo('PIVOT', cylinder(0.06, 0.5)),
    cylinderEntrance: gizmo('ENTRANCE', cylinder(0.9, 0.05, 0.8)),
    cubeEntrance: gizmo('ENTRANCE', cube(0.3)),
    curvedArrow: gizmo('PIVOT', curvedArrow(0.7, 0.1)),
    diamondNote: gizmo('NOTE', diamond(0.14, 0.36)),
    cylinderPortalEntrance: gizmo('PORTAL_ENTRANCE', cylinder(0.5, 0.05, 0.46)),
    cylinderPortalExit: gizmo('PORTAL_EXIT', cylinder(0.5, 0.05, 0.46)),
    /** One metre long; scaled to the length of the connection. */
    cylinderConnection: gizmo('CONNECTION', cylinder(0.03, 1)),
  }) as const;

const ARMS = 5;
const ARM_STEPS = 14;
/**
 * Radians by which an arm turns between the centre and the rim, a little more than half a turn.
 */
const WOUND = 3.4;

/** Spiral arms inside a portal's ring. */
function whirl(): readonly Face[] {
  const at = (arm: number, step: number, side: 1 | -1): Vec3 => {
    const share = step / ARM_STEPS;
    // The winding is full at the centre and gone at the rim, while the arm widens from nothing to
    // 0.24 radians on each side.
    const angle = (arm / ARMS) * Math.PI * 2 + WOUND * (1 - share) + side * 0.24 * share;
    // The rim is at 0.455, just inside the 0.46 opening of the portal rings.
    return [Math.sin(angle) * share * 0.455, 0, Math.cos(angle) * share * 0.455];
  };
  return Array.from({ length: ARMS * ARM_STEPS }, (_, index) => {
    // One index counts through all arms: 17 is step 3 of arm 1. At step 0 both sides of an arm
    // meet in the centre.
    const [arm, step] = [Math.floor(index / ARM_STEPS), index % ARM_STEPS];
    return [at(arm, step, -1), at(arm, step, 1), at(arm, step + 1, 1), at(arm, step + 1, -1)];
  });
}

/** The surface inside a portal's ring, and the spiral on it. */
export const portalVeil = (): CpuMesh => solidOf(cylinder(0.455, 0.004));
/**
 * Builds a new mesh at each call, unlike editorGizmoModels.
 */
export const portalWhirl = (): CpuMesh => solidOf(bothSides(whirl()));

/**
 * Taken from makeModels, so a model added there extends the names as well.
 */
export type GizmoModels = ReturnType<typeof makeModels>;
export type GizmoName = keyof GizmoModels;

let models: GizmoModels | undefined;
/**
 * Built on the first call and then shared, so a change to a returned mesh would show for every
 * caller.
 */
export const editorGizmoModels = (): GizmoModels => (models ??= makeModels());
