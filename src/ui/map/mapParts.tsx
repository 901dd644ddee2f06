/** Controls shared by all maps: search, legend and zoom. */

import type { Signal } from '@preact/signals';
import type { ComponentChildren } from 'preact';
import { useLayoutEffect, useRef } from 'preact/hooks';
import { WINDOW_KEYS } from '../../systems/input/windowKeys';
import { ChoosePrompt, KeyPrompt } from '../parts/keyPrompt';
import { SearchField } from '../parts/searchField';
import { pressShortcut } from '../parts/uiKeys';
import { vars } from '../parts/vars';
import { t } from '../words';
import { drawPlace } from './mapMarks';
import type { PlaceKind } from './mapPlaces';

/** Search by name, with the list of matches below. */
export function PlaceSearch(props: {
  readonly search: Signal<string>;
  readonly children: ComponentChildren;
}) {
  const { search, children } = props;
  return (
    <div class="journey">
      <SearchField
        label={t('travel.search')}
        words={search.value}
        onInput={(words) => (search.value = words)}
        onEnter={(field) => field.parentElement?.querySelector<HTMLElement>('button:enabled')?.click()}
      />
      {children}
    </div>
  );
}

const SIGN_PX = 36;

function PlaceSign({ kind }: { readonly kind: PlaceKind }) {
  const canvas = useRef<HTMLCanvasElement>(null);
  useLayoutEffect(() => {
    const pen = canvas.current?.getContext('2d');
    if (pen) drawPlace(pen, kind, 1, SIGN_PX / 2, SIGN_PX * 0.9, SIGN_PX * 0.7);
  }, [kind]);
  return <canvas ref={canvas} width={SIGN_PX} height={SIGN_PX} class="place-sign" aria-hidden />;
}

/** Explains the symbols. A click on one hides or shows its places. */
export function MapLegend<Kind extends string>(props: {
  readonly signs: Readonly<Record<Kind, string>>;
  /** The symbols that the map draws; the others have the colour of `signs`. */
  readonly places?: readonly (Kind & PlaceKind)[];
  /** The kinds that this map has; all by default. */
  readonly kinds?: readonly Kind[];
  label(kind: Kind): string;
  isHidden(kind: Kind): boolean;
  onToggle(kind: Kind): void;
}) {
  const { signs, places = [], kinds, label, isHidden, onToggle } = props;
  return (
    <div class="legend">
      {(kinds ?? (Object.keys(signs) as Kind[])).map((kind) => (
        <button
          key={kind}
          type="button"
          class="choosable"
          role="switch"
          style={vars({ '--sign': signs[kind] })}
          aria-checked={!isHidden(kind)}
          onClick={() => onToggle(kind)}
        >
          {places.includes(kind as Kind & PlaceKind) && <PlaceSign kind={kind as Kind & PlaceKind} />}
          {label(kind)}
        </button>
      ))}
    </div>
  );
}

/** The footer of a map with a list of places. */
export const MapKeys = ({ isFixed = false }: { readonly isFixed?: boolean }) => (
  <>
    <ChoosePrompt label={t('keys.window.choose')} />
    {!isFixed && <MapZoom />}
  </>
);

/** The keys are also buttons. */
export function MapZoom() {
  return (
    <span class="prompt">
      {(['farther', 'nearer'] as const).map((way) => (
        <button
          key={way}
          type="button"
          class="key-button"
          tabIndex={-1}
          aria-label={t(`map.${way}`)}
          onClick={() => pressShortcut(WINDOW_KEYS[way].code)}
        >
          <KeyPrompt does={way} onTouch={way === 'farther' ? '−' : '+'} />
        </button>
      ))}{' '}
      {t('travel.zoom')}
    </span>
  );
}
