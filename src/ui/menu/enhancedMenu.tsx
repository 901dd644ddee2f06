/** The main menu: a coast at nightfall, and what the player may do. */

import { useSignal } from '@preact/signals';
import { render } from 'preact';
import { useEffect, useRef } from 'preact/hooks';
import { input } from '../../systems/input/input';
import { saveGame } from '../../systems/saves/saveGame';
import type { SlotEntry } from '../../systems/saves/saveSlots';
import { showRealm } from '../online/realmWindow';
import { attachMessageBoxes } from '../parts/messageBox';
import { attachUiKeys } from '../parts/uiKeys';
import { inertUnderWindows } from '../parts/windowStack';
import { showFeatures } from '../settings/featuresWindow';
import { showSettings } from '../settings/settingsWindow';
import { ensureEnhancedStyle, reducedMotion } from '../skin/enhancedStyle';
import { t } from '../words';
import { showAbout } from './aboutWindow';
import { agoText } from './ago';
import { createBrandMark } from './brandMark';
import { type MenuHost, pickSave, pickStart } from './menuActions';
import { playMenuMusic } from './menuMusic';
import { showNightScene } from './nightScene';
import { showLoadWindow } from './savesWindow';
import { SavePicture } from './saveTile';
import { showTestRoom } from './testRoomWindow';

/** The newest save that can be played, for Continue. */
export const newestPortraitSave = (): SlotEntry | undefined => saveGame.slots.list().find(({ info }) => info);

interface EntryProps {
  readonly label: string;
  readonly first?: boolean;
  /** Not about the game at hand: smaller. */
  readonly aside?: boolean;
  onPress(): void;
}

function Entry({ label, first, aside, onPress }: EntryProps) {
  return (
    <button
      type="button"
      class={`choosable entry${aside ? ' aside' : ''}`}
      onClick={onPress}
      data-first={first ? '' : undefined}
    >
      {label}
    </button>
  );
}

function ContinueCard({ entry, onPress }: { readonly entry: SlotEntry; onPress(): void }) {
  const info = entry.info!;
  return (
    <button type="button" class="choosable entry continue" data-first="" onClick={onPress}>
      <SavePicture entry={entry} />
      <span>
        {t('menu.rail.continue')}
        <small>{`${info.name}, ${info.place}`}</small>
        <small>{agoText(info.savedAt, Date.now())}</small>
      </span>
    </button>
  );
}

function Home({ onAction }: MenuHost) {
  const newest = useSignal(newestPortraitSave());
  const home = useRef<HTMLElement>(null);
  useEffect(() => {
    home.current?.querySelector<HTMLElement>('[data-first]')?.focus({ preventScroll: true });
  }, []);
  const load = ({ slot }: SlotEntry) => {
    pickSave(slot);
    onAction('load');
  };
  const { value: entry } = newest;
  return (
    <nav class="home" ref={home} aria-label={t('menu.home.aria')}>
      <h2>{t('menu.home.ownHead')}</h2>
      {entry && <ContinueCard entry={entry} onPress={() => load(entry)} />}
      <Entry label={t('menu.rail.new')} first={!entry} onPress={() => onAction('new')} />
      <Entry label={t('menu.rail.load')} onPress={() => showLoadWindow(load)} />
      <Entry
        label={t('menu.rail.online')}
        onPress={() =>
          showRealm({
            play(start) {
              pickStart(start);
              onAction('online');
            },
            create: () => onAction('newOnline'),
          })
        }
      />
      <Entry label={t('menu.rail.settings')} onPress={() => showSettings()} />
      <Entry label={t('menu.rail.features')} onPress={() => showFeatures()} />
      <Entry
        aside
        label={t('menu.rail.test')}
        onPress={() =>
          showTestRoom((test) => {
            pickStart({ test });
            onAction('test');
          })
        }
      />
      <Entry aside label={t('menu.rail.about')} onPress={() => showAbout()} />
      <Entry aside label={t('menu.rail.exit')} onPress={() => window.close()} />
    </nav>
  );
}

/** Mounts the menu into an element; the answer takes it down. */
export function mountEnhancedMenu(root: HTMLElement, host: MenuHost): () => void {
  ensureEnhancedStyle();
  attachUiKeys();
  const stopBoxes = attachMessageBoxes();
  const release = input.openWindow();
  root.classList.add('skin', 'menu');
  root.setAttribute('aria-label', t('menu.home.homeAria'));
  const canvas = document.createElement('canvas');
  canvas.className = 'night';
  const content = document.createElement('div');
  content.className = 'front';
  root.append(canvas, createBrandMark(), content);
  const stopScene = showNightScene(canvas, reducedMotion);
  const stopMusic = playMenuMusic();
  render(<Home {...host} />, content);
  const stopInert = inertUnderWindows(content);
  return () => {
    stopScene();
    stopMusic();
    stopInert();
    stopBoxes();
    render(null, content);
    root.replaceChildren();
    root.classList.remove('skin', 'menu');
    release();
  };
}
