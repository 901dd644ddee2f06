/** A foe in a scene: its entity, AI, sprite and state. */

import type { Fighter, Leader } from '../../combat/battlefield';
import type { EnemyAI } from '../../combat/foes/enemyAI';
import { FOE } from '../../core/codes/foes';
import type { MutableVec3, Vec3 } from '../../core/units';
import type { Figure } from '../../render/types';
import type { Entity } from '../../rules/entity';
import type { ItemRecord } from '../../rules/items/item';
import {
  type ConcealedLook,
  concealedOpacity,
  concealmentVisual,
  PLAIN,
} from '../../rules/magic/concealment';
import { readSetting } from '../../systems/settings/settings';
import type { Creature } from '../people/creatures';
import { type FoeOwner, isSharedOwner, OWNERS } from './foeOwner';
import type { ItemPile } from './itemPiles';

/** Seconds for which a foe is red after a hit. */
const FLASH = 0.16;
/** Foes that are always translucent. */
const SPECTRES: readonly number[] = [FOE.Ghost, FOE.Wraith];
const SPECTRE_OPACITY = 0.6;

/** The quest that a foe belongs to, in the same form as for items. */
export type FoeQuest = NonNullable<ItemRecord['quest']>;

/** Options for adding a foe. */
export interface FoeEntry {
  readonly feet: Vec3;
  readonly yaw: number;
  readonly owner: FoeOwner;
  readonly quest?: FoeQuest | null;
  /** The camp or breach that it belongs to, for owners with several. */
  readonly site?: string;
  /** For foes that are looked up by key, or need the same key in several players' games. */
  readonly key?: string;
  readonly loot?: ItemRecord[];
  /** Whether saves contain it. Default: as its owner has it. */
  readonly saved?: boolean;
  /** Overrides the sprite of its kind. */
  readonly archive?: number;
}

/**
 * What limits its actions. `waits`: it was told to wait until somebody attacks it. `yielded`: it has
 * surrendered and can be killed or spared. `leaves`: it was spared or sent away.
 */
export type Stance = 'free' | 'waits' | 'yielded' | 'leaves';

const concealedLook = (): ConcealedLook => {
  if (readSetting('Video', 'ShowConcealed')) return 'clear';
  return readSetting('Video', 'EnhancedCombatVisuals') ? 'shimmer' : 'none';
};

export class Foe implements Creature {
  readonly kind = 'foe';
  dead = false;
  /** A friendly foe that does not block the way. */
  letsBy = false;
  stance: Stance = 'free';
  owner: FoeOwner;
  readonly quest: FoeQuest | null;
  readonly site: string;
  /**
   * Whether it is still there when the player returns from far away, and whether saves contain it: see
   * `OWNERS`.
   */
  stays: (typeof OWNERS)[FoeOwner]['stays'];
  saved: boolean;
  pile: ItemPile | null = null;
  /** An animal that the player or a companion has killed, and that is not skinned yet. */
  isGame = false;
  hurtBy: Fighter | null = null;
  /** Whom it follows while it has no target. */
  leader: Leader | null = null;
  /** Game minute of its death. */
  _diedAt: number | null = null;
  /** Its key in the scene's save. */
  readonly key: string;
  #flash = 0;
  #seconds = 0;
  readonly #phase = Math.random() * Math.PI * 2;
  #hitAt = Number.NEGATIVE_INFINITY;

  constructor(
    readonly ai: EnemyAI,
    public figure: Figure | null,
    /** Items on its remains. */
    readonly loot: ItemRecord[],
    { owner, quest = null, site = '', saved = OWNERS[owner].saved }: FoeEntry,
  ) {
    this.key = ai.key;
    if (figure) figure.scale = ai.entity.stature ?? 1;
    this.owner = owner;
    ai.meetsOthers = isSharedOwner(owner, this.key);
    this.quest = quest;
    this.site = site;
    this.stays = OWNERS[owner].stays;
    this.saved = saved;
  }

  /** It has surrendered, whatever happened afterwards. */
  get yielded(): boolean {
    return this.stance === 'yielded' || this.stance === 'leaves';
  }

  /** It attacks the player's side. */
  get isHostile(): boolean {
    return !this.dead && this.stance === 'free' && !this.ai.ourSide && !this.ai.calmed;
  }

  /** Detaches it from its owner: it attacks the player or wanders around. */
  leaveOwner(): void {
    this.owner = 'wanderer';
    this.ai.meetsOthers = isSharedOwner(this.owner, this.key);
    this.stays = OWNERS.wanderer.stays;
    this.saved = OWNERS.wanderer.saved;
  }

  /** It walks away, and is not there when the player comes back. */
  leaveForGood(from: Fighter): void {
    this.ai.leave(from);
    this.saved = false;
  }

  /** Whether it can be removed while the player is far away. */
  get isForgotten(): boolean {
    // Its remains may have an item that a quest needs.
    if (this.dead && this.pile?.items.some(({ quest }) => quest !== undefined)) return false;
    return this.stays === 'never' || (this.dead && this.stays === 'alive');
  }

  get entity(): Entity {
    return this.ai.entity;
  }

  get feet(): MutableVec3 {
    return this.ai.feet;
  }

  get shown(): MutableVec3 {
    return this.ai.shown;
  }

  get yaw(): number {
    return this.ai.yaw;
  }

  set yaw(yaw: number) {
    this.ai.yaw = yaw;
  }

  get groundKey(): string | null {
    return this.ai.groundKey;
  }

  carry(dx: number, dy: number, dz: number): void {
    this.ai.carry(dx, dy, dz);
  }

  get radius(): number {
    return this.ai.radius;
  }

  get height(): number {
    return this.ai.height;
  }

  offsetOrigin(dx: number, dz: number): void {
    this.ai.offsetOrigin(dx, dz);
  }

  /** Revives it with full health and without a target. */
  rise(): void {
    this.dead = false;
    this.stance = 'free';
    this.pile = null;
    this.hurtBy = null;
    this._diedAt = null;
    this.loot.length = 0;
    this.entity.health = this.entity.maxHealth;
  }

  flash(): void {
    this.#flash = FLASH;
    this.#hitAt = this.#seconds;
  }

  /** Updates the sprite. */
  show(seconds: number): void {
    const { figure, ai } = this;
    if (!figure) return;
    this.#flash = Math.max(0, this.#flash - seconds);
    const red = this.#flash > 0 ? 0.45 : 1;
    figure.tint[1] = red;
    figure.tint[2] = red;
    this.#seconds += seconds;
    const look = this.dead
      ? PLAIN
      : concealmentVisual(
          { entity: this.entity, hitAt: this.#hitAt, phase: this.#phase },
          concealedLook(),
          this.#seconds,
        );
    const isSpectre = !this.dead && SPECTRES.includes(this.entity.careerIndex);
    figure.opacity = concealedOpacity(look) * (isSpectre ? SPECTRE_OPACITY : 1);
    if (this.dead) {
      figure.pose = 'dead';
      figure.poseTime = 0;
    } else if (ai.attack.busy) {
      figure.pose = 'strike';
      figure.poseTime = ai.attack.animationTime;
    } else if (ai.caster.busy) {
      figure.pose = 'strike';
      figure.poseTime = ai.caster.animationTime;
    } else if (ai.hurtTime > 0 || this.stance === 'yielded') {
      figure.pose = 'hurt';
      figure.poseTime = 0;
    } else {
      figure.pose = ai.moving || ai.flies ? 'walk' : 'stand';
      figure.poseTime = null;
    }
  }
}
