/**
 * Containers that the players of a room share. One member, the authority, has their true contents. The others apply
 * what they take and put at once on their side, and send it until the authority has confirmed or refused it. The
 * digest is one member's view of a container.
 */

import { textSeed } from '../../core/maths/seed';
import type { ItemRecord } from '../../rules/items/item';
import { addItemToList, countOf, sameKind, takeFromList } from '../../rules/items/stacks';

/** Version of a container's contents. After a change, open operations of the old version are void. */
export interface LootTerms {
  readonly season: number;
}
export const sameTerms = (one: LootTerms, other: LootTerms): boolean => one.season === other.season;

export interface SharedContainer {
  readonly terms: LootTerms;
  readonly items: ItemRecord[];
}

/** An item taken out (`claim`) or put in, until the authority has answered. */
export interface LootOperation {
  readonly id: string;
  readonly canon: string;
  readonly terms: LootTerms;
  readonly claim?: ItemRecord;
  readonly put?: ItemRecord;
  lapsed?: boolean;
  refused?: boolean;
}

interface SentOperation {
  readonly id: string;
  readonly item: ItemRecord;
}

export interface LootDigest {
  readonly key: string;
  readonly terms: LootTerms;
  /** Hash of the contents. If two members differ, one has missed something. */
  readonly h: number;
  readonly claims: readonly SentOperation[];
  readonly puts: readonly SentOperation[];
  /** The contents without the open operations. */
  readonly before: readonly ItemRecord[];
  readonly lootAt: number | null;
}

const MAX_OPERATIONS = 32;
/** Cached containers; the oldest are dropped. */
const MAX_CONTAINERS = 400;

const summaryOf = (items: readonly ItemRecord[]): number =>
  textSeed(
    items
      .map((item) => `${item.group}:${item.templateIndex}:${countOf(item)}`)
      .sort()
      .join(' '),
  );

export class SharedLoot {
  readonly #containers = new Map<string, SharedContainer>();
  #pending: LootOperation[] = [];
  readonly #lootAt = new Map<string, number>();

  constructor(
    /** Whether this member is the authority. */
    private readonly isAuthority: () => boolean,
  ) {}

  /** The cached contents of a container; null if unknown under these terms. */
  known(key: string, terms: LootTerms): readonly ItemRecord[] | null {
    const container = this.#containers.get(key);
    return container && sameTerms(container.terms, terms) ? container.items : null;
  }

  store(key: string, terms: LootTerms, items: readonly ItemRecord[]): void {
    this.#containers.delete(key);
    this.#containers.set(key, { terms, items: items.map((item) => ({ ...item })) });
    for (const oldest of this.#containers.keys()) {
      if (this.#containers.size <= MAX_CONTAINERS) break;
      this.#containers.delete(oldest);
    }
  }

  /** All cached containers, newest first. */
  get all(): readonly (readonly [key: string, container: SharedContainer])[] {
    return [...this.#containers].reverse();
  }

  /** Keys of empty containers. */
  get emptied(): readonly string[] {
    return [...this.#containers].flatMap(([key, { items }]) => (items.length === 0 ? [key] : []));
  }

  /** Applies an operation of the player, and remembers it for the authority. */
  add(operation: LootOperation, now: number): void {
    const container = this.#containers.get(operation.canon);
    if (container) apply(container.items, operation);
    this.#lootAt.set(operation.canon, now);
    if (!this.isAuthority()) this.#pending.push(operation);
  }

  /** Returns null if there is nothing to send about the container. */
  lootAuthorityDigest(key: string): LootDigest | null {
    const container = this.#containers.get(key);
    if (!container) return null;
    const { terms, items } = container;
    const own = this.#pending.filter(
      (one) => one.canon === key && !one.lapsed && !one.refused && sameTerms(one.terms, terms),
    );
    if (!this.isAuthority() && own.length === 0) return null;
    const before = items.map((item) => ({ ...item }));
    for (const { claim, put } of own.toReversed())
      apply(before, claim ? { put: claim } : put ? { claim: put } : {});
    const claims = own.flatMap(({ id, claim }) => (claim ? { id, item: claim } : []));
    const puts = own.flatMap(({ id, claim, put }) => (put && !claim ? { id, item: put } : []));
    return {
      key,
      terms,
      h: summaryOf(items),
      claims: claims.slice(-MAX_OPERATIONS),
      puts: puts.slice(-MAX_OPERATIONS),
      before,
      lootAt: this.#lootAt.get(key) ?? null,
    };
  }

  /** The authority has not answered for long: stops sending the container's operations, and returns them. */
  expire(key: string): readonly LootOperation[] {
    const lapsed = this.#pending.filter(({ canon, lapsed: is }) => canon === key && !is);
    for (const operation of lapsed) operation.lapsed = true;
    return lapsed;
  }

  /** The authority has answered. Returns the refused operations: another player was first. */
  settled(ids: readonly string[], refused: readonly string[]): readonly LootOperation[] {
    const lost = this.#pending.filter(({ id }) => refused.includes(id));
    this.#pending = this.#pending.filter(({ id }) => !ids.includes(id) && !refused.includes(id));
    return lost;
  }

  /** On the authority: applies the operations of a member, each only once, and returns which were accepted. */
  applyOperations(
    key: string,
    claims: readonly SentOperation[],
    puts: readonly SentOperation[],
    done: Set<string>,
  ): { ids: string[]; refused: string[] } {
    const items = this.#containers.get(key)?.items;
    const answer = { ids: [] as string[], refused: [] as string[] };
    const each = (operations: readonly SentOperation[], kind: 'claim' | 'put') => {
      for (const { id, item } of operations) {
        // If the contents are unknown here, claims are trusted.
        const isDone = done.has(id) || (items ? apply(items, { [kind]: item }) : kind === 'claim');
        (isDone ? answer.ids : answer.refused).push(id);
        if (isDone) done.add(id);
      }
    };
    each(claims, 'claim');
    each(puts, 'put');
    return answer;
  }
}

/** Returns false if there is not enough of the item. */
function apply(items: ItemRecord[], { claim, put }: Pick<LootOperation, 'claim' | 'put'>): boolean {
  if (!claim) {
    if (put) addItemToList(items, { ...put });
    return true;
  }
  const there = items.find((item) => sameKind(item, claim) && countOf(item) >= countOf(claim));
  if (there) takeFromList(items, there, countOf(claim));
  return there !== undefined;
}
