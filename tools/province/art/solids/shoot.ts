/** Renders models into texture records. All frames share one window around the model's base. */

import type { TextureRecord } from '../../../../src/assets/records';
import { SolidField, viewFrom } from './field';
import { type Mark, renderSolids, type Window } from './render';
import type { Part } from './solid';

export interface Model {
  readonly parts: readonly Part[];
  readonly marks?: readonly Mark[];
}

export interface Shot {
  /** Rotation of the model to its own left. */
  readonly yaw?: number;
  /** Angle of the camera above horizontal. */
  readonly pitch?: number;
  readonly perMetre: number;
  readonly framesPerSecond?: number;
  readonly glows?: boolean;
  /** Crops the image at its lowest pixel, for lying, hanging or flying objects. Others stand on the ground line. */
  readonly trimBelow?: boolean;
  /** Uses exactly this part of the view. */
  readonly window?: Window;
}

/** How far an image extends below the ground line, for feet and skirts that are closer to the camera. */
const BELOW_GROUND = 0.04;

/** Frames with the same model object are rendered once. */
export function shoot(frames: readonly Model[], shot: Shot): TextureRecord {
  const { yaw = 0, pitch = 0.13, perMetre } = shot;
  const view = viewFrom(yaw, pitch);
  const models = [...new Set(frames)];
  const fields = models.map(({ parts }) => new SolidField(parts, view));
  const side = Math.max(...fields.map(({ left, right }) => Math.max(-left, right)));
  const lowest = Math.min(...fields.map(({ bottom }) => bottom));
  const top = Math.max(...fields.map(({ top }) => top));
  const half = Math.ceil(side * perMetre) + 1;
  const bottom = Math.floor((shot.trimBelow ? lowest : Math.max(lowest, -BELOW_GROUND)) * perMetre) - 1;
  const window: Window = shot.window ?? {
    left: -half,
    bottom,
    width: half * 2,
    height: Math.ceil(top * perMetre) + 1 - bottom,
  };
  const pictures = fields.map((field, at) =>
    renderSolids(field, models[at]!.marks ?? [], view, window, perMetre),
  );
  return {
    frames: frames.map((model) => pictures[models.indexOf(model)]!),
    framesPerSecond: shot.framesPerSecond ?? 0,
    worldWidth: window.width / perMetre,
    worldHeight: window.height / perMetre,
    glows: shot.glows ?? false,
  };
}
