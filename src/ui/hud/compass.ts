/** The compass strip: directions that slide by, and marks at the places that matter. */

import { DIRECTIONS, type Vec3 } from '../../core/units';
import { t } from '../words';

/** A point on the ground in metres: east, north. */
export type GroundPoint = readonly [x: number, z: number];

export interface CompassMark {
  readonly xz: GroundPoint;
  readonly mark: 'gate' | 'quest' | 'goal' | 'fire' | 'sd' | 'foe' | 'spot' | 'mate' | 'horse';
  /** Opacity. */
  readonly a: number;
}

/** How much of the horizon the strip shows. */
const SPAN = (Math.PI * 2) / 3;

/** Where a target lies on the strip, from 0 at its left end to 1. */
export function bearingShare(target: GroundPoint, eye: GroundPoint, yaw: number): number {
  const bearing = Math.atan2(target[0] - eye[0], target[1] - eye[1]) - yaw;
  const turn = Math.atan2(Math.sin(bearing), Math.cos(bearing));
  return Math.min(1, Math.max(0, 0.5 + turn / SPAN));
}

export class Compass {
  readonly element = document.createElement('div');
  private readonly card = document.createElement('div');
  private readonly letters: HTMLElement[] = [];
  private readonly marks: HTMLElement[] = [];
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
  spell(): void {
    for (const letter of this.letters) letter.textContent = t(`hud.compass.${letter.dataset['direction']}`);
  }

  update(yaw: number, eye: GroundPoint, marks: readonly CompassMark[]): void {
    const north = ((yaw % (Math.PI * 2)) + Math.PI * 2) % (Math.PI * 2);
    if (Math.abs(north - this.shownYaw) > 0.0005 || Number.isNaN(this.shownYaw)) {
      this.shownYaw = north;
      this.card.style.transform = `translateX(${(50 - (north * 100) / SPAN).toFixed(2)}%)`;
    }
    for (let index = 0; index < Math.max(marks.length, this.marks.length); index++) {
      placeMark(this.markElement(index), marks[index], eye, yaw);
    }
  }

  private markElement(index: number): HTMLElement {
    let element = this.marks[index];
    if (!element) {
      element = document.createElement('i');
      this.marks.push(element);
      this.element.append(element);
    }
    return element;
  }
}

function placeMark(element: HTMLElement, mark: CompassMark | undefined, eye: GroundPoint, yaw: number): void {
  if (!mark) {
    if (element.style.display !== 'none') element.style.display = 'none';
    return;
  }
  const { style } = element;
  const left = `${(bearingShare(mark.xz, eye, yaw) * 100).toFixed(1)}%`;
  const name = `mark hud-${mark.mark}`;
  if (element.className !== name) element.className = name;
  if (style.display !== '') style.display = '';
  if (style.left !== left) style.left = left;
  const opacity = mark.a.toFixed(2);
  if (style.opacity !== opacity) style.opacity = opacity;
}

/** Fires are marks as far as this, in metres, and fade towards it. */
const FIRE_RADIUS = 120;
const firePool: { readonly xz: [number, number]; readonly mark: 'fire'; a: number }[] = [];
const scratch: CompassMark[] = [];

/** The marks with those of near fires ahead of them. The answer is used again by the next call. */
export function addFireMarks(
  marks: readonly CompassMark[],
  fires: Iterable<Vec3> | null,
  eye: GroundPoint | null,
  radius = FIRE_RADIUS,
): readonly CompassMark[] {
  if (!fires || !eye) return marks;
  let used = 0;
  scratch.length = 0;
  for (const [x, , z] of fires) {
    const distance = Math.hypot(x - eye[0], z - eye[1]);
    if (distance > radius) continue;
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
