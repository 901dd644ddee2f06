import { expect, it, vi } from 'vitest';
import { emptyHouse } from '../../rules/property/furnishings';
import { testCharacter } from '../../rules/testCharacter';
import type { DecorHost } from '../../ui/home/decorPanel';
import { testWorld } from '../testWorld';
import type { TownServices } from '../towns/townServices';
import type { Decorating } from './decorating';
import type { Furnishing } from './furnishing';
import { HomeLife } from './homeLife';

const showDecorPanel = vi.hoisted(() => vi.fn<(host: DecorHost) => void>());
vi.mock('../../ui/home/decorPanel', () => ({ showDecorPanel }));

it('the open house panel updates after the rent is changed or collected', () => {
  const player = testCharacter({ gold: 0 });
  const place = { house: { ...emptyHouse(), rentHeld: 30 }, ground: { name: 'Home' }, lookedAt: () => null };
  const home = new HomeLife(
    testWorld({ player, control: {} }),
    { place } as unknown as Furnishing,
    {} as Decorating,
    { counters: new Map() } as unknown as TownServices,
  );
  home.open();
  const [host] = showDecorPanel.mock.lastCall!;
  host.letRoom(12);
  host.collect();
  expect([host.rent, host.rentHeld, player.gold]).toEqual([12, 0, 30]);
  home.end();
});
