/**
 * Looting without a window: shows the contents of the container that the player looks at. The wheel selects,
 * each press takes one item. The inventory key still opens the window, to put something in.
 */

import { planCarryTransfer } from '../../rules/items/carry';
import type { ItemRecord } from '../../rules/items/item';
import { pickUp } from '../../rules/items/pack';
import { countOf } from '../../rules/items/stacks';
import type { ItemPile } from '../../scenes/foes/itemPiles';
import type { Thing } from '../../scenes/things';
import { PAD_CROSS } from '../../systems/input/actions';
import { input } from '../../systems/input/input';
import { watchSetting } from '../../systems/settings/settings';
import { t } from '../../text/textManager';
import { LootList } from '../../ui/hud/lootList';
import { hudText } from '../../ui/notify';
import type { Fights } from '../fights/fights';
import type { Uses } from '../uses';
import { handsRefusal } from './refusals';

type Wish = 'one' | 'all' | 'window';
/** After the last item the player may still turn the wheel, which would move the view. */
const WHEEL_GRACE_MS = 1000;
/** Milliseconds for which a wish waits: in the shared world, the host must first allow to open the container. */
const WISH_TTL_MS = 2000;

export class QuickLoot {
  readonly #list: LootList;
  readonly #undo: (() => void)[];
  #isEnabled = false;
  /** The container that the player looks at, and its pile. */
  #thing: Thing | null = null;
  #pile: ItemPile | null = null;
  #selected = 0;
  /** Time of `performance.now()` at which a container was emptied. */
  #emptiedAt = Number.NEGATIVE_INFINITY;
  #releaseCross: (() => void) | null = null;
  #shown = '';
  #wished: { readonly pile: ItemPile; readonly wish: Wish; readonly at: number } | null = null;

  constructor(
    private readonly world: Uses<'events' | 'hands' | 'played' | 'player'>,
    private readonly fights: Fights,
    stage: HTMLElement,
    private readonly told: (taken: readonly ItemRecord[]) => void,
  ) {
    this.#list = new LootList(stage, (index) => {
      this.#selected = index;
      this.#use('one');
    });
    world.hands.wheelTaken.answer(
      'quickLoot',
      () => this.#isEnabled && (this.#thing !== null || performance.now() - this.#emptiedAt < WHEEL_GRACE_MS),
    );
    this.#undo = [
      watchSetting('Gameplay', 'QuickLoot', (on) => {
        this.#isEnabled = on;
        if (!on) this.#setTarget(null);
      }),
      world.events.aimed.on((aim, inReach) => {
        if (this.#isEnabled) this.#setTarget(inReach && aim?.thing.kind === 'loot' ? aim.thing : null);
      }),
      input.onPressed('takeAll', () => this.#use('all')),
      world.played.on(() => this.#readWheel()),
      () => this.#setTarget(null),
      () => this.#list.end(),
    ];
  }

  /** Opens the window of the container that the player looks at. False if there is none. */
  openWindow(): boolean {
    return this.#use('window');
  }

  /**
   * Called once the pile may be opened (it is not guarded, or the guard allowed it). True if the items were
   * taken here, without a window.
   */
  take(pile: ItemPile, changed: () => void): boolean {
    const wished = this.#wished?.pile === pile ? this.#wished : null;
    this.#wished = null;
    const wish = wished && performance.now() - wished.at < WISH_TTL_MS ? wished.wish : 'one';
    // An arrow in a wall is a single thing: one press takes it, also while windows show what chests hold.
    const isDirect = pile === this.#pile || wish === 'all' || pile.stuckDir !== null;
    if (!isDirect || wish === 'window' || pile.items.length === 0) return false;
    const refused = handsRefusal(this.world.player);
    if (refused) {
      hudText(refused);
      return true;
    }
    const { player } = this.world;
    const taken: ItemRecord[] = [];
    let short = false;
    for (const item of wish === 'all' ? [...pile.items] : [pile.items[this.#selected]!]) {
      const plan = planCarryTransfer(player, item);
      short ||= plan.short;
      if (plan.amount === 0) continue;
      taken.push({ ...item, stackCount: plan.amount });
      pickUp(player, item, pile.items, plan.amount);
    }
    if (taken.length > 0) {
      this.told(taken);
      const looted = taken.map((item) => ({ item, count: countOf(item) }));
      this.world.events.looted.emit(pile, looted);
    }
    if (short) hudText(t('gear.tooHeavy'));
    if (pile.items.length === 0) this.#emptiedAt = performance.now();
    changed();
    return true;
  }

  #use(wish: Wish): boolean {
    if (!this.#thing || !this.#pile) {
      if (this.#thing && wish === 'all') this.#takeFrom(this.#thing);
      return false;
    }
    this.#wished = { pile: this.#pile, wish, at: performance.now() };
    // The window has its own refusals.
    if (wish === 'window') this.#thing.use();
    else this.world.hands.touch(this.#thing);
    return true;
  }

  /** An empty pile, or something without one: a wagon, a ship's chest or a crate at sea, which answer themselves. */
  #takeFrom(thing: Thing): void {
    if (this.fights.stage?.piles.pileOf(thing)) hudText(t('combat.nothingLeft'));
    else if (!this.world.hands.keysTaken) this.world.hands.touch(thing);
  }

  #setTarget(thing: Thing | null): void {
    const pile = thing && (this.fights.stage?.piles.pileOf(thing) ?? null);
    if (pile !== this.#pile) this.#selected = 0;
    this.#thing = thing;
    this.#pile = pile?.items.length ? pile : null;
    if (this.#pile) this.#releaseCross ??= input.claim([PAD_CROSS.up, PAD_CROSS.down]);
    else {
      this.#releaseCross?.();
      this.#releaseCross = null;
    }
    this.#show();
  }

  #readWheel(): void {
    if (!this.#pile) return;
    const isPressed = (...codes: readonly string[]) => Number(codes.some((code) => input.pressedKey(code)));
    this.#selected += isPressed('WheelDown', PAD_CROSS.down) - isPressed('WheelUp', PAD_CROSS.up);
    this.#show();
  }

  #show(): void {
    const items = this.#pile?.items ?? [];
    this.#selected = Math.max(0, Math.min(items.length - 1, this.#selected));
    const shown =
      items.length === 0
        ? ''
        : `${this.#selected} ${items.map(({ name, stackCount }) => `${name}${stackCount}`)}`;
    if (shown === this.#shown) return;
    this.#shown = shown;
    this.#list.show(shown ? { items: [...items], lit: this.#selected } : null);
  }

  end(): void {
    for (const undo of this.#undo) undo();
  }
}
