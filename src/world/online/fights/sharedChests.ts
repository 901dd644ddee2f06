/**
 * Chests, remains and heaps with the same contents for all players. A player who opens one asks the room's host for
 * its contents. Nobody else can open it meanwhile, and players nearby get what is left.
 */

import { MINUTES_PER_DAY } from '../../../core/clock';
import { Emitter } from '../../../core/emitter';
import { recordOf, recordsOf, textOf, type UnknownRecord } from '../../../core/loose';
import { type LootTerms, SharedLoot } from '../../../net/relay/lootDigest';
import type { RareziSessionClient } from '../../../net/relay/sessionClient';
import type { ItemRecord } from '../../../rules/items/item';
import { readItemRecord } from '../../../rules/items/readItem';
import { countOf, sameKind, takeFromList } from '../../../rules/items/stacks';
import { type Body, MAX_EMPTIED } from '../../../rules/online/messages';
import { isWorldRoom } from '../../../rules/online/rooms';
import { handOver, receiveItems } from '../../../rules/online/trade';
import type { ItemPile } from '../../../scenes/foes/itemPiles';
import { t } from '../../../text/textManager';
import { hudText } from '../../../ui/notify';
import { anyWindowOpen } from '../../../ui/parts/windowStack';
import type { Fights } from '../../fights/fights';
import type { Uses } from '../../uses';

/** Game minutes after which a place has new inhabitants and new contents. */
const SEASON_MINUTES = 30 * MINUTES_PER_DAY;
/** Milliseconds to wait for the host's answer, and until an unsettled change is sent again. */
const [ANSWER_TIMEOUT_MS, RESEND_MS] = [700, 1500];
/** A player who is farther away than this has left the container, whatever was lost on the way. */
const LOCK_RANGE_M = 10;
/** Milliseconds between checks for changed contents. */
const CHECK_INTERVAL_MS = 150;
const MAX_DONE = 500;
/** Characters of JSON for all containers that are stored at the relay. */
const MAX_STORED_TEXT = 60_000;

interface Opened {
  readonly pile: ItemPile;
  readonly key: string;
  readonly terms: LootTerms;
  before: readonly ItemRecord[];
}

const readItems = (raw: unknown): readonly ItemRecord[] =>
  recordsOf(raw).flatMap((item) => readItemRecord(item) ?? []);

/** Items of the first list that the second one does not have. */
function missing(from: readonly ItemRecord[], than: readonly ItemRecord[]): readonly ItemRecord[] {
  const left = than.map((item) => ({ item, count: countOf(item) }));
  return from.flatMap((item): ItemRecord[] => {
    const same = left.find((one) => one.count > 0 && sameKind(one.item, item));
    const there = Math.min(same?.count ?? 0, countOf(item));
    if (same) same.count -= there;
    return countOf(item) > there ? [{ ...item, stackCount: countOf(item) - there }] : [];
  });
}

export class SharedChests {
  /** Containers of the open land, and those of the current building or dungeon, whose keys are only unique there. */
  readonly #outside: SharedLoot;
  #inside: SharedLoot;
  /** The container whose contents the player has asked for. */
  #asked: (Omit<Opened, 'before'> & { readonly at: number }) | null = null;
  #granted: ItemPile | null = null;
  #opened: Opened | null = null;
  /** On the host: which player has locked which container. */
  readonly #locks = new Map<string, string>();
  readonly #done = new Set<string>();
  /** On the host: a container has changed. */
  readonly changed = new Emitter();
  /** The host has confirmed what the player took or put in. */
  readonly settled = new Emitter();
  /** Containers with unsettled changes, and when these were last sent. */
  readonly #unsettled = new Map<string, number>();
  #checkedAt = 0;
  #operations = 0;
  readonly #undo: (() => void)[];

