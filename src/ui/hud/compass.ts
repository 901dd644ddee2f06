/** The compass strip: directions that scroll by, and marks for important places. */

import { DIRECTIONS, type Vec3 } from '../../core/units';
import { t } from '../words';

/** A point on the ground in metres: east, north. */
export type GroundPoint = readonly [x: number, z: number];

export interface CompassMark {
  readonly xz: GroundPoint;
  /** `sd`: a sea dragon, as sailors call a serpent. */
  readonly mark: 'gate' | 'quest' | 'goal' | 'fire' | 'sd' | 'foe' | 'spot' | 'mate' | 'horse';
  /** Opacity, 0 to 1. */
  readonly a: number;
  /** The label on a map. */
  readonly name?: string;
}

/** The angle that the strip covers. */
const SPAN = (Math.PI * 2) / 3;

/** The target's position on the strip, from 0 at the left end to 1. */
export function stripPosition(target: GroundPoint, eye: GroundPoint, yaw: number): number {
  const bearing = Math.atan2(target[0] - eye[0], target[1] - eye[1]) - yaw;
  const turn = Math.atan2(Math.sin(bearing), Math.cos(bearing));
  return Math.min(1, Math.max(0, 0.5 + turn / SPAN));
}

export class Compass {
  readonly element = document.createElement('div');
  private readonly card = document.createElement('div');
  private readonly letters: HTMLElement[] = [];
  private readonly marks: Mark[] = [];
  private shownYaw = Number.NaN;

  constructor() {
    this.element.className = 'compass';
    this.card.className = 'compass-card';
    const turns = [-1, 0, 1];
    for (const turn of turns) {
      DIRECTIONS.forEach((direction, index) => {
        const letter = document.createElement(index % 2 === 0 ? 'b' : 'i');
        letter.dataset['direction'] = direction;
        letter.style.left = `${((turn + index / 8) * Math.PI * 2 * 100) / SPAN}%`;
        this.letters.push(letter);
        this.card.append(letter);
      });
    }
    this.element.append(this.card);
  }

  /** Writes the directions in the player's language. */
  writeDirections(): void {
    for (const letter of this.letters) letter.textContent = t(`hud.compass.${letter.dataset['direction']}`);
  }

  update(yaw: number, eye: GroundPoint, marks: readonly CompassMark[]): void {
    const north = ((yaw % (Math.PI * 2)) + Math.PI * 2) % (Math.PI * 2);
    if (Math.abs(north - this.shownYaw) > 0.0005 || Number.isNaN(this.shownYaw)) {
      this.shownYaw = north;
      this.card.style.transform = `translateX(${(50 - (north * 100) / SPAN).toFixed(2)}%)`;
    }
    while (this.marks.length < marks.length) this.marks.push(new Mark(this.element));
    for (let index = 0; index < this.marks.length; index++) {
      const mark = marks[index];
      if (mark) this.marks[index]!.show(mark, stripPosition(mark.xz, eye, yaw));
      else this.marks[index]!.hide();
    }
  }
}

/**
 * A mark's element and what it shows. Unchanged values are not written, because each write costs as much as a
 * change.
 */
class Mark {
  private readonly element = document.createElement('i');
  private kind: CompassMark['mark'] | null = null;
  private thousandths = -1;
  private hundredths = -1;

  constructor(parent: HTMLElement) {
    parent.append(this.element);
  }

  /** `share` is the position on the strip: 0 is its left end, 1 its right end. */
  show({ mark, a }: CompassMark, share: number): void {
    const { element } = this;
    if (mark !== this.kind) {
      element.className = `mark hud-${mark}`;
      element.style.display = '';
    }
    this.kind = mark;
    const thousandths = Math.round(share * 1000);
    // A mark at an end is shown whole.
    if (thousandths !== this.thousandths)
      element.style.left = `clamp(0.6em, ${thousandths / 10}%, 100% - 0.6em)`;
    this.thousandths = thousandths;
    const hundredths = Math.round(a * 100);
    if (hundredths !== this.hundredths) element.style.opacity = String(hundredths / 100);
    this.hundredths = hundredths;
  }

  hide(): void {
    if (this.kind !== null) this.element.style.display = 'none';
    this.kind = null;
  }
}

/** Range in metres within which fires are marked. The marks fade towards it. */
const FIRE_RANGE_M = 120;
/** Fires closer to each other than this, in metres, share one mark. */
const MERGE_DISTANCE_M = 20;
const firePool: { readonly xz: [number, number]; readonly mark: 'fire'; a: number }[] = [];
const scratch: CompassMark[] = [];

function isMarked(x: number, z: number): boolean {
  for (const { xz } of scratch) if (Math.hypot(x - xz[0], z - xz[1]) < MERGE_DISTANCE_M) return true;
  return false;
}

/** Returns the marks with those of nearby fires in front. The array is reused by the next call. */
export function addFireMarks(
  marks: readonly CompassMark[],
  fires: Iterable<Vec3> | null,
  eye: GroundPoint | null,
  radius = FIRE_RANGE_M,
): readonly CompassMark[] {
  if (!fires || !eye) return marks;
  let used = 0;
  scratch.length = 0;
  for (const [x, , z] of fires) {
    const distance = Math.hypot(x - eye[0], z - eye[1]);
    if (distance > radius || isMarked(x, z)) continue;
    firePool[used] ??= { xz: [0, 0], mark: 'fire', a: 0 };
    const record = firePool[used++]!;
    record.xz[0] = x;
    record.xz[1] = z;
    record.a = 1 - 0.75 * (distance / radius);
    scratch.push(record);
  }
  if (used === 0) return marks;
  scratch.push(...marks);
  return scratch;
}
