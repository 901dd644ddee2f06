/** The gathering minigame around the crosshair. Angles are converted to screen positions. */

import type { Mark, MiniGameView } from '../../rules/crafts/minigames/minigame';
import { readBindings } from '../../systems/input/bindings';
import { buttonText } from '../../systems/input/controlsConfig';
import { input } from '../../systems/input/input';
import { keyOf } from '../../systems/input/keyOf';
import { t } from '../words';
import './reticle.css';

/**
 * SVG elements have to be created in this namespace, or the browser does not draw them as shapes.
 */
const SVG = 'http://www.w3.org/2000/svg';
/**
 * `whole` is the circle's circumference, about 339.3, from which the length of the drawn arc is
 * taken.
 */
const PROGRESS = { radius: 54, whole: Math.PI * 2 * 54 };
/** The vertical gauge beside the crosshair, in pixels. */
const BAND = { left: 90, wide: 18, high: 180 };

/** Pixels per degree at the centre of the view. */
const degreeOf = (height: number, fieldOfView: number): number =>
  (height / 2 / Math.tan(fieldOfView / 2)) * Math.tan(Math.PI / 180);

/** The displayed name of the key for "use". */
export function nameOfUseKey(): string {
  if (input.device !== 'keys') return keyOf('activate');
  const { primary, secondary } = readBindings().activate;
  // The second binding is preferred where there is one. With neither set, a general word for the
  // key stands in.
  const code = secondary ?? primary;
  return code ? buttonText(code, true) : t('prof.reticle.useKey');
}

/**
 * Both in degrees, positive to the right and upwards.
 */
type Look = readonly [right: number, up: number];

/**
 * Attached to the stage and hidden from the start. `show` may then be called as often as needed,
 * with null to hide it, and `end` takes the element off the page.
 */
export class ReticleHand {
  readonly #element = document.createElement('div');
  readonly #marks = document.createElementNS(SVG, 'svg');
  readonly #words = document.createElement('p');

  constructor(private readonly stage: HTMLElement) {
    this.#element.className = 'skin reticle-hand';
    this.#element.hidden = true;
    this.#words.setAttribute('role', 'status');
    this.#element.append(this.#marks, this.#words);
    stage.append(this.#element);
  }

  /**
   * `look` is the view direction in degrees from the centre of the target, so that marks on the target stay
   * in place.
   */
  show(view: MiniGameView | null, fieldOfView = 1, look: Look = [0, 0]): void {
    this.#element.hidden = view === null;
    if (!view) return;
    const key = nameOfUseKey();
    const say = (word: string) => t(`prof.reticle.${word}`, { key, ...view.numbers });
    const line = view.also ? `${say(view.say)} · ${say(view.also)}` : say(view.say);
    // A status region is read out when its text changes, so the same line is not written again.
    if (this.#words.textContent !== line) this.#words.textContent = line;
    const { clientWidth: width, clientHeight: height } = this.stage;
    // Puts the origin at the centre, where the crosshair is. A stage of 800 by 600 gives "-400
    // -300 800 600".
    this.#marks.setAttribute('viewBox', `${-width / 2} ${-height / 2} ${width} ${height}`);
    // The field of view is vertical and in radians. At a height of 1000 and a right angle, 500 /
    // tan 45° * tan 1° gives about 8.7 pixels per degree.
    const degree = degreeOf(height, fieldOfView);
    // The marks are rebuilt on each call, so none keeps any state. Later ones lie on top.
    this.#marks.replaceChildren(...view.marks.flatMap((mark) => drawMark(mark, degree, look)));
  }

  end(): void {
    this.#element.remove();
  }
}

function shape(name: string, className: string, attributes: Readonly<Record<string, number>>): SVGElement {
  const element = document.createElementNS(SVG, name);
  // Set as an attribute because `className` of an SVG element is not a plain string.
  element.setAttribute('class', className);
  for (const [key, value] of Object.entries(attributes)) element.setAttribute(key, value.toFixed(1));
  return element;
}

/** A glint: a four-pointed star, because a round mark could be mistaken for the crosshair. */
function star(x: number, y: number, isLit: boolean): SVGElement {
  const element = shape('path', isLit ? 'glint lit' : 'glint', {});
  const [long, short] = isLit ? [26, 6] : [20, 4];
  // Eight points 45 degrees apart, clockwise from the top, far and near by turns. The even ones
  // become the four tips.
  const points = Array.from({ length: 8 }, (_, point) => {
    const far = point % 2 === 0 ? long : short;
    const turn = (point * Math.PI) / 4;
    return `${(x + Math.sin(turn) * far).toFixed(1)} ${(y - Math.cos(turn) * far).toFixed(1)}`;
  });
  element.setAttribute('d', `M${points.join('L')}z`);
  return element;
}

function drawMark(mark: Mark, degree: number, [aside, above]: Look): readonly SVGElement[] {
  const xOf = (right: number) => (right - aside) * degree;
  // Screen y grows downwards, hence the reversed difference. At 10 pixels per degree, a mark 4 up
  // seen from 1 up lands at -30, above the centre.
  const yOf = (up: number) => (above - up) * degree;
  switch (mark.shape) {
    case 'ring':
    case 'notch':
      // No centre is set, so these stay around the crosshair wherever the player looks.
      return [shape('circle', mark.shape, { r: mark.size * degree })];
    case 'glint': {
      return [star(xOf(mark.right), yOf(mark.up), mark.lit)];
    }
    case 'cut': {
      const [x1, y1] = [xOf(mark.from[0]), yOf(mark.from[1])];
      const [x2, y2] = [xOf(mark.to[0]), yOf(mark.to[1])];
      // The point reached: from -50 to 50 with 0.25 done, x is -25.
      const [x, y] = [x1 + (x2 - x1) * mark.done, y1 + (y2 - y1) * mark.done];
      return [
        shape('line', 'notch', { x1, y1, x2, y2 }),
        shape('line', 'done', { x1, y1, x2: x, y2: y }),
        shape('circle', 'glint', { cx: x, cy: y, r: 6 }),
      ];
    }
    case 'progress': {
      const arc = shape('circle', 'done', { r: PROGRESS.radius });
      // One dash followed by a gap longer than the circumference, so the dash does not repeat. A
      // share of 0.5 draws 169.6.
      arc.setAttribute('stroke-dasharray', `${(PROGRESS.whole * mark.share).toFixed(1)} 999`);
      // A circle's outline starts at the right; the turn moves the start to the top.
      arc.setAttribute('transform', 'rotate(-90)');
      return [arc];
    }
    case 'band': {
      const { left: x, wide: width, high } = BAND;
      // Share 0 is the bottom at 90, share 1 the top at -90. A rectangle is placed by its upper
      // edge, so the band starts at `to`: from 0.25 to 0.5 it begins at 0 and is 45 high.
      const at = (share: number) => high / 2 - share * high;
      return [
        shape('rect', 'frame', { x, y: at(1), width, height: high }),
        shape('rect', 'band', { x, y: at(mark.to), width, height: at(mark.from) - at(mark.to) }),
        shape('line', 'weight', { x1: x - 5, x2: x + width + 5, y1: at(mark.weight), y2: at(mark.weight) }),
      ];
    }
  }
}
