/**
 * Chests, remains and heaps that everybody finds as the last one left them: whoever opens one asks the room's authority
 * what is in it, nobody else reaches in meanwhile, and all who are near hear what is left.
 */

import { MINUTES_PER_DAY } from '../../../core/clock';
import { Emitter } from '../../../core/emitter';
import { type Loose, recordOf, recordsOf, textOf, wholeUpTo } from '../../../core/loose';
import { type LootTerms, SharedLoot } from '../../../net/relay/lootDigest';
import type { RareziSessionClient } from '../../../net/relay/sessionClient';
import type { ItemRecord } from '../../../rules/items/item';
import { readItemRecord } from '../../../rules/items/readItem';
import { countOf, sameKind, takeFromList } from '../../../rules/items/stacks';
import { isWorldRoom } from '../../../rules/online/rooms';
import { type SyncMessage, salvageSyncMessage, validateSyncMessage } from '../../../rules/online/sync';
import { type Goods, NO_GOODS, settleDeal } from '../../../rules/online/trade';
import type { ItemPile } from '../../../scenes/foes/itemPiles';
import { t } from '../../../text/textManager';
import { hudText } from '../../../ui/notify';
import { anyWindowOpen } from '../../../ui/parts/windowStack';
import type { Fights } from '../../fights/fights';
import type { WorldRuntime } from '../../worldRuntime';

/** Days after which others have moved into a place, with other things. */
const SEASON = 30 * MINUTES_PER_DAY;
/** Milliseconds that one waits for an answer, and after which what was not settled is told of again, and no more. */
const [ANSWERS_WITHIN, TELLS_AGAIN, LAPSES_AFTER] = [700, 1500, 15_000];
/** Milliseconds that a container is kept for whoever opened it. */
const HELD_FOR = 60_000;
/** Milliseconds between two looks at what was taken. */
const LOOKS_EVERY = 150;
const MOST_ITEMS = 60;
const MOST_DONE = 500;
/** Signs of text for all containers that the relay is told of. */
const MOST_KEPT = 60_000;

interface Opened {
  readonly pile: ItemPile;
  readonly key: string;
  readonly terms: LootTerms;
  before: readonly ItemRecord[];
}

const readItems = (raw: unknown): readonly ItemRecord[] =>
  recordsOf(raw)
    .slice(0, MOST_ITEMS)
    .flatMap((item) => readItemRecord(item) ?? []);

const goodsOf = (item: ItemRecord): Goods =>
  item.group === 'Currency' ? { items: [], gold: countOf(item) } : { items: [item], gold: 0 };

