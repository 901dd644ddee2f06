/** How many of a stack, or how much gold? */

import { useSignal } from '@preact/signals';
import { Button } from '../parts/button';
import { SliderRow } from '../parts/rows';
import { Window } from '../parts/window';
import { showWindow } from '../parts/windowStack';
import { t } from '../words';

/** Up to here the slider knows every number; beyond, it goes by round ones. */
const COUNTED = 100;
const STEPS = 50;

/** The amounts that one can choose from: never more than a key can walk through. */
export function amountsUpTo(most: number): readonly number[] {
  if (most <= COUNTED) return Array.from({ length: Math.max(1, most) }, (_, index) => index + 1);
  const rough = most / STEPS;
  const magnitude = 10 ** Math.floor(Math.log10(rough));
  const step = [1, 2, 5, 10].map((times) => times * magnitude).find((round) => round >= rough)!;
  const round = Array.from({ length: Math.floor(most / step) }, (_, index) => (index + 1) * step);
  return round.at(-1) === most ? round : [...round, most];
}

function Amount(props: {
  readonly name: string;
  readonly most: number;
  close(): void;
  answer(n: number): void;
}) {
  const { name, most, close, answer } = props;
  const amounts = amountsUpTo(most);
  const at = useSignal(Math.ceil(amounts.length / 2) - 1);
  const wished = amounts[at.value] ?? most;
  return (
    <Window title={name} size="small" onClose={close}>
      <SliderRow
        label={t('gear.howMany')}
        value={at.value}
        min={0}
        max={amounts.length - 1}
        step={1}
        text={String(wished)}
        onChange={(value) => (at.value = value)}
      />
      <div class="buttons" style={{ marginTop: '1rem' }}>
        <Button
          main
          onPress={() => {
            close();
            answer(wished);
          }}
        >
          {t('gear.ok')}
        </Button>
      </div>
    </Window>
  );
}

export const askAmount = (name: string, most: number, answer: (wished: number) => void): (() => void) =>
  showWindow((close) => <Amount name={name} most={most} close={close} answer={answer} />);
