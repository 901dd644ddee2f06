/*
 * Plays quest rewards through Standing with a clock that the tests move by hand. Each reward
 * changes the reputation first and then lets standingLines apply the limit, as the limit expects a
 * change that has already happened. The first test follows a debt over several days, and the
 * second checks the upper bound of 100.
 */
import { expect, test } from 'vitest';
import { Emitter } from '../../../core/emitter';
import { changeReputation, reputationWith } from '../../../rules/guilds/factions';
import { GUILDS } from '../../../rules/guilds/guilds';
import { testCharacter } from '../../../rules/testCharacter';
import { standingLines } from '../../quests/standingNews';
import { testWorld } from '../../testWorld';
import { Standing } from './standing';

const fighters = GUILDS.find(({ key }) => key === 'FightersGuild')!;
const DAY = 24 * 3_600_000;

test('quests raise the standing with a guild up to a daily limit, and the rest arrives later', () => {
  let now = 100 * DAY;
  const player = testCharacter({ guilds: [{ guild: fighters.key, rank: 0, joinedAt: 0 }] });
  const played = new Emitter<[number]>();
  const standing = new Standing(testWorld({ player, played }), () => now);
  const read = () => reputationWith(player, fighters.faction);
  // Takes the values of all guilds before the change, because the limit works out the reward from
  // the difference. The standing is read last, after the limit has corrected it.
  const reward = (by: number) => {
    const before = GUILDS.map(({ faction }) => reputationWith(player, faction));
    changeReputation(player, fighters.faction, by);
    const [line] = standingLines(player, before, standing);
    return [line?.replace(/, \d+ other.*/, ''), read()];
  };
  expect(reward(10)).toEqual(['Standing: Fighters Guild +10 (now 10)', 10]);
  expect(reward(10)).toEqual(['Standing: Fighters Guild +5 (now 15, 5 more to come)', 15]);
  // The day's 15 are used up, so all 30 are added to the 5 already owed.
  expect(reward(30)[1]).toBe(15);
  // Losses count at once.
  expect(reward(-5)[1]).toBe(10);
  // The debt of 35 must survive saving and loading.
  const saved = standing.write();
  standing.load(saved);
  now += DAY;
  played.emit(100);
  // The new day pays 15 of the 35: 10 + 15 = 25, and 20 remain.
  expect(read()).toBe(25);
  now += DAY;
  // The debt comes first and takes the whole day's 15, so the new point waits too: 20 - 15 + 1 =
  // 6.
  expect(reward(1)).toEqual([
    'Standing: Fighters Guild: 15 of what was owed arrived (now 40, 6 more to come)',
    40,
  ]);
  now += DAY;
  // The last 6 leave room under the limit, so the 4 arrive at once: 40 + 6 + 4 = 50.
  expect(reward(4)).toEqual(['Standing: Fighters Guild +4, and 6 of what was owed arrived (now 50)', 50]);
});

test('standing and what is owed never pass the highest value, and the player reads it', () => {
  let now = 0;
  const player = testCharacter({ guilds: [{ guild: fighters.key, rank: 0, joinedAt: 0 }] });
  player.factionReputation = { [fighters.faction]: 70 };
  const played = new Emitter<[number]>();
  const standing = new Standing(testWorld({ player, played }), () => now);
  for (const by of [25, 25]) {
    const before = GUILDS.map(({ faction }) => reputationWith(player, faction));
    changeReputation(player, fighters.faction, by);
    const lines = standingLines(player, before, standing);
    // Concerns the second reward. The first raised 70 to 85 and left 10 owed. Only 15 fit below
    // 100, so of 10 + 25 owed, 20 are lost.
    if (by === 25 && before[1] !== 70) expect(lines.at(-1)).toContain('already reach 100');
  }
  expect(standing.write()[fighters.key]).toMatchObject({ raised: 15, owed: 15 });
  // Deeds have no limit.
  changeReputation(player, fighters.faction, 2);
  // The deed brought 85 to 87, so only 13 of the 15 owed still fit.
  now += DAY;
  played.emit(100);
  expect(reputationWith(player, fighters.faction)).toBe(100);
});
