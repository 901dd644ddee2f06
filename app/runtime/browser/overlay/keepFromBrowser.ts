import { keysOf } from '../keys';

/** Blocks the browser's own keys in a page or dialog. `press` gets those of the shell. */
export function keepFromBrowser(view: Window, press: (keys: string) => void): void {
  const take = (event: KeyboardEvent) => {
    // Enter that is still held would also press the main button of the dialog that it has opened.
    if (event.repeat && event.key === 'Enter' && (event.target as Element).matches?.('button'))
      event.preventDefault();
    const keys = keysOf(event, view.document.pointerLockElement !== null);
    if (!keys) return;
    event.preventDefault();
    if (!keys.shell) return;
    // Otherwise the game would receive the Enter of Alt+Enter, and open the chat.
    event.stopImmediatePropagation();
    if (!event.repeat) press(keys.name);
  };
  view.addEventListener('keydown', take, true);
  // Ctrl and the mouse wheel would zoom the page permanently. Players hold Ctrl to sneak.
  const keepSize = (event: WheelEvent) => event.ctrlKey && event.preventDefault();
  view.addEventListener('wheel', keepSize, { capture: true, passive: false });
}
