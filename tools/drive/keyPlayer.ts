/** Someone who plays the real application by keys alone, and reads what stands in its windows. */

import type { AppWindow } from '../../app/runtime/browser/appWindow';
import type { Session } from '../../app/runtime/browser/devtools';
import { App, type AppStart, press, until, value } from './app';

const TITLE = 'document.querySelector(".layer:not([inert]) .window h2")?.textContent ?? ""';
/** Some window is open, with a title or without. */
const IS_ASKED = 'document.querySelector(".layer:not([inert])") !== null';
const IS_READ = 'document.querySelector("[data-unread]") === null';
const WORDS = 'document.querySelector(".layer:not([inert])")?.textContent ?? ""';
const TOPICS =
  '[...document.querySelectorAll(".topics button")].map((one) => one.textContent.replace("›", ""))';
const HAS_FALLEN = 'document.querySelector(".death") !== null';
const FOCUSED = 'document.querySelector(":focus")?.textContent?.trim() ?? ""';
const IN_WORLD = 'document.querySelector(".hud") !== null && document.querySelector(".loading") === null';
/** Every world from its next picture on, also one that was raised before. */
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
/** Seconds in which even a machine with much else to do gets there. */
const PATIENCE = 150;
/** Seconds of play in which more than a minute of the game passes. */
const A_MINUTE = 6;
const WAY = 'Where is…';
const ROOM = 'A room for the night';
const UNTIL_WELL = 'Sleep until you are well';

/** A name as the hands look for it. */
export const quoted = (name: string): string => name.replace(/[.*+?^${}()|[\]\\]/g, '\\$&');

/** What the hands in the page say of where they are. */
interface Surroundings {
  readonly place: string;
  readonly mode: string;
  readonly health: number;
  readonly gold: number;
  readonly carried: readonly string[];
  /** Alive in this scene. */
  readonly foes: number;
  /** `person: Rosola Northton`, the nearest first. */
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

