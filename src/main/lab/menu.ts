/**
 * The menu's pages in made-up languages, to see what breaks: `?lab=menu&words=long` makes every text 40 % longer,
 * `words=ja` writes it in Japanese letters; `page=` opens one of `PAGES`, and so does the global `turnTo(page)`.
 * `speak(words)` changes the language on the way.
 */

import english from '../../../data/strings/en.csv?raw';
import { SAVE_PREFIX } from '../../core/shell';
import { languageChanged } from '../../systems/language/language';
import { pageWish, reportLoaded } from '../../systems/pageReport';
import { pageStorage } from '../../systems/pageStorage';
import { SAVE_FORMAT } from '../../systems/saves/saveSlots';
import { setPref } from '../../systems/settings/uiPrefs';
import { readStringTable } from '../../text/stringTable';
import { setLanguage, t } from '../../text/textManager';
import { showAbout } from '../../ui/menu/aboutWindow';
import { mountEnhancedMenu } from '../../ui/menu/enhancedMenu';
import { showMoveSaves } from '../../ui/menu/moveSavesWindow';
import { runEnhancedMenu } from '../../ui/menu/pauseMenu';
import { showLoadWindow, showSaveWindow } from '../../ui/menu/savesWindow';
import { showTestRoom } from '../../ui/menu/testRoomWindow';
import { messageBox } from '../../ui/notify';
import { showControls } from '../../ui/settings/enhancedControls';
import { showFeatures } from '../../ui/settings/featuresWindow';
import { showLanguages } from '../../ui/settings/languages';
import { showModSettings } from '../../ui/settings/modRows';
import { showPacks } from '../../ui/settings/packsWindow';
import { showSettings } from '../../ui/settings/settingsWindow';

const host = { onAction: () => {} };
/** Each opens a page and answers what closes it. */
const PAGES: Readonly<Record<string, () => () => void>> = {
  home: () => () => {},
  load: () => showLoadWindow(() => {}),
  save: showSaveWindow,
  move: () => showMoveSaves(() => {}),
  settings: () => showSettings('video'),
  sound: () => showSettings('sound'),
  packs: showPacks,
  interface: () => showSettings('interface'),
  controls: () => showSettings('controls'),
  later: () => showSettings('later'),
  modSettings: () => showModSettings('weaponWidget'),
  keys: showControls,
  features: showFeatures,
  languages: showLanguages,
  test: () => showTestRoom(() => {}),
  about: () => showAbout('about'),
  credits: () => showAbout('credits'),
  pause: () => runEnhancedMenu(host),
  box: () => {
    const title = t('menu.settings.resetTitle');
    const buttons = [t('menu.settings.resetYes'), t('keys.cancel')];
    void messageBox(t('menu.settings.resetBody'), { title, buttons });
    return () => document.querySelector<HTMLElement>('.window .button')?.click();
  },
};

let leavePage = () => {};
function turnTo(page: string): void {
  leavePage();
  leavePage = PAGES[page]!();
}

const longer = (text: string) =>
  text.replace(
    /[A-Za-z]{3,}/g,
    (word) => word + word.slice(0, Math.max(1, Math.round(word.length * 0.4))).toLowerCase(),
  );

const KANA = '設定を変更してくださいロードゲーム画面の明るさ保存された場所へ戻る地図武器';
const japanese = (text: string) =>
  text
    .replace(/[A-Za-z’']+/g, (word) => {
      const from = (word.length * 7 + word.charCodeAt(0)) % 20;
      return KANA.slice(from, from + Math.ceil(word.length * 0.55));
    })
    .replaceAll(' ', '');

/** Changes the words and leaves what stands in braces. */
function rewrite(template: string, words: (text: string) => string): string {
  return /, (plural|select), /.test(template) ? template : template.replace(/[^{}]+(?![^{]*\})/g, words);
}

function speak(language: string): void {
  const words = { long: longer, ja: japanese }[language];
  const table = [...readStringTable(english)].map(
    ([key, text]) => [key, words ? rewrite(text, words) : text] as const,
  );
  setLanguage(language === 'ja' ? 'ja' : 'en', { table: new Map(table) });
  languageChanged.emit(language);
}

const wear = (skin: 'enhanced' | 'classic'): void => setPref('skin', skin);

/** `?saves` writes two saves that can be played, and one of a later build, over what is there. */
function keepSomeSaves(): void {
  for (const slot of [0, 1, 2]) {
    const info = {
      name: 'Ysolde of Ravenfield',
      level: 7,
      place: 'Tavern of the Crooked Lantern',
      gold: 1240,
      minutes: 600,
      stamp: `s${slot}`,
      savedAt: Date.now() - slot * 5e6,
    };
    const format = slot === 2 ? SAVE_FORMAT + 1 : SAVE_FORMAT;
    pageStorage.setItem(SAVE_PREFIX + slot, JSON.stringify({ format, info, sections: {} }));
  }
}

export async function show(stage: HTMLElement): Promise<void> {
  if (pageWish('saves') !== null) keepSomeSaves();
  speak(pageWish('words') ?? '');
  mountEnhancedMenu(stage.appendChild(document.createElement('main')), host);
  turnTo(pageWish('page') || 'home');
  Object.assign(globalThis, { speak, turnTo, wear, menuPages: Object.keys(PAGES) });
  await document.fonts.ready;
  reportLoaded();
}
