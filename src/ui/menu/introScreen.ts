/**
 * The title screen before the main menu. A key or click starts the animation, and another one skips to the
 * menu.
 */

import { effect } from '@preact/signals';
import { audio } from '../../audio/audio';
import { padInUse } from '../../systems/input/padInUse';
import { getPref } from '../../systems/settings/uiPrefs';
import { anyWindowOpen } from '../parts/windowStack';
import { reducedMotion } from '../skin/enhancedStyle';
import { t } from '../words';
import { menuMusic } from './menuMusic';

/** Length of the animation in milliseconds. */
const ANIMATION_MS = 5200;

/** `paused`: the player looked away from the animation, and can see it again. */
export type IntroPhase = 'preparing' | 'ready' | 'opening' | 'paused' | 'menu';

let end: (() => void) | undefined;

/** Removes the title and shows the menu. Further calls do nothing. */
export function endIntro(): void {
  end?.();
}

function lineFor(phase: IntroPhase): string {
  if (phase === 'preparing') return t('menu.intro.preparing');
  if (phase === 'paused') return t('menu.intro.resumeHint');
  // A pad's button starts the animation, but browsers do not let it start the sound.
  if (phase === 'opening')
    return t(`menu.intro.${menuMusic.value === 'blocked' ? 'enableSound' : 'opening'}`);
  if (menuMusic.value === 'failed') return t('menu.intro.musicFailed');
  if (matchMedia('(pointer: coarse)').matches) return t('menu.intro.tapContinue');
  return t(reducedMotion() ? 'menu.intro.readyReduced' : 'menu.intro.ready');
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
  let phase: IntroPhase = 'preparing';
  const showLine = () => {
    line.textContent = lineFor(phase);
  };
  const enter = (next: IntroPhase) => {
    clearTimeout(timer);
    phase = next;
    menu.dataset['intro'] = phase;
    showLine();
    if (phase === 'opening') timer = setTimeout(endIntro, ANIMATION_MS);
  };
  const front = menu.querySelector<HTMLElement>('.front');
  if (front) front.inert = true;

  return new Promise((done) => {
    end = () => {
      end = undefined;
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
      const enablesSound = phase === 'opening' && menuMusic.value === 'blocked' && event.type !== 'pad';
      // The event does not reach the listener that usually does this.
      void audio.context?.resume().catch(() => {});
      const skips = event instanceof KeyboardEvent ? event.code === 'Escape' : event.target === skip;
      const starts = phase === 'ready' || phase === 'paused';
      if (skips || (starts && reducedMotion())) endIntro();
      else if (starts) enter('opening');
      else if (!enablesSound) endIntro();
    };
    enter('preparing');
    void document.fonts.ready.then(() => {
      if (phase === 'preparing' && !signal.aborted) enter('ready');
    });
    const stopLine = effect(() => {
      void menuMusic.value;
      showLine();
    });
    signal.addEventListener('abort', stopLine);
    window.addEventListener('keydown', go, { signal, capture: true });
    screen.addEventListener('click', go, { signal });
    const pause = () => {
      if (document.hidden && phase === 'opening') enter('paused');
    };
    document.addEventListener('visibilitychange', pause, { signal });
    watchPad(go, signal);
  });
}

/** A pad's button works like a key. */
function watchPad(go: (event: Event) => void, signal: AbortSignal): void {
  let was = false;
  const look = () => {
    if (signal.aborted) return;
    const isPressed = padInUse(navigator.getGamepads())?.buttons[0]?.pressed === true;
    if (isPressed && !was) go(new Event('pad'));
    was = isPressed;
    requestAnimationFrame(look);
  };
  requestAnimationFrame(look);
}
