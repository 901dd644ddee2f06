/** A robbed wagon beside a road, with part of its load. */

import { mat4 } from 'gl-matrix';
import { lwRng } from '../../core/maths/seed';
import type { MutableVec3, Vec3 } from '../../core/units';
import type { Remains } from '../../life/roads/wayfarers';
import type { GroundPlane } from '../../render/types';
import { countAll } from '../../rules/items/stacks';
import { findFor, rollLoot } from '../../rules/loot/lootTables';
import { WAGON_MODELS } from '../../rules/travel/wagonModels';
import type { ItemPile, ItemPiles } from '../../scenes/foes/itemPiles';
import type { Stage } from '../../scenes/stage';
import { t } from '../../text/textManager';
import { hudText } from '../../ui/notify';
import { type Fights, isAmongHouses } from '../fights/fights';
import type { WorldRuntime } from '../worldRuntime';

/**
 * Distances from the player in metres: up to which it is added, at which its message is shown, and beyond
 * which it is removed.
 */
const [ADD_DISTANCE, MESSAGE_DISTANCE, REMOVE_DISTANCE] = [130, 25, 170];
/** Metres from the wagon to its load. */
const LOAD_DISTANCE = 2.6;
/** Roll of the wagon in radians, and metres around its middle where the ground may be lower. */
const [ROLL, GROUND_RADIUS] = [1.45, 1.1];
const SOLID = 'remains';

interface Wreck {
  readonly remains: Remains;
  readonly stage: Stage;
  readonly piles: ItemPiles;
  readonly pile: ItemPile;
  /** Number of things at first. */
  readonly laid: number;
  readonly at: MutableVec3;
  readonly slope: GroundPlane['slope'];
  told: boolean;
}

export class RoadRemains {
  #wreck: Wreck | null = null;
  readonly #matrix = mat4.create();
  readonly #undo: (() => void)[];

  constructor(
    private readonly world: WorldRuntime,
    private readonly fights: Fights,
    /** Called when something was taken: this wagon is not shown again. */
    private readonly searched: (remains: Remains) => void,
  ) {
    this.#undo = [world.drawing.on(() => this.#draw()), world.origin.register(this)];
  }

  /** Call regularly. `corner` is the scene position of the world's south-western corner. */
  update(all: readonly Remains[], corner: Vec3): void {
    const { world } = this;
    const { pos } = world.body;
    const away = (x: number, z: number) => Math.hypot(x - pos[0], z - pos[2]);
    const wreck = this.#wreck;
    if (wreck) {
      const metres = away(wreck.at[0], wreck.at[2]);
      if (metres > REMOVE_DISTANCE || wreck.piles !== this.fights.stage?.piles) this.remove();
      else if (metres < MESSAGE_DISTANCE && !wreck.told) {
        wreck.told = true;
        hudText(t('road.remains.seen'));
      }
      return;
    }
    for (const remains of all) {
      const [x, z] = [corner[0] + remains.x, corner[2] + remains.z];
      const stands =
        away(x, z) < ADD_DISTANCE && world.streamer.isReadyAt(x, z) && !isAmongHouses(world, x, z);
      if (stands) {
        this.#addWreck(remains, x, z);
        return;
      }
    }
  }

  #addWreck(remains: Remains, x: number, z: number): void {
    const { world } = this;
    const { scene } = world.controller;
    const { stage } = scene;
    const piles = this.fights.stage?.piles;
    const { positions, indices } = world.data.mesh(WAGON_MODELS.wagon);
    const [y, beside] = [world.groundHeight(x, z), world.groundHeight(x + LOAD_DISTANCE, z)];
    const water = scene.waterAt(x, z);
    if (!piles || indices.length === 0 || !Number.isFinite(y + beside) || (water !== null && water > y))
      return;
    void stage.art.prepareModels([WAGON_MODELS.wagon]);
    const corner = (east: 1 | -1, north: 1 | -1) =>
      world.groundHeight(x + east * GROUND_RADIUS, z + north * GROUND_RADIUS);
    const [sw, se, nw, ne] = [corner(-1, -1), corner(1, -1), corner(-1, 1), corner(1, 1)];
    const span = 4 * GROUND_RADIUS;
    const slope = [(se + ne - sw - nw) / span, (nw + ne - sw - se) / span] as const;
    const at: MutableVec3 = [x, Math.min(y, sw, se, nw, ne) - lowestOf(positions), z];
    const items = rollLoot('heap', findFor(world.player), lwRng('load', remains.key));
    const pile = piles.seedPile(items, [x + LOAD_DISTANCE, beside, z], {
      key: `${SOLID}:${remains.key}`,
      owner: SOLID,
      label: 'road.remains',
      record: 0,
      unsaved: true,
    });
    this.#wreck = { remains, stage, piles, pile, laid: countAll(items), at, slope, told: false };
    stage.collider.addMesh(SOLID, positions, indices, this.#matrixOf(this.#wreck));
    world.events.laid.emit(pile);
  }

  #matrixOf({ at, remains }: Wreck): Float32Array {
    mat4.fromTranslation(this.#matrix, at);
    mat4.rotateY(this.#matrix, this.#matrix, remains.yaw);
    return mat4.rotateZ(this.#matrix, this.#matrix, ROLL) as Float32Array;
  }

  #draw(): void {
    const wreck = this.#wreck;
    if (!wreck || this.world.controller.inner) return;
    const { art } = wreck.stage;
    const [x, , z] = wreck.at;
    const ground = { point: [x, this.world.groundHeight(x, z), z], slope: wreck.slope } as const;
    art.renderer.drawMesh(art.gpuMesh(WAGON_MODELS.wagon), this.#matrixOf(wreck), { ground });
  }

  offsetOrigin(dx: number, dz: number): void {
    const { at } = this.#wreck ?? {};
    if (!at) return;
    at[0] += dx;
    at[2] += dz;
  }

  /** Reports the wagon as searched if something was taken. Called before it is removed and before saving. */
  reportTaken(): void {
    const wreck = this.#wreck;
    if (wreck && countAll(wreck.pile.items) < wreck.laid) this.searched(wreck.remains);
  }

  remove(): void {
    this.reportTaken();
    const wreck = this.#wreck;
    this.#wreck = null;
    if (!wreck) return;
    wreck.stage.collider.removeBucket(SOLID);
    wreck.piles.removePile(wreck.pile);
  }

  end(): void {
    this.remove();
    for (const undo of this.#undo) undo();
  }
}

/** Metres from a wagon's origin down to its lowest vertex when it lies on its side. */
function lowestOf(positions: ArrayLike<number>): number {
  const [sin, cos] = [Math.sin(ROLL), Math.cos(ROLL)];
  let lowest = 0;
  for (let at = 0; at < positions.length; at += 3)
    lowest = Math.min(lowest, positions[at]! * sin + positions[at + 1]! * cos);
  return lowest;
}
