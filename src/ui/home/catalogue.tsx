/** The furniture catalogue: browse it and take a piece. */

import { useSignal } from '@preact/signals';
import type { CpuMesh } from '../../assets/records';
import { type Furnishing, PIECE_TYPES } from '../../rules/property/furnishings';
import { searchable } from '../../text/searchable';
import { compareNames } from '../../text/textManager';
import { Picture } from '../parts/picture';
import { Card, Cards } from '../parts/pieces';
import { SearchField } from '../parts/searchField';
import { t } from '../words';
import { PieceView } from './pieceView';
import './home.css';

const PIECE_USES = ['light', 'storage', 'station'] as const;
export type PieceUse = (typeof PIECE_USES)[number];
/** What a piece does besides being furniture. */
export const useOf = ({ gives }: Furnishing): PieceUse | null =>
  PIECE_USES.find((use) => use === gives?.kind) ?? null;

export interface Offer {
  readonly piece: Furnishing;
  readonly name: string;
  /** Gold for one more. Pieces that the joiner stores for the player are free. */
  readonly price: number;
  readonly kept: number;
  /** Length of its longer side in metres. */
  readonly size: number;
  /** Null for a flat piece, which is shown as a sprite. */
  readonly mesh: CpuMesh | null;
  /** What it can be used for in this place; null for nothing. */
  readonly use: PieceUse | null;
}

export interface CatalogueHost {
  gold(): number;
  offers(): readonly Offer[];
  /** Takes a piece in hand, and pays for it if necessary. Returns why it failed, or null. */
  take(offer: Offer): string | null;
}

const SIZES = ['all', 'small', 'large'] as const;
const SORTS = ['type', 'price', 'name'] as const;
const USE_FILTERS = ['all', 'kept', ...PIECE_USES] as const;
/** Metres from which a piece counts as large. */
const LARGE_M = 1.2;

interface Filter {
  readonly search: string;
  readonly type: string;
  readonly size: string;
  readonly sort: string;
  readonly has: string;
}

function suits({ piece, name, kept, size, use }: Offer, filter: Filter): boolean {
  if (!searchable(name).includes(searchable(filter.search.trim()))) return false;
  if (filter.type !== 'all' && piece.type !== filter.type) return false;
  if (filter.size !== 'all' && size >= LARGE_M !== (filter.size === 'large')) return false;
  if (filter.has === 'kept') return kept > 0;
  return filter.has === 'all' || use === filter.has;
}

const ORDERS: Readonly<Record<string, (a: Offer, b: Offer) => number>> = {
  type: () => 0,
  price: (a, b) => a.price - b.price,
  name: (a, b) => compareNames(a.name, b.name),
};

/** A button that steps through its choices, so that mouse, keys and pad can all use it. */
function Turning(props: {
  readonly label: string;
  readonly value: string;
  readonly choices: readonly string[];
  readonly word: (choice: string) => string;
  onChange(value: string): void;
}) {
  const { label, value, choices, word, onChange } = props;
  const next = choices[(choices.indexOf(value) + 1) % choices.length]!;
  return (
    <button type="button" class="choosable" onClick={() => onChange(next)}>
      {label}: <b>{word(value)}</b>
    </button>
  );
}

interface CatalogueProps {
  readonly host: CatalogueHost;
  /** Called with the reason if a piece could not be taken, or null on success. */
  after(said: string | null): void;
}

export function Catalogue({ host, after }: CatalogueProps) {
  const filter = useSignal<Filter>({ search: '', type: 'all', size: 'all', sort: 'type', has: 'all' });
  const set = (change: Partial<Filter>) => (filter.value = { ...filter.value, ...change });
  const { search, type, size, sort, has } = filter.value;
  const offers = host
    .offers()
    .filter((offer) => suits(offer, filter.value))
    .sort(ORDERS[sort]);
  return (
    <>
      <div class="decor-filters">
        <SearchField
          label={t('decor.panel.search')}
          words={search}
          onInput={(words) => set({ search: words })}
        />
        <Turning
          label={t('decor.panel.filter.type')}
          value={type}
          choices={['all', ...PIECE_TYPES]}
          word={(choice) => t(`decor.type.${choice}`)}
          onChange={(value) => set({ type: value })}
        />
        <Turning
          label={t('decor.panel.filter.size')}
          value={size}
          choices={SIZES}
          word={(choice) => t(`decor.size.${choice}`)}
          onChange={(value) => set({ size: value })}
        />
        <Turning
          label={t('decor.panel.filter.sort')}
          value={sort}
          choices={SORTS}
          word={(choice) => t(`decor.sort.${choice}`)}
          onChange={(value) => set({ sort: value })}
        />
        <Turning
          label={t('decor.panel.filter.has')}
          value={has}
          choices={USE_FILTERS}
          word={(choice) => t(`decor.has.${choice}`)}
          onChange={(value) => set({ has: value })}
        />
      </div>
      <Cards width={11}>
        {offers.map((offer, index) => (
          <Card
            key={offer.piece.key}
            title={offer.name}
            first={index === 0}
            disabled={offer.kept === 0 && offer.price > host.gold()}
            onPress={() => after(host.take(offer))}
            picture={<PiecePicture offer={offer} />}
          >
            {offer.kept > 0 && <p>{t('decor.kept', { n: offer.kept })}</p>}
            {offer.kept === 0 && offer.price > 0 && <p>{t('trade.price', { gold: offer.price })}</p>}
            {offer.use && <span class="piece-badges">{t(`decor.panel.badge.${offer.use}`)}</span>}
          </Card>
        ))}
      </Cards>
    </>
  );
}

function PiecePicture({ offer: { mesh, piece } }: { readonly offer: Offer }) {
  if (mesh) return <PieceView mesh={mesh} />;
  const [archive, record] = piece.picture ?? [0, 0];
  return <Picture class="piece-view" layers={[{ archive, record }]} />;
}
