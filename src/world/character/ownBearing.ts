/** What the player's body is doing now: for their own figure, and for other players. */

import { hasOwnModel } from '../../assets/tarnwick/ownTarnAssets';
import { type Footing, heldLike } from '../../core/codes/players';
import { STAND_HEIGHT } from '../../player/bodySizes';
import type { PlayerMotor } from '../../player/playerMotor';
import type { ItemRecord } from '../../rules/items/item';
import { templateOf } from '../../rules/items/templates';
import { MOVE_LOOKS, MOVES, type Move } from '../../rules/online/frames';
import { layerOf } from '../../rules/online/wornLook';
import { type BodyState, newBodyState } from '../../scenes/people/bodyRig';
import type { Fights } from '../fights/fights';
import type { Uses } from '../uses';
import { isSneaking } from './sneaking';

/**
 * Metres per second, up or down, that count as falling. Slower without ground under the feet: something
 * carries the player.
 */
const FALLING_SPEED = 0.6;
/** Fraction of the standing height below which a carried player is shown sitting. */
const SEATED_HEIGHT = 0.85;
/** Seconds for which the body shows that it was hit. */
const HURT_SHOWN_S = 0.4;
/** Metres per second above which the body walks. */
export const WALKING_SPEED = 0.4;
/** Fractions of an attack animation at which the arm is lifted, the blow lands, and a bow is drawn. */
const [LIFTED, STRUCK, DRAWN] = [0.25, 0.44, 0.58];

/** In these cases other players see the legs' move, even if the arms do something. */
const HANDS_TAKEN: ReadonlySet<Footing> = new Set(['wall', 'seat', 'down']);

/** Whether somebody who is carried sits, as in a small boat. */
export const sitsLow = ({ height, crouching }: Pick<PlayerMotor, 'height' | 'crouching'>): boolean =>
  height < STAND_HEIGHT * SEATED_HEIGHT && !crouching;

export class OwnBearing {
  readonly now: BodyState = newBodyState();
  #sinceHurt = Infinity;
  /** The last weapon that was looked up, to avoid a lookup per frame. */
  #held: ItemRecord | null = null;
  readonly #undo: () => void;

  constructor(
    private readonly world: Uses<'body' | 'control' | 'hands' | 'mount' | 'player'>,
    private readonly fights: Fights,
  ) {
    this.#undo = fights.struck.on((lost) => {
      if (lost > 0) this.#sinceHurt = 0;
    });
  }

  /** Once per frame. The caller sets the yaw. */
  update(seconds: number): void {
    const { now } = this;
    const { body, control } = this.world;
    this.#sinceHurt += seconds;
    now.footing = this.#footing();
    now.crouches = isSneaking(this.world);
    for (const axis of [0, 1, 2] as const) now.velocity[axis] = body.velocity[axis];
    now.lookYaw = control.camera.yaw;
    now.lookPitch = control.camera.pitch;
    this.#readArms();
    const { held, worn } = this.fights.weapon.rig.lamp;
    const light = templateOf(worn ?? held?.template ?? -1)?.name ?? '';
    now.light = hasOwnModel(light) ? light : null;
    now.lightAtBelt = worn !== null;
  }

  #footing(): Footing {
    const { body, control, mount, player } = this.world;
    if (player.health <= 0) return 'down';
    if (mount.rides()) return 'saddle';
    if (control.sitter.seatPose()) return 'seat';
    if (control.climber.grip || control.climber.move) return 'wall';
    if (body.isPlayerSwimming) return 'water';
    if (body.grounded || body.levitating) return 'ground';
    if (Math.abs(body.velocity[1]) > FALLING_SPEED || this.now.footing === 'air') return 'air';
    return sitsLow(body) ? 'seat' : 'ground';
  }

  #readArms(): void {
    const { now } = this;
    const { arm, guarding } = this.fights.weapon;
    const { weapon, phase, share } = arm;
    if (weapon !== this.#held) {
      this.#held = weapon;
      const layer = layerOf(weapon);
      now.weapon = layer && heldLike(layer);
    }
    now.arms = phase === 'casting' ? 'cast' : 'attack';
    const struck = now.weapon === 'bow' ? DRAWN : STRUCK;
    if (phase === 'casting') now.done = share;
    else if (phase === 'drawing') now.done = share * DRAWN;
    else if (phase === 'lifting') now.done = share * LIFTED;
    else if (phase === 'striking') now.done = LIFTED + share * (STRUCK - LIFTED);
    else if (phase === 'returning') now.done = struck + share * (1 - struck);
    else {
      now.done = null;
      const rests = phase === 'sheathed' ? 'rest' : guarding ? 'block' : 'ready';
      now.arms = this.#sinceHurt < HURT_SHOWN_S ? 'hurt' : rests;
    }
  }

  /** The single move that is sent to other players. */
  get move(): Move {
    const { footing, arms, velocity, crouches } = this.now;
    const ofLegs =
      footing === 'ground' ? undefined : MOVES.find((move) => MOVE_LOOKS[move].footing === footing);
    const ofArms = arms === 'rest' ? undefined : MOVES.find((move) => MOVE_LOOKS[move].arms === arms);
    const known = HANDS_TAKEN.has(footing) ? ofLegs : (ofArms ?? ofLegs);
    if (known) return known;
    if (this.world.hands.atWork()) return 'gather';
    if (crouches && footing === 'ground') return 'sneak';
    return Math.hypot(velocity[0], velocity[2]) > WALKING_SPEED ? 'walk' : 'stand';
  }

  end(): void {
    this.#undo();
  }
}
