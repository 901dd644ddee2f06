/*
 * Drives the song player through changes of song with a hand-moved audio clock and fake timers,
 * and reads which notes it hands to a stubbed synthesiser. Each step continues from the bookmarks
 * that the previous ones left, so the order is part of the test.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import type { Song } from '../assets/records';
import { SongPlayer } from './songPlayer';
import type { Note } from './synthesiser';

// Without a recording the player has to schedule notes.
vi.mock('../systems/packs/packs', () => ({ packFile: async () => null }));
const heard: Note[] = [];
vi.mock('./synthesiser', () => ({
  hallBefore: () => {},
  Synthesiser: class {
    play = (note: Note) => heard.push(note);
    fade = () => {};
    close = () => {};
  },
}));

/** Four notes of a second each: 60 to 63, or 70 to 73. */
const song = (name: string, first: number): Song => ({
  name,
  ticksPerBeat: 2,
  lengthInTicks: 16,
  events: [0, 1, 2, 3].map((n) => ({
    tick: n * 4,
    type: 'noteOn',
    channel: 0,
    note: first + n,
    velocity: 90,
  })),
});
const town = song('town', 60);
const battle = song('battle', 70);

const context = { currentTime: 0, state: 'running' };
/**
 * Moves both clocks by a quarter second, the player's wake interval, and returns the notes
 * scheduled meanwhile, which may sound later.
 */
async function pass(seconds: number): Promise<readonly number[]> {
  heard.length = 0;
  for (let step = 0; step < seconds * 4; step++) {
    context.currentTime += 0.25;
    await vi.advanceTimersByTimeAsync(250);
  }
  return heard.map(({ note }) => note);
}

beforeEach(() => {
  vi.useFakeTimers();
  // Zero makes each pause the shortest, 40 seconds.
  vi.spyOn(Math, 'random').mockReturnValue(0);
});
afterEach(() => {
  vi.useRealTimers();
  vi.restoreAllMocks();
});

it('a song pauses between rounds, and goes on where it stopped when it returns within ten minutes', async () => {
  const player = new SongPlayer(context as AudioContext, {} as AudioNode);
  player.play(town, true);
  // Three notes within two seconds, despite the second of lead, because notes are scheduled 1.6
  // seconds ahead.
  expect(await pass(2)).toEqual([60, 61, 62]);
  player.play(battle);
  expect((await pass(9)).slice(0, 6)).toEqual([70, 71, 72, 73, 70, 71]);
  player.play(town, true);
  expect(await pass(20)).toEqual([63]);
  // In the middle of the pause of 40 seconds.
  player.play(battle);
  await pass(5);
  player.play(town, true);
  expect(await pass(15)).toEqual([]);
  expect((await pass(12))[0]).toBe(60);
  player.play(battle);
  // One second beyond the 600 for which a bookmark lasts, so the town's song starts afresh.
  await pass(601);
  player.play(town, true);
  expect((await pass(2))[0]).toBe(60);
});
