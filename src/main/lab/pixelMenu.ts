/** A main menu in pixel art, as an alternative design to compare with. */

import '@fontsource/pixelify-sans/400.css';
import './pixelMenu.css';
import { reportLoaded } from '../../systems/pageReport';
import { paintPixelBackdrop } from './pixelBackdrop';

// The game itself does not use this font, so only the development server loads it.
if (import.meta.env.DEV) void import('@fontsource/jacquard-12/400.css');

/**
 * An entry with a `note` is shown disabled, with the note below it.
 */
const ENTRIES = [
  { label: 'Continue' },
  { label: 'New Game' },
  { label: 'Load' },
  { label: 'Settings' },
  { label: 'Mods', note: 'arrives with the mod arc' },
  { label: 'Credits' },
] as const;

function element(tag: string, text: string): HTMLElement {
  const made = document.createElement(tag);
  made.textContent = text;
  return made;
}

export async function show(stage: HTMLElement): Promise<void> {
  const menu = document.createElement('main');
  menu.className = 'pixel-menu';
  const canvas = document.createElement('canvas');
  const title = element('h1', 'CVO');
  title.append(element('small', 'Zuvuvu'));
  menu.append(canvas, title);
  for (const entry of ENTRIES) {
    const button = element('button', entry.label) as HTMLButtonElement;
    menu.append(button);
    if (!('note' in entry)) continue;
    button.disabled = true;
    const note = element('p', entry.note);
    note.className = 'note';
    menu.append(note);
  }
  const foot = document.createElement('footer');
  foot.append(element('span', 'build 2026-08-27 · pixel variant'), element('span', 'Enhanced'));
  menu.append(foot);
  stage.append(menu);

  // Collected once the menu is complete. Disabled entries are left out, so the arrow keys skip
  // 'Mods'.
  const buttons = [...menu.querySelectorAll<HTMLButtonElement>('button:enabled')];
  menu.addEventListener('keydown', ({ key }) => {
    const step = { ArrowDown: 1, ArrowUp: -1 }[key];
    if (!step) return;
    const at = buttons.indexOf(document.activeElement as HTMLButtonElement);
    // Adding the length keeps the index from going negative: up from the first of the 5 buttons
    // gives (0 - 1 + 5) % 5 = 4, which is 'Credits'.
    buttons[(at + step + buttons.length) % buttons.length]?.focus();
  });
  // Set explicitly, because the first entry must look selected even if the page has no keyboard focus.
  const choose = (button: HTMLElement | null | undefined) => {
    // Clears the mark everywhere first, so that no more than one entry has it.
    for (const other of buttons) other.removeAttribute('aria-current');
    button?.setAttribute('aria-current', 'true');
  };
  // `focusin` bubbles, unlike `focus`, so one listener on the menu notices every button, whether
  // reached by key or by mouse.
  menu.addEventListener('focusin', ({ target }) => choose(target as HTMLElement));
  buttons[0]?.focus();
  choose(buttons[0]);

  const paint = () => {
    // The picture has 3/8 of the window's size in each direction: a window 1280 wide gives 480
    // pixels. Setting the size also empties the canvas, so it has to be painted again each time.
    canvas.width = Math.ceil((innerWidth * 1.5) / 4);
    canvas.height = Math.ceil((innerHeight * 1.5) / 4);
    // The sizes are read back from the canvas, where they are whole numbers, because `ImageData`
    // demands exactly 4 bytes for each pixel of the given size.
    const picture = new ImageData(
      paintPixelBackdrop(canvas.width, canvas.height),
      canvas.width,
      canvas.height,
    );
    canvas.getContext('2d')?.putImageData(picture, 0, 0);
  };
  addEventListener('resize', paint);
  paint();
  await document.fonts.ready;
  reportLoaded();
}
