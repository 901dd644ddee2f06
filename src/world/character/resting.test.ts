/*
 * Opens the rest window in prepared worlds and checks what `Resting` hands to it or does to the
 * world. The window is a mock, so the tests take the `RestHost` from its arguments and call or
 * read it themselves. The last test needs no window: it announces a new scene and looks at the bed
 * that is added.
 */
import { expect, it, vi } from 'vitest';
import { LOCATION } from '../../core/codes/places';
import { Emitter } from '../../core/emitter';
import { makeByName } from '../../rules/items/makeItem';
import { FURNISHINGS } from '../../rules/property/furnishings';
import { testCharacter } from '../../rules/testCharacter';
import type { Scene } from '../../scenes/scene';
import type { Thing } from '../../scenes/things';
import { type RestHost, showRestWindow } from '../../ui/character/restWindow';
import type { Company } from '../company/company';
import type { Arena } from '../fights/arena/arena';
import type { Fights } from '../fights/fights';
import { testWorld } from '../testWorld';
import type { TownLedger } from '../towns/townLedger';
import type { PlayerLife } from './playerLife';
import { Resting } from './resting';

vi.mock('../../ui/character/restWindow', () => ({ showRestWindow: vi.fn() }));
// Resting beside a fire opens the camp, so the mock needs this one method.
vi.mock('./camp', () => ({
  Camp: class {
    open() {}
  },
}));

// The number is both the expected count of dismounts and, when above 0, the sign that the player
// lies in the tent. Waiting does neither.
it.each([
  ['rest', 1],
  ['loiter', 0],
] as const)('riders who %s get off their horse and into their tent: %d', (kind, times) => {
  const world = testWorld({
    player: testCharacter({ items: [makeByName('Tent')] }),
    clock: { ownMinutes: 0 },
    body: { isPlayerSwimming: false, grounded: true, groundKey: 'road' },
    controller: { mode: 'exterior', entered: new Emitter(), scene: { site: null } },
    // No location means no town, so the player counts as camping and the tent is used.
    location: () => null,
  });
  // With true, `open` would end before it shows the window.
  world.sea.leaveHelm.answer('helm', () => false);
  const dismount = vi.fn();
  world.mount.dismount.answer('riding', dismount);
  // Starts empty, because `begin` writes `byFire` and `inTent` into it.
  const life = { needs: {} } as PlayerLife;
  const resting = new Resting(
    world,
    {} as Fights,
    life,
    {} as TownLedger,
    { restRefusal: null } as Company,
    {} as Arena,
  );
  let host: RestHost | null = null;
  vi.mocked(showRestWindow).mockImplementation((given) => {
    host = given;
    return () => {};
  });
  resting.open();
  // The mock has filled `host` during `open`, which the compiler cannot see.
  host!.begin(kind, 8);
  expect(dismount).toHaveBeenCalledTimes(times);
  expect(life.needs.inTent).toBe(times > 0);
});

// The watch looks 100 metres far. At 150 metres from the town's corner camping is still refused,
// so the distance has to count from the edge of its block and not from the corner.
it.each([
  ['in sight of a village, travellers may not camp', 150, false],
  ['near a village, but out of its sight, they may', 300, true],
])('%s', (_, metresEast, mayCamp) => {
  const world = testWorld({
    player: testCharacter(),
    clock: { ownMinutes: 0 },
    body: { isPlayerSwimming: false, grounded: true, groundKey: 'road', pos: [metresEast, 0, 50] },
    controller: { mode: 'exterior', entered: new Emitter(), scene: { site: null } },
    streamer: { pixelAt: () => ({ x: 5, y: 5 }) },
    location: () => ({ mapTableData: { locationType: LOCATION.Village } }),
    townOn: () => ({ corner: [0, 0, 0], plan: { blocks: [{ x: 0, z: 0 }] } }) as never,
  });
  world.sea.leaveHelm.answer('helm', () => false);
  const company = { restRefusal: null } as Company;
  new Resting(world, {} as Fights, {} as PlayerLife, {} as TownLedger, company, {} as Arena).open();
  // A null `noSleep` means that sleep is allowed. `lastCall` picks the window of this case, as
  // earlier calls stay in the mock.
  expect(vi.mocked(showRestWindow).mock.lastCall![0].noSleep === null).toBe(mayCamp);
});

it('players can aim at the middle of a bed, not only at the floor beside it', () => {
  const entered = new Emitter<[scene: Scene]>();
  const world = testWorld({ controller: { entered } });
  // Empty objects will do, since adding the beds asks nothing of them.
  const others = [{}, {}, {}, {}, {}] as unknown as [Fights, PlayerLife, TownLedger, Company, Arena];
  new Resting(world, ...others);
  // Has to be a real bed model, because the middle is sought only among models that are known as
  // beds.
  const modelId = FURNISHINGS.find(({ type }) => type === 'beds')!.model!;
  // The bed's head is at the wall, and the part is turned to the east.
  const bed = { modelId, position: [4, 0, 2], yaw: 0 };
  // The quarter turn takes x and z to z and -x. The marker at 4.9 and 3.2 in the part thus becomes
  // 3.2 and -4.9, and with the part's 100 metres it stands at 103.2 and -4.9.
  const marker = {
    what: { kind: 'rest', position: [4.9, 0, 3.2] },
    position: [103.2, 0, -4.9],
    from: { part: { models: [bed] }, place: { position: [100, 0, 0], yaw: Math.PI / 2 } },
  };
  const things: Thing[] = [];
  const stage = { things: { add: (thing: Thing) => things.push(thing) } };
  entered.emit({ mode: 'interior', markers: () => [marker], stage } as unknown as Scene);
  // The bed's x of 4 becomes a z of -4 by the same turn. Rounding to tenths hides the small errors
  // of the turn.
  expect(things[0]!.position.map((at) => Math.round(at * 10) / 10)).toEqual([103.1, 0, -4]);
});
