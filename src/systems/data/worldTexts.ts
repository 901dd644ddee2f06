/** Texts that stand in the world itself, by number: carved, painted, scratched into a wall. */

import { TEXTS_FILE, TextRsc } from '../../assets/classic/textRsc';
import { getBytes } from './dataSource';

/** Null, with a warning, for a text that the data folder does not have. */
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
