/** Rows for options and preferences, built from the catalogue's data. */

import { useEffect, useState } from 'preact/hooks';
import type { Json } from '../../core/saveSection';
import { FEATURE_TILES } from '../../systems/settings/featureTiles';
import { OPTIONS, type OptionSpec, type Section } from '../../systems/settings/options';
import { readOption, specOf, watchOption, writeOption } from '../../systems/settings/settings';
import {
  getPref,
  type PrefGroup,
  prefSpec,
  prefsIn,
  setPref,
  type UiPrefs,
  watchPref,
} from '../../systems/settings/uiPrefs';
import { ChoiceRow } from '../parts/choiceRow';
import { SliderRow, SwitchRow } from '../parts/rows';
import { t } from '../words';
import { choiceWords, optionWords } from './optionWords';
import { formatSettingValue } from './settingValue';

interface Bound {
  readonly section: string;
  readonly option: string;
  readonly spec: OptionSpec;
  readonly value: Json;
  write(value: Json): void;
}

function BoundRow({ section, option, spec, value, write }: Bound) {
  const { label, note } = optionWords(section, option, value);
  const texts = { label: t(label), note: note && t(note) };
  if (spec.kind === 'switch') return <SwitchRow {...texts} on={value === true} onChange={write} />;
  if (spec.kind === 'choice') {
    const choices = spec.values.map((choice) => ({
      value: choice,
      label: t(choiceWords(section, option, choice)),
    }));
    return <ChoiceRow {...texts} value={String(value)} choices={choices} onChange={write} />;
  }
  const { min, max, step, unit } = spec;
  const number = Number(value);
  return (
    <SliderRow
      {...texts}
      {...{ min, max, step }}
      value={number}
      text={UNITS[unit](number)}
      onChange={write}
    />
  );
}

const UNITS: Readonly<Record<'percent' | 'number' | 'degrees', (value: number) => string>> = {
  percent: (value) => formatSettingValue(value, { format: 'pct' }),
  degrees: (value) => `${Math.round(value)}°`,
  number: (value) => formatSettingValue(value),
};

export function OptionRow(props: { readonly section: string; readonly option: string }) {
  const { section, option } = props;
  const [value, setValue] = useState(() => readOption(section, option));
  useEffect(() => watchOption(section, option, setValue), [section, option]);
  const write = (now: Json) => writeOption(section, option, now);
  return BoundRow({ section, option, spec: specOf(section, option), value, write });
}

/** A section's options that are not feature tiles, in the catalogue's order. */
export function shownOptions(section: Section): readonly string[] {
  const isTile = (key: string) =>
    FEATURE_TILES.some(({ control }) => control.vendor === section && control.key === key);
  return Object.keys(OPTIONS[section]).filter((key) => !isTile(key));
}

export const SectionRows = ({ section }: { readonly section: Section }) =>
  shownOptions(section).map((option) => <OptionRow key={option} section={section} option={option} />);

function PrefRow<K extends keyof UiPrefs>(props: { readonly pref: K; readonly spec: OptionSpec }) {
  const { pref, spec } = props;
  const [value, setValue] = useState(() => getPref(pref));
  useEffect(() => watchPref(pref, setValue), [pref]);
  const write = (now: Json) => setPref(pref, now as UiPrefs[K]);
  return BoundRow({ section: 'prefs', option: pref, spec, value, write });
}

export const PrefRows = ({ group }: { readonly group: PrefGroup }) =>
  prefsIn([group]).map((pref) => {
    const spec = prefSpec(pref);
    return spec && <PrefRow key={pref} pref={pref} spec={spec} />;
  });
