/**
 * The title screen before the main menu. A key or click starts the animation, and another one skips to the
 * menu.
 */

import { getPref } from '../../systems/settings/uiPrefs';
import { anyWindowOpen } from '../parts/windowStack';
import { reducedMotion } from '../skin/enhancedStyle';
import { t } from '../words';

/** Length of the animation in milliseconds. */
const ANIMATION_MS = 5200;

export type IntroPhase = 'preparing' | 'ready' | 'opening' | 'menu';

let end: (() => void) | undefined;

/** Removes the title and shows the menu. Further calls do nothing. */
export function endIntro(): void {
  end?.();
}

/**
 * Shows the title over the menu, which is disabled until the title is gone. Resolves when the menu is usable.
 */
export function showIntro(menu: HTMLElement): Promise<void> {
  if (getPref('skipStartVideo')) return Promise.resolve();
  const screen = document.createElement('section');
  screen.className = 'intro';
  screen.setAttribute('aria-label', t('menu.intro.aria'));
  const line = document.createElement('p');
  const skip = document.createElement('button');
  skip.type = 'button';
  skip.textContent = t('menu.intro.skip');
  screen.append(line, skip);
  menu.append(screen);

  const stop = new AbortController();
  const { signal } = stop;
  let timer: ReturnType<typeof setTimeout> | undefined;
  const enter = (phase: IntroPhase) => {
    menu.dataset['intro'] = phase;
  };
  const front = menu.querySelector<HTMLElement>('.front');
  if (front) front.inert = true;

  return new Promise((done) => {
    end = () => {
      end = undefined;
      clearTimeout(timer);
      stop.abort();
      screen.remove();
      enter('menu');
      if (front) front.inert = false;
      const first = front?.querySelector<HTMLElement>('[data-first], button:not(:disabled)');
      first?.focus({ preventScroll: true });
      done();
    };
    const go = (event: Event) => {
      // A window is open, for example after a file was dropped: it gets the keys.
      if (anyWindowOpen()) return;
      event.preventDefault();
      event.stopImmediatePropagation();
      const skips = event instanceof KeyboardEvent ? event.code === 'Escape' : event.target === skip;
      if (menu.dataset['intro'] !== 'ready' || skips || reducedMotion()) {
        endIntro();
        return;
      }
      enter('opening');
      line.textContent = t('menu.intro.opening');
      timer = setTimeout(endIntro, ANIMATION_MS);
    };
    enter('preparing');
    line.textContent = t('menu.intro.preparing');
    void document.fonts.ready.then(() => {
      if (signal.aborted) return;
      enter('ready');
      const touches = matchMedia('(pointer: coarse)').matches;
      const ready = reducedMotion() ? 'menu.intro.readyReduced' : 'menu.intro.ready';
      line.textContent = t(touches ? 'menu.intro.tapContinue' : ready);
    });
    window.addEventListener('keydown', go, { signal, capture: true });
    screen.addEventListener('click', go, { signal });
    watchPad(go, signal);
  });
}

/** A pad's button starts the animation like a key. */
function watchPad(go: (event: Event) => void, signal: AbortSignal): void {
  const look = () => {
    if (signal.aborted) return;
    const isPressed = navigator.getGamepads().some((pad) => pad?.buttons[0]?.pressed);
    if (isPressed && !anyWindowOpen()) go(new Event('pad'));
    else requestAnimationFrame(look);
  };
  requestAnimationFrame(look);
}
