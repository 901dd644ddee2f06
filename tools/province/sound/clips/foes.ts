/** Three sounds for each foe: in the distance, nearby, and striking. */

import { FIRST_HUMAN_FOE, FOE, isWomanFoe } from '../../../../src/core/codes/foes';
import { foeVoice } from '../../../../src/core/codes/sounds';
import { seededRandom } from '../../../../src/core/random';
import { creak, drop, fire, gravel, metal, stone, swish, thud, wood } from '../materials';
import { synthesiseVoice, type Vowel } from '../voice';
import { filter, mixed, noise, points, shaped, silence, swell, type Wave, withReverb } from '../wave';
import type { Clip } from './clip';

/**
 * The order matters: the index selects the entry of LOUDNESS, the sound code from foeVoice and
 * whether the clip is dull. They are functions, so taking one voice doesn't synthesise the other
 * two.
 */
type Voices = readonly [afar: () => Wave, near: () => Wave, strike: () => Wave];

/**
 * What sets one foe's voice apart from another's. `throat` derives all three calls from it and
 * fills in the optional values.
 */
interface Throat {
  /**
   * The base that the three calls multiply: with 100 and a normal `top`, the distant call goes
   * from 85 up to 115 and down to 80.
   */
  readonly pitch: number;
  readonly size: number;
  /**
   * From 0 to 1. The distant call takes 0.8 of it and the strike 1.25, capped at 1: a growl of 0.9
   * gives 0.72, 0.9 and 1.
   */
  readonly growl: number;
  readonly breath?: number;
  readonly vowels?: readonly Vowel[];
  /** Relative length of its calls; 1 is normal. */
  readonly slow?: number;
  /** When a call is highest, as a share of its length, and how high. */
  readonly top?: readonly [when: number, pitch: number];
}

/** Calls in the distance, quiet sounds nearby, and loud ones when striking. */
function throat(
  {
    pitch,
    size,
    growl,
    breath = 0.25,
    vowels = ['o', 'a', 'o'],
    slow = 1,
    top: [when, height] = [0.3, 1],
  }: Throat,
  seed: number,
): Voices {
  // `from`, `top` and `to` are shares of the foe's pitch. The bear has pitch 64 and `slow` 1.2, so
  // its distant call lasts 1.56 seconds, starts at 54.4, reaches 73.6 after 0.47 seconds and ends
  // at 51.2. `when` must lie between 0 and 1 to keep the points in order of time.
  const say =
    (seconds: number, from: number, top: number, to: number, loud: number, rough: number) => (): Wave =>
      synthesiseVoice({
        seconds,
        pitch: points([0, pitch * from], [seconds * when, pitch * top * height], [seconds, pitch * to]),
        vowels,
        // `record` later brings the finished clip to a loudness of its own, so `loud` matters
        // chiefly for the balance with sounds that `layered` adds.
        loudness: (time) => loud * swell(seconds, 0.3)(time),
        size,
        growl: Math.min(1, growl * rough),
        breath,
        seed,
      });
  // From first to last the calls become shorter, higher at their top and rougher. The strike is
  // the shortest, with its top at 1.45 times the pitch.
  return [
    say(1.3 * slow, 0.85, 1.15, 0.8, 0.7, 0.8),
    say(0.75 * slow, 0.9, 0.95, 0.72, 0.8, 1),
    say(0.5 * slow, 1.05, 1.45, 0.85, 1, 1.25),
  ];
}

/**
 * `add` receives the number of the voice, so the added sound can differ when the foe strikes. The
 * result is again a set of voices, which `haunted` can wrap. The cast is needed because `map`
 * forgets that there are three.
 */
const layered = (voices: Voices, add: (index: number) => Wave, loudness = 1): Voices =>
  voices.map((voice, index) => () => mixed(voice(), { wave: add(index), loudness })) as unknown as Voices;
/**
 * Belongs outside `layered`, as for the ancient vampire, so that the echo covers the added sound
 * too.
 */
const haunted = (voices: Voices, seconds = 1.8): Voices =>
  voices.map((voice) => () => withReverb(voice(), seconds, 0.6)) as unknown as Voices;
/**
 * The strike is shortest and swells earliest. The band rises by 1.4 in each: the spider's goes
 * from 2600 to 3640.
 */
const hiss = (pitch: number, seed: number): Voices =>
  [1.1, 0.7, 0.4].map(
    (seconds, index) => () =>
      filter(
        noise(seconds, swell(seconds, index === 2 ? 0.2 : 0.4), seed + index),
        'band',
        points([0, pitch], [seconds, pitch * 1.4]),
        1.6,
      ),
  ) as unknown as Voices;
