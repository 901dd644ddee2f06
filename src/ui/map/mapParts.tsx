/** Controls shared by all maps: search, legend and zoom. */

import type { Signal } from '@preact/signals';
import type { ComponentChildren } from 'preact';
import { WINDOW_KEYS } from '../../systems/input/windowKeys';
import { KeyPrompt } from '../parts/keyPrompt';
import { SearchField } from '../parts/searchField';
import { pressShortcut } from '../parts/uiKeys';
import { vars } from '../parts/vars';
import { t } from '../words';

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
        onEnter={(field) => field.parentElement?.querySelector('button')?.click()}
      />
      {children}
    </div>
  );
}

/** Explains the symbols. A click on one hides or shows its places. */
export function MapLegend<Kind extends string>(props: {
  readonly signs: Readonly<Record<Kind, string>>;
  /** The kinds that this map has; all by default. */
  readonly kinds?: readonly Kind[];
  /** The map has no zoom. */
  readonly isFixed?: boolean;
  label(kind: Kind): string;
  isHidden(kind: Kind): boolean;
  onToggle(kind: Kind): void;
  readonly children?: ComponentChildren;
}) {
  const { signs, kinds, label, isHidden, onToggle } = props;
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
          {label(kind)}
        </button>
      ))}
      {props.children}
      {!props.isFixed && <MapZoom />}
    </div>
  );
}

const ZOOM_SIGNS = { farther: '−', nearer: '+' } as const;

/** The keys are also buttons, for touch. */
export function MapZoom() {
  return (
    <span class="prompt" title={t('travel.zoom')}>
      {(['farther', 'nearer'] as const).map((way) => (
        <button
          key={way}
          type="button"
          class="key-button"
          tabIndex={-1}
          onClick={() => pressShortcut(WINDOW_KEYS[way].code)}
        >
          {ZOOM_SIGNS[way]} <KeyPrompt does={way} />
        </button>
      ))}
    </span>
  );
}
