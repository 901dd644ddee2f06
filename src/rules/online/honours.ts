/** Rewards of an account that other players can see: glyphs, auras and titles. */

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
/** The renown level that each needs. */
const AURAS_FROM: Readonly<Record<Aura, number>> = { ember: 1, frost: 4, storm: 8, dusk: 14, verdant: 22 };

export const aurasAt = (renown: number): readonly Aura[] =>
  AURAS.filter((aura) => AURAS_FROM[aura] <= renown);

/**
 * `grandmaster` leads the season's board of the army game, with at least this many games and opponents. `champion`
 * has won a week of the Royal Tourney. `lamp` is for players who speak to a talking lamp.
 */
export const TITLES = ['grandmaster', 'champion', 'lamp'] as const;
export type Title = (typeof TITLES)[number];
export const GRANDMASTER = { games: 10, foes: 3 } as const;

/** The glyph that members wear while their guild holds a Charter. Capitals of crowns have their own. */
const CROWN_GLYPHS: Readonly<Partial<Record<string, Glyph>>> = {
  Corvelline: 'crownCORV',
  Sentinel: 'crownSN',
  Wayrest: 'crownWR',
};
export const glyphOfCharter = (crown: string): Glyph => CROWN_GLYPHS[crown] ?? 'tower';

/** What other players see. */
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
