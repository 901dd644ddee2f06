/** Converts a quest's text to paragraphs, so that the window can break the lines. */

import type { QuestText } from '../questHost';

/** Joins lines until a blank one. Headings that end in a colon and indented lines stay separate. */
export function paragraphsOf({ lines }: QuestText): string[] {
  const rows: string[] = [];
  let open = false;
  for (const { text } of lines) {
    const isIndented = /^\s{2,}\S/.test(text);
    if (text.trim() === '') {
      rows.push('');
      open = false;
      continue;
    }
    if (open && !isIndented) rows[rows.length - 1] += ` ${text.trim()}`;
    else rows.push(text.trim());
    open = !isIndented && !/^[^"]{1,40}:$/.test(text.trim());
  }
  return rows;
}
