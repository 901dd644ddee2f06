/**
 * Opens the inventory, character sheet, rest window and others by key, and passes them what they need from
 * the world.
 */

import { SOUND } from '../../core/codes/sounds';
import { LOOT_ARCHIVE } from '../../core/codes/textures';
import type { Vec3 } from '../../core/units';
import { isDead } from '../../rules/character/vitals';
import type { Entity } from '../../rules/entity';
import { isBroken } from '../../rules/items/condition';
import type { ItemRecord } from '../../rules/items/item';
import { givesLight } from '../../rules/items/lights';
import { makeGold } from '../../rules/items/makeItem';
import { DROPPED, STORED } from '../../rules/items/pack';
import { countOf } from '../../rules/items/stacks';
import { endEffects } from '../../rules/magic/activeEffects';
import { hasUse } from '../../rules/magic/useItem';
import {
  CHEST_RECORD,
  HEAP_RECORD,
  IN_CHESTS,
  type ItemPile,
  restingPlace,
} from '../../scenes/foes/itemPiles';
import { input } from '../../systems/input/input';
import { t } from '../../text/textManager';
import { type SheetPage, showCharacterSheet } from '../../ui/character/characterSheet';
import { mountEnhancedLevelUp } from '../../ui/character/enhancedLevelUp';
import { showMasterSkills } from '../../ui/character/masterSkillsWindow';
import type { SheetHost } from '../../ui/character/sheetHost';
import { showPickupFeedCards } from '../../ui/hud/pickupFeed';
import type { QuickShelf } from '../../ui/hud/quickKeys';
import { mountEnhancedInventory } from '../../ui/inventory/enhancedInventory';
import { itemLabel } from '../../ui/inventory/itemWords';
import { hudText } from '../../ui/notify';
import { pickFromList } from '../../ui/parts/pickFromList';
import { anyWindowOpen } from '../../ui/parts/windowStack';
import type { Fights } from '../fights/fights';
import { mayInterrupt } from '../mayInterrupt';
import type { WorldRuntime } from '../worldRuntime';
import { usePlayerItem } from './itemUse';
import { QuickLoot } from './quickLoot';
import { handsRefusal } from './refusals';
import type { Resting } from './resting';

/** Metres within which the inventory opens a pile that the player has dropped. */
const PILE_RANGE_M = 2;
const CHEST_VOLUME = 0.6;

/** Count of each kind of item, including gold. */
function countsOf({
  items,
  gold,
}: Pick<Entity, 'items' | 'gold'>): Map<string, { readonly haul: ItemRecord; readonly count: number }> {
  const counts = new Map<string, { readonly haul: ItemRecord; readonly count: number }>();
  // Gold is kept apart from the items, so it is turned into one for the count. Without gold there
  // is no entry, and readers of the map take a missing key as 0.
  for (const item of gold > 0 ? [...items, makeGold(gold)] : items) {
    // Stacks of 5 and 3 with the same template and name add up to 8, while a different name is
    // counted apart. The item kept for the key is the last one seen.
    const key = `${item.templateIndex} ${item.name}`;
    counts.set(key, { haul: item, count: (counts.get(key)?.count ?? 0) + countOf(item) });
  }
  return counts;
}

/**
 * Something that was taken. `count` can be less than the stack of `haul`, which may have held some
 * before.
 */
interface Haul {
  readonly key: string;
  readonly haul: ItemRecord;
  readonly count: number;
}

/**
 * The key is the name alone, unlike the keys of `countsOf`, so the two must not be matched against
 * each other.
 */
const asHaul = (item: ItemRecord): Haul => ({ key: item.name, haul: item, count: countOf(item) });

/** Shows what was taken: as cards at the side, or as a line of text. */
function showHaul(taken: readonly Haul[]): void {
  if (taken.length === 0 || showPickupFeedCards(taken)) return;
  // The label is made from a copy that has the taken count as its stack: 3 added to 7 are
  // announced as 3, and the stack of 10 in the pack is left alone.
  const things = taken.map(({ haul, count }) => itemLabel({ ...haul, stackCount: count }));
  hudText(t('combat.taken', { things }));
}

/**
 * Binds the keys on construction and releases them in `end`. Piles and the player's own inventory
 * both go through `#showInventory`; they differ in the callbacks for a change and for closing.
 */
export class PlayerWindows {
  readonly #undo: (() => void)[];
  readonly #loot: QuickLoot;
  /** Quick loot calls `openPile` for each item. The lid is heard only the first time. */
  #openChest: ItemPile | null = null;

