/** Switches between the main menu and the world. */

import { SHELL_LAYER_EVENTS } from '../core/shell';
import { CharacterCreation } from '../rules/character/chargen';
import type { Entity } from '../rules/entity';
import { input } from '../systems/input/input';
import { queryParam, reportLoaded } from '../systems/pageReport';
import { saveGame } from '../systems/saves/saveGame';
import { QUICK_SAVE_SLOT } from '../systems/saves/saveSlots';
import { MAX_SCREENSHOTS, takeScreenshot } from '../systems/saves/screenshots';
import { applyOverhaul } from '../systems/settings/overhauls';
import { type BirthPlace, restartQueryForLegacy } from '../systems/startQuery';
import type { EnterWorld, PrepareWorld, WorldStart } from '../systems/worldStart';
import { t } from '../text/textManager';
import { mountEnhancedChargen } from '../ui/character/enhancedChargen';
import { ensureDataFolder } from '../ui/menu/dataPicker';
import { showDeathScreen } from '../ui/menu/deathScreen';
import { mountEnhancedMenu } from '../ui/menu/enhancedMenu';
import { showIntro } from '../ui/menu/introScreen';
import { type LoadingScreen, showLoading } from '../ui/menu/loadingScreen';
import { type MenuAction, takePickedSave, takePickedStart } from '../ui/menu/menuActions';
import { showMissingParts } from '../ui/menu/missingParts';
import { runEnhancedMenu } from '../ui/menu/pauseMenu';
import { askToLoad, hasUnsavedPlay } from '../ui/menu/unsavedPlay';
import { ensureWebGL2 } from '../ui/menu/webglCheck';
import { messageBox, say } from '../ui/notify';
import { attachMessageBoxes } from '../ui/parts/messageBox';
import { anyWindowOpen, closeAllWindows } from '../ui/parts/windowStack';
import { newOnlineStart, onlineStart, Refusal } from './online';

/** Loaded lazily, so that the menu appears long before the world's code is there. */
const worlds = import.meta.glob<{ readonly enterWorld: EnterWorld; readonly prepareWorld: PrepareWorld }>(
  '../world/enterWorld.ts',
);

/**
 * What the page shows. `end` releases it before the next one is shown: two worlds at once would write the same saves
 * and react to the same keys.
 */
type Page =
  | { readonly at: 'blank' }
  | { readonly at: 'menu'; end(): void }
  /** A character is being created, in windows over the menu. */
  | { readonly at: 'creating'; end(): void }
  /** A world is being built. Nothing else can begin until it is ready, has failed or is left. */
  | { readonly at: 'loading'; end(): void }
  /** `character` is the character's id in the shared world; undefined in the player's own world. */
  | { readonly at: 'world'; readonly character: string | undefined; end(): void };

let page: Page = { at: 'blank' };

/** Ends what the page shows, and closes all windows. */
function clearPage(): void {
  closeAllWindows();
  const last = page;
  page = { at: 'blank' };
  if (last.at !== 'blank') last.end();
}

export function showMenu(): HTMLElement {
  clearPage();
  const root = document.createElement('main');
  document.body.append(root);
  const unmount = mountEnhancedMenu(root, { onAction: (action) => void runMenuAction(action) });
  page = {
    at: 'menu',
    end() {
      unmount();
      root.remove();
    },
  };
  return root;
}

async function runMenuAction(action: MenuAction): Promise<void> {
  if (action === 'new') await createCharacter(false);
  else if (action === 'newOnline') await createCharacter(true);
  else if (action === 'begin') {
    const restoreLook = applyOverhaul('classic');
    if (!(await createCharacter(false))) restoreLook();
  } else if (action === 'online' || action === 'test') {
    const start = takePickedStart() ?? {};
    await play(() => start);
  } else if (action === 'load') {
    const character = page.at === 'world' ? page.character : undefined;
    // In the shared world the service has the save.
    if (character !== undefined) await play(() => onlineStart(character));
    else await load(takePickedSave() ?? QUICK_SAVE_SLOT);
  } else if (action === 'leave') {
    showMenu();
    preloadWorlds();
  }
}

