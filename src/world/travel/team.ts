/**
 * The player's horse and wagon as one meets them in the open: they stand where the record has them, come along when they
 * are told to, and the wagon rolls after whoever pulls it.
 */

import { FOE } from '../../core/codes/foes';
import { SOUND } from '../../core/codes/sounds';
import { foeArchive } from '../../core/codes/textures';
import { Lifetime } from '../../core/lifetime';
import { clamp } from '../../core/maths/scalar';
import { mapPixelAt, mapPixelOrigin, unitsFromMetres } from '../../core/units';
import { hasWagon } from '../../rules/items/carry';
import { retextureSets } from '../../rules/property/retextureSets';
import { follows, type HorseWagonRecord, hasHorse, type Transport } from '../../rules/property/transport';
import { WAGON_MODELS } from '../../rules/travel/wagonModels';
import { POLE, WagonBody } from '../../scenes/exterior/wagonBody';
import type { Creature } from '../../scenes/people/creatures';
import type { RoundHorse } from '../../scenes/people/horseRig';
import { type Thing, USE_REACH } from '../../scenes/things';
import { readSetting } from '../../systems/settings/settings';
import { t } from '../../text/textManager';
import type { WorldRuntime } from '../worldRuntime';
import type { TransportWishes } from './transportWishes';

/** Metres a second of a horse that comes along, and the way at which it gives up walking and is simply there. */
const FASTEST = 9;
const LOST = 90;
/** A fight is far enough away from here. */
const OUT_OF_IT = 22;
/** Ways around what stands before it, in radians. */
const DETOURS = [0, 0.5, -0.5, 1, -1, 1.6, -1.6] as const;
/** Metres that a wagon needs to each side of its middle, and the height at which walls are felt for. */
const [BREADTH, BREAST] = [1.3, 0.9];
/** Where room is looked for around the player: first at the right and the left. */
const ASIDE = [0.5, -0.5, 0.25, -0.25, 0.75, -0.75, 1, 0].map((turns) => turns * Math.PI);
/** Seconds between two looks at whether both still stand there. */
const LOOK_EVERY = 0.5;
const ROLLS_EVERY = 6;

interface Standing {
  readonly creature: Creature;
  readonly thing: Thing;
  /** In place of its picture, where there are bodies in the round. */
  readonly round: RoundHorse | null;
  /** Of the files that bodies are made of. */
  readonly generation: number;
}

export interface TeamHost {
  readonly record: HorseWagonRecord;
  readonly transport: Transport;
  readonly wishes: TransportWishes;
  /** The colour of the wagon's cover; empty for plain canvas. */
  readonly cover: string;
  useHorse(): void;
  useWagon(): void;
}

export class Team {
  #horse: Standing | null = null;
  #wagon: { readonly body: WagonBody; readonly thing: Thing } | null = null;
  /** While each of them stands or is loading. */
  #horseLife: Lifetime | null = null;
  #wagonLife: Lifetime | null = null;
  /** Metres a second at which the horse goes by itself. */
  #pace = 0;
  #untilLook = 0;
  #rolled = 0;

