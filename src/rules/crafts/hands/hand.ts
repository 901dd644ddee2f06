/**
 * What the hand does while one gathers. Each kind of work is a small machine that hears the button and the look, says
 * what to do next and draws a few marks around the reticle. All angles are degrees from the middle of what one works at.
 */

export interface HandMove {
  /** The button went down in this moment; it is down. */
  readonly pressed: boolean;
  readonly held: boolean;
  /** Where one looks, to the right and upwards. */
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
      /** How much of it is done. */
      readonly done: number;
    }
  /** How far one has come. */
  | { readonly shape: 'progress'; readonly share: number }
  /** A band that is raised, and the weight that has to stay in it; heights from 0 to 1. */
  | { readonly shape: 'band'; readonly from: number; readonly to: number; readonly weight: number };

export interface HandView {
  /** The text `prof.reticle.<say>`. */
  readonly say: string;
  /** Another of them, said after it. */
  readonly also?: string;
  readonly numbers?: Readonly<Record<string, number>>;
  readonly marks: readonly Mark[];
}

/** `clean` without a slip; `spoilt` when there is nothing to be had any more. */
export type HandEnd = 'clean' | 'plain' | 'spoilt';

export interface HandWork {
  /** Seconds' worth of blows that have gone in, where they stay for another time. */
  readonly worked?: number;
  /** Answers how it ended, or null while it goes on. */
  step(seconds: number, move: HandMove): HandEnd | null;
  view(): HandView;
}
