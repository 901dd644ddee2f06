/** The settings of a mod, each in a row that suits what it holds. */

import { useState } from 'preact/hooks';
import { buttonText } from '../../systems/input/controlsConfig';
import {
  type ModSettingSpec,
  modCatalogue,
  readModSetting,
  writeModSetting,
} from '../../systems/settings/modSettings';
import { Button } from '../parts/button';
import { ActionRow, ChoiceRow, SliderRow, SwitchRow } from '../parts/rows';
import { captureKey } from '../parts/uiKeys';
import { Window } from '../parts/window';
import { showWindow } from '../parts/windowStack';
import { t } from '../words';
import { modChoiceKey } from './optionWords';

/** No key: what a key setting holds before the player gives it one. */
const NO_KEY = '-';

/** Waves.Speed: Waves: speed. Mods name their parts themselves, in every language alike. */
export const partName = (key: string): string =>
  key
    .split('.')
    .map((part, at) => {
      const words = part.replace(/([a-z])([A-Z])/g, (_, end, start) => `${end} ${start.toLowerCase()}`);
      return at === 0 ? words.charAt(0).toUpperCase() + words.slice(1) : words.toLowerCase();
    })
    .join(': ');

function KeyRow(props: {
  readonly label: string;
  readonly note: string;
  readonly code: string;
  onChange(code: string): void;
}) {
  const { label, note, code, onChange } = props;
  const [waits, setWaits] = useState(false);
  const ask = () => {
    setWaits(true);
    captureKey('keys', (pressed) => {
      setWaits(false);
      if (pressed !== null) onChange(pressed);
    });
  };
  const name = waits ? t('mods.pane.pressKey') : buttonText(code === NO_KEY ? null : code);
  return (
    <div class="key-row">
      <ActionRow label={label} note={note} value={name} onPress={ask} />
      <Button label={t('mods.pane.clearKey')} disabled={code === NO_KEY} onPress={() => onChange(NO_KEY)}>
        ✕
      </Button>
    </div>
  );
}

function ModRow(props: { readonly mod: string; readonly name: string; readonly spec: ModSettingSpec }) {
  const { mod, name, spec } = props;
  const [value, setValue] = useState(() => readModSetting(mod, name, spec.initial));
  const texts = { label: partName(name), note: spec.description };
  const onChange = (now: typeof value) => {
    writeModSetting(mod, name, now);
    setValue(now);
  };
  switch (spec.kind) {
    case 'switch':
      return <SwitchRow {...texts} on={value === true} onChange={onChange} />;
    case 'key':
      return <KeyRow {...texts} code={String(value)} onChange={onChange} />;
    case 'choice': {
      const choices = spec.values.map((word) => ({ value: word, label: t(modChoiceKey(mod, word)) }));
      return <ChoiceRow {...texts} value={String(value)} choices={choices} onChange={onChange} />;
    }
    case 'slider': {
      const { min, max, step } = spec;
      const number = Number(value);
      return (
        <SliderRow
          {...texts}
          {...{ min, max, step }}
          value={number}
          text={String(number)}
          onChange={onChange}
        />
      );
    }
  }
}

/** Every setting of a mod but its switch. */
export const ModRows = ({ mod }: { readonly mod: string }) =>
  Object.entries(modCatalogue[mod]?.keys ?? {})
    .filter(([name]) => name !== 'Enabled')
    .map(([name, spec]) => <ModRow key={name} mod={mod} name={name} spec={spec} />);

export const showModSettings = (mod: string): (() => void) =>
  showWindow((close) => (
    <Window title={modCatalogue[mod]?.title ?? mod} size="large" onClose={close}>
      <ModRows mod={mod} />
    </Window>
  ));
