/** Sleeping, waiting and meditating: where it is allowed, what each hour does, and what interrupts it. */

import type { Marker } from '../../assets/records';
import { hourText } from '../../core/clock';
import { BUILDING } from '../../core/codes/places';
import { flatDistance } from '../../core/maths/points';
import type { MutableVec3, Vec3 } from '../../core/units';
import { isDead } from '../../rules/character/vitals';
import { GUILDS, mayUse } from '../../rules/guilds/guilds';
import { templateNamed } from '../../rules/items/templates';
import { currentMaxHealth, isTransformedLycanthrope } from '../../rules/magic/lycanthropy';
import { poisonWarning } from '../../rules/magic/poisons';
import { isThirsty } from '../../rules/magic/vampirism';
import { furnishingOfModel } from '../../rules/property/furnishings';
import { hoursToSleepOff } from '../../rules/survival/needs';
import {
  hoursUntilRested,
  isRested,
  meditateHour,
  type RestPlace,
  type RestTerms,
  recoverHour,
  restedFor,
  restRate,
} from '../../rules/survival/recovery';
import { RestSession, restGate, restPreview } from '../../rules/survival/rest';
import { switches } from '../../rules/switches';
import { BED_MIDDLE_M } from '../../scenes/interior/roomLife';
import { placedPoint, turned } from '../../scenes/placing';
import type { BuildingSite, Scene } from '../../scenes/scene';
import type { Found } from '../../scenes/stagedGroup';
import { type Thing, USE_REACH } from '../../scenes/things';
import { t } from '../../text/textManager';
import { type RestHost, showRestWindow } from '../../ui/character/restWindow';
import type { CompassMark } from '../../ui/hud/compass';
import { dateText } from '../../ui/journal/dates';
import { hudText } from '../../ui/notify';
import type { Company } from '../company/company';
import type { Arena } from '../fights/arena/arena';
import { type Fights, isInTown } from '../fights/fights';
import type { TownLedger } from '../towns/townLedger';
import { isOverDeepWater } from '../underfoot';
import type { WorldRuntime } from '../worldRuntime';
import { Camp } from './camp';
import { isCalledByMoon } from './fullMoon';
import type { PlayerLife } from './playerLife';

const BEDROLL = templateNamed('Bedroll').index;
const TENT = templateNamed('Tent').index;
/** Hour of the day at which "until morning" ends, shortly before shops open. */
const WAKE_HOUR = 7;
/** Metres around a town in which the watch lets nobody camp. */
const IN_SIGHT_M = 100;
/** Metres within which the compass no longer marks the bed. */
const BED_MARK_FROM_M = 2.5;
/** Greatest distance in metres from a rest marker to the middle of its bed. */
const BESIDE_M = 1.6;
const NONE: readonly CompassMark[] = [];
/** The closing line of a rest that nothing interrupted. */
const DONE = { rest: 'done', loiter: 'waited', meditate: 'still' } as const;

/** The middle of the bed beside a rest marker, at which players aim. Without a bed, the marker's own position. */
function bedBeside({ what, position, from }: Found<Marker>): MutableVec3 {
  const away = (at: Vec3) => flatDistance(at, what.position) + Math.abs(at[1] - what.position[1]);
  const [middle] = from.part.models
    .filter(({ modelId }) => furnishingOfModel(modelId)?.type === 'beds')
    .map((bed) => placedPoint([0, 0, BED_MIDDLE_M], bed))
    .sort((a, b) => away(a) - away(b));
  if (!middle || away(middle) > BESIDE_M) return [...position];
  const [x, , z] = turned([middle[0] - what.position[0], 0, middle[2] - what.position[2]], from.place.yaw);
  return [position[0] + x, position[1], position[2] + z];
}

export class Resting {
  readonly #camp: Camp;
  readonly end: () => void;
  /** Beds of the building or dungeon that the player is in. */
  #beds: Thing[] = [];
  /** Called when the rest is over. */
  finished: () => void = () => {};

