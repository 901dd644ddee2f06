/** News of revenants, renown and honours: a card slides in, and its text appears letter by letter. */

import { signal } from '@preact/signals';
import { render } from 'preact';
import { useEffect, useState } from 'preact/hooks';
import { FIGURE_POSES, foeArchive } from '../../core/codes/textures';
import { enhancedSkinOn } from '../../systems/settings/uiPrefs';
import { sentences } from '../../text/compose';
import { announce } from '../announce';
import { hudText } from '../notify';
import { Picture } from '../parts/picture';
import './newsCard.css';

export interface News {
  /** Kind of the foe whose picture it shows. */
  readonly foe?: number;
  readonly name: string;
  readonly text: string;
  /** The line of the classic skin, if the text alone does not say it. */
  readonly line?: string;
}

const MAX_CARDS = 2;
const LETTERS_PER_SECOND = 40;
/** How long a card stays after its last letter, and how long it takes to slide out. */
const HOLD_MS = 5000;
const SLIDE_MS = 350;

const cards = signal<readonly (News & { readonly id: number; readonly leaves: boolean })[]>([]);
let nextId = 1;
let mounted = false;

function Card({ foe, name, text, leaves }: News & { readonly leaves: boolean }) {
  const [letters, setLetters] = useState(0);
  useEffect(() => {
    const timer = setInterval(() => setLetters((typed) => typed + 1), 1000 / LETTERS_PER_SECOND);
    return () => clearInterval(timer);
  }, []);
  return (
    <div class={`news-card${leaves ? ' leaves' : ''}`}>
      {foe !== undefined && (
        <Picture layers={[{ archive: foeArchive(foe), record: FIGURE_POSES.stand.first }]} />
      )}
      <div>
        <b>{name}</b>
        <p>
          {text.slice(0, letters)}
          <span class="untyped">{text.slice(letters)}</span>
        </p>
      </div>
    </div>
  );
}

function mount(): void {
  if (mounted) return;
  mounted = true;
  const root = document.createElement('div');
  root.className = 'skin news-cards';
  document.body.append(root);
  render(<Cards />, root);
}

const Cards = () => (
  <>
    {cards.value.map((card) => (
      <Card key={card.id} {...card} />
    ))}
  </>
);

/** Shows a card, or a line of text with the classic skin. The oldest card leaves if there are too many. */
export function showNewsCard(news: News): void {
  if (!enhancedSkinOn()) {
    hudText(news.line ?? news.text);
    return;
  }
  mount();
  // Its letters appear one after the other, so the card cannot be a live region.
  announce(sentences(news.name, news.text));
  const id = nextId++;
  cards.value = [...cards.value, { ...news, id, leaves: false }].slice(-MAX_CARDS);
  const typedAfter = (news.text.length / LETTERS_PER_SECOND) * 1000;
  setTimeout(() => {
    cards.value = cards.value.map((card) => (card.id === id ? { ...card, leaves: true } : card));
    setTimeout(() => {
      cards.value = cards.value.filter((card) => card.id !== id);
    }, SLIDE_MS);
  }, typedAfter + HOLD_MS);
}
