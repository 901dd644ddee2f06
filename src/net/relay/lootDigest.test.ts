/*
 * Checks both sides of a shared container: a member collects open claims and reports them in a
 * digest, while the authority applies claims and puts and answers each by id. Contents must be
 * stored first, since both digests and refused claims depend on them.
 */
import { expect, test } from 'vitest';
import type { ItemRecord } from '../../rules/items/item';
import { makeItem } from '../../rules/items/makeItem';
import { readItemRecord } from '../../rules/items/readItem';
import { templateNamed } from '../../rules/items/templates';
import { SharedLoot } from './lootDigest';

const NOW = { season: 3 };
const thing = (name: string, stackCount = 1): ItemRecord => ({
  ...readItemRecord(makeItem(templateNamed(name).index))!,
  ...(stackCount === 1 ? {} : { stackCount }),
});

test("a member's digest has only its latest open claims under the current terms", () => {
  const member = new SharedLoot(() => false);
  const take = (count: number, canon = 'chest1', terms = NOW, from = 0) => {
    for (let one = from; one < from + count; one++)
      member.add({ id: `${canon}:${one}`, canon, terms, claim: thing('Dagger') }, 77);
  };
  expect(member.lootAuthorityDigest('chest1')).toBeNull();
  member.store('chest1', NOW, [thing('Dagger')]);
  // The contents are known, but a member without open operations has nothing to send.
  expect(member.lootAuthorityDigest('chest1')).toBeNull();
  // Ids 100 to 102 belong to season 2, so the digest for season 3 leaves them out.
  take(3, 'chest1', { season: 2 }, 100);
  // One dagger cannot satisfy forty claims, but `add` queues each regardless; refusing is up to
  // the authority.
  take(40);
  take(1, 'chest2');
  // Without claim 39, claims 0 to 38 remain; the last 32 of these 39 start at 7.
  member.settled([], ['chest1:39']);
  const digest = member.lootAuthorityDigest('chest1');
  expect(digest?.claims.map(({ id }) => id)).toEqual(
    Array.from({ length: 32 }, (_, at) => `chest1:${at + 7}`),
  );
  expect([digest?.puts, digest?.lootAt]).toEqual([[], 77]);
  expect(member.lootAuthorityDigest('chest2')).toBeNull();
});

test('if two players take the same item, one gets it, however often each asks', () => {
  const host = new SharedLoot(() => true);
  host.store('chest1', NOW, [thing('Dagger'), thing('Gold Pieces', 30)]);
  const done = new Set<string>();
  const claim = (id: string, item: ItemRecord) => host.applyOperations('chest1', [{ id, item }], [], done);
  const taken = { ids: ['ann:1'], refused: [] };
  expect(claim('ann:1', thing('Dagger'))).toEqual(taken);
  // The id is already in `done`, so it is confirmed again without taking anything.
  expect(claim('ann:1', thing('Dagger'))).toEqual(taken);
  expect(claim('ben:1', thing('Dagger'))).toEqual({ ids: [], refused: ['ben:1'] });
  expect(claim('ben:2', thing('Gold Pieces', 20)).ids).toEqual(['ben:2']);
  // Only 10 of 30 are left, and a claim for 20 is refused whole, not filled in part.
  expect(claim('ann:2', thing('Gold Pieces', 20)).refused).toEqual(['ann:2']);
  host.applyOperations('chest1', [], [{ id: 'ben:3', item: thing('Dagger') }], done);
  expect(host.known('chest1', NOW)?.map(({ name, stackCount }) => [name, stackCount ?? 1])).toEqual([
    ['Gold Pieces', 10],
    ['Dagger', 1],
  ]);
  expect(host.known('chest1', { season: 4 })).toBeNull();
});
