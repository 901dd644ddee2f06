/** Names above players' heads. Called once a frame; an element is written only if its values have changed. */

import type { Camera } from '../../render/types';
import { View } from '../../render/view';
import type { GuildBadge } from '../../rules/online/guilds/guild';
import type { Honours } from '../../rules/online/honours';
import { t } from '../../text/textManager';
import './online.css';

/** A player's name with their honours and guild. */
interface Named {
  readonly id: string;
  readonly name: string;
  readonly honours: Honours;
  readonly guild: GuildBadge | null;
}

/** A player's name as others read it. */
export const calledBy = ({ name, guild }: Pick<Named, 'name' | 'guild'>): string =>
  guild ? t('guilds.called', { name, tag: guild.tag }) : name;

interface Plate {
  readonly element: HTMLElement;
  name: string;
  guild: GuildBadge | null;
  /** Half its width, and its height, in pixels. */
  halfWidth: number;
  tall: number;
  honours: Honours | null;
  seen: boolean;
  /**
   * Whether the element is visible. It is kept when hidden, because the same players often return to view.
   */
  shows: boolean;
  /** Screen position in steps of 1 / STEPS_PER_PIXEL. */
  left: number;
  top: number;
  /** In hundredths. */
  opacity: number;
}

/** Metres above the head, and the distance from which a name fades. */
const HEIGHT_ABOVE_HEAD_M = 0.1;
const FADE_START_M = 28;
const FADE_LENGTH_M = 20;
/** Steps per pixel, and pixels by which a name may extend past the screen's edge. */
const [STEPS_PER_PIXEL, EDGE_PX] = [2, 150];
/** Parts of the HUD that names never cover, and frames between two measurements of them. */
const KEPT_FREE = '.hud .party, .hud .compass';
const MEASURE_INTERVAL_FRAMES = 30;

export class Nameplates {
  readonly #root = document.createElement('div');
  readonly #plates = new Map<string, Plate>();
  readonly #view = new View();
  /** Kept up to date by the observer: reading the size every frame would force a layout. */
  #width = 0;
  #height = 0;
  #taken: readonly DOMRect[] = [];
  #untilMeasure = 0;
  readonly #watcher = new ResizeObserver(([entry]) => {
    if (!entry) return;
    this.#width = entry.contentRect.width;
    this.#height = entry.contentRect.height;
  });

  constructor(private readonly stage: HTMLElement) {
    this.#root.className = 'skin nameplates';
    stage.append(this.#root);
    this.#watcher.observe(this.#root);
  }

  begin(camera: Camera): void {
    this.#view.set(camera, this.#width / Math.max(1, this.#height), 1000);
    for (const plate of this.#plates.values()) plate.seen = false;
    if (this.#plates.size > 0 && this.#untilMeasure-- <= 0) this.#measure();
  }

  #measure(): void {
    this.#untilMeasure = MEASURE_INTERVAL_FRAMES;
    this.#taken = [...this.stage.querySelectorAll(KEPT_FREE)].map((part) => part.getBoundingClientRect());
    for (const plate of this.#plates.values()) {
      plate.halfWidth = plate.element.offsetWidth / 2;
      plate.tall = plate.element.offsetHeight;
    }
  }

  #isCovering({ halfWidth, tall }: Plate, x: number, y: number): boolean {
    return this.#taken.some(
      ({ left, right, top, bottom }) =>
        x + halfWidth > left && x - halfWidth < right && y > top && y - tall < bottom,
    );
  }

  /** `x`, `y`, `z` is the top of the head in the scene; `away` is the distance in metres. */
  show(who: Named, x: number, y: number, z: number, away: number): void {
    const { matrix: m, eye } = this.#view;
    const dx = x - eye[0]!;
    const dy = y + HEIGHT_ABOVE_HEAD_M - eye[1]!;
    const dz = z - eye[2]!;
    const w = m[3]! * dx + m[7]! * dy + m[11]! * dz;
    if (w < 0.3 || this.#width === 0) return;
    const left = (0.5 + (m[0]! * dx + m[4]! * dy + m[8]! * dz) / w / 2) * this.#width;
    const top = (0.5 - (m[1]! * dx + m[5]! * dy + m[9]! * dz) / w / 2) * this.#height;
    if (left < -EDGE_PX || left > this.#width + EDGE_PX || top < 0 || top > this.#height + EDGE_PX) return;
    const plate = this.#plates.get(who.id) ?? this.#make(who.id);
    if (this.#isCovering(plate, left, top)) return;
    plate.seen = true;
    this.#write(plate, who, Math.round(left * STEPS_PER_PIXEL), Math.round(top * STEPS_PER_PIXEL), away);
  }

  #write(plate: Plate, { name, honours, guild }: Named, left: number, top: number, away: number): void {
    const { element } = plate;
    if (plate.name !== name || plate.guild !== guild) {
      plate.name = name;
      plate.guild = guild;
      element.textContent = calledBy({ name, guild });
      this.#untilMeasure = 0;
    }
    if (plate.honours !== honours) {
      plate.honours = honours;
      element.dataset['aura'] = honours.aura ?? '';
      element.dataset['title'] = honours.title ? t(`account.title.${honours.title}`) : '';
    }
    if (!plate.shows) {
      plate.shows = true;
      element.style.visibility = '';
    }
    if (plate.left !== left || plate.top !== top) {
      plate.left = left;
      plate.top = top;
      element.style.translate = `${left / STEPS_PER_PIXEL}px ${top / STEPS_PER_PIXEL}px`;
    }
    const opacity = Math.round(Math.min(1, 1 - (away - FADE_START_M) / FADE_LENGTH_M) * 100);
    if (plate.opacity === opacity) return;
    plate.opacity = opacity;
    element.style.opacity = `${opacity / 100}`;
  }

  end(): void {
    for (const plate of this.#plates.values()) {
      if (plate.seen || !plate.shows) continue;
      plate.shows = false;
      plate.element.style.visibility = 'hidden';
    }
  }

  /** Removes the name of a player who has left. */
  drop(id: string): void {
    this.#plates.get(id)?.element.remove();
    this.#plates.delete(id);
  }

  #make(id: string): Plate {
    const element = document.createElement('span');
    this.#root.append(element);
    const plate = {
      element,
      name: '',
      guild: null,
      halfWidth: 0,
      tall: 0,
      honours: null,
      seen: true,
      shows: true,
      left: NaN,
      top: NaN,
      opacity: NaN,
    };
    this.#plates.set(id, plate);
    return plate;
  }

  remove(): void {
    this.#watcher.disconnect();
    this.#root.remove();
  }
}
