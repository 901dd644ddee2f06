import { travelLoadingCaption } from '../../rules/travel/loadingCaption';
import { input } from '../../systems/input/input';
import { listScreenshots } from '../../systems/saves/screenshots';
import { focusFirst } from '../parts/window';
import { ensureEnhancedStyle } from '../skin/enhancedStyle';

export interface LoadingScreen {
  /** Shows the current stage of loading. */
  showStage(stage: string): void;
  hide(): void;
}

/** Covers the page while the world loads, and blocks its keys. */
export function showLoading(): LoadingScreen {
  const release = input.openWindow();
  ensureEnhancedStyle();
  const beneath = [...document.querySelectorAll<HTMLElement>('body > :not([inert])')];
  for (const element of beneath) element.inert = true;
  const cover = document.createElement('div');
  cover.className = 'skin loading';
  cover.setAttribute('role', 'status');
  const caption = document.createElement('span');
  caption.textContent = travelLoadingCaption();
  cover.append(document.createElement('i'), caption);
  document.body.append(cover);
  void showScreenshot(cover).catch(() => {});
  return {
    showStage: (stage) => {
      caption.textContent = travelLoadingCaption(stage);
    },
    hide: () => {
      release();
      for (const element of beneath) element.inert = false;
      // The page was inert, so a window that opened meanwhile could not take the focus.
      focusFirst(document.querySelector<HTMLElement>('.layer:not([inert]) > .window > .body'));
      cover.classList.add('lifted');
      setTimeout(() => cover.remove(), 700);
    },
  };
}

/** Shows a random screenshot of the player's behind the text, if there are any. */
async function showScreenshot(cover: HTMLElement): Promise<void> {
  const shots = await listScreenshots();
  const shot = shots[Math.floor(Math.random() * shots.length)];
  if (!shot) return;
  const picture = document.createElement('img');
  picture.src = URL.createObjectURL(shot.picture);
  picture.alt = '';
  picture.onload = () => URL.revokeObjectURL(picture.src);
  cover.prepend(picture);
}
