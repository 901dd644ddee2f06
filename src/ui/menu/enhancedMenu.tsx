/** The main menu over an animated coast at nightfall. */

import { render } from 'preact';
import { useEffect, useMemo, useRef } from 'preact/hooks';
import { folderChanged } from '../../systems/data/dataSource';
import { input } from '../../systems/input/input';
import { languageChanged } from '../../systems/language/language';
import { saveGame } from '../../systems/saves/saveGame';
import type { SlotEntry } from '../../systems/saves/saveSlots';
import { labelled, withMore } from '../../text/compose';
import { showOnline } from '../online/onlineWindow';
import { attachUiKeys } from '../parts/uiKeys';
import { anyWindowOpen, inertUnderWindows } from '../parts/windowStack';
import { showFeatures } from '../settings/featuresWindow';
import { showSettings } from '../settings/settingsWindow';
import { ensureEnhancedStyle, reducedMotion } from '../skin/enhancedStyle';
import { t } from '../words';
import { showAbout } from './aboutWindow';
import { agoText } from './ago';
import { createBrandMark } from './brandMark';
import { showClassicStart } from './classicStart';
import { HomeLinks, SupportLinks } from './homeLinks';
import { type MenuHost, pickSave, pickStart } from './menuActions';
import { playMenuMusic } from './menuMusic';
import { showNightScene } from './nightScene';
import { showOverhauls } from './overhaulsWindow';
import { quitGame } from './quitGame';
import { showLoadWindow } from './savesWindow';
import { SavePicture } from './saveTile';
import { showScreenshots } from './screenshotsWindow';
import { showTestRoom } from './testRoomWindow';
import { showTutorials } from './tutorialsWindow';

/** The newest save that can be played, for Continue. */
export const newestPortraitSave = (): SlotEntry | undefined => saveGame.slots.newest();

/**
 * `first` marks the entry that gets the focus when the menu appears. `Home` sets it on the entry
 * for a new game only if there is no save to continue.
 */
interface EntryProps {
  readonly label: string;
  readonly first?: boolean;
  /** The tooltip. */
  readonly note?: string;
  /** A smaller entry that is not about playing. */
  readonly aside?: boolean;
  onPress(): void;
}

/**
 * An empty string writes the `data-first` attribute, while undefined leaves it out. `Home` looks
 * for that attribute to place the focus.
 */
function Entry({ label, note, first, aside, onPress }: EntryProps) {
  return (
    <button
      type="button"
      class={`choosable entry${aside ? ' aside' : ''}`}
      onClick={onPress}
      data-first={first ? '' : undefined}
      title={note}
    >
      {label}
    </button>
  );
}

/**
 * Always marked as first, so the focus lands here when a save exists.
 */
function ContinueCard({ entry, onPress }: { readonly entry: SlotEntry; onPress(): void }) {
  // The type allows an entry without info, but this card needs it, so callers must pass an entry
  // that has it.
  const info = entry.info!;
  return (
    <button type="button" class="choosable entry continue" data-first="" onClick={onPress}>
      <SavePicture entry={entry} />
      <span>
        {t('menu.rail.continue')}
        <small>{withMore(info.name, info.place)}</small>
        <small>{agoText(info.savedAt, Date.now())}</small>
      </span>
    </button>
  );
}

