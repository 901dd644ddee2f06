/** Someone who plays the real application by keys alone, and reads what stands in its windows. */

import type { Session } from '../../app/runtime/browser/devtools';
import { App, type AppStart, press, until, value } from './app';

const TITLE = 'document.querySelector(".layer:not([inert]) .window h2")?.textContent ?? ""';
const FOCUSED = 'document.querySelector(":focus")?.textContent?.trim() ?? ""';
const IN_WORLD = 'document.querySelector(".hud") !== null && document.querySelector(".loading") === null';
const MOST_CONTROLS = 60;

/** What the hands in the page say of where they are. */
interface Surroundings {
  readonly place: string;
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
    private readonly page: Session,
  ) {}

  static async start(start: AppStart): Promise<KeyPlayer> {
    const app = await App.start({ play: true, query: 'hands', ...start });
    const window = await app.window('game');
    await app.loaded(window);
    return new KeyPlayer(app, window.page);
  }

  press(key: string): Promise<void> {
    return press(this.page, key);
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

  /** Waits for a window by its title; '' is none. */
  async window(title: string): Promise<void> {
    let seen = '';
    const look = async () => {
      seen = await this.read<string>(TITLE);
      return seen === title ? true : undefined;
    };
    await until(`the window "${title}"`, look, 30).catch((error: Error) => {
      throw new Error(`${error.message} There is "${seen}".`);
    });
  }

  /** Waits until the top window says so. */
  async hears(words: string): Promise<void> {
    const text = 'document.querySelector(".layer:not([inert])")?.textContent';
    await this.#until(`the words "${words}"`, `(${text} ?? "").includes(${JSON.stringify(words)})`, 30);
  }

  /** Goes on from the title until the light lies on an entry of the menu, and presses it. */
  async fromTitle(entry: string): Promise<void> {
    await until('the menu', async () => {
      // A save shows the first letter of its place before its name, as long as it has no picture.
      if ((await this.read<string>(FOCUSED)).includes(entry)) return true;
      await this.press('Escape');
      return undefined;
    });
    await this.press('Enter');
  }

  /** The same for an entry further down. */
  async fromMenu(entry: string): Promise<void> {
    await until('the menu', async () => {
      if ((await this.read<string>(FOCUSED)) !== '') return true;
      await this.press('Escape');
      return undefined;
    });
    await this.choose(entry);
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

  async inWorld(): Promise<void> {
    await this.#until('the world', IN_WORLD, 120);
  }

  /** Lets the hands in the page do something. */
  does(deed: 'use' | 'fight', ...args: readonly string[]): Promise<boolean> {
    return this.read(`hands.${deed}(...${JSON.stringify(args)})`);
  }

  look(): Promise<Surroundings> {
    return this.read('hands.look()');
  }

  /** Speaks to one after the other until somebody has an answer to that. */
  async askFor(topic: string): Promise<void> {
    for (const thing of (await this.look()).things) {
      const [kind, name = ''] = thing.split(': ');
      if (kind !== 'person' || !(await this.does('use', 'person', name))) continue;
      await this.window(name);
      if (await this.read<boolean>(`document.body.textContent.includes(${JSON.stringify(topic)})`)) {
        await this.choose(topic);
        return;
      }
      await this.press('Escape');
      await this.window('');
    }
    throw new Error(`Nobody here knows of "${topic}".`);
  }

  async sleep(): Promise<void> {
    await this.press('KeyR');
    await this.window('Rest');
    await this.choose('Sleep until you are well');
    await this.#until(
      'the end of the sleep',
      '!/passed/.test(document.querySelector(".resting")?.textContent)',
      60,
    );
    await this.press('Escape');
    await this.window('');
  }

  /** Goes to another place, through whatever leads there. */
  async goThrough(way: string, mode: string): Promise<boolean> {
    if (!(await this.does('use', 'portal', way))) return false;
    await this.#until(way, `hands.look().mode === '${mode}'`, 60);
    return true;
  }

  /** Saves, and does something dangerous: whoever falls goes back to the save and tries again. */
  async dare(what: string, part: () => Promise<boolean>): Promise<void> {
    await this.press('F9');
    for (let life = 0; life < 5; life++) {
      if (await part()) return;
      const { health } = await this.look();
      if (health > 0)
        throw new Error(`There is no way on: ${what}. There is "${await this.read<string>(TITLE)}".`);
      await this.#until('the end', 'document.querySelector(".death") !== null', 20);
      await this.choose('Load');
      await this.window('Load Game');
      await this.press('Enter');
      await this.#until('another life', `(${IN_WORLD}) && hands.look().health > 0`, 120);
    }
    throw new Error(`It is too hard for anyone: ${what}.`);
  }
}
