/** The settings window. Changes apply immediately. */

import { useSignal } from '@preact/signals';
import type { ComponentChildren } from 'preact';
import { useEffect, useState } from 'preact/hooks';
import { languageName } from '../../systems/language/language';
import { featuresDefaults } from '../../systems/settings/featureTiles';
import type { Section as OptionSection } from '../../systems/settings/options';
import { resetWithLook } from '../../systems/settings/overhauls';
import { isChanged, onSettingChanged, resetAllSettings, resetOption } from '../../systems/settings/settings';
import {
  changedPrefs,
  onPrefChanged,
  type PrefGroup,
  prefKeys,
  prefsIn,
  resetPrefs,
  type UiPrefs,
} from '../../systems/settings/uiPrefs';
import { currentLanguage } from '../../text/textManager';
import { messageBox } from '../notify';
import { Button } from '../parts/button';
import { ActionRow, Section } from '../parts/rows';
import { Window } from '../parts/window';
import { showWindow } from '../parts/windowStack';
import { t } from '../words';
import { showControls } from './enhancedControls';
import { FontRow } from './fontRow';
import { showLanguages } from './languages';
import { resolveAllKeyConflicts } from './modRows';
import { PrefRows, SectionRows, shownOptions } from './optionRows';
import { DecidedRow, FullScreenRow, MidiRow, MotionRow, PresetRow, ResetHudRow, StoredRows } from './ownRows';
import { showPacks } from './packsWindow';
import { showPadLayout } from './padLayout';
import { QuestRepairRow } from './questRepair';
import { SyncRow } from './syncRow';
import { TarnwickCard } from './tarnwickCard';

/** The options on a tab; "Restore" resets them. */
interface TabOptions {
  /**
   * Only the options that shownOptions returns for these sections are counted and restored.
   */
  readonly sections: readonly OptionSection[];
  /**
   * Every preference in these groups is counted and restored, whether or not ROWS draws the group
   * with PrefRows; it has none for `picture` and `sound`.
   */
  readonly prefs: readonly PrefGroup[];
}

/**
 * Read once when the module loads. TABS and ROWS both use it, so that touch options without rows
 * are neither counted nor restored.
 */
const hasTouch = navigator.maxTouchPoints > 0;

/**
 * The order of the keys is the order of the tabs in the window, and each key is part of its
 * label's text key, `options.tab.<id>`. A section added here also needs its rows in ROWS, or it
 * would be counted and restored without being visible.
 */
const TABS = {
  video: { sections: ['Video'], prefs: ['picture'] },
  sound: { sections: ['Audio'], prefs: ['sound', 'night'] },
  interface: { sections: ['Map'], prefs: ['look', 'hud'] },
  others: { sections: ['Peers', 'Chat'], prefs: [] },
  controls: { sections: hasTouch ? ['Controls', 'Pad', 'Touch'] : ['Controls', 'Pad'], prefs: [] },
} as const satisfies Record<string, TabOptions>;
export type SettingsTab = keyof typeof TABS;

/**
 * Gives pairs of section and key, section by section. It asks shownOptions at every call, so the
 * count and the reset follow what is shown at that moment.
 */
const optionsOf = ({ sections }: TabOptions) =>
  sections.flatMap((section) => shownOptions(section).map((key) => [section, key] as const));

/** Preferences that "Reset everything" keeps: those needed to read the interface, and the attached mods. */
const KEPT_PREFS: readonly (keyof UiPrefs)[] = [
  ...(['skin', 'windowLooks', 'textSize', 'font', 'language', 'languageOffered'] as const),
  ...(['corvmodOrder', 'corvmodsOff'] as const),
];

async function resetEverything(): Promise<void> {
  const buttons = [t('menu.settings.resetYes'), t('keys.cancel')];
  const title = t('menu.settings.resetTitle');
  // Anything but the first button leaves everything as it is.
  if ((await messageBox(t('menu.settings.resetBody'), { title, buttons })) !== 0) return;
  resetWithLook(() => {
    resetAllSettings();
    featuresDefaults();
    // This goes through the preferences of all groups, not just those of one tab, and skips the
    // ones to keep.
    resetPrefs(prefKeys.filter((key) => !KEPT_PREFS.includes(key)));
  });
  // The player's keys stay, and may be those of a feature that is on again.
  await resolveAllKeyConflicts();
}

/**
 * Functions, so that only the active tab's rows are built. SettingsWindow calls them directly and
 * does not render them as components, so they must not use hooks themselves: those would count as
 * hooks of the window and change with the tab. Rows that need state are components of their own.
 */
