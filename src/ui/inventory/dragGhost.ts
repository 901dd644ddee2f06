/** Dragging an item: its picture follows the pointer, with a label that says what dropping it would do. */

/** Minimum distance from the screen's edges in pixels. */
const SIDE_MARGIN_PX = 40;
const BOTTOM_MARGIN_PX = 16;
/** Raised above the finger, which would cover it. */
const TOUCH_LIFT_PX = 56;
/** Pixels that the pointer may move during a click. */
const CLICK_SLOP_PX = 6;

/** The position of the dragged picture for a pointer. A screen size of 0 means no limits. */
export function ghostPosition(
  x: number,
  y: number,
  { width, height }: { readonly width: number; readonly height: number },
  touch = false,
): { readonly left: number; readonly top: number } {
  const lifted = touch ? y - TOUCH_LIFT_PX : y;
  return {
    left: width > 0 ? Math.max(SIDE_MARGIN_PX, Math.min(width - SIDE_MARGIN_PX, x)) : x,
    top: height > 0 ? Math.max(SIDE_MARGIN_PX, Math.min(height - BOTTOM_MARGIN_PX, lifted)) : lifted,
  };
}

export interface DragHandlers {
  /** What dropping on a zone would do: null if it would be refused, undefined if nothing happens there. */
  actionAt(zone: string | undefined): string | null | undefined;
  drop(zone: string | undefined): void;
}

/** Follows the pointer from pressing an item to releasing it. */
export function beginDrag(press: PointerEvent, { actionAt, drop }: DragHandlers): void {
  if (press.button !== 0) return;
  const picture = (press.currentTarget as Element).querySelector('canvas');
  const stop = new AbortController();
  const { signal } = stop;
  let ghost: HTMLElement | undefined;
  let label: HTMLElement | undefined;
  const zoneAt = ({ clientX, clientY }: PointerEvent) =>
    document.elementFromPoint(clientX, clientY)?.closest<HTMLElement>('[data-drop]')?.dataset['drop'];

  const lift = () => {
    ghost = document.createElement('div');
    ghost.className = 'skin drag-ghost';
    label = document.createElement('span');
    if (picture) {
      const copy = picture.cloneNode() as HTMLCanvasElement;
      copy.getContext('2d')?.drawImage(picture, 0, 0);
      ghost.append(copy);
    }
    ghost.append(label);
    document.body.append(ghost);
  };
  const move = (event: PointerEvent) => {
    const far = Math.hypot(event.clientX - press.clientX, event.clientY - press.clientY);
    if (!ghost && far < CLICK_SLOP_PX) return;
    if (!ghost) lift();
    const size = { width: innerWidth, height: innerHeight };
    const { left, top } = ghostPosition(event.clientX, event.clientY, size, event.pointerType === 'touch');
    const action = actionAt(zoneAt(event));
    ghost!.style.translate = `${left}px ${top}px`;
    ghost!.classList.toggle('refused', action === null);
    label!.textContent = action ?? '';
    label!.hidden = !action;
  };
  const end = (event: PointerEvent) => {
    stop.abort();
    if (!ghost) return;
    ghost.remove();
    // Keeps the release from clicking the element under the pointer.
    const swallow = (click: Event) => click.stopImmediatePropagation();
    window.addEventListener('click', swallow, { capture: true, once: true });
    setTimeout(() => window.removeEventListener('click', swallow, { capture: true }));
    if (event.type === 'pointerup') drop(zoneAt(event));
  };
  window.addEventListener('pointermove', move, { signal });
  window.addEventListener('pointerup', end, { signal });
  window.addEventListener('pointercancel', end, { signal });
}
