/** Sounds of footsteps, armour, swimming and landings, by ground and by what the player wears. */

import { audio } from '../audio/audio';
import { SOUND, takesOf } from '../core/codes/sounds';
import { SLOT } from '../rules/items/equipSlots';
import { ARMOR_MATERIAL } from '../rules/items/materials';
import { isActive, modSettingsOf } from '../systems/settings/modSettings';
import {
  GROUND_SOUNDS,
  plainStepSound,
  STROKE_M,
  type Underfoot,
  underfootAt,
  waterDepth,
} from './underfoot';
import { AMBIENCE } from './videoSettings';
import type { WorldRuntime } from './worldRuntime';

const MOD = 'immersiveFootsteps';
/** Ground on which the boots themselves are audible. */
const HARD: readonly Underfoot[] = ['stone', 'tile'];

/**
 * Each code is that of one foot, and `#play` adds 1 for the other.
 */
const WORN = {
  leather: { boot: SOUND.BootLeather, sway: SOUND.SwayLeather },
  chain: { boot: SOUND.BootChain, sway: SOUND.SwayChain },
  plate: { boot: SOUND.BootPlate, sway: SOUND.SwayPlate },
} as const;
type Worn = keyof typeof WORN;

/**
 * Grounds that are not listed get the soft landing.
 */
const LANDINGS: Partial<Record<Underfoot, number>> = {
  stone: SOUND.LandStone,
  tile: SOUND.LandStone,
  wood: SOUND.LandWood,
  water: SOUND.LandWater,
};

/** Water depth in metres above which the player wades, and the pitch factor of wading. */
const [WADING_DEPTH_M, WADING_PITCH] = [0.45, 0.74];

const SWIM_VOLUME = 0.35;

/**
 * Turns three events into sounds: steps of the camera bob, passing time for swimming, and
 * landings. Steps go through `#underfoot`, which finds the ground and the wading state, and then
 * through `#play`, which picks foot, take and pitch.
 */
export class Footsteps {
  /**
   * Flips with each sound from `#play`, so footsteps and armour share one alternation.
   */
  #left = false;
  /**
   * Written by `#underfoot` and read by `#play`, so the ground must be looked up before a step is
   * played.
   */
  #wades = false;
  /** Steps since the last footstep sound, and since the last armour sound. */
  #sinceStep = 0;
  /**
   * Counts single steps, although the mod's setting counts pairs.
   */
  #sinceArmour = 0;
  /** Metres since the last sound of swimming. */
  #swum = 0;
  /**
   * Holds the unsubscribe functions until `end` calls them.
   */
  readonly #undo: (() => void)[];

