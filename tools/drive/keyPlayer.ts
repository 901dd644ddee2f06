/** Plays the real application by keyboard only, and reads the texts of its windows. */

import type { AppWindow } from '../../app/runtime/browser/appWindow';
import type { Session } from '../../app/runtime/browser/devtools';
import { App, type AppStart, press, until, value } from './app';

/** Without the subtitle, which is an element. */
const TITLE = 'document.querySelector(".layer:not([inert]) .window h2")?.firstChild?.textContent ?? ""';
/** Whether any window is open, with or without a title. */
const IS_WINDOW_OPEN = 'document.querySelector(".layer:not([inert])") !== null';
const IS_READ = 'document.querySelector("[data-unread]") === null';
const TEXT = 'document.querySelector(".layer:not([inert])")?.textContent ?? ""';
const TOPICS =
  '[...document.querySelectorAll(".topics button")].map((one) => one.textContent.replace("›", ""))';
const ASKS_YES_OR_NO =
  '[...document.querySelectorAll(".layer:not([inert]) button")].map((one) => one.textContent).join() === "Yes,No"';
const IS_DEAD = 'document.querySelector(".death") !== null';
/** Chromium also focuses the details beside a list if they can be scrolled. They begin with the name of an entry. */
const FOCUSED = 'document.querySelector(":focus:not(.about)")?.textContent?.trim() ?? ""';
const IN_WORLD = 'document.querySelector(".hud") !== null && document.querySelector(".loading") === null';
/**
 * Skips all drawing while `isDrawingDisabled` is set, in every WebGL context, including existing ones. Without a GPU,
 * drawing takes nearly all of a machine's time.
 */
const SKIP_DRAWING = `{
  const multiDraw = document.createElement('canvas').getContext('webgl2')?.getExtension('WEBGL_multi_draw');
  const prototypes = [WebGL2RenderingContext.prototype, ...(multiDraw ? [Object.getPrototypeOf(multiDraw)] : [])];
  globalThis.isDrawingDisabled = true;
  for (const prototype of prototypes) {
    for (const name in prototype) {
      if (!/^(clear|blitFramebuffer|(multiD|d)raw(Arrays|Elements|Range).*)$/.test(name)) continue;
      const draw = prototype[name];
      prototype[name] = function (...args) {
        if (!globalThis.isDrawingDisabled) draw.apply(this, args);
      };
    }
  }
}`;
const MAX_CONTROLS = 60;
const MAX_PAGES = 30;
/** A walk also fails if a window opened and closed meanwhile. */
const MAX_FAILED_WALKS = 3;
/** Timeout in seconds for most steps, on a busy machine. */
const TIMEOUT_S = 150;
/** Seconds of play in which more than one game minute passes. */
const GAME_MINUTE_S = 6;
const DIRECTIONS = 'Where is…';
const ROOM = 'A room for the night';
const UNTIL_WELL = 'Sleep until you are well';

/** Escapes a name for use in a regular expression. */
export const escapeRegExp = (name: string): string => name.replace(/[.*+?^${}()|[\]\\]/g, '\\$&');

/** State of the game as `hands.look()` in the page returns it. */
interface GameState {
  readonly place: string;
  readonly mode: string;
  readonly health: number;
  readonly gold: number;
  readonly carried: readonly string[];
  /** Number of living foes in the current scene. */
  readonly foes: number;
  /** Such as `person: Rosola Northton`, nearest first. */
  readonly things: readonly string[];
}

export class KeyPlayer {
  private constructor(
    readonly app: App,
    private shown: AppWindow,
  ) {}

  get page(): Session {
    return this.shown.page;
  }

  /**
   * `seconds` is the timeout until the game is loaded. A named place takes longer; disabled rendering makes it faster.
   */
  static async start(
    { noRendering, ...start }: AppStart & { readonly noRendering?: true },
    seconds?: number,
  ): Promise<KeyPlayer> {
    const app = await App.start({ play: true, query: 'hands', ...start });
    try {
      const gameWindow = await app.window('game');
      const player = new KeyPlayer(app, gameWindow);
      if (noRendering) await player.disableRendering();
      await app.loaded(gameWindow, seconds);
      return player;
    } catch (error) {
      // The caller gets no handle to close it, and a retry could not use the same folder while it runs.
      await app.close();
      throw error;
    }
  }

