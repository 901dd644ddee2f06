/** What the player reads when a spell has reached its target: why it did nothing, or what cannot be seen. */

import { hasText, t } from '../../text/textManager';
import type { Entity } from '../entity';
import { nameOf } from '../tableNames';
import { hasBloodInfection } from './afflictions';
import type { SpellHit, SpellOutcome } from './cast';
import type { EffectKey } from './effectKeys';
import { EFFECTS, subjectOf } from './effects';
import { findVessel } from './soulVessels';

export interface SpellParties {
  readonly player: Entity;
  readonly target: Entity;
  /** The player's opponent; empty if there is none. */
  readonly name: string;
}

/** A foe's wounds and its death need no words. */
const isVisible = (key: EffectKey, subject: string): boolean =>
  key === 'banish' || (subject === 'health' && (key === 'damage' || key === 'leech'));

function noticeOf({ effect, name: english, outcome }: SpellHit, parties: SpellParties): string | null {
  const { player, target, name } = parties;
  const row = EFFECTS[effect.type];
  if (!row) return null;
  const { key, on, flags } = row;
  const subject = subjectOf(effect);
  const args = { name, effect: nameOf('effect', english) };
  /** The text for this subject, for this effect, or for any. */
  const particular = (form: string) => {
    const text = [`${form}.${key}.${subject}`, `${form}.${key}`, `${form}.any`].find(hasText);
    return text ? t(text, args) : null;
  };
  const isOwn = target === player;
  switch (outcome) {
    case 'took':
      // Doors and places answer for themselves.
      if (flags.includes('world')) return null;
      if (isOwn) return particular('spell.onYou');
      if (key === 'soulTrap' && !findVessel(player)) return t('spell.noVessel');
      return isVisible(key, subject) ? null : particular('spell.onFoe');
    case 'needless':
      if (isOwn && key === 'cure' && hasBloodInfection(player)) return t('life.infected');
      // The target of a helpful spell is a friend, so the text must not say "foe".
      if (!isOwn && row.helps) return t('spell.needless.any', args);
      return particular(isOwn ? 'spell.needless' : 'spell.needlessFoe');
    case 'immune':
      if (on === 'kind') return t(`spell.notKind.${subject}`, args);
      return t(isOwn ? 'spell.immune' : 'spell.immuneFoe', args);
    case 'resisted':
      return t(isOwn ? 'spell.resisted' : 'spell.resistedFoe', args);
    case 'failed':
      return t('spell.failed');
  }
}

/** One line for all effects of a spell: the first that has worked counts, or the first that has not. */
export function hitsNotice(hits: readonly SpellHit[], parties: SpellParties): string | null {
  const took = hits.filter(({ outcome }) => outcome === 'took');
  for (const hit of took.length > 0 ? took : hits) {
    const line = noticeOf(hit, parties);
    if (line) return line;
  }
  return null;
}

/** Null if the player can see what the spell has done. */
export function spellNotice({ kept, hits }: SpellOutcome, parties: SpellParties): string | null {
  const { player, target, name } = parties;
  if (!kept) return hitsNotice(hits, parties);
  return target === player ? t(`spell.${kept}`) : t(`spell.${kept}Foe`, { name });
}
