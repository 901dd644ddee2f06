/** Treasure on the sea bed: lost chests, and wrecks with chests around them. */

import { SEA_BED } from '../../core/codes/seaBed';
import { LOOT_ARCHIVE, SEA_BED_ARCHIVE } from '../../core/codes/textures';
import { lwRng } from '../../core/maths/seed';
import { refill, savedForm, section } from '../../core/saveSection';
import { book } from '../../core/schema';
import { pixelKey, type Vec3 } from '../../core/units';
import type { BillboardBatch } from '../../render/types';
import type { ItemRecord } from '../../rules/items/item';
import { savedItems } from '../../rules/items/readItem';
import { findFor, rollLoot } from '../../rules/loot/lootTables';
import type { ItemPile } from '../../scenes/foes/itemPiles';
import { modSettingsOf } from '../../systems/settings/modSettings';
import { t } from '../../text/textManager';
import type { Fights } from '../fights/fights';
import type { Uses } from '../uses';
import { SEA_MOD, seaSetting } from './seaMod';

/** One in this many map pixels of the sea has lost chests, and one in this many a wreck. */
const PIXELS_PER_CHESTS = 3;
const PIXELS_PER_WRECK = 9;
/**
 * Lost chests per map pixel, chests per wreck, and the distance in metres at which these lie from the keel.
 */
const LOST_CHESTS = 2;
const WRECK_CHESTS = 3;
const WRECK_SPREAD = 5;
/** Record in the loot archive. */
const CHEST_RECORD = 1;
/** Size in metres of a wreck's sprite. */
const RIBS = { w: 9, h: 5.6 } as const;
/** Danger that chests are rolled with if the setting for treasure coves is on. */
const COVE_DANGER = 3;

interface Spot {
  readonly key: string;
  readonly position: Vec3;
  readonly inWreck: boolean;
}

const MAX_CHESTS = 500;
/** Keyed by chest. */
const SAVED = savedForm('sunken', book(savedItems(20), MAX_CHESTS));

export class Sunken {
  /** Remaining items of each chest that the player has changed, and of those placed now. */
  readonly #found = new Map<string, ItemRecord[]>();
  /** Contents of the placed chests as JSON, to see at removal whether they were changed. */
  readonly #laid = new Map<string, string>();
  #piles: ItemPile[] = [];
  #ribs: BillboardBatch[] = [];

  constructor(
    private readonly world: Uses<'controller' | 'player' | 'renderer'>,
    private readonly fights: Fights,
  ) {}

  /** Loads the textures that `lay` needs. */
  prepare(): Promise<void> {
    return this.world.controller.scene.stage.art.showArchives([SEA_BED_ARCHIVE]);
  }

  /**
   * Places the chests and wrecks of a map pixel. They are the same for every player until their chests are
   * emptied. `spots` are scene points on the bed that a diver can reach.
   */
  lay(px: number, py: number, spots: readonly Vec3[]): void {
    this.clear();
    if (!this.fights.stage || spots.length === 0) return;
    const random = lwRng('sunken', px, py);
    const hasChests = random() * PIXELS_PER_CHESTS < 1;
    const chests = Math.round(LOST_CHESTS * seaSetting('General.SeafloorLootRate', 1));
    const place = () => spots[Math.floor(random() * spots.length)]!;
    for (
      let find = 0;
      hasChests && find < Math.min(chests, seaSetting('General.MaxLiveLootObjects', 6));
      find++
    ) {
      this.#placeChest(
        { key: `sunken:${pixelKey(px, py)}:${find}`, position: place(), inWreck: false },
        px,
        py,
      );
    }
    for (let wreck = 0; wreck < seaSetting('General.MaxLiveTreasureClusters', 1); wreck++) {
      const chance = lwRng('wreck', px, py, wreck);
      if (chance() * PIXELS_PER_WRECK < seaSetting('General.TreasureClusterRate', 1))
        this.#placeWreck(px, py, wreck, spots[Math.floor(chance() * spots.length)]!);
    }
  }

  /** Places a wreck with her chests. */
  #placeWreck(px: number, py: number, wreck: number, [x, y, z]: Vec3): void {
    const { renderer } = this.world;
    const keel: Vec3 = [x, y - 0.4, z];
    // Without the archive, only the chests are placed.
    if (renderer.hasArchive(SEA_BED_ARCHIVE))
      this.#ribs.push(renderer.createBillboardBatch(SEA_BED_ARCHIVE, SEA_BED.indexOf('ribs'), RIBS, [keel]));
    for (let find = 0; find < WRECK_CHESTS; find++) {
      const angle = find * 2.1;
      const position: Vec3 = [x + Math.sin(angle) * WRECK_SPREAD, y, z + Math.cos(angle) * WRECK_SPREAD];
      this.#placeChest(
        { key: `wreck:${pixelKey(px, py)}:${wreck}:${find}`, position, inWreck: true },
        px,
        py,
      );
    }
  }

  #placeChest({ key, position, inWreck }: Spot, px: number, py: number): void {
    const { stage } = this.fights;
    if (!stage) return;
    const isCove = modSettingsOf(SEA_MOD)['General.TreasureCove'] === true;
    const { player } = this.world;
    const find = { ...findFor(player, isCove ? COVE_DANGER : 0), level: player.level + (inWreck ? 4 : 2) };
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
    // Unchanged chests need no entry: they are generated again. Beyond MAX_CHESTS, the oldest emptied chests
    // are forgotten, and so refilled.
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
