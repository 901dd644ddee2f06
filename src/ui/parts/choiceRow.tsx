/** A setting with named values: side by side if they fit, otherwise the chosen one, with a list of all. */

import { pickFromList } from './pickFromList';
import { type RowProps, RowText } from './rows';
import { vars } from './vars';

/** More choices than this do not fit side by side in every language. */
const MAX_SEGMENTS = 4;
/** The same for their letters: the number of choices times the longest label. */
const MAX_SEGMENT_LETTERS = 60;

export function ChoiceRow<Value extends string | number>(
  props: RowProps & {
    readonly value: Value;
    readonly choices: readonly { readonly value: Value; readonly label: string }[];
    onChange(value: Value): void;
  },
) {
  const { choices, onChange, label } = props;
  const at = Math.max(
    0,
    choices.findIndex(({ value }) => value === props.value),
  );
  const text = choices[at]?.label ?? '';
  const labels = choices.map((choice) => choice.label);
  const choose = (index: number) => onChange(choices[index]!.value);
  const longest = Math.max(...labels.map(({ length }) => length));
  const fits = choices.length <= MAX_SEGMENTS && longest * choices.length <= MAX_SEGMENT_LETTERS;
  const showAll = () => pickFromList(labels, choose, label, at);
  return (
    <label class="choosable row">
      <RowText {...props} />
      <span
        class={fits ? 'value segments' : 'value segments folded'}
        style={vars({ '--count': choices.length })}
      >
        {fits
          ? labels.map((name, index) => (
              <span key={choices[index]!.value} class={index === at ? 'chosen' : ''}>
                {name}
              </span>
            ))
          : `‹ ${text} ›`}
        <input
          type="range"
          min={0}
          max={choices.length - 1}
          step={1}
          value={at}
          disabled={props.disabled}
          aria-label={label}
          aria-valuetext={text}
          onInput={(event) => choose(event.currentTarget.valueAsNumber)}
          onPointerDown={(event) => {
            if (fits) return;
            event.preventDefault();
            showAll();
          }}
          // Enter and the pad's A click without a pointer.
          onClick={(event) => {
            if (event.detail !== 0) return;
            if (fits) choose((at + 1) % choices.length);
            else showAll();
          }}
        />
      </span>
    </label>
  );
}
