/** Names over heads. Called once a frame; an element is written only when what it shows has changed. */

import type { Camera } from '../../render/types';
import { View } from '../../render/view';
import './online.css';

interface Plate {
  readonly element: HTMLElement;
  seen: boolean;
  shift: string;
}

/** Metres over the crown, and from which a name grows fainter. */
const OVER = 0.1;
const FAINT_FROM = 28;
const FAINT_OVER = 20;

export class Nameplates {
  readonly #root = document.createElement('div');
  readonly #plates = new Map<string, Plate>();
  readonly #view = new View();
  #width = 0;
  #height = 0;

  constructor(stage: HTMLElement) {
    this.#root.className = 'skin nameplates';
    stage.append(this.#root);
  }

  begin(camera: Camera, canvas: HTMLCanvasElement): void {
    this.#width = canvas.clientWidth;
    this.#height = canvas.clientHeight;
    this.#view.set(camera, this.#width / Math.max(1, this.#height), 1000);
    for (const plate of this.#plates.values()) plate.seen = false;
  }

  /** `x`, `y`, `z` is the crown of a head in the scene. */
  show(id: string, name: string, x: number, y: number, z: number, away: number): void {
    const { matrix: m, eye } = this.#view;
    const dx = x - eye[0]!;
    const dy = y + OVER - eye[1]!;
    const dz = z - eye[2]!;
    const w = m[3]! * dx + m[7]! * dy + m[11]! * dz;
    if (w < 0.3) return;
    const left = (0.5 + (m[0]! * dx + m[4]! * dy + m[8]! * dz) / w / 2) * this.#width;
    const top = (0.5 - (m[1]! * dx + m[5]! * dy + m[9]! * dz) / w / 2) * this.#height;
    const plate = this.#plates.get(id) ?? this.#make(id);
    plate.seen = true;
    if (plate.element.textContent !== name) plate.element.textContent = name;
    const shift = `${left.toFixed(1)}px ${top.toFixed(1)}px`;
    if (shift === plate.shift) return;
    plate.shift = shift;
    plate.element.style.translate = shift;
    plate.element.style.opacity = Math.min(1, 1 - (away - FAINT_FROM) / FAINT_OVER).toFixed(2);
  }

  end(): void {
    for (const [id, { element, seen }] of this.#plates) {
      if (seen) continue;
      element.remove();
      this.#plates.delete(id);
    }
  }

  #make(id: string): Plate {
    const element = document.createElement('span');
    this.#root.append(element);
    const plate = { element, seen: true, shift: '' };
    this.#plates.set(id, plate);
    return plate;
  }

  remove(): void {
    this.#root.remove();
  }
}
