/**
 * Item piles in a scene: remains, dropped items, chests, arrows that stuck. Each can be opened and emptied.
 */

import { FLYING_ARROW_ARCHIVE, ITEM_WORLD_ARCHIVE, LOOT_ARCHIVE } from '../../core/codes/textures';
import type { MutableVec3, Vec3 } from '../../core/units';
import type { Releasable } from '../../render/types';
import type { ItemRecord } from '../../rules/items/item';
import { DROPPED } from '../../rules/items/pack';
import { itemWorldTexture } from '../../rules/items/templates';
import type { Stage } from '../stage';
import { type Thing, USE_REACH } from '../things';
import { stuckArrow } from './missileSprites';

export interface ItemPile {
  /** Its key in saves. */
  readonly key: string;
  readonly items: ItemRecord[];
  /** Shared with its `Thing`, whose position the scene shifts. */
  readonly position: MutableVec3;
  /** Name of the dead or the container, or the text key of that name. Null for an ordinary pile. */
  label: string | null;
  /** The feature that manages it: piles can be listed by owner. */
  owner: string;
  /** Record of its sprite; null if something else is visible, such as a body or a chest. */
  readonly record: number | null;
  /** Texture archive of the sprite. */
  readonly archive: number;
  readonly unsaved: boolean;
  /** Nothing can be put into it. */
  readonly noStore: boolean;
  /** Flight direction of a missile that sticks here. */
  readonly stuckDir: Vec3 | null;
}

export interface PileWishes {
  readonly key?: string;
  readonly label?: string | null;
  readonly owner?: string;
  readonly record?: number | null;
  readonly archive?: number;
  readonly unsaved?: boolean;
  /** Default: the same as `unsaved`. A feature that saves the list itself passes false. */
  readonly noStore?: boolean;
  readonly stuckDir?: Vec3 | null;
  readonly radius?: number;
  readonly height?: number;
  /** Collider key of the object that contains it. */
  readonly solid?: string | null;
}

interface Entry {
  readonly pile: ItemPile;
  readonly thing: Thing;
  sprites: readonly Releasable[];
  /** Key of the sprites that are shown now: they are only replaced if it changes. */
  shown: string;
}

interface Look {
  readonly archive: number;
  readonly record: number;
  readonly position: Vec3;
}

/** Owner of a dungeon's chests and heaps, which are filled again with its foes. */
export const IN_CHESTS = 'chests';
/** Owner of what a quest has put somewhere. It has its own sprite, too. */
export const OF_QUEST = 'quest';
/** Owner of what a murdered person carried. */
export const OF_VICTIM = 'victim';
/** Owner of the chests in houses that are not the player's. */
export const HOUSEHOLD = 'household';
/** Owner of the piles in the player's furniture, which adds them again each time. */
export const IN_FURNITURE = 'home';
/** Maximum fall of a dropped item in metres. */
const MAX_FALL_M = 40;

/** Where an item that is dropped at a point comes to rest. */
export function restingPlace(collider: Stage['collider'], [x, y, z]: Vec3): Vec3 {
  const fall = collider.raycast([x, y + 0.1, z], [0, -1, 0], MAX_FALL_M) - 0.1;
  return [x, Number.isFinite(fall) ? y - fall : y, z];
}
/** Records of LOOT_ARCHIVE. */
export const HEAP_RECORD = 0;
export const CHEST_RECORD = 1;
export const GOLD_RECORD = 7;
/** Minimum of a sprite's longer side in metres. Smaller ones would be hard to find. */
const MIN_SIZE_M = 0.42;
/** Up to this many items have their own sprites, `SPRITE_GAP_M` metres apart; more are shown as a heap. */
const MAX_SPRITES = 7;
const SPRITE_GAP_M = 0.34;

export class ItemPiles {
  readonly #entries = new Map<ItemPile, Entry>();
  #seeded = 0;

