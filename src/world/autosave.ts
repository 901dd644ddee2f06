/**
 * Autosave: after a change of place, quest progress or a time skip, and 200 s after the last save. At most once a minute;
 * not while the player falls or is losing a fight.
 */

import { questProgressFingerprint } from '../quests/journal/progress';
import { saveGame } from '../systems/saves/saveGame';
import { t } from '../text/textManager';
import { hudText } from '../ui/notify';
import { isInTown } from './fights/fights';
import type { WorldQuests } from './quests/worldQuests';
import type { WorldRuntime } from './worldRuntime';

const CHECK_INTERVAL_S = 1;
/** Walking to and fro at a gate causes at most one save per minute. */
const MIN_INTERVAL_S = 60;
/** Death costs no more than five minutes of play, a last fight included. */
const MAX_INTERVAL_S = 200;
/**
 * In a fight that does not end, the game is saved as well if enough is left of the player's health, or of their ship's
 * hull. What is required falls from all of it, `MAX_INTERVAL_S` after the last save, to `MIN_HEALTH` at this time.
 */
const LATEST_IN_FIGHT_S = 290;
const MIN_HEALTH = 0.15;
/** Game minutes between two checks. More pass only if the player sleeps, travels or is in prison. */
const TIME_SKIP_MIN = 55;
/** Vertical speed in m/s. A faster fall may be fatal. */
const FATAL_FALL_SPEED = -6;

export class Autosave {
  #place = '';
  #questProgress = '';
  #minutes = 0;
  #due = false;
  #untilCheck = CHECK_INTERVAL_S;
  #sinceLast = MIN_INTERVAL_S;
  /** The player knows that autosaves fail. */
  #isTold = false;
  readonly #stops: readonly (() => void)[];

  constructor(
    private readonly world: WorldRuntime,
    private readonly quests: WorldQuests,
  ) {
    this.#stops = [
      world.playedFrame.on((seconds) => this.#pass(seconds)),
      saveGame.autosaveFailed.on(() => {
        if (!this.#isTold) hudText(t('menu.save.failed'));
        this.#isTold = true;
      }),
    ];
  }

  /** Call once the player is in the world. A new character is saved at once. */
  begin(isNew: boolean): void {
    this.#noteChange();
    this.#due = false;
    // The first autosave would look for the slots itself, in the same frame.
    this.world.deferWork(() => {
      saveGame.findOwnSlots();
      this.#due ||= isNew;
    });
  }

  #pass(seconds: number): void {
    this.#sinceLast += seconds;
    this.#untilCheck -= seconds;
    if (this.#untilCheck > 0) return;
    this.#untilCheck = CHECK_INTERVAL_S;
    if (this.#noteChange() || this.#sinceLast > MAX_INTERVAL_S) this.#due = true;
    if (!this.#due || this.#sinceLast < MIN_INTERVAL_S || !this.#isWorthSaving) return;
    this.#due = false;
    this.#sinceLast = 0;
    void saveGame.autosave().then((saved) => {
      if (saved) this.#isTold = false;
      else this.#due = true;
    });
  }

  get #isWorthSaving(): boolean {
    const { player, body, combat } = this.world;
    // A journey is paid for, and its days have passed, before the player is there.
    if (!this.world.isPlaceVisible) return false;
    const left = combat.battles.all();
    if (player.health <= 0 || body.velocity[1] <= FATAL_FALL_SPEED) return false;
    if (left.length === 0) return true;
    const wanted = (LATEST_IN_FIGHT_S - this.#sinceLast) / (LATEST_IN_FIGHT_S - MAX_INTERVAL_S);
    return Math.min(...left) > Math.max(wanted, MIN_HEALTH);
  }

  /** Returns whether the place or a quest has changed, or time was skipped, since the last call. */
  #noteChange(): boolean {
    const before = [this.#place, this.#questProgress, this.#minutes] as const;
    this.#place = this.#where() ?? this.#place;
    this.#questProgress = [...this.quests.engine.quests.values()].map(questProgressFingerprint).join(';');
    this.#minutes = this.world.clock.ownMinutes;
    return (
      this.#place !== before[0] ||
      this.#questProgress !== before[1] ||
      this.#minutes - before[2] > TIME_SKIP_MIN
    );
  }

  /** The dungeon or town that the player is in, or the wilderness. Null in a house: it belongs to its town. */
  #where(): string | null {
    const { world } = this;
    const { mode, inner } = world.controller;
    if (mode === 'dungeon') return inner?.plan.key ?? null;
    if (mode !== 'exterior') return null;
    const town = world.location()?.mapTableData;
    return town && isInTown(world) ? String(town.mapId) : 'wild';
  }

  end(): void {
    for (const stop of this.#stops) stop();
  }
}