  constructor(
    private readonly world: WorldRuntime,
    private readonly fights: Fights,
    private readonly life: PlayerLife,
    private readonly ledger: TownLedger,
    private readonly company: Company,
    private readonly arena: Arena,
  ) {
    this.#camp = new Camp(world);
    this.end = world.controller.entered.on((scene) => this.#addBeds(scene));
    // Those whom a curse keeps awake choose how long they wait.
    world.homes.lieDown.answer(
      'resting',
      (hours) => void this.open(this.#curseRefusal() ? undefined : hours, true),
    );
    world.hud.compassMarks.answer('bed', () => this.#ownBed());
  }

  /** Makes the beds of a building and the rest markers of a dungeon usable. */
  #addBeds(scene: Scene): void {
    this.#beds = [];
    if (scene.mode === 'exterior' || !switches.sleepsInBeds) return;
    for (const marker of scene.markers()) {
      if (marker.what.kind !== 'rest') continue;
      const bed: Thing = {
        kind: 'bed',
        position: bedBeside(marker),
        radius: 1,
        height: 1,
        solid: null,
        reach: USE_REACH,
        name: () => t(this.#isOwn(scene, bed) ? 'world.look.ownBed' : 'world.look.bed'),
        use: () => this.open(),
      };
      scene.stage.things.add(bed);
      this.#beds.push(bed);
    }
  }

  /** A guest at an inn has one bed of their own, those who live in a house have all. */
  #isOwn({ site }: Scene, bed: Thing): boolean {
    if (site === null || !this.#hasBedIn(site)) return false;
    return bed === this.#beds[0] || this.ledger.rentedUntil(site) <= this.world.clock.ownMinutes;
  }

  /** Compass mark of the bed in a rented room or in the player's own house. */
  #ownBed(): readonly CompassMark[] {
    const { controller, body } = this.world;
    const [bed] = this.#beds;
    if (!bed || controller.mode !== 'interior' || !this.#isOwn(controller.scene, bed)) return NONE;
    const [x, , z] = bed.position;
    const isNear = Math.hypot(x - body.pos[0], z - body.pos[2]) < BED_MARK_FROM_M;
    return isNear ? NONE : [{ xz: [x, z], mark: 'quest', a: 1 }];
  }

  get #inSettlement(): boolean {
    return isInTown(this.world, IN_SIGHT_M);
  }

  /** Outside settlements the player sleeps by a campfire. */
  get #isCamping(): boolean {
    return this.world.controller.mode === 'exterior' && !this.#inSettlement;
  }

  /** A rented room, the house of the player or their family, or a guild that lets its members sleep there. */
  #hasBedIn(site: BuildingSite): boolean {
    const { player, clock, homes } = this.world;
    if (this.ledger.rentedUntil(site) > clock.ownMinutes || homes.owns(site)) return true;
    if (homes.isOfFamily.first(site)) return true;
    const guild = GUILDS.find(({ faction }) => faction === site.building.data.factionId);
    return guild !== undefined && mayUse(player, guild, 'Rooms');
  }

