/**
 * Keys that a browser window would handle itself. The game uses Ctrl for running and sneaking, so Ctrl+W must
 * not close the window. Some keys belong to the shell's menu.
 */

interface KeyPress {
  readonly code: string;
  readonly ctrlKey: boolean;
  readonly metaKey: boolean;
  readonly altKey: boolean;
  readonly shiftKey: boolean;
}

/** Opens the shell's menu over the game. */
export const MENU_KEY = 'F10';

const SHELL_KEYS = new Set([MENU_KEY, 'CmdOrCtrl+R', 'Alt+Enter']);

const BROWSER_KEYS = new Set([
  ...['W', 'N', 'T', 'P', 'S', 'O', 'F', 'G', 'H', 'J', 'D', 'U', 'L', 'E', 'K'].map(
    (key) => `CmdOrCtrl+${key}`,
  ),
  ...['W', 'N', 'T', 'R', 'B', 'O', 'Q', 'P', 'I', 'J', 'C', 'Delete'].map((key) => `CmdOrCtrl+Shift+${key}`),
  // Ctrl+0 is not blocked: it resets the page's zoom.
  ...['Equal', 'Minus', 'NumpadAdd', 'NumpadSubtract', 'F4', 'F5', 'Tab'].map((key) => `CmdOrCtrl+${key}`),
  ...['ArrowLeft', 'ArrowRight', 'Home', 'D', 'F', 'E'].map((key) => `Alt+${key}`),
  ...['F1', 'F3', 'F5', 'F6', 'F7', 'F11', 'F12'],
]);

/**
 * Null for keys that the browser passes to the page anyway. While the game holds the pointer, Ctrl+R belongs
 * to the game: with the default keys it means resting while sneaking.
 */
export function keysOf(
  press: KeyPress,
  holdsPointer: boolean,
): { readonly name: string; readonly shell: boolean } | null {
  const key = press.code.replace(/^Key/, '').replace('NumpadEnter', 'Enter');
  const held = [
    ...(press.ctrlKey || press.metaKey ? ['CmdOrCtrl'] : []),
    ...(press.altKey ? ['Alt'] : []),
    ...(press.shiftKey ? ['Shift'] : []),
  ];
  const name = [...held, key].join('+');
  if (SHELL_KEYS.has(name)) return { name, shell: !(holdsPointer && name === 'CmdOrCtrl+R') };
  return BROWSER_KEYS.has(name) ? { name, shell: false } : null;
}
