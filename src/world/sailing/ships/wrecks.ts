/** Sinking ships, the crates that they leave, and smoke of burning ships. */

import * as v from 'valibot';
import { DECOR_ARCHIVE } from '../../../core/codes/textures';
import { amount, type Value, whole } from '../../../core/schema';
import { GOODS, stow } from '../../../life/sea/goods';
import type { BillboardBatch } from '../../../render/types';
import { EFFECT } from '../../../scenes/foes/bursts';
import type { Thing } from '../../../scenes/things';
import { t } from '../../../text/textManager';
import { hudText } from '../../../ui/notify';
import type { Uses } from '../../uses';
import type { Boat } from '../boat';
import type { Fleet } from '../fleet';
import { goodName } from '../harbour/privateerDesk';

/** Seconds that a ship takes to sink, and her speed of sinking in m/s. */
const SINKING_S = 14;
const SINK_SPEED = 0.55;
/** Seconds between puffs of smoke. */
const SMOKE_INTERVAL_S = 0.5;
/**
 * Most crates per wreck, the distance in metres from which they can be picked up, and the seconds that they
 * float.
 */
const [MAX_CRATES, CRATE_REACH, CRATE_LIFETIME_S] = [4, 10, 240];
/** Records in the decor archive, with their sizes in metres. */
const CRATE_SPRITES = [
  { record: 0, size: { w: 0.64, h: 1.28 } },
  { record: 1, size: { w: 1.56, h: 0.9 } },
] as const;

export const SAVED_CRATE = v.object({
  good: v.picklist(GOODS.map(({ name }) => name)),
  pieces: whole(1, 100_000),
  x: v.number(),
  z: v.number(),
  /** Seconds until it goes down. */
  left: amount(CRATE_LIFETIME_S),
});
type SavedCrate = Value<typeof SAVED_CRATE>;

interface Crate extends SavedCrate {
  readonly thing: Thing;
  readonly batch: BillboardBatch;
  /** Takes the thing out of its scene. */
  readonly remove: () => void;
}

export class Wrecks {
  readonly #sinking = new Map<Boat, number>();
  readonly #crates: Crate[] = [];
  #sincePuff = 0;

  constructor(
    private readonly world: Uses<'controller' | 'renderer'>,
    private readonly fleet: Fleet,
  ) {
    void world.controller.scene.stage.art.showArchives([DECOR_ARCHIVE]);
  }

  isSinking(boat: Boat): boolean {
    return this.#sinking.has(boat);
  }

  /** Lets a ship sink where she is. Half of some of her goods drift up in crates. */
  sink(boat: Boat): void {
    if (this.#sinking.has(boat)) return;
    this.#sinking.set(boat, 0);
    boat.motion.speed = 0;
    // The crew leaves in lifeboats.
    boat.crew = 0;
    for (const [number, [good, pieces]] of Object.entries(boat.hold).slice(0, MAX_CRATES).entries()) {
      const angle = boat.motion.yaw + number * 1.7;
      const away = boat.hull.beam + 2 + number;
      this.float({
        good,
        pieces: Math.max(1, Math.floor(pieces / 2)),
        x: boat.x + Math.sin(angle) * away,
        z: boat.z + Math.cos(angle) * away,
        left: CRATE_LIFETIME_S,
      });
    }
  }

  get crates(): readonly SavedCrate[] {
    return this.#crates.map(({ good, pieces, x, z, left }) => ({ good, pieces, x, z, left }));
  }

  float(saved: SavedCrate): void {
    const { good, pieces, x, z } = saved;
    const { record, size } = CRATE_SPRITES[this.#crates.length % CRATE_SPRITES.length]!;
    const at = this.fleet.scenePoint(x, -size.h / 3, z, [0, 0, 0]);
    const batch = this.world.renderer.createBillboardBatch(DECOR_ARCHIVE, record, size, [at]);
    const thing: Thing = {
      kind: 'loot',
      position: at,
      radius: 0.7,
      height: 1,
      solid: null,
      reach: CRATE_REACH,
      name: () => t('sea.flotsam', { pieces, good: goodName(good) }),
      use: () => {
        const into = this.fleet.playersBoat();
        if (!into) {
          hudText(t('sea.flotsam.noBoat'));
          return;
        }
        stow(into.hold, good, pieces);
        crate.left = 0;
        hudText(t('sea.flotsam.taken', { pieces, good: goodName(good) }));
      },
    };
    const remove = this.world.controller.scene.stage.things.add(thing);
    const crate: Crate = { ...saved, thing, batch, remove };
    this.#crates.push(crate);
  }

  /** Returns the boats that have sunk completely. */
  update(seconds: number): readonly Boat[] {
    const gone: Boat[] = [];
    for (const [boat, since] of this.#sinking) {
      boat.sunk += SINK_SPEED * seconds;
      boat.motion.heel += 0.03 * seconds;
      this.#sinking.set(boat, since + seconds);
      if (since < SINKING_S) continue;
      this.#sinking.delete(boat);
      gone.push(boat);
    }
    for (const crate of [...this.#crates]) this.#updateCrate(crate, seconds);
    this.#smoke(seconds);
    return gone;
  }

  #updateCrate(crate: Crate, seconds: number): void {
    const { thing, batch, x, z } = crate;
    const { renderer } = this.world;
    crate.left -= seconds;
    if (crate.left > 0) {
      const rises = Math.sin(renderer.waveSeconds * 1.3 + x) * 0.12 - 0.3;
      this.fleet.scenePoint(x, rises, z, thing.position);
      this.fleet.scenePoint(x, rises, z, batch.positions[0]!);
      return;
    }
    crate.remove();
    batch.release();
    this.#crates.splice(this.#crates.indexOf(crate), 1);
  }

  /** Burning ships can be seen from afar. */
  #smoke(seconds: number): void {
    this.#sincePuff += seconds;
    if (this.#sincePuff < SMOKE_INTERVAL_S) return;
    this.#sincePuff = 0;
    for (const boat of this.fleet.inSight()) {
      const { fire } = boat.condition;
      if (fire <= 0) continue;
      const along = (Math.random() - 0.5) * boat.hull.length * 0.6;
      const at = this.fleet.pointOf(boat, [0, boat.hull.deck[1] + 1, along], [0, 0, 0]);
      this.fleet.bursts.show(EFFECT.smoke, at, 2 + fire * 5);
      if (Math.random() < fire * 2) this.fleet.bursts.show(EFFECT.burst, at, 1 + fire * 2);
    }
  }

  clear(): void {
    for (const boat of this.#sinking.keys()) this.fleet.removeStranger(boat);
    this.#sinking.clear();
    for (const crate of this.#crates) crate.left = 0;
    for (const crate of [...this.#crates]) this.#updateCrate(crate, 0);
  }
}