  #place(inOwnBed: boolean): RestPlace {
    // The player's own bed may be used wherever they have put it.
    if (inOwnBed) return { bed: true };
    const { sea, controller } = this.world;
    const { scene, mode } = controller;
    return {
      bed: scene.site !== null && this.#hasBedIn(scene.site),
      // A ship in the harbour is no street.
      inTownOutside: mode === 'exterior' && this.#inSettlement && !sea.afloat.first(),
    };
  }

  #terms(): RestTerms {
    const has = (index: number) =>
      this.world.player.items.some(({ templateIndex }) => templateIndex === index);
    return { bedroll: has(BEDROLL), tent: has(TENT) && this.#isCamping, fire: this.#isCamping };
  }

  /** Why sleep is not allowed here. Waiting and meditating always are. */
  #sleepRefusal(place: RestPlace): string | null {
    const { site } = this.world.controller.scene;
    const curse = this.#curseRefusal();
    if (curse) return curse;
    if (place.inTownOutside) return t('rest.refusal.inTown');
    if (!site || place.bed) return null;
    return t(
      site.building.data.buildingType === BUILDING.Tavern ? 'rest.refusal.noRoom' : 'rest.refusal.noPoint',
    );
  }

  /** Why a curse keeps the player awake now, or null. */
  #curseRefusal(): string | null {
    const { player, clock } = this.world;
    if (isThirsty(player, clock.ownMinutes)) return t('rest.refusal.thirst');
    return isTransformedLycanthrope(player) ? t('rest.refusal.beast') : null;
  }

  /** Sleeps along with another player for `hours`. False if sleeping is not possible here. */
  sleepAlong(hours: number): boolean {
    // Passengers may sleep while the ship sails on.
    if (this.world.sea.steers()) return false;
    const place = this.#place(false);
    return (place.bed || this.#isCamping) && this.open(hours);
  }

  /**
   * Opens the rest window, or shows why resting is not possible. With `hours`, sleep starts at once.
   * `inOwnBed` is for beds that the player has placed, also in a yard, on a deck or in the wild.
   */
  open(hours?: number, inOwnBed = false): boolean {
    const { body, player } = this.world;
    // At a helm, the player first lets go of it.
    if (isDead(player) || this.world.sea.leaveHelm()) return false;
    const { isPlayerSwimming, grounded } = body;
    // Those whom a curse keeps awake can still wait.
    const curse = hours === undefined ? null : this.#curseRefusal();
    const warning = curse ?? this.company.restRefusal ?? poisonWarning(player);
    // With water walking, the spell would end during the sleep.
    const isOnWater = isPlayerSwimming || (grounded && isOverDeepWater(this.world));
    // Passengers have a seat, but no deck below them.
    const isCarried = grounded || this.world.sea.afloat.first() !== null;
    const verdict = restGate(this.world.combat.inBattle(), isOnWater, isCarried, warning);
    if (verdict.kind !== 'rest') {
      hudText(verdict.kind === 'prevented' ? verdict.message : t(`rest.refusal.${verdict.kind}`));
      return false;
    }
    const getUp = () => {
      this.life.needs.byFire = false;
      this.life.needs.inTent = false;
      this.#camp.settle();
      this.finished();
    };
    showRestWindow(this.#hostOf(this.#place(inOwnBed)), getUp, hours);
    return true;
  }

  /** An infected character learns of it in a dream. */
  #dream(): void {
    const { player } = this.world;
    const kind = player.timeToBecomeVampireOrWerebeast > 0 ? player.racialOverridePending : undefined;
    if (!kind) return;
    hudText(t(kind === 'vampire' ? 'vampirism.dream' : 'lycanthropy.dream'));
    hudText(t('life.infected'));
  }

  /** Connects the rest window to the world. */
  #hostOf(place: RestPlace): RestHost {
    const { life, world } = this;
    const { player, clock } = world;
    const terms = this.#terms();
    const rate = restRate(place, terms);
    const camps = this.#isCamping && !place.bed;
    const tired = hoursToSleepOff(player, clock.ownMinutes);
    let session = new RestSession('rest');
    // The beast's hunger limits how well the player can get.
    const limited = () => ({ ...player, maxHealth: currentMaxHealth(player, clock.ownMinutes) });
    return {
      preview: (hours) => restPreview(player, place, terms, { after: restedFor(limited(), hours, rate) }),
      hoursUntilWell: () => Math.max(hoursUntilRested(limited(), rate), tired),
      // Sleep does not change the hour of a shared world.
      hoursUntilMorning: () =>
        world.sharesLand ? null : Math.ceil((WAKE_HOUR + 24 - clock.hour) % 24) || 24,
      noSleep: this.#sleepRefusal(place),
      begin: (kind, hours) => {
        session = new RestSession(kind);
        if (kind === 'rest') world.mount.dismount();
        if (kind === 'rest' && (place.bed || camps)) world.events.liesDown.emit(hours);
        life.needs.byFire = camps && kind === 'rest';
        life.needs.inTent = terms.tent === true && kind === 'rest';
        if (life.needs.byFire) this.#camp.open();
      },
      hour: () => {
        const wakesIn = this.arena.wakesIn;
        const minutes = Math.min(60, wakesIn);
        const sleeps = session.kind === 'rest';
        clock.advance(minutes);
        // Sleep causes no tiredness.
        if (sleeps) life.needs.slept(minutes / 60);
        life.catchUp();
        if (session.kind === 'meditate') meditateHour(player);
        else if (sleeps) recoverHour(player, rate);
        session.hourPassed();
        const why = wakesIn <= 60 ? 'called' : this.#interruption(session, place);
        return why && this.#end(session, why);
      },
      healed: () => isRested(limited()) && session.sleptHours >= tired,
      finish: () => this.#end(session, DONE[session.kind]),
      vitals: () => ({
        health: player.health / player.maxHealth,
        fatigue: player.fatigue / Math.max(1, player.maxFatigue),
        magicka: player.magicka / Math.max(1, player.maxMagicka),
      }),
      clock: () => `${dateText(clock.worldMinutes)}, ${hourText(clock.worldMinutes)}`,
    };
  }

  /** Returns the closing lines for the window. */
  #end(session: RestSession, why: string): readonly string[] {
    if (isDead(this.world.player)) return [];
    if (session.wasNight) this.#dream();
    return [t(`rest.end.${why}`)];
  }

  /** Why the rest must end early, or null. */
  #interruption(session: RestSession, place: RestPlace): 'done' | 'moon' | 'enemies' | 'rent' | null {
    const { world, fights, ledger } = this;
    if (isDead(world.player)) return 'done';
    // The change itself follows when the window is closed.
    if (isCalledByMoon(world)) return 'moon';
    if (world.combat.inBattle()) return 'enemies';
    if (session.kind === 'loiter') return null;
    // Not awaited: foes that appear interrupt the next hour.
    void fights.disturbSleep();
    const { site } = world.controller.scene;
    const rentOver = place.bed && site && !this.#hasBedIn(site) && ledger.rentedUntil(site) > 0;
    return rentOver ? 'rent' : null;
  }
}