  constructor(
    private readonly world: Uses<'clock' | 'controller' | 'events' | 'loot' | 'player'>,
    private readonly fights: Fights,
    private readonly client: RareziSessionClient,
    /** The key of a shared container; null for one that belongs to the player alone. */
    private readonly canonOf: (pile: ItemPile) => string | null,
  ) {
    const begin = () => new SharedLoot(() => client.isHost());
    this.#outside = begin();
    this.#inside = begin();
    world.loot.guarded.answer('otherPlayers', (pile) => this.#guard(pile));
    this.#undo = [
      client.on('chestOpened', (from, chest) => client.isHost() && this.#answer(from, chest)),
      client.on('chestChanged', (_from, change) => client.isHost() && this.#settle(change)),
      client.on('chestClosed', (from, { key, terms }) => {
        // Its changes were settled while it was open.
        if (client.isHost() && this.#locks.get(key) === from) this.#passOn(key, terms);
      }),
      client.on('chestHolds', (_from, { key, items }) => {
        if (this.#asked?.key !== key) return;
        if (items) this.#fill(this.#asked.pile, items);
        this.#open();
      }),
      client.on('chestBusy', (_from, { key, by }) => {
        if (this.#asked?.key !== key) return;
        this.#asked = null;
        this.#sayBusy(by);
      }),
      client.on('chestSettled', (_from, settled) => this.#receiveSettled(settled)),
      client.on('chestLeft', (_from, { key, terms, items }) => this.#receiveLeft(key, terms, items)),
      client.on('chestsEmptied', (_from, keys) => {
        for (const key of keys) this.#receiveLeft(key, this.#terms, []);
      }),
      client.peerCame.on(() => this.#tellEmptied()),
      client.peerLeft.on(({ id }) => {
        for (const [key, by] of this.#locks) if (by === id) this.#locks.delete(key);
      }),
      world.events.laid.on((pile) => {
        const key = canonOf(pile);
        const left = key === null ? null : this.#loot.known(key, this.#terms);
        if (left) this.#fill(pile, left);
      }),
      world.controller.left.on(() => {
        this.#close();
        for (const key of this.#unsettled.keys()) this.#giveUp(key);
      }),
      world.controller.entered.on(() => {
        const inside = begin();
        this.#inside = inside;
        this.#locks.clear();
        // Others may have told what is left before the containers are there.
        void fights.peopled.then(() => {
          if (this.#inside !== inside) return;
          for (const [key, { terms, items }] of inside.all) this.#update(key, terms, items);
        });
      }),
    ];
  }

  get #loot(): SharedLoot {
    return isWorldRoom(this.client.room) ? this.#outside : this.#inside;
  }

  get #terms(): LootTerms {
    return { season: Math.floor(this.world.clock.worldMinutes / SEASON_MINUTES) };
  }

  #pileOf(key: string): ItemPile | null {
    for (const pile of this.fights.stage?.piles.all ?? []) if (this.canonOf(pile) === key) return pile;
    return null;
  }

  // --- Opening

  /** Returns true while the player must wait for the contents. */
  #guard(pile: ItemPile): true | null {
    if (pile === this.#granted) {
      this.#granted = null;
      return null;
    }
    const { client } = this;
    const key = this.canonOf(pile);
    if (key === null) return null;
    const terms = this.#terms;
    // Without a connection nobody answers. The host gets the changes later.
    if (client.isHost() || client.status !== 'open') {
      const by = this.#lockFor(key, client.id);
      if (by !== null) this.#sayBusy(by);
      else this.#begin({ pile, key, terms });
      return by === null ? null : true;
    }
    // The host must not take this for the end of the new request.
    this.#close();
    this.#asked = { pile, key, terms, at: performance.now() };
    const items = pile.items.flatMap((item) => readItemRecord(item) ?? []);
    client.send('chestOpened', { key, terms, items });
    return true;
  }

  /** Returns the player who has locked the container, or locks it for `by` and returns null. */
  #lockFor(key: string, by: string): string | null {
    const holder = this.#locks.get(key);
    if (holder !== undefined && holder !== by && this.#isAt(holder, key)) return holder;
    // A player has only one container open.
    for (const [other, one] of this.#locks) if (one === by) this.#locks.delete(other);
    this.#locks.set(key, by);
    return null;
  }

  #isAt(id: string, key: string): boolean {
    if (id === this.client.id) return this.#opened?.key === key;
    const peer = this.client.peers.get(id);
    const pile = this.#pileOf(key);
    if (!peer?.feet || !pile) return peer !== undefined;
    const [x, , z] = pile.position;
    return Math.hypot(peer.feet[0] - x, peer.feet[2] - z) <= LOCK_RANGE_M;
  }

  #sayBusy(by: string): void {
    hudText(t('loot.busy', { name: this.client.peers.get(by)?.name ?? t('peer.someone') }));
  }

  #begin({ pile, key, terms }: Omit<Opened, 'before'>): void {
    this.#close();
    const before = pile.items.flatMap((item) => readItemRecord(item) ?? []);
    this.#loot.store(key, terms, before);
    this.#opened = { pile, key, terms, before };
    this.#checkedAt = performance.now();
  }

  /** Opens the container: the host has answered, or has not in time. */
  #open(): void {
    const asked = this.#asked;
    this.#asked = null;
    if (!asked) return;
    this.#begin(asked);
    this.#granted = asked.pile;
    this.fights.openPile(asked.pile);
    this.#granted = null;
  }

  /** Items that cannot be shared stay: they are the player's own. */
  #fill(pile: ItemPile, items: readonly ItemRecord[]): void {
    const own = pile.items.filter((item) => readItemRecord(item) === null);
    pile.items.splice(0, pile.items.length, ...own, ...items.map((item) => ({ ...item })));
    this.fights.stage?.piles.refresh(pile);
  }

  // --- While it is open

  /** Call once a frame. */
  update(): void {
    const now = performance.now();
    if (this.#asked && now - this.#asked.at > ANSWER_TIMEOUT_MS) this.#open();
    if (now - this.#checkedAt < CHECK_INTERVAL_MS) return;
    this.#checkedAt = now;
    if (this.#opened) {
      this.#findChanges(this.#opened);
      if (!anyWindowOpen()) this.#close();
    }
    // Until a host has settled them. If this one is silent, the relay chooses another.
    for (const [key, sentAt] of this.#unsettled) if (now - sentAt > RESEND_MS) this.#sendChanges(key);
  }

  #findChanges(opened: Opened): void {
    const { pile, key, terms, before } = opened;
    const now = pile.items.flatMap((item) => readItemRecord(item) ?? []);
    const operation = () => ({
      id: `${this.client.id}:${Date.now()}:${this.#operations++}`,
      canon: key,
      terms,
    });
    const taken = missing(before, now);
    const put = missing(now, before);
    if (taken.length + put.length === 0) return;
    opened.before = now;
    for (const claim of taken) this.#loot.add({ ...operation(), claim }, Date.now());
    for (const item of put) this.#loot.add({ ...operation(), put: item }, Date.now());
    if (this.client.isHost()) {
      this.changed.emit();
      this.settled.emit();
    } else this.#sendChanges(key);
  }

  #sendChanges(key: string): void {
    // The player is host now.
    if (this.client.isHost()) this.#loot.expire(key);
    const digest = this.#loot.lootAuthorityDigest(key);
    if (!digest || this.client.isHost()) {
      this.#unsettled.delete(key);
      return;
    }
    this.#unsettled.set(key, performance.now());
    const { terms, claims, puts, before } = digest;
    this.client.send('chestChanged', { key, terms, claims, puts, before });
  }

  /** Tells the host that the container is closed. The host then tells players nearby. */
  #close(): void {
    const opened = this.#opened;
    if (!opened) return;
    this.#findChanges(opened);
    this.#opened = null;
    const { key, terms } = opened;
    if (this.client.isHost()) this.#tellLeft(key, terms, this.#loot.known(key, terms) ?? []);
    else this.client.send('chestClosed', { key, terms });
  }

  // --- What others do

  #answer(to: string, { key, terms, items: offered }: Body<'chestOpened'>): void {
    const { client } = this;
    const by = this.#lockFor(key, to);
    if (by !== null) {
      client.send('chestBusy', { key, by }, to);
      return;
    }
    // The container here has the true contents. If this player has never seen the place, the finder's contents are
    // used.
    const pile = this.#pileOf(key);
    const items = pile
      ? pile.items.flatMap((item) => readItemRecord(item) ?? [])
      : this.#loot.known(key, terms);
    this.#loot.store(key, terms, items ?? offered);
    client.send('chestHolds', { key, items }, to);
  }

  #settle({ key, terms, claims, puts, before }: Body<'chestChanged'>): void {
    // The sender has opened it without a connection, or under an earlier host.
    if (!this.#loot.known(key, terms)) this.#loot.store(key, terms, before);
    // Another one may have opened it under the earlier host.
    const opened = this.#opened?.key === key ? this.#opened : null;
    if (opened) this.#findChanges(opened);
    const { ids, refused } = this.#loot.applyOperations(key, claims, puts, this.#done);
    this.#rememberDone(ids);
    const items = this.#loot.known(key, terms);
    // At once: the next player to open it must not find what was taken.
    if (items) this.#update(key, terms, items);
    if (items && opened) {
      this.#fill(opened.pile, items);
      opened.before = items;
    }
    this.changed.emit();
    this.client.send('chestSettled', { key, terms, ids, refused, items });
    // The change came after the container was closed: players nearby need another update.
    if (!this.#locks.has(key)) this.#passOn(key, terms);
  }

  /** Changes that were applied. A player who has missed the answer sends them again, also to another host. */
  #rememberDone(ids: readonly string[]): void {
    for (const id of ids) this.#done.add(id);
    for (const oldest of this.#done) {
      if (this.#done.size <= MAX_DONE) break;
      this.#done.delete(oldest);
    }
  }

  /** Another player has closed the container. */
  #passOn(key: string, terms: LootTerms): void {
    const items = this.#loot.known(key, terms);
    if (!items) return;
    this.#receiveLeft(key, terms, items);
    this.#tellLeft(key, terms, items);
  }

  #tellLeft(key: string, terms: LootTerms, items: readonly ItemRecord[]): void {
    if (items.length === 0) this.client.send('chestsEmptied', [key]);
    else this.client.send('chestLeft', { key, terms, items });
  }

  #receiveLeft(key: string, terms: LootTerms, items: readonly ItemRecord[]): void {
    this.#locks.delete(key);
    this.#update(key, terms, items);
  }

