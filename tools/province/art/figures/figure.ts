/** Paints all sprites of a figure: every pose from eight sides. */

import type { TextureRecord } from '../../../../src/assets/records';
import { FIGURE_POSES, FIGURE_SIDES, type FigurePose } from '../../../../src/core/codes/textures';
import { mix, smoothstep } from '../../../../src/core/maths/scalar';
import { dissolve } from '../flat/dissolve';
import { type Model, shoot } from '../solids/shoot';

export interface Figure {
  /** The model for one frame of a pose. */
  readonly model: (pose: FigurePose, frame: number) => Model;
  /** Whether it does not move in this pose. Then one frame is enough. */
  readonly rests?: (pose: FigurePose) => boolean;
  /** Floats in air or water, so its sprite is cropped at its lowest pixel. */
  readonly floats?: boolean;
  readonly glows?: boolean;
  /** Partly transparent, most of all at its lower end. */
  readonly dissolves?: boolean;
  /** Turns the front view, in radians, for figures that cannot be told from the front. */
  readonly aside?: number;
  /** Pixels per metre. Figures that are seen from farther away need fewer. */
  readonly perMetre?: number;
}

export const FIGURE_RECORDS = FIGURE_POSES.dead.first + FIGURE_SIDES;
/** Records of figures that can also sit. */
export const SEATED_RECORDS = FIGURE_POSES.sit.first + FIGURE_SIDES;
/** Records of players, who are also seen casting. */
export const PLAYER_RECORDS = FIGURE_POSES.cast.first + FIGURE_SIDES;
/** Records of figures that only stand, walk and strike. */
export const MOVING_RECORDS = FIGURE_POSES.strike.first + FIGURE_SIDES;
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
  const turn = (side / FIGURE_SIDES) * Math.PI * 2 + (side === 0 ? (figure.aside ?? 0) : 0);
  if (pose === 'dead') {
    // A dead body is always shown from the side: seen from its feet it would be unrecognisable.
    const yaw = Math.PI / 2 + Math.sin(turn) * 0.5;
    return shoot(models, { yaw, pitch: 0.3, perMetre, trimBelow: true });
  }
  const picture = shoot(models, {
    yaw: turn,
    perMetre,
    framesPerSecond: perSecond,
    glows: figure.glows ?? false,
    trimBelow: figure.floats ?? false,
  });
  return figure.dissolves
    ? { ...picture, frames: picture.frames.map((frame) => dissolve(frame, holesAt)) }
    : picture;
}

/** Shares of holes at the head and at the lower end. */
const HOLES = [0, 0.82] as const;
const holesAt = (height: number): number => mix(HOLES[0], HOLES[1], smoothstep(0.3, 1, height));
