/**
 * Measures all sounds and songs of the sample province: loudness in LUFS, energy by frequency, tuning and balance. The
 * yardstick of each figure is the limit that it keeps.
 */

import { SONG_MOODS } from '../../../src/core/codes/songs';
import { value } from '../../drive/app';
import { listSongs, listSounds, makeSound } from '../../province/sound';
import { loudestMoment, moments } from '../../province/sound/loudness';
import type { Figure, Figures } from '../figure';
import { withScript } from '../sound/browser';
import { loudnessOf } from '../sound/loudness';
import type { SongFigures, StringFigures } from '../sound/page';
import { difference, type Recorded, shareBetween } from '../sound/spectrum';

// --- Limits

type Named = readonly [name: string, value: number];

/** The highest of several values, which must not exceed the limit. */
function atMost(limit: number, unit: string, values: readonly Named[]): Figure {
  // Sorts a copy, since the list is readonly, with the highest first. An empty list, such as a
  // pattern that matches no sound, gives NaN under the name "nothing" instead of throwing.
  const [from, worst] = [...values].sort((a, b) => b[1] - a[1])[0] ?? ['nothing', Number.NaN];
  return { value: worst, unit, yardstick: limit, yardstickIs: 'at most', from };
}
function atLeast(limit: number, unit: string, values: readonly Named[]): Figure {
  // The mirror of `atMost`: ascending order puts the lowest value first, because that one is
  // closest to breaking a lower limit.
  const [from, worst] = [...values].sort((a, b) => a[1] - b[1])[0] ?? ['nothing', Number.NaN];
  return { value: worst, unit, yardstick: limit, yardstickIs: 'at least', from };
}
/** Difference between the highest and the lowest value. */
function evenWithin(limit: number, unit: string, values: readonly Named[]): Figure {
  // Needs at least one value, as there is no fallback for an empty list here; a single value gives
  // a difference of 0. For A at -20 and B at -23.5 the figure is 3.5, and `from` reads "A -20.0, B
  // -23.5".
  const sorted = [...values].sort((a, b) => b[1] - a[1]);
  const [first, last] = [sorted[0]!, sorted.at(-1)!];
  const from = `${first[0]} ${first[1].toFixed(1)}, ${last[0]} ${last[1].toFixed(1)}`;
  return { value: first[1] - last[1], unit, yardstick: limit, yardstickIs: 'at most', from };
}

// --- Sounds

interface Sound extends Recorded {
  readonly name: string;
}

/**
 * Filled by the first call of `soundsLike` and then shared by the figures of sounds and by
 * `fightLoudness`, so that the sounds are made once per run.
 */
let sounds: readonly Sound[] | undefined;

function soundsLike(pattern: RegExp): readonly Sound[] {
  // Makes the whole list even if the pattern wants one sound, because later calls filter the same
  // list by other patterns.
  sounds ??= listSounds().map(({ id, name }) => {
    const { samples, samplesPerSecond: rate } = makeSound(id);
    // Brings 16-bit samples into the range from -1 to 1: 16,384 becomes 0.5 and -32,768 becomes
    // -1.
    return { name, rate, samples: Float32Array.from(samples, (sample) => sample / 32_768) };
  });
  // Patterns must not have the `g` flag: `test` would then remember where the last match ended and
  // could skip names.
  return sounds.filter(({ name }) => pattern.test(name));
}

/**
 * Pairs each matching sound's name with its measurement, in the shape that `atMost`, `atLeast` and
 * `evenWithin` take, so that the worst one can be named in the result.
 */
const ofEach = (pattern: RegExp, measure: (sound: Sound) => number): Named[] =>
  soundsLike(pattern).map((sound) => [sound.name, measure(sound)]);
const loudness = ({ samples, rate }: Sound) => loudestMoment(samples, rate);
const secondsOf = ({ samples, rate }: Sound) => samples.length / rate;
const above5kHz = ({ samples, rate }: Sound) => shareBetween(samples, rate, 5000);
const between2And5kHz = ({ samples, rate }: Sound) => shareBetween(samples, rate, 2000, 5000);
/**
 * Distance between the loudest and the softest moment. A loop that fades in or out therefore
 * counts with its full fade, even if it is even in between.
 */
function swellOf({ samples, rate }: Sound): number {
  const all = moments([samples], rate);
  return Math.max(...all) - Math.min(...all);
}

/** How much each sound differs from the one that is most like it. */
function likeness(pattern: RegExp): Named[] {
  const all = soundsLike(pattern);
  // Compares each pair once: four sounds give six pairs, and one sound alone gives none. Finding
  // the most similar pair is left to `atLeast`, which picks the lowest difference.
  return all.flatMap((one, index) =>
    all.slice(index + 1).map((other): Named => [`${one.name}, ${other.name}`, difference(one, other)]),
  );
}

