/** Rows that do not map to a single option: presets, full screen, and motion. */

import { useEffect, useState } from 'preact/hooks';
import { midiOutputs } from '../../audio/midiOutput';
import {
  applyGraphicsPreset,
  currentPreset,
  GRAPHICS_PRESETS,
  type GraphicsPreset,
} from '../../systems/settings/graphicsPresets';
import { unreadSettings } from '../../systems/settings/modSettings';
import { onSettingChanged } from '../../systems/settings/settings';
import { getPref, resetPrefs, setPref, watchPref } from '../../systems/settings/uiPrefs';
import { labelled } from '../../text/compose';
import { ChoiceRow } from '../parts/choiceRow';
import { pickFromList } from '../parts/pickFromList';
import { ActionRow, FoldedRows, SwitchRow } from '../parts/rows';
import { t } from '../words';

export function PresetRow() {
  const [preset, setPreset] = useState(currentPreset);
  useEffect(() => onSettingChanged(() => setPreset(currentPreset())), []);
  const choices: { value: GraphicsPreset | 'own'; label: string }[] = (
    Object.keys(GRAPHICS_PRESETS) as GraphicsPreset[]
  ).map((value) => ({ value, label: t(`options.preset.${value}`) }));
  // Custom settings match no preset: an extra entry is selected, so that every preset can still be chosen.
  if (!preset) choices.push({ value: 'own', label: '–' });
  return (
    <ChoiceRow
      label={t('options.preset.name')}
      note={t(preset ? 'options.preset.note' : 'options.preset.own')}
      value={preset ?? 'own'}
      choices={choices}
      onChange={(name) => name !== 'own' && applyGraphicsPreset(name)}
    />
  );
}

/** What the game or the system decides, at the end of the page on which players look for it. */
export const DecidedRow = ({ id }: { readonly id: string }) => (
  <p class="decided">{labelled(t(`options.decided.${id}.name`), t(`options.decided.${id}.note`))}</p>
);

/** Also true if the player made the window full screen with the browser's own key. */
const FILLED = '(display-mode: fullscreen)';

export function FullScreenRow() {
  const [isFull, setFull] = useState(() => matchMedia(FILLED).matches);
  useEffect(() => {
    const stop = new AbortController();
    matchMedia(FILLED).addEventListener('change', ({ matches }) => setFull(matches), stop);
    return () => stop.abort();
  }, []);
  const toggle = () => {
    const { corvelShell } = window;
    if (corvelShell?.toggleFullScreen) corvelShell.toggleFullScreen();
    else if (isFull) void document.exitFullscreen().catch(() => {});
    else void document.documentElement.requestFullscreen().catch(() => {});
  };
  return (
    <SwitchRow
      label={t('options.decided.fullScreen.name')}
      note={t('options.decided.fullScreen.note')}
      on={isFull}
      onChange={toggle}
    />
  );
}

const MOTIONS = [
  [0, 'off'],
  [0.25, 'low'],
  [0.5, 'half'],
  [0.75, 'most'],
  [1, 'full'],
] as const;

/** How strongly hands and camera move with blows. */
export function MotionRow() {
  const [motion, setMotion] = useState(() => getPref('techniqueMotion'));
  useEffect(() => watchPref('techniqueMotion', setMotion), []);
  return (
    <ChoiceRow
      label={t('options.motion.name')}
      note={t('options.motion.note')}
      value={motion}
      choices={MOTIONS.map(([value, name]) => ({ value, label: t(`options.motion.${name}`) }))}
      onChange={(value) => setPref('techniqueMotion', value)}
    />
  );
}

/** Moves the parts of the HUD back to their places. */
export function ResetHudRow() {
  const [isDone, setDone] = useState(false);
  const reset = () => {
    resetPrefs(['hudPlaces']);
    setDone(true);
  };
  return (
    <ActionRow
      label={t('menu.hud.reset')}
      note={t('menu.hud.resetNote')}
      value={t(isDone ? 'menu.hud.resetDone' : 'menu.hud.resetGo')}
      onPress={reset}
    />
  );
}

/** The device that plays the songs. Says why there is none to choose. */
export function MidiRow() {
  const [device, setDevice] = useState(() => getPref('midiOutput'));
  const [fault, setFault] = useState<'away' | 'denied' | 'empty' | null>(null);
  useEffect(() => watchPref('midiOutput', setDevice), []);
  const choose = async () => {
    const found = await midiOutputs();
    const names = typeof found === 'string' ? [] : found.map(({ name }) => name ?? '');
    setFault(typeof found === 'string' ? found : names.length === 0 ? 'empty' : null);
    if (names.length === 0 && device === '') return;
    const label = t('options.midi.name');
    const chosen = (at: number) => setPref('midiOutput', names[at - 1] ?? '');
    pickFromList([t('options.midi.none'), ...names], chosen, label, names.indexOf(device) + 1);
  };
  return (
    <ActionRow
      opens
      label={t('options.midi.name')}
      note={t(`options.midi.${fault ?? 'note'}`)}
      value={device || t('options.midi.none')}
      onPress={() => void choose()}
    />
  );
}

/** Settings that no part of this version reads, from another version or a mod that is not here. */
export function StoredRows() {
  const [unread] = useState(unreadSettings);
  if (unread.length === 0) return null;
  return (
    <FoldedRows label={t('menu.settings.storedTitle')}>
      <p class="message">{t('menu.settings.storedBlurb')}</p>
      {unread.map(([section, key, value]) => (
        <div class="row" key={`${section}.${key}`}>
          <span class="label">{`${section}: ${key}`}</span>
          <span class="value">{typeof value === 'object' ? JSON.stringify(value) : String(value)}</span>
        </div>
      ))}
    </FoldedRows>
  );
}
