/** A band that has lost members and still holds its camp sends hunters after the player. */

import * as v from 'valibot';
import { FOE } from '../../core/codes/foes';
import { pick } from '../../core/random';
import { refill, savedForm, section } from '../../core/saveSection';
import { book, flag, moment, text } from '../../core/schema';
import { type Band, folkOf } from '../../life/roads/hideouts';
import type { Foe } from '../../scenes/foes/foe';
import { capitalised, t } from '../../text/textManager';
import { hudText } from '../../ui/notify';
import { type Fights, isNearTown } from '../fights/fights';
import { canBeMet } from '../inReach';
import type { Uses } from '../uses';
import type { HideoutCamps } from './hideoutCamps';

/** Game minutes until the player hears of it, and until the hunters come. */
const WARNING_DELAY_MIN = 10 * 60;
/**
 * Counted from the same death as the warning, not from the warning itself: the hunters may come 16
 * game hours after the player could first hear of it.
 */
const HUNT_DELAY_MIN = 26 * 60;
/** Real seconds between checks. */
const CHECK_INTERVAL_S = 15;
const HUNTERS = 2;
/** Least level of the player to be hunted. */
const MIN_LEVEL = 2;
/**
 * Stands in when `folkOf` has no list for the band.
 */
const FIGHTERS = [FOE.Rogue, FOE.Thief, FOE.Archer, FOE.Warrior] as const;

/**
 * One band's wish for revenge. A later death replaces the whole entry, so `since` is the minute of
 * the latest loss.
 */
interface Grudge {
  readonly since: number;
  /** Name of the leader if the player killed them, else empty. */
  readonly name: string;
  told: boolean;
}

/** Keyed by band. */
const SAVED = savedForm(
  'vengeance',
  book(v.object({ since: moment('minutes'), name: v.optional(text(80), ''), told: flag() }), 100),
);

export class Vengeance {
  /** Keyed by band. */
  readonly #grudges = new Map<string, Grudge>();
  /**
   * Starts at a full interval, so the first check comes after 15 seconds of play, not at once.
   */
  #left = CHECK_INTERVAL_S;
  readonly #undo: readonly (() => void)[];

  constructor(
    private readonly world: Uses<
      | 'body'
      | 'clock'
      | 'combat'
      | 'controller'
      | 'doors'
      | 'events'
      | 'groundHeight'
      | 'played'
      | 'player'
      | 'sea'
      | 'streamer'
      | 'townOn'
    >,
    private readonly fights: Fights,
    private readonly camps: HideoutCamps,
  ) {
    // Reads the live map, so the answer turns to false as soon as the hunters set out.
    camps.hunters = ({ key }) => this.#grudges.has(key);
    this.#undo = [
      world.played.on((seconds) => this.#update(seconds)),
      world.events.foeDied.on((foe, byPlayer) => byPlayer && this.#onMemberDied(foe)),
    ];
  }

  /**
   * Each further death restarts both delays and lets the player be warned again. If the leader
   * dies at minute 0 and another member at minute 500, the warning is due after minute 1100 and
   * still names the leader.
   */
  #onMemberDied(foe: Foe): void {
    const band = foe.owner === 'camp' ? this.camps.bandOfSite(foe.site) : null;
    if (!band) return;
    const led = this.camps.folk.at(foe.site)[0] === foe;
    const name = led ? this.fights.foeName(foe.entity) : (this.#grudges.get(band.key)?.name ?? '');
    this.#grudges.set(band.key, { since: this.world.clock.ownMinutes, name, told: false });
  }

  #update(seconds: number): void {
    this.#left -= seconds;
    if (this.#left > 0) return;
    this.#left = CHECK_INTERVAL_S;
    const { world, camps } = this;
    for (const [key, grudge] of this.#grudges) {
      const band = camps.bandByKey(key);
      const passed = world.clock.ownMinutes - grudge.since;
      // The order matters: a hunt needs a warning first. If the player sleeps until 2000 minutes
      // have passed, this check only warns, and the next one, 15 seconds later, may send the
      // hunters. While the player is out of reach, the grudge stays and is tried again at each
      // check.
      if (!band) this.#grudges.delete(key);
      else if (passed > WARNING_DELAY_MIN && !grudge.told) this.#warnPlayer(band, grudge);
      else if (passed > HUNT_DELAY_MIN && this.#isInReach()) {
        // Deleted before the spawning starts, because that takes time and a later check would
        // otherwise send the same band again. The return leaves other bands to later checks.
        this.#grudges.delete(key);
        void this.#sendHunters(band);
        return;
      }
    }
  }

  #warnPlayer(band: Band, grudge: Grudge): void {
    grudge.told = true;
    const { name } = grudge;
    const line = name === '' ? 'lw.revenge.plain' : 'lw.revenge.named';
    hudText(capitalised(t(line, { name, band: this.camps.nameOf(band) })));
  }

  #isInReach(): boolean {
    const { world } = this;
    return canBeMet(world) && !isNearTown(world) && world.player.level >= MIN_LEVEL;
  }

  /**
   * Spawns the hunters one after another and stops when the visit is over. A spawn that gives null
   * is skipped without another try, so one hunter may come alone, and the message appears if at
   * least one came.
   */
  async #sendHunters(band: Band): Promise<void> {
    const { world, fights, camps } = this;
    const folk = folkOf(band) ?? FIGHTERS;
    const { visit } = world.controller;
    let isThere = false;
    for (let place = 0; place < HUNTERS && !visit.over; place++) {
      const foe = await fights.spawnChallenger(pick(Math.random, folk), world.player.level, false);
      if (foe) {
        camps.folk.nameMember(foe, band);
        // The band sends them once, so they must be there after loading, or when the player comes out of a house.
        foe.saved = true;
      }
      isThere ||= foe !== null;
    }
    if (isThere) hudText(t('lw.hunt.come', { name: capitalised(camps.nameOf(band)) }));
  }

  /**
   * `told` is saved too, so a warning is not repeated after loading.
   */
  readonly section = section(SAVED, {
    write: () => Object.fromEntries(this.#grudges),
    load: (grudges) => refill(this.#grudges, Object.entries(grudges)),
  });

  end(): void {
    for (const undo of this.#undo) undo();
  }
}
