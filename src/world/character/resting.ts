/** Sleeping, waiting and meditating in the world: where one may, what each hour does, and what may end it early. */

import { BUILDING, LOCATION, type LocationType } from '../../core/codes/places';
import type { MutableVec3 } from '../../core/units';
import { isDead } from '../../rules/character/vitals';
import { GUILDS, guildOf, guildServiceAllowed, membershipIn } from '../../rules/guilds/guilds';
import { templateNamed } from '../../rules/items/templates';
import { isTransformedLycanthrope } from '../../rules/magic/lycanthropy';
import { isThirsty } from '../../rules/magic/vampirism';
import {
  meditateHour,
  type RestPlace,
  type RestTerms,
  recoverHour,
  restsWell,
} from '../../rules/survival/recovery';
import { type RestSession, restGate, restPreview, restSession } from '../../rules/survival/rest';
import type { BuildingSite, Scene } from '../../scenes/scene';
import { USE_REACH } from '../../scenes/things';
import { t } from '../../text/textManager';
import { type RestHost, showRestWindow } from '../../ui/character/restWindow';
import { dateText, hourText } from '../../ui/journal/dates';
import { hudText } from '../../ui/notify';
import type { Fights } from '../fights/fights';
import type { TownLedger } from '../towns/townLedger';
import type { WorldRuntime } from '../worldRuntime';
import { Camp } from './camp';
import type { PlayerLife } from './playerLife';

const BEDROLL = templateNamed('Bedroll').index;
const TENT = templateNamed('Tent').index;
/** Where a watch goes its rounds. */
const SETTLEMENTS: readonly LocationType[] = [LOCATION.City, LOCATION.Hamlet, LOCATION.Village];
/** What the ground gives back of a night in a bed. */
const ON_THE_GROUND = 0.5;
const [NIGHT_FALLS, DAY_BREAKS] = [20, 6];

export class Resting {
  readonly #camp: Camp;
  readonly end: () => void;
  /** The player has risen again. */
  risen: () => void = () => {};

  constructor(
    private readonly world: WorldRuntime,
    private readonly fights: Fights,
    private readonly life: PlayerLife,
    private readonly ledger: TownLedger,
  ) {
    this.#camp = new Camp(world);
    this.end = world.controller.entered.on((scene) => this.#addBeds(scene));
  }

  /** The beds of a house, and the places under the ground where others have slept. */
  #addBeds(scene: Scene): void {
    if (scene.mode === 'exterior') return;
    for (const { what, position } of scene.markers()) {
      if (what.kind !== 'rest') continue;
      scene.stage.things.add({
        kind: 'bed',
        position: [...position] as MutableVec3,
        radius: 0.8,
        height: 1,
        solid: null,
        reach: USE_REACH,
        name: () => t('world.look.bed'),
        use: () => this.open(),
      });
    }
  }

