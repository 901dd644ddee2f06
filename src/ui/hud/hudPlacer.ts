/** HUD parts that belong to a feature and can be moved like the built-in ones. */

export interface HudPlacement {
  readonly piece: 'helm' | 'ship' | 'saddle';
  readonly element: HTMLElement;
}

type Placer = (placement: HudPlacement) => void;
let placer: Placer | null = null;

/** Sets the callback for every such part. Anything but a function removes it. */
export function setHudPlacer(callback: Placer | null): void {
  placer = typeof callback === 'function' ? callback : null;
}

/** Passes a part to the HUD. If it cannot be placed, it stays where it is. */
export function placeHud(placement: HudPlacement): void {
  try {
    placer?.(placement);
  } catch (error) {
    console.warn('[hud] a piece could not be placed:', error);
  }
}
