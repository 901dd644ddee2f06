/** Casting a net: adds a usable thing to the water in front of the player, on a bank, a quay or a deck. */

import { GROUND } from '../../core/codes/ground';
import { facing, type MutableVec3 } from '../../core/units';
import { catchOf } from '../../rules/crafts/catches';
import { GentleHold } from '../../rules/crafts/minigames/gentle';
import { Net } from '../../rules/crafts/minigames/net';
import { gatherXp, hasTool } from '../../rules/crafts/nodes';
import { rankIn } from '../../rules/crafts/professions';
import { type Thing, USE_REACH } from '../../scenes/things';
import { readSetting } from '../../systems/settings/settings';
import { t } from '../../text/textManager';
import { hudText } from '../../ui/notify';
import { isSeaWater, surfaceAt } from '../openGround';
import type { WorldRuntime } from '../worldRuntime';
import type { Work } from './work';

/** Minimum water depth in metres when wading. */
const MIN_DEPTH_M = 0.25;
const AHEAD_M = 2.4;
/** Greatest height in metres above the water from which a net can be cast. */
const MAX_HEIGHT_M = 4.5;
const THING_HEIGHT_M = 4;
/** Metres that the usable area rises above the surface, so that the player can aim at it from above. */
const AIM_MARGIN_M = 0.5;
const CHECK_INTERVAL_S = 0.3;

export class Fishing {
  readonly #water: Thing;
  #removeThing: (() => void) | null = null;
  #untilCheck = 0;
  /** Height of the water below a bank or deck. Null while wading or without water. */
  #level: number | null = null;
  readonly #undo: (() => void)[];

  constructor(
    private readonly world: WorldRuntime,
    private readonly work: Work,
  ) {
    const position: MutableVec3 = [0, 0, 0];
    this.#water = {
      kind: 'thing',
      position,
      radius: 0.9,
      height: THING_HEIGHT_M,
      solid: null,
      reach: AHEAD_M + MAX_HEIGHT_M,
      name: () => t('prof.cast'),
      use: () => this.#cast(),
    };
    work.registerToolUse('fishing', () => {
      if (!this.#removeThing) return null;
      this.#cast();
      return t('prof.cast');
    });
    this.#undo = [
      world.played.on((seconds) => this.#update(seconds)),
      world.controller.left.on(() => this.#leave()),
      world.departing.on(() => this.#leave()),
    ];
  }

  #update(seconds: number): void {
    const { body, control, controller, player, hands, combat, sky } = this.world;
    this.#untilCheck -= seconds;
    if (this.#removeThing) {
      const [east, , north] = facing(control.camera.yaw);
      const { position } = this.#water;
      position[0] = body.pos[0] + east * AHEAD_M;
      position[1] = this.#level === null ? body.pos[1] - 1 : this.#level + AIM_MARGIN_M - THING_HEIGHT_M;
      position[2] = body.pos[2] + north * AHEAD_M;
    }
    if (this.#untilCheck > 0) return;
    this.#untilCheck = CHECK_INTERVAL_S;
    this.#leave();
    const isFree = !sky.environment.submerged && !hands.atWork() && !combat.inBattle() && !hands.keysTaken;
    const hasNet = isFree && hasTool(player, 'Fishing-Net') && !this.#seesAnother();
    const wades = hasNet && this.#standsInWater();
    this.#level = hasNet && !wades ? this.#waterBelow() : null;
    if (wades || this.#level !== null) this.#removeThing = controller.scene.stage.things.add(this.#water);
  }

  /** Whether the player looks at something else within reach. The water is nearer than most boats and chests. */
  #seesAnother(): boolean {
    const aim = this.world.lookedAt();
    return aim !== null && aim.distance <= Math.max(USE_REACH, aim.thing.reach);
  }

  #standsInWater(): boolean {
    const { body, controller } = this.world;
    const [x, y, z] = body.pos;
    const surface = controller.scene.waterAt(x, z);
    const isInRiver = controller.mode === 'exterior' && surfaceAt(this.world, x, z) === GROUND.Water;
    return isInRiver || (surface !== null && surface > y + MIN_DEPTH_M);
  }

  /** Height of the water in front of the player, if nothing is in between. Otherwise null. */
  #waterBelow(): number | null {
    const { body, control, controller } = this.world;
    const [east, , north] = facing(control.camera.yaw);
    const [x, y, z] = [body.pos[0] + east * AHEAD_M, body.pos[1] + 1, body.pos[2] + north * AHEAD_M];
    const level = controller.scene.waterAt(x, z);
    if (level === null || y <= level || y > level + MAX_HEIGHT_M) return null;
    const { collider } = controller.scene.stage;
    return collider.raycast([x, y, z], [0, -1, 0], y - level) >= y - level ? level : null;
  }

  #leave(): void {
    this.#removeThing?.();
    this.#removeThing = null;
  }

  #cast(): void {
    const { world, work } = this;
    const atSea = isSeaWater(world, this.#level ?? world.body.pos[1]);
    this.#leave();
    work.gathering.begin({
      hand: readSetting('Gameplay', 'GentleHands')
        ? new GentleHold({ first: 'hold.hold', meanwhile: 'fish.wait' })
        : new Net(Math.random, false, work.gathering.splash),
      at: [...world.body.pos],
      up: 1,
      done: (end) => {
        if (end === 'spoilt') hudText(t('prof.netEmpty'));
        else {
          const found = catchOf(atSea, work.handOf('fishing', 1, end === 'clean'), Math.random);
          work.gain('fishing', found, gatherXp(rankIn(work.record.practice, 'fishing'), end === 'clean'));
        }
      },
    });
  }

  end(): void {
    this.#leave();
    for (const undo of this.#undo) undo();
  }
}
