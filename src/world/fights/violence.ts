/** What comes of a blow at somebody who does not fight: they run, or they fall, and whoever saw it tells the watch. */

import { hitSoundFor } from '../../combat/weapon/weaponSounds';
import { FOE } from '../../core/codes/foes';
import { EFFECTS_ARCHIVE } from '../../core/codes/textures';
import { calculateAttackDamage } from '../../rules/combat/formulas';
import type { Entity } from '../../rules/entity';
import { createFoe } from '../../rules/foes/createFoe';
import type { ItemRecord } from '../../rules/items/item';
import { rollLoot } from '../../rules/loot/lootTables';
import { EFFECT } from '../../scenes/foes/bursts';
import type { Creature } from '../../scenes/people/creatures';
import { t } from '../../text/textManager';
import { hudText } from '../../ui/notify';
import type { WorldRuntime } from '../worldRuntime';
import type { Fights } from './fights';

/** Townspeople are no fighters: they take a blow as the weakest of thieves does. */
const AS_WEAK_AS = FOE.Thief;
const PURSE = 'household';

export class Violence {
  readonly #bodies = new WeakMap<Creature, Entity>();

  constructor(
    private readonly world: WorldRuntime,
    private readonly fights: Fights,
  ) {
    world.hooks.strikePerson = (creature, weapon) => this.#strike(creature, weapon);
  }

  /** The player's weapon meets somebody of the town. */
  #strike(creature: Creature, weapon: ItemRecord | null): void {
    const { world } = this;
    const { stage } = this.fights;
    if (!stage || !creature.struck) return;
    let victim = this.#bodies.get(creature);
    if (!victim) {
      victim = createFoe(AS_WEAK_AS, 1, stage.random);
      this.#bodies.set(creature, victim);
      world.hooks.crime('Assault');
    }
    const say = (line: string) => hudText(line);
    const damage = calculateAttackDamage(world.player, victim, { weapon, random: stage.random, say });
    const [x, y, z] = creature.feet;
    const middle = [x, y + creature.height * 0.6, z] as const;
    world.playAt(hitSoundFor(weapon), middle, 0.9);
    if (damage <= 0) {
      creature.struck(false);
      return;
    }
    void stage.stage.art.showArchives([EFFECTS_ARCHIVE]).then(() => {
      if (!stage.closed) stage.bursts.show(EFFECT.blood, middle, 0.6);
    });
    victim.health -= damage;
    if (victim.health > 0) creature.struck(false);
    else this.#kill(creature);
  }

  #kill(creature: Creature): void {
    const { living } = creature;
    const wasSeen = living ? living.town.witnesses(creature.feet, living.res.id).length > 0 : false;
    creature.struck?.(true);
    living?.town.slain(creature);
    if (wasSeen) this.world.hooks.crime('Murder');
    const things = rollLoot(PURSE, { level: 1 });
    const { stage } = this.fights;
    const pile = stage?.piles.seedPile(things, creature.feet, {
      label: living?.res.name ?? t('world.look.person'),
      radius: 0.7,
      height: 0.5,
      unsaved: true,
    });
    // Somebody buries them as soon as the player is gone.
    const { creatures } = this.world.controller.scene.stage;
    const stop = creatures.removed.on((gone) => {
      if (gone !== creature) return;
      stop();
      if (pile) stage?.piles.removePile(pile);
    });
  }
}
