/** Attack and defence figures against a foe of the player's own level. */

import { FOE } from '../../core/codes/foes';
import { seededRandom } from '../../core/random';
import { type CombatCard, combatCard } from '../../rules/combat/combatCard';
import type { Entity } from '../../rules/entity';
import { createFoe } from '../../rules/foes/createFoe';
import type { ItemRecord } from '../../rules/items/item';
import { nameOf } from '../../rules/tableNames';
import { numberText, percentText } from '../../text/textManager';
import { itemName } from '../inventory/itemWords';
import { t } from '../words';
import { signed, skillName } from './characterWords';
import './character.css';

/** The figures are calculated against this foe, at the player's level. */
const SPARRING_PARTNER = FOE.Warrior;

/**
 * Takes whole percentage points, while `percentText` gets a fraction: 65 is passed on as 0.65.
 */
export const percent = (value: number): string => percentText(value / 100);
export const span = (min: number, max: number): string => `${min}–${max}`;

/** Null if the calculation fails. */
export function cardOf(entity: Entity, weapon: ItemRecord | null): (CombatCard & { foe: Entity }) | null {
  // Both the creation of the foe and the calculation are inside the `try`, so a failure in either
  // costs the player the figures but not the whole window.
  try {
    // The fixed seed starts the same random sequence on each call. With a random seed the foe
    // could differ between renders, and between the two calls that the combat page and its figures
    // make separately.
    const foe = createFoe(SPARRING_PARTNER, entity.level, seededRandom(1));
    // The foe is returned with the card so that the hit chance can name its opponent.
    return { ...combatCard(entity, foe, weapon), foe };
  } catch (error) {
    console.warn('[character] no combat card:', error);
    return null;
  }
}

/**
 * Without a `sub`, as for the carry limit, the small line is left out entirely.
 */
function Figure(props: {
  readonly name: string;
  readonly value: string;
  readonly sub?: string;
  readonly tip?: string;
}) {
  return (
    <div class="stat" title={props.tip}>
      <span>{props.name}</span>
      <b>{props.value}</b>
      {props.sub && <small>{props.sub}</small>}
    </div>
  );
}

/**
 * Some signs are turned round, because the figures tell how the foe's chance changes: `avoids` of
 * 5 reads −5. The biography figure does the same with `avoidsHit`, where −5 gives a plus sign and
 * 5 percent. It is left out at 0, and the conditional ends in `null` because a bare `&&` would
 * print that 0.
 */
export function CombatFigures({
  entity,
  weapon,
}: {
  readonly entity: Entity;
  readonly weapon: ItemRecord | null;
}) {
  // Calculated anew on each render, so a change of weapon or level shows at the next one.
  const card = cardOf(entity, weapon);
  if (!card) return <p class="message">{t('stats.error')}</p>;
  // `critical.times` above 1 means that critical hits multiply damage. The damage figure then adds
  // the critical damage, and the critical figure changes its small line and its tip; both must
  // test the same condition to agree. `card.backstab` can be null, which shows as a dash with a
  // note about the missing skill, unlike a chance of 0.
  const { hit, damage, critical, foe } = card;
  return (
    <>
      <p class="from" title={`${t('stats.weapon')} · ${t('stats.skill')}`}>
        {t('stats.head', {
          weapon: weapon ? itemName(weapon) : t('stats.bareHands'),
          skill: skillName(card.skill),
          pct: card.skillValue,
          level: entity.level,
        })}
      </p>
      <div class="stats">
        <Figure
          name={t('stats.hitChance')}
          value={percent(hit.total)}
          sub={t('stats.hitChance.vs', { foe: nameOf('foe', foe.name) })}
          tip={t('stats.hitChance.tip')}
        />
        <Figure
          name={t('stats.damage')}
          value={span(damage.min, damage.max)}
          sub={
            critical.times > 1
              ? t('stats.damage.subCrit', { avg: damage.average, ...critical.damage })
              : t('stats.damage.sub', { avg: damage.average })
          }
          tip={t('stats.damage.tip')}
        />
        <Figure
          name={t('stats.perSwing')}
          value={numberText(card.perSwing, 1)}
          sub={t('stats.perSwing.sub')}
          tip={t('stats.perSwing.tip')}
        />
        <Figure
          name={t('stats.critical')}
          value={percent(critical.chance)}
          sub={t(critical.times > 1 ? 'stats.critical.subDamage' : 'stats.critical.sub', {
            hit: critical.hit,
            mult: critical.times,
          })}
          tip={t(critical.times > 1 ? 'stats.critical.tipDamage' : 'stats.critical.tip')}
        />
        <Figure
          name={t('stats.backstab')}
          value={card.backstab === null ? '–' : percent(card.backstab)}
          sub={card.backstab === null ? t('stats.backstab.needsSkill') : t('stats.backstab.sub', { mult: 3 })}
          tip={t('stats.backstab.tip')}
        />
        <Figure
          name={t('stats.defence.armour')}
          value={numberText(card.armour.mean, 1)}
          sub={t('stats.defence.toBeHit', { mod: signed(-card.avoids) })}
          tip={[
            t('stats.defence.armourTip'),
            ...card.armour.byPart.map(({ part, value }) =>
              t('stats.defence.partTip', { part: t(`gear.struck.${part}`), value: Math.round(value) }),
            ),
            t(card.rules === 'overhaul' ? 'stats.defence.dodgeTipOverhaul' : 'stats.defence.dodgeTip'),
          ].join('\n')}
        />
        {entity.avoidsHit ? (
          <Figure
            name={t('stats.defence.biography')}
            value={`${entity.avoidsHit < 0 ? '+' : ''}${percentText(-entity.avoidsHit / 100)}`}
            sub={t('stats.defence.biographySub')}
            tip={t('stats.defence.biographyTip')}
          />
        ) : null}
        <Figure name={t('stats.carryLimit')} value={t('stats.carryLimit.value', { kg: card.carryLimit })} />
      </div>
    </>
  );
}
