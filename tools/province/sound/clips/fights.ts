/** Blades, blows and bows. */

import { SOUND } from '../../../../src/core/codes/sounds';
import { metal, stone, swish, thud, wood } from '../materials';
import { decay, filter, mixed, noise, points, shaped, swell, tone, type Wave } from '../wave';
import type { Clip } from './clip';

/** Blade on blade: two metallic tones, slightly offset. */
const clang = (pitch: number, ring: number, seed: number): Wave =>
  mixed(
    metal(pitch, ring, 0.75, seed),
    { wave: metal(pitch * 1.31, ring * 0.7, 0.7, seed + 1), start: 0.006, loudness: 0.7 },
    { wave: thud(140, 0.06, seed), loudness: 0.5 },
  );
/**
 * Parries differ in pitch and seed alone. At pitch 860 the second tone of the clang lies at 860 *
 * 1.31 = 1127 and rings for 0.32 * 0.7 = 0.22 seconds.
 */
const parry = (pitch: number, seed: number): Clip => ({ make: () => clang(pitch, 0.32, seed), peak: 0.75 });
/** A blade drawn from its scabbard. */
const drawn = (pitch: number, seconds: number, seed: number): Clip => ({
  // The band of noise glides upwards as the blade slides out, and the blade rings shortly before
  // the end. For SwordReady the band goes from 1890 to 4320, and the ring starts at 0.38 * 0.82 =
  // 0.31 seconds.
  make: () =>
    mixed(
      {
        wave: filter(
          noise(seconds, swell(seconds, 0.75), seed),
          'band',
          points([0, pitch * 0.7], [seconds, pitch * 1.6]),
          5,
        ),
        loudness: 1.2,
      },
      { wave: metal(pitch * 0.62, 0.6, 0.6, seed), start: seconds * 0.82, loudness: 0.32 },
    ),
  peak: 0.55,
});
/**
 * In the table below, deeper swings also last longer: 0.22 seconds at 2100, but 0.36 at 760.
 */
const swing = (pitch: number, seconds: number, seed: number): Clip => ({
  make: () => swish(pitch, seconds, seed),
  peak: 0.5,
});
/**
 * The smack of skin is noise at 16 times the pitch of the thud, so it moves with it: 80 gives 1280
 * and 150 gives 2400. Returns a wave, not a clip, because `cut` adds to it.
 */
const slap = (pitch: number, seed: number): Wave =>
  mixed(thud(pitch, 0.16, seed), {
    wave: filter(noise(0.07, decay(0.0008, 0.04), seed), 'band', pitch * 16, 0.9),
    loudness: 1.1,
  });
/** A blade that cuts flesh. */
const cut = (seed: number): Wave =>
  mixed(slap(95, seed), {
    wave: filter(noise(0.18, swell(0.18, 0.25), seed + 3), 'band', points([0, 2600], [0.18, 900]), 2.2),
    start: 0.012,
    loudness: 0.7,
  });

/**
 * Keyed by sound code. Waves are made when `make` is called, not when this table is built. The
 * loudness values inside a mix set the balance of its parts; `record` then scales the sum to
 * `peak`.
 */
