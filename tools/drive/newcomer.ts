/** Simulates a new player, who only follows the open window, the hint and the quest hint, until the first payment. */

import type { AppStart } from './app';
import { escapeRegExp, KeyPlayer } from './keyPlayer';
import { createCharacter, enterWorld } from './newCharacter';

/** Names of the classes to try. */
export const CALLINGS = ['Warrior', 'Archer', 'Thief', 'Mage'] as const;
export type Calling = (typeof CALLINGS)[number];

/** Choices that lead to a race, of normal height and taller. The seed selects one. */
const PEOPLES = [['Breton'], ['Nord'], ['Other races', 'Giant']] as const;

export interface FirstHours {
  /** Minutes of play until the first payment. */
  readonly minutes: number;
  readonly deaths: number;
  /** Most minutes of play that one death cost. */
  readonly lost: number;
  readonly earned: number;
}

/** What the player sees on the screen. */
interface Screen {
  readonly fallen: boolean;
  readonly window: string | null;
  /** The first key in the hint, and the hint's text. */
  readonly key: string;
  readonly hint: string;
  readonly card: string;
  /** The health bar, in percent. */
  readonly health: number;
}

const SCREEN = `(() => {
  const text = (what) => document.querySelector(what)?.textContent ?? '';
  return {
    fallen: document.querySelector('.death') !== null,
    window: document.querySelector('.layer:not([inert])')?.textContent ?? null,
    key: text('.hint-card:not([hidden]) kbd'),
    hint: text('.hint-card:not([hidden])'),
    card: text('.quest-card:not([hidden]) p'),
    health: Number.parseFloat(document.querySelectorAll('.vial .liquid')[1]?.style.width ?? '100'),
  };
})()`;
/** Replaces Math.random by a seeded generator, so that a run can be repeated. */
const seedRandom = (seed: number) => `(() => {
  let state = ${seed} >>> 0;
  Math.random = () => {
    state = (state + 0x6d2b79f5) >>> 0;
    let mixed = Math.imul(state ^ (state >>> 15), 1 | state);
    mixed = (mixed + Math.imul(mixed ^ (mixed >>> 7), 61 | mixed)) ^ mixed;
    return ((mixed ^ (mixed >>> 14)) >>> 0) / 4294967296;
  };
})()`;
const MAX_STEPS = 120;
/** Below this percentage of health the player rests. */
const REST_BELOW_PERCENT = 60;
const EXPLORING = ['door', 'loot', 'person', 'lever', 'portal'] as const;
const WORK = 'Is there any work?';
const JOIN = 'May I join the';
/** A building, and its town if it is elsewhere. */
const WHERE = '(?<house>[^,]+)(?:, (?<town>.+))?';
/** Forms of the quest hint that the player can follow. */
const HINT_FORMS = [
  'Take the (?<thing>.+) from the dead (?<carrier>.+)',
  `(?:Go back to|Speak to|Take the .+? to) (?<who>[^,]+), ${WHERE}`,
  `Defeat the (?<foe>[^:]+)(?:: ${WHERE})?`,
  `Find the (?<thing>[^:]+): ${WHERE}`,
  `(?:Go to|Be at) ${WHERE}`,
].map((form) => new RegExp(`^${form}$`));

export class Newcomer {
  #deaths = 0;
  #lost = 0;
  /** Seconds of play before the last death. */
  #secondsBefore = 0;
  /** Gold before collecting the pay. More than that means that the player was paid. */
  #goldBeforePay = Infinity;
  #explored = 0;
  #knowsRest = false;
  #lastWindow = '';

  /** `tell` is called with the screen's texts at every step. */
  constructor(
    readonly player: KeyPlayer,
    private readonly tell: (line: string) => void = () => {},
  ) {}

  static async play(
    start: AppStart,
    calling: Calling,
    seed: number,
    tell?: (line: string) => void,
  ): Promise<FirstHours> {
    const newcomer = new Newcomer(await KeyPlayer.start(start), tell);
    try {
      await newcomer.begin(calling, seed);
      return await newcomer.playUntilPaid();
    } catch (error) {
      tell?.(await newcomer.player.describe());
      throw error;
    } finally {
      await newcomer.player.app.close();
    }
  }

  /** Creates a character and enters the world. */
  async begin(calling: Calling, seed: number): Promise<void> {
    const { player } = this;
    await player.disableRendering();
    await player.read(seedRandom(seed));
    await player.pressMenuEntry('New Game');
    await createCharacter(player, calling, PEOPLES[seed % PEOPLES.length]);
    await enterWorld(player, true);
  }

