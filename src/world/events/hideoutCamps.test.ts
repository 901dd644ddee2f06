/*
 * Checks what HideoutCamps and BandFolk keep stable about a camp: cleared keys across a change of
 * clock, the end of a band by mercy, the place of its smoke, and the names of bands and members.
 * The tests build these classes over a small fake world and drive them through emitters, the saved
 * section or direct calls. Services that a test doesn't reach are empty objects cast to their
 * type, so code that starts to call one fails there.
 */
import { expect, it, vi } from 'vitest';
import { MINUTES_PER_DAY } from '../../core/clock';
import { FOE } from '../../core/codes/foes';
import { CLIMATE } from '../../core/codes/places';
import { Emitter } from '../../core/emitter';
import { bandKeyAt, bandOf } from '../../life/roads/hideouts';
import { createFoe } from '../../rules/foes/createFoe';
import { convertSaveForJoin } from '../../rules/online/convertSaveForJoin';
import { testCharacter } from '../../rules/testCharacter';
import { testFight } from '../../scenes/foes/testFights';
import type { Supplies } from '../crafts/boards';
import type { Fights } from '../fights/fights';
import { testWorld } from '../testWorld';
import { BandFolk } from './bandFolk';
import { HideoutCamps } from './hideoutCamps';
import type { LandSites } from './landSites';
import { CAMP_SMOKE, type OpenFires } from './openFires';

function campsAt(worldMinutes: number): HideoutCamps {
  const world = testWorld({ played: new Emitter(), clock: { worldMinutes } });
  return new HideoutCamps(world, {} as Fights, {} as LandSites, {} as Supplies, {} as OpenFires);
}

it('a camp stays cleared after the save has moved to the clock of the shared world', () => {
  const [here, there] = [400 * MINUTES_PER_DAY, 7777 * MINUTES_PER_DAY];
  const home = campsAt(here);
  home.bandKeys.looted.add(bandKeyAt('5,5', here));
  // Another band has this camp by now.
  home.bandKeys.looted.add(bandKeyAt('6,6', here - 300 * MINUTES_PER_DAY));
  // write drops the key of 6,6, because it differs from the key that bandKeyAt gives for day 400,
  // and stores that time as `at`.
  const sections = { clock: { minutes: here }, bands: home.section.write() };
  // The section's moments tell the conversion which fields are times, so `at` moves along with the
  // clock.
  const joined = convertSaveForJoin({ sections }, there, new Map([['bands', home.section.moments]]));
  const away = campsAt(there);
  // load derives the looted keys again from the moved `at`. Without that, the set would still hold
  // the key of day 400.
  away.section.load(joined.sections.bands);
  expect([...away.bandKeys.looted]).toEqual([bandKeyAt('5,5', there)]);
});

it('a camp is cleared when its last bandit is spared, or it could never be', () => {
  const camp = { key: 'wild:5,5', site: { layoutName: 'WOX_BanditCamp_01' } };
  // bandOfSite finds the camp by its key among the loaded pixels, and bandOfCamp reads pixel 5,5
  // from that key. Without `wildsAreHeld` there would be no band, and `cleared` could not fire.
  const world = testWorld({
    played: new Emitter(),
    player: testCharacter(),
    clock: { worldMinutes: 0 },
    streamer: { loaded: new Map([['5,5', { wild: camp }]]) as never },
    wildsAreHeld: true,
    data: { maps: { getRegionIndex: () => 1, getClimateIndex: () => 230 } },
  });
  const { stage, add } = testFight();
  const [first, last] = [add(128, 0, 5), add(128, 0, 6)].map((foe) =>
    Object.assign(foe, { owner: 'camp', site: 'wild:5,5' }),
  );
  const fights = { stage, player: stage.player } as unknown as Fights;
  const camps = new HideoutCamps(world, fights, {} as LandSites, {} as Supplies, {} as OpenFires);
  const cleared = vi.fn();
  camps.cleared.on(cleared);
  // The event comes last, since its handler counts the members still present: the judged foe must
  // be out of that count by then.
  const spare = (foe: typeof first) => {
    stage.mercy.yield(foe!);
    stage.mercy.judge(foe!, 'spare');
    world.events.foeSpared.emit(foe!);
  };
  spare(first);
  expect(cleared).not.toHaveBeenCalled();
  spare(last);
  expect(cleared).toHaveBeenCalledOnce();
});

