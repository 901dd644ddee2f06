/**
 * Shows the player's horse and wagon in the land. They stand where the record says, follow on command, and
 * the wagon rolls behind whatever pulls it.
 */

import { isInDeepWater } from '../../combat/foes/enemySteering';
import { SOUND } from '../../core/codes/sounds';
import { Lifetime } from '../../core/lifetime';
import { clamp } from '../../core/maths/scalar';
import { type MutableVec3, mapPixelAt, mapPixelOrigin, unitsFromMetres } from '../../core/units';
import { hasWagon } from '../../rules/items/carry';
import { retextureSets } from '../../rules/property/retextureSets';
import { follows, type HorseWagonRecord, hasHorse, type Transport } from '../../rules/property/transport';
import { WAGON_MODELS } from '../../rules/travel/wagonModels';
import { POLE, WagonBody } from '../../scenes/exterior/wagonBody';
import type { Creature } from '../../scenes/people/creatures';
import { addHorse, type StandingHorse } from '../../scenes/people/standingHorse';
import { type Thing, USE_REACH } from '../../scenes/things';
import { t } from '../../text/textManager';
import { isDeepAt, roadHeight } from '../openGround';
import type { ParkedTeam } from '../subjects/mount';
import type { WorldRuntime } from '../worldRuntime';
import type { TransportWishes } from './transportWishes';

/**
 * Greatest speed in m/s of a horse that follows, and the distance in metres at which it is moved to the
 * player.
 */
const MAX_SPEED = 9;
const LOST_AFTER_M = 90;
/** Metres that it keeps from a fight. */
const FIGHT_DISTANCE_M = 22;
/** Detours around obstacles, in radians. */
const DETOURS = [0, 0.5, -0.5, 1, -1, 1.6, -1.6] as const;
/** Half the width that a wagon needs, and the height at which walls are tested, in metres. */
const [HALF_WIDTH_M, PROBE_HEIGHT_M] = [1.3, 0.9];
/** Directions in which to look for room around the player: right and left first. */
const ASIDE = [0.5, -0.5, 0.25, -0.25, 0.75, -0.75, 1, 0].map((turns) => turns * Math.PI);
/** Check interval in seconds. ROLLS_EVERY: metres between two wagon sounds. */
const CHECK_INTERVAL_S = 0.5;
const ROLL_SOUND_M = 6;

interface Standing extends StandingHorse {
  readonly thing: Thing;
  /** Generation of the body files, to notice a change. */
  readonly generation: number;
}

export interface TeamHost {
  readonly record: HorseWagonRecord;
  readonly transport: Transport;
  readonly wishes: TransportWishes;
  /** Colour of the wagon's cover. Empty for plain canvas. */
  readonly cover: string;
  useHorse(): void;
  useWagon(): void;
}

export class Team {
  #horse: Standing | null = null;
  #wagon: { readonly body: WagonBody; readonly thing: Thing } | null = null;
  /** Set while each of them is shown or loading. */
  #horseLife: Lifetime | null = null;
  #wagonLife: Lifetime | null = null;
  /** Metres per second of a following horse. */
  #pace = 0;
  #untilSync = 0;
  #rolled = 0;

  constructor(
    private readonly world: WorldRuntime,
    private readonly host: TeamHost,
  ) {
    world.events.seeksObstacles.on((to) => {
      // While driven, the wagon must not block its own driver.
      if (this.#wagon && host.transport !== 'Cart') to.push(...this.#wagon.body.bulk);
    });
  }

  // --- Places

  toWorld(x: number, z: number): readonly [x: number, z: number] {
    const { streamer } = this.world;
    const { x: px, y: py } = streamer.current;
    const corner = streamer.pixelTranslation(px, py);
    const origin = mapPixelOrigin(px, py);
    return [origin.x + unitsFromMetres(x - corner[0]), origin.z + unitsFromMetres(z - corner[2])];
  }

  /** Whether a place in world units is near, and its ground is loaded. Without it, they would stand below the land. */
  #isNear(x: number, z: number): boolean {
    const { x: px, y: py } = mapPixelAt(x, z);
    const { streamer } = this.world;
    const here = streamer.current;
    const isBeside = Math.abs(px - here.x) <= 1 && Math.abs(py - here.y) <= 1;
    return isBeside && streamer.isReadyAt(...streamer.localFromWorld(x, z));
  }

