/** The features in tabs, each with its switch and its further settings. */

import { useSignal } from '@preact/signals';
import type { Action } from '../../systems/input/actions';
import { readBindings } from '../../systems/input/bindings';
import { actionName, buttonText } from '../../systems/input/controlsConfig';
import {
  FEATURE_GROUPS,
  FEATURE_KINDS,
  FEATURES,
  type FeatureGroup,
  type FeatureKind,
} from '../../systems/settings/features';
import {
  canRestore,
  FEATURE_TILES,
  type FeatureTile,
  featuresAllOff,
  featuresDefaults,
  featuresRestore,
  setTile,
} from '../../systems/settings/featureTiles';
import { anySettingChanged, isActive } from '../../systems/settings/modSettings';
import { specOf } from '../../systems/settings/settings';
import { isTogether, ruleFor } from '../../systems/settings/sharedRules';
import { prefSpec, type UiPrefs } from '../../systems/settings/uiPrefs';
import { labelled, sentences } from '../../text/compose';
import { messageBox } from '../notify';
import { Button } from '../parts/button';
import { pickFromList } from '../parts/pickFromList';
import { SwitchRow } from '../parts/rows';
import { useChanges } from '../parts/useChanges';
import { Window } from '../parts/window';
import { showWindow } from '../parts/windowStack';
import { t } from '../words';
import { showControls } from './enhancedControls';
import { furtherSettings, resolveAllKeyConflicts, resolveKeyConflicts, showFeatureSettings } from './modRows';
import { OptionRow, obstacleNote, PrefRow } from './optionRows';

/**
 * Lists the keys of the given actions as display texts, in the order of the actions. An action
 * with neither a primary nor a secondary binding yields an empty array, which flatMap drops, so
 * unbound actions leave no gap in the note.
 */
function keyTexts(actions: readonly Action[]): readonly string[] {
  const bindings = readBindings();
  return actions.flatMap((action) => {
    const { primary, secondary } = bindings[action];
    // Only one key is shown for each action: the primary one, or the secondary when the primary is
    // null or undefined.
    const code = primary ?? secondary;
    return code ? t('menu.features.keysList', { keys: buttonText(code), note: actionName(action) }) : [];
  });
}

/** What the feature does, when a change takes effect, and its keys. */
function noteOf(tile: FeatureTile): string {
  // The effect is compared as translated text, so tile.effect has to come from the same text key
  // in the same language. A change that works at once is the normal case and is left out of the
  // note.
  const isAtOnce = tile.effect === t('features.effect.atOnce');
  // Features without actions get an empty string here, and the trim below removes the space that
  // the join would leave at the end.
  const keys = keyTexts(FEATURES[tile.name].actions ?? []).join(' · ');
  return [sentences(tile.note, !isAtOnce && tile.effect), keys].join(' ').trim();
}

/** A feature that is on or off. */
function Switch({ tile }: { readonly tile: FeatureTile }) {
  useChanges(anySettingChanged);
  const { name, title, control } = tile;
  // Rules count only while playing together. Alone, rule stays undefined and the switch is free
  // unless an obstacle stands in the way.
  const rule = isTogether() ? ruleFor(control.vendor, control.key) : undefined;
  const state = rule && t(rule.value === true ? 'menu.rarezi.lockedOn' : 'menu.rarezi.lockedOff');
  // A shared rule goes before an obstacle in the note, and an obstacle before the normal
  // description. Either of the two disables the switch.
  const obstacle = obstacleNote(name);
  return (
    <SwitchRow
      label={title}
      note={rule ? sentences(state, t(rule.why)) : (obstacle ?? noteOf(tile))}
      on={isActive(name)}
      disabled={rule !== undefined || obstacle !== undefined}
      onChange={(on) => {
        // The new state is written before the keys are looked at, so the questions about keys come
        // when the feature is already on. Declining one gives up that key of the feature, not the
        // feature itself.
        setTile(tile, on);
        if (on && FEATURES[name].mod) void resolveKeyConflicts(name);
      }}
    />
  );
}

/** Opens the further settings of a feature. */
function DialsButton({ tile: { name, title } }: { readonly tile: FeatureTile }) {
  // Settings of the mod and options of the game are counted together. With 6 settings, of which 2
  // are keys and 1 is a module, plus 1 option, n is 7 and the tooltip lists 1 module, 7 - 2 - 1 =
  // 4 dials and 2 keys.
  const settings = furtherSettings(name);
  const keys = settings.filter(([, { kind }]) => kind === 'key').length;
  const modules = settings.filter(([, { part }]) => part === 'modules').length;
  const n = settings.length + (FEATURES[name].options?.length ?? 0);
  // Without anything further to set, the window would open empty, so there is no button.
  if (n === 0) return null;
  // The middle entry is there in every case. A single entry therefore means no modules and no
  // keys, and the tooltip is omitted because the button already shows that number.
  const counts = [
    ...(modules > 0 ? [t('menu.features.modules', { n: modules })] : []),
    t('menu.features.dials', { n: n - keys - modules }),
    ...(keys > 0 ? [t('menu.features.keys', { n: keys })] : []),
  ];
  return (
    <Button
      onPress={() => showFeatureSettings(name)}
      label={t('features.more', { feature: title })}
      title={counts.length > 1 ? counts.join(' · ') : undefined}
    >
      {t('menu.features.dials', { n })} ›
    </Button>
  );
}

/**
 * Draws a feature in one of two forms. If its control is a choice or a slider, the control's own
 * row stands here with the feature's options directly below it. Otherwise it is a switch with a
 * button to the further settings.
 */