  constructor(private readonly world: WorldRuntime) {
    const { body, control, played } = world;
    this.#undo = [
      control.bob.stepped.on((speed) => this.#step(speed)),
      played.on((seconds) => this.#swim(seconds)),
      body.landed.on(({ fallen, intoWater }) => this.#land(fallen, intoWater)),
    ];
  }

  #step(speed: number): void {
    const { body, mount } = this.world;
    // Riders hear hooves instead.
    if (mount.rides() || !mount.stepsHeard()) return;
    const ground = this.#underfoot();
    // At speed 2 a step has a volume of 0.21 upright and 0.13 crouching.
    const volume = (body.crouching ? 0.06 : 0.14) + speed * 0.035;
    if (!isActive(MOD)) {
      this.#plainStep(ground, volume);
      return;
    }
    const own = modSettingsOf(MOD);
    const isOld = this.#isOld;
    // The small tolerance keeps a fractional slider value with a rounding error from delaying the
    // sound by a whole step.
    const isDue = (passed: number, frequency: unknown) => passed >= Number(frequency) - 0.01;
    // The switch is tested first, so steps are not counted while footsteps are turned off.
    if (
      own['FootstepSettings.AllowFootstepSounds'] &&
      isDue(++this.#sinceStep, own['FootstepSettings.FootstepFrequency'])
    ) {
      this.#sinceStep = 0;
      // On hard ground the boots replace the sound of the ground. Without armour on the feet, the
      // ground is heard there too.
      const boots = HARD.includes(ground) ? this.#armourSound(SLOT.Feet) : null;
      const loud = volume * Number(own['FootstepSettings.FootstepVolumeMulti']);
      this.#play(boots ? WORN[boots].boot : GROUND_SOUNDS[ground], loud, isOld);
    }
    // Armour has its own counter and switch, so it can sound on a step that has no footstep.
    const armour = this.#armourSound(SLOT.ChestArmor);
    if (!armour || !own['ArmorSwaySettings.AllowArmorSwaySounds']) return;
    // Halving turns steps into pairs: a frequency of 1 sounds at every second step, and 3 at every
    // sixth.
    if (!isDue(++this.#sinceArmour / 2, own['ArmorSwaySettings.ArmorSwayFrequency'])) return;
    this.#sinceArmour = 0;
    this.#play(
      WORN[armour].sway,
      volume * 0.8 * Number(own['ArmorSwaySettings.ArmorSwayVolumeMulti']),
      isOld,
    );
  }

  #swim(seconds: number): void {
    const { isPlayerSwimming, velocity } = this.world.body;
    // Adds up the distance swum, in any direction. Leaving the water resets it, so a half-finished
    // stroke is not carried over to the next swim.
    this.#swum = isPlayerSwimming ? this.#swum + Math.hypot(...velocity) * seconds : 0;
    if (this.#swum < STROKE_M) return;
    this.#swum = 0;
    audio.playOneShot(SOUND.Swim, SWIM_VOLUME, 0.94 + Math.random() * 0.12, this.#isOld);
  }

  /** Without this mod. Better Ambience can add finer ground sounds and armour, with its own volumes. */
  #plainStep(ground: Underfoot, volume: number): void {
    // With Better Ambience off the object is empty, and the test below leads to the plain step.
    const other = isActive(AMBIENCE) ? modSettingsOf(AMBIENCE) : {};
    if (other['BetterFootsteps.enable'] !== true) {
      this.#play(plainStepSound(ground), volume, false);
      return;
    }
    this.#play(GROUND_SOUNDS[ground], volume * 2 * Number(other['BetterFootsteps.footstepVolume']), false);
    const armour = this.#armourSound(SLOT.ChestArmor);
    const loud = volume * 1.6 * Number(other['BetterFootsteps.armorVolume']);
    // The counter advances only while armour is worn, and every second step sounds.
    if (armour && ++this.#sinceArmour % 2 === 0) this.#play(WORN[armour].sway, loud, false);
  }

  #play(sound: number, volume: number, old: boolean): void {
    this.#left = !this.#left;
    const takes = takesOf(sound + Number(this.#left));
    // Unless the audio context is running, a missing buffer proves nothing. Each take then counts
    // as known, which avoids false warnings.
    const isKnown = (take: number) => audio.context?.state !== 'running' || audio.buffer(take) !== null;
    const chosen = takes[Math.floor(Math.random() * takes.length)]!;
    // If the random take is missing, the first one is tried before falling back to plain earth.
    const own = isKnown(chosen) ? chosen : takes[0]!;
    const isHeard = isKnown(own);
    if (!isHeard) this.#reportMissing(own);
    // Other data folders have at least the plain steps.
    const pitch = (this.#wades ? WADING_PITCH : 1) * (0.94 + Math.random() * 0.12);
    audio.playOneShot(isHeard ? own : SOUND.StepEarth, volume, pitch, old);
  }

  /** Logs each missing sound once. */
  #reportMissing(sound: number): void {
    // Steps come continually, so without this set one missing file would flood the console.
    if (this.#missing.has(sound)) return;
    this.#missing.add(sound);
    console.warn(`[footsteps] sound ${sound} is missing, using plain earth instead`);
  }
  readonly #missing = new Set<number>();

  /** Whether the player has chosen the low quality of this mod. */
  get #isOld(): boolean {
    return isActive(MOD) && modSettingsOf(MOD)['AudioQualitySettings.SoundClipQuality'] === 'lowQualityRetro';
  }

  #land(fallen: number, intoWater: boolean): void {
    // Water splashes at any height, with the large splash above 1.5. On land, falls up to 0.7 are
    // silent.
    if (intoWater)
      audio.playOneShot(fallen > 1.5 ? SOUND.SplashLarge : SOUND.SplashSmall, 0.8, 1, this.#isOld);
    else if (fallen > 0.7) {
      const sound = isActive(MOD) ? (LANDINGS[this.#underfoot()] ?? SOUND.LandSoft) : SOUND.Land;
      // A fall of 3 gives a volume of 0.55, and from 7.5 on it stays at 1.
      audio.playOneShot(sound, Math.min(1, 0.25 + fallen * 0.1), 1, this.#isOld);
    }
  }

  /** Sound class of the armour in a slot. Null for cloth and bare skin. */
  #armourSound(slot: number): Worn | null {
    // Both chain codes count as chain, and any armour material other than leather and chain sounds
    // like plate.
    const item = this.world.player.equip.slots[slot];
    if (item?.group !== 'Armor') return null;
    if (item.material === ARMOR_MATERIAL.Leather) return 'leather';
    return item.material === ARMOR_MATERIAL.Chain || item.material === ARMOR_MATERIAL.Chain2
      ? 'chain'
      : 'plate';
  }

  #underfoot(): Underfoot {
    const { body } = this.world;
    // Refreshed with each ground lookup, because `#play` lowers the pitch of steps by it.
    this.#wades = waterDepth(this.world, body.pos) > WADING_DEPTH_M;
    return underfootAt(this.world, body.pos, body.groundKey);
  }

  /**
   * Must be called when the world ends, or the emitters would keep calling this object.
   */
  end(): void {
    for (const undo of this.#undo) undo();
  }
}
