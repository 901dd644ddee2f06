/** The breach of the day: a ring of fire in the wild, its lord, the rite that feeds it, and the way out. */

import { MINUTES_PER_DAY } from '../../core/clock';
import { FOE } from '../../core/codes/foes';
import { SOUND } from '../../core/codes/sounds';
import { EFFECTS_ARCHIVE, LIGHTS_ARCHIVE } from '../../core/codes/textures';
import { isRecord, type SaveSection } from '../../core/saveSection';
import { MAP_PIXEL_METRES, type MutableVec3, type Vec3 } from '../../core/units';
import {
  breachBody,
  breachCountdown,
  breachLordOfDay,
  breachPhase,
  breachSite,
  type DailyGateSite,
  formatCountdown,
  portalSounds,
  portalStands,
} from '../../life/events/dailyGate';
import type { BillboardBatch, Light } from '../../render/types';
import { createFoe } from '../../rules/foes/createFoe';
import { foeRow } from '../../rules/foes/foeTable';
import { rollLoot } from '../../rules/loot/lootTables';
import { EFFECT } from '../../scenes/foes/bursts';
import type { FightStage } from '../../scenes/foes/fightStage';
import type { Foe } from '../../scenes/foes/foe';
import { USE_REACH } from '../../scenes/things';
import { t } from '../../text/textManager';
import type { CompassMark } from '../../ui/hud/compass';
import type { MapPlace } from '../../ui/map/mapPlaces';
import { hudText } from '../../ui/notify';
import type { Fights } from '../fights';
import type { WorldRuntime } from '../worldRuntime';
import type { LandSites } from './landSites';

const BREACH_KEY = 'breach:';
const EVERY = 1;
/** Map pixels from a breach to the town that it is named after. */
const TOWN_WITHIN = 5;
/** Metres at which its fires burn, at which one is warned, and at which somebody is there. */
const BURNS = 700;
const WARNED = 260;
const MET = 110;
const RING = 8;
const FLAMES = 12;
const FLAME = { w: 2.4, h: 5.2 } as const;
/** The tear itself stands over the middle of the ring. */
const TEAR = { w: 9, h: 15 } as const;
const FIRE_RECORD = 7;
const FLICKER = 10;
const GLOW = [1, 0.2, 0.12] as const;
/** The rite camp lies that far off, in a ring of its own. */
const RITE_AWAY = 46;
const RITE_RING = 5;
const FAITHFUL = 3;
/** They look up when somebody is this near. */
const RITE_SIGHT = 12;
/** The summoner has so much more life than others; without the rite the lord has only half of its own. */
const EMPOWERED = 3;
const LORD_HEALTH = 2;
/** Whoever is no match for a lord's body meets a weaker one in it. */
const MATCH = 4;
const LORD_SIZE = 1.35;
const CASKET_RAISED = 0.6;
const PORTAL_SIZE = 4;

interface Burning {
  readonly site: DailyGateSite;
  readonly batches: readonly BillboardBatch[];
  readonly lights: readonly Light[];
}

export class Breach {
  #site: DailyGateSite | null = null;
  #part = '';
  #burning: Burning | null = null;
  #portal: (() => void) | null = null;
  /** Days on which the lord has fallen and the casket was seeded. */
  #fallen = -1;
  #casket = -1;
  /** Real seconds since the fall, for as long as one stays. */
  #sinceFall = Number.NaN;
  #fellAt: Vec3 | null = null;
  #warned = '';
  #coming = false;
  #left = 0;
  #time = 0;
  readonly #marks: CompassMark[] = [];
  readonly #undo: (() => void)[];

