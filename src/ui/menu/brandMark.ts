/*
 * Builds the logo as a plain DOM image with a translated alternative text. The caller inserts it
 * into the page.
 */
import { t } from '../../text/textManager';
import logo from './cvo-rarezi.png';

/** The product's logo as a picture element. */
export function createBrandMark(doc: Document = document): HTMLImageElement {
  const mark = doc.createElement('img');
  mark.src = logo;
  mark.alt = t('menu.brand.alt');
  mark.className = 'brand-logo';
  // Width and height give the browser the picture's proportions before it has loaded.
  mark.width = 526;
  mark.height = 322;
  mark.draggable = false;
  return mark;
}
