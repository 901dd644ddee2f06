/*
 * Floods Ann's game with valid but extreme messages from Benno: states of foes, their attacks, and
 * harm to foes. Ann first gets a camp of three orcs, then each step delivers one message picked at
 * random, and at the end the losses of player and camp are compared with limits that grow with the
 * duration. The seeded generator keeps the order of messages the same in each run.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { FOE } from '../../../core/codes/foes';
import { pick, rollBetween, seededRandom } from '../../../core/random';
import { FOE_ATTACKS } from '../../../rules/combat/tells';
import { createFoe } from '../../../rules/foes/createFoe';
import { LASTING_HARM } from '../../../rules/online/kindSpell';
import { MAX_EFFECTS, MAX_LOST_HEALTH } from '../../../rules/online/messages';
import { twoGames } from './testGames';

afterEach(() => {
  vi.useRealTimers();
});

const SECONDS = 20;

test('a changed game that sends any valid message does no more than a player of its level could', async () => {
  const { ann, pass } = twoGames();
  const random = seededRandom(4);
  const camp = [0, 1, 2].map((x) =>
    ann.stage.add(createFoe(FOE.Orc, 3), { feet: [x * 3, 0, 50], yaw: 0, owner: 'camp', site: 'north' }),
  );
  // Each orc alone has more health than the 4,025 that all three may lose below, so that limit
  // cannot hold merely because an orc ran out.
  for (const { entity } of camp) entity.health = entity.maxHealth = 5000;
  const { entity } = ann.player;
  entity.health = entity.maxHealth = 1000;
  await pass(6);
  const names = [
    ...camp.flatMap(({ key }) => [key, `ann/${key}`]),
    ...Array.from({ length: 20 }, (_, number) => `benno/${number}`),
  ];
  // The index picks the kind, so the camp's own keys, at 0, 2 and 4, are reported dead as lich,
  // orc and lich: one matches the local kind, two would have it replaced.
  const foe = (name: string, number: number) => ({
    name,
    kind: [FOE.AncientLich, FOE.DaedraLord, FOE.Orc, FOE.Archer][number % 4],
    level: 100,
    health: name.startsWith('benno') ? 100_000 : 0,
    most: 100_000,
    at: [random() * 2, 0, random() * 2],
    yaw: 0,
    ...{ owner: 'camp', site: number % 5 === 0 ? 'north' : '', grown: 2, rank: 2, after: 'ann', held: true },
  });
  const act = (name: string) => ({
    foe: name,
    does: pick(random, FOE_ATTACKS),
    ...{ guard: 'iron', yaw: random() * 6, seconds: 0, spell: 'Fireball' },
  });
  const doom = { source: 'spell:Doom', name: 'Doom', magnitude: 100, minutesLeft: 1000 };
  const messages = [
    () => ann.receive('foes', 'benno', { foes: names.map(foe) }),
    () => ann.receive('foeActs', 'benno', names.map(act)),
    () =>
      ann.receive('foeHurt', 'benno', {
        ...{ foe: pick(random, names), lost: rollBetween(random, 0, MAX_LOST_HEALTH), staggered: true },
        push: { x: 20, z: 20 },
        effects: LASTING_HARM.slice(0, MAX_EFFECTS).map((kind) => ({ ...doom, kind })),
      }),
  ];
  // Infinity means never struck, which passes the check as well.
  let struckAfter = Number.POSITIVE_INFINITY;
  let seconds = 0;
  await pass(SECONDS, () => {
    seconds += 1 / 60;
    pick(random, messages)();
    if (entity.health < entity.maxHealth) struckAfter = Math.min(struckAfter, seconds);
    return false;
  });
  // Foes out of nowhere leave time to run, and are no stronger than a small band.
  expect(ann.stage.foes.length).toBeGreaterThan(camp.length);
  // Puppets lets no new foe attack for its first 2000 milliseconds.
  expect(struckAfter).toBeGreaterThan(2);
  expect(entity.maxHealth - entity.health).toBeLessThan(SECONDS * 5);
  // The camp stays Ann's, and loses what the best weapons can do at this level.
  expect(camp.filter((one) => ann.stage.foes.includes(one) && !one.ai.isPuppet)).toHaveLength(3);
  const lost = camp.reduce((sum, one) => sum + one.entity.maxHealth - one.entity.health, 0);
  expect(lost).toBeLessThan((SECONDS + 3) * 175);
});
