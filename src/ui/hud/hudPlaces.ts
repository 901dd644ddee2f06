/**
 * Positions of the HUD's parts. Each is stored as an offset from its default place, in fractions of the
 * page's size.
 */

import { getPref, setPref, watchPref } from '../../systems/settings/uiPrefs';
import { t } from '../../text/textManager';
import { type HudPlacement, setHudPlacer } from './hudPlacer';

type OwnPiece = 'compass' | 'foe' | 'vials' | 'magic' | 'health' | 'fatigue' | 'effects' | 'party';
export type HudPiece = OwnPiece | HudPlacement['piece'];

/** Labels for parts that are usually hidden, shown while the player moves the parts. */
const PREVIEWS: Readonly<Record<HudPlacement['piece'], string>> = {
  helm: 'menu.hud.piece.helm',
  ship: 'menu.hud.preview.helm',
  saddle: 'menu.hud.preview.saddle',
};

type Offset = readonly [x: number, y: number];

const NO_OFFSET: Offset = [0, 0];

/** The stored value may be from an older version or edited by hand. */
function offsetOf(piece: string): Offset {
  const way = getPref('hudPlaces')[piece];
  return Array.isArray(way) && way.length === 2 && way.every(Number.isFinite)
    ? (way as unknown as Offset)
    : NO_OFFSET;
}

export class HudPlaces {
  private readonly pieces = new Map<HudPiece, HTMLElement>();
  private readonly stop: () => void;
  private readonly putAll = () => {
    for (const [piece, element] of this.pieces) put(element, offsetOf(piece));
  };
  /** Places all parts again when one changes its size: with the HUD's scale, or when it is shown. */
  private readonly sizes = new ResizeObserver(this.putAll);

  constructor(pieces: Readonly<Record<OwnPiece, HTMLElement>>) {
    for (const [piece, element] of Object.entries(pieces)) this.add(piece as HudPiece, element);
    this.stop = watchPref('hudPlaces', this.putAll);
    globalThis.addEventListener?.('resize', this.putAll);
    setHudPlacer(({ piece, element }) => {
      this.add(piece, element);
      put(element, offsetOf(piece));
    });
  }

  private add(piece: HudPiece, element: HTMLElement): void {
    this.pieces.set(piece, element);
    this.sizes.observe(element);
  }

  end(): void {
    this.stop();
    this.sizes.disconnect();
    globalThis.removeEventListener?.('resize', this.putAll);
    setHudPlacer(null);
  }

  /** Shows hidden parts while the player moves them. */
  preview(on: boolean): void {
    for (const [piece, text] of Object.entries(PREVIEWS)) {
      const element = this.pieces.get(piece as HudPiece);
      if (on && element) element.dataset['preview'] = t(text);
      else delete element?.dataset['preview'];
    }
  }

  /** The part at a point of the page. The bars are one part unless they are split. */
  at(x: number, y: number): HudPiece | undefined {
    const whole = getPref('splitBars') ? ['vials'] : ['magic', 'health', 'fatigue'];
    for (const [piece, element] of this.pieces) {
      const { left, right, top, bottom } = element.getBoundingClientRect();
      const hit = x >= left && x <= right && y >= top && y <= bottom && right > left;
      if (hit && !whole.includes(piece)) return piece;
    }
    return undefined;
  }

  /**
   * Starts to move a part. The returned function moves it by pixels and keeps it on the page; pass `drop` in
   * the last call to store the place.
   */
  grab(piece: HudPiece): (dx: number, dy: number, drop?: boolean) => void {
    const element = this.pieces.get(piece)!;
    const { left, right, top, bottom } = element.getBoundingClientRect();
    const [fromX, fromY] = offsetOf(piece);
    return (dx, dy, drop = false) => {
      const x = clamp(dx, -left, innerWidth - right);
      const y = clamp(dy, -top, innerHeight - bottom);
      const way: Offset = [fromX + x / innerWidth, fromY + y / innerHeight];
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

function put(element: HTMLElement, [x, y]: Offset): void {
  element.style.transform = x === 0 && y === 0 ? '' : `translate(${x * 100}vw, ${y * 100}vh)`;
  if (x === 0 && y === 0) return;
  // In a smaller window it could be beyond the edge.
  const { left, right, top, bottom } = element.getBoundingClientRect();
  const dx = clamp(0, -left, innerWidth - right);
  const dy = clamp(0, -top, innerHeight - bottom);
  if (dx !== 0 || dy !== 0) element.style.transform += ` translate(${dx}px, ${dy}px)`;
}
