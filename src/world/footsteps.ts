/** Sounds of footsteps, armour and landings, by ground and by what the player wears. */

import { audio } from '../audio/audio';
import { GROUND } from '../core/codes/ground';
import { BUILDING, CLIMATE } from '../core/codes/places';
import { SOUND } from '../core/codes/sounds';
import { SLOT } from '../rules/items/equipSlots';
import { ARMOR_MATERIAL } from '../rules/items/materials';
import { isOn } from '../scenes/stage';
import { modEnabled, modSettingsOf } from '../systems/settings/modSettings';
import { tileAt } from './openGround';
import { BOAT_KEY } from './sailing/boatView';
import { AMBIENCE } from './videoSettings';
import type { WorldRuntime } from './worldRuntime';

const MOD = 'immersiveFootsteps';
/** Without a mod, the finer kinds of ground use the sound of a similar one. */
const PLAIN: Partial<Record<string, 'earth' | 'stone'>> = {
  gravel: 'earth',
  sand: 'earth',
  mud: 'earth',
  tile: 'stone',
};

const GROUNDS = {
  grass: SOUND.StepGrass,
  gravel: SOUND.StepGravel,
  sand: SOUND.StepSand,
  mud: SOUND.StepMud,
  snow: SOUND.StepSnow,
  earth: SOUND.StepEarth,
  stone: SOUND.StepStone,
  tile: SOUND.StepTile,
  wood: SOUND.StepWood,
  water: SOUND.StepWater,
} as const;
type Underfoot = keyof typeof GROUNDS;

const TILES: Readonly<Record<number, Underfoot>> = {
  [GROUND.Water]: 'water',
  [GROUND.Earth]: 'earth',
  [GROUND.Grass]: 'grass',
  [GROUND.Stone]: 'stone',
  [GROUND.Cobbles]: 'stone',
  [GROUND.Track]: 'gravel',
  [GROUND.Planks]: 'wood',
  [GROUND.Field]: 'earth',
};
/** Ground by floor texture. */
const FLOORS: Readonly<Record<string, Underfoot>> = {
  '10_3': 'stone',
  '10_4': 'stone',
  '10_6': 'wood',
  '10_8': 'tile',
  '10_10': 'stone',
  '10_20': 'wood',
  '10_21': 'stone',
  '10_22': 'tile',
  '10_23': 'stone',
  '10_24': 'earth',
  '10_25': 'grass',
  '10_26': 'grass',
  '10_27': 'grass',
};
export const STONE_HALLS: ReadonlySet<number> = new Set([
  BUILDING.Palace,
  BUILDING.Temple,
  BUILDING.Bank,
  BUILDING.Library,
  BUILDING.GuildHall,
]);
/** Ground on which the boots themselves are audible. */
const HARD: readonly Underfoot[] = ['stone', 'tile'];

const WORN = {
  leather: { boot: SOUND.BootLeather, sway: SOUND.SwayLeather },
  chain: { boot: SOUND.BootChain, sway: SOUND.SwayChain },
  plate: { boot: SOUND.BootPlate, sway: SOUND.SwayPlate },
} as const;
type Worn = keyof typeof WORN;

const LANDINGS: Partial<Record<Underfoot, number>> = {
  stone: SOUND.LandStone,
  tile: SOUND.LandStone,
  wood: SOUND.LandWood,
  water: SOUND.LandWater,
};

/** Water depth in metres above which the player wades, and the pitch factor of wading. */
const [WADING_DEPTH_M, WADING_PITCH] = [0.45, 0.74];

export class Footsteps {
  #left = false;
  #wades = false;
  /** Steps since the last footstep sound, and since the last armour sound. */
  #sinceStep = 0;
  #sinceArmour = 0;
  readonly #undo: (() => void)[];

