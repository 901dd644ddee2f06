import type { CSSProperties } from 'preact';

/** Custom properties for an element's style. */
export const vars = (values: Readonly<Record<`--${string}`, string | number>>): CSSProperties =>
  values as CSSProperties;
