/** From the menu into the world and back. */

import { chargenSession } from '../rules/character/chargenSession';
import { input } from '../systems/input/input';
import { pageWish, reportLoaded } from '../systems/pageReport';
import { saveGame } from '../systems/saves/saveGame';
import { QUICK_SAVE_SLOT } from '../systems/saves/saveSlots';
import { takeScreenshot } from '../systems/saves/screenshots';
import { type BirthPlace, restartQueryForLegacy } from '../systems/startQuery';
import type { EnterWorld, PrepareWorld, RunningWorld, WorldStart } from '../systems/worldStart';
import { t } from '../text/textManager';
import { mountEnhancedChargen } from '../ui/character/enhancedChargen';
import { ensureDataFolder } from '../ui/menu/dataPicker';
import { showDeathScreen } from '../ui/menu/deathScreen';
import { mountEnhancedMenu } from '../ui/menu/enhancedMenu';
import { showIntro } from '../ui/menu/introScreen';
import { showLoading } from '../ui/menu/loadingScreen';
import { type MenuAction, takePickedSave, takePickedStart } from '../ui/menu/menuActions';
import { showMissing } from '../ui/menu/missingParts';
import { runEnhancedMenu } from '../ui/menu/pauseMenu';
import { askToLoad, hasUnsavedPlay } from '../ui/menu/unsavedPlay';
import { messageBox, say } from '../ui/notify';
import { attachMessageBoxes } from '../ui/parts/messageBox';
import { anyWindowOpen } from '../ui/parts/windowStack';
import { newOnlineStart, onlineStart } from './online';

/** Loaded by itself: the menu stands long before the world is here. */
const worlds = import.meta.glob<{ readonly enterWorld: EnterWorld; readonly prepareWorld: PrepareWorld }>(
  '../world/enterWorld.ts',
);

let world: RunningWorld | undefined;
let leaveMenu: (() => void) | undefined;
let stopKeys: (() => void)[] = [];

/** Shows the main menu. */
export function showMenu(): HTMLElement {
  const root = document.createElement('main');
  document.body.append(root);
  const unmount = mountEnhancedMenu(root, { onAction: (action) => void act(action) });
  leaveMenu = () => {
    unmount();
    root.remove();
    leaveMenu = undefined;
  };
  return root;
}

/** The shared world's character that is played now. */
let onlineCharacter: string | undefined;

async function act(action: MenuAction): Promise<void> {
  if (action === 'new') await begin(false);
  else if (action === 'newOnline') await begin(true);
  else if (action === 'online' || action === 'test') await play(takePickedStart() ?? {});
  else if (action === 'load' && onlineCharacter !== undefined) await rejoin(onlineCharacter);
  else if (action === 'load') await load(takePickedSave() ?? QUICK_SAVE_SLOT);
  else if (action === 'leave') {
    endWorld();
    showMenu();
    prepareWorlds();
  }
}

/**
 * The world's code, the data folder and the land around the newest save, or where all begin, come while one reads.
 * Whoever begins a game hears of what is missing.
 */
function prepareWorlds(begins = false): void {
  const prepare = async (open: (typeof worlds)[string]) => (await open()).prepareWorld(begins);
  for (const open of Object.values(worlds)) requestIdleCallback(() => void prepare(open).catch(() => {}));
}

/** Somebody is being made: a second press on New Game begins no second one. */
let creating = false;

/** A new character first, then the world that it wakes in: one's own, or the shared one. */
async function begin(online: boolean): Promise<void> {
  if (creating) return;
  creating = true;
  try {
    if (!(await ensureDataFolder())) return;
    if (!online) prepareWorlds(true);
    const character = await mountEnhancedChargen();
    if (!character) {
      prepareWorlds();
      return;
    }
    const start = online ? await newOnlineStart(character) : {};
    if (!start) return;
    chargenSession.leave(character);
    await play(start);
  } finally {
    creating = false;
  }
}

/** Back into the shared world, where the service has the character. */
async function rejoin(character: string): Promise<void> {
  endWorld();
  const start = await onlineStart(character);
  if (start) await play(start);
  else showMenu();
}

/** Into an heir's life. Until it stands the address names it, so that a page that is loaded anew leads there as well. */
async function inherit(slot: number, place?: BirthPlace): Promise<void> {
  history.replaceState(null, '', restartQueryForLegacy(location.search, slot, place));
  await load(slot);
  history.replaceState(null, '', location.pathname);
}

