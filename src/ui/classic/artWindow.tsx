/**
 * A window of the classic skin: one image of the data folder with the changing parts on top. The positions
 * are in `data/layouts/windows.csv`, from which the sample province paints its images too.
 */

import type { ComponentChildren } from 'preact';
import { useEffect, useLayoutEffect, useRef, useState } from 'preact/hooks';
import layout from '../../../data/layouts/windows.csv?raw';
import { readTable, text, whole } from '../../core/table';
import type { Action } from '../../systems/input/actions';
import { type LookWindow, lookOf } from '../../systems/settings/windowLooks';
import { vars } from '../parts/vars';
import { useWindowKeys } from '../parts/window';
import { applyFolderArt, knownWindowImage, readWindowImage } from './folderArt';
import './classicWindows.css';

const PLACES = readTable('windows', layout, {
  window: text,
  part: text,
  kind: text,
  left: whole,
  top: whole,
  width: whole,
  height: whole,
});

function placeOf(window: string, part: string) {
  const place = PLACES.find((row) => row.window === window && row.part === part);
  if (!place) throw new Error(`[layouts] the window ${window} has no ${part}`);
  const { left, top, width, height } = place;
  return { '--left': left, '--top': top, '--width': width, '--height': height } as const;
}

/**
 * An image of the data folder. Undefined while it loads, null if it is missing: each opening tries to read it again.
 * `name` is null if the image is not needed.
 */
export function useWindowImage(name: string | null): string | null | undefined {
  const [image, setImage] = useState(() => name && knownWindowImage(name));
  useEffect(() => {
    if (name && !image) void readWindowImage(name).then(setImage);
  }, [name]);
  return image;
}

/** On narrower screens the letters on the images would be too small to read. */
const TOO_NARROW = '(width < 480px)';

function useFitsArt(): boolean {
  const [fits, setFits] = useState(() => !matchMedia(TOO_NARROW).matches);
  useEffect(() => {
    const stop = new AbortController();
    matchMedia(TOO_NARROW).addEventListener('change', ({ matches }) => setFits(!matches), stop);
    return () => stop.abort();
  }, []);
  return fits;
}

/**
 * A window in the player's skin. The enhanced one also replaces a classic one whose image the data folder lacks, or the
 * screen is too narrow for.
 */
export function SkinWindow(props: {
  /** The classic window's image. */
  readonly art: string;
  readonly classic: ComponentChildren;
  readonly enhanced: ComponentChildren;
  /** The player's choice for this window, unless `isClassic` says more. */
  readonly window: LookWindow;
  readonly isClassic?: boolean;
}) {
  const { art, classic, enhanced } = props;
  const fitsArt = useFitsArt();
  const isClassic = fitsArt && (props.isClassic ?? lookOf(props.window) === 'classic');
  const image = useWindowImage(isClassic ? art : null);
  useEffect(() => {
    // In the enhanced skin nothing else has loaded the folder's fonts.
    if (isClassic) void applyFolderArt();
  }, [isClassic]);
  if (isClassic && image === undefined) return null;
  return isClassic && image ? classic : enhanced;
}

/** Must be the `classic` window of a `SkinWindow`. */
export function ArtWindow(props: {
  readonly art: string;
  readonly title: string;
  /** The action that opened the window; its key also closes it. */
  readonly action?: Action;
  onClose(): void;
  readonly children: ComponentChildren;
}) {
  const { art, title, onClose, children } = props;
  const window = useRef<HTMLElement>(null);
  useWindowKeys(window, onClose, props.action);
  useLayoutEffect(() => {
    const { current } = window;
    const first = current?.querySelector<HTMLElement>('[data-first]') ?? current?.querySelector('button');
    first?.focus({ preventScroll: true });
  }, [art]);
  return (
    <section
      ref={window}
      class="art-window"
      role="dialog"
      aria-label={title}
      style={{ ...vars(placeOf(art, 'window')), backgroundImage: `url(${knownWindowImage(art)})` }}
    >
      {children}
    </section>
  );
}

/** The content of one of the window's places. */
export function Place(props: {
  readonly art: string;
  readonly part: string;
  readonly class?: string;
  readonly children?: ComponentChildren;
}) {
  return (
    <div class={`place ${props.class ?? ''}`} style={vars(placeOf(props.art, props.part))}>
      {props.children}
    </div>
  );
}

/** A place with scrolling content: by wheel, by keys, and by the thumb of its scroll bar. */
export function ScrolledPlace(props: {
  readonly art: string;
  readonly part: string;
  readonly class: string;
  readonly children: ComponentChildren;
}) {
  const { art, part, children } = props;
  const page = useRef<HTMLDivElement>(null);
  const [thumb, setThumb] = useState({ top: 0, height: 1 });
  const measure = () => {
    const { scrollTop = 0, scrollHeight = 1, clientHeight = 1 } = page.current ?? {};
    const now = { top: scrollTop / scrollHeight, height: Math.min(1, clientHeight / scrollHeight) };
    if (now.top !== thumb.top || now.height !== thumb.height) setThumb(now);
  };
  useLayoutEffect(measure);
  const drag = (event: PointerEvent & { readonly currentTarget: HTMLElement }) => {
    const { current } = page;
    if (!current || (event.type === 'pointermove' && event.buttons !== 1)) return;
    event.currentTarget.setPointerCapture(event.pointerId);
    const bar = event.currentTarget.getBoundingClientRect();
    const share = (event.clientY - bar.top) / bar.height - thumb.height / 2;
    current.scrollTop = share * current.scrollHeight;
  };
  return (
    <>
      <div
        class={`place scrolled ${props.class}`}
        style={vars(placeOf(art, part))}
        ref={page}
        onScroll={measure}
      >
        {children}
      </div>
      <div
        class="place scroll-bar"
        style={vars(placeOf(art, `${part}Scroll`))}
        onPointerDown={drag}
        onPointerMove={drag}
        aria-hidden="true"
      >
        {thumb.height < 1 && (
          <i class="thumb" style={{ top: `${thumb.top * 100}%`, height: `${thumb.height * 100}%` }} />
        )}
      </div>
    </>
  );
}

export function ArtButton(props: {
  readonly art: string;
  readonly part: string;
  readonly label: string;
  /** The label is part of the window's image. */
  readonly isDrawn?: boolean;
  /** URL of the button's own image, drawn over the window's. */
  readonly image?: string;
  /** The selected one of several buttons. */
  readonly chosen?: boolean;
  readonly disabled?: boolean;
  readonly first?: boolean;
  onPress(): void;
}) {
  return (
    <button
      type="button"
      data-first={props.first ? '' : undefined}
      class="choosable place art-button"
      style={{
        ...vars(placeOf(props.art, props.part)),
        ...(props.image ? { background: `url(${props.image}) center / 100% 100%` } : {}),
      }}
      aria-pressed={props.chosen}
      disabled={props.disabled}
      aria-label={props.label}
      onClick={props.onPress}
    >
      {!props.isDrawn && props.label}
    </button>
  );
}
