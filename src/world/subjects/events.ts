/** Events that any feature can subscribe to. */

import type { Fighter } from '../../combat/battlefield';
import { Emitter } from '../../core/emitter';
import type { SoftBody } from '../../player/playerMotor';
import type { Profession } from '../../rules/crafts/professions';
import type { Entity, SpellRecord } from '../../rules/entity';
import type { ItemRecord } from '../../rules/items/item';
import type { Foe } from '../../scenes/foes/foe';
import type { ItemPile } from '../../scenes/foes/itemPiles';
import type { Creature } from '../../scenes/people/creatures';
import type { BuildingSite } from '../../scenes/scene';
import type { Aim } from '../../scenes/things';

export interface Looted {
  readonly item: ItemRecord;
  readonly count: number;
}

export interface Harvest {
  readonly profession: Profession;
  /** A great animal, which has a daily limit. */
  readonly isGreat: boolean;
}

export class Events {
  /** The player has attacked a foe. `lost` is the damage, 0 for a miss. */
  readonly foeStruck = new Emitter<[foe: Fighter, lost: number]>();
  readonly foeDied = new Emitter<[foe: Foe, byPlayer: boolean, killer: Foe | null]>();
  /** The player, or another player, has spared a foe that had surrendered. It leaves for good. */
  readonly foeSpared = new Emitter<[foe: Foe]>();
  /** The player's attack has hit no foe. `reach` is in metres. */
  readonly wallStruck = new Emitter<[reach: number]>();
  /** A spell of the player has hit its target, or nothing. For effects that only the world can apply. */
  readonly spellCast = new Emitter<[spell: SpellRecord, target: Entity | null]>();
  /** The player has killed a person who did not fight. */
  readonly personSlain = new Emitter<[creature: Creature]>();
  /** The player has broken a law, here or in another region. */
  readonly crime = new Emitter<[crime: string, region?: number]>();
  /** The player has forced the door of a building that is closed to them, and goes in. */
  readonly brokeIn = new Emitter<[site: BuildingSite]>();
  /** Somebody has called the watch because of the player. */
  readonly watchCalled = new Emitter();
  /** The watch has the player. */
  readonly arrested = new Emitter();
  /** The town that the player is in is free of raiders, and the player had a part in it. */
  readonly townFreed = new Emitter();
  /** The lord of a breach has died, killed by any player or foe. */
  readonly breachClosed = new Emitter();
  /** The summoner of a breach's rite has died or was spared. */
  readonly riteBroken = new Emitter();
  /** The player has taken items from a chest or a body. */
  readonly looted = new Emitter<[pile: ItemPile, taken: readonly Looted[]]>();
  /** A new container is in the open land or on the sea bed. Friends may have been there before. */
  readonly laid = new Emitter<[pile: ItemPile]>();
  /** The player comes near a camp of robbers or the breach, at this point of the scene. */
  readonly campNoticed = new Emitter<[x: number, z: number]>();
  /** The player has gathered something. */
  readonly gathered = new Emitter<[harvest: Harvest]>();
  /** Other ground than before is proven for precious ore. */
  readonly groundProven = new Emitter();
  /** The player starts to sleep, in a bed or by a fire. */
  readonly liesDown = new Emitter<[hours: number]>();
  /** For each movement step, and for the camera behind the player: adds obstacles to `to`, besides people and trees. */
  readonly seeksObstacles = new Emitter<[to: SoftBody[]]>();
  /** The player's target, several times per second. Null if there is none. */
  readonly aimed = new Emitter<[aim: Aim | null, inReach: boolean]>();
}
