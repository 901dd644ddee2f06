/*
 * Checks which quest letters a player may get, and when they arrive. The tables call lettersFor
 * through helpers that build an engine with a chosen time and a history of ended quests. Another
 * test drives QuestLetters through sleep and passing hours, and the last one runs the real hunt
 * scripts to see callOffHunt end them.
 */
import { describe, expect, it, vi } from 'vitest';
import vampireHunt from '../../../../data/quests/classic/_CUREVAM.txt?raw';
import werewolfHunt from '../../../../data/quests/classic/_CUREWER.txt?raw';
import list from '../../../../data/quests/classic/QuestList-Classic.txt?raw';
import { MINUTES_PER_DAY } from '../../../core/clock';
import { QuestEngine } from '../../../quests/machine/engine';
import { completeHost, TestGame } from '../../../quests/machine/testGame';
import { QuestLibrary } from '../../../quests/script/library';
import type { Entity, RacialOverride } from '../../../rules/entity';
import { testCharacter } from '../../../rules/testCharacter';
import { testWorld } from '../../testWorld';
import { callOffHunt, lettersFor, QuestLetters } from './questLetters';

/**
 * Day 100 leaves room for quests that ended before the infection, such as day -50. It is also
 * midnight, so whole days after it fall in the dark hours when clans write.
 */
const BITTEN = 100 * MINUTES_PER_DAY;

type Past = readonly [key: string, day: number, won?: boolean];

/**
 * Quests that may start by letter some days after the infection. `past` lists quests with the day on which
 * they ended.
 */
function lettersOn(
  day: number,
  changes: Partial<Entity>,
  past: readonly Past[],
  givenUp: readonly string[] = [],
): string {
  const game = new TestGame();
  game.minutes = BITTEN + day * MINUTES_PER_DAY;
  const library = new QuestLibrary();
  // The clan letters read their rows from the quest list, so no scripts are needed.
  library.loadQuestPack({ scripts: {}, list });
  const engine = new QuestEngine(completeHost(game), library);
  for (const [key, ended, won = true] of past) {
    const told = { uid: 1, title: '', questor: '', regionName: '', greeting: null, rumours: [] };
    // Entries must be given in order of time, because the letter rules take the last match as the
    // latest.
    engine.ended.push({
      ...told,
      key,
      outcome: won ? 'won' : 'lost',
      endedAt: BITTEN + ended * MINUTES_PER_DAY,
    });
  }
  for (const key of givenUp) engine.shelved.set(1, { key, since: 0, quest: null });
  return lettersFor(testCharacter(changes), engine).join(' ');
}

const { skills } = testCharacter();
/**
 * These three skills decide the letters of the secret guilds. At 0 they keep those letters out of
 * the vampire and hunter cases.
 */
const CLUMSY = { ...skills, Pickpocket: 0, Backstabbing: 0, CriticalStrike: 0 };
const lettersAfter = (day: number, kind: RacialOverride['kind'], ...past: Past[]) =>
  lettersOn(day, { skills: CLUMSY, racialOverride: { kind, since: BITTEN, fedAt: BITTEN } }, past);

const TEST = 'P0A01L00';
const LOWEST = 'P0B00L01 P0B00L03 P0B00L04 P0B00L06';
const HIGHER = 'P0B10L07 P0B10L08 P0B10L10';

