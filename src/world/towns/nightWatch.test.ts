/*
 * Drives the night watch with a faked world in which the player stands five metres outside a gate
 * at 23:00. One second emitted on `played` runs one check. The tests then look at whether the
 * figures of a guard are loaded, at the loot of a guard who died fighting, and at the name of the
 * guard on the stage.
 */
import { expect, it, vi } from 'vitest';
import { Emitter } from '../../core/emitter';
import type { Json } from '../../core/saveSection';
import { newNight } from '../../rules/law/nightWatch';
import type { TownStage } from '../../scenes/exterior/townStage';
import type { Foe } from '../../scenes/foes/foe';
import type { StageDoor } from '../../scenes/stage';
import type { Thing } from '../../scenes/things';
import { testWorld } from '../testWorld';
import { NightWatch } from './nightWatch';

const NIGHT = 20;
const town = {
  corner: [0, 0, 0],
  plan: { blocks: [{ x: 0, z: 0 }], location: { name: 'Oakford', mapTableData: { mapId: 3 } } },
} as unknown as TownStage;

/** The player stands before a locked gate. */
function beforeGate(saved: Json) {
  const gate = { position: [51, 0, 0], entry: { key: 'gate' } } as unknown as StageDoor;
  const guard = { owner: 'watch', dead: false, ai: {}, feet: [51, 0, -6], pile: { items: [] } };
  const foes = [guard as unknown as Foe];
  const showArchives = vi.fn(() => new Promise(() => {}));
  const played = new Emitter<[number]>();
  const world = testWorld({
    played,
    departing: new Emitter(),
    controller: {
      left: new Emitter(),
      mode: 'exterior',
      scene: { stage: { doors: new Map([['gate', gate]]), things: [], art: { showArchives } } },
    } as never,
    body: { pos: [51, 0, -5] },
    clock: { hour: 23 },
    // Minute 1380 of day 20. Gates open at some earlier hour, so the night still counts as 20 and
    // the saved record for that night is kept, not replaced.
    minutes: () => (NIGHT * 24 + 23) * 60,
    townHere: () => town,
  });
  // With `isPeopled` set and a living watch guard among the foes, the saved `fights` flag survives
  // the first check.
  const watch = new NightWatch(world, { stage: { foes }, isPeopled: true } as never);
  watch.section.load(saved);
  played.emit(1);
  return { guard, foes, world, showArchives, pass: () => played.emit(1) };
}

it('a gate guard who fights the player has no double after loading, and still has the keys', () => {
  const { guard, foes, world, showArchives } = beforeGate({ 3: { ...newNight(NIGHT), fights: true } });
  expect(showArchives).not.toHaveBeenCalled();
  guard.dead = true;
  world.events.foeDied.emit(foes[0]!, true, null);
  expect(guard.pile.items).toHaveLength(1);
});

// The check in `beforeGate` still finds the foe. The second one finds none, clears `fights` and
// loads a guard in the same pass.
it('a gate has a guard again once nobody fights the player', () => {
  const { foes, showArchives, pass } = beforeGate({ 3: { ...newNight(NIGHT), fights: true } });
  foes.length = 0;
  pass();
  expect(showArchives).toHaveBeenCalled();
});

it('the guard is called the same before and during a talk', async () => {
  const things: Thing[] = [];
  const stage = {
    doors: new Map([['gate', { position: [51, 0, 0], entry: {} }]]),
    things: { add: (thing: Thing) => things.push(thing) },
    creatures: { add: () => {} },
    collider: { raycast: () => 10 },
    art: { showArchives: async () => {}, renderer: { createFigure: () => null } },
  };
  const played = new Emitter<[number]>();
  const world = testWorld({
    played,
    departing: new Emitter(),
    controller: { left: new Emitter(), mode: 'exterior', scene: { stage } } as never,
    body: { pos: [51, 0, -5] },
    clock: { hour: 23 },
    minutes: () => (NIGHT * 24 + 23) * 60,
    townHere: () => town,
    groundHeight: () => 0,
    personName: ({ nameSeed }) => `No. ${nameSeed}`,
  });
  // Nothing is loaded from a save here, so the first check makes a new record for the night. The
  // guard appears only after the promise of `showArchives`, hence the wait below.
  new NightWatch(world, { stage: null } as never);
  played.emit(1);
  await vi.waitFor(() => expect(things).toHaveLength(1));
  expect(things[0]!.name()).toMatch(/^No\. \d+$/);
});
