/**
 * Mini-games for gathering. Each one receives the button and the view direction, and returns an instruction
 * and marks around the reticle. All angles are in degrees from the centre of the target.
 */

export interface MiniGameInput {
  /** The button was pressed in this frame; it is held down. */
  readonly pressed: boolean;
  readonly held: boolean;
  /** View direction in degrees. */
  readonly right: number;
  readonly up: number;
}

export type Mark =
  | { readonly shape: 'ring'; readonly size: number }
  | { readonly shape: 'notch'; readonly size: number }
  | { readonly shape: 'glint'; readonly right: number; readonly up: number; readonly lit: boolean }
  | {
      readonly shape: 'cut';
      readonly from: readonly [right: number, up: number];
      readonly to: readonly [right: number, up: number];
      /** Progress from 0 to 1. */
      readonly done: number;
    }
  | { readonly shape: 'progress'; readonly share: number }
  /** A band that the player raises, and the weight that must stay in it; from 0 to 1. */
  | { readonly shape: 'band'; readonly from: number; readonly to: number; readonly weight: number };

export interface MiniGameView {
  /** The text `prof.reticle.<say>`. */
  readonly say: string;
  /** A second text of this kind. */
  readonly also?: string;
  readonly numbers?: Readonly<Record<string, number>>;
  readonly marks: readonly Mark[];
}

/** `clean` without a mistake; `spoilt` if nothing can be gained any more. */
export type MiniGameResult = 'clean' | 'plain' | 'spoilt';

export interface MiniGame {
  /** Progress in seconds that is stored on interruption. */
  readonly worked?: number;
  /** Returns the result at the end, otherwise null. */
  step(seconds: number, move: MiniGameInput): MiniGameResult | null;
  view(): MiniGameView;
}
