/*
 * Checks that the shortest time between accepted spells is measured for each caster separately.
 * The test hands spells straight to the receiver that KindSpells registers, and compares the
 * player's health after one friend's heal and after two.
 */
import { expect, onTestFinished, test, vi } from 'vitest';
import type { PeerRecord } from '../../net/relay/peer';
import type { RareziSessionClient } from '../../net/relay/sessionClient';
import type { SpellRecord } from '../../rules/entity';
import { SPELLS } from '../../rules/magic/spells';
import { testCharacter } from '../../rules/testCharacter';
import { testWorld } from '../testWorld';
import { KindSpells } from './kindSpells';
import type { Party } from './party/party';

test('two friends who heal the player at the same moment both help', () => {
  // Each spell heals the same.
  vi.spyOn(Math, 'random').mockReturnValue(0.5);
  onTestFinished(() => void vi.restoreAllMocks());
  const heal = SPELLS.find(({ name }) => name === 'Heal')!;
  const healedBy = (...friends: readonly string[]) => {
    // The high maximum leaves room for both heals, so that the second is not cut off.
    const player = testCharacter({ health: 1, maxHealth: 500 });
    const world = testWorld({ player, body: { pos: [0, 0, 0], eye: [0, 1, 0] }, playAt: () => {} });
    world.combat.isPlayerDown.answer('fights', () => false);
    // Replaced when KindSpells subscribes in its constructor, so it must be built before any spell
    // is sent.
    let take = (_from: string, _spell: SpellRecord) => {};
    const peers = new Map(
      friends.map((id) => [id, { id, name: id, feet: [1, 0, 0], look: null } as unknown as PeerRecord]),
    );
    const client = { peers, on: (_kind: string, taker: typeof take) => (take = taker) };
    const party = { isMate: () => true } as unknown as Party;
    new KindSpells(world, client as unknown as RareziSessionClient, party);
    for (const friend of friends) take(friend, heal);
    return player.health;
  };
  // With one shared interval, the second heal would be dropped and both results would be equal.
  expect(healedBy('ann', 'ben')).toBeGreaterThan(healedBy('ann'));
});