  constructor(
    private readonly world: WorldRuntime,
    private readonly host: TeamHost,
  ) {
    world.events.seeksObstacles.on((to) => {
      // Whoever drives it sits on it.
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

  #isNear(x: number, z: number): boolean {
    const { x: px, y: py } = mapPixelAt(x, z);
    const here = this.world.streamer.current;
    return Math.abs(px - here.x) <= 1 && Math.abs(py - here.y) <= 1;
  }

  /** Metres from the player, or from the door that they went through, to a place of the record. */
  away(x: number, z: number): number {
    const [px, , pz] = this.world.controller.outsidePosition;
    const [lx, lz] = this.world.streamer.localFromWorld(x, z);
    return Math.hypot(lx - px, lz - pz);
  }

  /** Metres to the horse that stands or walks here; null while none does. */
  get horseAway(): number | null {
    const feet = this.#horse?.creature.feet;
    const { pos } = this.world.body;
    return feet ? Math.hypot(feet[0] - pos[0], feet[2] - pos[2]) : null;
  }

  /** Where the wagon is now, for whoever leaves it standing. */
  get wagonPlace(): { readonly x: number; readonly z: number; readonly yaw: number } | null {
    const body = this.#wagon?.body;
    if (!body) return null;
    const [x, z] = this.toWorld(body.position[0], body.position[2]);
    return { x, z, yaw: body.yaw };
  }

  /** Where a horse with its wagon has room around the player; null among so many walls that there is none. */
  roomNear(yaw: number): { readonly x: number; readonly z: number; readonly yaw: number } | null {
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

  /** Nothing stands where the wagon would, nor between it and the player, nor where its horse would. */
  #hasRoom(x: number, z: number, yaw: number): boolean {
    const { world } = this;
    const { collider } = world.controller.scene.stage;
    const [px, , pz] = world.body.pos;
    const y = world.groundHeight(x, z) + BREAST;
    const isFree = (fromX: number, fromZ: number, turn: number, metres: number) =>
      collider.raycast([fromX, y, fromZ], [Math.sin(turn), 0, Math.cos(turn)], metres) === Infinity;
    const [hx, hz] = [x + Math.sin(yaw) * POLE, z + Math.cos(yaw) * POLE];
    const isInPlayersWay = Math.hypot(hx - px, hz - pz) < BREADTH;
    if (isInPlayersWay || !isFree(x, z, Math.atan2(px - x, pz - z), Math.hypot(px - x, pz - z))) return false;
    if (!isFree(x, z, yaw, POLE + BREADTH) || !isFree(x, z, yaw + Math.PI, BREADTH * 1.5)) return false;
    return [Math.PI / 2, -Math.PI / 2].every(
      (turn) =>
        isFree(x, z, yaw + turn, BREADTH) &&
        isFree(hx, hz, yaw + turn, BREADTH) &&
        isFree(x - Math.sin(yaw) * BREADTH, z - Math.cos(yaw) * BREADTH, yaw + turn, BREADTH),
    );
  }

  // --- Who is there

  update(seconds: number): number {
    this.#untilLook -= seconds;
    if (this.#untilLook <= 0) {
      this.#untilLook = LOOK_EVERY;
      this.#look();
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

  /** Puts up and takes down what the record asks for. */
  #look(): void {
    const { world, host } = this;
    const { record, transport, wishes } = host;
    const { player, controller } = world;
    const outside = controller.mode === 'exterior' && !world.changing;
    const hitched = record.HorseMode === 'HitchedToWagon';
    const apart = record.HorseMode !== 'WithPlayer';
    const [x, z] = hitched ? [record.WorldX, record.WorldZ] : [record.HorseWorldX, record.HorseWorldZ];
    const wantsHorse =
      outside &&
      transport === 'Foot' &&
      apart &&
      hasHorse(player) &&
      wishes.persistence &&
      this.#isNear(x, z);
    const isOutworn = this.#horse !== null && this.#horse.generation !== world.wardrobe.generation;
    if (!wantsHorse || isOutworn) this.#releaseHorse();
    else if (!this.#horseLife) void this.#putUpHorse();
    const stands = record.Mode === 'Deployed' || (hitched && transport === 'Foot');
    const wantsWagon =
      outside &&
      hasWagon(player) &&
      (transport === 'Cart' ? wishes.showWagon : stands && wishes.persistence) &&
      (transport === 'Cart' || this.#isNear(record.WorldX, record.WorldZ));
    if (!wantsWagon) this.#releaseWagon();
    else if (!this.#wagonLife) void this.#putUpWagon();
    this.#note();
  }

  /** What walks and rolls is remembered where it is. */
  #note(): void {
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

  async #putUpHorse(): Promise<void> {
    const { world, host } = this;
    const { stage } = world.controller.scene;
    const archive = foeArchive(FOE.Horse);
    const life = new Lifetime();
    this.#horseLife = life;
    // If bodies come from other files meanwhile, the next look puts up another horse.
    const { generation } = world.wardrobe;
    await stage.art.showArchives([archive]);
    const round = readSetting('Video', 'BillboardLook') ? null : await world.wardrobe.lead();
    if (life.over) {
      round?.release();
      return;
    }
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
    const y = world.groundHeight(x, z);
    const creature: Creature = {
      kind: 'companion',
      feet: [x, y, z],
      yaw: Math.atan2(hx, hz),
      radius: 0.5,
      height: 1.8,
      figure: stage.art.renderer.createFigure(archive),
      entity: null,
      dead: false,
    };
    const thing: Thing = {
      kind: 'creature',
      position: [x, y, z],
      radius: 0.8,
      height: 1.8,
      solid: null,
      reach: USE_REACH,
      name: () => t('ride.yourHorse'),
      use: () => host.useHorse(),
    };
    stage.creatures.add(creature);
    stage.things.add(thing);
    if (round) {
      round.body.yaw = creature.yaw;
      creature.figure!.visible = false;
    }
    this.#horse = { creature, thing, round, generation };
    life.onEnd(() => {
      this.#horse = null;
      round?.release();
      stage.creatures.remove(creature);
      stage.things.remove(thing);
      creature.figure?.release();
    });
  }

  #releaseHorse(): void {
    this.#horseLife?.end();
    this.#horseLife = null;
  }

  async #putUpWagon(): Promise<void> {
    const { world, host } = this;
    const { stage } = world.controller.scene;
    const { art } = stage;
    if (art.data.mesh(WAGON_MODELS.wagon).indices.length === 0) return;
    const swaps = retextureSets('cart', { o: host.cover }, false);
    const life = new Lifetime();
    this.#wagonLife = life;
    await art.prepareModels(Object.values(WAGON_MODELS), swaps?.values());
    if (life.over) return;
    const body = new WagonBody(art, (x, z) => world.groundHeight(x, z), swaps);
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

  takeDown(): void {
    this.#releaseHorse();
    this.#releaseWagon();
    this.#untilLook = 0;
  }

  // --- How they move

  /** Keeps a little behind the player; in a fight it keeps away from it. */
  #comeAlong(horse: Creature, seconds: number): void {
    const { world, host } = this;
    const { pos } = world.body;
    const { avoidsCombat, distance } = host.wishes;
    const [dx, dz] = [pos[0] - horse.feet[0], pos[2] - horse.feet[2]];
    const away = Math.hypot(dx, dz);
    if (away > LOST) {
      this.#place(horse, pos[0] - (dx / away) * distance, pos[2] - (dz / away) * distance);
      return;
    }
    const flees = avoidsCombat && world.combat.inBattle() && away < OUT_OF_IT;
    const short = flees ? OUT_OF_IT - away : away - distance;
    const speed = clamp(short * 1.4, 0, FASTEST);
    const walks = speed > 0.5;
    if (horse.figure) horse.figure.pose = walks ? 'walk' : 'stand';
    if (!walks) return;
    const wished = flees ? Math.atan2(-dx, -dz) : Math.atan2(dx, dz);
    const yaw = this.#wayAround(horse, wished);
    if (yaw === null) return;
    horse.yaw = yaw;
    this.#pace = speed;
    const step = speed * Math.min(seconds, 0.1);
    this.#place(horse, horse.feet[0] + Math.sin(yaw) * step, horse.feet[2] + Math.cos(yaw) * step);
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
    feet[1] = this.world.groundHeight(x, z);
    feet[2] = z;
    const thing = this.#horse?.thing.position;
    if (thing) [thing[0], thing[1], thing[2]] = feet;
  }

  /** The wagon comes after its driver, or after the horse before it; answers the metres. */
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
    if (this.#rolled > ROLLS_EVERY) {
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
