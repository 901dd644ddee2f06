/** The player's body over time: breath, falls, fatigue, spell durations and skill practice. */

import { copyPoint } from '../../core/maths/points';
import { lengthOf } from '../../core/maths/scalar';
import type { MutableVec3 } from '../../core/units';
import { STAND_HEIGHT } from '../../player/bodySizes';
import { isAffected, skillOf } from '../../rules/character/attributes';
import {
  applyFall,
  breathSeconds,
  exert,
  jumpPowerOf,
  magicMovementOf,
  paceOf,
} from '../../rules/character/exertion';
import { passTime } from '../../rules/character/passTime';
import { practise, takeRisenSkills } from '../../rules/character/practise';
import { statureOf } from '../../rules/character/races';
import { skillName } from '../../rules/character/skills';
import { restoreFatigue } from '../../rules/character/vitals';
import type { Entity } from '../../rules/entity';
import { burden, goldWeight, isHeldByGold } from '../../rules/items/weight';
import { updateSatiation } from '../../rules/magic/lycanthropy';
import { switches } from '../../rules/switches';
import { activeEffectName, nameOf } from '../../rules/tableNames';
import { OfferedButtons } from '../../systems/input/handButtons';
import { input } from '../../systems/input/input';
import { keyOf } from '../../systems/input/keyOf';
import { t } from '../../text/textManager';
import { hudText, messageBox } from '../../ui/notify';
import type { Fights } from '../fights/fights';
import type { WorldRuntime } from '../worldRuntime';
import { BodilyNeeds } from './bodilyNeeds';
import { hadMoonNight } from './fullMoon';
import { isSneaking } from './sneaking';
import { Strokes } from './strokes';

/** Seconds of an activity that count as one use of its skill. */
const LESSON_SECONDS = { Running: 10, Swimming: 10, Climbing: 3, Stealth: 10 } as const;
type Gait = NonNullable<Parameters<typeof paceOf>[1]>;
type BodySkill = keyof typeof LESSON_SECONDS;
/** Metres within which sneaking past an unaware foe trains Stealth. */
const SNEAK_RANGE_M = 18;
/** Metres per second above which the player is running. */
const RUNNING_SPEED = 4;
/**
 * Fatigue regained per second while walking or standing, up to SECOND_WIND (a fraction of the maximum).
 * Beyond that only sleep helps.
 */
const RECOVERY_PER_S = 0.4;
const RECOVERY_LIMIT = 0.5;
/** Fraction of the fatigue from which an exhausted player can run again. */
const RESTED_FROM = 0.1;
const BURDEN_MESSAGE_INTERVAL_S = 8;
/** Seconds between updates of speed, jump power and spell effects, which change slowly. */
const UPDATE_INTERVAL_S = 0.1;
/** Metres that a jump must lead to count as practice. */
const LEAST_JUMP_M = 1;
/** Fraction of maximum health lost per second without air. */
const DROWNING_DAMAGE = 0.06;

/** Why the player cannot take a step with their load, or null. */
export function burdenRefusal(player: Entity): string | null {
  if (burden(player) <= 1) return null;
  const kg = Math.round(goldWeight(player));
  return t(isHeldByGold(player) ? 'life.ladenGold' : 'life.laden', { kg, key: keyOf('inventory') });
}

export class PlayerLife {
  /** Game minute up to which effects, illness and needs were applied. */
  #appliedUntil: number | null = null;
  #isTired = false;
  /** Level at which the player was told that the next one is ready. */
  #toldAtLevel = 0;
  #secondsUnderWater = 0;
  /** Seconds until the message about too much weight may repeat. */
  #untilBurdenMessage = 0;
  #gait: Gait = 'walk';
  /**
   * The player floated while placing a piece of furniture: the next fall does no damage. Also after loading, as the game may
   * have been saved up there.
   */
  #floated = true;
  #untilUpdate = 0;
  /** Speed factor for the current gait, and movement effects of spells. */
  #pace = 1;
  #movementSpells: ReturnType<typeof magicMovementOf> | null = null;
  readonly #moved: Partial<Record<BodySkill, number>> = {};
  readonly #undo: (() => void)[];
  readonly needs: BodilyNeeds;
  readonly #strokes: Strokes;
  readonly #jumpedFrom: MutableVec3 = [0, 0, 0];
  #isJumping = false;

  readonly #floatButtons = new OfferedButtons(['floatUp', 'floatDown']);

