/*
 * Checks the rules for choosing and repeating music, mostly with pure functions and small made-up
 * songs. Choices by day or dungeon must not depend on the shared random generator, and the endless
 * note generator must stop for songs that would never get anywhere. The remaining cases cover
 * channel state, music keys and the fading of sounds with distance.
 */
import { expect, test } from 'vitest';
import type { Song } from '../assets/records';
import { setClassicSeed } from '../core/maths/corvRandom';
import { logarithmicRolloff } from './audio';
import { pickSong } from './music';
import { musicKey } from './musicKey';
import { channelStateFromEvents, notesOf } from './songPlayer';

test('a tavern changes its song each day in turn, a town has one song all day, a dungeon always the same', () => {
  const songs = ['a', 'b', 'c'];
  expect(pickSong([])).toBeNull();
  // Day 10.9 counts as day 10, and 10 % 3 is 1. The random source is ignored, as it serves only
  // unseeded picks.
  expect(pickSong(songs, { gameDays: 10.9, tavern: true, random: () => 0.99 })).toEqual({
    name: 'b',
    index: 1,
  });
  expect(pickSong(songs, { unseeded: true, random: () => 0.7 })?.index).toBe(2);
  for (const options of [{ gameDays: 12 }, { dungeonKey: 77 }]) {
    const first = pickSong(songs, options);
    // Moves the shared generator to another state between two equal picks: each pick must bring
    // its own seed.
    setClassicSeed(5);
    expect(pickSong(songs, options)).toEqual(first);
  }
  // Over 40 days each of the three songs gets its turn at least once.
  const days = Array.from({ length: 40 }, (_, gameDays) => pickSong(songs, { gameDays })?.index);
  expect(new Set(days).size).toBe(3);
});

test('channels follow their own events and start with defaults', () => {
  const state = new Map();
  // The tempo has no channel and is skipped. A bend of -4096 is half of the range of 2 semitones,
  // so -1; pan 1 gives (1 - 64) / 63 = -1. Controller 64 changes nothing.
  const answer = channelStateFromEvents(state, [
    { type: 'tempo' },
    { tick: 0, type: 'pitchBend', channel: 9, value: -4096 },
    { tick: 0, type: 'programChange', channel: 2, program: 46 },
    { tick: 0, type: 'controller', channel: 2, controller: 10, value: 1 },
    { tick: 0, type: 'controller', channel: 2, controller: 64, value: 127 },
  ]);
  expect(answer).toBe(state);
  expect(Object.fromEntries(state)).toEqual({
    2: { program: 46, volume: 1, pan: -1, bend: 0 },
    9: { program: 0, volume: 1, pan: 0, bend: -1 },
  });
});

test('every song repeats or ends, whatever its file contains', () => {
  const on = (tick: number) => ({ tick, type: 'noteOn', channel: 1, note: 60, velocity: 90 }) as const;
  const fast = { tick: 0, type: 'tempo', beatsPerMinute: 65_535 } as const;
  const song = { name: 'song', ticksPerBeat: 96, lengthInTicks: 192 };
  // The number is how many notes must start within ten seconds. The first song lasts 192 / 96 = 2
  // beats, one second at the default tempo, so ten rounds give 20 notes. The song of one tick
  // stops after a round, being shorter than the minimum.
  const songs: [what: string, song: Song, most: number][] = [
    ['two beats with a note each', { ...song, events: [on(0), on(96)] }, 20],
    ['no event', { ...song, events: [] }, 0],
    ['only a tempo', { ...song, events: [fast] }, 0],
    ['its note after the end', { ...song, events: [on(500)] }, 0],
    ['next to no length', { ...song, lengthInTicks: 1, events: [fast, on(0)] }, 1],
    ['beats without ticks', { ...song, ticksPerBeat: 0, events: [on(0), on(1)] }, 0],
  ];
  const played = songs.map(([what, one]) => {
    let count = 0;
    for (const { at } of notesOf(one)) {
      // Written as a negation so that NaN also stops the loop: zero ticks per beat make the first
      // time 0 / 0. The count ends a generator whose time stands still.
      if (!(at < 10) || count > 1000) break;
      count++;
    }
    return [what, count];
  });
  expect(played).toEqual(songs.map(([what, , most]) => [what, most]));
});

// In a dungeon only its type and the index count. Elsewhere the tail picks the ending: climate by
// default, day or night for 1, and the weather too for 2.
test.each([
  { inputs: {}, key: 'NoneSea0' },
  { inputs: { insideDungeon: true, dungeonType: 6, index: 2 }, key: 'NaturalCave2' },
  { inputs: { inLocationRect: true, locationType: 0, tail: 1, isDay: false }, key: 'CityNight0' },
  {
    inputs: { inLocationRect: true, locationType: 0, tail: 2, weather: 'rain' as const },
    key: 'CityDayrain0',
  },
])('music for $key', ({ inputs, key }) => expect(musicKey(inputs)).toBe(key));

test('a sound has full volume nearby and is silent at its maximum distance', () => {
  expect([0, 2, 40, 60].map((metres) => logarithmicRolloff(metres, 40))).toEqual([1, 1, 0, 0]);
  expect(logarithmicRolloff(10, 40)).toBeGreaterThan(logarithmicRolloff(20, 40));
});