/**
 * Preloads what play needs while the player reads the menu: code, data, and the land around the newest save. With
 * `begins`, the land where new characters start. Errors are ignored here, because entering the world reports them.
 */
function preloadWorlds(begins = false): void {
  const prepare = async (open: (typeof worlds)[string]) => (await open()).prepareWorld(begins);
  for (const open of Object.values(worlds)) requestIdleCallback(() => void prepare(open).catch(() => {}));
}

/** Asks for a data folder if none is chosen. Returns false if something is missing; the player has then been told. */
const prepareToPlay = async (): Promise<boolean> => (await ensureWebGL2()) && (await ensureDataFolder());

/** Creates a character and enters the player's own world, or the shared one. Returns false if the player gave up. */
async function createCharacter(
  online: boolean,
  creation = new CharacterCreation(),
  attempt = crypto.randomUUID() as string,
): Promise<boolean> {
  const menu = page;
  if (menu.at !== 'menu') return false;
  const creating: Page = { at: 'creating', end: menu.end };
  page = creating;
  let character: Entity | null = null;
  try {
    if (!(await prepareToPlay())) return false;
    if (!online) preloadWorlds(true);
    character = await mountEnhancedChargen(creation);
  } finally {
    if (page === creating) page = menu;
  }
  if (!character) {
    preloadWorlds();
    return false;
  }
  const created = character;
  const hasEntered = await play(() => (online ? newOnlineStart(created, attempt) : { character: created }));
  // Keep the player's choices: they can try again or change them.
  return hasEntered || createCharacter(online, creation, attempt);
}

/** Continues as an heir. Until the world is loaded, the address names the heir, so that a reload continues there. */
async function inherit(slot: number, place?: BirthPlace): Promise<void> {
  history.replaceState(null, '', restartQueryForLegacy(location.search, slot, place));
  await load(slot);
  history.replaceState(null, '', location.pathname);
}

async function load(slot: number): Promise<void> {
  const answer = saveGame.slots.read(slot);
  if (answer.ok) await play(() => ({ save: answer.save }));
  else await messageBox(t(`menu.save.${answer.fault}`), { title: t('menu.save.broken') });
}

/** Settles when no world is being built, including those that were left while loading. */
let builds: Promise<unknown> = Promise.resolve();

/**
 * Enters the world. `findStart` is called after the last world has ended, and so has written its save.
 *
 * Returns false after a failure: the menu is back, and the player has read why.
 */
export async function play(findStart: () => WorldStart | Promise<WorldStart>): Promise<boolean> {
  const asking = page;
  if (asking.at === 'loading' || !(await prepareToPlay()) || page !== asking) return true;
  clearPage();
  const cover = showLoading();
  const loading: Page = { at: 'loading', end: cover.hide };
  page = loading;
  const built = builds.then(() => build(loading, cover, findStart));
  builds = built.catch(() => {});
  try {
    await built;
    return true;
  } catch (error) {
    if (queryParam('place') !== null) {
      clearPage();
      throw error;
    }
    if (!(error instanceof Refusal)) console.error('[game] the world could not be entered:', error);
    if (page !== loading) return true;
    showMenu();
    const why = error instanceof Error ? error.message : String(error);
    await messageBox(why, { title: t('menu.enterFailed') });
    return false;
  }
}

