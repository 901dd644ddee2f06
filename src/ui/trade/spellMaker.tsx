/** The spellmaker: up to three effects, a range, and a name. */

import { useSignal } from '@preact/signals';
import { type Entity, RANGE, type SpellEffect, type SpellRecord } from '../../rules/entity';
import { isHostile } from '../../rules/magic/cast';
import { ELEMENTS, effectName } from '../../rules/magic/effects';
import { spellPointCost } from '../../rules/magic/spellCost';
import {
  FIGURES,
  figureOf,
  figuresOf,
  MAX_EFFECTS,
  makeSpell,
  makingPrice,
  newEffect,
  subjectsOf,
  TEACHABLE,
  withFigure,
} from '../../rules/magic/spellMaker';
import { nameOf } from '../../rules/tableNames';
import { lastingText } from '../character/spellWords';
import { ChoiceRow } from '../parts/choiceRow';
import { KeyButton } from '../parts/keyPrompt';
import { NoticeLine, useAnnounced, useNotice } from '../parts/notice';
import { pickFromList } from '../parts/pickFromList';
import { ActionRow, Section, SliderRow } from '../parts/rows';
import { Window } from '../parts/window';
import { showWindow } from '../parts/windowStack';
import { t } from '../words';

/**
 * The element may be left out, as in the picker, where an effect is named before it belongs to a
 * spell.
 */
const nameOfEffect = (effect: SpellEffect, element?: number): string =>
  nameOf('effect', effectName(effect, element));

/**
 * Keeps no state: each control builds a whole new effect and passes it up, and the parent puts it
 * in the place of the old one. Effects are never changed in place, because the spell signal would
 * not notice.
 */
function EffectRows(props: {
  readonly effect: SpellEffect;
  readonly element: number;
  onChange(effect: SpellEffect): void;
  onRemove(): void;
}) {
  const { effect, element, onChange, onRemove } = props;
  // The index in this list is the subType. An effect without one is shown as having the first
  // subject, and an effect without subjects gets no such row.
  const subjects = subjectsOf(effect);
  return (
    <>
      <Section title={nameOfEffect(effect, element)} />
      {subjects.length > 0 && (
        <ChoiceRow
          label={t('make.subject')}
          value={effect.subType ?? 0}
          choices={subjects.map((_, subType) => ({
            value: subType,
            label: nameOfEffect({ ...effect, subType }, element),
          }))}
          onChange={(subType) => onChange({ ...effect, subType })}
        />
      )}
      {figuresOf(effect).map((figure) => {
        // The limits belong to the kind of figure, not to the effect, so every effect with a
        // duration has the same slider range for it.
        const { min, max } = FIGURES[figure];
        const value = figureOf(effect, figure);
        return (
          <SliderRow
            key={figure}
            label={t(`make.figure.${figure}`)}
            {...{ min, max, value }}
            step={1}
            text={figure === 'duration' ? lastingText(value) : String(value)}
            onChange={(wished) => onChange(withFigure(effect, figure, wished))}
          />
        );
      })}
      <ActionRow label={t('make.remove')} onPress={onRemove} />
    </>
  );
}

/**
 * The spell being made is one signal holding a whole record. Edits replace that record, and the
 * price, the point cost and the rows are worked out from it on each redraw. Nothing reaches the
 * entity before makeSpell is called.
 */
function SpellMaker({ entity, close }: { readonly entity: Entity; readonly close: () => void }) {
  const spell = useSignal<SpellRecord>({ name: '', element: 4, rangeType: RANGE.self, icon: 0, effects: [] });
  const notice = useNotice();
  // Lays the changed fields over a copy of the spell, then calls say() without a text, so that the
  // result of an earlier attempt is not left beside a spell that has since changed.
  const change = (by: Partial<SpellRecord>) => {
    spell.value = { ...spell.value, ...by };
    notice.say();
  };
  const { effects, name, rangeType, element } = spell.value;
  // Only the first effect sets the range. Adding a second one leaves it alone, so a range picked
  // by the player survives; after all effects are removed, the next one sets it again.
  const add = (effect: SpellEffect) => {
    // Built first because isHostile has to judge the spell with the new effect in it; the current
    // one is still empty when the first effect is added.
    const made = { ...spell.value, effects: [...effects, effect] };
    // Hostile spells start with a target range, so that the player does not hit themselves.
    change(effects.length > 0 ? made : { ...made, rangeType: isHostile(made) ? RANGE.target : RANGE.self });
  };
  // A refusal is a key that completes the name of its message, and null means the spell was made.
  // After a refusal the spell stays as it is, so the player can adjust it and try again.
  const make = () => {
    const refusal = makeSpell(entity, spell.value);
    notice.say(refusal ? t(`make.refuse.${refusal}`) : t('make.done', { name }), refusal !== null);
    // Set directly and not through change(), which would replace the message just given. Name and
    // effects are emptied, while range and element stay for the next spell.
    if (!refusal) spell.value = { ...spell.value, name: '', effects: [] };
  };
  // Worked out on each redraw, so the footer follows every slider. The player's maximum magicka
  // and gold go along for comparison.
  const costs = {
    points: spellPointCost(entity, spell.value),
    most: entity.maxMagicka,
    gold: makingPrice(entity, spell.value),
    purse: entity.gold,
  };
  // Without effects there is nothing to price, so only the player's gold is shown.
  const costText = effects.length > 0 ? t('make.costs', costs) : t('gear.gold', { gold: entity.gold });
  useAnnounced(costText);
  return (
    <Window
      title={t('make.title')}
      size="middle"
      onClose={close}
      footer={
        <>
          <b>{costText}</b>
          <KeyButton does="agree" label={t('make.make')} disabled={effects.length === 0} onPress={make} />
          <NoticeLine of={notice} />
        </>
      }
    >
      <input
        class="choosable field"
        maxLength={40}
        placeholder={t('make.name')}
        aria-label={t('make.name')}
        value={name}
        onInput={(event) => change({ name: event.currentTarget.value })}
      />
      {effects.map((effect, place) => (
        <EffectRows
          key={`${effect.type} ${place}`}
          effect={effect}
          element={element}
          onChange={(changed) => change({ effects: effects.with(place, changed) })}
          onRemove={() => change({ effects: effects.toSpliced(place, 1) })}
        />
      ))}
      {effects.length < MAX_EFFECTS && (
        <ActionRow
          label={t('make.add')}
          value="›"
          onPress={() =>
            pickFromList(
              TEACHABLE.map((type) => {
                const name = nameOfEffect({ type });
                // The plain name stands for just one subject, so effects with two or more get a
                // wording that says there are others; the subject itself is chosen later in the
                // effect's rows. The picker's index is used on TEACHABLE, so this list must keep
                // its order and length.
                return subjectsOf({ type }).length > 1 ? t('make.orAnother', { name }) : name;
              }),
              (index) => add(newEffect(TEACHABLE[index]!)),
              t('make.add'),
            )
          }
        />
      )}
      <ChoiceRow
        label={t('make.range')}
        value={rangeType}
        choices={Object.values(RANGE).map((value) => ({ value, label: t(`spells.range.${value}`) }))}
        onChange={(value) => change({ rangeType: value })}
      />
      <ChoiceRow
        label={t('make.element')}
        value={element}
        choices={ELEMENTS.map((key, value) => ({ value, label: t(`make.element.${key}`) }))}
        onChange={(value) => change({ element: value })}
      />
    </Window>
  );
}

export const showSpellMaker = (entity: Entity): (() => void) =>
  showWindow((close) => <SpellMaker entity={entity} close={close} />);
