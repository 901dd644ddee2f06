/** Plays the real application by keyboard only, and reads the texts of its windows. */

import type { AppWindow } from '../../app/runtime/browser/appWindow';
import type { Session } from '../../app/runtime/browser/devtools';
import { App, type AppStart, press, until, value } from './app';

const TITLE = 'document.querySelector(".layer:not([inert]) .window h2")?.textContent ?? ""';
/** Whether any window is open, with or without a title. */
const IS_ASKED = 'document.querySelector(".layer:not([inert])") !== null';
const IS_READ = 'document.querySelector("[data-unread]") === null';
const WORDS = 'document.querySelector(".layer:not([inert])")?.textContent ?? ""';
const TOPICS =
  '[...document.querySelectorAll(".topics button")].map((one) => one.textContent.replace("›", ""))';
const HAS_FALLEN = 'document.querySelector(".death") !== null';
const FOCUSED = 'document.querySelector(":focus")?.textContent?.trim() ?? ""';
const IN_WORLD = 'document.querySelector(".hud") !== null && document.querySelector(".loading") === null';
/** Stops rasterising in every WebGL context, including existing ones, from its next frame on. */
const BLINDFOLD = `{
  const { prototype } = WebGL2RenderingContext;
  const { clear } = prototype;
  prototype.clear = function (buffers) {
    this.enable(this.RASTERIZER_DISCARD);
    clear.call(this, buffers);
  };
}`;
const MOST_CONTROLS = 60;
const MOST_PAGES = 30;
/** Timeout in seconds for most steps, on a busy machine. */
const PATIENCE = 150;
/** Seconds of play in which more than one game minute passes. */
const A_MINUTE = 6;
const WAY = 'Where is…';
const ROOM = 'A room for the night';
const UNTIL_WELL = 'Sleep until you are well';

/** Escapes a name for use in a regular expression. */
export const quoted = (name: string): string => name.replace(/[.*+?^${}()|[\]\\]/g, '\\$&');

/** State of the game as `hands.look()` in the page returns it. */
interface Surroundings {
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

  private get page(): Session {
    return this.shown.page;
  }

  /**
   * `seconds` is the timeout until the game is loaded. A named place takes longer; disabled rendering makes it faster.
   */
  static async start(
    { blindfold, ...start }: AppStart & { readonly blindfold?: true },
    seconds?: number,
  ): Promise<KeyPlayer> {
    const app = await App.start({ play: true, query: 'hands', ...start });
    try {
      const window = await app.window('game');
      const player = new KeyPlayer(app, window);
      if (blindfold) await player.playsBlindfold();
      await app.loaded(window, seconds);
      return player;
    } catch (error) {
      // The caller gets no handle to close it, and a retry could not use the same folder while it runs.
      await app.close();
      throw error;
    }
  }

  /** Waits until the game has closed its window and opened a new one, and continues there. */
  async opensAnew(): Promise<void> {
    await until('the window to close', () => this.shown.isClosed || undefined);
    this.shown = await this.app.window('game');
    await this.app.loaded(this.shown);
  }

  /** Disables rasterising and shrinks the window. Without a GPU, rendering is nearly all of the work. */
  async playsBlindfold(): Promise<void> {
    const size = { width: 480, height: 300, deviceScaleFactor: 1, mobile: false };
    await this.page.send('Emulation.setDeviceMetricsOverride', size);
    await this.read(BLINDFOLD);
  }

  /** Presses a key. Waits first until a message box that just popped up accepts input. */
  async press(key: string): Promise<void> {
    await this.#until('the question to be read', IS_READ, 5);
    await press(this.page, key);
  }

  /** Types into the focused field. */
  async type(text: string): Promise<void> {
    for (const letter of text) {
      const key = { key: letter, code: '', windowsVirtualKeyCode: 0 };
      await this.page.send('Input.dispatchKeyEvent', { type: 'keyDown', ...key, text: letter });
      await this.page.send('Input.dispatchKeyEvent', { type: 'keyUp', ...key });
    }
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
  async window(title: string): Promise<void> {
    let seen = '';
    const look = async () => {
      seen = await this.title();
      return seen === title ? true : undefined;
    };
    await until(`the window "${title}"`, look, PATIENCE).catch((error: Error) => {
      throw new Error(`${error.message} There is "${seen}".`);
    });
  }

  /** Waits until the top window contains a text. */
  async hears(words: string): Promise<void> {
    await this.#until(`the words "${words}"`, `(${WORDS}).includes(${JSON.stringify(words)})`, PATIENCE);
  }

  /** Skips the title, waits until a menu entry has the focus, and presses it. */
  async fromTitle(entry: string): Promise<void> {
    // Not an exact match: a save without a screenshot shows its place's first letter before its name.
    await this.#untilMenu((lit) => lit.includes(entry));
    await this.press('Enter');
  }

  /** Skips the title and chooses any entry of the menu. */
  async fromMenu(entry: string): Promise<void> {
    await this.#untilMenu((lit) => lit !== '');
    await this.choose(entry);
  }

  async #untilMenu(isThere: (lit: string) => boolean): Promise<void> {
    const look = async () => {
      if (isThere(await this.read<string>(FOCUSED))) return true;
      await this.press('Escape');
      return undefined;
    };
    await until('the menu', look, PATIENCE);
  }

