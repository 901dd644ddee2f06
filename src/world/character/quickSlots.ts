/** Quick slots: keys that cast a spell, draw a weapon, drink a potion or light a torch without a window. */

import { BUSY_SECONDS } from '../../combat/weapon/playerArm';
import { savedForm, section } from '../../core/saveSection';
import {
  findQuick,
  isSpell,
  type QuickThing,
  quickName,
  quickSlotsOf,
  quickThing,
  SAVED_QUICK_SLOTS,
} from '../../rules/character/quickSlots';
import { isDead } from '../../rules/character/vitals';
import type { SpellRecord } from '../../rules/entity';
import { isArrow } from '../../rules/items/condition';
import { displacedBy, slotsFor, unequipItem, wearRefusal } from '../../rules/items/equip';
import { SLOT } from '../../rules/items/equipSlots';
import type { ItemRecord } from '../../rules/items/item';
import { burningLight } from '../../rules/items/lights';
import { makeArrows } from '../../rules/items/makeItem';
import { countAll, countOf } from '../../rules/items/stacks';
import { isBow, weaponKind } from '../../rules/items/weapons';
import { castRefusal } from '../../rules/magic/cast';
import { hasUse, usesLeft } from '../../rules/magic/useItem';
import { input } from '../../systems/input/input';
import { t } from '../../text/textManager';
import { QuickBar, type QuickBarView, type QuickView } from '../../ui/hud/quickBar';
import { type QuickShelf, quickAction, quickKeyName } from '../../ui/hud/quickKeys';
import { showQuickWheel } from '../../ui/hud/quickWheel';
import { displacedText, itemName, refusalText } from '../../ui/inventory/itemWords';
import { wearItem } from '../../ui/inventory/wearItem';
import { hudText } from '../../ui/notify';
import type { Fights } from '../fights/fights';
import type { WorldRuntime } from '../worldRuntime';
import { usePlayerItem } from './itemUse';
import { handsRefusal } from './refusals';

/** Seconds between updates of the bar. */
const UPDATE_INTERVAL_S = 0.15;
/** Its picture stands beside the number, also when none are left. */
const ARROW = makeArrows(1);

/**
 * Slot number 0 counts as worn too, because the test asks for the type and not for a truthy value.
 */
const isWorn = (item: ItemRecord) => typeof item.equipSlot === 'number';

const SAVED = savedForm('quickSlots', SAVED_QUICK_SLOTS);

/**
 * A slot does not hold the item or spell itself, but a small saved record made by `quickThing`.
 * Each use and each drawing of the bar looks the thing up again with `findQuick`. So a slot keeps
 * its record when the last potion is drunk, and works again as soon as the player has a matching
 * thing.
 */
export class QuickSlots implements QuickShelf {
  #slots = quickSlotsOf([]);
  readonly #bar: QuickBar;
  readonly #undo: (() => void)[];
  #sinceUpdate = 0;
  /** Weapon chosen during an attack. */
  #next: ItemRecord | null = null;
  /**
   * Seconds for which the weapon in `#next` still waits for the arm.
   */
  #waitLeft = 0;

  constructor(
    private readonly world: WorldRuntime,
    private readonly fights: Fights,
    stage: HTMLElement,
  ) {
    this.#bar = new QuickBar(stage);
    // Answers yes only if a slot finds this very item object now, not merely one that looks the
    // same.
    world.hands.onQuickKey.answer('quickSlots', (item) =>
      this.#slots.some((laid) => laid !== null && findQuick(world.player, laid) === item),
    );
    // Each key is bound to a slot number, not to the content. `use` reads `#slots` at the time of
    // the press, so the bindings stay right when `put` or a loaded game replaces the array.
    this.#undo = [
      ...this.#slots.map((_, slot) => input.onPressed(quickAction(slot), () => this.use(slot))),
      input.onPressed('quickWheel', () => this.#openWheel()),
      world.played.on((seconds) => this.#update(seconds)),
      () => this.#bar.end(),
    ];
  }

  names(): readonly (string | null)[] {
    return this.#slots.map((laid) => laid && this.#viewSlot(laid).name);
  }

  /** Assigns a thing to a slot and removes it from any other. */
  put(slot: number, thing: ItemRecord | SpellRecord): void {
    const laid = quickThing(thing);
    // Two lookups of the same thing give different objects, so the records are compared as text.
    // An empty slot yields null and is left as it is.
    const same = (other: QuickThing | null) => other && JSON.stringify(other) === JSON.stringify(laid);
    // The test for the slot comes first, so putting a thing where it already lies keeps it there.
    // With slots A, B and empty, putting A into the third gives empty, B, A.
    this.#slots = this.#slots.map((other, place) => (place === slot ? laid : same(other) ? null : other));
  }

  /**
   * Also called by the wheel, so both ways share the test for death and the messages. An empty
   * slot and a slot whose thing is gone give different texts.
   */
  use(slot: number): void {
    const { world } = this;
    if (isDead(world.player)) return;
    const laid = this.#slots[slot];
    const thing = laid && findQuick(world.player, laid);
    if (!laid) hudText(t('quick.empty', { key: quickKeyName(slot) }));
    else if (!thing) hudText(t('quick.gone', { name: quickName(laid) }));
    else if (isSpell(thing)) this.fights.weapon.castSpell(thing);
    else this.#useItem(thing);
  }

  /**
   * Weapons are always equipped. Other wearable things are equipped only if they have no use of
   * their own: one that has a use is used instead of worn. Spells never come here, so
   * `handsRefusal` does not apply to them.
   */
  #useItem(item: ItemRecord): void {
    const { world, fights } = this;
    const refused = handsRefusal(world.player);
    if (refused) hudText(refused);
    else if (weaponKind(item) || (slotsFor(item).length > 0 && !hasUse(item))) this.#toggleEquipped(item);
    else {
      // The result is a line for the player, or nothing to show. A spell that the item sets free
      // goes through the weapon code, like one that is cast.
      const line = usePlayerItem(world, item, (spell) => fights.weapon.releaseSpell(spell));
      if (line) hudText(line);
    }
  }