  #update(key: string, terms: LootTerms, items: readonly ItemRecord[]): void {
    this.#loot.store(key, terms, items);
    const pile = this.#opened?.key === key ? null : this.#pileOf(key);
    if (pile) this.#fill(pile, items);
  }

  #receiveSettled({ key, terms, ids, refused, items }: Body<'chestSettled'>): void {
    if (![...ids, ...refused].some((id) => id.startsWith(`${this.client.id}:`))) {
      this.#rememberDone(ids);
      if (items) this.#update(key, terms, items);
      return;
    }
    for (const { claim, put } of this.#loot.settled(ids, refused)) {
      if (claim) this.#giveBack(claim);
      else if (put) this.#takeBack(key, put);
    }
    // A message has room for some changes only: send the rest.
    this.#sendChanges(key);
    this.settled.emit();
  }

  /** The player leaves before a host has answered: what was put in comes back. */
  #giveUp(key: string): void {
    this.#unsettled.delete(key);
    for (const { claim, put } of this.#loot.expire(key)) if (put && !claim) this.#takeBack(key, put);
  }

  /** The host has not accepted an item that was put in: return it to the player. */
  #takeBack(key: string, item: ItemRecord): void {
    const pile = this.#pileOf(key);
    const there = pile?.items.find((one) => sameKind(one, item) && countOf(one) >= countOf(item));
    if (pile && there) {
      takeFromList(pile.items, there, countOf(item));
      this.fights.stage?.piles.refresh(pile);
    }
    receiveItems(this.world.player, [item]);
  }

  /** Another player was quicker: remove the item, so that it is not looted twice. */
  #giveBack(item: ItemRecord): void {
    const { player } = this.world;
    if (item.group === 'Currency') player.gold = Math.max(0, player.gold - countOf(item));
    else handOver(player, [item]);
    hudText(t('loot.gone'));
  }

  // --- State for players who come later

  /** Contents of opened containers, newest first, up to the size limit. */
  get kept(): readonly UnknownRecord[] {
    let room = MAX_STORED_TEXT;
    return this.#loot.all.flatMap(([key, { terms, items }]): UnknownRecord[] => {
      const row = { key, terms, items };
      const { length } = JSON.stringify(row);
      if (length > room) return [];
      room -= length;
      return [row];
    });
  }

  /** Restores the stored contents if no host was here. */
  restore(rows: readonly UnknownRecord[]): void {
    const terms = this.#terms;
    for (const { key, terms: told, items } of rows) {
      const name = textOf(key).slice(0, 120);
      const isNews = recordOf(told)['season'] === terms.season && !this.#loot.known(name, terms);
      if (name !== '' && isNews) this.#receiveLeft(name, terms, readItems(items));
    }
  }

  #tellEmptied(): void {
    const keys = this.client.isHost() ? this.#loot.emptied.slice(-MAX_EMPTIED) : [];
    if (keys.length > 0) this.client.send('chestsEmptied', keys);
  }

  end(): void {
    this.#close();
    for (const undo of this.#undo) undo();
  }
}
