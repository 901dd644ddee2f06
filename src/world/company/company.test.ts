/*
 * Checks how companions join, leave, heal, fall and come back from saves. The lighter tests drive
 * a Company through `keep` and its save section alone, with no scene. The others use `beside`,
 * which runs one update on a test stage so that the companion gets a figure. A saved state must be
 * loaded before `keep`, because loading releases the present companions and joining uses up the
 * saved entry.
 */
import { expect, test } from 'vitest';
import { FOE } from '../../core/codes/foes';
import { foeArchive } from '../../core/codes/textures';
import { Emitter } from '../../core/emitter';
import type { SaveSection } from '../../core/saveSection';
import { testFight } from '../../scenes/foes/testFights';
import { SaveSections } from '../../systems/saves/saveSections';
import type { Fights } from '../fights/fights';
import { testWorld } from '../testWorld';
import { Companion, type Fellow } from './companion';
import { Company } from './company';

/**
 * The look `guard` makes her armed, and without `isEssential` she can be lost and bars the player
 * from leaving while down. There is no `speak`, so talking to her would throw.
 */
const friend = { id: 'a', name: 'Orla', look: 'guard', gender: 'female', seed: 4 } as unknown as Fellow;

/**
 * The empty fights suffice only while nothing emits `played`, as the update would read the stage
 * from them.
 */
function onTheRoad() {
  const world = testWorld({ clock: { ownMinutes: 100 }, player: { level: 3 }, played: new Emitter() });
  return { world, company: new Company(world, {} as Fights) };
}

test('a companion who leaves and returns is healthy, whatever an old save says', () => {
  const { company } = onTheRoad();
  const downSince = () => (company.section.write() as { a?: { down: number | null } }).a?.down;
  company.section.load({ a: { level: 3, health: 0, down: 90 } });
  company.keep('friends', [friend]);
  expect(downSince()).toBe(90);
  company.keep('friends', []);
  company.keep('friends', [friend]);
  // The first `keep` took the saved entry out of the map, so the second finds none and starts her
  // at full health.
  expect(downSince()).toBeNull();
});

test.each([true, false])(
  'companions keep their health from the save; company section loaded first: %s',
  (isFirst) => {
    const { company } = onTheRoad();
    const friends: SaveSection = {
      key: 'friends',
      moments: {},
      write: () => null,
      load: () => {},
      // Joining waits for `loaded`: had she joined in `load`, a company section loaded afterwards
      // would release her again.
      loaded: () => company.keep('friends', [friend]),
    };
    const sections = new SaveSections();
    for (const one of isFirst ? [company.section, friends] : [friends, company.section])
      sections.register(one);
    // The exact match needs an even maximum health. The setter rounds up, so half of 31 would be
    // stored as 16 and read back as about 0.516.
    const saved = { a: { level: 3, health: 0.5, down: null } };
    sections.load({ [company.section.key]: saved });
    expect(company.section.write()).toEqual(saved);
  },
);

test('companions heal by the hour, however often they are updated', () => {
  const wounded = () => {
    const companion = new Companion(friend, 3);
    // Set on the entity directly, since the `health` setter would round up to whole points.
    companion.entity.health = companion.entity.maxHealth / 4;
    Object.assign(companion.entity, { magicka: 0, maxMagicka: 50 });
    return companion;
  };
  const [often, once] = [wounded(), wounded()];
  // 120 steps of half a minute. Rounding up at each step would heal up to a point each time and
  // part the two results.
  for (let minute = 0; minute < 60; minute += 0.5) often.heal(0.5);
  once.heal(60);
  expect(often.health).toBeCloseTo(once.health);
  // An hour restores 0.12 of the maximum, so a quarter grows to about 0.37.
  expect(once.health).toBeLessThan(0.5);
  expect(once.entity.magicka).toBeGreaterThan(0);
});

test('a wounded companion keeps the player from leaving and sleeping', () => {
  const { world, company } = onTheRoad();
  const whyNot = () => [world.doors.barredIn.first(), company.restRefusal];
  company.keep('friends', [friend]);
  expect(whyNot()).toEqual([null, null]);
  company.keep('friends', []);
  // Loading fills only the saved states; she is down again once the next `keep` joins her.
  company.section.load({ a: { level: 3, health: 0, down: 90 } });
  company.keep('friends', [friend]);
  expect(whyNot()).toEqual([expect.stringContaining('leave Orla'), expect.stringContaining('Orla lies')]);
});