  /** Equips an item. If it is equipped already, draws or sheathes a weapon, and takes off anything else. */
  #toggleEquipped(item: ItemRecord): void {
    const { player } = this.world;
    const { arm } = this.fights.weapon;
    // The arm cannot change weapons in the middle of an attack. The item waits in `#next`, and
    // `#update` calls this method again when the arm is free. A second press during the wait
    // replaces the first item and starts the time anew.
    if (arm.busy) {
      this.#next = item;
      this.#waitLeft = BUSY_SECONDS;
      return;
    }
    const isWeapon = weaponKind(item) !== undefined;
    if (isWorn(item)) {
      // The weapon in use is drawn or sheathed. One that is worn in the other hand is drawn
      // instead, which switches hands. A transformed player only toggles, whichever weapon the
      // slot names.
      if (!isWeapon) unequipItem(player, item);
      else if (arm.weapon === item || player.racialOverride?.transformed) arm.toggle();
      else this.#draw(item);
      return;
    }
    const refusal = wearRefusal(player, item);
    if (refusal) {
      hudText(refusalText(refusal, item));
      return;
    }
    // Asked before `wearItem`, while the equipment still holds what the new item pushes out.
    const displaced = displacedText(displacedBy(player, item));
    wearItem(player, item);
    if (displaced) hudText(displaced);
    // Must follow `wearItem`, since `#draw` reads from `equipSlot` which hand the weapon is in.
    if (isWeapon) this.#draw(item);
  }

  /** Fights with the weapon from now on, which may be in either hand. */
  #draw(item: ItemRecord): void {
    const { arm } = this.fights.weapon;
    arm.usingRightHand = item.equipSlot === SLOT.RightHand;
    // `toggle` would sheathe a weapon that is already drawn, so it is called only when none is.
    if (!arm.drawn) arm.toggle();
  }

  #openWheel(): void {
    if (input.crossbar) return;
    // A slot whose thing is gone still has a name and stays on the wheel. Each entry carries its
    // own slot number, so the right slot is used although empty ones are left out.
    const filled = this.#view().slots.filter(({ name }) => name !== '');
    if (filled.length === 0)
      hudText(input.device === 'keys' ? t('quick.none') : t('quick.none.button', { button: t('quick.lay') }));
    else showQuickWheel(filled, (slot) => this.use(slot));
  }

  #update(seconds: number): void {
    // The wish ends when the arm is free or the time is up, and only in the first case is the item
    // equipped. With 0.1 s left and a step of 0.2 s, it is dropped even if the arm has just become
    // free.
    if (this.#next) {
      this.#waitLeft -= seconds;
      const item = this.#next;
      if (!this.fights.weapon.arm.busy || this.#waitLeft <= 0) this.#next = null;
      // The item may have been dropped or sold during the wait.
      if (!this.#next && this.#waitLeft > 0 && this.world.player.items.includes(item))
        this.#toggleEquipped(item);
    }
    this.#sinceUpdate += seconds;
    if (this.#sinceUpdate < UPDATE_INTERVAL_S) return;
    // Set to zero and not reduced by the interval, so a long step causes one update and no series
    // of them.
    this.#sinceUpdate = 0;
    this.#bar.update(this.#view());
  }

  // --- Display

  #view(): QuickBarView {
    const { player } = this.world;
    const { arm } = this.fights.weapon;
    const held = (slot: number) => viewOf(player.equip.slots[slot] ?? null);
    const arrows = player.items.filter(isArrow);
    return {
      crossed: input.crossbar,
      slots: this.#slots.map((laid, slot) => ({
        ...this.#viewSlot(laid),
        slot,
        key: quickKeyName(slot),
      })),
      hands: [held(SLOT.RightHand), held(SLOT.LeftHand)],
      arrows: arm.drawn && isBow(arm.weapon) ? { thing: arrows[0] ?? ARROW, left: countAll(arrows) } : null,
    };
  }

  #viewSlot(laid: QuickThing | null): QuickView {
    const { player } = this.world;
    const thing = laid && findQuick(player, laid);
    // Keeps the name of a thing that is gone, so that the player still sees what belongs here.
    if (!laid || !thing) return { ...viewOf(null), name: laid ? quickName(laid) : '', faint: true };
    if (isSpell(thing))
      return { ...viewOf(null), thing, name: quickName(laid), faint: castRefusal(player, thing) !== null };
    // A light is compared by its template, so a slot with a torch is lit while any torch of that
    // kind burns.
    return { ...viewOf(thing), on: isWorn(thing) || burningLight(player)?.index === thing.templateIndex };
  }

  // --- Saves

  readonly section = section(SAVED, {
    // `put` and `load` replace the array and never change it in place, so a list once handed out
    // stays as it was.
    write: () => this.#slots,
    load: (slots) => {
      this.#slots = quickSlotsOf(slots);
    },
  });

  end(): void {
    for (const undo of this.#undo) undo();
  }
}

/** How a slot shows an item. Single items have no count. */
function viewOf(item: ItemRecord | null): QuickView {
  // Remaining uses go before the count, and 0 uses are shown as 0. Without uses, a stack of 5
  // shows 5 and a single item shows nothing.
  const count = item ? countOf(item) : 0;
  return {
    slot: null,
    key: '',
    thing: item,
    name: item ? itemName(item) : '',
    left: item ? (usesLeft(item) ?? (count > 1 ? count : null)) : null,
    on: false,
    faint: false,
  };
}
