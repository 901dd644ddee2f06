/*
 * Lists the character's spells beside the details of the one in focus, and casts the one that is
 * clicked. The focused spell lives in a signal passed in by the caller, because the sheet's footer
 * keys use it too. Focusing a row writes that signal, and the details then follow.
 */
import { wholePoints } from '../../rules/character/vitals';
import type { Entity, SpellRecord } from '../../rules/entity';
import { castRefusal } from '../../rules/magic/cast';
import { EFFECTS, ELEMENTS } from '../../rules/magic/effects';
import { spellPointCost } from '../../rules/magic/spellCost';
import { nameOf } from '../../rules/tableNames';
import { t } from '../words';
import { skillName } from './characterWords';
import type { SheetPageProps } from './sheetHost';
import { effectLine, growthLines } from './spellWords';

/**
 * The school comes from the first effect alone, even if later effects belong to others. A spell
 * without effects looks up -1, finds nothing and shows no school. The element is left out when it
 * is plain magic.
 */
export function SpellDetails({ caster, spell }: { readonly caster: Entity; readonly spell: SpellRecord }) {
  const school = EFFECTS[spell.effects[0]?.type ?? -1]?.school;
  return (
    <>
      <h3>{nameOf('spell', spell.name)}</h3>
      <p class="from">
        {[
          ...(school ? [skillName(school)] : []),
          t(`spells.range.${spell.rangeType}`),
          ...(ELEMENTS[spell.element] === 'magic' ? [] : [t(`spells.element.${spell.element}`)]),
        ].join(' · ')}
      </p>
      <ul class="lines">
        {spell.effects.map((effect) => (
          <li key={`${effect.type}.${effect.subType}`}>
            {effectLine(caster, effect, spell.element)}
            {growthLines(effect).map((line) => (
              <small key={line}>{line}</small>
            ))}
          </li>
        ))}
      </ul>
      <p>{t('spells.cost', { points: spellPointCost(caster, spell) })}</p>
    </>
  );
}

export function SpellsPage({ host, spell: focused, close }: SheetPageProps) {
  const { entity } = host;
  const { spells } = entity;
  // Rests on the signal, not on the list: whoever owns the signal must set it to a spell before
  // the rows can appear.
  if (!focused.value) return <p class="message">{t('spells.none')}</p>;
  return (
    <div class="chooser">
      <div class="about">
        <SpellDetails caster={entity} spell={focused.value} />
      </div>
      <div class="choices">
        <p class="plain">
          {t('spells.points', { now: wholePoints('magicka', entity.magicka), most: entity.maxMagicka })}
        </p>
        <div>
          {spells.map((spell) => (
            <button
              key={spell.name}
              type="button"
              data-first={spell === spells[0] ? '' : undefined}
              class={`choosable row${castRefusal(entity, spell) ? ' faint' : ''}`}
              data-tells=""
              onFocus={() => (focused.value = spell)}
              onClick={() => {
                // The window has to close before the cast starts, as the host expects. A faint row
                // is still clickable, so a refused spell also reaches the host.
                close();
                host.cast(spell);
              }}
            >
              <span class="label">{nameOf('spell', spell.name)}</span>
              <span class="value">{spellPointCost(entity, spell)}</span>
            </button>
          ))}
        </div>
      </div>
    </div>
  );
}
