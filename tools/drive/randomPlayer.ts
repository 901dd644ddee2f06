/**
 * Plays the real application with random keys, clicks, wheel turns and pad buttons, in the world and in every window that
 * they open. The same seed gives the same input; what it meets also depends on the machine's speed. No error may be
 * logged, and in the end the game must still be playable, and its save must load.
 */

import { mkdtempSync } from 'node:fs';
import os from 'node:os';
import path from 'node:path';
import { pick, pickWeighted, type RandomSource, seededRandom } from '../../src/core/random';
import { type AppStart, pause, press, until } from './app';
import { leanPad, pressPad, takePad } from './hands';
import { KeyPlayer } from './keyPlayer';
import { removeFolder } from './removeFolder';

/** Queries of the page for each place. */
export const RANDOM_PLACES = {
  town: 'place=square',
  inn: 'place=tavern',
  dungeon: 'place=crypt',
  'open land': 'place=hills',
  sea: 'place=harbour&boat=SmallShip&crew=6&out=300',
} as const;
export type RandomPlace = keyof typeof RANDOM_PLACES;

/** Number of inputs that are listed with an error. */
const LISTED_INPUTS = 25;
/** Seconds in windows, the menu or after a death until the player returns to the game. */
const MAX_AWAY_S = 8;
const TIMEOUT_S = 240;
const PAD_BUTTONS = 16;
const SCREEN = { width: 960, height: 600 };

const KEYS: readonly string[] = [
  ...[...'ABCDEFGHIJKLMNOPQRSTUVWXYZ'].map((letter) => `Key${letter}`),
  ...[...'0123456789'].map((digit) => `Digit${digit}`),
  ...Array.from({ length: 12 }, (_, index) => `F${index + 1}`),
  ...['ArrowUp', 'ArrowDown', 'ArrowLeft', 'ArrowRight', 'PageUp', 'PageDown', 'Home', 'End'],
  ...['Enter', 'Tab', 'Space', 'Backspace', 'Delete', 'ShiftLeft', 'ControlLeft'],
];
const WAYS = ['KeyW', 'KeyW', 'KeyA', 'KeyD', 'KeyS', 'ArrowLeft', 'ArrowRight'];

const IN_WORLD = 'document.querySelector(".hud") !== null && document.querySelector(".loading") === null';
const IS_PLAYING = `${IN_WORLD} && document.querySelector(".layer") === null`;
/** Neither quits nor opens pages in the developer's own browser. */
const STAY_INSIDE = `window.close = () => {}; window.open = () => null;
  addEventListener('click', (event) => event.target.closest?.('a[href]') && event.preventDefault(), true); 0`;
/** The middle of a control of the top window, by a number from 0 to 1. Null if there is none. */
const controlAt = (share: number) => `(() => {
  const controls = [...document.querySelectorAll('.layer:not([inert]) :is(button, input, select, [tabindex], .item)')];
  const control = controls[Math.floor(${share} * controls.length)];
  control?.scrollIntoView({ block: 'nearest' });
  const box = control?.getBoundingClientRect();
  return box ? { x: box.x + box.width / 2, y: box.y + box.height / 2, name: control.textContent.slice(0, 40) } : null;
})()`;
/** Loads after a death, or continues from the menu. False if there is no such button. */
const STEP_BACK = `(() => {
  const isFree = (element) => {
    const { x, y, width, height } = element.getBoundingClientRect();
    return element.contains(document.elementFromPoint(x + width / 2, y + height / 2));
  };
  const button = [...document.querySelectorAll('.death button, .entry.continue')].find(isFree);
  button?.click();
  return button !== undefined;
})()`;
/** Presses the first button of the top window. */
const ANSWER = `document.querySelector('.layer:not([inert]) footer button, .layer:not([inert]) button')?.click()`;

const spot = (random: RandomSource) => ({
  x: Math.floor(random() * SCREEN.width),
  y: Math.floor(random() * SCREEN.height),
});

interface RandomInput {
  readonly weight: number;
  /** Does something, and returns what. */
  act(random: RandomSource): Promise<string>;
}

export interface RandomPlay {
  readonly place: RandomPlace;
  readonly seconds: number;
  readonly seed: number;
  /** Called with each error and the inputs before it. */
  tell?(line: string): void;
}

class RandomPlayer {
  readonly #inputs: string[] = [];
  /** Titles of the windows that were open. */
  readonly #titles = new Set<string>();
  #errors = 0;
  #steps = 0;
  #reopening: Promise<void> | null = null;

