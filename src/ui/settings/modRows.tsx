/** The settings of a mod, each in a row that fits its type. */

import { useState } from 'preact/hooks';
import { buttonText, takenKeyRows } from '../../systems/input/controlsConfig';
import {
  applyUnsavedKeybinds,
  bindingHolders,
  createUnsavedKeybinds,
  stageRelease,
} from '../../systems/input/unsavedKeybinds';
import {
  clashesWithAction,
  clashesWithFeature,
  type FeatureKey,
  featureKeys,
  featureName,
  featuresWith,
  freeFeatureKeys,
  NO_KEY,
} from '../../systems/settings/featureKeys';
import { FEATURES, type FeatureName } from '../../systems/settings/features';
import { FEATURE_TILES, tileFor, tileState } from '../../systems/settings/featureTiles';
import {
  anySettingChanged,
  isSettingUsed,
  type ModSettingSpec,
  modCatalogue,
  readModSetting,
  writeModSetting,
} from '../../systems/settings/modSettings';
import { isTogether, ruleFor, sharedRule } from '../../systems/settings/sharedRules';
import { quoted } from '../../text/compose';
import { messageBox } from '../notify';
import { Button } from '../parts/button';
import { ChoiceRow } from '../parts/choiceRow';
import { ActionRow, Section, SliderRow, SwitchRow } from '../parts/rows';
import { captureKey } from '../parts/uiKeys';
import { useChanges } from '../parts/useChanges';
import { Window } from '../parts/window';
import { showWindow } from '../parts/windowStack';
import { t } from '../words';
import { OptionRow } from './optionRows';
import { modChoiceKey } from './optionWords';
import { formatSettingValue } from './settingValue';

/**
 * The description serves as a name inside a sentence, so one final full stop, Latin or
 * ideographic, is cut off: "Open the map." becomes "Open the map". The mod and the setting must
 * both be in the catalogue.
 */
const actionNameOf = ({ mod, setting }: FeatureKey): string =>
  modCatalogue[mod]!.keys[setting]!.description.replace(/[.。]$/, '');

/** Assigns a key to a feature. If the key is in use, asks the player first. Returns false if they decline. */
async function takeKey(wanted: FeatureKey, code: string): Promise<boolean> {
  // Works on an unsaved set of bindings, so a declined question leaves the player's bindings
  // untouched.
  const unsaved = createUnsavedKeybinds();
  // Sharing a key is not a conflict in itself. Only actions and features that clash with the
  // wanted key count, and without any the key is granted with no question.
  const holders = bindingHolders(unsaved, code).filter(({ action }) => clashesWithAction(wanted, action));
  const features = featuresWith(code).filter((other) => clashesWithFeature(wanted, other));
  if (holders.length === 0 && features.length === 0) return true;
  // Keys of the same feature are named by what they do.
  const isAmongOwn = features.some(({ mod }) => mod === wanted.mod);
  // If another key of the same feature is involved, the feature's name would stand for both sides
  // of the question. Keys of that feature are then quoted by what they do, while other features
  // keep their names.
  const nameOf = (key: FeatureKey) =>
    isAmongOwn && key.mod === wanted.mod ? quoted(actionNameOf(key)) : featureName(key);
  const chosen = await messageBox(takenKeyRows(nameOf(wanted), code, holders, features.map(nameOf)), {
    title: featureName(wanted),
    buttons: [t('keys.replace'), t('keys.cancel')],
  });
  // Anything but the first button is a no, and nothing has been released yet.
  if (chosen !== 0) return false;
  // The actions lose the key first in the unsaved set, then for real, and the clashing features
  // are freed after that. The new key is not written here; that is left to the caller, which acts
  // on the result.
  stageRelease(unsaved, code, holders);
  applyUnsavedKeybinds(unsaved);
  freeFeatureKeys(features);
  return true;
}

/**
 * Called after a feature was turned on: if its keys have been assigned elsewhere meanwhile, asks who gets
 * them.
 */
export async function resolveKeyConflicts(mod: string): Promise<void> {
  // The keys are handled one after another, so there is only one question at a time, and each
  // check sees what the answers before it have released.
  for (const key of featureKeys().filter((one) => one.mod === mod)) {
    const code = readModSetting<string>(mod, key.setting, NO_KEY);
    // A key that is not assigned cannot conflict. If the player keeps the other use, this
    // feature's key is freed so that the two do not share it.
    if (code !== NO_KEY && !(await takeKey(key, code))) freeFeatureKeys([key]);
  }
}

/** The same for all features, after many were turned on at once. */
export async function resolveAllKeyConflicts(): Promise<void> {
  // Only features that come from a mod and are switched on are checked. Waiting for each keeps the
  // questions of different features from overlapping.
  for (const tile of FEATURE_TILES)
    if (FEATURES[tile.name].mod && tileState(tile)) await resolveKeyConflicts(tile.name);
}

/**
 * Shows a key and lets the player press a new one or clear it. It stores nothing itself: both ways
 * report through onChange, and clearing reports NO_KEY.
 */
