/** A small map of nearby roads, shown during a journey: junctions, and places at the roads' ends. */

import { RoadDirectionBits } from '../../core/codes/roads';
import type { MapPixel } from '../../core/units';
import { t } from '../words';
import './junctionMap.css';

/**
 * Elements need this namespace to be rendered as SVG; `createElement` would make unknown HTML
 * elements.
 */
const SVG = 'http://www.w3.org/2000/svg';
/** Map pixels shown to each side of the player. */
const MAP_RADIUS = 4;

/**
 * Must also answer for positions outside the world: with the player at x = 2, the map asks for
 * columns from -2 to 6.
 */
export interface JunctionLand {
  /** Bit masks of the directions in which roads and tracks leave a map pixel. */
  roadsAt(x: number, y: number): { readonly roads: number; readonly tracks: number };
  placeAt(x: number, y: number): boolean;
}

/** Its look and its place, in fractions of the screen. */
export interface JunctionLook {
  readonly circular: boolean;
  readonly opaque: boolean;
  readonly background: string;
  readonly player: string;
  /** How its lines are smoothed. */
  readonly smooth: 'point' | 'bilinear' | 'trilinear';
  readonly x: number;
  readonly y: number;
  /**
   * A fraction of the viewport's height, used for both width and height, so the map stays square.
   */
  readonly size: number;
}

/**
 * Owns one SVG element, added to the stage at construction and taken out by `end`. In between,
 * `show` and `hide` may be called repeatedly, as they return early when nothing changes.
 */
export class JunctionMap {
  readonly #element = document.createElementNS(SVG, 'svg');
  /**
   * Key of the map pixel drawn at present, such as `12,34`. `hide` resets it, so the next `show`
   * draws again even at the same place.
   */
  #shown = '';

  constructor(stage: HTMLElement) {
    this.#element.setAttribute('class', 'junction-map');
    this.#element.setAttribute('role', 'img');
    // Gives `-4.5 -4.5 9 9`: one unit is one map pixel, and the player's pixel is centred on 0,0.
    this.#element.setAttribute(
      'viewBox',
      `${-MAP_RADIUS - 0.5} ${-MAP_RADIUS - 0.5} ${MAP_RADIUS * 2 + 1} ${MAP_RADIUS * 2 + 1}`,
    );
    this.#element.setAttribute('hidden', '');
    stage.append(this.#element);
  }

  /** Redraws the roads when the player has reached another map pixel. */
  show(here: MapPixel, land: JunctionLand, look: JunctionLook): void {
    const shown = `${here.x},${here.y}`;
    // Compares only the position, so a different `look` or `land` takes effect at the next map
    // pixel or after `hide`.
    if (shown === this.#shown) return;
    this.#shown = shown;
    const { style, classList } = this.#element;
    this.#element.removeAttribute('hidden');
    this.#element.setAttribute('aria-label', t('walk.junctions'));
    classList.toggle('circular', look.circular);
    classList.toggle('opaque', look.opaque);
    this.#element.dataset['smooth'] = look.smooth;
    style.setProperty('--ground', look.background);
    style.setProperty('--player', look.player);
    style.left = `${look.x * 100}%`;
    style.top = `${look.y * 100}%`;
    style.width = style.height = `${look.size * 100}vh`;
    const [roads, tracks]: [string[], string[]] = [[], []];
    const places: SVGElement[] = [];
    for (let y = -MAP_RADIUS; y <= MAP_RADIUS; y++) {
      for (let x = -MAP_RADIUS; x <= MAP_RADIUS; x++) {
        const masks = land.roadsAt(here.x + x, here.y + y);
        for (const { bit, dx, dy } of RoadDirectionBits) {
          // Reaches only halfway to the neighbour, whose own mask supplies the other half. At 1,0
          // a road with dx = 1 gives `M1 0l0.5 0`.
          const line = `M${x} ${y}l${dx / 2} ${dy / 2}`;
          // Where a road and a track leave in the same direction, only the road is drawn.
          if (masks.roads & bit) roads.push(line);
          else if (masks.tracks & bit) tracks.push(line);
        }
        if (land.placeAt(here.x + x, here.y + y)) places.push(dot('town', x, y, 0.2));
      }
    }
    // Later children cover earlier ones, so the player's dot comes last.
    this.#element.replaceChildren(
      path('road', roads),
      path('track', tracks),
      ...places,
      dot('here', 0, 0, 0.16),
    );
  }

  hide(): void {
    if (this.#shown === '') return;
    this.#shown = '';
    this.#element.setAttribute('hidden', '');
  }

  end(): void {
    this.#element.remove();
  }
}

/**
 * Joins all lines into a single element; an empty list gives an empty path, which draws nothing.
 */
function path(name: string, lines: readonly string[]): SVGElement {
  const element = document.createElementNS(SVG, 'path');
  element.setAttribute('class', name);
  element.setAttribute('d', lines.join(''));
  return element;
}

function dot(name: string, x: number, y: number, r: number): SVGElement {
  const element = document.createElementNS(SVG, 'circle');
  for (const [key, value] of Object.entries({ class: name, cx: x, cy: y, r }))
    element.setAttribute(key, String(value));
  return element;
}