  /** Waits until the element contains a text. Does not need an open window. */
  async reads(part: string, words: string): Promise<void> {
    const text = `document.querySelector(${JSON.stringify(part)})?.textContent ?? ''`;
    await this.#until(`"${words}" in ${part}`, `(${text}).includes(${JSON.stringify(words)})`, 60);
  }

  /** Moves the focus through the window to a control that starts with this text, and presses it. */
  async choose(wanted: string): Promise<void> {
    for (let step = 0; step < MOST_CONTROLS; step++) {
      if ((await this.read<string>(FOCUSED)).startsWith(wanted)) {
        await this.press('Enter');
        return;
      }
      await this.press('Tab:20');
    }
    throw new Error(`Nothing here is called "${wanted}".`);
  }

  /** Pages through a window until it contains a text. The last page is followed by the first. */
  async turnsTo(words: string): Promise<void> {
    for (let turned = 0; turned < MOST_PAGES; turned++) {
      if (await this.read<boolean>(`(${WORDS}).includes(${JSON.stringify(words)})`)) return;
      await this.press('PageDown');
    }
    throw new Error(`No page says "${words}".`);
  }

  async inWorld(): Promise<void> {
    await this.#until('the world', IN_WORLD, PATIENCE);
  }

  /** Runs an action of `hands` in the page. Returns whether it succeeded. */
  does(deed: 'use' | 'fight', ...args: readonly string[]): Promise<boolean> {
    return this.read(`hands.${deed}(...${JSON.stringify(args)})`);
  }

  /** Fights a foe. Returns true as well if it attacked on the way and is already dead. */
  async defeats(name: string): Promise<boolean> {
    return (await this.does('fight', name)) || (await this.look()).things.includes(`loot: ${name}, dead`);
  }

  /** Waits for an object of this kind and name in the scene. */
  async sees(kind: string, name: string): Promise<void> {
    await this.#until(name, `hands.stands(${JSON.stringify(kind)}, ${JSON.stringify(name)})`, PATIENCE);
  }

  /** Describes the current situation, for error messages. */
  async tells(): Promise<string> {
    const around = this.look().then(JSON.stringify, () => 'Not in the world.');
    return `${await this.read<string>(WORDS).catch(() => 'The page is gone.')} ${await around}`;
  }

  look(): Promise<Surroundings> {
    return this.read('hands.look()');
  }

  /** Asks people nearby about a topic until one of them can answer. Throws if no one can. */
  async askFor(topic: string): Promise<void> {
    if (!(await this.speaksAround(() => this.asks(topic))))
      throw new Error(`Nobody here knows of "${topic}".`);
  }

  /** Asks the current partner about a topic and waits for the answer. Returns false if they do not offer the topic. */
  async asks(topic: string): Promise<boolean> {
    const before = await this.read<string>(WORDS);
    if (!before.includes(topic)) return false;
    await this.choose(topic);
    await this.#until('an answer', `!${JSON.stringify(['', before])}.includes(${WORDS})`, 10);
    return true;
  }

  /** Asks people nearby for the nearest inn. Returns its name, or null if no one knows one. */
  async findsInn(): Promise<string | null> {
    let inn: string | null = null;
    await this.speaksAround(async () => {
      if (!(await this.read<string>(WORDS)).includes(WAY)) return false;
      await this.choose(WAY);
      // If there is only one inn, it is listed by its name.
      const only = (await this.read<readonly string[]>(TOPICS)).find((topic) => topic.endsWith('Tavern'));
      if (only !== 'Tavern') inn = only?.replace(/Tavern$/, '') ?? null;
      else {
        await this.choose(only);
        inn = (await this.read<string>(FOCUSED)).replace(/The nearest$/, '');
      }
      return true;
    });
    await this.takesLeave();
    return inn;
  }

  /** Rents a room at the current inn and sleeps until morning. */
  async takesRoom(): Promise<void> {
    await this.askFor(ROOM);
    await this.window(ROOM);
    await this.choose('One night');
    await this.takesLeave();
    await this.sleepsUntilMorning();
  }

  async sleepsUntilMorning(): Promise<void> {
    await this.sleep('Sleep until morning');
    // Wait until effects of the sleep have worn off.
    await this.waits(A_MINUTE);
  }