function Home({ onAction }: MenuHost) {
  // Windows over the menu can change the saves, so the list is read again when they close.
  const isCovered = anyWindowOpen();
  // The value flips when a first window opens and when the last one closes, and the saves are read
  // both times. Other redraws reuse the entry.
  const entry = useMemo(newestPortraitSave, [isCovered]);
  const home = useRef<HTMLElement>(null);
  // Runs once on mount, so a later change of the newest save does not pull the focus away.
  // `preventScroll` keeps the page from jumping to the focused entry.
  useEffect(() => {
    home.current?.querySelector<HTMLElement>('[data-first]')?.focus({ preventScroll: true });
  }, []);
  // Shared by the continue card, the load window and the classic start. `onAction` takes only a
  // name, so the slot must be picked before it is called.
  const load = ({ slot }: SlotEntry) => {
    pickSave(slot);
    onAction('load');
  };
  // Follows the same order as `load`: the start is stored first and the action sent after it. The
  // function is passed to the about window, which closes itself before calling it.
  const testRoom = () =>
    showTestRoom((start) => {
      pickStart(start);
      onAction('test');
    });
  // Without the shell there is no version, and the line with the build is left out.
  const version = window.corvelShell?.versions['app'];
  return (
    <nav class="home" ref={home} aria-label={t('menu.home.aria')}>
      <h2 title={t('menu.home.offlineSub')}>{t('menu.home.ownHead')}</h2>
      {entry && <ContinueCard entry={entry} onPress={() => load(entry)} />}
      <Entry
        label={t('menu.rail.new')}
        note={t('menu.new.blurb')}
        first={!entry}
        onPress={() => onAction('new')}
      />
      {!entry && <p class="about">{labelled(t('menu.new.title'), t('menu.new.blurb'))}</p>}
      <Entry label={t('menu.rail.load')} onPress={() => showLoadWindow(load)} />
      <Entry
        label={t('menu.rail.online')}
        note={labelled(t('menu.home.realmHead'), t('menu.home.rareziSub'))}
        onPress={() =>
          showOnline({
            // Playing online brings a start that must be picked before the action. Creating a new
            // online character, below, sends its action alone.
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
      <Entry label={t('menu.rail.exit')} onPress={() => void quitGame()} />
      <section class="asides" aria-label={t('menu.home.elsewhere')}>
        <Entry aside label={t('menu.rail.tutorials')} onPress={showTutorials} />
        <Entry aside label={t('menu.rail.overhauls')} onPress={showOverhauls} />
        <Entry
          aside
          label={t('menu.begin.title')}
          onPress={() => showClassicStart({ begin: () => onAction('begin'), load })}
        />
        <Entry aside label={t('menu.rail.screenshots')} onPress={showScreenshots} />
        <Entry aside label={t('menu.rail.about')} onPress={() => showAbout('about', testRoom)} />
        <HomeLinks />
      </section>
      <SupportLinks />
      {version && <p class="build">{`${t('menu.foot.build')} ${version}`}</p>}
    </nav>
  );
}

/** Mounts the menu into an element. Returns the function that removes it. */
export function mountEnhancedMenu(root: HTMLElement, host: MenuHost): () => void {
  ensureEnhancedStyle();
  attachUiKeys();
  // Opened for as long as the menu is mounted. The returned function undoes it as the last step of
  // the removal.
  const release = input.openWindow();
  root.classList.add('skin', 'menu');
  // The root element lies outside what Preact renders, so its label is set by hand and again after
  // a change of language.
  const setLabel = () => root.setAttribute('aria-label', t('menu.home.homeAria'));
  setLabel();
  const stopRelabelling = languageChanged.on(setLabel);
  const canvas = document.createElement('canvas');
  canvas.className = 'night';
  const content = document.createElement('div');
  content.className = 'front';
  // Preact renders into `content` alone. The canvas and the logo are its siblings, so redrawing
  // the menu does not touch them.
  root.append(canvas, createBrandMark(), content);
  const stopScene = showNightScene(canvas, reducedMotion);
  // Not a constant, because a change of folder replaces it. The removal below reads the variable
  // when it runs, and so stops the music that was started last.
  let stopMusic = playMenuMusic();
  // The music comes from the data folder, which the player may choose in the menu.
  const forgetFolder = folderChanged.on(() => {
    // The old music is stopped before the new one starts, or both would play and the older one
    // could no longer be stopped.
    stopMusic();
    stopMusic = playMenuMusic();
  });
  render(<Home {...host} />, content);
  // Set up on the content element, so it covers the entries but not the canvas or the logo. Its
  // stop function is called before the content is unmounted.
  const stopInert = inertUnderWindows(content);
  // Undoes the mounting. The caller must run it once when the menu goes away, since the scene, the
  // music and the two listeners would otherwise go on.
  return () => {
    stopScene();
    stopRelabelling();
    forgetFolder();
    stopMusic();
    stopInert();
    // Unmounting through Preact runs the cleanups of the components' effects. Removing the
    // elements alone, as the next step does for the rest, would skip them.
    render(null, content);
    root.replaceChildren();
    root.classList.remove('skin', 'menu');
    release();
  };
}
