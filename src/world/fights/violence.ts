/** Consequences of attacking people who do not fight: they flee or die, and witnesses report the crime. */

import { isBackFacing } from '../../combat/foes/enemySenses';
import { hitSoundFor } from '../../combat/weapon/weaponSounds';
import { FOE } from '../../core/codes/foes';
import type { PersonLook } from '../../core/codes/people';
import { SOUND } from '../../core/codes/sounds';
import { EFFECTS_ARCHIVE } from '../../core/codes/textures';
import type { RandomSource } from '../../core/random';
import { calculateAttackDamage } from '../../rules/combat/damageRules';
import type { Entity, SpellRecord } from '../../rules/entity';
import { createFoe } from '../../rules/foes/createFoe';
import type { ItemRecord } from '../../rules/items/item';
import { rollLoot } from '../../rules/loot/lootTables';
import { applySpell } from '../../rules/magic/cast';
import { isTransformedLycanthrope } from '../../rules/magic/lycanthropy';
import { EFFECT } from '../../scenes/foes/bursts';
import { OF_VICTIM } from '../../scenes/foes/itemPiles';
import type { Creature } from '../../scenes/people/creatures';
import { hudText } from '../../ui/notify';
import { isDeathSeen } from '../towns/onlookers';
import type { WorldRuntime } from '../worldRuntime';
import type { Fights } from './fights';

/**
 * Loot table rolled for each person killed here, at loot level 1.
 */
const LOOT_TABLE = 'household';

/** Stats of a bystander: a weak thief, or a knight for guards. */
export const bystander = (look: PersonLook | null, level: number, random: RandomSource): Entity =>
  look?.startsWith('guard') ? createFoe(FOE.Knight, level, random) : createFoe(FOE.Thief, 1, random);

/**
 * Answers `strikePerson` requests: works out the damage, reports the crime, keeps the victim's
 * remaining health and, at zero, turns the death into loot and events. The creature itself carries
 * no combat stats, so they are created here at the first blow.
 */
export class Violence {
  /**
   * Stats of people already hit, so that later blows continue from the health that is left. An
   * entry also marks a victim whose first blow is over. The weak keys let an entry go once its
   * creature is no longer used elsewhere.
   */
  readonly #bodies = new WeakMap<Creature, Entity>();

  constructor(
    private readonly world: WorldRuntime,
    private readonly fights: Fights,
  ) {
    world.combat.strikePerson.answer('violence', (creature, by) => this.#strike(creature, by));
  }

  /** Damage of the player's weapon or spell. Spell damage is computed on the victim and then undone. */
  #harm(
    creature: Creature,
    victim: Entity,
    by: ItemRecord | SpellRecord | null,
    random: RandomSource,
  ): number {
    // A record with `effects` is a spell. Null means a blow without a weapon and takes the same
    // path as an item.
    const { player } = this.world;
    if (by === null || !('effects' in by)) {
      const { yaw, feet, isAsleep } = creature;
      const behind = isAsleep || isBackFacing(yaw, feet, this.fights.player.feet);
      const say = (line: string) => hudText(line);
      return calculateAttackDamage(player, victim, { weapon: by, behind, random, say });
    }
    // The caller subtracts the damage itself, so health must leave here unchanged. If a spell
    // takes 20 down to 13, this returns 7 and puts 20 back. A spell that raises health gives a
    // negative result, which the caller treats as no damage.
    const { health } = victim;
    applySpell(player, victim, by, random);
    const lost = health - victim.health;
    victim.health = health;
    return lost;
  }

  #strike(creature: Creature, by: ItemRecord | SpellRecord | null): void {
    const { world } = this;
    const { stage } = this.fights;
    if (!stage) return;
    // Someone who takes up arms is provoked into a fight. There is no return here, so a creature
    // that also has `struck` still takes the blow below.
    if (creature.takesArms) {
      world.events.crime.emit('Assault');
      void this.fights.provoke(creature);
    }
    if (!creature.struck) return;
    const known = this.#bodies.get(creature);
    // Without a look, `bystander` gives the weak thief, so at this point guards get the same stats
    // as others.
    const victim = known ?? bystander(null, 1, stage.random);
    this.#bodies.set(creature, victim);
    const damage = this.#harm(creature, victim, by, stage.random);
    // A victim who dies from the first hit cannot report it.
    if (!known && damage < victim.health) {
      // Only the first blow is reported, and only if it leaves the victim alive. A transformed
      // lycanthrope is not reported to the town, but the crime event below is still emitted.
      if (!isTransformedLycanthrope(world.player))
        creature.living?.town.wronged('blow', creature.living.res, creature.feet);
      world.events.crime.emit('Assault');
    }
    // The wound sits at 60 % of the body height: 1.08 m above the feet for a person of 1.8 m.
    const [x, y, z] = creature.feet;
    const middle = [x, y + creature.height * 0.6, z] as const;
    const wound = world.origin.follow(middle);
    world.playAt(by && 'effects' in by ? SOUND.SpellBlast : hitSoundFor(by), middle, 0.9);
    // A blow without damage still plays its sound and makes the creature react, but shows no
    // blood.
    if (damage <= 0) {
      creature.struck(false);
      return;
    }
    // The textures may load after the blow. The place of the wound is therefore asked for only
    // when the blood is shown, and nothing is shown if the stage has ended meanwhile.
    void stage.stage.art.showArchives([EFFECTS_ARCHIVE]).then(() => {
      if (!stage.life.over) stage.bursts.show(EFFECT.blood, wound(), 0.6);
    });
    // This is the one place where the loss becomes permanent, for weapons and spells alike.
    victim.health -= damage;
    if (victim.health > 0) creature.struck(false);
    else this.#kill(creature);
  }

  /**
   * Each death leads to `slain` and `personSlain`, but it counts as murder only if `isDeathSeen`
   * finds a witness.
   */
  #kill(creature: Creature): void {
    const { living, feet } = creature;
    creature.struck?.(true);
    living?.town.slain(creature, !isTransformedLycanthrope(this.world.player));
    if (isDeathSeen(this.world, feet, this.fights.stage?.foes)) this.world.events.crime.emit('Murder');
    this.world.events.personSlain.emit(creature);
    const things = rollLoot(LOOT_TABLE, { level: 1 });
    const { stage } = this.fights;
    // Without a running stage there is no pile, and the removal below then has nothing to do.
    const pile = stage?.piles.seedPile(things, creature.feet, {
      owner: OF_VICTIM,
      label: living?.res.name ?? 'world.look.person',
      radius: 0.7,
      height: 0.5,
      unsaved: true,
    });
    // The remains disappear with the body, once the player has left.
    const { creatures } = this.world.controller.scene.stage;
    // The listener hears of every removed creature, so it ignores the others and unsubscribes
    // itself once its own victim is gone.
    const stop = creatures.removed.on((gone) => {
      if (gone !== creature) return;
      stop();
      if (pile) stage?.piles.removePile(pile);
    });
  }
}