/**
 * A single sound, not a set of three: the imp and the bat use it in place of their distant call.
 * Beats of 0.14 seconds start 0.17 apart, which leaves a short gap between them.
 */
const wingbeats = (pitch: number, seed: number) => (): Wave =>
  mixed(...[0, 0.17, 0.34, 0.51].map((start, n) => ({ wave: swish(pitch, 0.14, seed + n), start })));
/**
 * Returns a function of the voice number, which fits `add` in `layered`. A strike has twice the
 * pieces: 7 bones become 14. They start at random within 0.7 seconds, with pitches from 0.8 to 1.3
 * times the given one.
 */
const rattling =
  (pitch: number, count: number, piece: (pitch: number, n: number) => Wave) =>
  (index: number): Wave => {
    // A new generator for each call, seeded by pitch and voice, so a rattle doesn't depend on what
    // was made before it. The order of the draws below counts too: pitch, start, loudness.
    const random = seededRandom(pitch + index);
    return mixed(
      silence(0.2),
      ...Array.from({ length: index === 2 ? count * 2 : count }, (_, n) => ({
        wave: piece(pitch * (0.8 + random() * 0.5), n),
        start: random() * 0.7,
        loudness: 0.3 + random() * 0.6,
      })),
    );
  };
const bones = rattling(720, 7, (pitch, n) => wood(pitch, 0.06, n));
const plates = rattling(300, 4, (pitch, n) => metal(pitch, 0.3, 0.6, n));
/**
 * Serves both as a layer, for the frost daedra, and as the main sound of the ice atronach.
 */
const ice = rattling(1500, 9, (pitch, n) => metal(pitch, 0.12, 0.5, n));
/**
 * Three short squeaks in the distance, two nearby and one longer one for the strike, lasting 0.12,
 * 0.17 and 0.22 seconds. The pitch curve is the same for all, so the shorter ones end before its
 * last point.
 */
const squeaks = (pitch: number): Voices =>
  [3, 2, 1].map(
    (count, index) => () =>
      mixed(
        ...Array.from({ length: count }, (_, n) => ({
          wave: synthesiseVoice({
            seconds: 0.12 + index * 0.05,
            pitch: points([0, pitch * 0.85], [0.06, pitch * 1.2], [0.2, pitch * 0.9]),
            vowels: ['i', 'e'],
            loudness: swell(0.12 + index * 0.05, 0.3),
            size: 0.4,
            growl: 0.3,
            breath: 0.2,
            seed: n,
          }),
          start: n * 0.17,
        })),
      ),
  ) as unknown as Voices;

/**
 * `person` moves on by one entry after each round of five: kinds 0 to 4 take entries 0 to 4, but
 * kind 5 starts at entry 1. Otherwise kinds five apart would share their vowels.
 */
const SHOUTS: readonly (readonly Vowel[])[] = [
  ['e', 'a'],
  ['o', 'u', 'o'],
  ['a', 'a', 'o'],
  ['i', 'e'],
  ['u', 'a'],
];

/** Human foes shout. Each kind has a voice of its own: the properties below are spread evenly over all kinds. */
const person = (foe: number): Voices => {
  const female = isWomanFoe(foe);
  // Counts from 0. A foe below FIRST_HUMAN_FOE would give a negative number here and find no
  // vowels in SHOUTS.
  const kind = foe - FIRST_HUMAN_FOE;
  // Gives 0 to 1. A step that shares no factor with 18 visits all 18 places before it repeats, so
  // 18 successive kinds get different values. With step 11, kind 1 gets 11 / 17 = 0.65 and kind 2
  // gets 4 / 17 = 0.24.
  const spread = (step: number) => ((kind * step) % 18) / 17;
  // Different steps keep the properties from rising together. A man of kind 1 gets 0.65, 0.29,
  // 0.41 and 0.76, so his pitch is 140, his size 0.96 and his growl 0.35, and his call is highest
  // at 0.61 of its length.
  const [pitch, size, growl, when] = [spread(11), spread(5), spread(7), spread(13)];
  return throat(
    {
      pitch: female ? 190 + 90 * pitch : 95 + 70 * pitch,
      size: (female ? 0.78 : 0.9) + (female ? 0.14 : 0.22) * size,
      growl: 0.1 + 0.6 * growl,
      breath: 0.1 + 0.45 * when,
      vowels: SHOUTS[(kind + Math.floor(kind / SHOUTS.length)) % SHOUTS.length]!,
      slow: 0.6 + 0.3 * growl,
      top: [0.15 + 0.6 * when, 0.85 + 0.45 * size],
    },
    foe,
  );
};

