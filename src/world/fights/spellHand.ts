/** The hand that casts: a spell asked for while it is busy follows as soon as it is free, as a blow does. */

import { CAST_SECONDS, type PlayerArm } from '../../combat/weapon/playerArm';
import type { WeaponRig } from '../../combat/weapon/weaponRig';
import { SOUND } from '../../core/codes/sounds';
import { clamp } from '../../core/maths/scalar';
import { RANGE, type SpellRecord } from '../../rules/entity';
import { castRefusal, isHostile, payForSpell } from '../../rules/magic/cast';
import { ELEMENT_COLOURS } from '../../scenes/foes/missilePictures';
import { t } from '../../text/textManager';
import { hudText } from '../../ui/notify';
import type { Uses } from '../uses';
import type { OwnFight } from './ownFight';
import { type PlayerBlows, SHOT } from './playerBlows';

export const CAST_REFUSALS = {
  silenced: 'combat.silenced',
  held: 'combat.held',
  tooCostly: 'combat.notEnoughMagic',
};
/** Metres at which a touch reaches somebody, and from the eye to where a spell leaves the hand. */
const TOUCH = 2.6;
const HAND = 0.6;

export class SpellHand {
  /** In the hand now, or the last that was. */
  #spell: SpellRecord | null = null;
  /** Asked for last, and the seconds for which it still waits for the hand. */
  #next: SpellRecord | null = null;
  #waits = 0;

  constructor(
    private readonly world: Uses<'body' | 'clock' | 'control' | 'others' | 'playAt' | 'player'>,
    private readonly fights: OwnFight,
    private readonly arm: PlayerArm,
    private readonly rig: WeaponRig,
    private readonly blows: PlayerBlows,
  ) {}

  /** Begins to cast; what it costs is paid when it leaves the hand. */
  ask(spell: SpellRecord | null): void {
    const { world } = this;
    if (!spell) {
      hudText(t('combat.noSpell'));
      return;
    }
    this.#next = spell;
    this.#waits = 0;
    const refusal = castRefusal(world.player, spell);
    if (refusal) {
      hudText(t(CAST_REFUSALS[refusal]));
      world.playAt(SOUND.SpellFizzle, world.body.pos, 0.6);
      return;
    }
    this.#waits = CAST_SECONDS;
    this.update(0);
  }

  /** The last one again, or the first that one knows. */
  again(): void {
    this.ask(this.#next ?? this.world.player.spells[0] ?? null);
  }

  update(seconds: number): void {
    if (this.#waits <= 0 || !this.#next) return;
    this.#waits -= seconds;
    if (!this.arm.beginCast()) return;
    this.#waits = 0;
    this.#spell = this.#next;
    this.rig.element = clamp(this.#spell.element, 0, ELEMENT_COLOURS.length - 1);
  }

  /** The spell leaves the hand. */
  cast(): void {
    if (this.#spell) this.#aim(this.#spell, 'cast');
  }

  /** A thing lets its magic out where the player looks. */
  release(spell: SpellRecord): void {
    this.#aim(spell, 'releaseSpell');
  }

  #aim(spell: SpellRecord, way: 'cast' | 'releaseSpell'): void {
    const { stage, player } = this.fights;
    if (!stage) return;
    const { control, others, clock } = this.world;
    const { look } = control;
    const target = spell.rangeType === RANGE.touch ? this.blows.foeWithin(TOUCH) : null;
    const pays = () =>
      way === 'releaseSpell' || payForSpell(this.world.player, spell, clock.ownMinutes) === null;
    if (!target && others.castOnOther(spell, pays)) return;
    const reach = spell.rangeType === RANGE.touch ? TOUCH : SHOT;
    const mark = !target && isHostile(spell) ? this.blows.bystanderWithin(reach) : null;
    const strike = () => mark && this.blows.land(mark, spell);
    if (mark && spell.rangeType === RANGE.touch) {
      if (pays()) strike();
      return;
    }
    stage[way](player, target, spell, this.blows.before(HAND), look);
    if (mark && spell.rangeType === RANGE.target) this.blows.aimed.follow(stage, mark, strike);
  }
}