  /** Metres from the player, or from the door that they went in by, to a place in world units. */
  distanceTo(x: number, z: number): number {
    const [px, , pz] = this.world.controller.outsidePosition;
    const [lx, lz] = this.world.streamer.localFromWorld(x, z);
    return Math.hypot(lx - px, lz - pz);
  }

  /** Metres to the horse that is shown here. Null if there is none. */
  get horseDistance(): number | null {
    const feet = this.#horse?.creature.feet;
    const { pos } = this.world.body;
    return feet ? Math.hypot(feet[0] - pos[0], feet[2] - pos[2]) : null;
  }

  /** Heading of the wagon that is shown here. */
  get wagonYaw(): number | null {
    return this.#wagon?.body.yaw ?? null;
  }

  /** Position of the wagon in world units. */
  get wagonPlace(): { readonly x: number; readonly z: number; readonly yaw: number } | null {
    const body = this.#wagon?.body;
    if (!body) return null;
    const [x, z] = this.toWorld(body.position[0], body.position[2]);
    return { x, z, yaw: body.yaw };
  }

  /** Where they wait for the player, if they are in the scene. */
  get parked(): ParkedTeam {
    const { transport, record } = this.host;
    if (transport !== 'Foot' || follows(record)) return { horse: null, wagon: null };
    const horse = this.#horse?.creature;
    const [x, z] = horse ? this.toWorld(horse.feet[0], horse.feet[2]) : [0, 0];
    return { horse: horse ? { x, z, yaw: horse.yaw } : null, wagon: this.wagonPlace };
  }

  /** A place near the player with room for wagon and horse. Null if there is none. */
  findRoom(yaw: number): { readonly x: number; readonly z: number; readonly yaw: number } | null {
    const [px, , pz] = this.world.body.pos;
    for (const away of [2.6, 4, 5.5, 7.5]) {
      for (const around of ASIDE) {
        const [x, z] = [px + Math.sin(yaw + around) * away, pz + Math.cos(yaw + around) * away];
        for (const turn of [0, Math.PI / 2, -Math.PI / 2, Math.PI])
          if (this.#hasRoom(x, z, yaw + turn)) return { x, z, yaw: yaw + turn };
      }
    }
    return null;
  }

  /** Whether wagon and horse have room out of deep water, and no wall is between them and the player. */
  #hasRoom(x: number, z: number, yaw: number): boolean {
    const { world } = this;
    const { collider } = world.controller.scene.stage;
    const [px, , pz] = world.body.pos;
    const y = roadHeight(world, x, z) + PROBE_HEIGHT_M;
    const isFree = (fromX: number, fromZ: number, turn: number, metres: number) =>
      collider.raycast([fromX, y, fromZ], [Math.sin(turn), 0, Math.cos(turn)], metres) === Infinity;
    const [hx, hz] = [x + Math.sin(yaw) * POLE, z + Math.cos(yaw) * POLE];
    if (this.isDeep(x, z) || this.isDeep(hx, hz)) return false;
    const isInPlayersWay = Math.hypot(hx - px, hz - pz) < HALF_WIDTH_M;
    if (isInPlayersWay || !isFree(x, z, Math.atan2(px - x, pz - z), Math.hypot(px - x, pz - z))) return false;
    if (!isFree(x, z, yaw, POLE + HALF_WIDTH_M) || !isFree(x, z, yaw + Math.PI, HALF_WIDTH_M * 1.5))
      return false;
    return [Math.PI / 2, -Math.PI / 2].every(
      (turn) =>
        isFree(x, z, yaw + turn, HALF_WIDTH_M) &&
        isFree(hx, hz, yaw + turn, HALF_WIDTH_M) &&
        isFree(x - Math.sin(yaw) * HALF_WIDTH_M, z - Math.cos(yaw) * HALF_WIDTH_M, yaw + turn, HALF_WIDTH_M),
    );
  }

