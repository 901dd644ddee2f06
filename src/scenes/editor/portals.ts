/** Portals: walking into one of the two rings leads out of the other. */

import { mat4 } from 'gl-matrix';
import type { Vec3 } from '../../core/units';
import { placeMatrix } from '../placing';
import { type Bounds, editorGizmoModels, type GizmoName } from './gizmos';

export interface Teleporter {
  readonly entrance: { readonly pos: Vec3; readonly yawDeg?: number };
  readonly exit: { readonly pos: Vec3 };
}

/** The part of a place that its portals need. */
export interface PortalSite {
  readonly teleporters: ReadonlyMap<string, Teleporter>;
}

export const PORTAL_MARKER = 'portal';

export interface PortalMarker {
  readonly name: typeof PORTAL_MARKER;
  readonly portal: 'entrance' | 'exit';
  readonly teleporterKey: string;
  readonly model: GizmoName;
  readonly matrix: Float32Array;
  readonly bounds: Bounds;
}

/** Diameter of a ring in metres. */
export const RING = 2.4;
/** Rotates the flat ring model upright and puts it on the ground. */
const BASE = mat4.create();
mat4.translate(BASE, BASE, [0, RING / 2, 0]);
mat4.rotateZ(BASE, BASE, Math.PI / 2);
mat4.scale(BASE, BASE, [RING, RING, RING]);

const QUARTER = 90;
const radians = (degrees: number): number => (degrees * Math.PI) / 180;

/** The markers of both ends, entrance first. Both face the same way. */
export function portalMarkers(
  teleporterKey: string,
  teleporter: Teleporter | null | undefined,
): readonly PortalMarker[] {
  if (!teleporter) return [];
  const { entrance, exit } = teleporter;
  const yaw = radians((entrance.yawDeg ?? 0) + QUARTER);
  const marker = (portal: PortalMarker['portal'], position: Vec3, model: GizmoName): PortalMarker => {
    const matrix = placeMatrix({ position, yaw });
    mat4.multiply(matrix, matrix, BASE);
    const { bounds } = editorGizmoModels()[model];
    return { name: PORTAL_MARKER, portal, teleporterKey, model, matrix, bounds };
  };
  return [
    marker('entrance', entrance.pos, 'cylinderPortalEntrance'),
    marker('exit', exit.pos, 'cylinderPortalExit'),
  ];
}