/** What is in one list and not in the other. */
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
  /** What is known of containers in the open, and of those in the place at hand: their names mean others elsewhere. */
  readonly #outside: SharedLoot;
  #inside: SharedLoot;
  /** The player waits to hear what is in it. */
  #asked: (Omit<Opened, 'before'> & { readonly at: number }) | null = null;
  #granted: ItemPile | null = null;
  #opened: Opened | null = null;
  /** On the authority: who has which container open. */
  readonly #held = new Map<string, { readonly by: string; readonly at: number }>();
  readonly #done = new Set<string>();
  /** On the authority: something has been taken or put in. */
  readonly changed = new Emitter();
  /** What the player has taken or put in is so for everybody. */
  readonly settled = new Emitter();
  /** Containers of which something is not settled yet, since when, and when that was last told. */
  readonly #owed = new Map<string, { since: number; toldAt: number }>();
  #lookedAt = 0;
  #operations = 0;
  readonly #undo: (() => void)[];

  constructor(
    private readonly world: WorldRuntime,
    private readonly fights: Fights,
    private readonly client: RareziSessionClient,
    /** The name by which everybody knows a container; null for what is the player's own. */
    private readonly canonOf: (pile: ItemPile) => string | null,
  ) {
    const begin = () => new SharedLoot(() => client.isHost());
    this.#outside = begin();
    this.#inside = begin();
    world.loot.guarded.answer('otherPlayers', (pile) => this.#guard(pile));
    this.#undo = [
      client.looted.on((from, data) => this.#hear(from, data)),
      client.synced.on((from, data) =>
        this.#empty(from === client.host ? salvageSyncMessage(data) : validateSyncMessage(data)),
      ),
      client.peerCame.on(() => this.#tellEmptied()),
      client.peerLeft.on(({ id }) => {
        for (const [key, { by }] of this.#held) if (by === id) this.#held.delete(key);
      }),
      world.controller.left.on(() => this.#close()),
      world.controller.entered.on(() => {
        this.#inside = begin();
        this.#held.clear();
        this.#owed.clear();
      }),
    ];
  }

  get #loot(): SharedLoot {
    return isWorldRoom(this.client.room) ? this.#outside : this.#inside;
  }

  get #terms(): LootTerms {
    return { season: Math.floor(this.world.clock.worldMinutes / SEASON) };
  }

  #pileOf(key: string): ItemPile | null {
    for (const pile of this.fights.stage?.piles.all ?? []) if (this.canonOf(pile) === key) return pile;
    return null;
  }

  // --- Opening

  /** True while the player has to wait for the answer. */
  #guard(pile: ItemPile): true | null {
    if (pile === this.#granted) {
      this.#granted = null;
      return null;
    }
    const { client } = this;
    // Whoever is alone keeps account as well: somebody may come.
    const isShared = client.status === 'open' && (client.peers.size > 0 || client.isHost());
    const key = isShared ? this.canonOf(pile) : null;
    if (key === null) return null;
    const terms = this.#terms;
    if (client.isHost()) {
      const by = this.#holderOf(key, client.id);
      if (by !== null) this.#sayBusy(by);
      else this.#begin({ pile, key, terms });
      return by === null ? null : true;
    }
    this.#asked = { pile, key, terms, at: performance.now() };
    client.sendLoot({
      k: 'open',
      to: client.host,
      key,
      terms,
      items: pile.items.flatMap((item) => readItemRecord(item) ?? []),
    });
    return true;
  }

  /** Who else has it open; else it is kept for whoever asks. */
  #holderOf(key: string, by: string): string | null {
    const now = performance.now();
    const held = this.#held.get(key);
    if (held && held.by !== by && now - held.at < HELD_FOR) return held.by;
    this.#held.set(key, { by, at: now });
    return null;
  }

  #sayBusy(by: string): void {
    hudText(t('loot.busy', { name: this.client.peers.get(by)?.name ?? t('peer.someone') }));
  }

  #begin({ pile, key, terms }: Omit<Opened, 'before'>): void {
    this.#close();
    const before = pile.items.flatMap((item) => readItemRecord(item) ?? []);
    this.#loot.keep(key, terms, before);
    this.#opened = { pile, key, terms, before };
    this.#lookedAt = performance.now();
  }

  /** The answer is there, or nobody has one. */
  #open(): void {
    const asked = this.#asked;
    this.#asked = null;
    if (!asked) return;
    this.#begin(asked);
    this.#granted = asked.pile;
    this.fights.openPile(asked.pile);
    this.#granted = null;
  }

  #fill(pile: ItemPile, items: readonly ItemRecord[]): void {
    pile.items.splice(0, pile.items.length, ...items.map((item) => ({ ...item })));
    this.fights.stage?.piles.refresh(pile);
  }

  // --- While it is open

  /** Once a frame. */
  update(): void {
    const now = performance.now();
    if (this.#asked && now - this.#asked.at > ANSWERS_WITHIN) this.#open();
    if (now - this.#lookedAt < LOOKS_EVERY) return;
    this.#lookedAt = now;
    if (this.#opened) {
      this.#look(this.#opened);
      if (!anyWindowOpen()) this.#close();
    }
    for (const [key, owed] of this.#owed) {
      // While the line is broken nobody can answer.
      if (this.client.status !== 'open') owed.since = now;
      else if (now - owed.since > LAPSES_AFTER) this.#lapse(key);
      else if (now - owed.toldAt > TELLS_AGAIN) this.#tell(key);
    }
  }

  #look(opened: Opened): void {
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
    } else this.#tell(key);
  }

  #tell(key: string): void {
    const digest = this.#loot.lootAuthorityDigest(key);
    const now = performance.now();
    if (!digest || this.client.isHost()) {
      this.#owed.delete(key);
      return;
    }
    this.#owed.set(key, { since: this.#owed.get(key)?.since ?? now, toldAt: now });
    this.client.sendLoot({ k: 'digest', to: this.client.host, ...digest });
  }

  /** All who are near hear what is left. */
  #close(): void {
    const opened = this.#opened;
    if (!opened) return;
    this.#look(opened);
    this.#opened = null;
    const { key, terms } = opened;
    this.#held.delete(key);
    const items = this.#loot.known(key, terms) ?? [];
    if (items.length === 0) this.client.sendSync({ k: 'sp', ids: [key] });
    else this.client.sendLoot({ k: 'left', key, terms, items });
  }

  // --- What others do

  #hear(from: string, data: Loose): void {
    const key = textOf(data['key']).slice(0, 120);
    const season = wholeUpTo(recordOf(data['terms'])['season'], 1e6);
    const { client } = this;
    const isHost = client.isHost();
    switch (data['k']) {
      case 'open':
        if (isHost && season !== null) this.#answer(from, key, { season }, data['items']);
        return;
      case 'digest':
        if (isHost) this.#settle(from, key, season === null ? null : { season }, data);
        return;
      case 'left':
        if (season === null) return;
        if (isHost) this.#passOn(from, key, { season });
        else if (from === client.host) this.#hearLeft(key, { season }, readItems(data['items']));
        return;
      case 'has':
      case 'busy':
      case 'settled':
        if (from === client.host && data['to'] === client.id) this.#hearAuthority(key, data);
    }
  }

  #answer(to: string, key: string, terms: LootTerms, offered: unknown): void {
    const { client } = this;
    const by = this.#holderOf(key, to);
    if (by !== null) {
      client.sendLoot({ k: 'busy', to, key, by });
      return;
    }
    // What lies here is what everybody finds; of a place that nobody here has seen, the finder's word counts.
    const pile = this.#pileOf(key);
    const items = pile
      ? pile.items.flatMap((item) => readItemRecord(item) ?? [])
      : this.#loot.known(key, terms);
    this.#loot.keep(key, terms, items ?? readItems(offered));
    client.sendLoot({ k: 'has', to, key, ...(items ? { items } : {}) });
  }

  #settle(to: string, key: string, terms: LootTerms | null, { claims, puts }: Loose): void {
    // The one who hosted before has given it out: it is as it lies here.
    const pile = terms && !this.#loot.known(key, terms) ? this.#pileOf(key) : null;
    if (terms && pile) this.#loot.keep(key, terms, pile.items);
    const { ids, refused } = this.#loot.carryOut(key, claims, puts, this.#done);
    if (this.#done.size > MOST_DONE) this.#done.clear();
    this.changed.emit();
    this.client.sendLoot({ k: 'settled', to, key, ids, refused });
  }

  /** Whoever has closed a container is believed that, but not what is in it: that was settled while it was open. */
  #passOn(from: string, key: string, terms: LootTerms): void {
    const items = this.#loot.known(key, terms);
    if (!items || this.#held.get(key)?.by !== from) return;
    this.#hearLeft(key, terms, items);
    this.client.sendLoot({ k: 'left', key, terms, items });
  }

  #hearLeft(key: string, terms: LootTerms, items: readonly ItemRecord[]): void {
    this.#held.delete(key);
    this.#loot.keep(key, terms, items);
    const pile = this.#opened?.key === key ? null : this.#pileOf(key);
    if (pile) this.#fill(pile, items);
  }

  #hearAuthority(key: string, data: Loose): void {
    if (data['k'] === 'settled') {
      const list = (name: string) => (Array.isArray(data[name]) ? (data[name] as unknown[]).map(String) : []);
      const lost = this.#loot.settled(list('ids'), list('refused'));
      for (const { claim, put } of lost) {
        if (claim) this.#giveBack(claim);
        else if (put) this.#takeBack(key, put);
      }
      this.#owed.delete(key);
      this.settled.emit();
      return;
    }
    if (this.#asked?.key !== key) return;
    if (data['k'] === 'busy') {
      this.#asked = null;
      this.#sayBusy(textOf(data['by']));
      return;
    }
    if (data['items'] !== undefined) this.#fill(this.#asked.pile, readItems(data['items']));
    this.#open();
  }

  #lapse(key: string): void {
    this.#owed.delete(key);
    for (const { claim, put } of this.#loot.lapse(key)) if (put && !claim) this.#takeBack(key, put);
  }

  /** Nobody has taken it into their keeping: it is the player's again. */
  #takeBack(key: string, item: ItemRecord): void {
    const pile = this.#pileOf(key);
    const there = pile?.items.find((one) => sameKind(one, item) && countOf(one) >= countOf(item));
    if (!pile || !there) return;
    takeFromList(pile.items, there, countOf(item));
    this.fights.stage?.piles.refresh(pile);
    settleDeal(this.world.player, { gives: NO_GOODS, gets: goodsOf(item) });
  }

  /** Somebody was quicker: nothing is looted twice. */
  #giveBack(item: ItemRecord): void {
    settleDeal(this.world.player, { gives: goodsOf(item), gets: NO_GOODS });
    hudText(t('loot.gone'));
  }

  // --- For whoever comes later

  /** What is in the containers that were opened here, as far as there is room to say so. */
  get kept(): readonly Loose[] {
    let room = MOST_KEPT;
    return this.#loot.all.flatMap(([key, { terms, items }]): Loose[] => {
      const row = { key, terms, items };
      const { length } = JSON.stringify(row);
      if (length > room) return [];
      room -= length;
      return [row];
    });
  }

  /** Nobody is here who could tell: what was opened is as the last ones left it. */
  restore(rows: unknown): void {
    const terms = this.#terms;
    for (const { key, terms: told, items } of recordsOf(rows)) {
      const name = textOf(key).slice(0, 120);
      const isNews = recordOf(told)['season'] === terms.season && !this.#loot.known(name, terms);
      if (name !== '' && isNews) this.#hearLeft(name, terms, readItems(items));
    }
  }

  #tellEmptied(): void {
    const ids = this.client.isHost() ? this.#loot.emptied.slice(-64) : [];
    if (ids.length > 0) this.client.sendSync({ k: 'sp', ids });
  }

  #empty(message: SyncMessage | null): void {
    if (message?.k !== 'sp') return;
    for (const id of message.ids) this.#hearLeft(id, this.#terms, []);
  }

  end(): void {
    this.#close();
    for (const undo of this.#undo) undo();
  }
}
