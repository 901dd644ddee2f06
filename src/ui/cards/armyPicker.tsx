/** Picks the units of an army. */

import type { ComponentChildren } from 'preact';
import { useState } from 'preact/hooks';
import {
  armyRefusal,
  autoFill,
  CROWNS,
  costOf,
  KING,
  MAX_UNITS,
  OWN_ARMY,
  RECRUITS,
  type Unit,
} from '../../rules/cards/gambit/army';
import { RANGE } from '../../rules/cards/gambit/battle';
import { cardName } from '../../rules/cards/nimbrel/cardSet';
import { Button } from '../parts/button';
import { ChoiceRow, Section, StepRow } from '../parts/rows';
import { t } from '../words';

const key = (name: string, args?: Parameters<typeof t>[1]): string => t(`cards.kingsGambit.${name}`, args);

const unitText = ({ level, health, attack, reach }: Unit): string =>
  key(`unit.${reach}`, { level, hp: health, attack, range: RANGE });

/** `crown` is an index into CROWNS. */
export const CrownRow = ({ crown, change }: { readonly crown: number; change(crown: number): void }) => (
  <ChoiceRow
    label={key('head.crown')}
    note={key('king.line', { level: KING.level, hp: KING.health, attack: KING.attack })}
    value={crown}
    choices={CROWNS.map(({ king, land }, value) => ({
      value,
      label: key('king.name', { name: king, crown: land }),
    }))}
    onChange={change}
  />
);

export function ArmyPicker(props: {
  readonly army: readonly string[];
  change(army: readonly string[]): void;
  /** Shown above the army until it is ready. */
  readonly advice?: string;
  /** The label of the button that confirms the army. */
  readonly begin: string;
  onBegin(): void;
  /** More choices, shown with the army. */
  readonly children?: ComponentChildren;
}) {
  const { army, change, advice, begin, onBegin, children } = props;
  const [message, setMessage] = useState<string | null>(null);
  const { points } = OWN_ARMY;
  const left = points - costOf(army);
  const step = ({ id, cost }: Unit, by: 1 | -1) => {
    const name = cardName(id);
    const at = army.indexOf(id);
    if (by < 0) {
      if (at < 0) return;
      change(army.filter((_, index) => index !== at));
      setMessage(key('army.left', { name }));
    } else if (army.length >= MAX_UNITS) setMessage(key('army.full', { max: MAX_UNITS }));
    else if (cost > left) setMessage(key('army.tooDear', { name, cost, left }));
    else {
      change([...army, id]);
      setMessage(key('army.joined', { name }));
    }
  };
  return (
    <div class="gambit-army">
      <div class="gambit-moves">
        <b>{key('army.units', { n: army.length, max: MAX_UNITS })}</b>
        <b>{key('army.pointsLeft', { left, budget: points })}</b>
        <Button onPress={() => change([])}>{key('press.clear')}</Button>
        <Button onPress={() => change(autoFill(army, points, Math.random))}>{key('press.autofill')}</Button>
        <Button main first disabled={armyRefusal(army, points) !== null} onPress={onBegin}>
          {begin}
        </Button>
      </div>
      <p aria-live="polite">
        {message ?? (army.length === 0 ? key('next.addUnit') : (advice ?? key('next.start')))}
      </p>
      {children}
      <Section title={key('head.grid')} />
      {RECRUITS.map((unit) => {
        const count = army.filter((id) => id === unit.id).length;
        return (
          <StepRow
            key={unit.id}
            label={`${cardName(unit.id)} - ${key('unit.cost', { cost: unit.cost })}`}
            note={unitText(unit)}
            value={count}
            text={`${count}`}
            onStep={(by) => step(unit, by)}
          />
        );
      })}
    </div>
  );
}