  /** Talks to people nearby one after the other until `hasIt` returns true. Returns false if it never does. */
  async speaksAround(hasIt: () => Promise<boolean>): Promise<boolean> {
    for (const thing of (await this.look()).things) {
      const [kind, name = ''] = thing.split(': ');
      if (kind !== 'person' || !(await this.does('use', 'person', quoted(name)))) continue;
      // Someone else may have stepped in between. They can be asked as well.
      await this.#until('somebody to speak', IS_ASKED, 30);
      if (await hasIt()) return true;
      await this.takesLeave();
    }
    return false;
  }

  /** Closes all windows. Waits after each Escape, because a second one too early would open the menu. */
  async takesLeave(): Promise<void> {
    while (await this.read<boolean>(`${IS_ASKED} && !(${HAS_FALLEN})`)) {
      await this.press('Escape');
      await this.#until('the window to close', `!(${IS_ASKED})`, 3).catch(() => {});
    }
  }

  /** Rests if possible, with `how` chosen in the rest window. Returns false if resting is not allowed here. */
  async sleeps(how = UNTIL_WELL): Promise<boolean> {
    await this.press('KeyR:200');
    const mayRest = await this.#until('a place to rest', `(${TITLE}) === 'Rest'`, 3).catch(() => false);
    if (mayRest) await this.#sleep(how);
    return mayRest;
  }

  /** Rests, and first fights foes that prevent it. */
  async sleep(how = UNTIL_WELL): Promise<void> {
    while (!(await this.sleeps(how))) {
      if (await this.does('fight', '')) continue;
      throw new Error(`There is no sleep to be had here. There is "${await this.title()}".`);
    }
  }

  async #sleep(how: string): Promise<void> {
    await this.choose(how);
    await this.#until(
      'the end of the sleep',
      '!/passed/.test(document.querySelector(".resting")?.textContent)',
      PATIENCE,
    );
    await this.press('Escape');
    await this.window('');
  }

  /** Enters a city. The gate is shut in the evening and locked at night: then ask to be let in, or bribe the guard. */
  async entersCity(): Promise<void> {
    // The guards take a moment to appear.
    await this.waits(3);
    for (const plea of ['Ask to be let in', 'Offer him']) {
      if (!(await this.read<boolean>('hands.isShutOut()'))) return;
      await this.does('use', 'door');
      await this.waits(1);
      if (!(await this.read<boolean>(IS_ASKED))) return;
      await this.choose(plea);
      // The answer comes in a separate window.
      await this.#until('an answer', `!(${WORDS}).includes(${JSON.stringify(plea)})`, 10);
      await this.takesLeave();
    }
  }

  /** Uses a door or passage until `hands.look().mode` is `mode`. Returns false if the way cannot be used. */
  async goThrough(way: string, mode: string): Promise<boolean> {
    await this.sees('portal', way);
    const isThrough = `hands.look().mode === '${mode}'`;
    while (await this.does('use', 'portal', way)) {
      await this.#until(way, `${isThrough} || ${IS_ASKED}`, PATIENCE);
      if (await this.read<boolean>(isThrough)) return true;
      // Someone stepped in between, and the key started a conversation.
      await this.takesLeave();
    }
    return false;
  }

  /** Travels to the place of the tracked quest, which is first on the map's list. */
  async travelsToErrand(): Promise<void> {
    if ((await this.look()).mode !== 'exterior') await this.goThrough('', 'exterior');
    const { place } = await this.look();
    await this.press('KeyV');
    await this.hears('(your errand)');
    await this.press('Enter');
    await this.choose('Set out');
    const isThere = `(${IN_WORLD}) && hands.look().place !== ${JSON.stringify(place)}`;
    await this.#until('the end of the journey', isThere, PATIENCE);
    // The quest hint is updated every game minute.
    await this.waits(A_MINUTE);
  }

  /** Waits until this many seconds of play have passed. */
  async waits(seconds: number): Promise<void> {
    const until = (await this.read<number>('hands.played')) + seconds;
    await this.#until('time to pass', `hands.played >= ${until}`, PATIENCE);
  }

  /** Saves, then tries something dangerous. After a death it reloads and tries again, up to five times. */
  async dare(what: string, part: () => Promise<boolean>): Promise<void> {
    await this.press('F9');
    for (let life = 0; life < 5; life++) {
      if (await part()) return;
      const { health } = await this.look();
      if (health > 0) throw new Error(`There is no way on: ${what}. There is "${await this.title()}".`);
      await this.riseAgain();
    }
    throw new Error(`It is too hard for anyone: ${what}.`);
  }

  /** Loads the newest save from the death screen. */
  async riseAgain(): Promise<void> {
    await this.#until('the end', HAS_FALLEN, 20);
    await this.choose('Load');
    await this.#until('another life', `(${IN_WORLD}) && hands.look().health > 0`, PATIENCE);
  }
}