  /** A place that is named needs its seconds until it stands, and fewer of them for whoever plays blindfold. */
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
      // Nobody else can end it, and the next try could not start while it holds the same folder.
      await app.close();
      throw error;
    }
  }

  /** The game closes its window and opens another; one plays on there. */
  async opensAnew(): Promise<void> {
    await until('the window to close', () => this.shown.isClosed || undefined);
    this.shown = await this.app.window('game');
    await this.app.loaded(this.shown);
  }

  /** By touch alone: nobody paints the world's pixels, which is nearly all the work on a machine without a graphics card. */
  async playsBlindfold(): Promise<void> {
    const size = { width: 480, height: 300, deviceScaleFactor: 1, mobile: false };
    await this.page.send('Emulation.setDeviceMetricsOverride', size);
    await this.read(BLINDFOLD);
  }

  /** Reads first what has come up unasked: until then it ignores presses. */
  async press(key: string): Promise<void> {
    await this.#until('the question to be read', IS_READ, 5);
    await press(this.page, key);
  }

  /** Writes into the field that has the focus. */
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

  /** Of the window on top; '' is none. */
  title(): Promise<string> {
    return this.read(TITLE);
  }

  /** Waits for a window by its title; '' is none. */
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

  /** Waits until the top window says so. */
  async hears(words: string): Promise<void> {
    await this.#until(`the words "${words}"`, `(${WORDS}).includes(${JSON.stringify(words)})`, PATIENCE);
  }

  /** Goes on from the title until the light lies on an entry of the menu, and presses it. */
  async fromTitle(entry: string): Promise<void> {
    // A save shows the first letter of its place before its name, as long as it has no picture.
    await this.#untilMenu((lit) => lit.includes(entry));
    await this.press('Enter');
  }

  /** The same for an entry further down. */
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

  /** Waits until a part of the screen says so, whatever window is open. */
  async reads(part: string, words: string): Promise<void> {
    const text = `document.querySelector(${JSON.stringify(part)})?.textContent ?? ''`;
    await this.#until(`"${words}" in ${part}`, `(${text}).includes(${JSON.stringify(words)})`, 60);
  }

  /** Walks over a window's controls to one that begins so, and presses it. */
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

  /** Turns a window's pages until one says so; they go round. */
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

  /** Lets the hands in the page do something. */
  does(deed: 'use' | 'fight', ...args: readonly string[]): Promise<boolean> {
    return this.read(`hands.${deed}(...${JSON.stringify(args)})`);
  }

  /** Fights whoever is called so. One that came to meet the player, and has fallen on the way here, is beaten as well. */
  async defeats(name: string): Promise<boolean> {
    return (await this.does('fight', name)) || (await this.look()).things.includes(`loot: ${name}, dead`);
  }

  /** Waits until there is such a thing around. */
  async sees(kind: string, name: string): Promise<void> {
    await this.#until(name, `hands.stands(${JSON.stringify(kind)}, ${JSON.stringify(name)})`, PATIENCE);
  }

  /** All that one could say now, for whoever asks why it went wrong. */
  async tells(): Promise<string> {
    const around = this.look().then(JSON.stringify, () => 'Not in the world.');
    return `${await this.read<string>(WORDS).catch(() => 'The page is gone.')} ${await around}`;
  }

  look(): Promise<Surroundings> {
    return this.read('hands.look()');
  }

  /** Speaks to one after the other until somebody has an answer to that. */
  async askFor(topic: string): Promise<void> {
    if (!(await this.speaksAround(() => this.asks(topic))))
      throw new Error(`Nobody here knows of "${topic}".`);
  }

  /** Asks that, where whoever one speaks to may be asked it, and hears the answer. */
  async asks(topic: string): Promise<boolean> {
    const before = await this.read<string>(WORDS);
    if (!before.includes(topic)) return false;
    await this.choose(topic);
    await this.#until('an answer', `!${JSON.stringify(['', before])}.includes(${WORDS})`, 10);
    return true;
  }

  /** Asks the way to the nearest inn; answers its name, or null where nobody knows of one. */
  async findsInn(): Promise<string | null> {
    let inn: string | null = null;
    await this.speaksAround(async () => {
      if (!(await this.read<string>(WORDS)).includes(WAY)) return false;
      await this.choose(WAY);
      // The only one of a kind stands there by its name.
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

  /** Takes a room where one stands, and sleeps until morning. */
  async takesRoom(): Promise<void> {
    await this.askFor(ROOM);
    await this.window(ROOM);
    await this.choose('One night');
    await this.takesLeave();
    await this.sleepsUntilMorning();
  }

  async sleepsUntilMorning(): Promise<void> {
    await this.sleep('Sleep until morning');
    // Whoever has just got up is not quite themselves.
    await this.waits(A_MINUTE);
  }

  /** Speaks to one after the other until somebody has what one wants; false when nobody does. */
  async speaksAround(hasIt: () => Promise<boolean>): Promise<boolean> {
    for (const thing of (await this.look()).things) {
      const [kind, name = ''] = thing.split(': ');
      if (kind !== 'person' || !(await this.does('use', 'person', quoted(name)))) continue;
      // People walk about: another may have stepped in between, who can be asked as well.
      await this.#until('somebody to speak', IS_ASKED, 30);
      if (await hasIt()) return true;
      await this.takesLeave();
    }
    return false;
  }

  /** Closes whatever can be closed. A second Escape, while the first is still at work, would open the menu. */
  async takesLeave(): Promise<void> {
    while (await this.read<boolean>(`${IS_ASKED} && !(${HAS_FALLEN})`)) {
      await this.press('Escape');
      await this.#until('the window to close', `!(${IS_ASKED})`, 3).catch(() => {});
    }
  }

  /** Sleeps where one may, `how` as the window for it has it; false where there is no peace for it. */
  async sleeps(how = UNTIL_WELL): Promise<boolean> {
    await this.press('KeyR:200');
    const mayRest = await this.#until('a place to rest', `(${TITLE}) === 'Rest'`, 3).catch(() => false);
    if (mayRest) await this.#sleep(how);
    return mayRest;
  }

  /** Sleeps here; whoever has noticed the player and would not let them is fought first. */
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

  /**
   * Into a city: its gate is shut in the evening, and locked at night. Then one asks for it, and pays where words do not
   * help.
   */
  async entersCity(): Promise<void> {
    // The watch takes a moment to be there.
    await this.waits(3);
    for (const plea of ['Ask to be let in', 'Offer him']) {
      if (!(await this.read<boolean>('hands.isShutOut()'))) return;
      await this.does('use', 'door');
      await this.waits(1);
      if (!(await this.read<boolean>(IS_ASKED))) return;
      await this.choose(plea);
      // The answer comes in a window of its own.
      await this.#until('an answer', `!(${WORDS}).includes(${JSON.stringify(plea)})`, 10);
      await this.takesLeave();
    }
  }

  /** Goes to another place, through whatever leads there. */
  async goThrough(way: string, mode: string): Promise<boolean> {
    await this.sees('portal', way);
    const isThrough = `hands.look().mode === '${mode}'`;
    while (await this.does('use', 'portal', way)) {
      await this.#until(way, `${isThrough} || ${IS_ASKED}`, PATIENCE);
      if (await this.read<boolean>(isThrough)) return true;
      // Somebody has stepped in between, and was spoken to.
      await this.takesLeave();
    }
    return false;
  }

  /** Sets out for where the quest on the screen leads: that place stands first on the map. */
  async travelsToErrand(): Promise<void> {
    if ((await this.look()).mode !== 'exterior') await this.goThrough('', 'exterior');
    const { place } = await this.look();
    await this.press('KeyV');
    await this.hears('(your errand)');
    await this.press('Enter');
    await this.choose('Set out');
    const isThere = `(${IN_WORLD}) && hands.look().place !== ${JSON.stringify(place)}`;
    await this.#until('the end of the journey', isThere, PATIENCE);
    // The card on the screen is written anew every minute of the game.
    await this.waits(A_MINUTE);
  }

  /** Lets the game go on for so many seconds of its own time. */
  async waits(seconds: number): Promise<void> {
    const until = (await this.read<number>('hands.played')) + seconds;
    await this.#until('time to pass', `hands.played >= ${until}`, PATIENCE);
  }

  /** Saves, and does something dangerous: whoever falls goes back to the save and tries again. */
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

  /** From death back to the newest save. */
  async riseAgain(): Promise<void> {
    await this.#until('the end', HAS_FALLEN, 20);
    await this.choose('Load');
    await this.#until('another life', `(${IN_WORLD}) && hands.look().health > 0`, PATIENCE);
  }
}
