import { useMemo } from 'preact/hooks';
import { FOE } from '../../core/codes/foes';
import { seededRandom } from '../../core/random';
import { combatCard } from '../../rules/combat/combatCard';
import { createFoe } from '../../rules/foes/createFoe';
import { SLOT } from '../../rules/items/equipSlots';
import { PaperDoll } from '../inventory/paperDoll';
import { Section } from '../parts/rows';
import { t } from '../words';
import type { SheetPageProps } from './characterSheet';
import { signed, skillName } from './characterWords';

/** What the figures are reckoned against: somebody of one's own level with a sword. */
const SPARRING_PARTNER = FOE.Warrior;

const percent = (value: number): string => `${Math.round(value)} %`;
const span = (min: number, max: number): string => `${min}–${max}`;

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

export function CombatPage({ host }: SheetPageProps) {
  const { entity } = host;
  const foe = useMemo(() => createFoe(SPARRING_PARTNER, entity.level, seededRandom(1)), [entity.level]);
  const weapon = entity.equip.slots[SLOT.RightHand] ?? null;
  const card = combatCard(entity, foe, weapon);
  const { hit, damage, critical, parts } = card;
  const rows: readonly (readonly [string, string, string?])[] = [
    ['stats.breakdown.attack', signed(hit.attack), 'stats.breakdown.attackTip'],
    ['stats.breakdown.adjustments', signed(hit.adjustments), 'stats.breakdown.adjustmentsTip'],
    ['stats.breakdown.foeArmour', signed(hit.foeArmour), 'stats.breakdown.foeArmourTip'],
    ['stats.breakdown.foeDodging', signed(hit.foeDodging)],
    ['stats.breakdown.total', percent(hit.total), 'stats.breakdown.totalTip'],
    [
      weapon ? 'stats.breakdown.weaponRoll' : 'stats.breakdown.fists',
      span(parts.roll.min, parts.roll.max),
      'stats.breakdown.rollTip',
    ],
    ['stats.breakdown.material', signed(parts.material)],
    ['sheet.attribute.strength', signed(parts.strength), 'stats.breakdown.strengthTip'],
    ['stats.breakdown.proficiency', signed(parts.proficiency), 'stats.breakdown.proficiencyTip'],
    ['stats.breakdown.race', signed(parts.race), 'stats.breakdown.raceTip'],
  ];
  return (
    <div class="combat">
      <PaperDoll entity={entity} />
      <div>
        <p class="from">
          {t('stats.head', {
            weapon: weapon?.name ?? t('stats.bareHands'),
            skill: skillName(card.skill),
            pct: card.skillValue,
            level: entity.level,
          })}
        </p>
        <div class="stats">
          <Figure
            name={t('stats.hitChance')}
            value={percent(hit.total)}
            sub={t('stats.hitChance.vs', { foe: foe.name })}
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
            value={card.perSwing.toFixed(1)}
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
            sub={
              card.backstab === null ? t('stats.backstab.needsSkill') : t('stats.backstab.sub', { mult: 3 })
            }
            tip={t('stats.backstab.tip')}
          />
          <Figure
            name={t('stats.defence.armour')}
            value={card.armour.mean.toFixed(1)}
            sub={t('stats.defence.toBeHit', { mod: signed(-card.dodging) })}
            tip={[
              ...card.armour.byPart.map(({ part, value }) =>
                t('stats.defence.partTip', { part: t(`gear.struck.${part}`), value: Math.round(value) }),
              ),
              t(card.rules === 'overhaul' ? 'stats.defence.dodgeTipOverhaul' : 'stats.defence.dodgeTip'),
            ].join('\n')}
          />
        </div>
        <p class="from">{t(`stats.rules.${card.rules}`)}</p>
      </div>
      <div>
        <Section title={t('stats.breakdown')} />
        <dl class="figures">
          {rows.map(([name, value, tip]) => (
            <>
              <dt title={tip && t(tip)}>{t(name)}</dt>
              <dd>{value}</dd>
            </>
          ))}
        </dl>
        <Section title={t('stats.swings.title')} />
        <dl class="figures">
          {card.swings.map(({ swing, damage: more, hit: chance }) => (
            <>
              <dt>{t(`stats.swing.${swing}`)}</dt>
              <dd>{t('stats.swings.mods', { dmg: signed(more), hit: signed(chance) })}</dd>
            </>
          ))}
        </dl>
      </div>
    </div>
  );
}
