import { useSignal } from '@preact/signals';
import type { Entity, SpellEffect, SpellRecord } from '../../rules/entity';
import { castRefusal } from '../../rules/magic/cast';
import { chanceAt, durationAt, EFFECTS, ELEMENTS, effectName, magnitudeAt } from '../../rules/magic/effects';
import { spellPointCost } from '../../rules/magic/spellCost';
import { t } from '../words';
import type { SheetPageProps } from './characterSheet';
import { skillName } from './characterWords';

/** What an effect does when this character casts it. */
function effectLine(caster: Entity, effect: SpellEffect): string {
  const row = EFFECTS[effect.type];
  const { min, max } = magnitudeAt(effect, caster.level);
  const minutes = durationAt(effect, caster.level);
  const parts = [
    ...(row?.figures.includes('m') && max > 0 ? [min === max ? String(min) : `${min}–${max}`] : []),
    ...(row?.figures.includes('c') ? [`${chanceAt(effect, caster.level)} %`] : []),
    ...(minutes > 0 ? [t('spells.minutes', { n: minutes })] : []),
  ];
  return `${effectName(effect)}${parts.length > 0 ? `: ${parts.join(', ')}` : ''}`;
}

export function SpellDetails({ caster, spell }: { readonly caster: Entity; readonly spell: SpellRecord }) {
  const school = EFFECTS[spell.effects[0]?.type ?? -1]?.school;
  return (
    <>
      <h3>{spell.name}</h3>
      <p class="from">
        {[
          ...(school ? [skillName(school)] : []),
          t(`spells.range.${spell.rangeType}`),
          ...(ELEMENTS[spell.element] === 'magic' ? [] : [t(`spells.element.${spell.element}`)]),
        ].join(' · ')}
      </p>
      <ul class="lines">
        {spell.effects.map((effect) => (
          <li key={`${effect.type}.${effect.subType}`}>{effectLine(caster, effect)}</li>
        ))}
      </ul>
      <p>{t('spells.cost', { points: spellPointCost(caster, spell) })}</p>
    </>
  );
}

export function SpellsPage({ host, close }: SheetPageProps) {
  const { entity } = host;
  const { spells } = entity;
  const lit = useSignal(spells[0]);
  if (!lit.value) return <p class="message">{t('spells.none')}</p>;
  return (
    <div class="chooser">
      <div class="about">
        <SpellDetails caster={entity} spell={lit.value} />
      </div>
      <div class="choices">
        <p class="plain">
          {t('spells.points', { now: Math.floor(entity.magicka), most: entity.maxMagicka })}
        </p>
        <div>
          {spells.map((spell) => (
            <button
              key={spell.name}
              type="button"
              class={`choosable row${castRefusal(entity, spell) ? ' faint' : ''}`}
              onFocus={() => (lit.value = spell)}
              onClick={() => {
                close();
                host.cast(spell);
              }}
            >
              <span class="label">{spell.name}</span>
              <span class="value">{spellPointCost(entity, spell)}</span>
            </button>
          ))}
        </div>
      </div>
    </div>
  );
}
