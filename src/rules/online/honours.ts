/** What an account has earned to show: glyphs, auras and titles. Others see what it wears. */

import { recordOf, type UnknownRecord } from '../../core/loose';

export const GLYPHS = [
  'sprout',
  'dev',
  'mod',
  'dm',
  'laurel',
  'tower',
  'crownCORV',
  'crownSN',
  'crownWR',
  'aegis',
  'crystalfist',
  'shadowfang',
  'penitent',
  'disciple',
  'apostle',
  'herald',
  'hierophant',
  'primarch',
] as const;
export type Glyph = (typeof GLYPHS)[number];

export const AURAS = ['ember', 'frost', 'storm', 'dusk', 'verdant'] as const;
export type Aura = (typeof AURAS)[number];
/** Renown from which each may be worn. */
const AURAS_FROM: Readonly<Record<Aura, number>> = { ember: 1, frost: 4, storm: 8, dusk: 14, verdant: 22 };

export const aurasAt = (renown: number): readonly Aura[] =>
  AURAS.filter((aura) => AURAS_FROM[aura] <= renown);

/**
 * Grandmaster is whoever leads the season's board of the army game, after so many games against so many others. A
 * champion has won a week of the Royal Tourney, and the last title is for whoever speaks to a lamp.
 */
export const TITLES = ['grandmaster', 'champion', 'lamp'] as const;
export type Title = (typeof TITLES)[number];
export const GRANDMASTER = { games: 10, foes: 3 } as const;

/** What members of a guild wear while it holds a town's Charter; a crown's own capital has a sign of its own. */
const CROWN_GLYPHS: Readonly<Partial<Record<string, Glyph>>> = {
  Corvelline: 'crownCORV',
  Sentinel: 'crownSN',
  Wayrest: 'crownWR',
};
export const glyphOfCharter = (crown: string): Glyph => CROWN_GLYPHS[crown] ?? 'tower';

/** What others see of it. */
export interface Honours {
  readonly glyphs: readonly Glyph[];
  readonly aura: Aura | null;
  readonly title: Title | null;
}

export function readHonours(value: unknown): Honours {
  const { glyphs, aura, title }: UnknownRecord = recordOf(value);
  return {
    glyphs: Array.isArray(glyphs) ? GLYPHS.filter((glyph) => glyphs.includes(glyph)) : [],
    aura: AURAS.find((known) => known === aura) ?? null,
    title: TITLES.find((known) => known === title) ?? null,
  };
}