/**
 * Shared by the orcs. Sergeant, shaman and warlord spread it first and then override what differs,
 * so a change here reaches whatever they leave alone.
 */
const ORC: Throat = { pitch: 88, size: 1.25, growl: 0.75, vowels: ['u', 'o', 'a'] };
/**
 * A foe without an entry gets the voice of `person`, so any foe that isn't human needs one here.
 * The number at the end of most calls is a seed.
 */
const VOICES: Readonly<Record<number, () => Voices>> = {
  [FOE.GiantRat]: () => squeaks(1500),
  // `slice(1)` drops the distant call of the throat, and the wingbeats take its place at index 0.
  [FOE.Imp]: () =>
    [
      wingbeats(1500, 1),
      ...throat({ pitch: 420, size: 0.62, growl: 0.7, vowels: ['e', 'a', 'e'] }, 1).slice(1),
    ] as unknown as Voices,
  // The creaks shorten along with the calls: 1.1, 0.8 and 0.5 seconds.
  [FOE.Spriggan]: () =>
    layered(
      throat({ pitch: 150, size: 0.9, growl: 0.5, breath: 0.5, vowels: ['o', 'e', 'o'] }, 2),
      (index) => creak(1.1 - index * 0.3, 34, 380, 2),
      0.7,
    ),
  [FOE.GiantBat]: () => [wingbeats(900, 3), ...squeaks(2300).slice(1)] as unknown as Voices,
  [FOE.GrizzleyBear]: () => throat({ pitch: 64, size: 1.9, growl: 0.9, slow: 1.2 }, 4),
  [FOE.SabretoothTiger]: () =>
    throat({ pitch: 78, size: 1.55, growl: 1, breath: 0.4, vowels: ['a', 'o', 'a'] }, 5),
  [FOE.Spider]: () => layered(hiss(2600, 6), (index) => gravel(0.7, index === 2 ? 500 : 240, 2100, 6), 0.5),
  [FOE.Orc]: () => throat(ORC, 7),
  [FOE.Centaur]: () => throat({ pitch: 112, size: 1.2, growl: 0.4, vowels: ['e', 'a', 'o'] }, 8),
  // The howl climbs from 190 to 360 in 0.4 seconds, nearly holds that for one more second and then
  // falls to 200. It has an echo of its own; the growls nearby and at the strike stay dry.
  [FOE.Werewolf]: () =>
    [
      () =>
        withReverb(
          synthesiseVoice({
            seconds: 2,
            pitch: points([0, 190], [0.4, 360], [1.4, 340], [2, 200]),
            vowels: ['u', 'o', 'u'],
            loudness: swell(2, 0.4),
            growl: 0.25,
            seed: 9,
          }),
          1.2,
          0.35,
        ),
      ...throat({ pitch: 84, size: 1.35, growl: 1, vowels: ['e', 'a'] }, 9).slice(1),
    ] as unknown as Voices,
  [FOE.Nymph]: () =>
    haunted(throat({ pitch: 330, size: 0.84, growl: 0, breath: 0.2, vowels: ['u', 'a', 'i'] }, 10), 1),
  // Four drops rise from 260 to 440. The knock comes 0.1 seconds later with each voice and is loud
  // in the strike alone.
  [FOE.Slaughterfish]: () =>
    [0, 1, 2].map(
      (index) => () =>
        mixed(...[0, 0.1, 0.2, 0.34].map((start, n) => ({ wave: drop(260 + n * 60, 0.12), start })), {
          wave: wood(600, 0.05, 11),
          start: 0.1 * index,
          loudness: index === 2 ? 1.4 : 0.3,
        }),
    ) as unknown as Voices,
  // As deep as the warlord, but told apart by `top`: the distant call is highest at 0.78 seconds
  // instead of 0.39, and reaches 72 instead of 80.
  [FOE.OrcSergeant]: () => throat({ ...ORC, pitch: 70, size: 1.45, vowels: ['o', 'a'], top: [0.6, 0.9] }, 12),
  [FOE.Harpy]: () => throat({ pitch: 620, size: 0.74, growl: 0.75, vowels: ['i', 'a', 'e'] }, 13),
  [FOE.Wereboar]: () => throat({ pitch: 92, size: 1.3, growl: 1, breath: 0.5, vowels: ['o', 'e', 'o'] }, 14),
  [FOE.SkeletalWarrior]: () => [0, 1, 2].map((index) => () => bones(index)) as unknown as Voices,
  [FOE.Giant]: () => throat({ pitch: 58, size: 1.7, growl: 0.55, slow: 1.4, vowels: ['o', 'o', 'a'] }, 16),
  [FOE.Zombie]: () =>
    throat({ pitch: 84, size: 1.08, growl: 0.7, breath: 0.5, slow: 1.3, vowels: ['m', 'u', 'o'] }, 17),
  [FOE.Ghost]: () =>
    haunted(
      throat({ pitch: 260, size: 0.95, growl: 0, breath: 0.6, slow: 1.4, vowels: ['u', 'o', 'u'] }, 18),
      2.6,
    ),
  [FOE.Mummy]: () =>
    throat({ pitch: 72, size: 1.1, growl: 0.5, breath: 0.75, slow: 1.3, vowels: ['m', 'a', 'm'] }, 19),
  [FOE.GiantScorpion]: () => layered(hiss(1900, 20), () => gravel(0.7, 300, 1400, 20), 0.6),
  [FOE.OrcShaman]: () =>
    throat({ ...ORC, pitch: 118, size: 1.05, growl: 0.5, breath: 0.5, vowels: ['u', 'i', 'a', 'o'] }, 21),
  // Gravel while it is in the distance or nearby, breaking stone when it strikes.
  [FOE.Gargoyle]: () =>
    layered(
      throat({ pitch: 66, size: 1.6, growl: 0.8 }, 22),
      (index) => (index === 2 ? stone(22, 2.5) : shaped(gravel(0.8, 240, 600, 22), 0.25)),
      1.4,
    ),
  [FOE.Wraith]: () =>
    haunted(
      throat({ pitch: 150, size: 1.05, growl: 0.35, breath: 0.8, slow: 1.3, vowels: ['a', 'i', 'u'] }, 23),
      2.6,
    ),
  [FOE.OrcWarlord]: () => throat({ ...ORC, pitch: 70, size: 1.4, growl: 0.85 }, 24),
  [FOE.FrostDaedra]: () => layered(throat({ pitch: 62, size: 1.6, growl: 0.7 }, 25), ice, 0.5),
  // The fires last 0.9, 0.7 and 0.5 seconds under the same swell of 0.9 seconds, so the shorter
  // ones stop before it has died away.
  [FOE.FireDaedra]: () =>
    layered(
      throat({ pitch: 74, size: 1.45, growl: 0.85 }, 26),
      (index) => fire(0.9 - index * 0.2, swell(0.9, 0.3), 26),
      0.6,
    ),
  // Takes the hiss with the same number as the call, so their lengths shrink together. The other
  // two are not synthesised.
  [FOE.Daedroth]: () =>
    layered(
      throat({ pitch: 58, size: 1.7, growl: 1, vowels: ['a', 'e', 'o'] }, 27),
      (index) => hiss(1500, 27)[index as 0 | 1 | 2](),
      0.4,
    ),
  [FOE.Vampire]: () =>
    layered(
      throat({ pitch: 120, size: 1, growl: 0.35, breath: 0.5, vowels: ['e', 'a', 'e'] }, 28),
      (index) => hiss(3200, 28)[index as 0 | 1 | 2](),
      0.5,
    ),
  [FOE.DaedraSeducer]: () =>
    haunted(throat({ pitch: 245, size: 0.88, growl: 0.1, breath: 0.35, vowels: ['u', 'a', 'e'] }, 29), 1.2),
  [FOE.AncientVampire]: () =>
    haunted(
      layered(
        throat({ pitch: 96, size: 1.12, growl: 0.5, breath: 0.5, vowels: ['e', 'o', 'a'] }, 30),
        (index) => hiss(2700, 30)[index as 0 | 1 | 2](),
        0.5,
      ),
      1.6,
    ),
  [FOE.DaedraLord]: () =>
    haunted(throat({ pitch: 54, size: 1.6, growl: 0.75, slow: 1.2, vowels: ['o', 'a', 'o'] }, 31), 1.4),
  [FOE.Lich]: () =>
    haunted(throat({ pitch: 110, size: 1, growl: 0.6, breath: 0.7, vowels: ['i', 'a', 'e'] }, 32), 2),
  [FOE.AncientLich]: () =>
    haunted(
      throat({ pitch: 82, size: 1.15, growl: 0.7, breath: 0.65, slow: 1.2, vowels: ['i', 'o', 'a'] }, 33),
      2.4,
    ),
  [FOE.DragonlingSouless]: () =>
    throat({ pitch: 130, size: 1.2, growl: 0.9, breath: 0.55, vowels: ['a', 'e'] }, 34),
  // The thud is mixed in at loudness 0 except in the strike.
  [FOE.FireAtronach]: () =>
    [1.2, 0.8, 0.6].map(
      (seconds, index) => () =>
        mixed(fire(seconds, swell(seconds, 0.3), 35 + index), {
          wave: thud(60, 0.3, 35),
          loudness: index === 2 ? 1 : 0,
        }),
    ) as unknown as Voices,
  [FOE.IronAtronach]: () =>
    [0, 1, 2].map(
      (index) => () =>
        mixed(
          plates(index),
          { wave: creak(0.9, 22, 190, 36), loudness: 0.8 },
          { wave: thud(46, 0.3, 36), start: 0.4 },
        ),
    ) as unknown as Voices,
  [FOE.FleshAtronach]: () =>
    throat({ pitch: 62, size: 1.4, growl: 0.6, breath: 0.45, slow: 1.2, vowels: ['m', 'o', 'm'] }, 37),
  [FOE.IceAtronach]: () =>
    [0, 1, 2].map(
      (index) => () => mixed(ice(index), { wave: stone(38, 2), start: 0.1, loudness: 0.8 }),
    ) as unknown as Voices,
  [FOE.Horse]: () => throat({ pitch: 620, size: 0.95, growl: 0.4, vowels: ['i', 'e', 'a'] }, 39),
  [FOE.Dragonling]: () => throat({ pitch: 105, size: 1.45, growl: 0.95, vowels: ['e', 'a', 'o'] }, 40),
  [FOE.Dreugh]: () =>
    layered(
      throat({ pitch: 90, size: 1.2, growl: 0.8, vowels: ['u', 'o', 'u'] }, 41),
      () => mixed(...[0, 0.12, 0.27, 0.4].map((start) => ({ wave: drop(180, 0.15), start }))),
      0.7,
    ),
  [FOE.Lamia]: () =>
    layered(
      throat({ pitch: 260, size: 0.86, growl: 0.3, breath: 0.4, vowels: ['a', 'i', 'a'] }, 42),
      (index) => hiss(3400, 42)[index as 0 | 1 | 2](),
      0.5,
    ),
  // The deepest of the throats. Its pitch sinks to 46 * 0.72 = 33, still above the 28 hertz below
  // which `record` filters.
  [FOE.SeaSerpent]: () =>
    layered(
      throat({ pitch: 46, size: 2, growl: 0.9, slow: 1.5, vowels: ['o', 'a', 'u'] }, 43),
      () => mixed(...[0, 0.1, 0.22, 0.4, 0.55].map((start) => ({ wave: drop(140, 0.2), start }))),
      0.6,
    ),
};

