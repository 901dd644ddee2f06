/**
 * Draws the view that the shell sends, and reports the buttons' actions. It keeps no state but what is drawn.
 */

import { showNightScene } from '../../src/ui/menu/nightScene';
import { attachMenuPad } from '../../src/ui/parts/pad/menuPad';
import type { CorvelLauncher } from '../bridge/launcher';
import type { Action, FoundEntry, LauncherView, SetupCard } from '../lib/launcherView';
import { make } from '../runtime/browser/overlay/make';
import { notesBlock } from './notes';
import { showSheet } from './sheet';

declare const corvelLauncher: CorvelLauncher;

/**
 * Throws on a missing id, so a mismatch between the page and this script shows at once. The type
 * parameter is only a cast: the element's real kind is not checked.
 */
function element<T extends HTMLElement = HTMLElement>(id: string): T {
  const found = document.getElementById(id);
  if (!found) throw new Error(`The page has no "${id}".`);
  return found as T;
}

const play = element<HTMLButtonElement>('play');

/**
 * The drawn value of each region. Unchanged regions are not rebuilt: a button that is replaced during a click
 * loses it.
 */
const drawn = new Map<string, string>();

/**
 * Compares by JSON text and records the new value in the same step. So ask once per region and
 * paint, and draw whenever it returns true: a second call with the same value returns false.
 */
function changed(region: string, value: unknown): boolean {
  const text = JSON.stringify(value);
  if (drawn.get(region) === text) return false;
  drawn.set(region, text);
  return true;
}

/** Sets the text only if it differs, because screen readers announce a replaced text again. */
function say(id: string, text: string): void {
  const target = element(id);
  if (target.textContent !== text) target.textContent = text;
}

function actionButton({ id, arg, label, primary }: Action, look = ''): HTMLButtonElement {
  const button = make(
    document,
    'button',
    { type: 'button', class: `${look} ${primary ? 'primary' : ''}`.trim() },
    label,
  );
  // The button carries no `data-action`, so the click listener on the document does not report the
  // same click a second time.
  button.addEventListener('click', () => corvelLauncher.act(id, arg));
  return button;
}

/**
 * A long path is cut at its start, because the end says more. The direction marks keep its slashes in order.
 */
function pathLine(path: string): HTMLElement {
  return make(document, 'span', { class: 'path', title: path }, `\u200e${path}\u200e`);
}

function foundRow({ index, dir, from, primary }: FoundEntry): HTMLElement {
  const label = words['Use these files'] ?? '';
  const attributes = { type: 'button', class: primary ? 'small primary' : 'small' };
  // The rows share one visible label, so the accessible name adds the origin and the folder to
  // tell them apart.
  const button = make(
    document,
    'button',
    { ...attributes, 'aria-label': `${label} - ${from}: ${dir}` },
    label,
  );
  // Reports the entry's own index and not its path, so the shell has to match it to the list it
  // sent.
  button.addEventListener('click', () => corvelLauncher.act('use-found', index));
  const where = make(document, 'div', { class: 'where' }, make(document, 'span', {}, from), pathLine(dir));
  return make(document, 'li', {}, where, button);
}

function paintSetup(card: SetupCard): void {
  element('setup-title').textContent = card.title;
  element('setup-detail').textContent = card.detail;
  const found = element('found');
  found.replaceChildren(...card.found.map(foundRow));
  found.hidden = card.found.length === 0;
  // The arrow function passes only the action on. Given directly to `map`, `actionButton` would
  // receive the position as `look`.
  element('setup-actions').replaceChildren(...card.actions.map((action) => actionButton(action)));
}

/** Focuses the main button, so that Enter presses it: the card's, or Play. */
function placeFocus(view: LauncherView): void {
  // The setup key holds the whole card, so a new card moves the focus again. Otherwise only a
  // change of Play's state counts, so the many repaints during a download leave the focus where
  // the player put it.
  const key = view.panel === 'setup' ? ['setup', view.setup] : ['play', view.play.enabled];
  if (!changed('focus', key)) return;
  if (view.panel === 'setup') {
    document.querySelector<HTMLElement>('#setup .primary')?.focus({ preventScroll: true });
    return;
  }
  const active = document.activeElement;
  // Play takes the focus only when nobody else is using it: nothing is focused, or the focused
  // element has become disabled or hidden.
  const idle =
    !active || active === document.body || active.matches(':disabled') || !active.checkVisibility();
  if (view.play.enabled && idle) play.focus({ preventScroll: true });
}

/**
 * Shared by the drawing functions. `foundRow` reads it, so `paint` replaces it before it draws any
 * region.
 */
