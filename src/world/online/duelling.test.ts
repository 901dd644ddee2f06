import { expect, test } from 'vitest';
import { Emitter } from '../../core/emitter';
import type { Loose } from '../../core/loose';
import type { PeerRecord } from '../../net/relay/peer';
import type { RareziSessionClient } from '../../net/relay/sessionClient';
import { testCharacter } from '../../rules/testCharacter';
import type { Offer, Offers } from '../../ui/online/offers';
import type { Fights } from '../fights/fights';
import { WorldHooks } from '../worldHooks';
import type { WorldRuntime } from '../worldRuntime';
import { Duelling } from './duelling';

test('a bout on the sand begins before the other is seen there, and ends when they run away', async () => {
  const bo = { id: 'bo', name: 'Bo', feet: [1, 0, 0], height: 1.8, look: null } as unknown as PeerRecord;
  const hooks = new WorldHooks();
  const controller = {
    mode: 'exterior',
    scene: { location: null, site: null },
    changing: false,
    inner: null,
  };
  hooks.alone = () => controller.mode === 'dungeon';
  hooks.stepOntoSand = async () => {
    controller.mode = 'dungeon';
    bo.feet = null;
    return true;
  };
  const world = {
    hooks,
    player: testCharacter(),
    body: { pos: [0, 0, 0] },
    controller,
  };
  const client = {
    status: 'open',
    room: 'dungeon.0',
    peers: new Map([['bo', bo]]),
    duelled: new Emitter<[string, Loose]>(),
    arena: new Emitter<[string, Loose]>(),
    notice: new Emitter<[string, Loose]>(),
    peerLeft: new Emitter<[PeerRecord]>(),
    sendDuel: () => true,
    sendArena: () => true,
  };
  let offered: Offer | undefined;
  const offers = {
    make: (offer: Offer) => {
      offered = offer;
    },
    withdraw: () => {},
  };
  const duelling = new Duelling(
    world as unknown as WorldRuntime,
    { stage: null } as unknown as Fights,
    client as unknown as RareziSessionClient,
    offers as unknown as Offers,
    () => {},
    () => {},
  );
  client.duelled.emit('bo', { k: 'ask', sand: true });
  offered?.answer(true);
  await Promise.resolve();
  client.arena.emit('bo', { k: 'in', r: 's' });
  duelling.update();
  expect(duelling.live).toBe(true);
  bo.feet = [100, 0, 0];
  duelling.update();
  expect(duelling.live).toBe(false);
});
