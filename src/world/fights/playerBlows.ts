/** What the player's melee attacks and arrows hit: a foe, another player, a bystander or a wall. */

import type { Fighter } from '../../combat/battlefield';
import type { EnemyAI } from '../../combat/foes/enemyAI';
import { hasLineOfSight } from '../../combat/foes/enemySenses';
import { yawOf } from '../../combat/foes/enemySteering';
import { meetsBody } from '../../combat/missiles';
import type { PlayerArm } from '../../combat/weapon/playerArm';
import { missVfxPosition, type WeaponRig } from '../../combat/weapon/weaponRig';
import { SOUND } from '../../core/codes/sounds';
import { pointAlong, shiftPoint } from '../../core/maths/points';
import { yawBetween } from '../../core/maths/scalar';
import type { MutableVec3, Vec3 } from '../../core/units';
import { statureOf } from '../../rules/character/races';
import type { Swing } from '../../rules/combat/blow';
import { isAtSwingHeight, meleeHitConnects, weaponReach } from '../../rules/combat/knockback';
import type { SpellRecord } from '../../rules/entity';
import { isArrow } from '../../rules/items/condition';
import type { ItemRecord } from '../../rules/items/item';
import { takeFromList } from '../../rules/items/stacks';
import { EFFECT } from '../../scenes/foes/bursts';
import type { Creature } from '../../scenes/people/creatures';
import { getPref } from '../../systems/settings/uiPrefs';
import type { Uses } from '../uses';
import { AimedShots } from './aimedShots';
import type { OwnFight } from './ownFight';

/** Metres from the eye to the start of a blow. */
const ARM_M = 0.4;
const DEGREES = 180 / Math.PI;
/** Range in metres within which a shot can be aimed at a bystander. */
export const SHOT_RANGE_M = 45;
/** Metres in front of a wall at which a shot begins that would begin behind it. */
const BEFORE_WALL_M = 0.05;
/** Metres up to which shots are not turned towards the crosshair: they would fly to the side. */
const MIN_AIM_M = 2;
/** Additional radius in metres at which a touch reaches an opponent. */
const TOUCH_MARGIN_M = 0.25;
/** More than any distance and angle count. */
const HELPER_RANK = 100;

export class PlayerBlows {
  readonly aimed = new AimedShots(() => this.#rivals());

  constructor(
    private readonly world: Uses<
      'body' | 'combat' | 'control' | 'controller' | 'events' | 'playAt' | 'player'
    >,
    private readonly fights: OwnFight,
    private readonly arm: PlayerArm,
    private readonly rig: WeaponRig,
  ) {}

  reachOf(weapon: ItemRecord | null): number {
    return weaponReach(weapon) * statureOf(this.world.player);
  }

  /** The foe that a melee attack or touch of this reach would hit, or null. */
  foeWithin(reach: number): EnemyAI | null {
    const { stage, player } = this.fights;
    if (!stage) return null;
    const { eye } = this.world.body;
    const { yaw } = this.world.control.camera;
    let best: EnemyAI | null = null;
    let least = Infinity;
    for (const foe of stage.fighters) {
      if (!stage.mayHit(player, foe)) continue;
      const dx = foe.feet[0] - eye[0];
      const dz = foe.feet[2] - eye[2];
      const distance = Math.max(0, Math.hypot(dx, dz) - foe.radius);
      if (!isAtSwingHeight(foe.feet[1] - eye[1], foe.height, reach)) continue;
      // Very close foes are hit in any direction.
      const off = distance < 0.2 ? 0 : yawBetween(yaw, yawOf(dx, dz)) * DEGREES;
      if (!meleeHitConnects(off, distance, reach)) continue;
      // Helpers are hit only if no enemy is in reach.
      const rank = distance + Math.abs(off) / 25 + (foe.ourSide ? HELPER_RANK : 0);
      if (rank >= least || !hasLineOfSight(stage.collider, player, foe)) continue;
      least = rank;
      best = foe;
    }
    return best;
  }

  strike(weapon: ItemRecord | null, swing: Swing): void {
    const { stage, player } = this.fights;
    if (!stage) return;
    const reach = this.reachOf(weapon);
    const foe = this.foeWithin(reach);
    if (foe) {
      if (stage.hit(player, foe, { weapon, swing }) > 0) this.arm.stopOnHit();
      return;
    }
    if (this.world.combat.strikeOther.first(weapon, swing, reach)) return;
    const bystander = this.markWithin(reach);
    if (bystander && !bystander.rival) this.world.combat.strikePerson(bystander, weapon);
    else this.#struckWall(weapon, reach);
  }

  /** Other players whom the player fights. */
  #rivals(): readonly Creature[] {
    return this.world.controller.scene.stage.creatures.all.filter(({ dead, rival }) => !dead && rival);
  }

