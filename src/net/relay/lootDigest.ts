/**
 * Containers that a room shares. One member of the room, the authority, holds what is in them; everybody else takes from
 * them and puts into them at once, and tells of it until the authority has settled it. The digest sums up one container
 * as this member sees it.
 */

import { textSeed } from '../../core/maths/seed';
import type { ItemRecord } from '../../rules/items/item';
import { addItemToList, countOf, sameKind, takeFromList } from '../../rules/items/stacks';

/** Whatever has moved in since has other things: nothing of the old terms is owed any more. */
export interface LootTerms {
  readonly season: number;
}
export const sameTerms = (one: LootTerms, other: LootTerms): boolean => one.season === other.season;

export interface SharedContainer {
  readonly terms: LootTerms;
  readonly items: ItemRecord[];
}

/** Something taken out (`claim`) or put in, until it is settled. */
export interface LootOperation {
  readonly id: string;
  readonly canon: string;
  readonly terms: LootTerms;
  readonly claim?: ItemRecord;
  readonly put?: ItemRecord;
  lapsed?: boolean;
  refused?: boolean;
}

interface ToldOperation {
  readonly id: string;
  readonly item: ItemRecord;
}

export interface LootDigest {
  readonly key: string;
  readonly terms: LootTerms;
  /** Sums up the contents: whoever has another sum has missed something. */
  readonly h: number;
  readonly claims: readonly ToldOperation[];
  readonly puts: readonly ToldOperation[];
  readonly lootAt: number | null;
}

const MOST_OPERATIONS = 32;
/** Containers that are remembered; the oldest are forgotten. */
const MOST_KEPT = 400;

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

  /** What is known of a container under these terms. */
  known(key: string, terms: LootTerms): readonly ItemRecord[] | null {
    const container = this.#containers.get(key);
    return container && sameTerms(container.terms, terms) ? container.items : null;
  }

  keep(key: string, terms: LootTerms, items: readonly ItemRecord[]): void {
    this.#containers.delete(key);
    this.#containers.set(key, { terms, items: items.map((item) => ({ ...item })) });
    for (const oldest of this.#containers.keys()) {
      if (this.#containers.size <= MOST_KEPT) break;
      this.#containers.delete(oldest);
    }
  }

  /** All that is known, the last one first. */
  get all(): readonly (readonly [key: string, container: SharedContainer])[] {
    return [...this.#containers].reverse();
  }

  /** Containers in which nothing is left. */
  get emptied(): readonly string[] {
    return [...this.#containers].flatMap(([key, { items }]) => (items.length === 0 ? [key] : []));
  }

  /** The player has taken something or put it in; it is done here already. */
  add(operation: LootOperation, now: number): void {
    const container = this.#containers.get(operation.canon);
    if (container) apply(container.items, operation);
    this.#lootAt.set(operation.canon, now);
    if (!this.isAuthority()) this.#pending.push(operation);
  }

  /** Null when there is nothing to tell of the container. */
  lootAuthorityDigest(key: string): LootDigest | null {
    const container = this.#containers.get(key);
    if (!container) return null;
    const { terms, items } = container;
    const own = this.#pending.filter(
      (one) => one.canon === key && !one.lapsed && !one.refused && sameTerms(one.terms, terms),
    );
    if (!this.isAuthority() && own.length === 0) return null;
    const claims = own.flatMap(({ id, claim }) => (claim ? { id, item: claim } : []));
    const puts = own.flatMap(({ id, claim, put }) => (put && !claim ? { id, item: put } : []));
    return {
      key,
      terms,
      h: summaryOf(items),
      claims: claims.slice(-MOST_OPERATIONS),
      puts: puts.slice(-MOST_OPERATIONS),
      lootAt: this.#lootAt.get(key) ?? null,
    };
  }

  /** Nobody has answered for long: it is told of no more. */
  lapse(key: string): readonly LootOperation[] {
    const lapsed = this.#pending.filter(({ canon, lapsed: is }) => canon === key && !is);
    for (const operation of lapsed) operation.lapsed = true;
    return lapsed;
  }

  /** The authority has answered: what it refuses was somebody else's by then. */
  settled(ids: readonly string[], refused: readonly string[]): readonly LootOperation[] {
    const lost = this.#pending.filter(({ id }) => refused.includes(id));
    this.#pending = this.#pending.filter(({ id }) => !ids.includes(id) && !refused.includes(id));
    return lost;
  }

  /** On the authority: carries out what a member tells of, each once; answers which of it could not be. */
  carryOut(
    key: string,
    claims: readonly ToldOperation[],
    puts: readonly ToldOperation[],
    done: Set<string>,
  ): { ids: string[]; refused: string[] } {
    const items = this.#containers.get(key)?.items;
    const answer = { ids: [] as string[], refused: [] as string[] };
    const each = (operations: readonly ToldOperation[], kind: 'claim' | 'put') => {
      for (const { id, item } of operations) {
        // Of a container that nobody here has seen, the finder's word counts.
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

/** False when there is not so much of it. */
function apply(items: ItemRecord[], { claim, put }: Pick<LootOperation, 'claim' | 'put'>): boolean {
  if (!claim) {
    if (put) addItemToList(items, { ...put });
    return true;
  }
  const there = items.find((item) => sameKind(item, claim) && countOf(item) >= countOf(claim));
  if (there) takeFromList(items, there, countOf(claim));
  return there !== undefined;
}
