/*
 * Lays out the combat page in three columns: the doll, the main figures with the attributes and
 * skills that matter, and a breakdown of how hit chance and damage come about. The page and
 * `CombatFigures` each call `cardOf`, so both need the same entity and weapon for the columns to
 * agree. Values are turned into text before the markup, while most labels travel as text keys and
 * are translated as the rows are drawn. If no card can be calculated, a single message replaces
 * the page.
 */
import { attributeOf, skillOf } from '../../rules/character/attributes';
import type { Attribute, Skill } from '../../rules/entity';
import { isBow } from '../../rules/items/weapons';
import { tileFor } from '../../systems/settings/featureTiles';
import { PaperDoll } from '../inventory/paperDoll';
import { Section } from '../parts/rows';
import { t } from '../words';
import { attributeName, signed, skillName } from './characterWords';
import { CombatFigures, cardOf, percent, span } from './combatFigures';
import type { SheetPageProps } from './sheetHost';

/** Attributes and skills that matter in a fight, besides the weapon's skill. */
const IN_PLAY = {
  attributes: ['strength', 'agility', 'speed', 'luck'] satisfies Attribute[],
  skills: ['Dodging', 'CriticalStrike', 'Backstabbing'] satisfies Skill[],
} as const;

export function CombatPage({ host }: SheetPageProps) {
  const { entity, weapon } = host;
  const card = cardOf(entity, weapon);
  // Leaves before anything reads the card, and shows the same message that `CombatFigures` would.
  if (!card) return <p class="message">{t('stats.error')}</p>;
  const { hit, plainHit, damage, parts, skill } = card;
  // Each row is a label key, a finished value and, optionally, a tip key; values must be
  // translated here already, as the two-handed strength text is. Hit rows come first and end in
  // their total, then the parts of the damage. The total is `plainHit`, while the hit chance in
  // `CombatFigures` is `hit.total`, so the two can differ.
  const rows: readonly (readonly [string, string, string?])[] = [
    ['stats.breakdown.attack', signed(hit.attack), 'stats.breakdown.attackTip'],
    ['stats.breakdown.adjustments', signed(hit.adjustments), 'stats.breakdown.adjustmentsTip'],
    ['stats.breakdown.foeArmour', signed(hit.foeArmour), 'stats.breakdown.foeArmourTip'],
    ['stats.breakdown.foeDodging', signed(hit.foeDodging)],
    ['stats.breakdown.total', percent(plainHit), 'stats.breakdown.totalTip'],
    [
      weapon ? 'stats.breakdown.weaponRoll' : 'stats.breakdown.fists',
      span(parts.roll.min, parts.roll.max),
      'stats.breakdown.rollTip',
    ],
    ['stats.breakdown.material', signed(parts.material)],
    [
      'sheet.attribute.strength',
      parts.twoHanded
        ? t('stats.breakdown.twoHanded', { mod: signed(parts.strength) })
        : signed(parts.strength),
      'stats.breakdown.strengthTip',
    ],
    ['stats.breakdown.proficiency', signed(parts.proficiency), 'stats.breakdown.proficiencyTip'],
    ['stats.breakdown.race', signed(parts.race), 'stats.breakdown.raceTip'],
  ];
  // The skill that the card was calculated with goes in front of the three fixed ones. The two
  // property names also serve as the `kind` in the markup and as the end of the `stats.` text
  // keys, so they have to change together.
  const inPlay = {
    attributes: IN_PLAY.attributes.map((one) => `${attributeName(one)} ${attributeOf(entity, one)}`),
    skills: [skill, ...IN_PLAY.skills].map((one) => `${skillName(one)} ${skillOf(entity, one)}`),
  };
  // A bow gets one row, the damage of a shot. Other weapons, and bare hands, add a row for each
  // swing, with what it changes in damage and hit chance.
  const shoots = isBow(weapon);
  return (
    <div class="combat">
      <PaperDoll entity={entity} />
      <div>
        <CombatFigures entity={entity} weapon={weapon} />
        <p class="from">{t(`stats.rules.${card.rules}`, { feature: tileFor('pcaao').title })}</p>
        {(['attributes', 'skills'] as const).map((kind) => (
          <p key={kind} class="plain">
            <b>{t(`stats.${kind}`)}</b> {inPlay[kind].join(' · ')}
          </p>
        ))}
      </div>
      <div>
        <Section title={t('stats.breakdown')} />
        <p class="from">{t('stats.foes.against', { level: entity.level })}</p>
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
          <dt>{t(shoots ? 'stats.swings.shot' : 'stats.swings.hit')}</dt>
          <dd>{span(damage.min, damage.max)}</dd>
          {!shoots &&
            card.swings.map(({ swing, damage: more, hit: chance }) => {
              // The swing's own `damage` and `hit` are renamed in the parameters, because the
              // card's values of those names are in use around them.
              const name = t(`stats.swing.${swing}`);
              // Used twice, in the cell and inside its tip. A swing with 4 more damage and 10 less
              // to hit passes +4 and −10.
              const mods = t('stats.swings.mods', { dmg: signed(more), hit: signed(chance) });
              return (
                <>
                  <dt title={t('stats.swings.rowTip', { swing: name, mods })}>{name}</dt>
                  <dd>{mods}</dd>
                </>
              );
            })}
        </dl>
      </div>
    </div>
  );
}