  // --- Showing and hiding

  update(seconds: number): number {
    this.#untilSync -= seconds;
    if (this.#untilSync <= 0) {
      this.#untilSync = CHECK_INTERVAL_S;
      this.#sync();
    }
    if (this.world.controller.mode !== 'exterior') return 0;
    this.#pace = 0;
    if (this.#horse && follows(this.host.record)) this.#comeAlong(this.#horse.creature, seconds);
    if (this.#horse?.round) {
      const { round, creature } = this.#horse;
      round.show(creature.feet, creature.yaw, this.#pace, seconds);
    }
    return this.#roll();
  }

  /** Shows and removes both as the record requires. */
  #sync(): void {
    const { world, host } = this;
    const { record, transport, wishes } = host;
    const { player, controller } = world;
    const outside = controller.mode === 'exterior' && !world.changing;
    const hitched = record.HorseMode === 'HitchedToWagon';
    const apart = record.HorseMode !== 'WithPlayer';
    const [x, z] = hitched ? [record.WorldX, record.WorldZ] : [record.HorseWorldX, record.HorseWorldZ];
    const isAboard = outside && transport === 'Foot' && apart && this.#isAboard(x, z);
    if (isAboard) {
      const [px, , pz] = world.body.pos;
      const [worldX, worldZ] = this.toWorld(px, pz);
      if (hitched) Object.assign(record, { WorldX: worldX, WorldZ: worldZ });
      else Object.assign(record, { HorseWorldX: worldX, HorseWorldZ: worldZ });
    }
    const wantsHorse =
      outside &&
      !isAboard &&
      transport === 'Foot' &&
      apart &&
      hasHorse(player) &&
      wishes.persistence &&
      this.#isNear(x, z);
    const isOutworn =
      this.#horse !== null &&
      (this.#horse.generation !== world.wardrobe.generation || this.#horse.isOutdated());
    if (!wantsHorse || isOutworn) this.#releaseHorse();
    else if (!this.#horseLife) void this.#showHorse();
    const stands = record.Mode === 'Deployed' || (hitched && transport === 'Foot');
    const wantsWagon =
      outside &&
      !(isAboard && hitched) &&
      hasWagon(player) &&
      (transport === 'Cart' ? wishes.showWagon : stands && wishes.persistence) &&
      (transport === 'Cart' || this.#isNear(record.WorldX, record.WorldZ));
    if (!wantsWagon) this.#releaseWagon();
    else if (!this.#wagonLife) void this.#showWagon();
    this.#saveToRecord();
  }

  /**
   * Whether a horse that follows, at a place in world units, is on the water with the player. Until they land it is out
   * of sight, as it would stand on the sea bed below the ship.
   */
  #isAboard(x: number, z: number): boolean {
    const { world } = this;
    const [px, , pz] = world.body.pos;
    if (!follows(this.host.record)) return false;
    // Ships in a harbour count as bridges. A raid on a voyage takes place on one.
    if (!this.isDeep(px, pz))
      return (
        world.sea.afloat.first() !== null &&
        isInDeepWater(world.controller.scene, [px, world.groundHeight(px, pz), pz])
      );
    return this.distanceTo(x, z) > LOST_AFTER_M || this.isDeep(...world.streamer.localFromWorld(x, z));
  }

  /** Saves the positions of a following horse and wagon to the record. */
  #saveToRecord(): void {
    const { record, transport } = this.host;
    const horse = this.#horse?.creature;
    if (horse && record.HorseMode === 'FollowingPlayer') {
      [record.HorseWorldX, record.HorseWorldZ] = this.toWorld(horse.feet[0], horse.feet[2]);
      [record.HorseHeadingX, record.HorseHeadingZ] = [Math.sin(horse.yaw), Math.cos(horse.yaw)];
    }
    const place = this.wagonPlace;
    if (!place || (transport !== 'Cart' && record.Mode === 'Deployed')) return;
    [record.WorldX, record.WorldZ] = [place.x, place.z];
    [record.HeadingX, record.HeadingZ] = [Math.sin(place.yaw), Math.cos(place.yaw)];
  }

  async #showHorse(): Promise<void> {
    const { world, host } = this;
    const { stage } = world.controller.scene;
    const life = new Lifetime();
    this.#horseLife = life;
    // If the body files change during loading, the next check rebuilds the horse.
    const { generation } = world.wardrobe;
    const shown = await addHorse(stage, world.wardrobe, life, () => this.#horsePlace());
    if (!shown) return;
    const thing: Thing = {
      kind: 'creature',
      position: [...shown.creature.feet],
      radius: 0.8,
      height: 1.8,
      solid: null,
      reach: USE_REACH,
      name: () => t('ride.yourHorse'),
      use: () => host.useHorse(),
    };
    stage.things.add(thing);
    this.#horse = { ...shown, thing, generation };
    life.onEnd(() => {
      this.#horse = null;
      stage.things.remove(thing);
    });
  }

  #horsePlace(): { readonly feet: MutableVec3; readonly yaw: number } {
    const { world, host } = this;
    const { record } = host;
    const hitched = record.HorseMode === 'HitchedToWagon';
    const [hx, hz] = hitched
      ? [record.HeadingX, record.HeadingZ]
      : [record.HorseHeadingX, record.HorseHeadingZ];
    const [lx, lz] = hitched
      ? world.streamer.localFromWorld(record.WorldX, record.WorldZ)
      : world.streamer.localFromWorld(record.HorseWorldX, record.HorseWorldZ);
    const ahead = hitched ? POLE : 0;
    const [x, z] = [lx + hx * ahead, lz + hz * ahead];
    return { feet: [x, roadHeight(world, x, z), z], yaw: Math.atan2(hx, hz) };
  }

  #releaseHorse(): void {
    this.#horseLife?.end();
    this.#horseLife = null;
  }

  async #showWagon(): Promise<void> {
    const { world, host } = this;
    const { stage } = world.controller.scene;
    const { art } = stage;
    if (art.data.mesh(WAGON_MODELS.wagon).indices.length === 0) return;
    const swaps = retextureSets('cart', { o: host.cover }, false);
    const life = new Lifetime();
    this.#wagonLife = life;
    await art.prepareModels(Object.values(WAGON_MODELS), swaps?.values());
    if (life.over) return;
    const body = new WagonBody(art, (x, z) => roadHeight(world, x, z), swaps);
    const { record, transport } = host;
    if (transport === 'Cart') {
      const { yaw } = world.control.camera;
      const [x, , z] = world.body.pos;
      body.stand(x - Math.sin(yaw) * POLE, z - Math.cos(yaw) * POLE, yaw);
    } else {
      const [x, z] = world.streamer.localFromWorld(record.WorldX, record.WorldZ);
      body.stand(x, z, Math.atan2(record.HeadingX, record.HeadingZ));
    }
    const thing: Thing = {
      kind: 'loot',
      position: [...body.position],
      radius: 1.1,
      height: 1.9,
      solid: null,
      reach: USE_REACH,
      name: () => (host.transport === 'Cart' ? null : t('ride.yourWagon')),
      use: () => host.useWagon(),
    };
    stage.things.add(thing);
    this.#wagon = { body, thing };
    life.onEnd(world.origin.register(body), () => {
      this.#wagon = null;
      stage.things.remove(thing);
      body.release();
    });
  }

