/** The row of one option or preference, made from what the catalogue says about it. */

import { useEffect, useState } from 'preact/hooks';
import type { Json } from '../../core/saveSection';
import { FEATURE_TILES } from '../../systems/settings/featureTiles';
import { OPTIONS, type OptionKey, type OptionSpec, type Section } from '../../systems/settings/options';
import { readSetting, specOf, watchSetting, writeSetting } from '../../systems/settings/settings';
import { getPref, setPref, type UiPrefs, watchPref } from '../../systems/settings/uiPrefs';
import { hasText } from '../../text/textManager';
import { ChoiceRow, SliderRow, SwitchRow } from '../parts/rows';
import { t } from '../words';

const lowerFirst = (name: string) => name.charAt(0).toLowerCase() + name.slice(1);
const optional = (key: string) => (hasText(key) ? t(key) : undefined);

interface Bound {
  readonly key: string;
  readonly spec: OptionSpec;
  readonly value: Json;
  write(value: Json): void;
}

function BoundRow({ key: textKey, spec, value, write }: Bound) {
  const texts = { label: t(`${textKey}.name`), note: optional(`${textKey}.note`) };
  if (spec.kind === 'switch') return <SwitchRow {...texts} on={value === true} onChange={write} />;
  if (spec.kind === 'choice') {
    const choices = spec.values.map((choice) => ({ value: choice, label: t(`${textKey}.${choice}`) }));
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
  percent: (value) => `${Math.round(value * 100)} %`,
  degrees: (value) => `${Math.round(value)}°`,
  number: (value) => String(Math.round(value * 100) / 100),
};

export function OptionRow<S extends Section>({
  section,
  option,
}: {
  readonly section: S;
  readonly option: OptionKey<S>;
}) {
  const [value, setValue] = useState<Json>(() => readSetting(section as string, option) ?? null);
  useEffect(() => watchSetting(section, option, (now) => setValue(now as Json)), [section, option]);
  return BoundRow({
    key: `options.${lowerFirst(section)}.${lowerFirst(option)}`,
    spec: specOf(section, option)!,
    value,
    write: (now) => writeSetting(section, option, now as never),
  });
}

/** Every option of a section that has no tile among the features, in the catalogue's order. */
export function SectionRows({ section }: { readonly section: Section }) {
  const isTile = (key: string) =>
    FEATURE_TILES.some(({ control }) => control.vendor === section && control.key === key);
  const keys = Object.keys(OPTIONS[section]).filter((key) => !isTile(key)) as OptionKey<typeof section>[];
  return keys.map((option) => <OptionRow key={option} section={section} option={option} />);
}

export function PrefRow<K extends keyof UiPrefs>(props: {
  readonly pref: K;
  readonly spec: OptionSpec;
  /** The text key of its label, when it is not `options.prefs.<pref>`. */
  readonly texts?: string;
}) {
  const { pref, spec } = props;
  const [value, setValue] = useState(() => getPref(pref));
  useEffect(() => watchPref(pref, setValue), [pref]);
  return BoundRow({
    key: props.texts ?? `options.prefs.${pref}`,
    spec,
    value,
    write: (now) => setPref(pref, now as UiPrefs[K]),
  });
}