function Tile({ tile }: { readonly tile: FeatureTile }) {
  useChanges(anySettingChanged);
  const { store, vendor, key } = tile.control;
  // Only preferences and game settings have a spec to look up here. For any other store the result
  // is false, and the tile falls through to the switch below.
  const spec =
    store === 'prefs' ? prefSpec(key as keyof UiPrefs) : store === 'settings' && specOf(vendor, key);
  // In this form no button leads to a second window, so the options must be listed here. Each path
  // has the form "section.option" and is split at the dot.
  if (spec && spec.kind !== 'switch') {
    return (
      <>
        {store === 'prefs' ? (
          <PrefRow pref={key as keyof UiPrefs} spec={spec} />
        ) : (
          <OptionRow section={vendor} option={key} />
        )}
        {FEATURES[tile.name].options?.map((path) => (
          <OptionRow key={path} section={path.split('.')[0]!} option={path.split('.')[1]!} />
        ))}
      </>
    );
  }
  // While an obstacle blocks the feature, its further settings are not offered either.
  return (
    <div class="feature">
      <Switch tile={tile} />
      {!obstacleNote(tile.name) && <DialsButton tile={tile} />}
    </div>
  );
}

/**
 * Resolves to true only for the first button, index 0. Cancel has index 1, and any other result
 * also counts as a no.
 */
async function confirmed(question: string, button: string, title: string): Promise<boolean> {
  return (await messageBox(question, { title, buttons: [button, t('keys.cancel')] })) === 0;
}

async function allOff(): Promise<void> {
  if (
    await confirmed(t('menu.features.allOffAsk'), t('menu.features.allOff'), t('menu.features.allOffTitle'))
  )
    featuresAllOff();
}

/**
 * The features are reset only after a yes. The reset goes through turnOnMany because the defaults
 * can switch on features whose keys are in use by now.
 */
async function defaults(): Promise<void> {
  const label = t('menu.settings.restoreTab');
  if (await confirmed(t('menu.features.defaultsAsk'), t('menu.settings.restoreYes'), label))
    await turnOnMany(featuresDefaults);
}

/** While the features were off, the player may have given their keys to something else. */
async function turnOnMany(change: () => void): Promise<void> {
  // The change has to come first: resolveAllKeyConflicts looks only at tiles that are on, so it
  // would miss the features this call turns on.
  change();
  await resolveAllKeyConflicts();
}

/** Narrows the list to features of one kind. */
function KindButton(props: {
  readonly kind: FeatureKind | 'all';
  onChange(kind: FeatureKind | 'all'): void;
}) {
  const { kind, onChange } = props;
  // kinds and labels share their order, so the index picked in the list also finds the kind. 'all'
  // comes first at index 0 and is not a FeatureKind itself.
  const kinds = ['all', ...FEATURE_KINDS] as const;
  const labels = kinds.map((one) => t(`features.kind.${one}`));
  const choose = (at: number) => onChange(kinds[at]!);
  return (
    <Button
      title={kind === 'all' ? undefined : t(`features.kind.${kind}.blurb`)}
      onPress={() => pickFromList(labels, choose, t('features.kind'), kinds.indexOf(kind))}
    >
      {labelled(t('features.kind'), t(`features.kind.${kind}`))} ›
    </Button>
  );
}

/**
 * Holds the two choices of the page, kind and group, as signals that last as long as the window.
 * The tiles are filtered by kind first, the tabs are derived from what is left, and the active tab
 * then selects the tiles to draw.
 */
function FeaturesWindow({ close }: { close(): void }) {
  useChanges(anySettingChanged);
  const kind = useSignal<FeatureKind | 'all'>('all');
  const chosen = useSignal<FeatureGroup>(FEATURE_GROUPS[0]);
  // A tile may belong to several kinds and then appears under each of them.
  const tiles = FEATURE_TILES.filter(({ kinds }) => kind.value === 'all' || kinds.includes(kind.value));
  // Groups without a matching tile lose their tab, so no tab opens on an empty page.
  const groups = FEATURE_GROUPS.filter((group) => tiles.some((tile) => tile.group === group));
  // If the kind filter has removed the chosen group, the first remaining one is shown, but chosen
  // keeps its value. Going back to 'all' therefore brings the player's earlier tab back. At least
  // one group must remain, or active would be undefined.
  const active = groups.includes(chosen.value) ? chosen.value : groups[0]!;
  return (
    <Window
      title={t('menu.rail.features')}
      size="large"
      onClose={close}
      tabs={{
        list: groups.map((id) => ({ id, label: t(`features.group.${id}`) })),
        active,
        onSelect: (id) => {
          chosen.value = id;
        },
      }}
      footer={
        <>
          <Button onPress={allOff}>{t('menu.features.allOff')}</Button>
          <Button onPress={() => void turnOnMany(featuresRestore)} disabled={!canRestore()}>
            {t('menu.features.restore')}
          </Button>
          <Button onPress={defaults}>{t('menu.settings.restoreTab')}</Button>
          <Button onPress={showControls} title={t('menu.features.keysNote')}>
            {t('menu.features.toControls')}
          </Button>
          <KindButton kind={kind.value} onChange={(value) => (kind.value = value)} />
        </>
      }
    >
      {tiles
        .filter(({ group }) => group === active)
        .map((tile) => (
          <Tile key={tile.id} tile={tile} />
        ))}
    </Window>
  );
}

export const showFeatures = (): (() => void) => showWindow((close) => <FeaturesWindow close={close} />);
