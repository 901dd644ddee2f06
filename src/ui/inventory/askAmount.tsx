/** Asks for an amount: items of a stack, or gold. */

import { useSignal } from '@preact/signals';
import { useRef } from 'preact/hooks';
import { Button } from '../parts/button';
import { SliderRow } from '../parts/rows';
import { Window } from '../parts/window';
import { showWindow } from '../parts/windowStack';
import { t } from '../words';

/** Up to this amount the slider has every number; beyond it, only round ones. */
const MAX_EXACT = 100;
const MAX_STEPS = 50;

/** The slider's amounts. Their number is limited so that keys can step through all of them. */
export function amountsUpTo(most: number): readonly number[] {
  if (most <= MAX_EXACT) return Array.from({ length: Math.max(1, most) }, (_, index) => index + 1);
  const rough = most / MAX_STEPS;
  const magnitude = 10 ** Math.floor(Math.log10(rough));
  const step = [1, 2, 5, 10].map((times) => times * magnitude).find((round) => round >= rough)!;
  const round = Array.from({ length: Math.floor(most / step) }, (_, index) => (index + 1) * step);
  return round.at(-1) === most ? round : [...round, most];
}

function Amount(props: {
  readonly name: string;
  readonly most: number;
  /** The label of the button that confirms. */
  readonly deed: string;
  readonly question: string;
  /** The default is all of them instead of about half. */
  readonly all: boolean;
  /** The initial amount, instead of about half. */
  readonly first: number | undefined;
  close(): void;
  answer(n: number): void;
}) {
  const { name, most, deed, question, all, first, close, answer } = props;
  const amounts = amountsUpTo(most);
  // Kept as text, so that a field that is empty for a moment does not become 1.
  const written = useSignal(String(first ?? ((!all && amounts[Math.ceil(amounts.length / 2) - 1]) || most)));
  const wished = Math.min(most, Math.max(1, Number(written.value)));
  // The slider shows the nearest amount below the typed one.
  const at = amounts.findLastIndex((amount) => amount <= wished);
  const choose = () => {
    close();
    answer(wished);
  };
  const field = useRef<HTMLInputElement>(null);
  // Digits go into the field, also while the slider has the focus.
  const write = (event: KeyboardEvent) => {
    if (!/^\d$/.test(event.key) || event.target === field.current) return;
    event.preventDefault();
    written.value = event.key;
    field.current?.focus();
    field.current?.setSelectionRange(1, 1);
  };
  return (
    <Window title={name} size="small" onClose={close}>
      <form onSubmit={(event) => event.preventDefault()} onKeyDown={write}>
        <SliderRow
          label={question}
          value={Math.max(0, at)}
          min={0}
          max={amounts.length - 1}
          step={1}
          text={String(wished)}
          onChange={(value) => (written.value = String(amounts[value] ?? most))}
        />
        <input
          ref={field}
          class="choosable field"
          inputMode="numeric"
          aria-label={question}
          value={written.value}
          onFocus={(event) => event.currentTarget.select()}
          onInput={(event) => (written.value = event.currentTarget.value.replace(/\D/g, ''))}
        />
        <div class="buttons" style={{ marginTop: '1rem' }}>
          <Button main submits onPress={choose}>
            {deed}
          </Button>
        </div>
      </form>
    </Window>
  );
}

interface AmountWords {
  readonly deed: string;
  readonly question?: string;
  readonly all?: boolean;
  readonly first?: number;
}

export const askAmount = (
  name: string,
  most: number,
  answer: (wished: number) => void,
  { deed, question = t('gear.howMany'), all = false, first }: AmountWords,
): (() => void) =>
  showWindow((close) => <Amount {...{ name, most, deed, question, all, first, close, answer }} />);
