/** A quest's text as rows to show: the window breaks the lines, not the script. */

import type { QuestText } from '../questHost';

/** Lines run on until a blank one; a heading that ends in a colon, and what is indented, stand by themselves. */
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
