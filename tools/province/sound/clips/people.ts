/** Cries, groans and shouts of people. */

import { SOUND } from '../../../../src/core/codes/sounds';
import { synthesiseVoice, type Utterance, type Vowel } from '../voice';
import { decay, points, swell, withReverb } from '../wave';
import type { Clip } from './clip';

/** Short cries that fall in pitch and fade. */
const cry = (
  vowels: readonly Vowel[],
  from: number,
  to: number,
  seconds: number,
  seed: number,
  more: Partial<Utterance> = {},
): Clip => ({
  // The pitch jumps up before it falls: from 150 to 96 in 0.3 seconds, it starts at 135, reaches
  // 150 after 0.06 and then sinks to 96. `more` is spread last, so it replaces the defaults above
  // it, such as the growl of 0.25.
  make: () =>
    synthesiseVoice({
      seconds,
      pitch: points([0, from * 0.9], [seconds * 0.2, from], [seconds, to]),
      vowels,
      loudness: swell(seconds, 0.22),
      breath: 0.28,
      growl: 0.25,
      seed,
      ...more,
    }),
  peak: 0.65,
});
/**
 * Changes only the size of the voice. The pitch stays as given, so each entry has to choose a high
 * one itself.
 */
const WOMAN = { size: 0.86 } as const;
/**
 * The one number sets pitch, length and randomness: 1 starts its fall at 136 and lasts 0.55
 * seconds, and 4 starts at 154 and lasts 0.7. A higher number is therefore a longer and higher
 * retch.
 */
const retch = (seed: number): Clip =>
  cry(['o', 'e', 'u'], 130 + seed * 6, 82, 0.5 + seed * 0.05, seed, { growl: 0.95, breath: 0.5 });

/**
 * Every entry has its own seed, so cries with similar settings still differ. Nothing is
 * synthesised until `make` is called.
 */
export const PEOPLE_CLIPS: Readonly<Record<number, Clip>> = {
  [SOUND.Retch1]: retch(1),
  [SOUND.Retch2]: retch(2),
  [SOUND.Retch3]: retch(3),
  [SOUND.Retch4]: retch(4),
  [SOUND.Ugh1]: cry(['u', 'a'], 150, 96, 0.3, 11),
  [SOUND.Ugh2]: cry(['u', 'e'], 136, 88, 0.36, 12),
  [SOUND.Agh1]: cry(['a', 'a', 'o'], 210, 120, 0.42, 13),
  [SOUND.Agh2]: cry(['a', 'a'], 240, 130, 0.5, 14, { growl: 0.5 }),
  [SOUND.Agh3]: cry(['a', 'o'], 190, 104, 0.46, 15, { growl: 0.6 }),
  [SOUND.Agh4]: cry(['a', 'a', 'a'], 270, 118, 0.72, 16, { growl: 0.55 }),
  [SOUND.Oh1]: cry(['o', 'o'], 176, 128, 0.34, 17),
  [SOUND.Ack1]: cry(['a', 'e'], 220, 150, 0.2, 18, { growl: 0.8 }),
  [SOUND.Ah1]: cry(['a', 'a'], 168, 120, 0.36, 19),
  [SOUND.Ah2]: cry(['a', 'a'], 190, 128, 0.3, 20),
  [SOUND.Ah3]: cry(['a', 'o'], 150, 104, 0.42, 21),
  [SOUND.Ah4]: cry(['a', 'a'], 212, 140, 0.38, 22),
  [SOUND.Ah5]: cry(['a', 'e'], 178, 112, 0.5, 23),
  [SOUND.PlayerHurt]: cry(['u', 'a'], 180, 112, 0.28, 24),
  [SOUND.Screech]: cry(['i', 'a', 'e'], 980, 620, 0.9, 25, { size: 0.72, growl: 0.6 }),
  [SOUND.ScreamFemale1]: cry(['a', 'a', 'a'], 820, 560, 1.1, 26, WOMAN),
  [SOUND.ScreamFemale2]: cry(['i', 'a', 'a'], 940, 600, 0.9, 27, WOMAN),
  [SOUND.GroanFemale]: cry(['m', 'o', 'a'], 260, 184, 0.8, 28, WOMAN),
  [SOUND.GruntFemale]: cry(['u', 'a'], 300, 210, 0.24, 29, WOMAN),
  [SOUND.CryFemale]: cry(['a', 'i', 'a'], 520, 330, 0.6, 30, WOMAN),
  [SOUND.Hey]: {
    // Not a `cry`, as the pitch rises by a third and ends above where it began.
    make: () =>
      synthesiseVoice({
        seconds: 0.42,
        pitch: points([0, 170], [0.15, 230], [0.42, 180]),
        vowels: ['e', 'e', 'i'],
        loudness: swell(0.42, 0.35),
        breath: 0.2,
        seed: 31,
      }),
    peak: 0.7,
  },
  [SOUND.Hah]: {
    // Uses `decay` in place of the `swell` of the other voices here, for a burst that is loudest
    // near its beginning.
    make: () =>
      synthesiseVoice({
        seconds: 0.26,
        pitch: points([0, 210], [0.26, 150]),
        vowels: ['a', 'a'],
        loudness: decay(0.02, 0.24),
        breath: 0.5,
        growl: 0.3,
        seed: 32,
      }),
    peak: 0.65,
  },
  [SOUND.Halt]: {
    // The pitch peaks early, at 0.18 seconds, and drops in two stages, the second one gentler.
    make: () =>
      synthesiseVoice({
        seconds: 0.62,
        pitch: points([0, 180], [0.18, 248], [0.5, 170], [0.62, 150]),
        vowels: ['a', 'a', 'o', 'u'],
        loudness: swell(0.62, 0.3),
        breath: 0.15,
        growl: 0.2,
        seed: 33,
      }),
    peak: 0.85,
  },
  [SOUND.Vengeance]: {
    make: () =>
      withReverb(
        synthesiseVoice({
          seconds: 2,
          pitch: points([0, 88], [0.8, 104], [2, 62]),
          vowels: ['e', 'e', 'a', 'e', 'e', 'u'],
          // The loudness pulses about three times in the 2 seconds, which divides the six vowels
          // into slow, heavy syllables. It never sinks below 45 percent of the swell, so the words
          // hang together.
          loudness: (time) => swell(2, 0.4)(time) * (0.45 + 0.55 * Math.abs(Math.sin(time * 4.8))),
          size: 1.25,
          breath: 0.4,
          growl: 0.7,
          seed: 34,
        }),
        2.4,
        0.55,
      ),
    peak: 0.8,
  },
};