  get isWindowClosed(): boolean {
    return this.shown.isClosed;
  }

  /** Waits until the game has closed its window and opened a new one, and continues there. */
  async waitForNewWindow(): Promise<void> {
    await until('the window to close', () => this.shown.isClosed || undefined);
    this.shown = await this.app.window('game');
    await this.app.loaded(this.shown);
  }

  /** Disables drawing and shrinks the window. */
  async disableRendering(): Promise<void> {
    const size = { width: 480, height: 300, deviceScaleFactor: 1, mobile: false };
    await this.page.send('Emulation.setDeviceMetricsOverride', size);
    await this.read(SKIP_DRAWING);
  }

  /** Draws again after `disableRendering`. */
  async enableRendering(): Promise<void> {
    await this.read('globalThis.isDrawingDisabled = false');
  }

  /** Presses a key. Waits first until a message box that just popped up accepts input. */
  async press(key: string): Promise<void> {
    await this.#until('the question to be read', IS_READ, 5);
    await press(this.page, key);
  }

  /** Types into the focused field. */
  async type(text: string): Promise<void> {
    await this.page.send('Input.insertText', { text });
  }

  read<T>(expression: string): Promise<T> {
    return value<T>(this.page, expression);
  }

  #until(what: string, expression: string, seconds: number): Promise<true> {
    return until(
      what,
      async () => (await this.read<boolean>(expression)) || undefined,
      seconds,
    ) as Promise<true>;
  }

  /** Title of the top window, or '' if there is none. */
  title(): Promise<string> {
    return this.read(TITLE);
  }

  /** Waits for a window with this title, or '' for none. */
  async waitForWindow(title: string): Promise<void> {
    let seen = '';
    const look = async () => {
      seen = await this.title();
      return seen === title ? true : undefined;
    };
    await until(`the window "${title}"`, look, TIMEOUT_S).catch((error: Error) => {
      throw new Error(`${error.message} There is "${seen}".`);
    });
  }

  /** Waits until the top window contains a text. */
  async waitForText(words: string): Promise<void> {
    await this.#until(`the words "${words}"`, `(${TEXT}).includes(${JSON.stringify(words)})`, TIMEOUT_S);
  }

  /** Skips the title, waits until a menu entry has the focus, and presses it. */
  async pressMenuEntry(entry: string): Promise<void> {
    // Not an exact match: a save without a screenshot shows its place's first letter before its name.
    await this.#untilMenu((lit) => lit.includes(entry));
    await this.press('Enter');
  }

  /** Skips the title and chooses any entry of the menu. */
  async chooseFromMenu(entry: string): Promise<void> {
    await this.#untilMenu((lit) => lit !== '');
    await this.choose(entry);
  }

  async #untilMenu(isThere: (lit: string) => boolean): Promise<void> {
    const look = async () => {
      if (isThere(await this.read<string>(FOCUSED))) return true;
      await this.press('Escape');
      return undefined;
    };
    await until('the menu', look, TIMEOUT_S);
  }

  /** Waits until the element contains a text. Does not need an open window. */
  async waitForTextIn(part: string, words: string): Promise<void> {
    const text = `document.querySelector(${JSON.stringify(part)})?.textContent ?? ''`;
    await this.#until(`"${words}" in ${part}`, `(${text}).includes(${JSON.stringify(words)})`, 60);
  }

  /** Moves the focus through the window to a control that starts with this text, and presses it. */
  async choose(wanted: string): Promise<void> {
    for (let step = 0; step < MAX_CONTROLS; step++) {
      if ((await this.read<string>(FOCUSED)).startsWith(wanted)) {
        await this.press('Enter');
        return;
      }
      await this.press('Tab:20');
    }
    throw new Error(`Nothing here is called "${wanted}".`);
  }

  /** Pages through a window until it contains a text. The last page is followed by the first. */
  async turnPagesTo(words: string): Promise<void> {
    for (let turned = 0; turned < MAX_PAGES; turned++) {
      if (await this.read<boolean>(`(${TEXT}).includes(${JSON.stringify(words)})`)) return;
      await this.press('PageDown');
    }
    throw new Error(`No page says "${words}".`);
  }

  async waitForWorld(): Promise<void> {
    await this.#until('the world', IN_WORLD, TIMEOUT_S);
  }

  /** Runs an action of `hands` in the page. Returns whether it succeeded. */
  act(deed: 'use' | 'fight', ...args: readonly string[]): Promise<boolean> {
    return this.read(`hands.${deed}(...${JSON.stringify(args)})`);
  }

  /** Fights a foe. Returns true as well if it attacked on the way and is already dead. */
  async defeat(name: string): Promise<boolean> {
    return (await this.act('fight', name)) || (await this.look()).things.includes(`loot: ${name}, dead`);
  }

  /** Waits for an object of this kind and name in the scene. */
  async waitForObject(kind: string, name: string): Promise<void> {
    await this.#until(name, `hands.stands(${JSON.stringify(kind)}, ${JSON.stringify(name)})`, TIMEOUT_S);
  }

  /** Describes the current situation, for error messages. */
  async describe(): Promise<string> {
    const around = this.look().then(JSON.stringify, () => 'Not in the world.');
    return `${await this.read<string>(TEXT).catch(() => 'The page is gone.')} ${await around}`;
  }

  look(): Promise<GameState> {
    return this.read('hands.look()');
  }

  /** Asks people nearby about a topic until one of them can answer. Throws if no one can. */
  async askAnyone(topic: string): Promise<void> {
    if (!(await this.talkToPeople(() => this.ask(topic))))
      throw new Error(`Nobody here knows of "${topic}".`);
  }

  /** Asks the current partner about a topic and waits for the answer. Returns false if they do not offer the topic. */
  async ask(topic: string): Promise<boolean> {
    const before = await this.read<string>(TEXT);
    if (!before.includes(topic)) return false;
    await this.choose(topic);
    await this.#until('an answer', `!${JSON.stringify(['', before])}.includes(${TEXT})`, 10);
    return true;
  }

  /** Asks people nearby for the nearest inn. Returns its name, or null if no one knows one. */
  async findInn(): Promise<string | null> {
    let inn: string | null = null;
    await this.talkToPeople(async () => {
      if (!(await this.read<string>(TEXT)).includes(DIRECTIONS)) return false;
      await this.choose(DIRECTIONS);
      // If there is only one inn, it is listed by its name.
      const only = (await this.read<readonly string[]>(TOPICS)).find((topic) => topic.endsWith('Tavern'));
      if (only !== 'Tavern') inn = only?.replace(/Tavern$/, '') ?? null;
      else {
        await this.choose(only);
        inn = (await this.read<string>(FOCUSED)).replace(/The nearest$/, '');
      }
      return true;
    });
    await this.closeWindows();
    return inn;
  }

  /** Rents a room at the current inn and sleeps until morning. */
  async rentRoom(): Promise<void> {
    await this.askAnyone(ROOM);
    await this.waitForWindow(ROOM);
    await this.choose('One night');
    await this.closeWindows();
    await this.sleepUntilMorning();
  }

  async sleepUntilMorning(): Promise<void> {
    await this.sleep('Sleep until morning');
    // Wait until effects of the sleep have worn off.
    await this.wait(GAME_MINUTE_S);
  }

  /** Talks to the nearest people one after the other until `hasIt` returns true. Returns false if it never does. */
  async talkToPeople(hasIt: () => Promise<boolean>, most = Infinity): Promise<boolean> {
    const people = (await this.look()).things.filter((thing) => thing.startsWith('person: '));
    for (const thing of people.slice(0, most)) {
      const [, name = ''] = thing.split(': ');
      if (!(await this.act('use', 'person', escapeRegExp(name)))) continue;
      // Someone else may have stepped in between. They can be asked as well.
      // Some refuse to talk.
      if (!(await this.#until('somebody to speak', IS_WINDOW_OPEN, 10).catch(() => false))) continue;
      if (await hasIt()) return true;
      await this.closeWindows();
    }
    return false;
  }

  /**
   * Closes all windows. Waits after each Escape, because a second one too early would open the menu. Questions that need
   * an answer get a "No" or the answer that has the focus.
   */
  async closeWindows(): Promise<void> {
    while (await this.read<boolean>(`${IS_WINDOW_OPEN} && !(${IS_DEAD})`)) {
      const before = await this.read<string>(TEXT);
      await this.press('Escape');
      const closes = this.#until('the window to close', `!(${IS_WINDOW_OPEN})`, 3);
      if (await closes.catch(() => false)) return;
      if (await this.read<boolean>(ASKS_YES_OR_NO)) await this.choose('No');
      else if ((await this.read<string>(TEXT)) === before) await this.press('Enter');
    }
  }

  /** Rests if possible, with `how` chosen in the rest window. Returns false if resting is not allowed here. */
  async trySleep(how = UNTIL_WELL): Promise<boolean> {
    await this.press('KeyR:200');
    const mayRest = await this.#until('a place to rest', `(${TITLE}) === 'Rest'`, 3).catch(() => false);
    if (mayRest) await this.#sleep(how);
    return mayRest;
  }

  /** Rests, and first fights foes that prevent it. */
  async sleep(how = UNTIL_WELL): Promise<void> {
    while (!(await this.trySleep(how))) {
      if (await this.act('fight', '')) continue;
      throw new Error(`There is no sleep to be had here. There is "${await this.title()}".`);
    }
  }

  async #sleep(how: string): Promise<void> {
    await this.choose(how);
    await this.#until(
      'the end of the sleep',
      '!/passed/.test(document.querySelector(".resting")?.textContent)',
      TIMEOUT_S,
    );
    await this.press('Escape');
    await this.waitForWindow('');
  }

  /** Enters a city. The gate is shut in the evening and locked at night: then ask to be let in, or bribe the guard. */
  async enterCity(): Promise<void> {
    // The guards take a moment to appear.
    await this.wait(3);
    for (const plea of ['Ask to be let in', 'Offer him']) {
      if (!(await this.read<boolean>('hands.isShutOut()'))) return;
      await this.act('use', 'door');
      await this.wait(1);
      if (!(await this.read<boolean>(IS_WINDOW_OPEN))) return;
      await this.choose(plea);
      // The answer comes in a separate window.
      await this.#until('an answer', `!(${TEXT}).includes(${JSON.stringify(plea)})`, 10);
      await this.closeWindows();
    }
  }

  /** Uses a door or passage until `hands.look().mode` is `mode`. Returns false if the way cannot be used. */
  async goThrough(way: string, mode: string): Promise<boolean> {
    await this.waitForObject('portal', way);
    const isThrough = `hands.look().mode === '${mode}'`;
    for (let failed = 0; failed < MAX_FAILED_WALKS; ) {
      const isUsed = await this.act('use', 'portal', way);
      if (isUsed) await this.#until(way, `${isThrough} || ${IS_WINDOW_OPEN}`, TIMEOUT_S);
      if (await this.read<boolean>(isThrough)) return true;
      if (!isUsed && !(await this.read<boolean>(IS_WINDOW_OPEN))) failed++;
      // Someone stepped in between, and the key started a conversation, or a courier came with a letter.
      await this.closeWindows();
    }
    return false;
  }

  /** Travels to the place of the tracked quest, which is first on the map's list. */
  async travelToQuest(): Promise<void> {
    if ((await this.look()).mode !== 'exterior') await this.goThrough('', 'exterior');
    const { place } = await this.look();
    await this.press('KeyV');
    await this.waitForText('(your errand)');
    await this.press('Enter');
    await this.choose('Set out');
    const isThere = `(${IN_WORLD}) && hands.look().place !== ${JSON.stringify(place)}`;
    await this.#until('the end of the journey', isThere, TIMEOUT_S);
    // The quest hint is updated every game minute.
    await this.wait(GAME_MINUTE_S);
  }

  /** Waits until this many seconds of play have passed. */
  async wait(seconds: number): Promise<void> {
    const until = (await this.read<number>('hands.played')) + seconds;
    await this.#until('time to pass', `hands.played >= ${until}`, TIMEOUT_S);
  }

  /** Saves, then tries something dangerous. After a death it reloads and tries again, up to five times. */
  async retryAfterDeath(what: string, part: () => Promise<boolean>): Promise<void> {
    await this.press('F9');
    for (let life = 0; life < 5; life++) {
      if (await part()) return;
      const { health } = await this.look();
      if (health > 0) throw new Error(`There is no way on: ${what}. There is "${await this.title()}".`);
      await this.reloadAfterDeath();
    }
    throw new Error(`It is too hard for anyone: ${what}.`);
  }

  /** Loads the newest save from the death screen. */
  async reloadAfterDeath(): Promise<void> {
    await this.#until('the end', IS_DEAD, 20);
    await this.choose('Load');
    await this.#until('another life', `(${IN_WORLD}) && hands.look().health > 0`, TIMEOUT_S);
  }
}
