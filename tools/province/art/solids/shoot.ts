/** From models to texture records: every frame in one common window around the model's foot. */

import type { TextureRecord } from '../../../../src/assets/records';
import { SolidField, viewFrom } from './field';
import { type Mark, takePicture, type Window } from './render';
import type { Part } from './solid';

export interface Model {
  readonly parts: readonly Part[];
  readonly marks?: readonly Mark[];
}

export interface Shot {
  /** How far the model has turned to its own left. */
  readonly yaw?: number;
  /** How high the eye stands above the level, as an angle. */
  readonly pitch?: number;
  readonly perMetre: number;
  readonly framesPerSecond?: number;
  readonly glows?: boolean;
  /** Cuts the picture at its lowest pixel, for what lies, hangs or flies; others stand on the ground line. */
  readonly trimBelow?: boolean;
  /** Takes exactly this part of the view. */
  readonly window?: Window;
}

/** How far below the ground line a picture reaches: toes and skirts come nearer to the eye. */
const BELOW_GROUND = 0.04;

/** Frames that are one and the same model are painted once. */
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
    takePicture(field, models[at]!.marks ?? [], view, window, perMetre),
  );
  return {
    frames: frames.map((model) => pictures[models.indexOf(model)]!),
    framesPerSecond: shot.framesPerSecond ?? 0,
    worldWidth: window.width / perMetre,
    worldHeight: window.height / perMetre,
    glows: shot.glows ?? false,
  };
}