test('the watch helps wounded companions up before it takes the player away', () => {
  const { world, company } = onTheRoad();
  company.section.load({ a: { level: 3, health: 0, down: 90 } });
  company.keep('friends', [friend]);
  // She has no figure here, so only her own state changes. The door's answer is worked out at each
  // call and follows at once.
  company.helpAllUp();
  expect(world.doors.barredIn.first()).toBeNull();
});

/**
 * Gives the company a stage and one companion, who first appears 3 m from the player along z.
 */
async function beside(who: Fellow, saved = {}, furniture: Parameters<typeof testFight>[1] = []) {
  const { stage } = testFight(1, furniture);
  const played = new Emitter<[number]>();
  const world = testWorld({
    clock: { ownMinutes: 100 },
    player: { level: 3 },
    played,
    body: { pos: [0, 0, 0] },
  });
  world.sea.steers.answer('helm', () => false);
  const company = new Company(world, { stage, enemiesNearby: false } as unknown as Fights);
  company.section.load(saved);
  company.keep('friends', [{ ...who, beginsAt: () => [0, 0, 3] }]);
  // One second exceeds the update interval, so this tick adopts the stage and starts the spawn.
  played.emit(1);
  // Spawning awaits the art, so the figure is on the stage only after pending promises have
  // settled.
  await new Promise((done) => setTimeout(done));
  return { stage, world, company };
}

test.each([true, false])(
  'a companion who leaves is still there if they stay behind: %s',
  async (staysBehind) => {
    const { stage, company } = await beside({ ...friend, staysBehind: () => staysBehind });
    const [orla] = stage.foes;
    company.keep('friends', []);
    // Leaving behind clears the companion's `foe` before the release, which therefore finds no
    // figure to remove.
    expect(stage.foes).toEqual(staysBehind ? [orla] : []);
    if (staysBehind) expect([orla!.leader, orla!.isForgotten]).toEqual([null, true]);
  },
);

test('a companion who was seated starts beside the stool', async () => {
  // The stool is 0.46 high and stands right on the starting point, so the overlap test fails there
  // and a search for free floor begins. Floors more than 0.2 off the starting height are refused,
  // which rules out both the seat and the table top at 0.75.
  const stool = [[-0.2, 0, 2.8] as const, [0.2, 0.46, 3.2] as const] as const;
  const table = [[-0.8, 0, 3.3] as const, [0.8, 0.75, 4.3] as const] as const;
  const [x, y, z] = (await beside(friend, {}, [stool, table])).stage.foes[0]!.feet;
  expect(y).toBeLessThan(0.1);
  expect(Math.hypot(x, z - 3)).toBeLessThan(2);
});

// A vision is still listed as a companion; only the spawn is skipped.
test('nobody walks beside the player for a vision', async () => {
  expect((await beside({ ...friend, isVision: true })).stage.foes).toEqual([]);
});

test('a companion who was saved at a lower level gets the level of the player and keeps their wounds', async () => {
  const { stage } = await beside(friend, { a: { level: 1, health: 0.5, down: null } });
  // The same seed and level build the same entity, so a fresh companion supplies the expected
  // maximum.
  const { maxHealth } = new Companion(friend, 3).entity;
  expect(stage.foes[0]?.entity).toMatchObject({ maxHealth, health: Math.ceil(maxHealth / 2) });
});

test('a foe who comes along looks as before', async () => {
  // `fights` outranks the look `guard`, both for the figure and for the way of fighting.
  const { stage } = await beside({ ...friend, fights: FOE.Monk });
  expect(stage.foes[0]?.figure?.archive).toBe(foeArchive(FOE.Monk));
});

test('a companion who is knocked down keeps their items, and can be helped up', async () => {
  const { stage, world } = await beside(friend);
  const [orla] = stage.foes;
  stage.setDead(orla!, true);
  // The company learns of the fall from this event: it marks her as down and removes the loot
  // pile.
  world.events.foeDied.emit(orla!, false, null);
  expect([orla!.dead, [...stage.piles.all]]).toEqual([true, []]);
  // Using her figure helps her up only while she is down; otherwise it would call `speak`.
  [...stage.stage.things].find(({ kind }) => kind === 'creature')!.use();
  expect([orla!.dead, [...stage.piles.all]]).toEqual([false, []]);
});