  constructor(
    private readonly world: WorldRuntime,
    private readonly fights: Fights,
    stage: HTMLElement,
    private readonly resting: Resting,
    private readonly quick: QuickShelf,
    private readonly facts: Pick<SheetHost, 'age' | 'felt' | 'law' | 'holdings' | 'family'> & {
      wagonAtHand(): boolean;
    },
  ) {
    world.loot.open.answer('windows', (pile, changed) => this.openPile(pile, changed));
    this.#loot = new QuickLoot(world, fights, stage, (taken) => showHaul(taken.map(asHaul)));
    resting.finished = () => this.offerLevel();
    // These run as bare functions in `end`, so `resting.end` must work without its object, while
    // the end of the quick loot is wrapped to keep it.
    this.#undo = [
      resting.end,
      () => this.#loot.end(),
      input.onPressed('inventory', () => this.#loot.openWindow() || this.openInventory()),
      input.onPressed('characterSheet', () => this.openSheet('stats')),
      input.onPressed(
        'masterSkills',
        () => showMasterSkills(world.player),
        () => world.player.masterSkills?.on === true,
      ),
      input.onPressed('castSpell', () => this.openSheet('spells')),
      input.onPressed('useMagicItem', () => this.#pickMagicItem()),
      input.onPressed('rest', () => this.rest()),
    ];
  }

  openPile(pile: ItemPile, changed: () => void): void {
    // Comes before quick loot gets its turn, so the lid is also heard when no window opens. Three
    // calls in a row for the same chest play it once; closing the window forgets the chest.
    if (pile !== this.#openChest && this.#hasLid(pile))
      this.world.playAt(SOUND.ChestOpen, pile.position, CHEST_VOLUME);
    this.#openChest = pile;
    // True means that quick loot has dealt with the pile, and no window is needed.
    if (this.#loot.take(pile, changed)) return;
    // Only an empty body is turned away. An empty chest still opens, as things can be put into it.
    if (pile.items.length === 0 && this.fights.isBody(pile)) {
      hudText(t('combat.nothingLeft'));
      return;
    }
    const title = this.fights.pileName(pile);
    const before = countsOf({ items: pile.items, gold: 0 });
    // In the shared world, all players see what is in a chest.
    const mayStore = pile.owner === IN_CHESTS && !this.world.sharesLand;
    // Runs after each move in the window. `mayStore` was settled on opening, because the owner
    // changes here: asked again after the first item, it would be false and the chest could not
    // change back.
    const moved = () => {
      const now = countsOf({ items: pile.items, gold: 0 });
      // Compared with the contents on opening. With 2 torches at first, a third makes the chest
      // STORED, and taking it out again makes it IN_CHESTS.
      const hasMore = [...now].some(([key, { count }]) => count > (before.get(key)?.count ?? 0));
      if (mayStore) pile.owner = hasMore ? STORED : IN_CHESTS;
      changed();
    };
    this.#showInventory({ title, items: pile.items, noStore: pile.noStore }, true, moved, () => {
      this.#openChest = null;
      const left = countsOf({ items: pile.items, gold: 0 });
      // Starts from what lay there on opening: 5 arrows of which 2 are left count as 3 taken.
      // Things that the player put in and took back are not reported.
      const taken = [...before].flatMap(([key, { haul: item, count }]) => {
        const missing = count - (left.get(key)?.count ?? 0);
        return missing > 0 ? [{ item, count: missing }] : [];
      });
      if (taken.length > 0) this.world.events.looted.emit(pile, taken);
    });
  }

  #hasLid(pile: ItemPile): boolean {
    const { label, archive, record } = pile;
    // A null record counts as a chest too, so the label below has to tell it from a nameless heap.
    const isChest = archive === LOOT_ARCHIVE && (record === null || record === CHEST_RECORD);
    return isChest && label !== null && !this.fights.isBody(pile);
  }

