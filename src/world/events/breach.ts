/**
 * The daily breach: a ring of fire in the wilderness with its lord, the rite that strengthens it, and the
 * portal back.
 */

import * as v from 'valibot';
import type { AttackPhase } from '../../combat/foes/enemyAttack';
import { MINUTES_PER_DAY } from '../../core/clock';
import { FOE } from '../../core/codes/foes';
import { SOUND } from '../../core/codes/sounds';
import { EFFECTS_ARCHIVE } from '../../core/codes/textures';
import { Emitter } from '../../core/emitter';
import type { RandomSource } from '../../core/random';
import { savedForm, section } from '../../core/saveSection';
import { flag, moment, text } from '../../core/schema';
import {
  directionOf,
  MAP_PIXEL_METRES,
  type MapPixel,
  type MutableVec3,
  mapIdOf,
  type Vec3,
} from '../../core/units';
import { RITE_DISTANCE_M } from '../../land/ground/scorch';
import { nameOfMapId } from '../../land/places/placeNames';
import {
  type BreachLand,
  type BreachPhase,
  breachAspect,
  breachBody,
  breachCard,
  breachCountdown,
  breachLord,
  breachPart,
  breachPhase,
  breachSite,
  type DailyGateSite,
  dayOfBreach,
  hasBreach,
  hasPortal,
  isBreachNews,
  playsPortalSound,
} from '../../life/events/dailyGate';
import { createFoe } from '../../rules/foes/createFoe';
import { foeRow } from '../../rules/foes/foeTable';
import { findFor, rollLoot } from '../../rules/loot/lootTables';
import { EFFECT } from '../../scenes/foes/bursts';
import type { FightStage } from '../../scenes/foes/fightStage';
import type { Foe } from '../../scenes/foes/foe';
import { USE_REACH } from '../../scenes/things';
import { t, tAny } from '../../text/textManager';
import type { CompassMark } from '../../ui/hud/compass';
import { dateText } from '../../ui/journal/dates';
import type { MapPlace } from '../../ui/map/mapPlaces';
import { hudText } from '../../ui/notify';
import type { Fights } from '../fights/fights';
import { beforeTown } from '../landings';
import type { WorldRuntime } from '../worldRuntime';
import type { LandSites } from './landSites';
import { CAMP_FIRE, type Flame, type OpenFires } from './openFires';
import { RiteCasket } from './riteCasket';

const CHECK_INTERVAL_S = 1;
/** Greatest distance in map pixels to the town that a breach is named after. */
const TOWN_DISTANCE = 5;
/**
 * Distances from the breach in metres: where its fires are lit, where the player is warned, and where its
 * foes appear.
 */
const FIRE_DISTANCE = 700;
const WARNING_DISTANCE = 260;
const FOE_DISTANCE = 110;
/** Metres from the breach at which journeys end. */
const ARRIVAL_DISTANCE = 330;
/** Level of the player below which the lord kills within seconds. */
const MIN_LEVEL = 8;
/** Seconds after which players who have come later hear again that the lord is dead. */
const RETELL_INTERVAL_S = 20;
const RING = 8;
const FLAMES = 12;
const FLAME: Flame = { record: 7, w: 1.9, h: 3.6 };
const BRAZIER: Flame = { record: 5, w: 0.8, h: 1.3 };
const BURST_OF_FIRE = 4;
/** The tear above the middle of the ring. After the lord's death, a portal replaces it. */
const TEAR: Flame = {
  archive: EFFECTS_ARCHIVE,
  record: BURST_OF_FIRE,
  w: 5,
  h: 15,
  glow: { colour: [1, 0.25, 0.15], radius: 34 },
};
const TEAR_RAISED = 0.5;
const PORTAL: Flame = {
  record: 10,
  w: 3.2,
  h: 3.2,
  rises: 3,
  glow: { colour: [0.5, 0.6, 1], radius: 16 },
};
/** Metres from the rite's fire to the braziers around it. */
const RITE_RING = 5;
const CULTISTS = 3;
/** Sight of the cultists in metres. */
const RITE_SIGHT = 12;
/** Factors on the health of the summoner and of the lord. The lord loses half when the summoner dies. */
const SUMMONER_HEALTH = 3;
const LORD_HEALTH = 2;
/** Levels added to the player's when a lord's health is scaled down to them. */
const LEVEL_MARGIN = 4;
const LORD_SIZE = 1.35;
/** Indexed by element. */
const ASPECT_SOUNDS = [
  SOUND.SpellFirebolt,
  SOUND.SpellIceBolt,
  SOUND.SpellBlast,
  SOUND.SpellLightning,
] as const;
const SOUND_DISTANCE = 60;
/** Metres east and north of the rite's fire. */
const CASKET: readonly [number, number] = [1.2, -3.4];

