/** The on-screen keyboard for gamepads. Each press types into the selected field. */

import { useSignal } from '@preact/signals';
import { currentLanguage } from '../../text/textManager';
import { t } from '../words';
import { Button } from './button';
import { KeyButton } from './keyPrompt';
import type { WrittenField } from './pad/menuPad';
import { Window } from './window';
import './screenLetters.css';

const ROMAN = ['qwertyuiop', 'asdfghjkl', 'zxcvbnm'] as const;
/**
 * A character may occur only once in a row of keys, because it is also the `key` of its button.
 */
const SIGNS = '.,!?-\'"@_:;/()#+&';
/** Languages with their own alphabet, by keyboard row. Others add the letters in ADDED to the Latin ones. */
const ALPHABETS: Readonly<Record<string, readonly string[]>> = {
  el: ['ςερτυθιοπώ', 'ασδφγηξκλή', 'ζχψωβνμάέίόύ'],
  ru: ['йцукенгшщзхъ', 'фывапролджэ', 'ячсмитьбюё'],
  uk: ['йцукенгшщзхї', 'фівапролджє', 'ячсмитьбюґ'],
};
const ADDED: Readonly<Record<string, string>> = {
  cs: 'áčďéěíňóřšťúůýž',
  da: 'æøå',
  de: 'äöüß',
  fi: 'äöå',
  fr: 'àâæçéèêëîïôœùûü',
  hu: 'áéíóöőúüű',
  nb: 'æøå',
  nl: 'éëïö',
  pl: 'ąćęłńóśźż',
  'pt-BR': 'áâãàçéêíóôõú',
  ro: 'ăâîșț',
  sv: 'åäö',
  tr: 'çğıöşü',
  vi: 'ăâđêôơư',
};

function rowsOf(language: string): readonly string[] {
  // Addresses and names of other players may need Latin letters in every language.
  const letters = [...(ALPHABETS[language] ?? []), ...ROMAN, ADDED[language] ?? ''];
  // The language's own alphabet comes before the Latin rows, so `rows[1]` is the player's first
  // row of letters. Russian gets eight rows and German six; without added letters the empty row is
  // dropped.
  return ['1234567890', ...letters, SIGNS].filter((row) => row !== '');
}

/**
 * The text lives in the field itself. Each key works out the whole new value, and `write` puts it
 * there and tells the field's owner.
 */
export function ScreenLetters({ field, close }: { readonly field: WrittenField; close(): void }) {
  // Evaluated for the first render only. As `write` turns capitals off, a name starts with a
  // capital and goes on in small letters.
  const capitals = useSignal(field.value === '' && field.type !== 'password');
  // Preact does not watch the field's value. Reading this counter subscribes the component, so
  // raising it shows the new text.
  const redraw = useSignal(0);
  void redraw.value;
  const write = (value: string) => {
    // Browsers apply `maxLength` to typing, not to values set by code, so it is checked here. It
    // is -1 if the field has no limit.
    if (field.maxLength >= 0 && value.length > field.maxLength) return;
    field.value = value;
    // Setting `value` fires no event, so the owner would not hear of it. The value must be set
    // first, because listeners read it from the field.
    field.dispatchEvent(new Event('input', { bubbles: true }));
    capitals.value = false;
    // Redraws later, because the field's owner may refuse the letter.
    setTimeout(() => redraw.value++);
  };
  const { value } = field;
  const shown = field.type === 'password' ? '•'.repeat(value.length) : value;
  const rows = field.inputMode === 'numeric' ? ['1234567890'] : rowsOf(currentLanguage());
  // The Enter sent here is not a trusted event: it reaches listeners, but `attachUiKeys` does not
  // take it for a switch to the keyboard.
  const send = () => {
    close();
    field.dispatchEvent(
      new KeyboardEvent('keydown', { key: 'Enter', code: 'Enter', bubbles: true, cancelable: true }),
    );
  };
  return (
    <Window
      title={field.getAttribute('aria-label') ?? (field.closest('label')?.textContent || field.placeholder)}
      size="small"
      onClose={close}
      closeLabel={t('menu.hud.resetDone')}
      footer={
        <>
          <KeyButton
            does="erase"
            label={t('menu.save.delete')}
            disabled={value === ''}
            onPress={() => write([...value].slice(0, -1).join(''))}
          />
          <KeyButton does="space" label={t('keys.write.space')} onPress={() => write(`${value} `)} />
          <KeyButton
            does="capitals"
            label={t('keys.write.capitals')}
            onPress={() => (capitals.value = !capitals.value)}
          />
          {field.enterKeyHint === 'send' && <Button onPress={send}>{t('letters.send')}</Button>}
        </>
      }
    >
      <p class="written" aria-live="polite">
        {shown}
      </p>
      {rows.map((row) => (
        <div key={row} class="letter-row">
          {[...row].map((small) => {
            // The language matters: in Turkish, i becomes İ. In German, ß becomes SS, so one press
            // can add two characters.
            const letter = capitals.value ? small.toLocaleUpperCase(currentLanguage()) : small;
            return (
              <button
                key={small}
                type="button"
                class="choosable"
                data-first={small === row[0] && row === rows[1] ? '' : undefined}
                onClick={() => write(value + letter)}
              >
                {letter}
              </button>
            );
          })}
        </div>
      ))}
    </Window>
  );
}