  /** The nearest of some bodies in the view direction, whatever else the crosshair names. */
  #ahead<Body extends Pick<Fighter, 'feet' | 'height' | 'radius'>>(
    bodies: readonly Body[],
    reach: number,
  ): Body | null {
    const { control, controller } = this.world;
    const { aimFrom, look } = control;
    let nearest = controller.scene.stage.collider.raycast(aimFrom, look, reach + ARM_M);
    let found: Body | null = null;
    for (const body of bodies) {
      const away = meetsBody(aimFrom, look, Math.min(nearest, reach + ARM_M), body, TOUCH_MARGIN_M);
      if (away >= nearest) continue;
      nearest = away;
      found = body;
    }
    return found;
  }

  /** The opponent in the view direction. */
  rivalAhead(reach: number): Creature | null {
    return this.#ahead(this.#rivals(), reach);
  }

  /** The companion or helper in the view direction. */
  friendAhead(reach: number): EnemyAI | null {
    return this.#ahead(this.fights.stage?.fighters.filter(({ ourSide }) => ourSide) ?? [], reach);
  }

  /**
   * The opponent or bystander that the player looks at, or null. Bystanders are never hit by accident, as when they run
   * between the player and a foe.
   */
  markWithin(reach: number): Creature | null {
    const rival = this.rivalAhead(reach);
    if (rival) return rival;
    const enemies = this.fights.stage?.fighters.filter(({ ourSide, detected }) => !ourSide && detected) ?? [];
    if (this.#ahead(enemies, SHOT_RANGE_M)) return null;
    const { control, controller } = this.world;
    const { things, creatures, collider } = controller.scene.stage;
    const aim = things.aimedAt(control.aimFrom, control.look, reach + ARM_M, collider);
    if (aim?.thing.kind !== 'person' && aim?.thing.kind !== 'sleeper') return null;
    const [x, , z] = aim.thing.position;
    const isIt = ({ struck, takesArms, dead, feet, shown: at = feet }: Creature) =>
      (struck ?? takesArms) !== undefined && !dead && Math.hypot(at[0] - x, at[2] - z) < 0.1;
    return creatures.all.find(isIt) ?? null;
  }

  /** A melee attack that hits a wall or a breakable object. */
  #struckWall(weapon: ItemRecord | null, reach: number): void {
    const { stage } = this.fights;
    if (!stage) return;
    const { world } = this;
    const { control, controller } = world;
    const { aimFrom } = control;
    const hit = stage.collider.raycastHit(aimFrom, control.look, reach);
    const jolt = getPref('techniqueMotion');
    if (!Number.isFinite(hit.dist)) {
      this.rig.feel('nothing', jolt);
      return;
    }
    const { sparks } = this.rig;
    const at = missVfxPosition(
      pointAlong(aimFrom, control.look, hit.dist),
      aimFrom,
      sparks.alongLook ? control.look : null,
    );
    this.rig.feel('wall', jolt);
    world.playAt(weapon ? SOUND.SwordClang : SOUND.FistSmackDeep, at, 0.6);
    if (weapon && sparks.walls) stage.bursts.show(EFFECT.spark, at, 0.4);
    if (hit.key !== null) controller.inner?.strike(hit.key);
    world.events.wallStruck.emit(reach);
  }

  /**
   * The point `metres` in front of the player's eye, shifted in third person, but not behind a wall or a closed door. The
   * camera may be behind the player when an item is used.
   */
  pointInFront(metres: number): MutableVec3 {
    const { body, control } = this.world;
    const { eye } = body;
    const { look, camera } = control;
    const point = pointAlong(eye, look, metres);
    const [right, up] = this.arm.beside;
    shiftPoint(point, Math.cos(camera.yaw) * right, up, -Math.sin(camera.yaw) * right);
    const way: Vec3 = [point[0] - eye[0], point[1] - eye[1], point[2] - eye[2]];
    const away = Math.hypot(...way);
    const free = this.fights.stage?.collider.raycast(eye, way, away) ?? Infinity;
    return free < away ? pointAlong(eye, way, Math.max(0, free - BEFORE_WALL_M) / away) : point;
  }

  /** Direction of a shot that starts at `from` and must hit what is at the crosshair: `mark`, a foe or a wall. */
  directionFrom(from: Vec3, mark: Creature | null): Vec3 {
    const { aside, aimFrom, look } = this.world.control;
    const { stage } = this.fights;
    if (!stage || !aside.some((part) => part !== 0)) return look;
    let away = Math.min(SHOT_RANGE_M, stage.collider.raycast(aimFrom, look, SHOT_RANGE_M));
    const foes = stage.fighters.filter(({ companion, ourSide }) => !companion && !ourSide);
    for (const body of mark ? [...foes, mark] : foes)
      away = Math.min(away, meetsBody(aimFrom, look, away, body, TOUCH_MARGIN_M));
    const to = pointAlong(aimFrom, look, Math.max(away, MIN_AIM_M));
    const way = [to[0] - from[0], to[1] - from[1], to[2] - from[2]] as const;
    const length = Math.hypot(...way);
    return [way[0] / length, way[1] / length, way[2] / length];
  }

  /** Fires an arrow. */
  shoot(bow: ItemRecord, draw: number): void {
    const { world } = this;
    const { stage, player } = this.fights;
    const arrows = world.player.items.find(isArrow);
    if (!stage || !arrows) return;
    takeFromList(world.player.items, arrows, 1);
    const from = this.pointInFront(0.5);
    const mark = this.markWithin(SHOT_RANGE_M);
    const look = this.directionFrom(from, mark);
    from[1] -= 0.12;
    const aim: Vec3 = [look[0], look[1] + 0.012, look[2]];
    stage.shoot(player, from, aim, bow, draw);
    this.aimed.follow(stage, mark, (on) => this.land(on, bow, draw));
  }

  /** An arrow or spell has hit a bystander or another player. */
  land(mark: Creature, by: ItemRecord | SpellRecord, draw = 1): void {
    if (mark.rival) mark.rival(by, draw);
    else this.world.combat.strikePerson(mark, by);
  }
}