  /** Plays until the first payment. */
  async playUntilPaid(): Promise<FirstHours> {
    const { player } = this;
    const read: string[] = [];
    for (let step = 0; step < MAX_STEPS; step++) {
      const { gold } = await player.look();
      if (gold > this.#goldBeforePay) {
        const played = this.#secondsBefore + (await player.read<number>('hands.played'));
        const earned = gold - this.#goldBeforePay;
        return { minutes: played / 60, deaths: this.#deaths, lost: this.#lost / 60, earned };
      }
      const card = await this.playStep();
      // "Go back to" means that the work is done, and the pay is due.
      this.#goldBeforePay = card.startsWith('Go back to') ? gold : this.#goldBeforePay;
      if (read.at(-1) !== card) read.push(card);
    }
    throw new Error(`Nobody ever paid. The card said: ${read.join(' | ')}`);
  }

  /** Performs one step: reads the screen and follows it. Returns the quest hint. */
  async playStep(): Promise<string> {
    const screen = await this.player.read<Screen>(SCREEN);
    this.tell([screen.card, screen.hint, screen.window ?? ''].join(' | ').slice(0, 200));
    await this.#follow(screen);
    return screen.card;
  }

  /** Sleeps until morning at the nearest inn, or outdoors if there is none. */
  async spendNight(): Promise<void> {
    const { player } = this;
    await player.closeWindows();
    let inn = await player.findInn();
    if (inn === null && (await player.look()).mode !== 'exterior') {
      await player.goThrough('', 'exterior');
      inn = await player.findInn();
    }
    if (inn === null) {
      await player.sleepUntilMorning();
      return;
    }
    await this.#enter(inn);
    await player.rentRoom();
  }

  async #follow({ fallen, window, hint, card, health }: Screen): Promise<void> {
    const { player } = this;
    if (fallen) {
      const { played, kept } = await player.read<{ played: number; kept: number }>(
        '({ played: hands.played, kept: hands.kept })',
      );
      this.#deaths++;
      this.#secondsBefore += played;
      this.#lost = Math.max(this.#lost, played - kept);
      await player.reloadAfterDeath();
      return;
    }
    if (window?.includes('Goodbye')) {
      await player.closeWindows();
      return;
    }
    if (window !== null) {
      // Take all loot. Otherwise choose the first answer, and close a window that did not react to it.
      const key = window === this.#lastWindow ? 'Escape' : window.includes('Take all') ? 'KeyE' : 'Enter';
      this.#lastWindow = window;
      await player.press(key);
      return;
    }
    if (/Rest, and your wounds close/.test(hint)) this.#knowsRest = true;
    if (this.#knowsRest && health < REST_BELOW_PERCENT && (await player.trySleep())) return;
    const house = /(?:^Ask for work|^Join the [^:]+|Take a room): (.+)$/.exec(card)?.[1];
    if (card.startsWith('Find a way out')) await this.#findWayOut();
    else if (house) await this.#enter(house);
    else if (card.startsWith('Take a room')) await player.rentRoom();
    else if (card.includes('The nearest inn is in')) await player.travelToQuest();
    else if (card.startsWith('Wait until')) await player.trySleep('Wait for 8 hours');
    // The hint only names a town: enter the first inn there.
    else if (/^Go to .+ and ask for work$/.test(card)) {
      // Another town is too far to walk.
      if ((await player.look()).mode === 'interior') await player.travelToQuest();
      else await player.goThrough(' Inn$', 'interior');
    } else if (card.startsWith('Ask the people here to take you'))
      await player.talkToPeople(() => player.ask(JOIN));
    else if (/^Ask the (people|innkeeper)/.test(card)) await this.#askForWork();
    else await this.#runErrand(card);
  }

  async #runErrand(card: string): Promise<void> {
    const { player } = this;
    const wish = HINT_FORMS.map((form) => form.exec(card)?.groups).find((found) => found !== undefined);
    if (!wish) return player.press('KeyW:1000');
    const { town, house, who, foe, thing, carrier } = wish;
    if (town) return player.travelToQuest();
    if (house) await this.#enter(house);
    if (who) await player.act('use', 'person', escapeRegExp(who));
    else if (foe) await player.act('fight', foe);
    else if (thing) await player.act('use', 'loot', escapeRegExp(carrier ?? ''));
  }

  /** Tries one kind of object after the other: doors, loot, people, levers and exits. */
  async #findWayOut(): Promise<void> {
    const { player } = this;
    const kind = EXPLORING[this.#explored++ % EXPLORING.length]!;
    if (kind === 'portal') await player.goThrough('Way out', 'exterior');
    else await player.act('use', kind);
  }

  /** Accepts the first job in this town that pays gold. */
  async #askForWork(): Promise<void> {
    const { player } = this;
    await player.talkToPeople(async () => {
      if (!(await player.ask(WORK))) return false;
      const { window } = await player.read<Screen>(SCREEN);
      if (!window?.includes('gold') || !window.includes('Here in town')) return false;
      await player.choose('Yes');
      return true;
    });
  }

  /**
   * Enters a building anywhere in town. Does nothing if the player is already inside, as the hint may be out of date.
   */
  async #enter(house: string): Promise<void> {
    const { player } = this;
    const { place, mode } = await player.look();
    if (place.startsWith(house)) return;
    if (mode !== 'exterior') await player.goThrough('', 'exterior');
    await player.goThrough(escapeRegExp(house), 'interior');
  }
}
