/** Casts the player's spells. A spell requested while the hand is busy is queued for a moment. */

import { BUSY_SECONDS, type PlayerArm } from '../../combat/weapon/playerArm';
import type { WeaponRig } from '../../combat/weapon/weaponRig';
import { SOUND } from '../../core/codes/sounds';
import { flatDistance } from '../../core/maths/points';
import { clamp } from '../../core/maths/scalar';
import { RANGE, type SpellRecord } from '../../rules/entity';
import {
  castRefusal,
  isForFriends,
  isHarmful,
  isHostile,
  needlessOn,
  payForSpell,
} from '../../rules/magic/cast';
import { effectType } from '../../rules/magic/effects';
import { hitsNotice } from '../../rules/magic/spellNotice';
import { ELEMENT_COLOURS } from '../../scenes/foes/missileSprites';
import type { Creature } from '../../scenes/people/creatures';
import { t } from '../../text/textManager';
import { hudText } from '../../ui/notify';
import { shapechangeRefusal } from '../character/fullMoon';
import type { Uses } from '../uses';
import type { OwnFight } from './ownFight';
import { type PlayerBlows, SHOT_RANGE_M } from './playerBlows';

const SHAPECHANGE = effectType('shapechange');
export const CAST_REFUSALS = {
  silenced: 'combat.silenced',
  held: 'combat.held',
  tooCostly: 'combat.notEnoughMagic',
};
/** Range of touch spells, and distance from the eye to where a spell starts, in metres. */
const TOUCH_RANGE_M = 2.6;
export const HAND_DISTANCE_M = 0.6;

export class SpellHand {
  /** The spell being cast, or the last one. */
  #spell: SpellRecord | null = null;
  /** The spell requested last, and seconds for which it stays queued. */
  #next: SpellRecord | null = null;
  #queuedFor = 0;

  constructor(
    private readonly world: Uses<'body' | 'clock' | 'control' | 'others' | 'playAt' | 'player'>,
    private readonly fights: OwnFight,
    private readonly arm: PlayerArm,
    private readonly rig: WeaponRig,
    private readonly blows: PlayerBlows,
  ) {}

  /** Starts casting. The cost is paid when the spell is released. */
  request(spell: SpellRecord | null): void {
    if (!spell) {
      hudText(t('combat.noSpell'));
      return;
    }
    this.#next = spell;
    this.world.player.lastSpell = spell.name;
    this.#queuedFor = 0;
    if (this.#refuses(spell)) return;
    this.#queuedFor = BUSY_SECONDS;
    this.update(0);
  }

  /** Says why the player cannot cast a spell, or need not. */
  #refuses(spell: SpellRecord): boolean {
    const { world } = this;
    const { player } = world;
    const refusal = castRefusal(player, spell);
    const needless = needlessOn(player, spell);
    const changes = spell.effects.some(({ type }) => type === SHAPECHANGE);
    const why =
      (changes && shapechangeRefusal(world)) ||
      (refusal
        ? t(CAST_REFUSALS[refusal])
        : needless && hitsNotice(needless, { player, target: player, name: '' }));
    if (!why) return false;
    hudText(why);
    world.playAt(SOUND.SpellFizzle, world.body.pos, 0.6);
    return true;
  }

  /** Casts the last spell again, or the first known one. */
  castAgain(): void {
    const { spells, lastSpell } = this.world.player;
    this.request(this.#next ?? spells.find(({ name }) => name === lastSpell) ?? spells[0] ?? null);
  }

  update(seconds: number): void {
    if (this.#queuedFor <= 0 || !this.#next) return;
    this.#queuedFor -= seconds;
    if (!this.arm.beginCast()) return;
    this.#queuedFor = 0;
    this.#spell = this.#next;
    this.rig.element = clamp(this.#spell.element, 0, ELEMENT_COLOURS.length - 1);
  }

  /** Releases the spell at the end of the cast, if it is still possible. */
  cast(): void {
    if (this.#spell && !this.#refuses(this.#spell)) this.#aim(this.#spell, 'cast');
  }

  /** Releases an item's spell in the view direction. */
  release(spell: SpellRecord): void {
    this.#aim(spell, 'releaseSpell');
  }

  /** Another player, or a bystander whom the spell would hurt. A charm works on all people without hitting one. */
  #markFor(spell: SpellRecord, reach: number): Creature | null {
    const mark = isHostile(spell) ? this.blows.markWithin(reach) : null;
    return mark?.rival || isHarmful(spell) ? mark : null;
  }

  #aim(spell: SpellRecord, way: 'cast' | 'releaseSpell'): void {
    const { stage, player } = this.fights;
    if (!stage) return;
    const { others, clock, body } = this.world;
    const touches = spell.rangeType === RANGE.touch;
    const reach = touches ? TOUCH_RANGE_M : SHOT_RANGE_M;
    const pays = () =>
      way === 'releaseSpell' || payForSpell(this.world.player, spell, clock.ownMinutes) === null;
    const isGiven = isForFriends(spell) && (touches || spell.rangeType === RANGE.target);
    const friend = isGiven ? this.blows.friendAhead(reach) : null;
    const target = touches && !friend ? this.blows.foeWithin(TOUCH_RANGE_M) : null;
    // Another player may stand in front of the friend.
    const within = friend ? flatDistance(friend.feet, body.pos) : Infinity;
    if (!target && others.castOnOther(spell, pays, within)) return;
    if (friend) {
      if (pays()) stage.strikeBySpell(player, friend, spell);
      return;
    }
    const mark = target ? null : this.#markFor(spell, reach);
    if (mark && touches) {
      if (pays()) this.blows.land(mark, spell);
      return;
    }
    const from = this.blows.pointInFront(HAND_DISTANCE_M);
    stage[way](player, target, spell, from, this.blows.directionFrom(from, mark));
    if (isHostile(spell) && spell.rangeType === RANGE.target)
      this.blows.aimed.follow(stage, mark, (on) => this.blows.land(on, spell));
  }
}