async function load(slot: number): Promise<void> {
  const answer = saveGame.slots.read(slot);
  if (answer.ok) await play({ save: answer.save });
  else await messageBox(t(`menu.save.${answer.fault}`), { title: t('menu.save.broken') });
}

/** Enters the world; a world that cannot be built says why and leads back to the menu. */
export async function play(start: WorldStart): Promise<void> {
  if (!(await ensureDataFolder())) return;
  const cover = showLoading();
  const [open] = Object.values(worlds);
  const stage = document.createElement('main');
  stage.style.cssText = 'position:fixed;inset:0';
  try {
    if (!open) throw new Error('this build has no world');
    const { enterWorld } = await open();
    endWorld();
    document.body.append(stage);
    world = await enterWorld(stage, start, {
      loading: (name) => cover.tell(name),
      fallen: (death) => {
        showDeathScreen({ onAction: (action) => void act(action) }, death);
        // Whoever takes up an older save need not wait for it.
        if (!start.online) prepareWorlds();
      },
      inherit: (slot, place) => void inherit(slot, place),
      leave: () => void act('leave'),
    });
    onlineCharacter = start.online?.character;
    // The menu gives the pointer back as it goes; after a load in the game nobody does.
    if (leaveMenu) leaveMenu();
    else input.takePointer();
    stopKeys = [attachMessageBoxes(), ...gameKeys()];
    showMissing(saveGame.missing);
  } catch (error) {
    stage.remove();
    if (pageWish('place') !== null) throw error;
    console.error('[game] the world could not be entered:', error);
    cover.lift();
    if (!leaveMenu) showMenu();
    void messageBox(error instanceof Error ? error.message : String(error), {
      title: t(start.save ? 'menu.rail.load' : 'menu.rail.new'),
    });
  } finally {
    cover.lift();
  }
}

function endWorld(): void {
  for (const stop of stopKeys) stop();
  stopKeys = [];
  world?.end();
  world = undefined;
  onlineCharacter = undefined;
}

function gameKeys(): (() => void)[] {
  const openMenu = () => {
    if (!anyWindowOpen()) runEnhancedMenu({ onAction: (action) => void act(action) });
  };
  const letGoOrOpenMenu = () => {
    if (!input.escape()) openMenu();
  };
  return [
    input.onPressed('pause', letGoOrOpenMenu),
    // The browser itself takes Escape to free the pointer; whoever went to another program comes back to the menu.
    input.pointerLost.on(() => (document.hasFocus() ? letGoOrOpenMenu() : openMenu())),
    input.onPressed('quickSave', () => {
      const result = saveGame.quickSave();
      say(t(result.ok ? 'menu.save.saved' : result.reason));
    }),
    input.onPressed('screenshot', () => takeScreenshot(() => say(t('menu.shots.taken')))),
    input.onPressed('quickLoad', () => {
      if (saveGame.usesExternalStore) say(t('pause.loadRareziLocked'));
      else if (!anyWindowOpen())
        void askToLoad().then((yes) => (yes ? load(saveGame.quickSlot()) : undefined));
    }),
    holdUnsavedPlay(),
  ];
}

/** Keeps the page while leaving it would lose play; the shell then asks the player. */
function holdUnsavedPlay(): () => void {
  const hold = (event: BeforeUnloadEvent) => {
    if (hasUnsavedPlay()) event.preventDefault();
  };
  window.addEventListener('beforeunload', hold);
  return () => window.removeEventListener('beforeunload', hold);
}

/** Begins the page: at the place that its address wishes for, or at the title and the menu. */
export async function start(): Promise<{ readonly atMenu: Promise<void> }> {
  const place = pageWish('place');
  if (place !== null) {
    // `?place=square&character=ID` stands there as a character of the shared world, for whoever is signed in already.
    const character = pageWish('character');
    await play({ ...(character === null ? {} : await onlineStart(character)), place });
    // Nobody comes to the menu.
    return { atMenu: new Promise(() => {}) };
  }
  const heir = pageWish('legacyborn');
  if (heir !== null) {
    showMenu();
    await inherit(Number(heir));
    return { atMenu: new Promise(() => {}) };
  }
  const atMenu = showIntro(showMenu());
  await document.fonts.ready;
  prepareWorlds();
  requestAnimationFrame(() => reportLoaded());
  return { atMenu };
}
