/** Spells in a fight: casting, hits, and their effects and sounds. */

import { type Fighter, frontOf, isDown, middleOf } from '../../combat/battlefield';
import { SPELL_SPEED } from '../../combat/foes/enemyCasting';
import { fightsOurSide } from '../../combat/foes/enemyTargets';
import { SOUND } from '../../core/codes/sounds';
import type { Vec3 } from '../../core/units';
import { type Entity, RANGE, type SpellRecord } from '../../rules/entity';
import { applySpell, isHarmful, isHostile, payForSpell, type SpellOutcome } from '../../rules/magic/cast';
import { EFFECTS } from '../../rules/magic/effects';
import { fallsAsleep } from '../../rules/magic/exhaustion';
import { spellNotice } from '../../rules/magic/spellNotice';
import { t } from '../../text/textManager';
import { EFFECT } from './bursts';
import type { FightGround } from './fightGround';

const BLAST_RADIUS = 3.2;
const TOUCH_REACH = 2.6;
const AREA_REACH = 5;
/** Distance in metres from a surface to the explosion. At 0, a stair would shield everybody above it. */
const BEFORE_SURFACE_M = 0.5;
/** Size of an impact in metres, and how many are drawn around a caster. */
const BURST_SIZE = 1.1;
const RING_BURSTS = 7;
/** An impact is not drawn nearer to the player than this, and never larger than this fraction of its distance. */
const MIN_BURST_DISTANCE_M = 0.7;
const MAX_BURST_SHARE = 0.8;
const SPELL_SOUNDS = [
  SOUND.SpellFirebolt,
  SOUND.SpellIceBolt,
  SOUND.SpellBlast,
  SOUND.SpellLightning,
  SOUND.SpellShock,
] as const;

const elementOf = ({ element }: SpellRecord): number => Math.min(4, Math.max(0, element));

export interface SpellHost {
  /** Game minutes. */
  minutes(): number;
  say(line: string): void;
  foeName(foe: Entity): string;
  /** Effects that the world has to carry out, such as opening or recall. */
  spellForWorld(spell: SpellRecord, caster: Fighter, target: Fighter | null): void;
}

export class SpellWork {
  constructor(
    private readonly fights: FightGround,
    private readonly host: SpellHost,
    /** Called when somebody has lost health. */
    private readonly harmed: (target: Fighter, caster: Fighter, lost: number) => void,
  ) {}

  /** Takes the spell points and casts. Returns whether that was possible. */
  cast(attacker: Fighter, target: Fighter | null, spell: SpellRecord, from: Vec3, direction: Vec3): boolean {
    if (payForSpell(attacker.entity, spell, this.host.minutes()) !== null) return false;
    this.release(attacker, target, spell, from, direction);
    return true;
  }

  /** Releases a spell without a cost: it was paid before, or comes from an item. */
  release(attacker: Fighter, target: Fighter | null, spell: SpellRecord, from: Vec3, direction: Vec3): void {
    const { fights } = this;
    const sound = SPELL_SOUNDS[elementOf(spell)] ?? SOUND.SpellBlast;
    if (spell.rangeType === RANGE.target) {
      fights.playAt(sound, from, 0.9);
      fights.missiles.add({
        position: [...from],
        velocity: [direction[0] * SPELL_SPEED, direction[1] * SPELL_SPEED, direction[2] * SPELL_SPEED],
        owner: attacker,
        load: { kind: 'spell', spell },
        age: 0,
        spent: false,
      });
      return;
    }
    fights.playAt(sound, from, 0.8);
    if (spell.rangeType === RANGE.self) this.reach(attacker, attacker, spell);
    else if (spell.rangeType === RANGE.around) {
      if (!this.#burst(attacker, spell, middleOf(attacker), AREA_REACH, true))
        this.#missed(attacker, spell, 'spell.nobodyAround');
      this.host.spellForWorld(spell, attacker, null);
    } else if (target && this.#near(attacker, target)) this.reach(attacker, target, spell);
    else {
      this.#missed(attacker, spell, 'spell.nobodyTouched');
      this.host.spellForWorld(spell, attacker, null);
    }
  }

  /** The player's spell has hit no target. Charms and spells for the world need no foe. */
  #missed(caster: Fighter, { effects }: SpellRecord, line: string): void {
    const needsFoe = effects.every(({ type }) => {
      const row = EFFECTS[type];
      return row?.key !== 'charm' && !row?.flags.includes('world');
    });
    if (needsFoe && caster === this.fights.player) this.host.say(t(line));
  }

  /** Tells the player what cannot be seen. */
  tell(outcome: SpellOutcome, caster: Fighter, target: Fighter): void {
    const { player } = this.fights;
    const other = target === player ? caster : target;
    if (caster !== player && target !== player) return;
    const name = other === player ? '' : this.host.foeName(other.entity);
    const notice = fallsAsleep(target.entity)
      ? t('spell.asleep', { name })
      : spellNotice(outcome, { player: player.entity, target: target.entity, name });
    if (notice) this.host.say(notice);
  }

  /** Tells the player whether a poisoned weapon or a bite has poisoned somebody. */
  tellPoison(attacker: Fighter, target: Fighter, isPoisoned: boolean): void {
    const { player } = this.fights;
    if (target === player && isPoisoned) this.host.say(t('combat.poisoned'));
    if (attacker === player && target !== player) {
      const name = this.host.foeName(target.entity);
      this.host.say(t(isPoisoned ? 'combat.poisonedFoe' : 'spell.immuneFoe', { name }));
    }
  }

  #near(attacker: Fighter, target: Fighter): boolean {
    const distance = Math.hypot(
      target.feet[0] - attacker.feet[0],
      target.feet[1] - attacker.feet[1],
      target.feet[2] - attacker.feet[2],
    );
    return distance <= TOUCH_REACH + target.radius;
  }

