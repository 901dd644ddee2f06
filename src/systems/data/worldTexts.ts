/** Texts in the world by number, such as inscriptions. */

import { TEXTS_FILE, TextRsc } from '../../assets/classic/textRsc';
import { getBytes } from './dataSource';

/** Null, with a warning, if the data folder has no such text. */
export async function worldText(id: number): Promise<string | null> {
  try {
    const text = new TextRsc(await getBytes(TEXTS_FILE)).getText(id);
    if (text === null) console.warn(`[texts] there is no text ${id}`);
    return text;
  } catch (error) {
    console.warn('[texts]', error);
    return null;
  }
}