const lordKey = (site: string) => `breach:${site}/lord`;
const summonerKey = (site: string) => `breach:${site}/summoner`;

interface Burning {
  readonly site: DailyGateSite;
  readonly out: readonly (() => void)[];
}

const DAY = v.optional(moment('worldDays'), -1);
const SAVED = savedForm('breach', {
  fallen: DAY,
  site: v.optional(text(40), ''),
  gathered: v.optional(moment('worldDays')),
  casket: DAY,
  heard: flag(),
});

export class Breach {
  #site: DailyGateSite | null = null;
  #part = '';
  readonly #land: BreachLand = {
    isFree: (px, py) => this.sites.isFree(px, py),
    townNear: (px, py) => {
      const town = this.sites.townNear(px, py, TOWN_DISTANCE);
      return town && mapIdOf(town.pixel);
    },
  };
  /** World day whose breaches have burned the ground; -1 for none. */
  #burntOn = -1;
  #burning: Burning | null = null;
  #portal: (() => void) | null = null;
  /** World days on which the lord died and the cultists were placed. */
  #fallen = -1;
  #gathered = -1;
  /** Key of the breach that the lord's death has closed. Empty if unknown, as in older saves. */
  #closedSite = '';
  /** The player has heard of a breach or seen one. Until then the map does not show them. */
  #heard = false;
  readonly #casket = new RiteCasket();
  /** The lord of a breach is dead. Repeated for players who come later. */
  readonly closed = new Emitter<[site: string]>();
  #untilTold = 0;
  /** Real seconds since the lord died during this visit. */
  #sinceFall = Number.NaN;
  #fellAt: Vec3 | null = null;
  #warned = '';
  #loading = false;
  #left = 0;
  /** True while an event called in the shared world keeps the breach open at any hour. */
  isForcedOpen = false;
  /** The lord, and the phase of its last attack. */
  #lord: Foe | null = null;
  #blow: AttackPhase = 'ready';
  readonly #marks: CompassMark[] = [];
  readonly #undo: (() => void)[];

  constructor(
    private readonly world: WorldRuntime,
    private readonly fights: Fights,
    private readonly sites: LandSites,
    private readonly fires: OpenFires,
  ) {
    const { hud, played, controller, departing, talk, events } = world;
    talk.rumour.answer('breach', (random) => this.#rumour(random));
    hud.compassMarks.answer('breach', () => this.#marks);
    hud.mapMarks.answer('breach', () => this.#mapMarks());
    world.isBurnt = (px, py) => this.#isBurnt(px, py);
    // Also for players who come along without having heard of it.
    world.journeys.keepAwayM.answer('breach', ({ x, y }) => {
      const site = this.#siteToday();
      return site?.px === x && site.py === y && this.#phase !== 'gone' ? ARRIVAL_DISTANCE : null;
    });
    this.#undo = [
      played.on((seconds) => this.#update(seconds)),
      // A summoner whom the player has spared has ended the rite already.
      events.foeDied.on((foe) => foe.stance !== 'leaves' && this.#onFoeBeaten(foe)),
      events.foeSpared.on((foe) => this.#onFoeBeaten(foe)),
      controller.left.on(() => this.#removeFromScene()),
      departing.on(() => this.#removeFromScene()),
    ];
  }

  readonly section = section(SAVED, {
    write: () => ({
      fallen: this.#fallen,
      site: this.#closedSite,
      gathered: this.#gathered,
      casket: this.#casket.takenOn,
      heard: this.#heard,
    }),
    load: ({ fallen, site, gathered, casket, heard }) => {
      this.#fallen = fallen;
      this.#closedSite = site;
      this.#casket.restore(casket);
      this.#gathered = gathered ?? casket;
      // Older saves lack `heard`.
      this.#heard = heard || fallen >= 0 || this.#gathered >= 0;
      this.#removeFromScene();
    },
  });

  // --- Today's breach

  get #today(): number {
    return Math.floor(this.world.clock.worldMinutes / MINUTES_PER_DAY);
  }

  get #phase(): BreachPhase {
    return this.isForcedOpen ? 'open' : breachPhase(this.world.clock.worldMinutes);
  }

  #siteToday(): DailyGateSite | null {
    const { x, y } = this.world.streamer.current;
    const day = this.#today;
    const part = breachPart({ x, y }, day);
    if (part === this.#part || !this.sites.known) return this.#site;
    this.#part = part;
    this.#site = breachSite({ x, y }, day, this.#land);
    return this.#site;
  }

  /** Map pixel of today's breach near the player, whether it is open or not; null if there is none. */
  async pixelToday(): Promise<MapPixel | null> {
    await this.sites.loaded;
    const site = this.#siteToday();
    return site && { x: site.px, y: site.py };
  }

  #townOf({ town }: DailyGateSite): string {
    return nameOfMapId(this.world.data.maps, town);
  }

  get #lordName(): string {
    return breachLord(this.#today).name;
  }

  /** Lines that the map shows for the breach. */
  #mapLines(site: DailyGateSite): readonly string[] {
    const { worldMinutes, worldPace } = this.world.clock;
    const countdown = this.isForcedOpen ? null : breachCountdown(worldMinutes, worldPace);
    const place = this.#townOf(site);
    const risen = t('breach.risen', { date: dateText(this.#today * MINUTES_PER_DAY) });
    const fell = this.#fallen === this.#today;
    const danger = this.world.player.level < MIN_LEVEL ? 'deadly' : 'grim';
    return [
      ...breachCard({ place, fell }, countdown, breachLord(this.#today), risen),
      ...(fell ? [] : [t(`breach.danger.${danger}`)]),
    ];
  }

  #mapMarks(): readonly MapPlace[] {
    const site = this.#siteToday();
    const isKnown = this.#heard || this.isForcedOpen;
    if (!site || !isKnown || this.#phase === 'gone') return [];
    const region = this.#mapLines(site).join(' · ');
    const pixel = { x: site.px, y: site.py };
    return [{ name: t('breach.title'), region, kind: 'spots', rank: 1, pixel }];
  }

  #rumour(random: RandomSource): string | null {
    const site = this.#siteToday();
    const phase = this.#phase;
    if (!site || phase === 'gone' || this.#fallen === this.#today || !isBreachNews(this.#today)) return null;
    this.#heard = true;
    if (phase !== 'open') return t(`breach.news.${phase}`, { place: this.#townOf(site) });
    const lord = this.#lordName;
    if (site.town !== this.world.townHere()?.plan.location.mapTableData.mapId)
      return tAny('breach.rumour', random, { place: this.#townOf(site), lord });
    const { x, y } = this.world.streamer.current;
    const where = t(`talk.direction.${directionOf(site.px - x, y - site.py)}`);
    return tAny('breach.rumourHere', random, { where, lord });
  }

  // --- The site

  #middle({ px, py }: DailyGateSite): MutableVec3 {
    const [x, , z] = this.world.streamer.pixelTranslation(px, py);
    return this.#onGround(x + MAP_PIXEL_METRES / 2, z + MAP_PIXEL_METRES / 2);
  }

  #onGround(x: number, z: number): MutableVec3 {
    return [x, this.world.groundHeight(x, z), z];
  }

  #update(seconds: number): void {
    this.#sinceFall += seconds;
    if (this.#lord && !this.#lord.dead) this.#showAttacks(this.#lord);
    this.#left -= seconds;
    if (this.#left > 0) return;
    this.#left = CHECK_INTERVAL_S;
    this.#look();
  }

  #look(): void {
    const { world } = this;
    const site = world.controller.mode === 'exterior' ? this.#siteToday() : null;
    const phase = this.#phase;
    this.#marks.length = 0;
    this.#releaseOldFoes(phase === 'gone' ? null : this.#today);
    const hasOpened = phase === 'open' || phase === 'sealed';
    if (hasOpened && this.sites.known) this.#burnGround(this.#today);
    if (!site || !hasOpened || site.key !== (this.#burning?.site.key ?? site.key)) {
      this.#removeFromScene();
      return;
    }
    const [x, , z] = world.streamer.pixelTranslation(site.px, site.py);
    const half = MAP_PIXEL_METRES / 2;
    const away = Math.hypot(x + half - world.body.pos[0], z + half - world.body.pos[2]);
    if (away > FIRE_DISTANCE * 1.2) this.#removeFromScene();
    world.sky.omen = Math.max(0, 1 - away / FIRE_DISTANCE) ** 0.5;
    if (away > FIRE_DISTANCE || !world.streamer.isReadyAt(x + half, z + half)) return;
    const middle = this.#middle(site);
    this.#marks.push({ xz: [middle[0], middle[2]], mark: 'gate', a: 1 });
    if (!this.#burning) this.#lightFires(site, middle);
    if (away < WARNING_DISTANCE && this.#warned !== site.key && this.#fallen !== site.day) {
      this.#warned = site.key;
      hudText(t('breach.seen', { lord: this.#lordName }));
      // Otherwise a journey on foot would lead on to the lord, who kills within seconds.
      world.events.campNoticed.emit(middle[0], middle[2]);
    }
    const { stage, isPeopled } = this.fights;
    this.#lord = this.#lordOf(site.key) ?? null;
    // Another player's game may have seen the lord die.
    if (this.#lord?.dead && this.#fallen !== site.day) this.#close(site.key, this.#lord.feet, true);
    this.#untilTold -= CHECK_INTERVAL_S;
    if (this.#isClosed(site) && this.#untilTold <= 0) {
      this.#untilTold = RETELL_INTERVAL_S;
      this.closed.emit(site.key);
    }
    if (stage && isPeopled && away < FOE_DISTANCE && phase === 'open') void this.#addFoes(site, stage);
    if (stage && phase === 'open') {
      const [x, , z] = this.#rite(middle);
      const [px, , pz] = world.body.pos;
      const casket = this.#onGround(x + CASKET[0], z + CASKET[1]);
      const filled = this.#casket.update(site, stage, casket, Math.hypot(x - px, z - pz), world.player);
      if (filled) world.events.laid.emit(filled);
    }
    this.#updatePortal(site);
  }

  /**
   * Whether the lord died at this breach. Other parts of the land have their own, where other players may still be on
   * their way to the lord.
   */
  #isClosed({ day, key }: DailyGateSite): boolean {
    return this.#fallen === day && (this.#closedSite || key) === key;
  }

  /** Sound at the start and flash at the end of a blow, for lords made of an element. */
  #showAttacks({ ai, feet, height, yaw, entity }: Foe): void {
    const { phase } = ai.attack;
    if (phase === this.#blow) return;
    this.#blow = phase;
    const aspect = breachAspect(entity.careerIndex);
    const { stage } = this.fights;
    if (aspect === null || phase === 'ready' || !stage) return;
    const before: Vec3 = [
      feet[0] + Math.sin(yaw) * 1.6,
      feet[1] + height * 0.5,
      feet[2] + Math.cos(yaw) * 1.6,
    ];
    if (phase === 'windup') this.world.playAt(ASPECT_SOUNDS[aspect]!, before, 0.7, SOUND_DISTANCE);
    else stage.bursts.show(EFFECT.burst + aspect, before, 1.8);
  }

  /**
   * Rebuilds the ground: burnt at today's breaches, restored at yesterday's. Those of other parts of the land burn, too:
   * otherwise the land around the player would disappear for a moment when they come there.
   */
  #burnGround(day: number): void {
    if (day === this.#burntOn) return;
    const { streamer } = this.world;
    const pixels = [...streamer.loaded.values()];
    const wasBurnt = pixels.map(({ px, py }) => this.#isBurnt(px, py));
    this.#burntOn = day;
    for (const [at, { px, py }] of pixels.entries())
      if (wasBurnt[at] !== this.#isBurnt(px, py)) streamer.rebuild(px, py);
  }

  #isBurnt(px: number, py: number): boolean {
    return this.#burntOn >= 0 && hasBreach(px, py, this.#burntOn, this.#land);
  }

  #lightFires(site: DailyGateSite, middle: Vec3): void {
    const ring = (centre: Vec3, radius: number, count: number) =>
      Array.from({ length: count }, (_, place) => {
        const angle = (place / count) * Math.PI * 2;
        return this.#onGround(centre[0] + Math.sin(angle) * radius, centre[2] + Math.cos(angle) * radius);
      });
    const rite = this.#rite(middle);
    this.#heard = true;
    this.#burning = {
      site,
      out: [
        this.fires.light(FLAME, ring(middle, RING, FLAMES)),
        this.fires.light(TEAR, [[middle[0], middle[1] + TEAR_RAISED, middle[2]]]),
        this.fires.light(CAMP_FIRE, [rite]),
        this.fires.light(BRAZIER, ring(rite, RITE_RING, 4)),
      ],
    };
  }

  #rite([x, , z]: Vec3): MutableVec3 {
    return this.#onGround(x, z - RITE_DISTANCE_M);
  }

  #removeFromScene(): void {
    this.world.sky.omen = 0;
    this.#portal?.();
    this.#portal = null;
    this.#fellAt = null;
    for (const putOut of this.#burning?.out ?? []) putOut();
    this.#burning = null;
    this.#lord = null;
  }

  /** Adds the lord, and the cultists around the rite, each once a day. */
  async #addFoes(site: DailyGateSite, stage: FightStage): Promise<void> {
    const { player } = this.world;
    // Checked again after loading: by then another player may have closed the breach.
    const isLordMissing = () => this.#fallen !== site.day && !this.#lordOf(site.key);
    if (this.#loading || (!isLordMissing() && this.#gathered === site.day)) return;
    this.#loading = true;
    const body = breachBody(player.level);
    await stage.prepare([body, FOE.Sorceror, FOE.Monk]).finally(() => {
      this.#loading = false;
    });
    if (stage.life.over) return;
    const { random } = stage;
    const middle = this.#middle(site);
    if (isLordMissing()) {
      const lord = createFoe(body, player.level, random);
      lord.name = this.#lordName;
      const match = Math.min(1, (player.level + LEVEL_MARGIN) / Math.max(1, foeRow(body).level));
      this.#strengthen(lord, LORD_HEALTH * match);
      // Without spells: against a player of low level the lord only fights at close range.
      if (match < 1) lord.spells = [];
      const loot = rollLoot('hoard', findFor(player), random);
      const entry = { feet: middle, yaw: Math.PI, owner: 'breach', site: site.key, loot } as const;
      const { figure } = stage.add(lord, { ...entry, key: lordKey(site.key) });
      if (figure) figure.scale *= LORD_SIZE;
    }
    if (this.#gathered === site.day) return;
    this.#gathered = site.day;
    const rite = this.#rite(middle);
    for (let place = 0; place <= CULTISTS; place++) {
      const leads = place === 0;
      const angle = (place / (CULTISTS + 1)) * Math.PI * 2;
      const feet = this.#onGround(rite[0] + Math.sin(angle) * 2.4, rite[2] + Math.cos(angle) * 2.4);
      const entity = createFoe(leads ? FOE.Sorceror : FOE.Monk, player.level, random);
      if (leads) this.#strengthen(entity, SUMMONER_HEALTH);
      const entry = { feet, yaw: angle + Math.PI, owner: 'breach', site: site.key } as const;
      const foe = stage.add(entity, leads ? { ...entry, key: summonerKey(site.key) } : entry);
      foe.ai.sightRadius = RITE_SIGHT;
    }
  }

  #strengthen(entity: Foe['entity'], times: number): void {
    entity.maxHealth = Math.max(1, Math.round(entity.maxHealth * times));
    entity.health = entity.maxHealth;
  }

  // --- The end

  #lordOf(site: string): Foe | undefined {
    return this.fights.stage?.foes.find(({ key }) => key === lordKey(site));
  }

  /** Foes of an earlier breach stop waiting for the player and act on their own. */
  #releaseOldFoes(today: number | null): void {
    for (const foe of this.fights.stage?.foes ?? [])
      if (foe.owner === 'breach' && dayOfBreach(foe.site) !== today) foe.leaveOwner();
  }

  #onFoeBeaten({ owner, site, key, feet }: Foe): void {
    if (owner !== 'breach') return;
    const lord = this.#lordOf(site);
    if (key === summonerKey(site) && lord && !lord.dead) {
      lord.entity.health = Math.min(lord.entity.health, Math.ceil(lord.entity.maxHealth / 2));
      hudText(t('breach.weaker', { lord: this.#lordName }));
      this.world.events.riteBroken.emit();
    }
    if (key !== lordKey(site)) return;
    if (this.#fallen !== this.#today) this.#close(site, feet, true);
  }

  /** `counts`: the player was there when the lord died. */
  #close(site: string, feet: Vec3 | null, counts: boolean): void {
    this.#fallen = this.#today;
    this.#closedSite = site;
    this.#untilTold = 0;
    this.#sinceFall = 0;
    this.#fellAt = feet;
    hudText(t('breach.fallen', { lord: this.#lordName }));
    if (counts) this.world.events.breachClosed.emit();
  }

  /** Another player's game says that the lord of this breach is dead. */
  applyClosed(site: string): void {
    const { day, key } = this.#siteToday() ?? {};
    const lord = this.#lordOf(site);
    // A lord who lives here was not killed elsewhere.
    if (key !== site || this.#fallen === day || (lord && !lord.dead)) return;
    this.#close(site, null, this.#warned === site);
  }

  /** Opens the portal where the lord died, after a delay. */
  #updatePortal(site: DailyGateSite): void {
    // On a later visit it is in the middle of the ring.
    const at = this.#fellAt ?? (this.#isClosed(site) ? this.#middle(site) : null);
    const since = this.#fellAt ? this.#sinceFall * 1000 : Number.POSITIVE_INFINITY;
    if (this.#portal || !at || !hasPortal(since)) return;
    const { world } = this;
    const { controller } = world;
    if (playsPortalSound(since)) world.playAt(SOUND.SpellBlast, at);
    const putOut = this.fires.light(PORTAL, [at]);
    const town = this.sites.townNear(site.px, site.py, TOWN_DISTANCE);
    const close = controller.scene.stage.things.add({
      kind: 'portal',
      position: [...at],
      radius: 1.2,
      height: PORTAL.h,
      solid: null,
      reach: USE_REACH,
      name: () => t('breach.portal', { place: town?.name ?? '' }),
      use: () => {
        if (town && world.mayLeave()) void world.moveTo(beforeTown(world.data, town.pixel));
      },
    });
    this.#portal = () => {
      close();
      putOut();
    };
  }

  end(): void {
    this.#removeFromScene();
    for (const undo of this.#undo) undo();
  }
}