async function build(
  loading: Page,
  cover: LoadingScreen,
  findStart: () => WorldStart | Promise<WorldStart>,
): Promise<void> {
  const [open] = Object.values(worlds);
  if (!open) throw new Error('this build has no world');
  const { enterWorld } = await open();
  if (page !== loading) return;
  const start = await findStart();
  if (page !== loading) return;
  const stage = document.createElement('main');
  stage.style.cssText = 'position:fixed;inset:0';
  document.body.append(stage);
  let own = loading;
  /** A world that the player has left may still send events. */
  const whileShown =
    <Args extends unknown[]>(react: (...args: Args) => void) =>
    (...args: Args) => {
      if (page === own) react(...args);
    };
  try {
    const world = await enterWorld(stage, start, {
      loading: cover.showStage,
      fallen: (death) => {
        if (page !== own) return () => {};
        // Preloads the world again while the player looks at the death screen.
        if (!start.online) preloadWorlds();
        return showDeathScreen({ onAction: (action) => void runMenuAction(action) }, death);
      },
      inherit: whileShown((slot, place) => void inherit(slot, place)),
      leave: whileShown(() => void runMenuAction('leave')),
    });
    const end = () => {
      world.end();
      stage.remove();
    };
    if (page !== own) {
      end();
      return;
    }
    // Windows that opened while loading, such as a story's first words, belong to this world and stay open.
    cover.hide();
    const stopKeys = bindGameKeys();
    own = {
      at: 'world',
      character: start.online?.character,
      end() {
        for (const stop of stopKeys) stop();
        end();
      },
    };
    page = own;
    showMissingParts(saveGame.missing);
  } catch (error) {
    stage.remove();
    throw error;
  }
}

function bindGameKeys(): (() => void)[] {
  const openMenu = () => {
    if (!anyWindowOpen()) runEnhancedMenu({ onAction: (action) => void runMenuAction(action) });
  };
  const escapeOrOpenMenu = () => {
    if (!input.escape()) openMenu();
  };
  return [
    input.onPressed('pause', escapeOrOpenMenu),
    // The browser itself handles Escape to release the pointer. If the player switched to another program, open the
    // menu.
    input.pointerLost.on(() => (document.hasFocus() ? escapeOrOpenMenu() : openMenu())),
    input.onPressed('quickSave', () => {
      const result = saveGame.quickSave();
      say(t(result.ok ? 'menu.save.saved' : result.reason));
    }),
    input.onPressed('screenshot', () =>
      takeScreenshot((result) => say(t(`menu.shots.${result}`, { most: MAX_SCREENSHOTS }))),
    ),
    input.onPressed('quickLoad', () => {
      if (saveGame.usesExternalStore) say(t('pause.loadRareziLocked'));
      else if (!anyWindowOpen())
        void askToLoad().then((yes) => (yes ? load(saveGame.quickSlot()) : undefined));
    }),
    guardUnsavedPlay(),
    pauseUnderShell(),
  ];
}

/** While the shell shows a menu or a question over the game, the world waits, and gets no keys. */
function pauseUnderShell(): () => void {
  const stop = new AbortController();
  let release = () => {};
  const { opened, closed } = SHELL_LAYER_EVENTS;
  window.addEventListener(
    opened,
    () => {
      release();
      release = input.openWindow();
    },
    stop,
  );
  window.addEventListener(closed, () => release(), stop);
  return () => {
    stop.abort();
    release();
  };
}

/** Prevents the page from closing while there is unsaved play. The shell then asks the player. */
function guardUnsavedPlay(): () => void {
  const hold = (event: BeforeUnloadEvent) => {
    if (hasUnsavedPlay()) event.preventDefault();
  };
  window.addEventListener('beforeunload', hold);
  return () => window.removeEventListener('beforeunload', hold);
}

/** Starts at the place that the address names, or with the title and the menu. */
export async function start(): Promise<{ readonly atMenu: Promise<void> }> {
  attachMessageBoxes();
  const place = queryParam('place');
  if (place !== null) {
    // `?place=square&character=ID` enters as a character of the shared world, if the player is signed in.
    const character = queryParam('character');
    await play(async () => ({ ...(character === null ? {} : await onlineStart(character)), place }));
    // The menu is never shown.
    return { atMenu: new Promise(() => {}) };
  }
  const heir = queryParam('legacyborn');
  if (heir !== null) {
    showMenu();
    await inherit(Number(heir));
    return { atMenu: new Promise(() => {}) };
  }
  const atMenu = showIntro(showMenu());
  await document.fonts.ready;
  preloadWorlds();
  requestAnimationFrame(() => reportLoaded());
  return { atMenu };
}
