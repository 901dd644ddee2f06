/*
 * Calls `_tryTeleporterPortals` of a real `PortalRings` on a stubbed world, and compares its
 * result and the arguments of `stepBy` with a table. The teleport is asynchronous but reaches
 * `stepBy` before its first await, so the calls can be checked at once.
 */
import { expect, test, vi } from 'vitest';
import { PORTAL_MARKER, type PortalSite } from '../../scenes/editor/portals';
import { testWorld } from '../testWorld';
import { PortalRings } from './portalRings';

/**
 * From entrance to exit is [-20 - 10, 5 - 1, 30 - 0] = [-30, 4, 30]; the way back is the same with
 * opposite signs.
 */
const site: PortalSite = {
  teleporters: new Map([['way', { entrance: { pos: [10, 1, 0] }, exit: { pos: [-20, 5, 30] } }]]),
};

test.each([
  {
    marker: { name: PORTAL_MARKER, portal: 'entrance', teleporterKey: 'way' },
    taken: true,
    by: [-30, 4, 30],
  },
  { marker: { name: PORTAL_MARKER, portal: 'exit', teleporterKey: 'way' }, taken: true, by: [30, -4, -30] },
  {
    marker: { name: PORTAL_MARKER, portal: 'exit', teleporterKey: 'way' },
    companionIsDown: true,
    taken: true,
    by: null,
  },
  { marker: { name: PORTAL_MARKER, portal: 'exit', teleporterKey: 'gone' }, taken: true, by: null },
  { marker: { name: 'door', portal: 'exit', teleporterKey: 'way' }, taken: false, by: null },
])('walking into $marker moves the player by $by', ({ marker, companionIsDown = false, taken, by }) => {
  const stepBy = vi.fn(async () => {});
  const world = testWorld({
    stepBy,
    mayLeave: () => !companionIsDown,
    playAt: () => {},
    body: { pos: [11, 1, 0.5] },
    origin: { register: () => () => {} },
  });
  const rings = new PortalRings(world);
  expect(rings._tryTeleporterPortals(site, marker as never)).toBe(taken);
  expect(stepBy.mock.calls).toEqual(by ? [[by]] : []);
});
