/** Things that lie in a scene: remains, dropped goods, chests, arrows that stuck. Each can be opened and emptied. */

import { LOOT_ARCHIVE } from '../../core/codes/textures';
import type { MutableVec3, Vec3 } from '../../core/units';
import type { BillboardBatch } from '../../render/types';
import type { ItemRecord } from '../../rules/items/item';
import type { Stage } from '../stage';
import { type Thing, USE_REACH } from '../things';

export interface ItemPile {
  /** Names it in saves. */
  readonly key: string;
  readonly items: ItemRecord[];
  /** Moves with its thing, which the scene's list shifts. */
  readonly position: MutableVec3;
  /** Whose remains, or what kind of chest; null for a plain heap. */
  label: string | null;
  /** Who answers for it: piles of one owner can be listed and thinned out. */
  readonly owner: string;
  /** Its picture, or null for a pile that is seen by something else: a body, a chest. */
  readonly record: number | null;
  /** Whose picture that is: the loot archive's, unless told otherwise. */
  readonly archive: number;
  readonly unsaved: boolean;
  /** Nothing can be put in. */
  readonly noStore: boolean;
  /** The way a missile flew that sticks here. */
  readonly stuckDir: Vec3 | null;
}

export interface PileWishes {
  readonly key?: string;
  readonly label?: string | null;
  readonly owner?: string;
  readonly record?: number | null;
  readonly archive?: number;
  /** Metres of its picture. */
  readonly size?: number;
  readonly unsaved?: boolean;
  readonly noStore?: boolean;
  readonly stuckDir?: Vec3 | null;
  readonly radius?: number;
  readonly height?: number;
  /** Solid key of the thing that holds it. */
  readonly solid?: string | null;
}

interface Entry {
  readonly pile: ItemPile;
  readonly thing: Thing;
  readonly size: number;
  batch: BillboardBatch | null;
}

export const HEAP_RECORD = 0;
const HEAP_SIZE = 0.7;

export class ItemPiles {
  readonly #entries = new Map<ItemPile, Entry>();
  #seeded = 0;

  constructor(
    private readonly stage: Stage,
    private readonly words: { name(pile: ItemPile): string; open(pile: ItemPile): void },
  ) {}

  get all(): IterableIterator<ItemPile> {
    return this.#entries.keys();
  }

  /** The oldest first. */
  ofOwner(owner: string): ItemPile[] {
    return [...this.#entries.keys()].filter((pile) => pile.owner === owner);
  }

  /** The pile keeps the very list that it is given. */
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
      noStore: wishes.noStore ?? false,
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
    const entry: Entry = { pile, thing, size: wishes.size ?? HEAP_SIZE, batch: null };
    this.#entries.set(pile, entry);
    this.#refresh(entry);
    return pile;
  }

  removePile(pile: ItemPile): void {
    const entry = this.#entries.get(pile);
    if (!entry) return;
    this.#entries.delete(pile);
    this.stage.things.remove(entry.thing);
    if (entry.batch) this.stage.art.renderer.destroyBillboardBatch(entry.batch);
  }

  /** Its picture is there exactly as long as it holds something; a heap without anything is gone. */
  refresh(pile: ItemPile): void {
    const entry = this.#entries.get(pile);
    if (!entry) return;
    this.#refresh(entry);
    const nothingLeft = pile.items.length === 0 && (pile.record !== null || pile.stuckDir !== null);
    if (nothingLeft) this.removePile(pile);
  }

  #refresh(entry: Entry): void {
    const { pile, size } = entry;
    const { renderer } = this.stage.art;
    if (pile.record === null) return;
    if (pile.items.length === 0 && entry.batch) {
      renderer.destroyBillboardBatch(entry.batch);
      entry.batch = null;
    } else if (pile.items.length > 0 && !entry.batch) {
      entry.batch = renderer.createBillboardBatch(pile.archive, pile.record, size, [pile.position]);
    }
  }

  release(): void {
    for (const pile of [...this.#entries.keys()]) this.removePile(pile);
  }
}