  #releaseWagon(): void {
    this.#wagonLife?.end();
    this.#wagonLife = null;
  }

  hide(): void {
    this.#releaseHorse();
    this.#releaseWagon();
    this.#untilSync = 0;
  }

  // --- Movement

  /** Follows at a distance; keeps away from fights. */
  #comeAlong(horse: Creature, seconds: number): void {
    const { world, host } = this;
    const { pos } = world.body;
    const { avoidsCombat, distance } = host.wishes;
    const [dx, dz] = [pos[0] - horse.feet[0], pos[2] - horse.feet[2]];
    const away = Math.hypot(dx, dz);
    if (away > LOST_AFTER_M) {
      // `#sync` takes it aboard.
      if (this.isDeep(pos[0], pos[2])) return;
      this.#place(horse, pos[0] - (dx / away) * distance, pos[2] - (dz / away) * distance);
      return;
    }
    const flees = avoidsCombat && world.combat.inBattle() && away < FIGHT_DISTANCE_M;
    const short = flees ? FIGHT_DISTANCE_M - away : away - distance;
    const speed = clamp(short * 1.4, 0, MAX_SPEED);
    const walks = speed > 0.5;
    if (horse.figure) horse.figure.pose = walks ? 'walk' : 'stand';
    if (!walks) return;
    const wished = flees ? Math.atan2(-dx, -dz) : Math.atan2(dx, dz);
    const yaw = this.#wayAround(horse, wished);
    if (yaw === null) return;
    const step = speed * Math.min(seconds, 0.1);
    const [fromX, , fromZ] = horse.feet;
    const [x, z] = [fromX + Math.sin(yaw) * step, fromZ + Math.cos(yaw) * step];
    // It waits at the shore while the player is on the water, and comes once they are across.
    if (this.isDeep(x, z) && !this.isDeep(fromX, fromZ) && this.isDeep(pos[0], pos[2])) {
      if (horse.figure) horse.figure.pose = 'stand';
      return;
    }
    horse.yaw = yaw;
    this.#pace = speed;
    this.#place(horse, x, z);
  }

  /** Whether it would stand in deep water. */
  isDeep(x: number, z: number): boolean {
    return isDeepAt(this.world, x, z);
  }

  #wayAround({ feet: [x, y, z] }: Creature, wished: number): number | null {
    const { collider } = this.world.controller.scene.stage;
    const free = DETOURS.find((turn) => {
      const yaw = wished + turn;
      return collider.raycast([x, y + 1, z], [Math.sin(yaw), 0, Math.cos(yaw)], 2) === Infinity;
    });
    return free === undefined ? null : wished + free;
  }

  #place({ feet }: Creature, x: number, z: number): void {
    feet[0] = x;
    feet[1] = roadHeight(this.world, x, z);
    feet[2] = z;
    const thing = this.#horse?.thing.position;
    if (thing) [thing[0], thing[1], thing[2]] = feet;
  }

  /** Pulls the wagon behind its driver or horse. Returns the metres. */
  #roll(): number {
    const wagon = this.#wagon;
    if (!wagon) return 0;
    const { world, host } = this;
    const horse = this.#horse?.creature;
    const driven = host.transport === 'Cart';
    const pulled = host.record.HorseMode === 'HitchedToWagon' && follows(host.record) && horse;
    if (!driven && !pulled) return 0;
    const [x, , z] = driven ? world.body.pos : horse!.feet;
    const metres = wagon.body.pull(x, z);
    const { position } = wagon.body;
    [wagon.thing.position[0], wagon.thing.position[1], wagon.thing.position[2]] = position;
    this.#rolled += metres;
    if (this.#rolled > ROLL_SOUND_M) {
      this.#rolled = 0;
      world.playAt(SOUND.WagonRoll, position, 0.6, 40);
    }
    return metres;
  }

  draw(): void {
    if (!this.#wagon) return;
    const { record, transport } = this.host;
    const horse = this.#horse?.creature;
    const hitched = transport === 'Foot' && record.HorseMode === 'HitchedToWagon' && horse;
    this.#wagon.body.draw(hitched ? horse : null);
  }
}
