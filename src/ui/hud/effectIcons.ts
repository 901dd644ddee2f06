/** The player's active effects as small icons, which blink before they end. */

import type { ActiveEffect, SpellRecord } from '../../rules/entity';
import type { EffectKey, EffectKind } from '../../rules/magic/effectKeys';
import { EFFECTS } from '../../rules/magic/effects';
import type { Need } from '../../rules/survival/needs';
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

/** An effect blinks for its last minutes of game time. */
const BLINK_MINUTES = 2;
const SIZE = 32;
const GAP = 6;

export interface EffectIcon {
  readonly rect: { readonly x: number; readonly y: number; readonly width: number; readonly height: number };
  readonly glyph: GlyphName;
  readonly blinks: boolean;
}

/**
 * Shows each permanent effect once, even if it has several parts. The bonus of being well fed is not shown.
 */
function visibleEffects(effects: readonly ActiveEffect[]): readonly ActiveEffect[] {
  return effects.filter(
    ({ source, kind, minutesLeft }, place) =>
      minutesLeft !== null ||
      (!(source.startsWith('needs:') && kind === 'fortify') &&
        effects.findIndex((other) => other.source === source) === place),
  );
}

/**
 * Draws the icons in two rows from the right: the player's own effects, then those caused by others in
 * another colour.
 */
export function drawHudEffectIcons(
  context: CanvasRenderingContext2D,
  width: number,
  effects: readonly ActiveEffect[],
  { blinkState = false, paused = false } = {},
): readonly EffectIcon[] {
  const groups = [effects.filter(({ by }) => !by), effects.filter(({ by }) => by)].map(visibleEffects);
  const icons: EffectIcon[] = [];
  groups.forEach((group, row) => {
    group.forEach(({ kind, source, minutesLeft }, index) => {
      const rect = {
        x: width - (index + 1) * (SIZE + GAP),
        y: row * (SIZE + GAP),
        width: SIZE,
        height: SIZE,
      };
      const blinks = minutesLeft !== null && minutesLeft < BLINK_MINUTES;
      const icon: EffectIcon = { rect, glyph: NEEDS[source] ?? GLYPHS[kind] ?? 'star', blinks };
      icons.push(icon);
      if (!blinks || paused || blinkState) paintIcon(context, icon, row === 0 ? '#f3d9a0' : '#e58a72');
    });
  });
  return icons;
}

function paintIcon(context: CanvasRenderingContext2D, { rect, glyph }: EffectIcon, colour: string): void {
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
