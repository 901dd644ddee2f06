/** Horse and covered wagon that follow a party of merchants. */

import { FOE } from '../../core/codes/foes';
import { foeArchive } from '../../core/codes/textures';
import type { MutableVec3 } from '../../core/units';
import type { Figure } from '../../render/types';
import { WAGON_MODELS } from '../../rules/travel/wagonModels';
import { type SiteGuard, updateSiteGuardCollider } from '../../scenes/exterior/siteGuard';
import { POLE, WagonBody } from '../../scenes/exterior/wagonBody';
import type { RoadParty } from '../../scenes/foes/roadParty';
import type { Uses } from '../uses';

/** Metres between the last merchant and the horse. */
const LEASH = 2.4;
/**
 * Metres from a standing wagon at which it becomes solid: at least the first, so that the player is not
 * inside it.
 */
const [BESIDE, NEAR] = [3, 15];

/**
 * Goes up with each cart built and does not come back down, so two carts in one session do not
 * share a guard bucket name, even if the first is already released.
 */
let wagons = 0;

/**
 * Play ticks move the horse after the party's last merchant and pull the wagon behind it. Drawing
 * ticks then draw the wagon at the horse's latest feet and yaw and bring its collider up to date.
 */
export class MerchantCart {
  readonly #feet: MutableVec3;
  #yaw: number;
  readonly #guard: SiteGuard;
  #stops = 0;
  readonly #undo: (() => void)[];

  private constructor(
    private readonly world: Uses<'body' | 'controller' | 'drawing' | 'origin' | 'played'>,
    private readonly party: RoadParty,
    private readonly ground: (x: number, z: number) => number,
    private readonly figure: Figure,
    private readonly wagon: WagonBody,
  ) {
    // The assertion holds because load checks party.last after its final await and calls this
    // constructor in the same run.
    const { feet, yaw } = party.last!;
    this.#yaw = yaw;
    // Yaw 0 faces +z. With the merchant at x 10, z 20 the horse starts at x 10, z 17.6, and the
    // wagon stands POLE further back on the same line.
    const [x, z] = [feet[0] - Math.sin(yaw) * LEASH, feet[2] - Math.cos(yaw) * LEASH];
    this.#feet = [x, ground(x, z), z];
    wagon.stand(x - Math.sin(yaw) * POLE, z - Math.cos(yaw) * POLE, yaw);
    this.#poseHorse(false);
    this.#guard = {
      site: (at, player, isIn) => {
        const away = Math.hypot(at[0] - player[0], at[2] - player[2]);
        // At 2 m this is true only if isIn already holds, at 10 m in either case, and at 15 m in
        // neither.
        return away < NEAR && (isIn || away > BESIDE);
      },
      at: wagon.position,
      colAt: null,
      guard: null,
      guardBucket: `merchants ${wagons++}`,
      matrix: wagon.matrix,
    };
    this.#undo = [
      world.origin.register({ offsetOrigin: (dx, dz) => this.#shift(dx, dz) }),
      world.played.on(() => this.#follow()),
      world.drawing.on(() => {
        wagon.draw({ feet: this.#feet, yaw: this.#yaw });
        this.#updateCollider();
      }),
    ];
  }

  /** Null if the data folder has no wagon model, or the party is gone before everything is loaded. */
  static async load(
    world: Uses<'body' | 'controller' | 'drawing' | 'origin' | 'played'>,
    party: RoadParty,
    ground: (x: number, z: number) => number,
  ): Promise<MerchantCart | null> {
    const { art } = world.controller.scene.stage;
    const archive = foeArchive(FOE.Horse);
    if (art.data.mesh(WAGON_MODELS.wagon).indices.length === 0) return null;
    await Promise.all([art.showArchives([archive]), art.prepareModels(Object.values(WAGON_MODELS))]);
    // The party can end during the loading above. Checking before createFigure means no figure is
    // made that nobody would release.
    if (party.stage.life.over || !party.last) return null;
    const figure = art.renderer.createFigure(archive);
    return new MerchantCart(world, party, ground, figure, new WagonBody(art, ground, null));
  }

  #follow(): void {
    // Once the party is gone, it stays where it is.
    const { feet } = this.party.last ?? { feet: this.#feet };
    // Without a last merchant both differences are 0, so step becomes -2.4 and the horse stands.
    const [east, north] = [feet[0] - this.#feet[0], feet[2] - this.#feet[2]];
    // With the merchant 3 m east and 4 m north, the distance is 5 and step 2.6. The horse moves
    // 1.56 east and 2.08 north, which leaves exactly the leash.
    const step = Math.hypot(east, north) - LEASH;
    // The party stands still or turns round, so the horse waits.
    if (step < 0.01) {
      this.#poseHorse(false);
      // The first tick of a stop takes a new number and later ticks keep it. Moving on clears it,
      // so each stop has its own.
      this.#guard.colAt ??= ++this.#stops;
      return;
    }
    this.#guard.colAt = null;
    this.#yaw = Math.atan2(east, north);
    this.#feet[0] += Math.sin(this.#yaw) * step;
    this.#feet[2] += Math.cos(this.#yaw) * step;
    this.#feet[1] = this.ground(this.#feet[0], this.#feet[2]);
    this.wagon.pull(this.#feet[0], this.#feet[2]);
    this.#poseHorse(true);
  }

  #updateCollider(): void {
    const { art, collider } = this.party.stage.stage;
    updateSiteGuardCollider(this.#guard, this.world.body.pos, collider, art.data.mesh(WAGON_MODELS.wagon));
  }

  #poseHorse(walks: boolean): void {
    [this.figure.position[0], this.figure.position[1], this.figure.position[2]] = this.#feet;
    this.figure.yaw = this.#yaw;
    this.figure.pose = walks ? 'walk' : 'stand';
  }

  #shift(dx: number, dz: number): void {
    this.#feet[0] += dx;
    this.#feet[2] += dz;
    this.wagon.offsetOrigin(dx, dz);
  }

  release(): void {
    // Listeners go first, so that no later tick draws or moves a released wagon. The collider is
    // updated once more without a stop number while the wagon still exists.
    for (const undo of this.#undo) undo();
    this.#guard.colAt = null;
    this.#updateCollider();
    this.figure.release();
    this.wagon.release();
  }
}
