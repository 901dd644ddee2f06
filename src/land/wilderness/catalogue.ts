/** The wilderness layouts by name; each is parsed on first use. */

import { readWildernessLayout, type WildernessLayout } from './layout';

const files = import.meta.glob<string>('../../../data/layouts/wilderness/*.xml', {
  query: '?raw',
  import: 'default',
  eager: true,
});
const texts = new Map(
  Object.entries(files).map(([path, text]) => [path.slice(path.lastIndexOf('/') + 1, -'.xml'.length), text]),
);

export const WILDERNESS_LAYOUT_NAMES: readonly string[] = Object.freeze([...texts.keys()].sort());

/** The document's text; null if there is no such layout. */
export function wildernessLayoutText(layoutName: string): string | null {
  return texts.get(layoutName) ?? null;
}

const layouts = new Map<string, WildernessLayout>();

export function wildernessLayout(layoutName: string): WildernessLayout {
  let layout = layouts.get(layoutName);
  if (!layout) {
    const text = wildernessLayoutText(layoutName);
    if (text === null) throw new Error(`[layouts] there is no layout ${layoutName}`);
    layout = readWildernessLayout(layoutName, text);
    layouts.set(layoutName, layout);
  }
  return layout;
}

/** Whether a layout has only rocks. These become part of the ground. */
export function isRockOrMountainLayout(layoutName: unknown): boolean {
  return /^WOX_(Rocks_(?!Cave)|Mountain_)/.test(String(layoutName ?? ''));
}
