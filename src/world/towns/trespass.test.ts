/*
 * Plays burglar and guest in a house with one sleeping keeper and watches what `Trespass` does
 * about it. `house` builds a small world around its own emitters and returns actions such as
 * `come`, `wait` and `talks`, along with the crimes, wake calls and watch calls they cause. Two
 * houses stand for a saved and a loaded game, joined by `loadFrom`.
 */
import { expect, test, vi } from 'vitest';
import { Emitter } from '../../core/emitter';
import type { Json } from '../../core/saveSection';
import type { BuildingSite, Scene, StandingPerson } from '../../scenes/scene';
import { testWorld } from '../testWorld';
import { Trespass } from './trespass';

const site = { location: { mapTableData: { mapId: 3 } }, key: 5 } as BuildingSite;

function house(heard: number) {
  const wake = vi.fn();
  // Having `wake` makes the keeper a sleeper, 2 m from the player. The mock never clears it, so
  // they stay one even after being woken.
  const keeper = { who: {}, position: [2, 0, 0], wake } as unknown as StandingPerson;
  // Every ray reaches its full length, so nothing blocks the view.
  const collider = { raycast: (_from: unknown, _way: unknown, far: number) => far };
  // Must match the key that `brokeIn` builds from map 3 and building key 5 of `site`.
  const inner = { plan: { key: 'in:3:5' }, people: [keeper] };
  const controller = {
    entered: new Emitter<[Scene]>(),
    left: new Emitter<[Scene]>(),
    inner,
    scene: { stage: { collider } },
  };
  const played = new Emitter<[number]>();
  const world = testWorld({
    controller: controller as never,
    played,
    body: { pos: [0, 0, 0], eye: [0, 1.6, 0] },
    // Null means that no quest has placed the keeper here, so they count as one of the house.
    peopleOf: () => ({ waitsIn: () => null }),
    personName: () => 'Ann',
  });
  const trespass = new Trespass(world, { player: { heard, seen: 1 } } as never);
  const crimes: string[] = [];
  world.events.crime.on((crime) => crimes.push(crime));
  const watch = vi.fn();
  world.events.watchCalled.on(watch);
  return {
    wake,
    watch,
    crimes,
    leave: () => controller.left.emit({ mode: 'interior' } as Scene),
    /** A loaded game enters the street first. */
    loadFrom: (other: { readonly saved: Json }) => {
      trespass.section.load(other.saved);
      trespass.section.loaded?.();
      controller.entered.emit({ mode: 'exterior' } as Scene);
      controller.entered.emit({ mode: 'interior' } as Scene);
    },
    get saved(): Json {
      return trespass.section.write();
    },
    come: (forced: boolean) => {
      // The break-in has to come before the entry, which compares the opened house with the one
      // entered.
      if (forced) world.events.brokeIn.emit(site);
      controller.entered.emit({ mode: 'interior' } as Scene);
    },
    wait: (seconds: number) => {
      // Each step equals the interval between checks, so every tick runs one.
      for (let left = seconds; left > 0; left -= 0.5) played.emit(0.5);
    },
    talks: () => world.talk.begins.first(keeper) === null,
  };
}

test('a burglar wakes the house by steps nearby, but not by sneaking', () => {
  // Steps wake within 3.5 m times `heard`: 3.5 m for the loud player, but only 1.05 m for the
  // quiet one, too little for 2 m. The loud one needs six checks of 0.5 s to fill the 3 s of
  // stirring.
  const [loud, quiet] = [house(1), house(0.3)];
  for (const { come, wait } of [loud, quiet]) {
    come(true);
    wait(10);
  }
  expect([loud.crimes, loud.wake.mock.calls.length > 0]).toEqual([['BreakingAndEntering'], true]);
  expect([quiet.crimes, quiet.wake.mock.calls.length > 0]).toEqual([[], false]);
});

test('nobody trades with a burglar, and a guest only wakes people by talking to them', () => {
  const { come, talks, wait, wake, crimes } = house(1);
  come(false);
  wait(10);
  // The entries are evaluated in order, so the first count is taken before the talk and the second
  // after it.
  expect([wake.mock.calls.length, talks(), wake.mock.calls.length, crimes]).toEqual([0, true, 1, []]);
  come(true);
  expect([talks(), crimes]).toEqual([false, ['BreakingAndEntering']]);
});

test('the watch still waits for a burglar after loading, if it was called', () => {
  const [first, quiet, loud] = [house(1), house(1), house(1)];
  first.come(true);
  quiet.loadFrom(first);
  // Talking raises the alarm, and `saved` is read at each load, so only the second load carries
  // it.
  first.talks();
  loud.loadFrom(first);
  expect([quiet, loud].map(({ watch }) => watch.mock.calls.length)).toEqual([0, 1]);
});

test('a burglar is still one after loading, but not when they come back as a guest', () => {
  const [first, loaded] = [house(1), house(1)];
  first.come(true);
  loaded.loadFrom(first);
  expect(loaded.talks()).toBe(false);
  // Leaving an interior forgets the house, so the next entry without a break-in is a guest's.
  loaded.leave();
  loaded.come(false);
  expect(loaded.talks()).toBe(true);
});
