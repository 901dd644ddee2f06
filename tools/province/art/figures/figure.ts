/** A figure's archive: every pose from eight sides. */

import type { TextureRecord } from '../../../../src/assets/records';
import { FIGURE_POSES, FIGURE_SIDES, type FigurePose } from '../../../../src/core/codes/textures';
import { type Model, shoot } from '../solids/shoot';

export interface Figure {
  /** The model in one frame of a pose. */
  readonly model: (pose: FigurePose, frame: number) => Model;
  /** Whether it holds still in this pose: one picture does for all frames then. */
  readonly rests?: (pose: FigurePose) => boolean;
  /** Hangs in the air or the water, so its picture ends where it ends. */
  readonly floats?: boolean;
  readonly glows?: boolean;
  /** Pixels to a metre; whoever is seen from farther off needs fewer. */
  readonly perMetre?: number;
}

export const FIGURE_RECORDS = FIGURE_POSES.dead.first + FIGURE_SIDES;
/** Of those who can sit down. */
export const SEATED_RECORDS = FIGURE_POSES.sit.first + FIGURE_SIDES;
const PER_METRE = 50;

export function paintFigure(figure: Figure, record: number): TextureRecord {
  const pose = (Object.keys(FIGURE_POSES) as FigurePose[]).findLast(
    (name) => FIGURE_POSES[name].first <= record,
  )!;
  const side = record - FIGURE_POSES[pose].first;
  const { perMetre = PER_METRE } = figure;
  const { frames, perSecond } = FIGURE_POSES[pose];
  const models = figure.rests?.(pose)
    ? new Array<Model>(frames).fill(figure.model(pose, 0))
    : Array.from({ length: frames }, (_, frame) => figure.model(pose, frame));
  const turn = (side / FIGURE_SIDES) * Math.PI * 2;
  if (pose === 'dead') {
    // Feet first, a body is a heap that nobody can read: it always shows most of its length.
    const yaw = Math.PI / 2 + Math.sin(turn) * 0.5;
    return shoot(models, { yaw, pitch: 0.3, perMetre, trimBelow: true });
  }
  return shoot(models, {
    yaw: turn,
    perMetre,
    framesPerSecond: perSecond,
    glows: figure.glows ?? false,
    trimBelow: figure.floats ?? false,
  });
}
