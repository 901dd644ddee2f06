import { listScreenshots } from '../../systems/saves/screenshots';
import { ensureEnhancedStyle } from '../skin/enhancedStyle';
import { t } from '../words';

/** Covers the page while the world is built, and keeps the keys from what lies beneath; the answer lifts the cover. */
export function showLoading(): () => void {
  ensureEnhancedStyle();
  const beneath = [...document.querySelectorAll<HTMLElement>('body > :not([inert])')];
  for (const element of beneath) element.inert = true;
  const cover = document.createElement('div');
  cover.className = 'skin loading';
  cover.setAttribute('role', 'status');
  cover.append(document.createElement('i'), t('menu.intro.preparing'));
  document.body.append(cover);
  void showMemory(cover).catch(() => {});
  return () => {
    for (const element of beneath) element.inert = false;
    cover.classList.add('lifted');
    setTimeout(() => cover.remove(), 700);
  };
}

/** One of the player's own pictures, if there are any, behind the words. */
async function showMemory(cover: HTMLElement): Promise<void> {
  const shots = await listScreenshots();
  const shot = shots[Math.floor(Math.random() * shots.length)];
  if (!shot) return;
  const picture = document.createElement('img');
  picture.src = URL.createObjectURL(shot.picture);
  picture.alt = '';
  picture.onload = () => URL.revokeObjectURL(picture.src);
  cover.prepend(picture);
}