const ROWS: Readonly<Record<SettingsTab, () => ComponentChildren>> = {
  video: () => (
    <>
      <PresetRow />
      <SectionRows section="Video" />
      <MotionRow />
      <FullScreenRow />
      <ActionRow opens label={t('menu.packs.title')} note={t('menu.packs.blurb')} onPress={showPacks} />
      <TarnwickCard />
      <DecidedRow id="resolution" />
    </>
  ),
  // The row for packs is here as well as on the video tab, since the one window holds music,
  // sounds and textures.
  sound: () => (
    <>
      <SectionRows section="Audio" />
      <MidiRow />
      <ActionRow opens label={t('menu.packs.title')} note={t('menu.packs.blurb')} onPress={showPacks} />
      <Section title={t('menu.night.title')} />
      <PrefRows group="night" />
    </>
  ),
  // QuestRepairRow stays visible but disabled while no game has registered a repair. StoredRows
  // draws nothing if there are no unread settings.
  interface: () => (
    <>
      <ActionRow
        label={t('settings.language.name')}
        note={t('settings.language.note')}
        value={languageName(currentLanguage())}
        opens
        onPress={showLanguages}
      />
      <PrefRows group="look" />
      <FontRow />
      <Section title={t('options.prefs.hud')} />
      <PrefRows group="hud" />
      <ResetHudRow />
      <QuestRepairRow />
      <Section title={t('options.map.title')} />
      <SectionRows section="Map" />
      <StoredRows />
    </>
  ),
  others: () => (
    <>
      <SectionRows section="Peers" />
      <Section title={t('menu.chat.title')} />
      <SectionRows section="Chat" />
      <SyncRow />
    </>
  ),
  controls: () => (
    <>
      <ActionRow
        label={t('options.controls.keys')}
        note={t('options.controls.keysNote')}
        opens
        onPress={showControls}
      />
      <SectionRows section="Controls" />
      <ActionRow opens label={t('menu.pad.layout')} onPress={showPadLayout} />
      <SectionRows section="Pad" />
      {hasTouch && (
        <>
          <Section title={t('options.touch.title')} />
          <SectionRows section="Touch" />
        </>
      )}
      <DecidedRow id="mouseSmoothing" />
    </>
  ),
};

/** The number of options on a tab, and how many differ from their defaults. */
function TabStatus({ tab }: { readonly tab: TabOptions }) {
  // Only forces a new render; the numbers are worked out below from the stored settings and
  // preferences.
  const [, setChanges] = useState(0);
  useEffect(() => {
    const count = () => setChanges((changes) => changes + 1);
    // Options and preferences report their changes separately, and the status counts both, so it
    // needs both subscriptions. Both are ended when the component goes.
    const stops = [onSettingChanged(count), onPrefChanged(count)];
    return () => {
      for (const stop of stops) stop();
    };
  }, []);
  const options = optionsOf(tab);
  const prefs = prefsIn(tab.prefs);
  // With 10 options and 4 preferences, of which 2 and 1 are changed, the text receives n = 14 and
  // changed = 3.
  const changed = options.filter(([section, key]) => isChanged(section, key)).length + changedPrefs(prefs);
  return <span>{t('menu.settings.tabStatus', { n: options.length + prefs.length, changed })}</span>;
}

function SettingsWindow({ close, tab: first }: { close(): void; readonly tab: SettingsTab }) {
  // `first` only sets the tab at opening. Reading the signal during render subscribes the window,
  // so selecting a tab redraws the rows and the status.
  const active = useSignal<SettingsTab>(first);
  const tab: TabOptions = TABS[active.value];
  const label = (id: SettingsTab) => t(`options.tab.${id}`);
  // Works on the tab that was active when the button was pressed: the title and `tab` are both
  // taken before the answer arrives, so the tab that is reset is the one named in the question.
  const restore = async () => {
    const buttons = [t('menu.settings.restoreYes'), t('keys.cancel')];
    const title = t('menu.settings.restoreTabTitle', { tab: label(active.value) });
    if ((await messageBox(t('menu.settings.restoreTabBody'), { title, buttons })) !== 0) return;
    resetWithLook(() => {
      // Resets option by option, so sections of other tabs and options that are not shown keep
      // their values.
      for (const [section, key] of optionsOf(tab)) resetOption(section, key);
      resetPrefs(prefsIn(tab.prefs));
    }, 'enhanced');
  };
  return (
    <Window
      title={t('menu.rail.settings')}
      size="large"
      onClose={close}
      tabs={{
        list: (Object.keys(TABS) as SettingsTab[]).map((id) => ({ id, label: label(id) })),
        active: active.value,
        onSelect: (id) => {
          active.value = id;
        },
      }}
      footer={
        <>
          <Button onPress={restore}>{t('menu.settings.restoreTab')}</Button>
          <Button onPress={() => void resetEverything()}>{t('menu.settings.reset')}</Button>
          <TabStatus tab={tab} />
        </>
      }
    >
      {ROWS[active.value]()}
    </Window>
  );
}

export const showSettings = (tab: SettingsTab = 'video'): (() => void) =>
  showWindow((close) => <SettingsWindow close={close} tab={tab} />);