  constructor(
    private readonly world: WorldRuntime,
    private readonly fights: Fights,
  ) {
    const { body } = world;
    this.needs = new BodilyNeeds(world);
    this.#strokes = new Strokes(world);
    this.#undo = [
      this.needs.end,
      this.#strokes.end,
      world.played.on((seconds) => this.#update(seconds)),
      body.jumped.on(() => {
        // It is the horse that jumps.
        if (world.mount.rides()) return;
        exert(world.player, 'jump');
        copyPoint(this.#jumpedFrom, body.pos);
        this.#isJumping = true;
      }),
      body.landed.on(({ fallen, intoWater }) => {
        const [x, , z] = this.#jumpedFrom;
        // Jumping on the spot teaches nothing.
        const far = Math.hypot(body.pos[0] - x, body.pos[2] - z) > LEAST_JUMP_M;
        if (this.#isJumping && far) practise(world.player, 'Jumping');
        this.#isJumping = false;
        const harm = this.#floated ? 0 : applyFall(world.player, fallen, intoWater);
        if (harm > 0) fights.playerStruck(harm, null, 'fall');
      }),
    ];
  }

  /** Fraction of breath left. Null if the head is above water. */
  get breathLeft(): number | null {
    if (this.#secondsUnderWater === 0) return null;
    const most = breathSeconds(this.world.player);
    return Number.isFinite(most) ? Math.max(0, 1 - this.#secondsUnderWater / most) : null;
  }

  /** Applies all game time since the last call, whether it passed by playing, resting or travelling. */
  catchUp(journey?: { readonly atInns: boolean }): void {
    const { player, clock } = this.world;
    const from = this.#appliedUntil ?? clock.ownMinutes;
    this.#appliedUntil = clock.ownMinutes;
    // Loading an earlier save sets the clock back.
    if (clock.ownMinutes <= from) return;
    // First, as the hunger of that time costs health.
    if (hadMoonNight(this.world, clock.ownMinutes - from)) {
      updateSatiation(player, clock.ownMinutes);
      hudText(t('life.beast.moonPassed'));
    }
    const { over, ill, line, became, died } = passTime(player, from, clock.ownMinutes);
    if (died) this.fights.setCauseOfDeath('poison');
    if (journey) this.needs.travelled(clock.ownMinutes - from, journey.atInns);
    else this.needs.pass(from, clock.ownMinutes);
    for (const effect of over) hudText(t('life.over', { name: activeEffectName(effect) }));
    for (const { words } of ill) hudText(nameOf('illness', words));
    if (ill.length > 0) hudText(t('life.ill'));
    if (line) hudText(line);
    if (became) {
      const { kind } = became;
      void messageBox([t(`life.became.${kind}`), t(`life.lives.${kind}`)], { title: t('life.changed') });
    }
  }

  #update(seconds: number): void {
    const { player, clock, body } = this.world;
    if (this.#appliedUntil === null || Math.floor(clock.ownMinutes) !== Math.floor(this.#appliedUntil))
      this.catchUp();
    const speed = lengthOf(body.velocity[0], body.velocity[2]);
    const carried = this.world.mount.pace() * this.#strokes.pace(seconds);
    const runs = body.grounded && speed > RUNNING_SPEED && carried === 1;
    const gait = body.isPlayerSwimming ? 'swim' : this.world.control.wantsToRun ? 'run' : 'walk';
    this.#untilUpdate -= seconds;
    if (this.#untilUpdate <= 0 || gait !== this.#gait) this.#updateAbilities(gait);
    body.pace = carried * this.#pace;
    const { hands, combat, journeys } = this.world;
    const { floats } = hands;
    // The dead come down, where friends can reach them. So do travellers on a road: they would fly straight on where it
    // leads downhill, until the spell ends.
    const isGrounded = combat.isPlayerDown() || journeys.isWalking();
    body.levitating = !isGrounded && (this.#movementSpells?.levitates || floats);
    this.#floatButtons.show(body.levitating);
    if (floats) this.#floated = true;
    else if (body.grounded) this.#floated = false;
    if (body.isPlayerSwimming && speed > 0.5) this.#move('Swimming', 'swim', seconds);
    else if (runs) this.#move('Running', 'run', seconds);
    else if (player.fatigue < player.maxFatigue * RECOVERY_LIMIT)
      restoreFatigue(player, RECOVERY_PER_S * seconds);
    const { climber } = this.world.control;
    this.#showBurden(climber.burden, seconds);
    // Horses do not climb, and levitating players fly past ledges.
    climber.handsFull =
      this.world.mount.rides() || body.levitating || (!switches.climbsArmed && this.fights.weapon.arm.drawn);
    if (climber.hanging) this.#move('Climbing', 'climb', seconds);
    if (isSneaking(this.world) && speed > 0.3 && this.#isUnnoticed()) this.#practise('Stealth', seconds);
    this.#updateBreath(seconds);
    this.#showSkills();
    if (player.fatigue > player.maxFatigue * RESTED_FROM) this.#isTired = false;
    else if (player.fatigue <= 0 && !this.#isTired) {
      this.#isTired = true;
      hudText(t(this.fights.enemiesNearby ? 'rest.exhausted.fighting' : 'life.tired'));
    }
  }

  #updateAbilities(gait: Gait): void {
    const { player, body, control, mount } = this.world;
    this.#untilUpdate = UPDATE_INTERVAL_S;
    this.#gait = gait;
    // A horse neither tires with its rider nor runs by their practice.
    this.#pace = paceOf(player, mount.rides() ? 'walk' : gait, this.#isTired);
    this.#movementSpells = magicMovementOf(player);
    body.jumpPower = jumpPowerOf(player);
    control.isHeld = isAffected(player, 'paralyze');
    body.standCapsule = STAND_HEIGHT * statureOf(player);
    body.walksOnWater = this.#movementSpells.walksOnWater;
    control.climber.clings = this.#movementSpells.clings && !mount.rides();
    control.climber.skill = skillOf(player, 'Climbing');
    control.climber.burden = burden(player);
  }

  /** Explains why an overloaded player cannot move, and repeats it while they keep trying. */
  #showBurden(load: number, seconds: number): void {
    this.#untilBurdenMessage = load > 1 ? this.#untilBurdenMessage - seconds : 0;
    if (load <= 1 || this.#untilBurdenMessage > 0 || this.world.sea.steers()) return;
    const { x, y } = input.move();
    if (x === 0 && y === 0) return;
    this.#untilBurdenMessage = BURDEN_MESSAGE_INTERVAL_S;
    const refusal = burdenRefusal(this.world.player);
    if (refusal) hudText(refusal);
  }

  #isUnnoticed(): boolean {
    const [x, , z] = this.world.body.pos;
    const fighters = this.fights.stage?.fighters ?? [];
    return fighters.some(
      ({ detected, feet, ourSide }) =>
        !detected && !ourSide && Math.hypot(feet[0] - x, feet[2] - z) < SNEAK_RANGE_M,
    );
  }

  #move(skill: BodySkill, deed: 'run' | 'swim' | 'climb', seconds: number): void {
    exert(this.world.player, deed, seconds);
    this.#practise(skill, seconds);
  }

  #practise(skill: BodySkill, seconds: number): void {
    const moved = (this.#moved[skill] ?? 0) + seconds;
    const lesson = LESSON_SECONDS[skill];
    this.#moved[skill] = moved % lesson;
    if (moved >= lesson) practise(this.world.player, skill);
  }

  #updateBreath(seconds: number): void {
    const { player, body, controller } = this.world;
    const surface = controller.scene.waterAt(body.eye[0], body.eye[2]);
    if (surface === null || body.eye[1] > surface) {
      this.#secondsUnderWater = 0;
      return;
    }
    const before = this.#secondsUnderWater;
    this.#secondsUnderWater += seconds;
    const most = breathSeconds(player);
    if (before < most * 0.7 && this.#secondsUnderWater >= most * 0.7) hudText(t('life.breath'));
    // Once a second, as each harm is heard.
    const secondsTooLong = (passed: number) => Math.max(0, Math.floor(passed - most));
    const harms = secondsTooLong(this.#secondsUnderWater) - secondsTooLong(before);
    if (harms > 0) this.fights.harmPlayer(player.maxHealth * DROWNING_DAMAGE * harms, 'drowning');
  }

  #showSkills(): void {
    const { player } = this.world;
    if (!player.risen?.length) return;
    for (const skill of new Set(takeRisenSkills(player))) {
      hudText(t('life.skill', { skill: skillName(skill), value: player.skills[skill] }));
      if (!player.readyToLevelUp || this.#toldAtLevel === player.level) continue;
      this.#toldAtLevel = player.level;
      hudText(t('life.level'));
      hudText(t('life.levelWhere', { key: keyOf('characterSheet') }));
    }
  }

  end(): void {
    this.#floatButtons.show(false);
    for (const undo of this.#undo) undo();
  }
}