  constructor(
    private readonly stage: Stage,
    private readonly words: { name(pile: ItemPile): string; open(pile: ItemPile): void },
  ) {
    void stage.art.showArchives([ITEM_WORLD_ARCHIVE, LOOT_ARCHIVE]).then(() => {
      for (const entry of this.#entries.values()) this.#refresh(entry);
    });
  }

  get all(): IterableIterator<ItemPile> {
    return this.#entries.keys();
  }

  /** Piles of an owner, oldest first. */
  ofOwner(owner: string): ItemPile[] {
    return [...this.#entries.keys()].filter((pile) => pile.owner === owner);
  }

  /** Adds a pile. It uses the given list itself, not a copy. */
  seedPile(items: ItemRecord[], position: Vec3, wishes: PileWishes = {}): ItemPile {
    const at: MutableVec3 = [...position];
    const pile: ItemPile = {
      key: wishes.key ?? `pile${this.#seeded++}`,
      items,
      position: at,
      label: wishes.label ?? null,
      owner: wishes.owner ?? '',
      record: wishes.record ?? null,
      archive: wishes.archive ?? LOOT_ARCHIVE,
      unsaved: wishes.unsaved ?? false,
      noStore: wishes.noStore ?? wishes.unsaved ?? false,
      stuckDir: wishes.stuckDir ?? null,
    };
    const thing: Thing = {
      kind: 'loot',
      position: at,
      radius: wishes.radius ?? 0.45,
      height: wishes.height ?? 0.6,
      solid: wishes.solid ?? null,
      reach: USE_REACH,
      name: () => this.words.name(pile),
      use: () => this.words.open(pile),
    };
    this.stage.things.add(thing);
    const entry: Entry = { pile, thing, sprites: [], shown: '' };
    this.#entries.set(pile, entry);
    this.#refresh(entry);
    return pile;
  }

  /** The pile that a `Thing` belongs to, or null. */
  pileOf(thing: Thing): ItemPile | null {
    for (const entry of this.#entries.values()) if (entry.thing === thing) return entry.pile;
    return null;
  }

  removePile(pile: ItemPile): void {
    const entry = this.#entries.get(pile);
    if (!entry) return;
    this.#entries.delete(pile);
    this.stage.things.remove(entry.thing);
    for (const sprite of entry.sprites) sprite.release();
  }

  /** Updates a pile after a change of its items. An empty heap is removed. False if the pile is gone. */
  refresh(pile: ItemPile): boolean {
    const entry = this.#entries.get(pile);
    if (!entry) return false;
    this.#refresh(entry);
    const nothingLeft = pile.items.length === 0 && (pile.record !== null || pile.stuckDir !== null);
    if (nothingLeft) this.removePile(pile);
    return !nothingLeft;
  }

  /** The sprites of a pile: one for the whole, or one for each of a few dropped items. */
  #looksOf({ pile }: Entry): readonly Look[] {
    const { items, archive, record, position, owner } = pile;
    if (record === null || items.length === 0) return [];
    // Where nobody has fought, the archive may still be loading.
    const isLoading = archive === LOOT_ARCHIVE && !this.stage.art.renderer.hasArchive(archive);
    const heap = isLoading ? [] : [{ archive, record, position }];
    if (![DROPPED, OF_QUEST].includes(owner) || items.length > MAX_SPRITES) return heap;
    const [x, y, z] = position;
    const looks = items.flatMap((item, place): Look[] => {
      const [of, own] = itemWorldTexture(item) ?? [];
      if (of === undefined || own === undefined || !this.stage.art.renderer.hasArchive(of)) return [];
      const away = place === 0 ? 0 : SPRITE_GAP_M;
      const at: Vec3 = [x + Math.sin(place) * away, y, z + Math.cos(place) * away];
      return [{ archive: of, record: own, position: at }];
    });
    return looks.length === items.length ? looks : heap;
  }

  #sizeOf({ archive, record }: Look): { readonly w: number; readonly h: number } {
    const { w, h } = this.stage.art.renderer.spriteSize(archive, record);
    const scale = Math.max(1, MIN_SIZE_M / Math.max(w, h));
    return { w: w * scale, h: h * scale };
  }

  #refresh(entry: Entry): void {
    const { art } = this.stage;
    const looks = this.#looksOf(entry);
    const shown = looks.map(({ archive, record }) => `${archive}.${record}`).join(' ');
    if (shown === entry.shown) return;
    entry.shown = shown;
    for (const sprite of entry.sprites) sprite.release();
    const { stuckDir } = entry.pile;
    // Some data folders have no 3D arrow.
    const isArrow = stuckDir !== null && art.renderer.hasArchive(FLYING_ARROW_ARCHIVE);
    entry.sprites = looks.map((look) =>
      isArrow
        ? stuckArrow(art.renderer, look.position, stuckDir)
        : art.renderer.createBillboardBatch(look.archive, look.record, this.#sizeOf(look), [look.position]),
    );
  }

  release(): void {
    for (const pile of [...this.#entries.keys()]) this.removePile(pile);
  }
}