function KeyRow(props: { readonly label: string; readonly code: string; onChange(code: string): void }) {
  const { label, code, onChange } = props;
  const [waits, setWaits] = useState(false);
  const ask = () => {
    setWaits(true);
    // A captured null means that no key was chosen. The row stops waiting in either case, but only
    // a real key is passed on.
    captureKey('keys', (pressed) => {
      setWaits(false);
      if (pressed !== null) onChange(pressed);
    });
  };
  const name = waits ? t('mods.pane.pressKey') : buttonText(code === NO_KEY ? null : code);
  return (
    <div class="key-row">
      <ActionRow label={label} value={name} onPress={ask} />
      <Button label={t('mods.pane.clearKey')} disabled={code === NO_KEY} onPress={() => onChange(NO_KEY)}>
        ✕
      </Button>
    </div>
  );
}

/**
 * Reads one setting of a mod, chooses a row by the kind in its spec and writes the change back
 * under the same mod and name. The spec's initial value applies as long as nothing is stored.
 */
function ModRow(props: { readonly mod: FeatureName; readonly name: string; readonly spec: ModSettingSpec }) {
  const { mod, name, spec } = props;
  useChanges(anySettingChanged);
  const value = readModSetting(mod, name, spec.initial);
  // A shared rule exists for this setting. Switch, choice and slider rows then show the reason as
  // their note and are disabled, as they also are when the setting is not used.
  const isDecided = sharedRule(mod, name) !== undefined;
  const texts = {
    label: actionNameOf({ mod, setting: name }),
    note: isDecided ? t(ruleFor(mod, name)!.why) : undefined,
    disabled: isDecided || !isSettingUsed(mod, name),
  };
  const onChange = (now: typeof value) => writeModSetting(mod, name, now);
  switch (spec.kind) {
    case 'switch':
      return <SwitchRow {...texts} on={value === true} onChange={onChange} />;
    case 'key':
      return (
        <KeyRow
          {...texts}
          code={String(value)}
          onChange={async (code) => {
            // Clearing needs no question. A real key is written only after takeKey has agreed, so
            // on a no the row keeps its old key.
            if (code === NO_KEY || (await takeKey({ mod, setting: name }, code))) onChange(code);
          }}
        />
      );
    case 'choice': {
      // The stored values are plain words. Their labels come from text keys built from the mod and
      // the word, so a new value needs a new text.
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
          text={formatSettingValue(number, spec)}
          onChange={onChange}
        />
      );
    }
  }
}

/** Keys of all active features, under the feature's name. */
export const FeatureKeys = () =>
  FEATURE_TILES.filter((tile) => FEATURES[tile.name].mod && tileState(tile)).map(({ id, title, name }) => {
    // Only active features get here, each of which must have an entry in the catalogue. A feature
    // without key settings returns null and so shows no empty heading.
    const keys = Object.entries(modCatalogue[name]!.keys).filter(([, { kind }]) => kind === 'key');
    if (keys.length === 0) return null;
    return (
      <section key={id}>
        <Section title={title} />
        {keys.map(([key, spec]) => (
          <ModRow key={key} mod={name} name={key} spec={spec} />
        ))}
      </section>
    );
  });

/** The settings of a mod except for its switch. If the shared world turns it off, those that stay the player's own. */
export function furtherSettings(feature: FeatureName): readonly (readonly [string, ModSettingSpec])[] {
  const { online } = FEATURES[feature];
  // Alone, every setting is shown. Together, they all stay unless the feature's online entry has
  // on set to false; then only the names listed in own remain, and without such a list none do. A
  // feature without an online entry keeps all its settings.
  const isOwn = (name: string) => !isTogether() || online?.on !== false || online.own?.includes(name);
  return Object.entries(modCatalogue[feature]?.keys ?? {}).filter(
    ([name]) => name !== 'Enabled' && isOwn(name),
  );
}

/**
 * Groups the further settings by part, in the order in which the parts first appear. Settings
 * without a part form a group under undefined, which showFeatureSettings draws without a heading.
 */
function partsOf(feature: FeatureName) {
  const settings = furtherSettings(feature);
  return [...new Set(settings.map(([, { part }]) => part))].map(
    (part) => [part, settings.filter(([, spec]) => spec.part === part)] as const,
  );
}

/** Shows all settings of a feature except its on/off switch. */
export const showFeatureSettings = (feature: FeatureName): (() => void) =>
  showWindow((close) => (
    <Window title={tileFor(feature).title} size="large" onClose={close}>
      {FEATURES[feature].options?.map((path) => (
        <OptionRow key={path} section={path.split('.')[0]!} option={path.split('.')[1]!} />
      ))}
      {partsOf(feature).map(([part, settings]) => (
        <section key={part}>
          {part && <Section title={t(`mods.part.${part}`)} />}
          {settings.map(([name, spec]) => (
            <ModRow key={name} mod={feature} name={name} spec={spec} />
          ))}
        </section>
      ))}
    </Window>
  ));
