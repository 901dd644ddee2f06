/** Rows for options and preferences, built from the catalogue's data. */

import type { Json } from '../../core/saveSection';
import { controlOf, FEATURE_NAMES, FEATURES, type FeatureName } from '../../systems/settings/features';
import { FEATURE_TILES, tileFor } from '../../systems/settings/featureTiles';
import { anySettingChanged, obstacleTo } from '../../systems/settings/modSettings';
import { OPTIONS, type OptionSpec, type Section } from '../../systems/settings/options';
import { readOption, specOf, writeOption } from '../../systems/settings/settings';
import {
  getPref,
  type PrefGroup,
  prefSpec,
  prefsIn,
  setPref,
  type UiPrefs,
} from '../../systems/settings/uiPrefs';
import { ChoiceRow } from '../parts/choiceRow';
import { SliderRow, SwitchRow } from '../parts/rows';
import { useChanges } from '../parts/useChanges';
import { t } from '../words';
import { choiceWords, optionWords } from './optionWords';
import { formatSettingValue } from './settingValue';

/** The feature whose own value this is, if any. */
const featureOf = (section: string, option: string): FeatureName | undefined =>
  FEATURE_NAMES.find((name) => {
    // Both the section and the key must match, since the same option name could occur in two
    // sections.
    const { vendor, key } = controlOf(name);
    return vendor === section && key === option;
  });

/** Names what a feature lacks, or what replaces it. */
export function obstacleNote(feature: FeatureName): string | undefined {
  const obstacle = obstacleTo(feature);
  return obstacle
    ? t(`features.obstacle.${obstacle.kind}`, { feature: tileFor(obstacle.name).title })
    : undefined;
}

/**
 * A row's data together with the function that stores a new value. This lets BoundRow draw options
 * and preferences alike without knowing where the value is kept.
 */
interface Bound {
  readonly section: string;
  readonly option: string;
  readonly spec: OptionSpec;
  readonly value: Json;
  write(value: Json): void;
}

/**
 * Draws the row for a value that OptionRow or PrefRow has already read. If the value is the
 * control of a feature with an obstacle, the row is disabled and the obstacle takes the place of
 * the normal note.
 */
function BoundRow({ section, option, spec, value, write }: Bound) {
  const feature = featureOf(section, option);
  const obstacle = feature && obstacleNote(feature);
  const { label, note } = optionWords(section, option, value);
  // True when the shell's framesLifted equals the option's value, for example when both are true.
  // The note then says that the change is still waiting. Without a shell the left side is
  // undefined, which matches no stored value.
  const waits = option === 'VSync' && window.corvelShell?.framesLifted === value;
  const usual = waits ? t('options.video.vSync.waits') : note && t(note);
  // An undefined obstacle means that the row can be used. This also covers options that belong to
  // no feature, for which obstacle is undefined from the start.
  const texts = { label: t(label), note: obstacle ?? usual, disabled: obstacle !== undefined };
  if (spec.kind === 'switch') return <SwitchRow {...texts} on={value === true} onChange={write} />;
  if (spec.kind === 'choice') {
    const choices = spec.values.map((choice) => ({
      value: choice,
      label: t(choiceWords(section, option, choice)),
    }));
    // A choice row compares text, so the stored value is turned into a string to match one of the
    // choices.
    return <ChoiceRow {...texts} value={String(value)} choices={choices} onChange={write} />;
  }
  // Switches and choices have returned above, so the spec can only be a slider here, with a range,
  // a step and a unit.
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

/**
 * Turns a slider's number into its text according to the unit in the spec. A new unit needs an
 * entry here, or BoundRow has no function to call for it.
 */
const UNITS: Readonly<Record<'percent' | 'number' | 'degrees', (value: number) => string>> = {
  percent: (value) => formatSettingValue(value, { format: 'pct' }),
  degrees: (value) => formatSettingValue(value, { format: '°' }),
  number: (value) => formatSettingValue(value),
};

/**
 * Connects a game option to its row. The value is read again on every draw, and the subscription
 * causes a draw whenever a setting changes, so the row also follows changes made elsewhere.
 */
export function OptionRow(props: { readonly section: string; readonly option: string }) {
  const { section, option } = props;
  useChanges(anySettingChanged);
  const value = readOption(section, option);
  const write = (now: Json) => writeOption(section, option, now);
  return BoundRow({ section, option, spec: specOf(section, option), value, write });
}

/** Options that only the Features page shows: the switches of features, and what belongs to them. */
const ON_FEATURES_PAGE = new Set(
  FEATURE_TILES.flatMap(({ name, control: { store, vendor, key } }) => [
    ...(store === 'settings' && specOf(vendor, key).kind === 'switch' ? [`${vendor}.${key}`] : []),
    ...(FEATURES[name].options ?? []),
  ]),
);

/** A section's options in the catalogue's order, without those of the Features page. */
export const shownOptions = (section: Section): readonly string[] =>
  Object.keys(OPTIONS[section]).filter((key) => !ON_FEATURES_PAGE.has(`${section}.${key}`));

export const SectionRows = ({ section }: { readonly section: Section }) =>
  shownOptions(section).map((option) => <OptionRow key={option} section={section} option={option} />);

/**
 * The counterpart of OptionRow for interface preferences. The section is the fixed word 'prefs',
 * under which the labels and notes are looked up.
 */
export function PrefRow<K extends keyof UiPrefs>(props: { readonly pref: K; readonly spec: OptionSpec }) {
  const { pref, spec } = props;
  useChanges(anySettingChanged);
  const value = getPref(pref);
  // The row hands back general JSON. The cast relies on the spec offering only values that fit
  // this preference; nothing checks it at run time.
  const write = (now: Json) => setPref(pref, now as UiPrefs[K]);
  return BoundRow({ section: 'prefs', option: pref, spec, value, write });
}

export const PrefRows = ({ group }: { readonly group: PrefGroup }) =>
  prefsIn([group]).map((pref) => {
    // Some preferences have no spec, which means that they are not meant for a row. They are
    // skipped here.
    const spec = prefSpec(pref);
    return spec && <PrefRow key={pref} pref={pref} spec={spec} />;
  });