  constructor(
    private readonly world: WorldRuntime,
    private readonly fights: Fights,
    private readonly sites: LandSites,
  ) {
    const { hooks, played, controller, departing } = world;
    const { rumour, compassMarks } = hooks;
    hooks.rumour = () => rumour() ?? this.#rumour();
    hooks.compassMarks = () =>
      this.#marks.length > 0 ? [...compassMarks(), ...this.#marks] : compassMarks();
    hooks.mapMarks.push(() => this.#onMap());
    this.#undo = [
      played.on((seconds) => this.#update(seconds)),
      hooks.foeDied.on((foe) => this.#died(foe)),
      controller.left.on(() => this.#putOut()),
      departing.on(() => this.#putOut()),
    ];
  }

  get section(): SaveSection {
    return {
      key: 'breach',
      write: () => ({ fallen: this.#fallen, casket: this.#casket }),
      load: (raw) => {
        const saved = isRecord(raw) ? raw : {};
        const day = (value: unknown) => (typeof value === 'number' ? value : -1);
        this.#fallen = day(saved['fallen']);
        this.#casket = day(saved['casket']);
        this.#putOut();
      },
    };
  }

  // --- Where it is today

  get #today(): number {
    return Math.floor(this.world.clock.skyMinutes / MINUTES_PER_DAY);
  }

  #find(): DailyGateSite | null {
    const { x, y } = this.world.streamer.current;
    const day = this.#today;
    const part = `${day}:${Math.floor(x / 16)},${Math.floor(y / 16)}`;
    if (part === this.#part || !this.sites.known) return this.#site;
    this.#part = part;
    this.#site = breachSite({ x, y }, day, {
      isFree: (px, py) => this.sites.isFree(px, py),
      townNear: (px, py) => this.sites.townNear(px, py, TOWN_WITHIN)?.name ?? null,
    });
    return this.#site;
  }

  get #lordName(): string {
    return t(`breach.lord.${breachLordOfDay(this.#today)}`);
  }

  /** What the map says of it, line by line. */
  #card({ place }: DailyGateSite): readonly string[] {
    const countdown = breachCountdown(this.world.clock.skyMinutes);
    const left = countdown ? formatCountdown(countdown.ms) : '';
    const lord = this.#lordName;
    return [
      t('breach.near', { place }),
      ...(countdown ? [t(`breach.${countdown.to}`, { left })] : []),
      this.#fallen === this.#today ? t('breach.fallen', { lord }) : lord,
    ];
  }

  #onMap(): readonly MapPlace[] {
    const site = this.#find();
    if (!site || breachPhase(this.world.clock.skyMinutes) === 'gone') return [];
    const region = this.#card(site).join(' · ');
    return [{ name: t('breach.title'), region, kind: 'spots', rank: 1, pixel: { x: site.px, y: site.py } }];
  }

  #rumour(): string | null {
    const site = this.#find();
    if (!site || breachPhase(this.world.clock.skyMinutes) !== 'open' || this.#fallen === this.#today)
      return null;
    return t('breach.rumour', { place: site.place, lord: this.#lordName });
  }

  // --- What one finds there

  #middle({ px, py }: DailyGateSite): MutableVec3 {
    const [x, , z] = this.world.streamer.pixelTranslation(px, py);
    return this.#onGround(x + MAP_PIXEL_METRES / 2, z + MAP_PIXEL_METRES / 2);
  }

  #onGround(x: number, z: number): MutableVec3 {
    return [x, this.world.groundHeight(x, z), z];
  }

