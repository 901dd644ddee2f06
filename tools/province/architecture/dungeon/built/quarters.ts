/** Plans of the quarters in built dungeon blocks: small rooms, stairs, locks and treasure. */

import type { Quarter } from './lanes';

type Plan = (q: Quarter) => void;

/** Three rooms on a corridor, and a locked one behind them. */
const row: Plan = (q) => {
  const first = q.chamber([16, 23.5], [2.5, 8.4], { foes: 1 });
  const second = q.chamber([15, 23.5], [9, 15.2]);
  const third = q.chamber([16.6, 22.6], [15.8, 22.4], { foes: 1 });
  const back = q.chamber([7.4, 15.4], [2.5, 8.4]);
  q.door(q.eastLane, first);
  q.door(q.eastLane, second);
  q.door(second, third);
  q.door(first, back, { lock: 4 });
};

/** A chain of rooms, with a secret room behind the last one. */
const enfilade: Plan = (q) => {
  const first = q.chamber([14, 22.5], [16, 23.5], { foes: 1 });
  const second = q.chamber([15, 22.5], [8.4, 15.4]);
  const third = q.chamber([6.4, 14.4], [8.4, 15.4], { foes: 1 });
  const hidden = q.chamber([6.4, 13], [2.4, 7.8], { hoard: true });
  q.door(q.northLane, first);
  q.door(first, second);
  q.door(second, third);
  q.secretDoor(third, hidden, [9, 8]);
};

/** A room above, with a cellar of two more. */
const undercroft: Plan = (q) => {
  const above = q.chamber([15.6, 23.5], [12, 19], { foes: 1 });
  const below = q.chamber([2, 10.4], [11, 20], { floor: -3.2, foes: 2 });
  const locked = q.chamber([2, 9], [4, 10.4], { floor: -3.2 });
  const beside = q.chamber([14, 23.5], [4, 11.4]);
  q.door(q.eastLane, above);
  q.arch(above, below, 1.6);
  q.door(below, locked, { lock: 6 });
  q.door(above, beside);
};

/** Three floors on top of each other, with stairs around them. */
const tower: Plan = (q) => {
  const hall = q.chamber([14, 22.5], [14, 22.5], { foes: 1 });
  const upperLanding = q.room([3, 6], [14, 22.5], { floor: 2.1, height: 2.8 });
  const lowerLanding = q.room([14, 22.5], [3, 6], { floor: -2.1, height: 2.8 });
  const top = q.chamber([14, 22.5], [14, 22.5], { floor: 4.2, foes: 1 });
  const cellar = q.chamber([14, 22.5], [14, 22.5], { floor: -4.2, height: 2.9, foes: 1 });
  q.door(q.northLane, hall, { through: [18.2, 23] });
  q.arch(hall, upperLanding, 1.4, [10, 15.6]);
  q.door(upperLanding, top, { through: [10, 20.8], lock: 3 });
  q.arch(hall, lowerLanding, 1.4, [15.6, 10]);
  q.door(lowerLanding, cellar, { through: [20.8, 10] });
  for (const landing of [upperLanding, lowerLanding]) {
    const [x, z] = [(landing.x[0] + landing.x[1]) / 2, (landing.z[0] + landing.z[1]) / 2];
    q.d.light(landing, x, z);
  }
};

/** A treasure room behind a portcullis, whose lever is in another room. */
const strongroom: Plan = (q) => {
  const before = q.chamber([15.4, 23.5], [3, 11], { foes: 1 });
  const strong = q.chamber([6.4, 14.4], [3, 11], { hoard: true });
  const watch = q.chamber([12, 22.5], [15, 23.5], { foes: 1 });
  q.door(q.eastLane, before);
  const cage = q.arch(before, strong, 1.6);
  const raised = q.d.addRaiseAction(cage.height);
  q.d.portcullis(cage, raised);
  q.door(q.northLane, watch);
  q.lever(watch, 'west', [12, 19], raised);
};

/** Wide steps down to a pool. */
const basin: Plan = (q) => {
  const steps = q.room([19.6, 23.5], [7, 13], { height: 3 });
  const pool = q.room([4, 15.6], [4, 16], { floor: -2.4, height: 5.2, vault: 1.6 });
  const above = q.chamber([8, 17], [17, 23.5], { foes: 1 });
  q.door(q.eastLane, steps);
  q.arch(steps, pool, 2.4);
  q.door(q.northLane, above);
  const { d } = q;
  const at = (x: number, z: number) => q.spot(x, z);
  d.pillars(pool, [at(7.4, 7.4), at(12.2, 7.4), at(7.4, 12.6), at(12.2, 12.6)], 0.4);
  d.light(pool, ...at(4.8, 15.2));
  d.light(pool, ...at(14.8, 4.8));
  d.treasure(pool, ...at(5, 5));
  d.foes(pool, [at(9.8, 10)]);
  d.quests(pool, [at(6, 10)], [at(9.8, 6)]);
  d.scatter(pool, [at(4.8, 10), at(10, 15.2)]);
};

/** A passage with a trap, and treasure at its end. */
const trapped: Plan = (q) => {
  const passage = q.room([9.4, 23.5], [17.6, 20], { height: 2.6 });
  const corner = q.room([5.4, 8.8], [8, 20], { height: 2.6 });
  const prize = q.chamber([9.4, 17.4], [7, 15], { hoard: true, foes: 1 });
  const idle = q.chamber([18, 23.5], [6, 14]);
  q.arch(q.eastLane, passage, 1.8);
  q.arch(passage, corner, 1.8);
  q.door(corner, prize);
  q.door(q.eastLane, idle);
  q.trap(17.4, 18.8, 8);
  q.trap(7.1, 14, 10);
  q.d.light(corner, ...q.spot(6.2, 19.2));
};

/** A common room with smaller ones around it. */
const household: Plan = (q) => {
  const common = q.chamber([12.6, 22.5], [12.6, 22.5], { height: 3.4, foes: 2 });
  const east = q.chamber([18, 23.5], [5.6, 12]);
  const west = q.chamber([11, 17.4], [5.6, 12]);
  const far = q.chamber([4, 12], [13.4, 21.4], { foes: 1 });
  q.door(q.northLane, common);
  q.door(common, east, { through: [20.4, 12.3] });
  q.door(common, west, { through: [14.6, 12.3], lock: 5 });
  q.door(common, far);
};

/** Two doors in a row, and stairs to the upper rooms. */
const upstairs: Plan = (q) => {
  const lower = q.chamber([13, 22.5], [15.6, 23.5], { foes: 1 });
  const upper = q.chamber([13, 22.5], [3, 11], { floor: 2.6, foes: 1 });
  const closet = q.chamber([5, 12.4], [3, 11], { floor: 2.6 });
  q.door(q.northLane, lower);
  q.arch(lower, upper, 1.6);
  q.door(upper, closet, { lock: 5 });
};

/** Themes take them in this order, so neighbours in this list should differ the most. */
export const QUARTERS: readonly Plan[] = [
  row,
  tower,
  strongroom,
  household,
  undercroft,
  trapped,
  enfilade,
  basin,
  upstairs,
];