/**
 * Alternatives for a regular expression. They must be put inside a group, as the figure below
 * does, or `^` and `Strike$` would bind to the first and the last name alone.
 */
const PEOPLE =
  'Mage|Spellsword|BattleMage|Nightblade|Bard|Burglar|Rogue|Thief|Monk|Archer|Barbarian|Warrior|Knight';
/** Places whose sound goes on for minutes. */
const PLACES = /^(?:Town|Tavern|Forest|Sea)Loop/;

/**
 * A fight with three foes, at full sliders: every 2.4 seconds each of them shouts, swings and hits, and the player strikes
 * back.
 */
function fightLoudness(): number {
  const rate = 22_050;
  // Twelve seconds hold exactly the five rounds of 2.4 seconds.
  const mix = new Float32Array(rate * 12);
  const put = (name: string, start: number, volume: number) => {
    // The anchors select the sound of exactly this name and not one that merely contains it. An
    // unknown name throws here, so a renamed sound cannot silently drop out of the fight.
    const { samples, rate: own } = soundsLike(new RegExp(`^${name}$`))[0]!;
    // Counts samples of the mix, not of the sound, and so converts between the two rates. A sound
    // of 11,025 samples a second fills twice as many places: i = 5 reads sample 2, the floor of
    // 2.5.
    for (let i = 0; i < (samples.length * rate) / own; i++) {
      const at = Math.round(start * rate) + i;
      // Sounds overlap, so they are added up; floats may exceed 1 here without clipping. What
      // rings on past the twelfth second is cut off.
      if (at < mix.length) mix[at]! += samples[Math.floor((i * own) / rate)]! * volume;
    }
  };
  for (let round = 0; round < 5; round++) {
    for (const [index, foe] of ['Orc', 'SkeletalWarrior', 'Thief'].entries()) {
      // Spreads the three foes evenly over a round, 0.8 seconds apart. The last blow of the fight
      // starts at 4 * 2.4 + 2 * 0.8 = 11.2 seconds, so its hit at 11.6 still falls within the mix.
      const start = round * 2.4 + index * 0.8;
      put(`${foe}Strike`, start, 0.7);
      put('SwingMediumPitch', start + 0.2, 0.6);
      // The orc's blow lands on armour, while the other two are parried with `Parry1` and
      // `Parry2`.
      put(index === 0 ? 'HitArmor' : `Parry${index}`, start + 0.4, 0.8);
    }
    put('SwingLowPitch', round * 2.4 + 0.5, 0.6);
    put('HitFlesh', round * 2.4 + 0.9, 1);
  }
  return loudnessOf([mix], rate);
}

// --- Songs and the game's own nodes, in a browser

interface Played {
  readonly songs: ReadonlyMap<string, SongFigures>;
  readonly instruments: Readonly<Record<string, number>>;
  readonly strings: StringFigures;
  readonly behindWall: Readonly<Record<string, number>>;
  readonly limited: number;
  readonly musicLevel: number;
}

/** Songs that are played at once. */
const AT_ONCE = 4;
/**
 * Holds the promise and not its result, so that figures asking while the browser still works join
 * the same run. A failed run is kept as well and fails the later figures too.
 */
let played: Promise<Played> | undefined;

function play(): Promise<Played> {
  // The script must have been built before, and the path is relative to the working directory. It
  // provides the global `sounds` that the expressions below call.
  played ??= withScript('build/sound/page.js', async (page) => {
    // A queue shared by the four workers. `shift` runs without a pause in between, so no two of
    // them can take the same song.
    const waiting = [...listSongs()];
    const songs = new Map<string, SongFigures>();
    const playNext = async () => {
      // Ends when the queue is empty and `shift` returns undefined. The name is put between single
      // quotes in the page's expression and so must not contain one.
      for (let name = waiting.shift(); name; name = waiting.shift())
        songs.set(name, await value<SongFigures>(page, `sounds.measureSong('${name}')`));
    };
    // Waits for the last song before the other measurements start, which then run one after
    // another.
    await Promise.all(Array.from({ length: AT_ONCE }, playNext));
    const deep = ['OrcNear', 'GrizzleyBearNear', 'BodyFall', 'DoorClose', 'SwordClang'];
    return {
      songs,
      instruments: await value(page, 'sounds.measureInstruments()'),
      strings: await value(page, 'sounds.measureStrings()'),
      behindWall: await value(page, `sounds.measureWall(${JSON.stringify(deep)})`),
      limited: await value(page, 'sounds.measureLimiter(6)'),
      musicLevel: await value(page, 'sounds.musicLevel()'),
    };
  });
  return played;
}

/**
 * Without `only`, songs of all moods are measured. The first call starts the browser run; later
 * ones merely read its results.
 */