describe('letters', () => {
  // Several days sit right at a limit. Day 3.5 is noon, so the clan is silent. With the test over
  // on day 5, day 14 is nine days later and too early, while day 15 completes the pause of ten. On
  // day 29 three quests are won, which gives rank 1, and the last ended ten days before. The
  // vampire hunter would write from day 30, so his letter is not yet in that list.
  it.each([
    ['a new vampire gets no letter in the first days', lettersAfter(2, 'vampire'), ''],
    ['after three days the clan tests a vampire', lettersAfter(3, 'vampire'), TEST],
    ['it never writes by day', lettersAfter(3.5, 'vampire'), ''],
    ['a vampire who failed the test gets no more letters', lettersAfter(20, 'vampire', [TEST, 5, false]), ''],
    ['the clan waits after the test', lettersAfter(14, 'vampire', [TEST, 5]), ''],
    [
      'ten days after the test the clan has quests',
      lettersAfter(15, 'vampire', [TEST, 5]),
      `${LOWEST} P0B01L02`,
    ],
    [
      'some clan quests come once, and others need a higher rank',
      lettersAfter(29, 'vampire', [TEST, 5], ['P0B01L02', 8], ['P0B00L01', 19]),
      `${LOWEST} ${HIGHER}`,
    ],
    ['quests from before the infection do not count', lettersAfter(4, 'vampire', [TEST, -50]), TEST],
    ['a hunter writes after a month', lettersAfter(30, 'wereboar'), '_CUREWER'],
    ['the hunter waits after the hunt', lettersAfter(60, 'werewolf', ['_CUREWER', 40, false]), ''],
    [
      'the hunter writes again a month after the hunt',
      lettersAfter(70, 'werewolf', ['_CUREWER', 40, false]),
      '_CUREWER',
    ],
  ])('%s', (_, letters, expected) => {
    expect(letters).toBe(expected);
  });

  it('from secret guilds need level 2 and their skills', () => {
    // Exactly the minimum values: level 2, 30 for the thieves and 40 for the Brotherhood.
    const able = { level: 2, skills: { ...CLUMSY, Pickpocket: 30, Backstabbing: 40 } };
    const failed: Past[] = [
      ['O0A0AL00', 1, false],
      ['L0A01L00', 1, false],
    ];
    const member = { ...able, guilds: [{ guild: 'ThievesGuild', rank: 0, joinedAt: 0 }] };
    expect(lettersOn(0, { skills: CLUMSY }, [])).toBe('');
    expect(lettersOn(0, able, [])).toBe('O0A0AL00 L0A01L00');
    expect(lettersOn(0, { ...able, level: 1 }, [])).toBe('');
    expect(lettersOn(0, member, [])).toBe('L0A01L00');
    // Both tests failed on day 1. On day 30 only 29 days have passed, and on day 31 the thieves
    // write again. The Brotherhood does not repeat its test.
    expect([30, 31].map((day) => lettersOn(day, able, failed))).toEqual(['', 'O0A0AL00']);
    // A quest that was given up can be taken up again, so its letter is left out.
    expect(lettersOn(0, able, [], ['O0A0AL00'])).toBe('L0A01L00');
  });

  it('of the Brotherhood are found on waking', () => {
    const game = new TestGame();
    const library = new QuestLibrary();
    const engine = new QuestEngine(completeHost(game), library);
    // The quest is not really started. Null counts as a failed start, so update() tries the next
    // candidate, and here there is just one.
    const startQuest = vi.spyOn(engine, 'startQuest').mockReturnValue(null);
    const player = testCharacter({ level: 2, skills: { ...CLUMSY, Backstabbing: 40 } });
    const body = { isPlayerSwimming: true };
    const world = testWorld({ player, body, controller: { mode: 'interior' } });
    world.combat.isPlayerDown.answer('fights', () => false);
    const letters = new QuestLetters(world, engine);
    // The clock moves before the check, because update() does nothing until the engine's hour has
    // changed.
    const passHours = (hours: number) => {
      game.minutes += hours * 60;
      engine.passTime();
      letters.update();
    };
    passHours(3);
    expect(startQuest).not.toHaveBeenCalled();
    world.events.liesDown.emit(8);
    passHours(8);
    expect(startQuest, 'not at sea').not.toHaveBeenCalled();
    body.isPlayerSwimming = false;
    // The check at sea has already used up the first sleep, so the player must lie down again.
    world.events.liesDown.emit(8);
    passHours(8);
    expect(startQuest).toHaveBeenCalledExactlyOnceWith('L0A01L00');
  });
});

it.each([
  ['_CUREVAM', vampireHunt, 'vampire'],
  ['_CUREWER', werewolfHunt, 'wereboar'],
] as const)('the hunt %s ends when something else cures the player', (key, script, kind) => {
  const library = new QuestLibrary();
  library.loadQuestPack({ scripts: { [`${key}.txt`]: script } });
  const engine = new QuestEngine(completeHost(new TestGame()), library);
  engine.startQuest(key);
  // The curse is still active, so the call must leave the hunt running.
  callOffHunt(engine, testCharacter({ racialOverride: { kind, fedAt: 0 } }));
  expect(engine.running(key)).toBeDefined();
  // This character has no curse, which counts as cured. The hunt is marked as won and its closing
  // task runs.
  callOffHunt(engine, testCharacter());
  const ended = engine.ended.at(-1);
  expect([engine.running(key), ended?.outcome]).toEqual([undefined, 'won']);
  // The last page must tell of the cure, which shows that the script's own ending ran. The pattern
  // allows for two wordings.
  expect(ended?.pages?.at(-1)?.join(' ')).toMatch(/been (cured|taken out)/);
});
