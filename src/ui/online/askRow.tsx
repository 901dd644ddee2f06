/*
 * Keeps the typed text in a signal and hands it to the caller, trimmed, when the form is submitted
 * by button or Enter.
 */
import { useSignal } from '@preact/signals';
import './onlineWindow.css';

/** A text field with a button that submits it. */
export function AskRow(props: {
  readonly label: string;
  readonly act: string;
  onSubmit(text: string): void;
}) {
  const text = useSignal('');
  return (
    <form
      class="address"
      onSubmit={(event) => {
        // Otherwise the browser would submit the form itself and load a page.
        event.preventDefault();
        // "  Oats " is passed on as "Oats"; spaces alone pass nothing, but the field is cleared
        // either way.
        if (text.value.trim() !== '') props.onSubmit(text.value.trim());
        text.value = '';
      }}
    >
      <label class="entry-field">
        <span>{props.label}</span>
        <input
          class="choosable field"
          type="text"
          maxLength={200}
          spellcheck={false}
          value={text.value}
          onInput={(event) => {
            text.value = event.currentTarget.value;
          }}
        />
      </label>
      <button type="submit" class="choosable button">
        {props.act}
      </button>
    </form>
  );
}