  /** Applies a spell to a target that it has hit. */
  reach(caster: Fighter, target: Fighter, spell: SpellRecord): void {
    const before = target.entity.health;
    const own = caster.entity.health;
    const outcome = applySpell(caster.entity, target.entity, spell, this.fights.random);
    this.tell(outcome, caster, target);
    if (target !== caster) this.#showBurst(spell, frontOf(target, this.fights.player), BURST_SIZE);
    // For a spell around its caster, `release` calls this once, however many it reaches.
    if (outcome.hits.length > 0 && spell.rangeType !== RANGE.around)
      this.host.spellForWorld(spell, caster, target);
    const lost = before - target.entity.health;
    if (target !== caster && isHostile(spell)) this.harmed(target, caster, Math.max(0, lost));
    // The spell was reflected and hurt its caster.
    if (outcome.kept === 'reflected' && caster.entity.health < own) {
      this.harmed(caster, target, own - caster.entity.health);
    }
  }

  /** Draws an impact: smaller right in front of the player, where it would only be large pixels. */
  #showBurst(spell: SpellRecord, at: Vec3, size: number): void {
    const [x, y, z] = middleOf(this.fights.player);
    const away = Math.hypot(at[0] - x, at[1] - y, at[2] - z);
    if (away > MIN_BURST_DISTANCE_M)
      this.fights.bursts.show(EFFECT.burst + elementOf(spell), at, Math.min(size, away * MAX_BURST_SHARE));
  }

  /** A ring of impacts around the caster of a spell. */
  #showRing(spell: SpellRecord, [x, y, z]: Vec3, radius: number): void {
    for (let n = 0; n < RING_BURSTS; n++) {
      const way = (n / RING_BURSTS) * Math.PI * 2;
      this.#showBurst(spell, [x + Math.sin(way) * radius, y, z + Math.cos(way) * radius], BURST_SIZE);
    }
  }

  /** Helpful spells reach the caster and friends, all others the caster's foes. */
  #isMeant(caster: Fighter, fighter: Fighter, spell: SpellRecord): boolean {
    if (isHostile(spell)) return this.fights.mayHit(caster, fighter);
    const isFriend = fightsOurSide(fighter) === fightsOurSide(caster) && !fighter.entity.isPlayer;
    return fighter === caster || isFriend;
  }

  #hasWallBetween(from: Vec3, to: Vec3, away: number): boolean {
    const way: Vec3 = [to[0] - from[0], to[1] - from[1], to[2] - from[2]];
    return this.fights.collider.raycast(from, way, away) < away;
  }

  /** Returns whether it reached anybody. Hostile spells around a caster spare them. */
  #burst(caster: Fighter, spell: SpellRecord, at: Vec3, radius: number, sparesCaster = false): boolean {
    const { fights } = this;
    const spared = sparesCaster && isHostile(spell) ? caster : null;
    let reached = false;
    if (sparesCaster) this.#showRing(spell, at, radius / 2);
    else this.#showBurst(spell, at, radius * 0.9);
    for (const fighter of [...fights.everybody()]) {
      if (fighter === spared || isDown(fighter) || !this.#isMeant(caster, fighter, spell)) continue;
      const middle = middleOf(fighter);
      const away = Math.hypot(middle[0] - at[0], middle[1] - at[1], middle[2] - at[2]);
      if (away > radius + fighter.radius || this.#hasWallBetween(middle, at, away)) continue;
      this.reach(caster, fighter, spell);
      reached = true;
    }
    return reached;
  }

  /** A projectile has hit a fighter or a wall. */
  strike(caster: Fighter, target: Fighter | null, spell: SpellRecord, at: Vec3, velocity: Vec3): void {
    this.fights.playAt(SOUND.SpellBlast, at, 0.7);
    // Fire affects everybody nearby; other spells only the target they hit.
    if (spell.element !== 0 && target) {
      this.reach(caster, target, spell);
      return;
    }
    const back = target ? 0 : BEFORE_SURFACE_M / Math.hypot(...velocity);
    const before: Vec3 = [at[0] - velocity[0] * back, at[1] - velocity[1] * back, at[2] - velocity[2] * back];
    if (spell.element === 0 && this.#burst(caster, spell, before, BLAST_RADIUS)) return;
    if (spell.element !== 0) this.#showBurst(spell, at, 1);
    if (!isHarmful(spell)) this.#missed(caster, spell, 'spell.nobodyHit');
    this.host.spellForWorld(spell, caster, null);
  }
}
