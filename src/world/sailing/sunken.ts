/** Treasure on the sea bed: lost chests, and wrecks with chests around them. */

import { LOOT_ARCHIVE } from '../../core/codes/textures';
import { lwRng } from '../../core/maths/seed';
import { pick, type RandomSource } from '../../core/random';
import { refill, savedForm, section } from '../../core/saveSection';
import { book } from '../../core/schema';
import { pixelKey, type Vec3 } from '../../core/units';
import type { ItemRecord } from '../../rules/items/item';
import { savedItems } from '../../rules/items/readItem';
import { findFor, rollLoot } from '../../rules/loot/lootTables';
import { CHEST_RECORD, type ItemPile } from '../../scenes/foes/itemPiles';
import { modSettingsOf } from '../../systems/settings/modSettings';
import type { Fights } from '../fights/fights';
import type { Uses } from '../uses';
import { SEA_MOD, seaSetting } from './seaMod';
import { SunkenShip } from './sunkenShip';

/** One in this many map pixels of the sea has lost chests, and one in this many a wreck. */
const PIXELS_PER_CHESTS = 3;
const PIXELS_PER_WRECK = 9;
/** Lost chests per map pixel, and chests per wreck. */
const LOST_CHESTS = 2;
const WRECK_CHESTS = 3;
/** Ships are lost on shallows, where their masts can be seen: the shallowest of this many spots has the wreck. */
const WRECK_SPOTS = 8;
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
  /** Contents of the chests that were placed as new, as JSON, to see at removal whether they were changed. */
  readonly #laid = new Map<string, string>();
  #piles: ItemPile[] = [];
  #ships: SunkenShip[] = [];

  constructor(
    private readonly world: Uses<'controller' | 'drawing' | 'events' | 'player'>,
    private readonly fights: Fights,
  ) {}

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
        this.#placeWreck(px, py, wreck, shallowest(spots, chance), chance);
    }
  }

  /** Places a wreck with her chests. */
  #placeWreck(px: number, py: number, wreck: number, at: Vec3, random: RandomSource): void {
    const name = `wreck:${pixelKey(px, py)}:${wreck}`;
    const keys = Array.from({ length: WRECK_CHESTS }, (_, find) => `${name}:${find}`);
    const isEmpty = () => keys.every((key) => this.#found.get(key)?.length === 0);
    const ship = new SunkenShip(this.world, name, at, random, isEmpty);
    this.#ships.push(ship);
    for (const [find, key] of keys.entries())
      this.#placeChest({ key, position: ship.beside(find), inWreck: true }, px, py);
  }

  #placeChest({ key, position, inWreck }: Spot, px: number, py: number): void {
    const { stage } = this.fights;
    if (!stage) return;
    const isCove = modSettingsOf(SEA_MOD)['General.TreasureCove'] === true;
    const { events, player } = this.world;
    const find = { ...findFor(player, isCove ? COVE_DANGER : 0), level: player.level + (inWreck ? 4 : 2) };
    const known = this.#found.get(key);
    const items = known ?? rollLoot('chest', find, lwRng('sunken', px, py, key));
    this.#found.set(key, items);
    if (!known) this.#laid.set(key, JSON.stringify(items));
    if (items.length === 0) return;
    const ground = stage.stage.collider.groundHeight(position[0], position[2]);
    const y = Number.isFinite(ground) ? ground : position[1];
    const pile = stage.piles.seedPile(items, [position[0], y, position[2]], {
      key,
      owner: 'sunken',
      label: 'sea.sunken',
      unsaved: true,
      noStore: false,
      archive: LOOT_ARCHIVE,
      record: CHEST_RECORD,
    });
    this.#piles.push(pile);
    if (!known) events.laid.emit(pile);
  }

  clear(): void {
    const piles = this.fights.stage?.piles;
    for (const pile of this.#piles) piles?.removePile(pile);
    this.#piles = [];
    // Beyond MAX_CHESTS, the oldest emptied chests are forgotten, and so refilled.
    refill(this.#found, this.#changed());
    this.#laid.clear();
    for (const [key, { length }] of this.#found)
      if (length === 0 && this.#found.size > MAX_CHESTS) this.#found.delete(key);
    for (const ship of this.#ships) ship.release();
    this.#ships = [];
  }

  /** Other chests need no entry: they are generated again. */
  #changed(): [key: string, items: ItemRecord[]][] {
    return [...this.#found].filter(([key, items]) => JSON.stringify(items) !== this.#laid.get(key));
  }

  readonly section = section(SAVED, {
    write: () => Object.fromEntries(this.#changed()),
    load: (found) => {
      this.clear();
      refill(this.#found, Object.entries(found));
    },
  });
}

function shallowest(spots: readonly Vec3[], random: RandomSource): Vec3 {
  const drawn = Array.from({ length: WRECK_SPOTS }, () => pick(random, spots));
  return drawn.reduce((best, spot) => (spot[1] > best[1] ? spot : best));
}
