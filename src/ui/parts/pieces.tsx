/** Small components for windows. */

import type { ComponentChildren } from 'preact';
import { useState } from 'preact/hooks';
import { numberText } from '../../text/textManager';
import { vars } from './vars';

const FILLS = {
  health: 'var(--health)',
  fatigue: 'var(--fatigue)',
  magic: 'var(--magic)',
  plain: 'var(--gold)',
} as const;

/** A filled bar. For one that changes every frame, see `ui/hud`. */
export function Bar(props: {
  readonly value: number;
  readonly max: number;
  readonly kind?: keyof typeof FILLS;
  readonly label: string;
}) {
  const share = props.max > 0 ? Math.min(1, Math.max(0, props.value / props.max)) : 0;
  return (
    <div
      class="bar"
      role="img"
      aria-label={`${props.label} ${numberText(Math.round(props.value * 10) / 10)} / ${numberText(props.max)}`}
      style={vars({ '--fill': FILLS[props.kind ?? 'plain'] })}
    >
      <i style={{ transform: `scaleX(${share})` }} />
    </div>
  );
}

/** A table of names and values. */
export const Figures = (props: {
  readonly rows: readonly (readonly [name: ComponentChildren, figure: ComponentChildren])[];
}) => (
  <dl class="figures">
    {props.rows.map(([name, figure]) => (
      <>
        <dt>{name}</dt>
        <dd>{figure}</dd>
      </>
    ))}
  </dl>
);

/** A letter's relative width. East Asian characters are square, and Greek uses a wider fallback font. */
const widthOf = (letter: string): number =>
  letter >= '\u2e80' ? 2.25 : /[\u0370-\u03ff]/.test(letter) ? 1.15 : 1;

/** A small card's heading. Each skin shrinks it if its longest word would not fit there. */
export function CardTitle({ text }: { readonly text: string }) {
  const longest = Math.max(
    ...text.split(/[\s-]/).map((word) => [...word].reduce((sum, letter) => sum + widthOf(letter), 0)),
  );
  return <h3 style={vars({ '--longest': longest })}>{text}</h3>;
}

/** A card to press; place it in `<Cards>`. */
export function Card(props: {
  readonly title: string;
  readonly onPress: () => void;
  readonly picture?: ComponentChildren;
  readonly disabled?: boolean;
  readonly first?: boolean;
  readonly children?: ComponentChildren;
}) {
  return (
    <button
      type="button"
      class="choosable card"
      onClick={props.onPress}
      aria-disabled={props.disabled}
      data-first={props.first ? '' : undefined}
    >
      {props.picture}
      <h3>{props.title}</h3>
      {props.children}
    </button>
  );
}

/** As many cards per row as fit. `width` is a card's minimum width in rem. */
export function Cards(props: { readonly width?: number; readonly children: ComponentChildren }) {
  return (
    <div class="cards" style={vars({ '--card-width': `${props.width ?? 15}rem` })}>
      {props.children}
    </div>
  );
}

/** Shows `tip` beside its content while that has the focus, which follows the pointer. */
export function Tooltip({
  tip,
  children,
}: {
  readonly tip: ComponentChildren;
  readonly children: ComponentChildren;
}) {
  const [at, setAt] = useState<{ readonly left: number; readonly top: number } | undefined>();
  const show = (event: Event) => {
    const { left, bottom } = (event.currentTarget as Element).firstElementChild!.getBoundingClientRect();
    setAt({ left, top: bottom });
  };
  const hide = () => setAt(undefined);
  return (
    <span style={{ display: 'contents' }} onFocusIn={show} onFocusOut={hide}>
      {children}
      {at && (
        <span class="tip" role="tooltip" ref={keepInside(at)}>
          {tip}
        </span>
      )}
    </span>
  );
}

/** Places a tip under its control, moved as needed to stay on the screen. */
const keepInside = (at: { readonly left: number; readonly top: number }) => (element: HTMLElement | null) => {
  if (!element) return;
  const { width, height } = element.getBoundingClientRect();
  const gap = 8;
  element.style.left = `${Math.max(gap, Math.min(at.left, innerWidth - width - gap))}px`;
  element.style.top = `${Math.max(gap, Math.min(at.top + gap, innerHeight - height - gap))}px`;
};
