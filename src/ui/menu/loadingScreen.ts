import { ensureEnhancedStyle } from '../skin/enhancedStyle';
import { t } from '../words';

/** Covers the page while the world is built; the answer lifts the cover. */
export function showLoading(): () => void {
  ensureEnhancedStyle();
  const cover = document.createElement('div');
  cover.className = 'skin loading';
  cover.setAttribute('role', 'status');
  cover.append(document.createElement('i'), t('menu.intro.preparing'));
  document.body.append(cover);
  return () => {
    cover.classList.add('lifted');
    setTimeout(() => cover.remove(), 700);
  };
}
