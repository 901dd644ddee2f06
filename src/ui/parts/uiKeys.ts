/** Keyboard, pad and mouse on the controls of windows and menus: one focus for all three. */

import { input } from '../../systems/input/input';
import { attachMenuPad, type Direction, domDoorUi, nextFocus } from '../menu/menuPad';

const ARROWS: Readonly<Record<string, Direction>> = {
  ArrowUp: 'up',
  ArrowDown: 'down',
  ArrowLeft: 'left',
  ArrowRight: 'right',
};
const SHOULDERS = { left: 4, right: 5 } as const;

type Step = (direction: 1 | -1) => void;

const backs: (() => void)[] = [];
const tabSteps: Step[] = [];

function pushed<Entry>(list: Entry[], entry: Entry): () => void {
  list.push(entry);
  return () => {
    const at = list.lastIndexOf(entry);
    if (at >= 0) list.splice(at, 1);
  };
}

/** What Escape and the pad's B do, until the answer is called; the latest one counts. */
export const onBack = (back: () => void): (() => void) => pushed(backs, back);

/** What Page Up, Page Down and the pad's shoulder buttons do, until the answer is called. */
export const onTabStep = (step: Step): (() => void) => pushed(tabSteps, step);

let attached = false;

/** Called by whatever puts controls on the page; only the first call does anything. */
export function attachUiKeys(): void {
  if (attached) return;
  attached = true;
  const ui = domDoorUi(document);
  window.addEventListener('keydown', (event) => {
    if (event.isTrusted) input.use('keys');
    if (input.playing || event.defaultPrevented || event.altKey || event.ctrlKey || event.metaKey) return;
    const target = event.target as HTMLElement;
    const writes = target.matches?.('input:not([type=range]), textarea');
    const direction = ARROWS[event.code];
    const sideways = direction === 'left' || direction === 'right';
    if (event.code === 'Escape' && backs.length > 0) backs[backs.length - 1]!();
    else if (event.code === 'PageUp' && tabSteps.length > 0) tabSteps[tabSteps.length - 1]!(-1);
    else if (event.code === 'PageDown' && tabSteps.length > 0) tabSteps[tabSteps.length - 1]!(1);
    else if (direction && !(sideways && (writes || target.matches?.('[type=range]')))) walk(direction);
    else return;
    event.preventDefault();
  });
  // The one light follows the mouse, unless the player is writing.
  window.addEventListener('pointermove', (event) => {
    if (input.playing || event.pointerType === 'touch' || (event.movementX === 0 && event.movementY === 0))
      return;
    input.use('keys');
    if (document.activeElement?.matches('input:not([type=range]), textarea') || event.buttons !== 0) return;
    const control = (event.target as Element).closest?.<HTMLElement>('.choosable');
    const focusable = control?.matches('button, a, [tabindex]') ? control : control?.querySelector('input');
    if (focusable && focusable !== document.activeElement) focusable.focus({ preventScroll: true });
  });
  attachMenuPad({ focusStyle: false, getPads: () => (input.playing ? [] : navigator.getGamepads()) });
  watchPads();

  function walk(direction: Direction): void {
    const candidates = ui.candidates();
    const from = candidates.find(({ control }) => control === document.activeElement);
    const to = from ? nextFocus(from.rect, candidates, direction) : candidates[0];
    if (to) ui.focus(to.control);
  }
}

/** Beside the walk over the controls: the shoulder buttons turn tabs, and prompts show the pad's buttons. */
function watchPads(): void {
  let before = 0;
  const look = () => {
    requestAnimationFrame(look);
    if (input.playing) return;
    const pad = navigator.getGamepads().find((found) => found?.connected);
    if (pad?.buttons.some(({ pressed }) => pressed)) input.use('pad');
    const now = pad?.buttons[SHOULDERS.left]?.pressed ? -1 : pad?.buttons[SHOULDERS.right]?.pressed ? 1 : 0;
    if (now !== 0 && now !== before) tabSteps[tabSteps.length - 1]?.(now);
    before = now;
  };
  look();
}
