/** The player's active effects as small icons, which blink before they end. */

import type { ActiveEffect, SpellRecord } from '../../rules/entity';
import { isFelt } from '../../rules/magic/diseases';
import type { EffectKey, EffectKind } from '../../rules/magic/effectKeys';
import { EFFECTS } from '../../rules/magic/effects';
import type { Need } from '../../rules/survival/needs';
import { getPref, type UiPrefs } from '../../systems/settings/uiPrefs';
import { type GlyphName, glyphPainters } from './glyphs';

const GLYPHS: Readonly<Record<EffectKey, GlyphName> & Partial<Record<EffectKind, GlyphName>>> = {
  heal: 'heart',
  regenerate: 'heart',
  cure: 'heart',
  fortify: 'star',
  resist: 'shield',
  shield: 'shield',
  spellAbsorption: 'shield',
  spellReflection: 'shield',
  spellResistance: 'shield',
  freeAction: 'feather',
  slowfall: 'feather',
  jumping: 'feather',
  climbing: 'feather',
  levitate: 'feather',
  damage: 'flame',
  continuousDamage: 'flame',
  paralyze: 'frost',
  silence: 'frost',
  drainAttribute: 'skull',
  disease: 'skull',
  waterBreathing: 'drop',
  waterWalking: 'drop',
  light: 'sun',
  invisibility: 'shadow',
  chameleon: 'shadow',
  shadow: 'shadow',
  infection: 'daedra',
  shapechange: 'daedra',
  transferAttribute: 'star',
  leech: 'star',
  banish: 'star',
  charm: 'star',
  pacify: 'star',
  open: 'star',
  lock: 'star',
  soulTrap: 'star',
  recall: 'star',
  dispel: 'star',
  tongues: 'star',
};

/** Icons of hunger, thirst and the like, by the source of the effect. */
const NEEDS: Readonly<Partial<Record<string, GlyphName>>> = {
  'needs:food': 'bread',
  'needs:water': 'drop',
  'needs:sleep': 'moon',
  'needs:cold': 'frost',
  'needs:heat': 'sun',
} satisfies Readonly<Record<`needs:${Need}`, GlyphName>>;

/** Damage spells by element: fire, cold, poison, shock, magic. */
const ELEMENT_GLYPHS: readonly GlyphName[] = ['flame', 'frost', 'drop', 'bolt', 'skull'];

/** A spell's icon: that of its first effect. */
export function spellGlyph({ effects, element }: SpellRecord): GlyphName {
  const kind = EFFECTS[effects[0]?.type ?? -1]?.key;
  if (kind === 'damage' || kind === 'continuousDamage') return ELEMENT_GLYPHS[element] ?? 'skull';
  return (kind && GLYPHS[kind]) ?? 'star';
}

/** Colours of the icons: for the player's own effects, and for those caused by others. */
const SCHEMES = {
  lamp: { self: '#f3d9a0', other: '#e58a72' },
  sky: { self: '#8fc8ff', other: '#ffb14a' },
  chalk: { self: '#ffffff', other: '#b3aca0' },
} as const satisfies Readonly<Record<Exclude<UiPrefs['effectIcons'], 'off'>, object>>;

/** An effect blinks for its last minutes of game time. */
const BLINK_MINUTES = 2;
const SIZE = 32;
const GAP = 6;
/** Height of a row in the canvas. */
const ROW_HEIGHT = SIZE + GAP;

export interface EffectIcon {
  readonly rect: { readonly x: number; readonly y: number; readonly width: number; readonly height: number };
  readonly glyph: GlyphName;
  readonly blinks: boolean;
  readonly colour: string;
}

/**
 * Shows each permanent effect once, even if it has several parts. The bonus of being well fed is not shown.
 * What ends first comes first.
 */
function visibleEffects(effects: readonly ActiveEffect[]): readonly ActiveEffect[] {
  const left = ({ minutesLeft }: ActiveEffect) => minutesLeft ?? Number.MAX_VALUE;
  return effects
    .filter(isFelt)
    .filter(
      ({ source, kind, minutesLeft }, place, all) =>
        minutesLeft !== null ||
        (!(source.startsWith('needs:') && kind === 'fortify') &&
          all.findIndex((other) => other.source === source) === place),
    )
    .sort((a, b) => left(a) - left(b));
}

/**
 * Places the icons in rows from the right: the player's own effects, then, in rows of their own, those caused by
 * others.
 */
export function layEffectIcons(
  effects: readonly ActiveEffect[],
  width: number,
  scheme = getPref('effectIcons'),
): readonly EffectIcon[] {
  if (scheme === 'off') return [];
  const perRow = Math.max(1, Math.floor(width / (SIZE + GAP)));
  const icons: EffectIcon[] = [];
  let top = 0;
  for (const whose of ['self', 'other'] as const) {
    const group = visibleEffects(effects.filter(({ by }) => Boolean(by) === (whose === 'other')));
    group.forEach(({ kind, source, minutesLeft }, index) => {
      icons.push({
        rect: {
          x: width - ((index % perRow) + 1) * (SIZE + GAP),
          y: top + Math.floor(index / perRow) * ROW_HEIGHT,
          width: SIZE,
          height: SIZE,
        },
        glyph: NEEDS[source] ?? GLYPHS[kind] ?? 'star',
        blinks: minutesLeft !== null && minutesLeft < BLINK_MINUTES,
        colour: SCHEMES[scheme][whose],
      });
    });
    top += Math.ceil(group.length / perRow) * ROW_HEIGHT;
  }
  return icons;
}

/** Draws the icons. The canvas grows by rows, and stands on its lower edge. */
export function drawHudEffectIcons(
  context: CanvasRenderingContext2D,
  effects: readonly ActiveEffect[],
  blinkState: boolean,
): void {
  const { canvas } = context;
  const icons = layEffectIcons(effects, canvas.width);
  const height = Math.max(ROW_HEIGHT, ...icons.map(({ rect }) => rect.y + ROW_HEIGHT));
  // Setting the height also clears the canvas.
  canvas.height = height;
  for (const icon of icons) if (!icon.blinks || blinkState) paintIcon(context, icon);
}

function paintIcon(context: CanvasRenderingContext2D, { rect, glyph, colour }: EffectIcon): void {
  context.save();
  context.translate(rect.x + SIZE / 2, rect.y + SIZE / 2);
  context.fillStyle = 'rgb(16 10 10 / 0.72)';
  context.strokeStyle = colour;
  context.beginPath();
  context.arc(0, 0, SIZE / 2 - 1, 0, Math.PI * 2);
  context.fill();
  context.globalAlpha = 0.6;
  context.stroke();
  context.globalAlpha = 1;
  context.scale(SIZE * 0.72, SIZE * 0.72);
  context.fillStyle = colour;
  glyphPainters[glyph](context);
  context.restore();
}
