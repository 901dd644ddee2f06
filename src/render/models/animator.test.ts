/*
 * Checks curves and animators against the animation table of the boats: first the value of a curve
 * at a given time, then states, parameters and events. The tests drive an animator with `play`,
 * `set` and `update`, and read the result through `pose`, which fills an array.
 */
import { describe, expect, it } from 'vitest';
import boats from '../../../data/animations/boats.json';
import { curveAt, readAnimationTable } from '../../assets/animationTable';
import { Animator } from './animator';

const TABLE = readAnimationTable(boats);
const [OAR, HELM, SAIL] = [1, 3, 4];

/** Values of a part's attribute now, rounded; `rest` if no curve moves it. */
function pose(
  animator: Animator,
  path: number,
  attribute: string,
  rest: [number, number, number] = [9, 9, 9],
): readonly number[] {
  // The array is overwritten in place. The default is a new one in each call, so a 9 that is left
  // means that no curve wrote there.
  const into = rest;
  animator.pose(path, attribute, into);
  return into.map((value) => Math.round(value * 100) / 100);
}

it.each([
  ['before the first key', -5, 120],
  ['between two keys', 0.5, 97.5],
  ['at the next key', 2 / 3, 75],
  ['after the last key', 3, 75],
])('a curve %s', (_, time, value) => {
  const lowest = -3.4028234663852886e38;
  // At 0.5 the time since the key at 1/3 is 1/6, which gives 2430 / 216 - 1215 / 36 + 120 = 97.5.
  const keys = [
    [lowest, 0, 0, 0, 120],
    [1 / 3, 2429.999755859375, -1214.9998779296875, 0, 120],
    [2 / 3, 0, 0, 0, 75],
  ] as const;
  expect(curveAt(keys, time)).toBeCloseTo(value, 2);
});

describe('the animator of a rig', () => {
  it('exists for each animated part of a boat, and starts in its default state', () => {
    const begins = [...TABLE.rigs.keys()].map((rig) => new Animator(TABLE, rig).state);
    expect(begins).toHaveLength(26);
    // As sets are compared, each of the three states must occur, and no other.
    expect(new Set(begins)).toEqual(new Set(['Disembarked', 'Stowed', 'Closed']));
  });

  it('turns the wheel with the helm, and does not move it at anchor', () => {
    const wheel = new Animator(TABLE, 'galleon/Rudder');
    wheel.set('TurnAngle', 1);
    wheel.update(1);
    expect(pose(wheel, HELM, 'euler')).toEqual([9, 9, 9]);
    wheel.play('Sailing');
    expect(pose(wheel, HELM, 'euler')).toEqual([0, 0, 300]);
    // No `update` follows: the pose must answer to the parameter at once.
    wheel.set('TurnAngle', 0);
    expect(pose(wheel, HELM, 'euler')).toEqual([0, 0, 0]);
  });

  it('lets the wind fill a sail, slacken it or blow it back', () => {
    const sail = new Animator(TABLE, 'Large Square 1');
    sail.play('Unstowed');
    const belly = [1, 0.5, 0, -1].map((wind) => {
      sail.set('Wind', wind);
      // At rest the sail hangs nearly flat, and no curve moves it in still air.
      return pose(sail, SAIL, 'scale', [1, 1, 0.2])[2]!;
    });
    expect(belly).toEqual([1, 0.6, 0.2, -0.55]);
  });

  it('reports an event for each stroke of the oars, and changes to the sails after its exit time', () => {
    const heard: string[] = [];
    const oars = new Animator(TABLE, 'rowboat/Rudder');
    oars.happens = (event) => heard.push(event);
    oars.play('Rowing');
    oars.set('RowZ', 1);
    // Two seconds of rowing in small steps, in which two strokes are expected.
    for (let step = 0; step < 120; step++) oars.update(1 / 60);
    expect(heard.filter((event) => event === 'OarEvent_In')).toHaveLength(2);
    expect(pose(oars, OAR, 'euler')[1]).toBeCloseTo(-2.9, 0);
    oars.set('Sailing', true);
    // Setting the parameter does not end the rowing at once: after 0.5 s the state is the old one,
    // after 0.81 s the new one.
    oars.update(0.5);
    expect(oars.state).toBe('Rowing');
    oars.update(0.3);
    oars.update(0.01);
    expect(oars.state).toBe('Sailing');
  });
});
