/**
 * The menu's pages without a game, to find layout faults: `?lab=menu&language=ja` is in Japanese, `page=` opens one of
 * `PAGES`. The globals `turnTo(page)` and `speak(language)` do the same later.
 */

import { SAVE_PREFIX } from '../../core/shell';
import { queryParam, reportLoaded } from '../../systems/pageReport';
import { pageStorage } from '../../systems/pageStorage';
import { SAVE_FORMAT } from '../../systems/saves/saveSlots';
import { t } from '../../text/textManager';
import { showAbout } from '../../ui/menu/aboutWindow';
import { showClassicStart } from '../../ui/menu/classicStart';
import { mountEnhancedMenu } from '../../ui/menu/enhancedMenu';
import { showMoveSaves } from '../../ui/menu/moveSavesWindow';
import { showOverhauls } from '../../ui/menu/overhaulsWindow';
import { runEnhancedMenu } from '../../ui/menu/pauseMenu';
import { showLoadWindow, showSaveWindow } from '../../ui/menu/savesWindow';
import { showTestRoom } from '../../ui/menu/testRoomWindow';
import { showTutorials } from '../../ui/menu/tutorialsWindow';
import { messageBox } from '../../ui/notify';
import { attachMessageBoxes } from '../../ui/parts/messageBox';
import { showCorvmod } from '../../ui/settings/corvmodWindow';
import { showControls } from '../../ui/settings/enhancedControls';
import { showFeatures } from '../../ui/settings/featuresWindow';
import { showLanguages } from '../../ui/settings/languages';
import { showFeatureSettings } from '../../ui/settings/modRows';
import { showPacks } from '../../ui/settings/packsWindow';
import { showPadLayout } from '../../ui/settings/padLayout';
import { showSettings } from '../../ui/settings/settingsWindow';
import { looks } from './looks';
import { missedByHands } from './reach';

/**
 * Shows the main menu and lays one of its pages over it, chosen by the query or later through
 * globals. `show` prepares saves, language and message boxes first, because the pages built
 * afterwards depend on them. Each entry of `PAGES` hands back its own closer, which `turnTo` keeps
 * in `leavePage` until the next page is wanted. Actions of the menu go to `host`, which only logs
 * them.
 */
const host = { onAction: (action: string) => console.info('[menu prototype]', action) };
/**
 * Sample content for the `textureMod` page, with one picture that is marked as not known.
 */
const MOD = {
  title: 'Weathered walls',
  fingerprint: '',
  contents: {
    name: '',
    needs: [],
    pictures: [{ name: '10_0-0', width: 64, height: 64, isKnown: false, object: 0, layer: -1 }],
  },
};

/** Each opens a page and returns the function that closes it. */
const PAGES: Readonly<Record<string, () => () => void>> = {
  // Opens nothing, so the menu mounted by `show` stays in view, and there is nothing to close.
  home: () => () => {},
  load: () => showLoadWindow(() => {}),
  save: () => showSaveWindow(() => {}),
  move: () => showMoveSaves(() => {}),
  settings: () => showSettings('video'),
  sound: () => showSettings('sound'),
  packs: showPacks,
  textureMod: () => showCorvmod(MOD),
  interface: () => showSettings('interface'),
  controls: () => showSettings('controls'),
  modSettings: () => showFeatureSettings('comeSailAway'),
  keys: showControls,
  features: showFeatures,
  languages: showLanguages,
  padLayout: showPadLayout,
  classic: () => showClassicStart({ load: () => {}, begin: () => {} }),
  tutorials: showTutorials,
  overhauls: showOverhauls,
  test: () => showTestRoom(() => {}),
  about: () => showAbout('about'),
  credits: () => showAbout('credits'),
  pause: () => runEnhancedMenu(host),
  box: () => {
    const title = t('menu.settings.resetTitle');
    const buttons = [t('menu.settings.resetYes'), t('keys.cancel')];
    void messageBox(t('menu.settings.resetBody'), { title, buttons });
    // `messageBox` gives a promise of the answer and no closer, so the page is left by pressing
    // the first button found in a window. If the box has been answered already, there may be no
    // button and nothing happens.
    return () => document.querySelector<HTMLElement>('.window .button')?.click();
  },
};

/**
 * Closer of the page that is open now. It starts as an empty function so that the first `turnTo`
 * can call it too.
 */
let leavePage = () => {};
/**
 * Closes the old page before it opens the new one, so that pages do not pile up. `page` must be a
 * key of `PAGES`; the global `windowNames` lists them.
 */
function turnTo(page: string): void {
  leavePage();
  leavePage = PAGES[page]!();
}

/** For `?saves`: overwrites slots 0 to 3 with saves of two characters, one of them from a later build. */
function writeSampleSaves(): void {
  // Slot 0 is the newest save and each further slot is 5,000 seconds older, so slot 3 was saved 4
  // hours and 10 minutes ago. Only slot 1 has a title.
  for (const slot of [0, 1, 2, 3]) {
    const info = {
      name: slot === 3 ? 'Wilard Woodham' : 'Ysolde of Ravenfield',
      looks: { race: 'breton', gender: slot === 3 ? 'male' : 'female', face: slot },
      played: 9000 + slot * 700,
      ...(slot === 1 ? { title: 'Before the breach' } : {}),
      level: 7,
      place: 'Tavern of the Crooked Lantern',
      gold: 1240,
      minutes: 600,
      stamp: `s${slot}`,
      savedAt: Date.now() - slot * 5e6,
    };
    const format = slot === 2 ? SAVE_FORMAT + 1 : SAVE_FORMAT;
    // The sections are empty: these saves have enough to be listed, but hold no state of a game.
    pageStorage.setItem(SAVE_PREFIX + slot, JSON.stringify({ format, info, sections: {} }));
  }
}

export async function show(stage: HTMLElement): Promise<void> {
  // Only null counts as absent, so the parameter needs no value.
  if (queryParam('saves') !== null) writeSampleSaves();
  // Comes before the menu is mounted, as texts such as those of `box` are looked up when a page is
  // built.
  await looks.speak(queryParam('language') ?? 'en');
  attachMessageBoxes();
  mountEnhancedMenu(stage.appendChild(document.createElement('main')), host);
  // `||` instead of `??`, so that an empty `page=` also leads to `home`.
  turnTo(queryParam('page') || 'home');
  Object.assign(globalThis, { ...looks, turnTo, missedByHands, windowNames: Object.keys(PAGES) });
  // Letters of another width would shift the layout, so the page reports itself only when its
  // fonts are there.
  await document.fonts.ready;
  reportLoaded();
}
