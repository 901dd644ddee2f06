/**
 * Nothing that happened is lost: the game keeps itself whenever something has begun or is over, and every few minutes. It
 * waits until nobody fights or falls, and never holds up a frame.
 */

import { isTown } from '../core/codes/places';
import { questProgressFingerprint } from '../quests/journal/progress';
import { saveGame } from '../systems/saves/saveGame';
import { isNearTown } from './fights/fights';
import type { WorldQuests } from './quests/worldQuests';
import type { WorldRuntime } from './worldRuntime';

/** Seconds of play between two looks, and between two saves: whoever walks to and fro at a gate writes one. */
const EVERY = 1;
const APART = 60;
/** Whoever dies loses no more than five minutes, a last fight included. */
const AT_LEAST_EVERY = 200;
/**
 * In a fight that does not end the game is kept as well, while one is well enough to win it: the longer ago the last save,
 * the less health that takes, down to a share with which nobody wins.
 */
const NO_LATER = 290;
const HOPELESS = 0.15;
/** Game minutes that pass at once only for those who sleep, travel or serve a term. */
const LEAP = 55;
/** Metres a second: who falls faster may not live to see the next save. */
const FALLS = -6;

export class SelfKeeping {
  #place = '';
  #errands = '';
  #minutes = 0;
  #due = false;
  #left = EVERY;
  #sinceLast = APART;
  readonly #stop: () => void;

  constructor(
    private readonly world: WorldRuntime,
    private readonly quests: WorldQuests,
  ) {
    this.#stop = world.played.on((seconds) => this.#pass(seconds));
  }

  /** The player stands in the world; a new life is kept at once. */
  begin(isNew: boolean): void {
    this.world.afterwards(() => saveGame.findKept());
    this.#look();
    this.#due = isNew;
  }

  #pass(seconds: number): void {
    this.#sinceLast += seconds;
    this.#left -= seconds;
    if (this.#left > 0) return;
    this.#left = EVERY;
    if (this.#look() || this.#sinceLast > AT_LEAST_EVERY) this.#due = true;
    if (!this.#due || this.#sinceLast < APART || !this.#isWorthKeeping) return;
    this.#due = false;
    this.#sinceLast = 0;
    void saveGame.keepByItself().then((kept) => {
      if (!kept) this.#due = true;
    });
  }

  get #isWorthKeeping(): boolean {
    const { player, body, hooks } = this.world;
    if (player.health <= 0 || body.velocity[1] <= FALLS) return false;
    if (!hooks.inBattle()) return true;
    const wanted = (NO_LATER - this.#sinceLast) / (NO_LATER - AT_LEAST_EVERY);
    return player.health / player.maxHealth > Math.max(wanted, HOPELESS);
  }

  /** Whether one has come somewhere else, done something for an errand, or woken up since the last look. */
  #look(): boolean {
    const before = [this.#place, this.#errands, this.#minutes] as const;
    this.#place = this.#where() ?? this.#place;
    this.#errands = [...this.quests.engine.quests.values()].map(questProgressFingerprint).join(';');
    this.#minutes = this.world.clock.ownMinutes;
    return this.#place !== before[0] || this.#errands !== before[1] || this.#minutes - before[2] > LEAP;
  }

  /** The dungeon or the town that one is in; null in a house, which belongs to where it stands. */
  #where(): string | null {
    const { world } = this;
    const { mode, inner } = world.controller;
    if (mode === 'dungeon') return inner?.plan.key ?? null;
    if (mode !== 'exterior') return null;
    const town = world.location()?.mapTableData;
    return town && isTown(town.locationType) && isNearTown(world) ? String(town.mapId) : 'wild';
  }

  end(): void {
    this.#stop();
  }
}