  openInventory(): void {
    const [x, y, z] = this.world.body.pos;
    const piles = this.fights.stage?.piles;
    let pile = piles
      ?.ofOwner(DROPPED)
      .find(({ position: [px, py, pz] }) => Math.hypot(px - x, py - y, pz - z) < PILE_RANGE_M);
    // The window edits this very array. It belongs to the pile if one is near; otherwise it is new
    // and becomes the pile's own with the first drop.
    const items: ItemRecord[] = pile?.items ?? [];
    // `pile` is set again after seeding, so that the next change refreshes that pile and does not
    // create another.
    this.#showInventory({ title: t('gear.ground'), items }, false, () => {
      // The first dropped item creates the pile, also if the last torch in it has burnt out meanwhile.
      if (!(pile && piles?.refresh(pile)) && items.length > 0)
        pile = piles?.seedPile(items, this.#below(), { owner: DROPPED, record: HEAP_RECORD });
    });
  }

  /** Where dropped things come to rest: on the ground below a player who floats or hangs, but not under water. */
  #below(): Vec3 {
    const { body, controller } = this.world;
    const [x, y, z] = body.pos;
    const [, ground] = restingPlace(controller.scene.stage.collider, body.pos);
    // The lower of player and water surface, but never below the ground. With ground at 0 and
    // water at 3, a player at 5 drops things at 3; without water they land at 0.
    return [x, Math.max(ground, Math.min(y, controller.scene.waterAt(x, z) ?? ground)), z];
  }

  #showInventory(
    other: { readonly title: string; readonly items: ItemRecord[]; readonly noStore?: boolean },
    looting: boolean,
    changed: () => void,
    closed = () => {},
  ): void {
    const { world } = this;
    if (world.combat.isPlayerDown()) return;
    const refusal = handsRefusal(world.player);
    if (refusal) {
      hudText(refusal);
      return;
    }
    // Taken before the window opens and with gold included, so that found gold shows up in the
    // haul.
    const before = countsOf(world.player);
    mountEnhancedInventory({
      entity: world.player,
      quick: this.quick,
      // A function, as the weapon may change while the window is open.
      weapon: () => this.fights.weapon.arm.weapon,
      other,
      looting,
      wagonAtHand: this.facts.wagonAtHand(),
      use: (item) => {
        const line = this.#use(item);
        // Launching a boat closes the inventory, which would have shown the line.
        if (line && !anyWindowOpen()) hudText(line);
        return line;
      },
      canUse: (item) => hasUse(item) || givesLight(item),
      changed,
      closed: () => {
        // Runs for every inventory, before the check for looting, as a pile must report what was
        // taken from it.
        closed();
        if (!looting) return;
        // Difference to the pack on opening: 35 gold after 10 gives 25. Kinds that shrank or
        // stayed equal are filtered out below.
        const haul = [...countsOf(world.player)].map(([key, { haul: item, count }]) => ({
          key,
          haul: item,
          count: count - (before.get(key)?.count ?? 0),
        }));
        showHaul(haul.filter(({ count }) => count > 0));
      },
    });
  }

  openSheet(page: SheetPage): void {
    const { world, fights } = this;
    const host: SheetHost = {
      weapon: this.fights.weapon.arm.weapon,
      entity: world.player,
      quick: this.quick,
      cast: (spell) => fights.weapon.castSpell(spell),
      ...this.facts,
      minutes: () => world.clock.ownMinutes,
      highestRank: () => world.others.highestReview,
      owedBy: (guild) => world.others.standing?.owedBy(guild) ?? 0,
      // Compares the effect itself, so another effect of the same kind goes on.
      endEffect: (effect) => endEffects(world.player, (other) => other === effect),
      levelUp: () => mountEnhancedLevelUp(world.player),
      rest: () => this.rest(),
      useMagicItem: () => this.#pickMagicItem(),
    };
    showCharacterSheet(host, page);
  }

  /**
   * Serves both the key and the character sheet. When the rest is finished, `offerLevel` is
   * called.
   */
  rest(): void {
    this.resting.open();
  }

  /** Offers a pending level-up after a rest. If a fight goes on behind the window, it waits for the next rest. */
  offerLevel(): void {
    const { world } = this;
    const { player, windowsPause } = world;
    if (!player.readyToLevelUp || isDead(player)) return;
    // The window opens if windows pause the world, or else if the player may be interrupted now.
    if (windowsPause || mayInterrupt(world)) mountEnhancedLevelUp(player);
  }

  /**
   * Returns the line to show, or null, and leaves showing it to the caller: the inventory does so
   * itself, the list of magic items uses the HUD.
   */
  #use(item: ItemRecord): string | null {
    return usePlayerItem(this.world, item, (spell) => this.fights.weapon.releaseSpell(spell));
  }

  #pickMagicItem(): void {
    const { player } = this.world;
    const refusal = handsRefusal(player);
    if (refusal) {
      hudText(refusal);
      return;
    }
    const things = player.items.filter((item) => hasUse(item) && !isBroken(item));
    if (things.length === 0) {
      // Tells a player who carries unidentified things that these are all there is, rather than
      // that nothing magic is there.
      const hasStrange = player.items.some(({ unidentified }) => unidentified);
      hudText(t(hasStrange ? 'gear.onlyStrange' : 'gear.noMagic'));
      return;
    }
    const use = (index: number) => {
      // The index refers to the list as it was filtered on opening, so `things` must not be
      // filtered anew here.
      const line = this.#use(things[index]!);
      if (line) hudText(line);
    };
    pickFromList(things.map(itemLabel), use, t('keys.action.useMagicItem'));
  }

  end(): void {
    for (const undo of this.#undo) undo();
  }
}
