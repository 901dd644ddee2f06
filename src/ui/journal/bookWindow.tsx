/** Reads a book: its text on a page, with *emphasis* in italics. */

import { useSignal } from '@preact/signals';
import { bookName, readBook } from '../../assets/classic/bookFile';
import { BOOKS } from '../../rules/items/books';
import type { ItemRecord } from '../../rules/items/item';
import { getBytes } from '../../systems/data/dataSource';
import { packText } from '../../systems/language/language';
import { Window } from '../parts/window';
import { showWindow } from '../parts/windowStack';
import { t } from '../words';
import './journal.css';

interface BookProps {
  readonly title: string;
  readonly author: string | null;
  /**
   * One string for each paragraph. It must not reject, because `Book` attaches no error handler.
   */
  readonly text: Promise<readonly string[]>;
  close(): void;
}

/**
 * Splitting at the asterisks leaves emphasised text at the odd indexes: 'a *b* c' gives 'a ', 'b'
 * and ' c', and index 1 becomes italic.
 */
const emphasised = (paragraph: string) =>
  paragraph.split('*').map((piece, index) => (index % 2 === 1 ? <em key={piece}>{piece}</em> : piece));

function Book({ title, author, text, close }: BookProps) {
  const paragraphs = useSignal<readonly string[] | null>(null);
  // Null means that the text is still loading. The window appears without it, and setting the
  // signal renders the page again, now past this check.
  if (paragraphs.value === null) void text.then((read) => (paragraphs.value = read));
  return (
    <Window title={title} onClose={close}>
      {/* The page itself has the focus, so that the arrow keys scroll it. */}
      {/* biome-ignore lint/a11y/noNoninteractiveTabindex: a reader without a mouse scrolls it by keys */}
      <article class="book" tabIndex={0} data-first="">
        {author && <p class="author">{author}</p>}
        {paragraphs.value?.map((paragraph) => (
          <p key={paragraph}>{emphasised(paragraph)}</p>
        ))}
      </article>
    </Window>
  );
}

export function readBookItem({ name, message }: ItemRecord): () => void {
  const number = Number(message);
  const row = BOOKS.find((book) => book.number === number);
  // A text from a pack takes precedence over the bytes of the data source. A message that is no
  // integer, such as one that gives NaN, skips the lookup and shows the illegible line.
  const text = Number.isInteger(number)
    ? Promise.resolve(packText(bookName(number)) ?? getBytes(bookName(number)))
        .then((bytes) => readBook(bytes, name))
        .catch((error: unknown) => {
          console.warn(`[books] ${name} cannot be read:`, error);
          // Failures in loading or parsing end as a readable paragraph, which keeps the promise
          // from rejecting.
          return [t('gear.illegible')];
        })
    : Promise.resolve([t('gear.illegible')]);
  // Opens before the text has arrived. A number without a row in `BOOKS` shows the item's name as
  // title and no author.
  return showWindow((close) => (
    <Book title={row?.title ?? name} author={row?.author ?? null} text={text} close={close} />
  ));
}
