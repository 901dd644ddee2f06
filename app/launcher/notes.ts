/** Formats patch notes. They come from outside, so they are inserted only as text. */

import type { NewsEntry } from '../lib/launcherView';
import { make } from '../runtime/browser/overlay/make';

const BADGE = { new: 'New', update: 'Update' };

/**
 * Formats a line's markup: links become their labels, code loses its backticks, and `**text**` becomes bold.
 */
function inline(text: string): (Node | string)[] {
  // After links and code are reduced to text, splitting at `**` leaves the bold pieces at odd
  // places: 'Fix **two** bugs' gives 'Fix ', 'two', ' bugs', and place 1 becomes bold. A `**` that
  // is never closed makes the rest of the line bold.
  const plain = text.replace(/\[([^\]]*)\]\([^)]*\)/g, '$1').replace(/`([^`]*)`/g, '$1');
  return plain
    .split('**')
    .map((piece, place) => (place % 2 === 1 && piece !== '' ? make(document, 'strong', {}, piece) : piece))
    .filter((piece) => piece !== '');
}

export function notesBlock(entry: NewsEntry, words: Readonly<Record<string, string>>): HTMLElement {
  // Without an update, or without a translation for it, the title falls back to the version, such
  // as v1.2.
  const update = entry.update && words['Update {version}']?.replace('{version}', entry.update);
  const head = make(document, 'h3', {}, update || `v${entry.version}`);
  if (entry.date !== '') head.append(make(document, 'time', {}, entry.date));
  if (entry.badge)
    head.append(make(document, 'span', { class: `badge ${entry.badge}` }, words[BADGE[entry.badge]] ?? ''));
  const block = make(document, 'article', {}, head);

  /** Open lists, the innermost last. */
  const lists: { indent: number; list: HTMLElement }[] = [];
  let paragraph: HTMLElement | null = null;

  for (const line of entry.text.split('\n')) {
    const trimmed = line.trim();
    const heading = /^(#{1,6})\s+(.*)$/.exec(trimmed);
    // Matches the untrimmed line, because the indent decides the nesting. A tab counts as two
    // spaces.
    const bullet = /^(\s*)[-*]\s+(.*)$/.exec(line.replaceAll('\t', '  '));
    if (trimmed === '' || heading) {
      lists.length = 0;
      paragraph = null;
      if (!heading) continue;
      const title = (heading[2] ?? '').replace(/^Patch Notes:\s*/i, '');
      block.append(make(document, heading[1] === '#' ? 'h4' : 'h5', {}, title));
    } else if (bullet) {
      paragraph = null;
      const indent = (bullet[1] ?? '').length;
      // Closes the deeper lists. With indents 0, 4, 2 the third bullet closes the list at 4, finds
      // the one at 0 and opens a new list at 2.
      while ((lists.at(-1)?.indent ?? -1) > indent) lists.pop();
      let open = lists.at(-1);
      if (!open || open.indent < indent) {
        const list = make(document, 'ul');
        // A nested list goes into the last item of the list around it, the outermost one directly
        // into the block.
        (open?.list.lastElementChild ?? block).append(list);
        open = { indent, list };
        lists.push(open);
      }
      open.list.append(make(document, 'li', {}, ...inline(bullet[2] ?? '')));
    } else {
      lists.length = 0;
      // A line break inside a paragraph becomes a space, so wrapped source lines read as one text.
      if (paragraph) paragraph.append(' ', ...inline(trimmed));
      else {
        paragraph = make(document, 'p', {}, ...inline(trimmed));
        block.append(paragraph);
      }
    }
  }
  return block;
}