  constructor(
    private readonly player: KeyPlayer,
    private readonly random: RandomSource,
    private readonly tell: (line: string) => void,
  ) {}

  async begin(): Promise<void> {
    await this.player.read(STAY_INSIDE);
    await takePad(this.player.page);
  }

  /** All devices at the same time, as a frame may take long. */
  async play(seconds: number): Promise<void> {
    const end = performance.now() + seconds * 1000;
    const use = async (inputs: readonly RandomInput[], random: RandomSource) => {
      while (performance.now() < end) {
        await this.#try(async () => {
          this.#inputs.push(await pickWeighted(random, inputs, ({ weight }) => weight).act(random));
        });
        this.#listErrors();
      }
    };
    const devices = [this.#keys, this.#mouse, this.#pad];
    const random = devices.map(() => seededRandom(Math.floor(this.random() * 2 ** 32)));
    await Promise.all([
      ...devices.map((inputs, index) => use(inputs, random[index]!)),
      this.#keepPlaying(end),
    ]);
    const played = await this.player.read<number>('hands.played');
    const titles = [...this.#titles].sort().join(', ');
    this.tell(
      `${this.#inputs.length} inputs, ${Math.round(played)} s of play since the last load. Windows: ${titles}`,
    );
  }

  /** Returns from windows, the menu and deaths after a while, as the world stands still meanwhile. */
  async #keepPlaying(end: number): Promise<void> {
    let playedAt = performance.now();
    while (performance.now() < end) {
      await this.#try(async () => {
        const title = await this.player.title();
        if (title !== '') this.#titles.add(title);
        if (await this.player.read<boolean>(IS_PLAYING)) playedAt = performance.now();
        else if (performance.now() - playedAt > MAX_AWAY_S * 1000) await this.#stepBack();
      });
      await pause(300);
    }
  }

  /** Settings may open the game in a new window. */
  async #try(act: () => Promise<void>): Promise<void> {
    try {
      await act();
    } catch (error) {
      this.#inputs.push(`failed: ${(error as Error).message.split('\n', 1)[0]}`);
      if (!this.player.isWindowClosed) return;
      this.#reopening ??= this.player.waitForNewWindow().then(() => this.begin());
      await this.#reopening;
      this.#reopening = null;
    }
  }

  #listErrors(): void {
    const { errors } = this.player.app;
    for (const error of errors.slice(this.#errors)) {
      this.tell(`${error}\n  after: ${this.#inputs.slice(-LISTED_INPUTS).join(', ')}`);
    }
    this.#errors = errors.length;
  }

  readonly #keys: readonly RandomInput[] = [
    { weight: 6, act: (random) => this.#press(pick(random, WAYS), 200 + random() * 1500) },
    { weight: 10, act: (random) => this.#press(pick(random, KEYS), 20 + random() ** 4 * 800) },
    { weight: 3, act: () => this.#press('Escape', 30) },
    { weight: 3, act: () => this.#press('KeyE', 30) },
  ];
  readonly #mouse: readonly RandomInput[] = [
    { weight: 8, act: (random) => this.#clickControl(random) },
    { weight: 4, act: (random) => this.#click(spot(random), pick(random, ['left', 'right', 'middle'])) },
    { weight: 2, act: (random) => this.#drag(random) },
    { weight: 1, act: (random) => this.#turnWheel(random) },
  ];
  readonly #pad: readonly RandomInput[] = [
    { weight: 2, act: (random) => this.#pressPad(random) },
    { weight: 1, act: (random) => this.#leanPad(random) },
  ];

  async #press(code: string, held: number): Promise<string> {
    const wish = `${code}:${Math.round(held)}`;
    await press(this.player.page, wish);
    return wish;
  }

  async #click({ x, y }: { x: number; y: number }, button: 'left' | 'right' | 'middle'): Promise<string> {
    const { page } = this.player;
    await page.send('Input.dispatchMouseEvent', { type: 'mouseMoved', x, y });
    await page.send('Input.dispatchMouseEvent', { type: 'mousePressed', x, y, button, clickCount: 1 });
    await pause(20);
    await page.send('Input.dispatchMouseEvent', { type: 'mouseReleased', x, y, button, clickCount: 1 });
    return `${button} ${Math.round(x)} ${Math.round(y)}`;
  }

  async #clickControl(random: RandomSource): Promise<string> {
    type Control = { readonly x: number; readonly y: number; readonly name: string };
    const control = await this.player.read<Control | null>(controlAt(random()));
    if (!control) return this.#click(spot(random), 'left');
    await this.#click(control, 'left');
    return `"${control.name}"`;
  }

  async #drag(random: RandomSource): Promise<string> {
    const { page } = this.player;
    const [from, to] = [spot(random), spot(random)];
    await page.send('Input.dispatchMouseEvent', { type: 'mouseMoved', ...from });
    await page.send('Input.dispatchMouseEvent', {
      type: 'mousePressed',
      ...from,
      button: 'left',
      clickCount: 1,
    });
    await page.send('Input.dispatchMouseEvent', { type: 'mouseMoved', ...to, button: 'left' });
    await page.send('Input.dispatchMouseEvent', {
      type: 'mouseReleased',
      ...to,
      button: 'left',
      clickCount: 1,
    });
    return `drag ${from.x} ${from.y} to ${to.x} ${to.y}`;
  }

  async #turnWheel(random: RandomSource): Promise<string> {
    const deltaY = random() < 0.5 ? 120 : -120;
    await this.player.page.send('Input.dispatchMouseEvent', {
      type: 'mouseWheel',
      ...spot(random),
      deltaX: 0,
      deltaY,
    });
    return `wheel ${deltaY}`;
  }

  async #pressPad(random: RandomSource): Promise<string> {
    const button = Math.floor(random() * PAD_BUTTONS);
    await pressPad(this.player.page, button);
    return `Pad${button}`;
  }

  async #leanPad(random: RandomSource): Promise<string> {
    const [x, y] = [random() * 2 - 1, random() * 2 - 1];
    await leanPad(this.player.page, random() < 0.5 ? 0 : 1, x, y);
    return `stick ${x.toFixed(1)} ${y.toFixed(1)}`;
  }

  /** One step back to play from a window, the menu or a death, whatever the language and the keys are now. */
  async #stepBack(): Promise<void> {
    if (await this.player.read<boolean>(STEP_BACK)) return;
    await press(this.player.page, 'Escape');
    // Escape does not answer every question.
    if (++this.#steps % 4 === 0) await this.player.read(ANSWER);
  }

  async comeBack(): Promise<void> {
    const isBack = async () => {
      if (await this.player.read<boolean>(IS_PLAYING)) return true;
      await this.#stepBack();
      await pause(400);
      return undefined;
    };
    await until('the game to go on', isBack, TIMEOUT_S).catch(async (error: Error) => {
      throw new Error(`${error.message} ${await this.player.describe()}`);
    });
  }

  /** Lets time pass and saves. Both fail if the world has stopped. */
  async save(): Promise<void> {
    const saved = () => this.player.read<number>('hands.kept');
    const before = await saved();
    const isSaved = async () => {
      await this.comeBack();
      await this.player.read(`hands.trigger('quickSave')`);
      await this.player.wait(1);
      return (await saved()) !== before || undefined;
    };
    await until('the game to be saved', isSaved, TIMEOUT_S);
  }
}