it('the smoke of a camp rises from its fire', () => {
  const played = new Emitter<[number]>();
  // The post lies apart from the fire, so smoke at [5, 0, 10] would reveal that the fallback was
  // used although a fire exists.
  const camp = {
    key: 'wild:5,5',
    isWhole: true,
    site: { layoutName: 'WOX_BanditCamp_01' },
    fires: [[6, 0, 6]],
    posts: [{ position: [5, 0, 10] }],
    toScene: (point: unknown) => point,
  };
  // The player is about 894 metres from the fire, beyond SIGHT_DISTANCE, so the check ends after
  // lighting the smoke and needs no dungeon lookup.
  const world = testWorld({
    played,
    clock: { worldMinutes: 0 },
    body: { pos: [900, 0, 0] },
    controller: { mode: 'exterior' },
    streamer: { loaded: new Map([['5,5', { wild: camp }]]) as never },
    wildsAreHeld: true,
    data: { maps: { getRegionIndex: () => 1, getClimateIndex: () => 230 } },
  });
  const light = vi.fn(() => () => {});
  const fires = { light } as unknown as OpenFires;
  new HideoutCamps(world, {} as Fights, {} as LandSites, {} as Supplies, fires);
  // The countdown starts at 0, so 2 seconds bring it to -2 and the check runs at once.
  played.emit(2);
  expect(light).toHaveBeenCalledWith(CAMP_SMOKE, [[6, 0, 6]]);
});

it('friends see the same names and the same leader in a camp', () => {
  const band = { key: '5,5:1', name: 0, orcs: false, giants: false, hideout: { px: 5, py: 5, region: 1 } };
  // The second list has the same camp keys in another order and behind a prefix. Neither may
  // change who leads or what anyone is called.
  const calls = (
    [
      ['camp7', 'camp3', 'camp5'],
      ['ann/camp5', 'ann/camp7', 'ann/camp3'],
    ] as const
  ).map((keys) => {
    const { stage } = testFight();
    const folk = new BandFolk(
      { stage } as unknown as Fights,
      () => band,
      () => 'Wolves',
    );
    for (const key of keys) {
      const entity = createFoe(FOE.Rogue, 3);
      stage.add(entity, { feet: [0, 0, 5], yaw: 0, owner: 'camp', site: 'wild:5,5', key });
    }
    return folk.at('wild:5,5').map((foe) => ({ ...folk.call(foe), gender: foe.entity.gender }));
  });
  // Arrays are compared by position, so `at` must also return the members in the same order for
  // both.
  expect(calls[0]).toEqual(calls[1]);
});

it('bands near a town rarely share a name', () => {
  const camps = campsAt(0);
  let names = 0;
  for (let town = 0; town < 10; town++) {
    const bands = Array.from({ length: 20 }, (_, camp) =>
      bandOf('WOX_BanditCamp_01', { px: town * 20 + camp, py: 50, region: 1 }, CLIMATE.Woodlands, 0),
    );
    names += new Set(bands.map((band) => camps.nameOf(band!))).size;
  }
  // Each of the 10 towns has 20 bands, 200 in all, and names are counted per town. The bound thus
  // allows at most 34 repeats.
  expect(names).toBeGreaterThan(165);
});

it('a clan has the surname of its leader', () => {
  const band = { key: '5,5:1', name: null, orcs: false, giants: false, hideout: { px: 5, py: 5, region: 1 } };
  const { stage } = testFight();
  const folk = new BandFolk(
    { stage } as unknown as Fights,
    () => band,
    () => '',
  );
  const place = { feet: [0, 0, 5], yaw: 0, owner: 'camp', site: 'wild:5,5' } as const;
  const leader = stage.add(createFoe(FOE.Rogue, 3), { ...place, feet: [...place.feet], key: 'camp1' });
  const surname = folk.call(leader)!.name.split(' ')[1];
  // nameOf sees only the band and no foes, so clanOf must arrive at the surname that the leader
  // gets from BandFolk.
  expect(campsAt(0).nameOf(band)).toBe(`the ${surname} clan`);
});