export const FIGHTS: Readonly<Record<number, Clip>> = {
  [SOUND.SwordBlock1]: parry(860, 1),
  [SOUND.SwordBlock2]: parry(980, 2),
  [SOUND.SwordBlock3]: parry(760, 3),
  [SOUND.SwordBlock4]: parry(1120, 4),
  [SOUND.SwordBlock5]: parry(690, 5),
  [SOUND.SwordDefend1]: {
    make: () => mixed(clang(820, 0.4, 6), { wave: swish(1500, 0.2, 6), start: 0.05, loudness: 0.3 }),
    peak: 0.75,
  },
  [SOUND.SwordDefend2]: {
    make: () => mixed(clang(930, 0.34, 7), { wave: swish(1900, 0.16, 7), start: 0.04, loudness: 0.3 }),
    peak: 0.75,
  },
  [SOUND.SwordClang]: { make: () => clang(640, 0.9, 8), peak: 0.85 },
  [SOUND.SwordClang2]: { make: () => clang(560, 1.1, 9), peak: 0.85 },
  [SOUND.DaggerReady]: drawn(3600, 0.2, 10),
  [SOUND.SwordReady]: drawn(2700, 0.38, 11),
  [SOUND.DrawWeapon]: drawn(2400, 0.42, 12),
  [SOUND.EquipMaceOrHammer]: {
    // The wooden handle comes first and the metal head 0.03 seconds later.
    make: () => mixed(wood(160, 0.2, 13), { wave: metal(420, 0.25, 0.5, 13), start: 0.03, loudness: 0.5 }),
    peak: 0.6,
  },
  [SOUND.BowReady]: {
    // The narrow band climbs from 500 to 1100, so the creak rises as the string is pulled.
    make: () =>
      mixed(filter(noise(0.5, swell(0.5, 0.7), 14), 'band', points([0, 500], [0.5, 1100]), 8), {
        wave: wood(240, 0.1, 14),
        loudness: 0.4,
      }),
    peak: 0.4,
  },
  [SOUND.SwordSwingMiss]: swing(1300, 0.3, 15),
  [SOUND.SwingHighPitch]: swing(2100, 0.22, 16),
  [SOUND.SwingMediumPitch]: swing(1350, 0.28, 17),
  [SOUND.SwingLowPitch]: swing(760, 0.36, 18),
  [SOUND.BiteMiss]: {
    // Teeth meet at 0.13 seconds, while the swish of 0.18 seconds is still fading.
    make: () => mixed(swish(900, 0.18, 19), { wave: wood(900, 0.05, 19), start: 0.13, loudness: 0.7 }),
    peak: 0.5,
  },
  [SOUND.BiteHit]: {
    // The teeth click first, and the cut follows at 0.02 seconds. The cut delays its own noise by
    // 0.012, so that part is heard from 0.032.
    make: () =>
      mixed(
        wood(700, 0.05, 20),
        { wave: cut(20), start: 0.02 },
        { wave: filter(noise(0.2, swell(0.2, 0.3), 21), 'band', 700, 3), start: 0.05, loudness: 0.6 },
      ),
    peak: 0.8,
  },
  [SOUND.BlockBlow]: {
    make: () =>
      mixed(wood(190, 0.2, 22), { wave: metal(330, 0.3, 0.5, 22), loudness: 0.5 }, thud(80, 0.2, 22)),
    peak: 0.8,
  },
  [SOUND.FistSmackDeep]: { make: () => slap(80, 23), peak: 0.75 },
  [SOUND.FistSmackHigh]: { make: () => slap(150, 24), peak: 0.7 },
  [SOUND.SwordSmack]: {
    make: () => mixed(cut(25), { wave: metal(1500, 0.14, 0.5, 25), loudness: 0.25 }),
    peak: 0.8,
  },
  [SOUND.HitFlesh]: { make: () => cut(26), peak: 0.8 },
  [SOUND.HitArmor]: {
    make: () => mixed(metal(470, 0.22, 0.6, 27), thud(95, 0.18, 27), { wave: stone(27), loudness: 0.4 }),
    peak: 0.8,
  },
  [SOUND.Parry1]: parry(1040, 31),
  [SOUND.Parry2]: parry(900, 32),
  [SOUND.Parry3]: parry(1180, 33),
  [SOUND.Parry4]: parry(800, 34),
  [SOUND.Parry5]: parry(1300, 35),
  [SOUND.Parry6]: parry(720, 36),
  [SOUND.ArrowShoot]: {
    // The sine makes the string flutter about 41 times a second (260 / 2π). It moves the factor
    // between 0.5 and 1.5, so the decay never changes sign.
    make: () =>
      mixed(
        tone(
          0.25,
          points([0, 210], [0.25, 150]),
          (time) => decay(0.001, 0.14)(time) * (1 + 0.5 * Math.sin(time * 260)),
          'triangle',
        ),
        { wave: swish(1900, 0.25, 37), start: 0.015, loudness: 0.6 },
      ),
    peak: 0.6,
  },
  [SOUND.ArrowHit]: {
    // Here the sine itself is the factor. It passes through zero and changes sign, so the shaft's
    // tone swells about 48 times a second, twice for each of its 24 cycles.
    make: () =>
      mixed(wood(320, 0.12, 38), {
        wave: tone(0.3, 96, (time) => decay(0.002, 0.2)(time) * Math.sin(time * 150)),
        loudness: 0.4,
      }),
    peak: 0.65,
  },
  [SOUND.Anvil]: {
    // The hammer bounces: a second, shorter ring, slightly higher at 1210, follows after 0.22
    // seconds.
    make: () =>
      mixed(
        metal(1180, 1.1, 0.8, 39),
        { wave: thud(110, 0.1, 39), loudness: 0.8 },
        { wave: shaped(metal(1210, 0.5, 0.8, 40), 0.25), start: 0.22 },
      ),
    peak: 0.75,
  },
};
