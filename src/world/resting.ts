/** Sleeping and waiting in the world: where one may, what each hour does, and what may end it early. */

import { BUILDING, LOCATION, type LocationType } from '../core/codes/places';
import { isDead } from '../rules/character/vitals';
import { templateNamed } from '../rules/items/templates';
import { type RestPlace, type RestTerms, recoverHour, restsWell } from '../rules/survival/recovery';
import { restGate, restPreview, restSession } from '../rules/survival/rest';
import { t } from '../text/textManager';
import { type RestHost, showRestWindow } from '../ui/character/restWindow';
import { dateText, hourText } from '../ui/journal/dates';
import { hudText } from '../ui/notify';
import { Camp } from './camp';
import type { Fights } from './fights';
import type { PlayerLife } from './playerLife';
import type { TownLedger } from './townLedger';
import type { WorldRuntime } from './worldRuntime';

const BEDROLL = templateNamed('Bedroll').index;
const TENT = templateNamed('Tent').index;
/** Where a watch goes its rounds. */
const SETTLEMENTS: readonly LocationType[] = [LOCATION.City, LOCATION.Hamlet, LOCATION.Village];
/** What the ground gives back of a night in a bed. */
const ON_THE_GROUND = 0.5;

/**
 * Decides whether the player may rest and drives the rest window. `open` passes the gate, fixes
 * place, terms and rate for the whole rest, and hands the window callbacks that run it hour by
 * hour.
 */
export class Resting {
  readonly #camp: Camp;

  constructor(
    private readonly world: WorldRuntime,
    private readonly fights: Fights,
    private readonly life: PlayerLife,
    private readonly ledger: TownLedger,
  ) {
    this.#camp = new Camp(world);
  }

  /**
   * Outside any town the type is undefined, which counts as no settlement.
   */
  get #inSettlement(): boolean {
    const type = this.world.townHere()?.plan.location.mapTableData.locationType;
    return type !== undefined && SETTLEMENTS.includes(type);
  }

  /** In the wild one sleeps by a fire. */
  get #camps(): boolean {
    return this.world.controller.mode === 'exterior' && !this.#inSettlement;
  }

  /**
   * A bed counts only while its rent runs beyond the present minute; rent that ends right now
   * gives none.
   */
  #place(): RestPlace {
    const { scene, mode } = this.world.controller;
    const { minutes } = this.world.clock;
    return {
      bed: scene.site !== null && this.ledger.rentedUntil(scene.site) > minutes,
      inTownOutside: mode === 'exterior' && this.#inSettlement,
    };
  }

  /**
   * A tent helps only where one camps, but the fire needs no item: camping is enough.
   */
  #terms(): RestTerms {
    const has = (index: number) =>
      this.world.player.items.some(({ templateIndex }) => templateIndex === index);
    return { bedroll: has(BEDROLL), tent: has(TENT) && this.#camps, fire: this.#camps };
  }

  /** Why nobody lets one sleep here; waiting is always free. */
  #noSleep(place: RestPlace): string | null {
    // The order matters: streets of a settlement refuse first, then open land and a rented bed
    // allow sleep, and what remains is a building without a bed for the player.
    const { site } = this.world.controller.scene;
    if (place.inTownOutside) return t('rest.refusal.inTown');
    if (!site || place.bed) return null;
    return t(
      site.building.data.buildingType === BUILDING.Tavern ? 'rest.refusal.noRoom' : 'rest.refusal.noPoint',
    );
  }

  /** Opens the rest window, or says why this is no time for it. */
  open(closed: () => void): void {
    const { world, fights, life } = this;
    const { body, player, clock } = world;
    const verdict = restGate(fights.enemiesNearby, body.isPlayerSwimming, body.grounded, null, false);
    if (verdict.kind !== 'rest') {
      hudText(t(`rest.refusal.${verdict.kind}`));
      return;
    }
    // Read once, so `place.bed` stays true after the rent has run out; `hour` therefore asks the
    // ledger again.
    const place = this.#place();
    const terms = this.#terms();
    const rate = restsWell(place, terms) ? 1 : ON_THE_GROUND;
    const session = restSession({
      camp: this.#camp,
      restPlace: () => place,
      vitals: () => player,
      endLines: (why) => [t(`rest.end.${why ?? 'done'}`)],
    });
    // Closes the session with its reason and returns the lines to show, an empty list if it has
    // none.
    const end = (why: string): readonly string[] => {
      session._end({ textId: why, died: isDead(player) });
      return session.endLines ?? [];
    };
    const host: RestHost = {
      preview: restPreview(player, place, terms),
      noSleep: this.#noSleep(place),
      // Only sleep in the wild sets up the camp; waiting does not.
      begin: (mode) => {
        session.begin(mode);
        if (this.#camps && mode === 'rest') this.#camp.open();
      },
      // Null lets the rest go on, lines end it. The clock moves first, so that `catchUp` and the
      // rent see the new time: with rent until minute 600, an hour begun at 540 ends at 600 and
      // the bed is lost. Death is tested before enemies, so it decides the ending when both apply.
      // Loitering restores nothing through `recoverHour`, does not call `disturbSleep` and ignores
      // the rent.
      hour: () => {
        clock.advance(60);
        life.catchUp();
        if (session.mode !== 'loiter') recoverHour(player, rate);
        session.hourPassed();
        if (isDead(player)) return end('done');
        if (fights.enemiesNearby) return end('enemies');
        // Whoever comes now is there before the next hour has passed.
        if (session.mode !== 'loiter') void fights.disturbSleep();
        const { site } = world.controller.scene;
        const rentOver = place.bed && site && this.ledger.rentedUntil(site) <= clock.minutes;
        return rentOver && session.mode !== 'loiter' ? end('rent') : null;
      },
      // All three must be full; one that lags behind keeps this false.
      healed: () =>
        player.health >= player.maxHealth &&
        player.fatigue >= player.maxFatigue &&
        player.magicka >= player.maxMagicka,
      finish: () => end(session.mode === 'loiter' ? 'waited' : 'done'),
      // Shares of the maximum. The floor of 1 keeps a character without magicka at 0 / 1 = 0
      // instead of NaN.
      vitals: () => ({
        health: player.health / player.maxHealth,
        fatigue: player.fatigue / Math.max(1, player.maxFatigue),
        magicka: player.magicka / Math.max(1, player.maxMagicka),
      }),
      clock: () => `${dateText(clock.minutes)}, ${hourText(clock.minutes)}`,
    };
    showRestWindow(host, closed);
  }
}