  get #inSettlement(): boolean {
    const type = this.world.townHere()?.plan.location.mapTableData.locationType;
    return type !== undefined && SETTLEMENTS.includes(type);
  }

  /** In the wild one sleeps by a fire. */
  get #camps(): boolean {
    return this.world.controller.mode === 'exterior' && !this.#inSettlement;
  }

  /** A rented room, one's own house, or the beds of a guild that lets its members sleep there. */
  #hasBedIn(site: BuildingSite): boolean {
    const { player, clock } = this.world;
    if (this.ledger.rentedUntil(site) > clock.minutes || this.world.hooks.ownsHouse(site)) return true;
    const guild = GUILDS.find(({ faction }) => faction === site.building.data.factionId);
    return (
      guild !== undefined && guildServiceAllowed(guildOf(guild), membershipIn(player, guild.key), 'Rooms')
    );
  }

  #place(): RestPlace {
    const { scene, mode } = this.world.controller;
    return {
      bed: scene.site !== null && this.#hasBedIn(scene.site),
      inTownOutside: mode === 'exterior' && this.#inSettlement,
    };
  }

  #terms(): RestTerms {
    const has = (index: number) =>
      this.world.player.items.some(({ templateIndex }) => templateIndex === index);
    return { bedroll: has(BEDROLL), tent: has(TENT) && this.#camps, fire: this.#camps };
  }

  /** Why nobody lets one sleep here; waiting and meditating are always free. */
  #noSleep(place: RestPlace): string | null {
    const { site } = this.world.controller.scene;
    if (place.inTownOutside) return t('rest.refusal.inTown');
    if (!site || place.bed) return null;
    return t(
      site.building.data.buildingType === BUILDING.Tavern ? 'rest.refusal.noRoom' : 'rest.refusal.noPoint',
    );
  }

  /** Opens the rest window, or says why this is no time for it. */
  open(): void {
    const { world, fights, life } = this;
    const { body, player, clock } = world;
    const restless = isTransformedLycanthrope(player) || isThirsty(player, clock.minutes);
    const verdict = restGate(fights.enemiesNearby, body.isPlayerSwimming, body.grounded, null, restless);
    if (verdict.kind !== 'rest') {
      hudText(t(`rest.refusal.${verdict.kind}`));
      return;
    }
    const place = this.#place();
    const terms = this.#terms();
    const rate = restsWell(place, terms) ? 1 : ON_THE_GROUND;
    const camps = this.#camps;
    const session = restSession({
      ...(camps ? { camp: this.#camp } : {}),
      restPlace: () => place,
      vitals: () => player,
      onNightSlept: () => {
        if (player.timeToBecomeVampireOrWerebeast > 0) hudText(t('lycanthropy.dream'));
      },
      endLines: (why) => [t(`rest.end.${why ?? 'done'}`)],
    });
    let meditates = false;
    let hours = 0;
    const end = (why: string): readonly string[] => {
      const sleeps = session.mode !== 'loiter' && !meditates;
      if (sleeps && hours > 0) life.needs.slept(hours);
      life.needs.byFire = false;
      session._end({ textId: why, died: isDead(player), rentExpired: why === 'rent' });
      return session.endLines ?? [];
    };
    const host: RestHost = {
      preview: restPreview(player, place, terms),
      noSleep: this.#noSleep(place),
      begin: (mode) => {
        meditates = mode === 'meditate';
        life.needs.byFire = camps && mode === 'rest';
        if (meditates) session.startAct({ meditate: true });
        // A bed and a camp are made for it; elsewhere one lies down where one stands.
        else if (mode === 'rest' && (place.bed || camps))
          session.startAct({ point: place, night: this.#isNight });
        else session.begin(mode === 'loiter' ? 'loiter' : 'rest');
      },
      hour: () => {
        clock.advance(60);
        life.catchUp();
        hours++;
        if (meditates) meditateHour(player);
        else if (session.mode !== 'loiter') recoverHour(player, rate);
        session.hourPassed();
        return this.#interruption(session, place, end);
      },
      healed: () =>
        player.health >= player.maxHealth &&
        player.fatigue >= player.maxFatigue &&
        player.magicka >= player.maxMagicka,
      finish: () => end(meditates ? 'still' : session.mode === 'loiter' ? 'waited' : 'done'),
      vitals: () => ({
        health: player.health / player.maxHealth,
        fatigue: player.fatigue / Math.max(1, player.maxFatigue),
        magicka: player.magicka / Math.max(1, player.maxMagicka),
      }),
      clock: () => `${dateText(clock.skyMinutes)}, ${hourText(clock.skyMinutes)}`,
    };
    showRestWindow(host, () => this.risen());
  }

  get #isNight(): boolean {
    const { hour } = this.world.clock;
    return hour >= NIGHT_FALLS || hour < DAY_BREAKS;
  }

  /** What ends a rest before its time. */
  #interruption(
    session: RestSession,
    place: RestPlace,
    end: (why: string) => readonly string[],
  ): readonly string[] | null {
    const { world, fights, ledger } = this;
    if (isDead(world.player)) return end('done');
    if (fights.enemiesNearby) return end('enemies');
    if (session.mode === 'loiter') return null;
    // Whoever comes now is there before the next hour has passed.
    void fights.disturbSleep();
    const { site } = world.controller.scene;
    const rentOver = place.bed && site && !this.#hasBedIn(site) && ledger.rentedUntil(site) > 0;
    return rentOver ? end('rent') : null;
  }
}
