/*
 * Checks that a pressure plate acts when the player gets on it, and neither on the first update
 * nor while the player stays there.
 */
import { expect, it } from 'vitest';
import type { SceneAction } from '../../assets/records';
import type { Stage } from '../stage';
import { ActionRegistry } from './actionRegistry';
import type { MovingPart } from './movingPart';
import { PartActions } from './partActions';

it('a trap hurts those who step on it, but not again when the game is loaded there', () => {
  const trap: SceneAction = {
    kind: 'harm',
    trigger: 'step',
    by: [0, 0, 0],
    seconds: 0,
    sound: 0,
    value: 8,
    next: -1,
  };
  const body = { grounded: true, groundKey: 'plate' as string | null };
  let lost = 0;
  const services = { harmPlayer: (points: number) => (lost += points) };
  const stage = { registry: new ActionRegistry(), body, services } as unknown as Stage;
  const actions = new PartActions(stage, 'hall', [trap], ([x, y, z]) => [x, y, z]);
  actions.addModel({ key: 'plate', position: [0, 0, 0], update: () => false } as unknown as MovingPart, 0);
  // The first update only notes that the plate is pressed. Stepping off and on again costs 8
  // points, and standing there for the fourth update costs nothing more.
  const losses = ['plate', null, 'plate', 'plate'].map((ground) => {
    body.groundKey = ground;
    actions.update(0.1);
    return lost;
  });
  expect(losses).toEqual([0, 0, 8, 8]);
});