  #update(seconds: number): void {
    this.#time += seconds;
    this.#sinceFall += seconds;
    const frame = Math.floor(this.#time * FLICKER);
    for (const batch of this.#burning?.batches ?? []) batch.frame = frame;
    this.#left -= seconds;
    if (this.#left > 0) return;
    this.#left = EVERY;
    this.#look();
  }

  #look(): void {
    const { world } = this;
    const site = world.controller.mode === 'exterior' ? this.#find() : null;
    const phase = breachPhase(world.clock.skyMinutes);
    this.#marks.length = 0;
    if (
      !site ||
      phase === 'coming' ||
      phase === 'gone' ||
      site.key !== (this.#burning?.site.key ?? site.key)
    ) {
      this.#putOut();
      return;
    }
    const [x, , z] = world.streamer.pixelTranslation(site.px, site.py);
    const half = MAP_PIXEL_METRES / 2;
    const away = Math.hypot(x + half - world.body.pos[0], z + half - world.body.pos[2]);
    if (away > BURNS * 1.2) this.#putOut();
    if (away > BURNS || !world.streamer.standsAt(x + half, z + half)) return;
    const middle = this.#middle(site);
    this.#marks.push({ xz: [middle[0], middle[2]], mark: 'gate', a: 1 });
    if (!this.#burning) void this.#light(site, middle);
    if (away < WARNED && this.#warned !== site.key) {
      this.#warned = site.key;
      hudText(t('breach.seen', { lord: this.#lordName }));
    }
    const { stage } = this.fights;
    if (stage && away < MET && phase === 'open') void this.#people(site, stage, middle);
    this.#tendPortal(site);
  }

  async #light(site: DailyGateSite, middle: Vec3): Promise<void> {
    const { renderer, controller } = this.world;
    const burning: Burning = { site, batches: [], lights: [] };
    this.#burning = burning;
    await controller.scene.stage.art.showArchives([LIGHTS_ARCHIVE, EFFECTS_ARCHIVE]);
    if (this.#burning !== burning) return;
    const ring = (centre: Vec3, radius: number, count: number) =>
      Array.from({ length: count }, (_, place) => {
        const angle = (place / count) * Math.PI * 2;
        return this.#onGround(centre[0] + Math.sin(angle) * radius, centre[2] + Math.cos(angle) * radius);
      });
    const rite = this.#rite(middle);
    const flames = renderer.createBillboardBatch(
      LIGHTS_ARCHIVE,
      FIRE_RECORD,
      FLAME,
      ring(middle, RING, FLAMES),
    );
    const camp = renderer.createBillboardBatch(LIGHTS_ARCHIVE, FIRE_RECORD, { w: 0.9, h: 1.1 }, [
      rite,
      ...ring(rite, RITE_RING, 4),
    ]);
    const tear = renderer.createBillboardBatch(EFFECTS_ARCHIVE, EFFECT.burst, TEAR, [middle]);
    const above = ([x, y, z]: Vec3): Vec3 => [x, y + 3, z];
    this.#burning = {
      site,
      batches: [flames, camp, tear],
      lights: [
        renderer.createLight(above(middle), GLOW, 30, true),
        renderer.createLight(above(rite), [1, 0.58, 0.28], 12, true),
      ],
    };
  }

  #rite([x, , z]: Vec3): MutableVec3 {
    return this.#onGround(x, z - RITE_AWAY);
  }

  #putOut(): void {
    const { renderer } = this.world;
    this.#portal?.();
    this.#portal = null;
    this.#fellAt = null;
    for (const batch of this.#burning?.batches ?? []) renderer.destroyBillboardBatch(batch);
    for (const light of this.#burning?.lights ?? []) renderer.releaseLight(light);
    this.#burning = null;
  }

  /** The lord in its ring, and those who called it beside their casket; each once a day. */
  async #people(site: DailyGateSite, stage: FightStage, middle: Vec3): Promise<void> {
    const key = `${BREACH_KEY}${site.key}`;
    const { player } = this.world;
    const isHere = (who: string) => stage.foes.some((foe) => foe.key === `${key}/${who}`);
    const wanted = this.#fallen !== site.day && !isHere('lord');
    if (this.#coming || (!wanted && this.#casket === site.day)) return;
    this.#coming = true;
    const body = breachBody(player.level);
    await stage.prepare([body, FOE.Sorceror, FOE.Monk]);
    this.#coming = false;
    if (stage.closed) return;
    const { random } = stage;
    if (wanted) {
      const lord = createFoe(body, player.level, random);
      lord.name = this.#lordName;
      const match = Math.min(1, (player.level + MATCH) / Math.max(1, foeRow(body).level));
      this.#strengthen(lord, LORD_HEALTH * match);
      const loot = rollLoot('chest', { level: player.level + 4 }, random);
      const { figure } = stage.add(lord, middle, Math.PI, `${key}/lord`, loot);
      if (figure) figure.scale *= LORD_SIZE;
    }
    if (this.#casket === site.day) return;
    this.#casket = site.day;
    const rite = this.#rite(middle);
    for (let place = 0; place <= FAITHFUL; place++) {
      const leads = place === 0;
      const angle = (place / (FAITHFUL + 1)) * Math.PI * 2;
      const feet = this.#onGround(rite[0] + Math.sin(angle) * 2.4, rite[2] + Math.cos(angle) * 2.4);
      const entity = createFoe(leads ? FOE.Sorceror : FOE.Monk, player.level, random);
      if (leads) this.#strengthen(entity, EMPOWERED);
      const foe = stage.add(
        entity,
        feet,
        angle + Math.PI,
        `${key}/${leads ? 'summoner' : `faithful${place}`}`,
      );
      foe.ai.sightRadius = RITE_SIGHT;
    }
    const [x, y, z] = this.#onGround(rite[0] + 1.2, rite[2] - 3.4);
    stage.piles.seedPile(rollLoot('chest', { level: player.level + 2 }, random), [x, y + CASKET_RAISED, z], {
      key: `${key}/casket`,
      label: t('breach.casket'),
      record: 1,
      noStore: true,
    });
  }

  #strengthen(entity: Foe['entity'], times: number): void {
    entity.maxHealth = Math.max(1, Math.round(entity.maxHealth * times));
    entity.health = entity.maxHealth;
  }

  // --- How it ends

  #died({ key, feet }: Foe): void {
    if (!key.startsWith(BREACH_KEY)) return;
    const [site = '', who] = key.split('/');
    const lord = this.fights.stage?.foes.find((foe) => foe.key === `${site}/lord`);
    if (who === 'summoner' && lord && !lord.dead) {
      lord.entity.health = Math.min(lord.entity.health, Math.ceil(lord.entity.maxHealth / 2));
      hudText(t('breach.weaker', { lord: this.#lordName }));
    }
    if (who !== 'lord') return;
    this.#fallen = this.#today;
    this.#sinceFall = 0;
    this.#fellAt = feet;
    hudText(t('breach.fallen', { lord: this.#lordName }));
  }

  /** Where the lord fell, a way out opens a little later. */
  #tendPortal({ px, py }: DailyGateSite): void {
    const at = this.#fellAt;
    const since = this.#sinceFall * 1000;
    if (this.#portal || !at || !portalStands(since)) return;
    const { renderer, controller, hooks } = this.world;
    if (portalSounds(since)) this.world.playAt(SOUND.SpellBlast, at);
    const picture = renderer.createBillboardBatch(EFFECTS_ARCHIVE, EFFECT.burst, PORTAL_SIZE, [at]);
    const light = renderer.createLight([at[0], at[1] + 2, at[2]], [0.5, 0.6, 1], 16, true);
    const town = this.sites.townNear(px, py, TOWN_WITHIN);
    const close = controller.scene.stage.things.add({
      kind: 'portal',
      position: [...at],
      radius: 1.2,
      height: PORTAL_SIZE,
      solid: null,
      reach: USE_REACH,
      name: () => t('breach.portal', { place: town?.name ?? '' }),
      use: () => {
        if (town) void hooks.standBefore(town.pixel);
      },
    });
    const stop = this.world.played.on(() => {
      picture.frame = Math.floor(this.#time * FLICKER);
    });
    this.#portal = () => {
      stop();
      close();
      renderer.destroyBillboardBatch(picture);
      renderer.releaseLight(light);
    };
  }

  end(): void {
    this.#putOut();
    for (const undo of this.#undo) undo();
  }
}