/** Plays in one place, saves, and continues from the save. Throws if there was an error. */
export async function playRandomly(
  start: AppStart,
  { place, seconds, seed, tell = () => {} }: RandomPlay,
): Promise<void> {
  const storageRoot = mkdtempSync(path.join(os.tmpdir(), 'corvel-random-'));
  const open = (query: string) =>
    KeyPlayer.start({ ...start, storageRoot, query: `hands&${query}`, noRendering: true }, TIMEOUT_S);
  let player = await open(`${RANDOM_PLACES[place]}&purse=20000`);
  try {
    const random = new RandomPlayer(player, seededRandom(seed), tell);
    await player.page.send('Emulation.setDeviceMetricsOverride', {
      ...SCREEN,
      deviceScaleFactor: 1,
      mobile: false,
    });
    await random.begin();
    // A death or the menu may come at once, and both need a save to go on from.
    await random.save();
    await random.play(seconds);
    await random.save();
    const errors = [...player.app.errors];
    await player.app.close();
    player = await open('language=en');
    await player.pressMenuEntry('Continue');
    await player.waitForWorld();
    await player.wait(1);
    errors.push(...player.app.errors);
    if (errors.length > 0) throw new Error(`${errors.length} errors: ${[...new Set(errors)].join('\n')}`);
  } finally {
    await player.app.close();
    removeFolder(storageRoot);
  }
}