  constructor(private readonly world: WorldRuntime) {
    const { body, control } = world;
    this.#undo = [
      control.bob.stepped.on((speed) => this.#step(speed)),
      body.landed.on(({ fallen, intoWater }) => this.#land(fallen, intoWater)),
    ];
  }

  #step(speed: number): void {
    const { body, mount } = this.world;
    // Riders hear hooves instead.
    if (mount.rides() || !mount.stepsHeard()) return;
    const ground = this.#underfoot();
    const volume = (body.crouching ? 0.06 : 0.14) + speed * 0.035;
    if (!modEnabled(MOD)) {
      this.#plainStep(ground, volume);
      return;
    }
    const own = modSettingsOf(MOD);
    const isOld = own['AudioQualitySettings.SoundClipQuality'] !== 'highQuality';
    const isDue = (passed: number, frequency: unknown) => passed >= Number(frequency) - 0.01;
    if (
      own['FootstepSettings.AllowFootstepSounds'] &&
      isDue(++this.#sinceStep, own['FootstepSettings.FootstepFrequency'])
    ) {
      this.#sinceStep = 0;
      const boots = HARD.includes(ground) ? this.#armourSound(SLOT.Feet) : null;
      const loud = volume * Number(own['FootstepSettings.FootstepVolumeMulti']);
      this.#play(boots ? WORN[boots].boot : GROUNDS[ground], loud, isOld);
    }
    const armour = this.#armourSound(SLOT.ChestArmor);
    if (!armour || !own['ArmorSwaySettings.AllowArmorSwaySounds']) return;
    if (!isDue(++this.#sinceArmour / 2, own['ArmorSwaySettings.ArmorSwayFrequency'])) return;
    this.#sinceArmour = 0;
    this.#play(
      WORN[armour].sway,
      volume * 0.8 * Number(own['ArmorSwaySettings.ArmorSwayVolumeMulti']),
      isOld,
    );
  }

  /** Without this mod. Better Ambience can add finer ground sounds and armour, with its own volumes. */
  #plainStep(ground: Underfoot, volume: number): void {
    const other = modEnabled(AMBIENCE) ? modSettingsOf(AMBIENCE) : {};
    if (other['BetterFootsteps.enable'] !== true) {
      this.#play(GROUNDS[PLAIN[ground] ?? ground], volume, false);
      return;
    }
    this.#play(GROUNDS[ground], volume * 2 * Number(other['BetterFootsteps.footstepVolume']), false);
    const armour = this.#armourSound(SLOT.ChestArmor);
    const loud = volume * 1.6 * Number(other['BetterFootsteps.armorVolume']);
    if (armour && ++this.#sinceArmour % 2 === 0) this.#play(WORN[armour].sway, loud, false);
  }

  #play(sound: number, volume: number, old: boolean): void {
    this.#left = !this.#left;
    const own = sound + Number(this.#left);
    const isHeard = audio.context?.state !== 'running' || audio.buffer(own) !== null;
    if (!isHeard) this.#reportMissing(own);
    // Other data folders have at least the plain steps.
    const pitch = (this.#wades ? WADING_PITCH : 1) * (0.94 + Math.random() * 0.12);
    audio.playOneShot(isHeard ? own : SOUND.StepEarth, volume, pitch, old);
  }

  /** Logs a missing sound once, or at every step if the player has set it so. */
  #reportMissing(sound: number): void {
    const own = modSettingsOf(MOD);
    if (!own['ErrorLoggingAndCompatibilitySettings.AllowModCompatWarnings']) return;
    if (own['ErrorLoggingAndCompatibilitySettings.DoNotSpamExceptionsLogs'] && this.#missing.has(sound))
      return;
    this.#missing.add(sound);
    const where = own['ErrorLoggingAndCompatibilitySettings.AllowVerboseErrorLogging']
      ? ` in ${this.world.placeName()}, on ${this.#underfoot()}`
      : '';
    console.warn(`[footsteps] sound ${sound} is missing${where}, using plain earth instead`);
  }
  readonly #missing = new Set<number>();

  #land(fallen: number, intoWater: boolean): void {
    if (intoWater) audio.playOneShot(fallen > 1.5 ? SOUND.SplashLarge : SOUND.SplashSmall, 0.8);
    else if (fallen > 0.7) {
      const sound = modEnabled(MOD) ? (LANDINGS[this.#underfoot()] ?? SOUND.LandSoft) : SOUND.Land;
      audio.playOneShot(sound, Math.min(1, 0.25 + fallen * 0.1));
    }
  }

  /** Sound class of the armour in a slot. Null for cloth and bare skin. */
  #armourSound(slot: number): Worn | null {
    const item = this.world.player.equip.slots[slot];
    if (item?.group !== 'Armor') return null;
    if (item.material === ARMOR_MATERIAL.Leather) return 'leather';
    return item.material === ARMOR_MATERIAL.Chain || item.material === ARMOR_MATERIAL.Chain2
      ? 'chain'
      : 'plate';
  }

  #underfoot(): Underfoot {
    const { body, controller, sky } = this.world;
    const { scene, inner } = controller;
    const water = scene.waterAt(body.pos[0], body.pos[2]);
    const depth = (water ?? Number.NEGATIVE_INFINITY) - body.pos[1];
    this.#wades = depth > WADING_DEPTH_M;
    if (depth > 0.08) return 'water';
    const floor = inner?.floorUnder(body.pos);
    if (floor && FLOORS[floor]) return FLOORS[floor];
    if (scene.mode === 'dungeon') return 'stone';
    if (scene.site) return STONE_HALLS.has(scene.site.building.data.buildingType) ? 'stone' : 'wood';
    if (body.groundKey !== null) return this.#builtGround(body.groundKey);
    if (sky.environment.air.snow > 0.3) return 'snow';
    return this.#openGround();
  }

  /** Ground by texture on decks, piers, bridges and stairs outdoors. */
  #builtGround(key: string): Underfoot {
    if (key.startsWith(BOAT_KEY)) return 'wood';
    const { body, streamer } = this.world;
    const { town, wayside } = streamer.here ?? {};
    const built = [...(town?.groups ?? []), wayside].find((one) => one && isOn(key, one.key));
    return FLOORS[built?.surfaceUnder(body.pos) ?? ''] ?? 'stone';
  }

  /** Earth is sand in deserts and mud in the rain. */
  #openGround(): Underfoot {
    const { body, sky } = this.world;
    const ground = TILES[tileAt(this.world, body.pos[0], body.pos[2])] ?? 'grass';
    if (ground !== 'earth') return ground;
    const climate = this.world.climateHere();
    if (climate === CLIMATE.Desert || climate === CLIMATE.Badlands) return 'sand';
    return sky.environment.air.rain > 0.3 ? 'mud' : 'earth';
  }

  end(): void {
    for (const undo of this.#undo) undo();
  }
}
