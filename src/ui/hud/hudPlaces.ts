/** Where the player wants the pieces of the HUD: each keeps its way from its usual place, in shares of the page. */

import { getPref, setPref, watchPref } from '../../systems/settings/uiPrefs';
import { t } from '../../text/textManager';
import { type HudPlacement, setHudPlacer } from './hudPlacer';

type OwnPiece = 'compass' | 'foe' | 'vials' | 'magic' | 'health' | 'fatigue' | 'effects' | 'party';
export type HudPiece = OwnPiece | HudPlacement['piece'];

/** What is seen only at times says what it is while the pieces are moved. */
const PREVIEWS: Readonly<Record<HudPlacement['piece'], string>> = {
  helm: 'menu.hud.piece.helm',
  ship: 'menu.hud.preview.helm',
  saddle: 'menu.hud.preview.saddle',
};

type Way = readonly [x: number, y: number];

const HOME: Way = [0, 0];

/** What is stored may be of an older build, or written by hand. */
function wayOf(piece: string): Way {
  const way = getPref('hudPlaces')[piece];
  return Array.isArray(way) && way.length === 2 && way.every(Number.isFinite)
    ? (way as unknown as Way)
    : HOME;
}

export class HudPlaces {
  private readonly pieces = new Map<HudPiece, HTMLElement>();
  private readonly stop: () => void;

  constructor(pieces: Readonly<Record<OwnPiece, HTMLElement>>) {
    for (const [piece, element] of Object.entries(pieces)) this.pieces.set(piece as HudPiece, element);
    this.stop = watchPref('hudPlaces', () => {
      for (const [piece, element] of this.pieces) put(element, wayOf(piece));
    });
    setHudPlacer(({ piece, element }) => {
      this.pieces.set(piece, element);
      put(element, wayOf(piece));
    });
  }

  end(): void {
    this.stop();
    setHudPlacer(null);
  }

  /** Shows what is hidden just now, for as long as the player moves the pieces. */
  preview(on: boolean): void {
    for (const [piece, text] of Object.entries(PREVIEWS)) {
      const element = this.pieces.get(piece as HudPiece);
      if (on && element) element.dataset['preview'] = t(text);
      else delete element?.dataset['preview'];
    }
  }

  /** The piece at a point of the page; the bars are one piece unless they move separately. */
  at(x: number, y: number): HudPiece | undefined {
    const whole = getPref('splitBars') ? ['vials'] : ['magic', 'health', 'fatigue'];
    for (const [piece, element] of this.pieces) {
      const { left, right, top, bottom } = element.getBoundingClientRect();
      const hit = x >= left && x <= right && y >= top && y <= bottom && right > left;
      if (hit && !whole.includes(piece)) return piece;
    }
    return undefined;
  }

  /** Takes a piece along; the answer moves it by so many pixels, never off the page, and the last call stores it. */
  grab(piece: HudPiece): (dx: number, dy: number, drop?: boolean) => void {
    const element = this.pieces.get(piece)!;
    const { left, right, top, bottom } = element.getBoundingClientRect();
    const [fromX, fromY] = wayOf(piece);
    return (dx, dy, drop = false) => {
      const x = clamp(dx, -left, innerWidth - right);
      const y = clamp(dy, -top, innerHeight - bottom);
      const way: Way = [fromX + x / innerWidth, fromY + y / innerHeight];
      put(element, way);
      if (drop) setPref('hudPlaces', { ...getPref('hudPlaces'), [piece]: way });
    };
  }

  putBack(piece: HudPiece): void {
    const { [piece]: _, ...others } = getPref('hudPlaces');
    setPref('hudPlaces', others);
  }
}

const clamp = (value: number, min: number, max: number): number => Math.max(min, Math.min(max, value));

function put(element: HTMLElement, [x, y]: Way): void {
  element.style.transform = x === 0 && y === 0 ? '' : `translate(${x * 100}vw, ${y * 100}vh)`;
}
