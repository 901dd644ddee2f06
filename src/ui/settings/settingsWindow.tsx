/** Settings: every option works at once. */

import { useSignal } from '@preact/signals';
import type { Section as OptionSection, OptionSpec } from '../../systems/settings/options';
import { resetSettings } from '../../systems/settings/settings';
import { currentLanguage } from '../../text/textManager';
import { showScreenshots } from '../menu/screenshotsWindow';
import { messageBox } from '../notify';
import { Button } from '../parts/button';
import { ActionRow, Section } from '../parts/rows';
import { Window } from '../parts/window';
import { showWindow } from '../parts/windowStack';
import { t } from '../words';
import { showControls } from './enhancedControls';
import { languageName, showLanguages } from './languages';
import { PrefRow, SectionRows } from './optionRows';

const TABS = ['video', 'sound', 'interface', 'controls'] as const;
export type SettingsTab = (typeof TABS)[number];

const SECTIONS: Readonly<Record<SettingsTab, readonly OptionSection[]>> = {
  video: ['Video'],
  sound: ['Audio'],
  interface: [],
  controls: ['Controls'],
};

const share = (min: number, max: number): OptionSpec => ({
  kind: 'slider',
  initial: 1,
  min,
  max,
  step: 0.05,
  unit: 'percent',
});
const toggle: OptionSpec = { kind: 'switch', initial: false };
const among = (...values: string[]): OptionSpec => ({ kind: 'choice', initial: values[0]!, values });

function InterfaceRows() {
  return (
    <>
      <ActionRow
        label={t('settings.language.name')}
        note={t('settings.language.note')}
        value={languageName(currentLanguage())}
        onPress={showLanguages}
      />
      <ActionRow label={t('menu.rail.screenshots')} onPress={showScreenshots} />
      <PrefRow pref="skin" spec={among('enhanced', 'classic')} />
      <PrefRow pref="textSize" spec={share(0.8, 1.4)} />
      <PrefRow pref="skipStartVideo" spec={toggle} texts="menu.skipVideo" />
      <PrefRow pref="motion" spec={among('system', 'full', 'reduced')} />
      <Section title={t('options.prefs.hud')} />
      <PrefRow pref="hudScale" spec={share(0.7, 1.6)} texts="options.prefs.hudScale" />
      <PrefRow pref="crosshair" spec={toggle} />
      <PrefRow pref="fpsCounter" spec={toggle} />
    </>
  );
}

function SettingsWindow({ close, tab: first }: { close(): void; readonly tab: SettingsTab }) {
  const tab = useSignal<SettingsTab>(first);
  const tabs = TABS.map((id) => ({ id, label: t(`options.tab.${id}`) }));
  const label = t(`options.tab.${tab.value}`);
  const restore = async () => {
    const buttons = [t('menu.settings.restoreYes'), t('keys.cancel')];
    const title = t('menu.settings.restoreTabTitle', { tab: label });
    if ((await messageBox(t('menu.settings.restoreTabBody'), { title, buttons })) !== 0) return;
    for (const section of SECTIONS[tab.value]) resetSettings(section);
  };
  return (
    <Window
      title={t('menu.rail.settings')}
      size="large"
      onClose={close}
      tabs={{
        list: tabs,
        active: tab.value,
        onSelect: (id) => {
          tab.value = id;
        },
      }}
      footer={
        SECTIONS[tab.value].length > 0 && <Button onPress={restore}>{t('menu.settings.restoreTab')}</Button>
      }
    >
      {tab.value === 'interface' && <InterfaceRows />}
      {tab.value === 'controls' && (
        <ActionRow
          label={t('options.controls.keys')}
          note={t('options.controls.keysNote')}
          onPress={showControls}
        />
      )}
      {SECTIONS[tab.value].map((section) => (
        <SectionRows key={section} section={section} />
      ))}
    </Window>
  );
}

export const showSettings = (tab: SettingsTab = 'video'): (() => void) =>
  showWindow((close) => <SettingsWindow close={close} tab={tab} />);
