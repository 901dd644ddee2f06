/** What lies on the bed of the sea until somebody fetches it: chests that were lost, and ships that went down with all they had. */

import { SEA_BED } from '../../core/codes/seaBed';
import { LOOT_ARCHIVE, SEA_BED_ARCHIVE } from '../../core/codes/textures';
import { lwRng } from '../../core/maths/seed';
import { refill, savedForm, section } from '../../core/saveSection';
import { book } from '../../core/schema';
import { pixelKey, type Vec3 } from '../../core/units';
import type { BillboardBatch } from '../../render/types';
import type { ItemRecord } from '../../rules/items/item';
import { savedItems } from '../../rules/items/readItem';
import { rollLoot } from '../../rules/loot/lootTables';
import type { ItemPile } from '../../scenes/foes/itemPiles';
import { modSettingsOf } from '../../systems/settings/modSettings';
import { t } from '../../text/textManager';
import type { Fights } from '../fights/fights';
import type { Uses } from '../uses';
import { SEA_MOD, seaWish } from './seaMod';

/** One map pixel of the sea in so many has lost chests on its bed, and one in so many a wreck. */
const CHESTS_IN = 3;
const WRECK_IN = 9;
/** Chests of a map pixel and of a wreck, and metres around her keel at which hers lie. */
const CHESTS = 2;
const HOLD = 3;
const SPILT = 5;
/** Of the loot archive. */
const CHEST_RECORD = 1;
/** Metres of her picture. */
const RIBS = { w: 9, h: 5.6 } as const;
/** A cove of treasure is worth as much as a place with this danger. */
const COVE = 3;

interface Spot {
  readonly key: string;
  readonly position: Vec3;
  readonly inWreck: boolean;
}

const MAX_CHESTS = 500;
/** By the place of the chest. */
const SAVED = savedForm('sunken', book(savedItems(20), MAX_CHESTS));

export class Sunken {
  /** What is left in each chest that the player has opened, or can see now. */
  readonly #found = new Map<string, ItemRecord[]>();
  /** What was in those that the player can see, as text. */
  readonly #laid = new Map<string, string>();
  #piles: ItemPile[] = [];
  #ribs: BillboardBatch[] = [];

  constructor(
    private readonly world: Uses<'controller' | 'player' | 'renderer'>,
    private readonly fights: Fights,
  ) {}

  /** Fetches the pictures that `lay` puts up. */
  prepare(): Promise<void> {
    return this.world.controller.scene.stage.art.showArchives([SEA_BED_ARCHIVE]);
  }

  /**
   * The same finds for everybody, until somebody has fetched them. `spots` are places on the bed that a diver reaches,
   * in the scene.
   */
  lay(px: number, py: number, spots: readonly Vec3[]): void {
    this.clear();
    if (!this.fights.stage || spots.length === 0) return;
    const random = lwRng('sunken', px, py);
    const hasChests = random() * CHESTS_IN < 1;
    const chests = Math.round(CHESTS * seaWish('General.SeafloorLootRate', 1));
    const place = () => spots[Math.floor(random() * spots.length)]!;
    for (
      let find = 0;
      hasChests && find < Math.min(chests, seaWish('General.MaxLiveLootObjects', 6));
      find++
    ) {
      this.#lay({ key: `sunken:${pixelKey(px, py)}:${find}`, position: place(), inWreck: false }, px, py);
    }
    for (let wreck = 0; wreck < seaWish('General.MaxLiveTreasureClusters', 1); wreck++) {
      const chance = lwRng('wreck', px, py, wreck);
      if (chance() * WRECK_IN < seaWish('General.TreasureClusterRate', 1))
        this.#goDown(px, py, wreck, spots[Math.floor(chance() * spots.length)]!);
    }
  }

  /** A ship lies there with her hold around her. */
  #goDown(px: number, py: number, wreck: number, [x, y, z]: Vec3): void {
    const { renderer } = this.world;
    const keel: Vec3 = [x, y - 0.4, z];
    // A folder without their picture has the hold alone.
    if (renderer.knows(SEA_BED_ARCHIVE))
      this.#ribs.push(renderer.createBillboardBatch(SEA_BED_ARCHIVE, SEA_BED.indexOf('ribs'), RIBS, [keel]));
    for (let find = 0; find < HOLD; find++) {
      const angle = find * 2.1;
      const position: Vec3 = [x + Math.sin(angle) * SPILT, y, z + Math.cos(angle) * SPILT];
      this.#lay({ key: `wreck:${pixelKey(px, py)}:${wreck}:${find}`, position, inWreck: true }, px, py);
    }
  }

  #lay({ key, position, inWreck }: Spot, px: number, py: number): void {
    const { stage } = this.fights;
    if (!stage) return;
    const isCove = modSettingsOf(SEA_MOD)['General.TreasureCove'] === true;
    const find = { level: this.world.player.level + (inWreck ? 4 : 2), danger: isCove ? COVE : 0 };
    const items = this.#found.get(key) ?? rollLoot('chest', find, lwRng('sunken', px, py, key));
    this.#found.set(key, items);
    this.#laid.set(key, JSON.stringify(items));
    if (items.length === 0) return;
    const ground = stage.stage.collider.groundHeight(position[0], position[2]);
    const y = Number.isFinite(ground) ? ground : position[1];
    this.#piles.push(
      stage.piles.seedPile(items, [position[0], y, position[2]], {
        key,
        owner: 'sunken',
        label: t('sea.sunken'),
        unsaved: true,
        archive: LOOT_ARCHIVE,
        record: CHEST_RECORD,
        size: 1,
      }),
    );
  }

  clear(): void {
    const piles = this.fights.stage?.piles;
    for (const pile of this.#piles) piles?.removePile(pile);
    this.#piles = [];
    // Untouched chests are found again as they were. The oldest empty ones fill again some day.
    for (const [key, laid] of this.#laid)
      if (JSON.stringify(this.#found.get(key)) === laid) this.#found.delete(key);
    this.#laid.clear();
    for (const [key, { length }] of this.#found)
      if (length === 0 && this.#found.size > MAX_CHESTS) this.#found.delete(key);
    for (const ribs of this.#ribs) ribs.release();
    this.#ribs = [];
  }

  readonly section = section(SAVED, {
    write: () => Object.fromEntries(this.#found),
    load: (found) => {
      this.clear();
      refill(this.#found, Object.entries(found));
    },
  });
}
