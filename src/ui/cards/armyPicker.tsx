/** Picks the king and the units of an army. */

import type { ComponentChildren } from 'preact';
import { useState } from 'preact/hooks';
import {
  armyRefusal,
  autoFill,
  CROWNS,
  type Crown,
  costOf,
  KING,
  landName,
  MAX_UNITS,
  OWN_ARMY,
  RECRUITS,
  type Unit,
  unitOf,
} from '../../rules/cards/gambit/army';
import { RANGE } from '../../rules/cards/gambit/battle';
import { cardName } from '../../rules/cards/nimbrel/cardSet';
import { labelled, sentences } from '../../text/compose';
import { Face } from '../inventory/paperDoll';
import { Button } from '../parts/button';
import { Announced } from '../parts/notice';
import { Section } from '../parts/rows';
import { t } from '../words';
import { CardPicture } from './creatureCard';
import './gambit.css';

/**
 * The lowest cost among all recruits. With fewer points left than this, no unit can be added.
 */
const CHEAPEST = Math.min(...RECRUITS.map(({ cost }) => cost));

/**
 * The text key depends on the unit's reach. All figures are passed whichever key is chosen,
 * including the range, which is one constant for all units.
 */
const unitText = ({ level, health, attack, reach }: Unit): string =>
  t(`cards.kingsGambit.unit.${reach}`, { level, hp: health, attack, range: RANGE });

/** `crown` is an index into CROWNS. */
export const CrownRow = ({ crown, change }: { readonly crown: number; change(crown: number): void }) => {
  // `crown` must be a valid index, as the assertion hides a missing entry from the type check and
  // the lines below read its fields.
  const leader = CROWNS[crown]!;
  const nameOf = (one: Crown) => t('cards.kingsGambit.king.name', { name: one.king, crown: landName(one) });
  return (
    <>
      <Section title={t('cards.kingsGambit.head.crown')} />
      <div class="crowns">
        {CROWNS.map((one, at) => (
          <button
            key={one.king}
            type="button"
            class="choosable"
            aria-pressed={at === crown}
            aria-label={nameOf(one)}
            onClick={() => change(at)}
          >
            <Face gender="male" race={one.race} face={one.face} />
          </button>
        ))}
        <p>
          <b>{nameOf(leader)}</b>
          <br />
          {t('cards.kingsGambit.king.line', { level: KING.level, hp: KING.health, attack: KING.attack })}
        </p>
      </div>
    </>
  );
};

/** A unit with its figures. Pressing it adds it to the army, or removes it. */
function UnitTile(props: {
  readonly unit: Unit;
  readonly title: string;
  readonly count?: number;
  /**
   * Sets only `aria-disabled`, so the tile can still be focused and pressed. The press then
   * reaches `onPress`, where the picker explains why the unit cannot join.
   */
  readonly disabled?: boolean;
  readonly first?: boolean;
  show(unit: Unit): void;
  onPress(): void;
}) {
  // Tiles of the army pass no count and so show the bare name; tiles of the recruits show, for
  // example, "× 2" once two are in the army.
  const { unit, title, count = 0, disabled, first, show, onPress } = props;
  const { id, cost, level, health, attack, reach } = unit;
  return (
    <button
      type="button"
      class="choosable unit-tile"
      title={title}
      aria-disabled={disabled}
      data-first={first ? '' : undefined}
      onFocus={() => show(unit)}
      onClick={onPress}
    >
      <CardPicture id={id} />
      <b>{count > 0 ? `${cardName(id)} × ${count}` : cardName(id)}</b>
      <span>
        {t('cards.kingsGambit.chip.cost', { n: cost })} · {t(`cards.kingsGambit.chip.${reach}`)}
      </span>
      <span>
        {t('cards.kingsGambit.chip.level', { n: level })} ·{' '}
        {t('cards.kingsGambit.chip.health', { n: health })} ·{' '}
        {t('cards.kingsGambit.chip.attack', { n: attack })}
      </span>
    </button>
  );
}

/**
 * The parent owns the army: each change goes out through `change` as a new array, and the new army
 * comes back as a prop. Only the message and the unit shown in detail are kept here.
 */
