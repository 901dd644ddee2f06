/** Pieces of the HUD that a feature brings along, so that the player can move them like the others. */

export interface HudPlacement {
  readonly piece: 'helm' | 'ship' | 'saddle';
  readonly element: HTMLElement;
}

type Placer = (placement: HudPlacement) => void;
let placer: Placer | null = null;

/** Whoever places the HUD hears of every such piece; anything but a function ends that. */
export function setHudPlacer(callback: Placer | null): void {
  placer = typeof callback === 'function' ? callback : null;
}

/** A piece that cannot be placed stays where it is. */
export function placeHud(placement: HudPlacement): void {
  try {
    placer?.(placement);
  } catch (error) {
    console.warn('[hud] a piece could not be placed:', error);
  }
}