/** Loudness of each voice in LUFS, the same for all foes. */
const LOUDNESS = [-20, -20, -17] as const;
/** In LU, for foes whose voices pierce. */
const SOFTER: Readonly<Record<number, number>> = { [FOE.IceAtronach]: 3, [FOE.FrostDaedra]: 3 };

/** Their voices have no low frequencies. */
const SQUEAKING: readonly number[] = [FOE.GiantRat, FOE.GiantBat];

/**
 * Three clips for each foe, keyed by sound code. If two codes were equal, the later clip would
 * replace the earlier one.
 */
export const FOE_CLIPS: Readonly<Record<number, Clip>> = Object.fromEntries(
  Object.values(FOE).flatMap((foe) =>
    ([0, 1, 2] as const).map((voice) => [
      foeVoice(foe, voice),
      {
        // Builds the set of voices anew but synthesises one of them. The ice atronach's strike is
        // brought to -17 - 3 = -20 LUFS, its other sounds to -23, unless the peak limit in
        // `record` holds them lower.
        make: () => (VOICES[foe]?.() ?? person(foe))[voice](),
        loudness: LOUDNESS[voice] - (SOFTER[foe] ?? 0),
        // Only the blow is always heard from close up.
        dull: voice < 2 && !SQUEAKING.includes(foe),
      } satisfies Clip,
    ]),
  ),
);
