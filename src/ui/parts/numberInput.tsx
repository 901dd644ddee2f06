/** A number field with step buttons, usable by mouse, keys, pad and touch. */

import { t } from '../words';
import { Button } from './button';

/**
 * Every limit is optional: without them the components step by 0.1 and have no bounds.
 */
export interface NumberLimits {
  readonly step?: number;
  readonly min?: number;
  readonly max?: number;
}

interface NumberInputProps extends NumberLimits {
  readonly label: string;
  readonly value: number;
  onChange(value: number): void;
}

const DECIMALS = 1e4;
/**
 * Removes floating-point noise by keeping four decimals: 0.1 + 0.2 becomes 0.3. A step below
 * 0.00005 would be rounded away.
 */
const rounded = (value: number): number => Math.round(value * DECIMALS) / DECIMALS;

/** Parses a number and clamps it to the limits; null if the text is not a number. */
export function numberFrom(text: string, { min = -Infinity, max = Infinity }: NumberLimits): number | null {
  // `Number('')` is 0, so blank text needs its own test to count as no number. Text such as 1e999
  // becomes Infinity and is turned down by the finite check below.
  const value = text.trim() === '' ? Number.NaN : Number(text);
  return Number.isFinite(value) ? Math.min(max, Math.max(min, value)) : null;
}

export function NumberInput({ label, value, onChange, ...limits }: NumberInputProps) {
  const { step = 0.1, min = -Infinity, max = Infinity } = limits;
  return (
    <input
      type="number"
      class="choosable field"
      aria-label={label}
      step={String(step)}
      min={Number.isFinite(min) ? min : undefined}
      max={Number.isFinite(max) ? max : undefined}
      value={rounded(value)}
      onChange={(event) => {
        // The caller gets the clamped but unrounded number: 1.23456 is passed on as it is, while
        // the field shows 1.2346. Unreadable text calls nothing and the field returns to `value`.
        const read = numberFrom(event.currentTarget.value, limits);
        if (read !== null) onChange(read);
        // Replaces invalid input or values beyond a limit.
        event.currentTarget.value = String(rounded(read ?? value));
      }}
    />
  );
}

export function MeasureRow(props: NumberInputProps) {
  const { label, value, onChange, ...limits } = props;
  const { step = 0.1, min = -Infinity, max = Infinity } = limits;
  // Clamps before rounding: from 0.95 with step 0.1 and max 1, the sum 1.05 becomes 1. At a limit
  // the press still calls `onChange`, with the same value.
  const turn = (by: number) => onChange(rounded(Math.min(max, Math.max(min, value + by))));
  return (
    <div class="row measure">
      <span class="label">{label}</span>
      <Button label={t('menu.settings.less', { name: label })} onPress={() => turn(-step)}>
        −
      </Button>
      <NumberInput {...props} />
      <Button label={t('menu.settings.more', { name: label })} onPress={() => turn(step)}>
        +
      </Button>
    </div>
  );
}
