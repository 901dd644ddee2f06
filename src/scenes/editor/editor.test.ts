/*
 * Covers three separate parts of the editor: what a deletion removes or refuses in PoiEditor,
 * which way the faces of the gizmo models point, and where the matrices of portalMarkers put a
 * portal's rings.
 */
import { expect, test } from 'vitest';
import type { Poi } from '../../rules/property/poi';
import { editorGizmoModels } from './gizmos';
import { PoiEditor } from './poiEditor';
import { portalMarkers, RING } from './portals';

/**
 * The two lights differ in hue so that the test can tell which of them was removed.
 */
const campWith = (): Poi => ({
  id: 'camp',
  name: 'Camp',
  pixel: { x: 1, y: 1 },
  middle: [0, 0],
  parts: [{ kind: 'piece', piece: 'stool', key: 'stool', at: [0, 0, 0], turn: 0, size: 1 }],
  lights: [
    { at: [0, 1, 0], reach: 3, hue: 'lamp' },
    { at: [0, 2, 0], reach: 3, hue: 'moon' },
  ],
});

// A selected part or light goes even from a kept place. With neither selected the whole place is
// meant: a kept one is refused with a notice, a new one disappears, hence the null.
test.each([
  { part: 'stool', light: null, kept: true, leaves: { parts: 0, lights: 2, refused: false } },
  { part: null, light: 0, kept: true, leaves: { parts: 1, lights: 1, refused: false } },
  { part: null, light: null, kept: true, leaves: { parts: 1, lights: 2, refused: true } },
  { part: null, light: null, kept: false, leaves: null },
] as const)(
  'deleting part $part and light $light of a place that is kept ($kept) leaves $leaves',
  ({ part, light, kept, leaves }) => {
    const editor = new PoiEditor();
    const { poi } = editor.add(campWith(), kept ? 'kept' : 'new');
    editor.select(poi.id, part, light);
    editor.deleteSelection();
    const left = editor.entryOf(poi.id)?.poi;
    const refused = editor.notice?.tone === 'bad';
    expect(left ? { parts: left.parts.length, lights: left.lights.length, refused } : null).toEqual(leaves);
    // After a part or light is deleted, the selection falls back to the place itself.
    if (left && !refused) expect(editor.selection).toEqual({ id: poi.id, part: null, light: null });
    if (left && light === 0) expect(left.lights[0]?.hue).toBe('moon');
  },
);

test('every face of a solid gizmo points outwards', () => {
  const { cylinderPlayer, cubeEntrance, diamondNote, cylinderConnection } = editorGizmoModels();
  // Only convex models are listed. A ring would fail, since its inner wall rightly faces the axis
  // and thus the middle.
  const solid = { cylinderPlayer, cubeEntrance, diamondNote, cylinderConnection };
  for (const [name, { mesh, bounds }] of Object.entries(solid)) {
    const middle = bounds.min.map((least, axis) => (least + bounds.max[axis]!) / 2);
    for (let at = 0; at < mesh.positions.length; at += 3) {
      // Dot product of the vertex normal with the direction from the middle to the vertex; it is
      // positive if the normal points away from the middle.
      let out = 0;
      for (const axis of [0, 1, 2])
        out += (mesh.positions[at + axis]! - middle[axis]!) * mesh.normals[at + axis]!;
      expect(out, `${name} ${at}`).toBeGreaterThan(0);
    }
  }
});

test('both rings of a portal stand upright at their positions and face the way through', () => {
  expect(portalMarkers('a', null)).toEqual([]);
  const east = { entrance: { pos: [1, 2, 3], yawDeg: 90 }, exit: { pos: [7, 0, 0] } } as const;
  const [entrance, exit] = portalMarkers('a', east);
  expect([entrance?.portal, exit?.portal]).toEqual(['entrance', 'exit']);
  // Applies the entrance's column-major matrix to a point: the offset is in elements 12 to 14, and
  // the column of each axis starts at axis * 4. Rounding to two decimals hides the error of sine
  // and cosine.
  const seen = (point: readonly [number, number, number]) =>
    [0, 1, 2].map((row) => {
      const { matrix } = entrance!;
      const at =
        matrix[12 + row]! + point.reduce((sum, part, axis) => sum + part * matrix[axis * 4 + row]!, 0);
      return Math.round(at * 100) / 100;
    });
  // The ring's axis is vertical in its model; rotated, it is the way through the portal.
  const axis = seen([0, 1, 0]).map((part, row) => Math.abs(part - seen([0, 0, 0])[row]!));
  // With a yaw of 90 degrees the way through runs along x. The model's unit axis gets the length
  // RING there, and its sign does not matter.
  expect(axis).toEqual([RING, 0, 0]);
  // The model's rim is at 0.5, and its lowest point must be at the entrance's height of 2: the
  // ring stands on its position instead of being centred on it.
  expect(Math.min(seen([0.5, 0, 0])[1]!, seen([-0.5, 0, 0])[1]!)).toBe(2);
});