const ofSongs = async (measure: (song: SongFigures) => number, only?: readonly string[]): Promise<Named[]> =>
  [...(await play()).songs]
    .filter(([name]) => !only || only.includes(name))
    .map(([name, song]) => [name, measure(song)]);

/** Instruments that only accompany. */
const BACKGROUND = ['Timpani', 'Pad'];

export const figures: Figures = {
  'sound: steps, loudness': () => evenWithin(4, 'LU', ofEach(/^Step/, loudness)),
  'sound: steps, crunch of gravel': () => atLeast(20, '%', ofEach(/^StepGravel/, between2And5kHz)),
  'sound: steps, two takes': () =>
    atLeast(
      1.5,
      'dB',
      ['Grass', 'Stone', 'Wood', 'Tile', 'Gravel', 'Sand'].flatMap((ground) =>
        likeness(new RegExp(`^Step${ground}`)),
      ),
    ),
  'sound: foes, loudness of blows': () => evenWithin(4, 'LU', ofEach(/^(?!Ice|Frost).*Strike$/, loudness)),
  'sound: foes, ice that pierces': () => atMost(50, '%', ofEach(/^(?:Ice|Frost).*Strike$/, between2And5kHz)),
  'sound: foes, men with one voice': () => atLeast(1.5, 'dB', likeness(new RegExp(`^(?:${PEOPLE})Strike$`))),
  'sound: loops, swell': () => atMost(6, 'LU', ofEach(/^(?!Sea).*Loop$/, swellOf)),
  'sound: loops, length': () => atLeast(20, 's', ofEach(PLACES, secondsOf)),
  'sound: hiss in rain': () => atMost(10, '%', ofEach(/^RainLoop/, above5kHz)),
  'sound: hiss in the woods': () => atMost(1, '%', ofEach(/^ForestLoop/, above5kHz)),
  'sound: hiss in steps, swings and pages': () =>
    atMost(30, '%', ofEach(/^(?:Step|Swing|PageTurn)/, above5kHz)),

  'sound: strings, out of tune': async () =>
    atMost(1, 'cents', [['plucked', (await play()).strings.centsOff]]),
  'sound: strings, thump': async () => atMost(1, '%', [['plucked', (await play()).strings.thump]]),
  'sound: strings, neighbouring notes': async () =>
    atMost(2, 'LU', [['plucked', (await play()).strings.step]]),
  'sound: instruments, loudness': async () =>
    evenWithin(
      3,
      'LU',
      Object.entries((await play()).instruments).filter(([name]) => !BACKGROUND.includes(name)),
    ),
  'sound: songs, tune above bass and drums': async () =>
    atLeast(4, 'LU', await ofSongs(({ tune, low }) => tune - low)),
  'sound: songs, tune above chords': async () =>
    atLeast(0, 'LU', await ofSongs(({ tune, chords }) => tune - chords)),
  'sound: songs, length of a round': async () => atLeast(180, 's', await ofSongs(({ seconds }) => seconds)),
  'sound: songs of one mood, loudness': async () => {
    // Songs are compared within their own mood, so a calm mood may be softer than battle without
    // harm to the figure.
    const all = await Promise.all(
      Object.values(SONG_MOODS).map(async (names) =>
        evenWithin(2, 'LU', await ofSongs(({ all }) => all, names)),
      ),
    );
    // Reports the mood with the widest spread; its `from` names the loudest and the softest song
    // of that mood.
    return all.sort((a, b) => b.value - a.value)[0]!;
  },
  'sound: battle songs, below 100 Hz': async () =>
    atMost(25, '%', await ofSongs(({ below100Hz }) => below100Hz, SONG_MOODS.battle)),
  'sound: a fight above its music': async () => {
    // Both corrections are in decibels. Squared sliders double the factor 20 to 40, so 0.8 against
    // 0.6 lifts the fight by about 5.0 dB. A music level below 1 has a negative logarithm, and
    // subtracting it lifts the fight further: 0.5 would add 6.0 dB.
    const { musicLevel } = await play();
    // The default sliders are 0.8 for sounds and 0.6 for music, and the game squares them.
    const sliders = 40 * Math.log10(0.8 / 0.6) - 20 * Math.log10(musicLevel);
    // Does not depend on the song, so it is mixed once and not again for each battle song.
    const fight = fightLoudness();
    // The highest difference belongs to the softest battle song, which thus decides whether the
    // fight drowns its music.
    return atMost(10, 'LU', await ofSongs(({ all }) => fight + sliders - all, SONG_MOODS.battle));
  },
  'sound: softer behind a wall': async () => atLeast(10, 'LU', Object.entries((await play()).behindWall)),
  'sound: peak of a tone 6 dB too loud': async () => atMost(0, 'dB', [['limiter', (await play()).limited]]),
};