export function ArmyPicker(props: {
  readonly army: readonly string[];
  change(army: readonly string[]): void;
  /** The name of the king who leads the army. */
  readonly king: string;
  /** A hint once the army is complete. */
  readonly advice?: string;
  /** The label of the button that confirms the army. */
  readonly begin: string;
  /** Why the battle cannot begin now, whatever the army is. */
  readonly waits?: string | null;
  onBegin(): void;
  /** More choices, shown with the army. */
  readonly children?: ComponentChildren;
}) {
  // `waits` needs its default of null, since the button below compares it with null and an
  // undefined value would keep it disabled.
  const { army, change, king, advice, begin, waits = null, onBegin, children } = props;
  // The answer to the last press. While it is null, the hint from `next` is shown in its place.
  const [message, setMessage] = useState<string | null>(null);
  // The unit that had the focus last. It is set by tiles of both lists and stays when the focus
  // moves elsewhere.
  const [shown, show] = useState<Unit | null>(null);
  const { points } = OWN_ARMY;
  // Worked out anew from the army at each render, so it cannot drift from what the army holds.
  const left = points - costOf(army);
  // Null if the army may fight. Together with `waits` it decides whether the battle can begin.
  const refusal = armyRefusal(army, points);
  // The checks go from the general to the particular, so that the message names the widest reason.
  // With 3 points left and a cheapest unit of 4, all points count as spent; with 5 left, a unit of
  // 6 is merely too dear. The same unit may be added more than once.
  const add = ({ id, cost }: Unit) => {
    const name = cardName(id);
    if (army.length >= MAX_UNITS) setMessage(t('cards.kingsGambit.army.full', { max: MAX_UNITS }));
    else if (left < CHEAPEST) setMessage(t('cards.kingsGambit.army.spent'));
    else if (cost > left) setMessage(t('cards.kingsGambit.army.tooDear', { name, cost, left }));
    else {
      change([...army, id]);
      setMessage(t('cards.kingsGambit.army.joined', { name }));
    }
  };
  // Removes by position and not by id, since ids can repeat: taking position 2 from a, b, a leaves
  // a, b and keeps the first a.
  const remove = (at: number) => {
    setMessage(t('cards.kingsGambit.army.left', { name: cardName(army[at]!) }));
    change(army.filter((_, index) => index !== at));
  };
  const clear = () => {
    // Only an army that was already empty gets a message. Otherwise the message is cleared, and
    // the hint to add a unit appears by itself.
    setMessage(army.length === 0 ? t('cards.kingsGambit.army.empty') : null);
    change([]);
  };
  // An empty army comes before every other hint, then the reason for waiting, then the advice.
  // Because of `??`, an empty string counts as a given hint.
  const next = () => {
    if (army.length === 0) return t('cards.kingsGambit.next.addUnit');
    return waits ?? advice ?? t('cards.kingsGambit.next.start');
  };
  // The answer to a press hides the hint until it is cleared. If the result is an empty string,
  // the paragraph is left out.
  const words = message ?? next();
  return (
    <div class="gambit-army before-game">
      <div class="gambit-moves">
        {words !== '' && (
          <p>
            <Announced text={words} />
          </p>
        )}
        <Button onPress={clear}>{t('cards.kingsGambit.press.clear')}</Button>
        <Button
          onPress={() => {
            // The units already picked are handed over along with the full budget, not the points
            // left. Clearing the message afterwards lets the hint for the new army show.
            change(autoFill(army, points, Math.random));
            setMessage(null);
          }}
        >
          {t('cards.kingsGambit.press.autofill')}
        </Button>
        <Button main first disabled={refusal !== null || waits !== null} onPress={onBegin}>
          {begin}
        </Button>
      </div>
      {children}
      <div class="gambit-moves">
        <Section title={t('cards.kingsGambit.head.army')} />
        <p>{t('cards.kingsGambit.army.king', { king })}</p>
        <b>{t('cards.kingsGambit.army.units', { n: army.length, max: MAX_UNITS })}</b>
        <b>{t('cards.kingsGambit.army.pointsLeft', { left, budget: points })}</b>
      </div>
      <div class="units">
        {army.map((id, at) => (
          <UnitTile
            key={`${at} ${id}`}
            unit={unitOf(id)}
            title={t('cards.kingsGambit.press.remove')}
            show={show}
            onPress={() => remove(at)}
          />
        ))}
      </div>
      <div class="gambit-moves">
        <Section title={t('cards.kingsGambit.head.grid')} />
        {shown && (
          <p>
            {sentences(
              labelled(t('cards.kingsGambit.head.unit'), cardName(shown.id)),
              t('cards.kingsGambit.unit.cost', { cost: shown.cost }),
              unitText(shown),
            )}
          </p>
        )}
      </div>
      <div class="units">
        {RECRUITS.map((unit) => (
          <UnitTile
            key={unit.id}
            unit={unit}
            title={t('cards.kingsGambit.press.more')}
            count={army.filter((id) => id === unit.id).length}
            disabled={unit.cost > left || army.length >= MAX_UNITS}
            show={show}
            onPress={() => add(unit)}
          />
        ))}
      </div>
    </div>
  );
}