let words: Readonly<Record<string, string>> = {};

/** Fills in the page's fixed texts. */
function paintWords(language: string): void {
  document.documentElement.lang = language;
  for (const element of document.querySelectorAll<HTMLElement>('[data-word]')) {
    const word = element.dataset['word'] ?? '';
    // A missing translation falls back to the key, which is the English wording. A missing label
    // becomes null instead, which removes the attribute.
    element.textContent = words[word] ?? word;
  }
  for (const element of document.querySelectorAll<HTMLElement>('[data-label]'))
    element.ariaLabel = words[element.dataset['label'] ?? ''] ?? null;
}

/**
 * Runs for each view received, and expects the complete state, not a difference. Cheap properties
 * are set on each run, while regions with buttons or lists are rebuilt only after `changed`
 * agrees. The words come first because the regions use them, and the focus last because its target
 * must already exist and be visible.
 */
function paint(view: LauncherView, pageWords: typeof words, language: string): void {
  words = pageWords;
  if (changed('words', [language, words])) paintWords(language);
  document.body.classList.toggle('busy', view.busy);
  document.body.dataset['panel'] = view.panel;
  say('version', view.version);
  say('status', view.status);
  say('detail', view.detail);

  element('progress').hidden = view.progress === null;
  if (view.progress) {
    const { percent, label } = view.progress;
    const bar = element('bar');
    // Assistive technology gets a whole number, while the bar keeps the exact width: 41.6 is
    // announced as 42 and drawn at 41.6%.
    bar.setAttribute('aria-valuenow', String(Math.round(percent)));
    bar.setAttribute('aria-valuetext', label);
    (bar.firstElementChild as HTMLElement).style.width = `${percent}%`;
    say('progress-label', label);
  }
  if (changed('status-actions', view.statusActions)) {
    element('status-actions').replaceChildren(...view.statusActions.map((action) => actionButton(action)));
  }
  play.disabled = !view.play.enabled;
  say('play', view.play.label);

  element('news').hidden = view.panel !== 'news';
  element('setup').hidden = view.panel !== 'setup';
  if (view.setup && changed('setup', view.setup)) paintSetup(view.setup);
  if (changed('news', view.news)) {
    element('feed').replaceChildren(...view.news.items.map((entry) => notesBlock(entry, words)));
    element('news-note').textContent = view.news.note;
    element('news-note').hidden = view.news.note === '';
  }
  const { files, checkOnLaunch } = view.options;
  if (changed('files', files)) {
    // Without a path the note takes its place as plain text.
    element('files').replaceChildren(files.path === '' ? files.note : pathLine(files.path));
    element('change-files').textContent = files.label;
    element('own-province').hidden = !files.province;
  }
  // Null means that the choice does not apply, so its row is hidden. False still shows it,
  // unticked.
  element('updates').hidden = checkOnLaunch === null;
  const check = element<HTMLInputElement>('check-on-launch');
  if (checkOnLaunch !== null && check.checked !== checkOnLaunch) check.checked = checkOnLaunch;
  for (const link of document.querySelectorAll<HTMLElement>('[data-link]')) {
    link.hidden = !view.links.includes(link.dataset['link'] ?? '');
  }
  placeFocus(view);
}

// One listener serves the page's fixed buttons and links. `closest` also finds them when the click
// lands on a child, such as an icon. An element with both attributes reports both actions.
document.addEventListener('click', (event) => {
  const target = event.target as Element;
  const action = target.closest<HTMLElement>('[data-action]');
  if (action && !action.matches(':disabled')) corvelLauncher.act(action.dataset['action'] ?? '');
  const link = target.closest<HTMLElement>('[data-link]');
  if (link) corvelLauncher.act('open', link.dataset['link']);
});
element('check-on-launch').addEventListener('change', (event) => {
  corvelLauncher.act('set-update-check', (event.target as HTMLInputElement).checked);
});

// Focusable, so that the keyboard can scroll the notes.
element('feed').tabIndex = 0;
const reducedMotion = matchMedia('(prefers-reduced-motion: reduce)');
/**
 * A function rather than a value, so that a changed motion setting or a hidden page counts the
 * next time it is called.
 */
const still = () => reducedMotion.matches || document.hidden;
// Places the town above Play, and the traveller beside it.
showNightScene(element<HTMLCanvasElement>('sky'), still, { town: 0.795, traveller: 0.945 });
showSheet(element<HTMLCanvasElement>('sheet'));
// Registering also requests the first view, so this comes after everything that `paint` uses has
// been set up.
corvelLauncher.onView(paint);
attachMenuPad({ focusStyle: false });
