/*
 * Runs `HeldTorch` against a small test world and checks when the torch sways, goes out, burns
 * again or is dropped. Time passes only when a test emits seconds on `played`, which drives the
 * frame update of the torch. The `start` callback delays construction, so that a test can first
 * set the arm, answer the helm or add an earlier listener.
 */
import { expect, it, vi } from 'vitest';
import { HandSway } from '../../combat/weapon/handSway';
import { Emitter } from '../../core/emitter';
import type { ItemRecord } from '../../rules/items/item';
import { burningLight, kindleAny } from '../../rules/items/lights';
import { makeByName } from '../../rules/items/makeItem';
import { testCharacter } from '../../rules/testCharacter';
import { input } from '../../systems/input/input';
import { writeModSetting } from '../../systems/settings/modSettings';
import type { Fights } from '../fights/fights';
import { testWorld } from '../testWorld';
import { HeldTorch } from './heldTorch';

/** The player with a burning torch, in a world that the caller can move on. */
function withTorch(body: { groundKey: string | null }) {
  // Set on each call, because the settings outlive a test and the stowing test turns the mod off.
  writeModSetting('handheldTorches', 'Enabled', true);
  const player = testCharacter({ items: [makeByName('Torch')] });
  kindleAny(player);
  const played = new Emitter<[number]>();
  const world = testWorld({
    player,
    played,
    clock: { ownMinutes: 0 },
    body: Object.assign(body, { isPlayerSwimming: false }),
    control: { climber: { hanging: false } },
    controller: { entered: new Emitter() },
  });
  const arm = { drawn: false, phase: 'idle', weapon: null as ItemRecord | null };
  const sway = new HandSway();
  const fights = { stage: null, weapon: { arm, rig: { lamp: { sway } } } } as unknown as Fights;
  return { world, player, played, arm, sway, start: () => new HeldTorch(world, fights) };
}

it('a torch sways more often with more bobs in a stride', () => {
  const { sway, start } = withTorch({ groundKey: null });
  start();
  const turnsOfWalk = (bobsInStride: number) => {
    writeModSetting('handheldTorches', 'Bob.Length', bobsInStride);
    let turns = 0;
    for (let at = 0; at < 20; at += 1 / 60) {
      const before = sway.x;
      sway.update(1 / 60, { bobRight: 0, bobUp: 0, yaw: 0, pitch: 0, speed: 4 }, 0);
      // Counts changes of sign, two for each full swing; the factor cancels out in the ratio
      // below.
      if (before < 0 !== sway.x < 0) turns++;
    }
    return turns;
  };
  // Zero digits accept a difference below 0.5, since whole turns are counted over a limited time.
  expect(turnsOfWalk(2) / turnsOfWalk(1)).toBeCloseTo(2, 0);
});

it('a torch that was put away for want of a hand burns again when lights need none any more', () => {
  const { world, player, played, arm, start } = withTorch({ groundKey: null });
  // At a helm, other keys do nothing.
  world.sea.steers.answer('helm', () => true);
  Object.assign(arm, { drawn: true, weapon: makeByName('Iron:Long Bow') });
  start();
  played.emit(0.1);
  expect(burningLight(player)).toBeNull();
  // The bow is still drawn: with the mod off, the update relights a stowed torch without looking
  // for a free hand.
  writeModSetting('handheldTorches', 'Enabled', false);
  played.emit(0.1);
  expect(burningLight(player)).not.toBeNull();
});

it.each([
  ['on land', null, false, false],
  ['on the deck of any boat', 'boat:7', false, true],
  ['at a helm', null, true, true],
])('the key that drops a torch or leads off a boat, pressed %s', (_, on, steers, keepsTorch) => {
  // `withTorch` extends this same object, so the listener below can change the ground under the
  // player.
  const body = { groundKey: on as string | null };
  const { world, player, played, start } = withTorch(body);
  let isAtHelm = steers;
  let isPressed = false;
  world.sea.steers.answer('helm', () => isAtHelm);
  world.sea.atGuns.answer('gunDeck', () => false);
  const key = vi.spyOn(input, 'pressedKey').mockImplementation((code) => isPressed && code === 'KeyX');
  // The helm gets the key first, and puts the player ashore.
  played.on(() => {
    if (!isPressed) return;
    body.groundKey = null;
    isAtHelm = false;
  });
  start();
  // A frame without the key records that the player is aboard. In the next one, only that memory
  // keeps the torch from being dropped.
  played.emit(0.1);
  isPressed = true;
  played.emit(0.1);
  // Restored before the check, so that a failure does not leave the key mocked.
  key.mockRestore();
  expect(burningLight(player) !== null).toBe(keepsTorch);
});
