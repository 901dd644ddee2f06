/**
 * Tests the decks of all boats in any weather: `&boat=SmallShip&trial=decks`. A random player steers, lets go
 * of the helm, runs and jumps, and is restored from a save. They must never end up below the deck.
 */

import { type RandomSource, seededRandom } from '../../core/random';
import type { Json } from '../../core/saveSection';
import type { Vec3 } from '../../core/units';
import { HULLS, type Hull } from '../../life/sea/hulls';
import { writeSetting } from '../../systems/settings/settings';
import type { Boat } from '../sailing/boat';
import type { Sailing } from '../sailing/sailing';
import type { WorldRuntime } from '../worldRuntime';

/** `world.haste`, and seconds at the helm and on deck. */
const HASTE = 20;
const [STEERING_S, WALKING_S] = [12, 40];
const [STEERING_ROUNDS, SAVE_ROUNDS] = [2, 4] as const;
/**
 * Metres below the deck that count as fallen through, and the margin at the rail, where the player can climb
 * over.
 */
const [BELOW_M, RAIL_M] = [0.5, 0.4];
/** Greatest distance in metres between the positions before saving and after loading. */
const SAME_PLACE_M = 0.6;

export async function deckTrial(
  world: WorldRuntime,
  { fleet, helm, sections }: Sailing,
): Promise<Record<string, number>> {
  const random = seededRandom(7);
  const faults: string[] = [];
  const first = fleet.playersBoat()!;
  const place = { x: first.x, z: first.z, yaw: first.motion.yaw };
  const passes = async (seconds: number, look: () => void = () => {}) => {
    let left = seconds;
    const stop = world.played.on((passed) => {
      left -= passed;
      look();
    });
    await world.until(() => left <= 0);
    stop();
  };
  const steer = () => {
    world.control.pilot = (wish, { yaw }) => {
      // Ahead, and hard to the right.
      wish.x = Math.sin(yaw) + Math.cos(yaw);
      wish.z = Math.cos(yaw) - Math.sin(yaw);
    };
  };
  // No boarders during the test.
  writeSetting('Naval', 'NavalCombat', false);
  world.skipsDrawing = true;
  world.haste = HASTE;
  let moments = 0;
  for (const hull of HULLS) {
    helm.release();
    for (const boat of [...fleet.boats]) fleet.remove(boat);
    const boat = fleet.add(hull, place, null);
    boat.crew = hull.crew;
    world.body.place(fleet.deckPoint(boat, hull.helm));
    helm.isWaiting = true;
    await world.until(() => fleet.isInScene(boat));
    helm.isWaiting = false;
    const tell = (what: string) => faults.push(`${hull.name}: ${what}`);
    for (let round = 0; round < STEERING_ROUNDS; round++) {
      helm.take(boat);
      if (hull.sailing > 0) helm.canvas.toggle();
      steer();
      await passes(STEERING_S);
      helm.leave();
      if (fleet.underfoot() !== boat) tell('the helm was let go, and nobody stands on deck');
      wander(world, random);
      let fell = false;
      await passes(WALKING_S, () => {
        moments++;
        const at = fleet.pointOn(boat, world.body.pos);
        if (isBelow(hull, at) && !fell) tell(`fell through at ${at.map((part) => part.toFixed(2))}`);
        fell = isBelow(hull, at);
        // Players who went overboard are put back.
        if (fleet.underfoot() !== boat && world.body.isPlayerSwimming) comeAboard(world, fleet, boat, random);
      });
    }
    for (let round = 0; round < SAVE_ROUNDS; round++) {
      world.control.pilot = (wish) => {
        Object.assign(wish, { x: 0, z: 0, jump: false, crouch: false });
      };
      comeAboard(world, fleet, boat, random);
      await passes(1);
      const before = fleet.pointOn(boat, world.body.pos);
      const saved = sections.map(({ write }) => JSON.parse(JSON.stringify(write())) as Json);
      for (const [number, { load }] of sections.entries()) load(saved[number]);
      await world.until(() => !helm.isWaiting);
      await passes(1);
      const again = fleet.byUid(boat.uid)!;
      const after = fleet.pointOn(again, world.body.pos);
      const away = Math.hypot(...after.map((part, axis) => part - before[axis]!));
      if (away > SAME_PLACE_M || fleet.underfoot() !== again)
        tell(
          `saved at ${before.map((part) => part.toFixed(2))}, woke at ${after.map((part) => part.toFixed(2))}`,
        );
    }
  }
  world.control.pilot = null;
  world.skipsDrawing = false;
  world.haste = 0;
  for (const fault of faults) console.error(`[trial] ${fault}`);
  return { decks: HULLS.length, moments, faults: faults.length };
}

/** Places the player at a random point of the deck. */
function comeAboard({ body }: WorldRuntime, fleet: Sailing['fleet'], boat: Boat, random: RandomSource): void {
  const places = [...fleet.deckOf(boat), boat.hull.helm];
  const at = fleet.deckPoint(boat, places[Math.floor(random() * places.length)]!);
  fleet.solidify(boat);
  at[1] += 0.05;
  body.place(at);
}

function isBelow({ beam, length, deck }: Hull, [x, y, z]: Vec3): boolean {
  return Math.abs(x) < beam * 0.7 - RAIL_M && Math.abs(z) < length * 0.42 && y < deck[1] - BELOW_M;
}

function wander(world: WorldRuntime, random: RandomSource): void {
  let wayLeft = 0;
  world.control.pilot = (wish, camera, passed) => {
    wayLeft -= passed;
    wish.jump = random() < 0.03;
    if (wayLeft > 0) return;
    wayLeft = random() * 2.5;
    camera.yaw = random() * Math.PI * 2;
    wish.x = Math.sin(camera.yaw);
    wish.z = Math.cos(camera.yaw);
    wish.gait = random() < 0.5 ? 'run' : 'walk';
    wish.crouch = random() < 0.1;
  };
}
