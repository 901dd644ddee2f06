/** The player's body and learning as time passes: breath, falls, spells that run out, skills that rise. */

import { isAffected, skillOf } from '../../rules/character/attributes';
import { breathSeconds, exert, jumpPowerOf, land, paceOf } from '../../rules/character/exertion';
import { passTime } from '../../rules/character/passTime';
import { practise, takeRisenSkills } from '../../rules/character/practise';
import { skillName } from '../../rules/character/skills';
import { restoreFatigue } from '../../rules/character/vitals';
import { burden } from '../../rules/items/weight';
import { t } from '../../text/textManager';
import { hudText } from '../../ui/notify';
import type { Fights } from '../fights/fights';
import type { WorldRuntime } from '../worldRuntime';
import { BodilyNeeds } from './bodilyNeeds';

/** Seconds that count as one use of a skill. */
const LESSON_SECONDS = { Running: 10, Swimming: 10, Climbing: 3, Stealth: 10 } as const;
type BodySkill = keyof typeof LESSON_SECONDS;
/** Metres within which sneaking past somebody teaches anything. */
const PAST_SOMEBODY = 18;
/** Metres of a run in which one is faster than a walk. */
const RUNNING_SPEED = 4;
/** Whoever walks or stands gets some breath back, by the second, up to this part of the whole; the rest takes sleep. */
const BREATHER = 0.4;
const SECOND_WIND = 0.5;
/** Part of one's health that each second without air takes. */
const DROWNING = 0.06;

export class PlayerLife {
  /** Game minutes up to which the character has lived. */
  #lived: number | null = null;
  #tired = false;
  #breath = 0;
  readonly #moved: Partial<Record<BodySkill, number>> = {};
  readonly #undo: (() => void)[];
  readonly needs: BodilyNeeds;

  constructor(
    private readonly world: WorldRuntime,
    private readonly fights: Fights,
  ) {
    const { body } = world;
    this.needs = new BodilyNeeds(world);
    this.#undo = [
      this.needs.end,
      world.played.on((seconds) => this.#live(seconds)),
      body.jumped.on(() => {
        exert(world.player, 'jump');
        practise(world.player, 'Jumping');
      }),
      body.landed.on(({ fallen, intoWater }) => {
        const harm = land(world.player, fallen, intoWater);
        if (harm > 0) fights.playerStruck(harm, null);
      }),
    ];
  }

  /** Lets the time pass that the clock has gone on, however it did: by playing, resting, travelling. */
  catchUp(journey?: { readonly atInns: boolean }): void {
    const { player, clock } = this.world;
    const from = this.#lived ?? clock.minutes;
    this.#lived = clock.minutes;
    // A save that was loaded may lie in the past.
    if (clock.minutes <= from) return;
    const { over, line, became } = passTime(player, from, clock.minutes);
    if (journey) this.needs.travelled(clock.minutes - from, journey.atInns);
    else this.needs.pass(from, clock.minutes);
    for (const { name } of over) hudText(t('life.over', { name }));
    if (line) hudText(line);
    if (became) hudText(t(`life.became.${became.kind}`));
  }

  #live(seconds: number): void {
    const { player, clock, body } = this.world;
    if (this.#lived === null || Math.floor(clock.minutes) !== Math.floor(this.#lived)) this.catchUp();
    const speed = Math.hypot(body.velocity[0], body.velocity[2]);
    const carried = this.world.hooks.pace();
    const runs = body.grounded && speed > RUNNING_SPEED && carried === 1;
    body.pace = carried * paceOf(player, body.isPlayerSwimming ? 'swim' : runs ? 'run' : 'walk');
    body.jumpPower = jumpPowerOf(player);
    body.levitating = isAffected(player, 'levitate');
    if (body.isPlayerSwimming && speed > 0.5) this.#move('Swimming', 'swim', seconds);
    else if (runs) this.#move('Running', 'run', seconds);
    else if (player.fatigue < player.maxFatigue * SECOND_WIND) restoreFatigue(player, BREATHER * seconds);
    const { climber } = this.world.control;
    climber.skill = skillOf(player, 'Climbing');
    climber.burden = burden(player);
    if (climber.hanging) this.#move('Climbing', 'climb', seconds);
    if (body.crouching && speed > 0.3 && this.#isUnnoticed()) this.#practise('Stealth', seconds);
    this.#breathe(seconds);
    this.#tellOfSkills();
    if (player.fatigue > 0) this.#tired = false;
    else if (!this.#tired) {
      this.#tired = true;
      hudText(t('life.tired'));
    }
  }

  #isUnnoticed(): boolean {
    const [x, , z] = this.world.body.pos;
    const fighters = this.fights.stage?.fighters ?? [];
    return fighters.some(
      ({ detected, feet }) => !detected && Math.hypot(feet[0] - x, feet[2] - z) < PAST_SOMEBODY,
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

  #breathe(seconds: number): void {
    const { player, body, controller } = this.world;
    const surface = controller.scene.waterAt(body.eye[0], body.eye[2]);
    if (surface === null || body.eye[1] > surface) {
      this.#breath = 0;
      return;
    }
    const before = this.#breath;
    this.#breath += seconds;
    const most = breathSeconds(player);
    if (before < most * 0.7 && this.#breath >= most * 0.7) hudText(t('life.breath'));
    if (this.#breath > most) this.fights.harmPlayer(player.maxHealth * DROWNING * seconds);
  }

  #tellOfSkills(): void {
    const { player } = this.world;
    for (const skill of new Set(takeRisenSkills(player))) {
      hudText(t('life.skill', { skill: skillName(skill), value: player.skills[skill] }));
      if (player.readyToLevelUp) hudText(t('life.level'));
    }
  }

  end(): void {
    for (const undo of this.#undo) undo();
  }
}
