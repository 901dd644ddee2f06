/** Ambient sounds, echo, thunder and music, by place, time and weather. */

import { SONGS_FILE, SongFile } from '../assets/classic/songFile';
import { audio, audioFrame } from '../audio/audio';
import { pickSong } from '../audio/music';
import { musicKey } from '../audio/musicKey';
import type { Room } from '../audio/room';
import { moodFor } from '../audio/songMoods';
import { SongPlayer } from '../audio/songPlayer';
import { MINUTES_PER_DAY } from '../core/clock';
import { BUILDING, CLIMATE, isCave, isTown, LOCATION } from '../core/codes/places';
import { SONG_MOODS } from '../core/codes/songs';
import { BIRDS, SOUND } from '../core/codes/sounds';
import { smoothstep } from '../core/maths/scalar';
import type { Vec3 } from '../core/units';
import { thunderAt } from '../land/weather/lightning';
import { type Air, FALLS, type Fall, fallIn } from '../land/weather/weather';
import { isArena } from '../scenes/arena/arenaPlan';
import { readSounds } from '../systems/data/fallbackSounds';
import { isActive, modSettingsOf } from '../systems/settings/modSettings';
import { readSetting } from '../systems/settings/settings';
import { getPref } from '../systems/settings/uiPrefs';
import { isInTown } from './fights/fights';
import { metresToRiver } from './openGround';
import { STONE_HALLS } from './underfoot';
import { AMBIENCE } from './videoSettings';
import type { WorldRuntime } from './worldRuntime';

interface Layer {
  readonly sound: number;
  readonly volume: number;
}

/** Length of the echo in seconds, and its volume. */
const ROOMS = {
  none: { echo: 0, echoVolume: 0 },
  hall: { echo: 1.3, echoVolume: 0.5 },
  vault: { echo: 1.9, echoVolume: 0.7 },
  cave: { echo: 2.8, echoVolume: 0.9 },
} as const;
/** Echo of all dungeons, by the mod's setting. */
const ECHOES: Readonly<Record<string, { readonly echo: number; readonly echoVolume: number }>> = {
  low: { echo: 1.2, echoVolume: 0.45 },
  medium: { echo: 2.4, echoVolume: 0.85 },
  high: { echo: 4.4, echoVolume: 1.15 },
};
/** Null if it falls silently. */
const FALL_SOUNDS: Readonly<Record<Fall, number | null>> = { rain: SOUND.RainLoop, snow: null };

/** Rain or snow that is heard, and silences birds and crickets, from 0 to 1. */
const LEAST_FALL = 0.2;
const isDry = (air: Air): boolean => fallIn(air) <= LEAST_FALL;

/** Audible rain or snow. `strength` is 0 to 1. */
const audibleFalls = (air: Air) =>
  FALLS.flatMap((fall) => {
    const sound = FALL_SOUNDS[fall];
    return sound !== null && air[fall] > LEAST_FALL ? [{ sound, strength: air[fall] }] : [];
  });

/** Volume of the sea, by its maximum distance in metres. */
const SHORES = [
  { within: 30, volume: 0.45 },
  { within: 60, volume: 0.28 },
  { within: 90, volume: 0.14 },
] as const;
/** Radius in metres of the check for open sea, and its number of directions. */
const [OPEN_SEA_M, DIRECTIONS] = [90, 8];

/** Number of guests at which an inn has its full volume. */
const LOUD_GUESTS = 4;
/** Number of people in the streets at which a town has its full volume, and the radius in metres in which they count. */
const [LOUD_CROWD, CROWD_WITHIN_M] = [16, 40];
/** Volume of the crowd in the arena, which is there by day. */
const ARENA_VOLUME = 0.45;
/** `volume` is the maximum, right at the source; `within` the range in metres. */
const FIRE = { sound: SOUND.FireLoop, volume: 0.5, within: 9 } as const;
const RIVER = { sound: SOUND.WaterLoop, volume: 0.3, within: 16 } as const;
/** Volume of rain and thunder inside a building. */
const throughRoof = (): number => (isActive(AMBIENCE) ? 0.4 : 0.14);
/** Wind speeds in m/s at which it becomes audible and reaches full volume. */
const WIND = { heard: 2.4, howls: 11 } as const;
/** Check interval in seconds. */
const CHECK_INTERVAL_S = 1;
const LAYER_FADE_S = 2.5;
/** Metres above the sea from which wind is always audible. */
const WINDY_HEIGHT_M = 250;
/** Distance in metres from a town at which its song ends. It begins nearer, so that it does not switch back and forth. */
const TOWN_SONG_M = 100;
/** Seconds for which battle music continues after the fight. */
const BATTLE_MUSIC_S = 9;

/** From the nearest to the farthest. */
const THUNDER = [SOUND.Thunder1, SOUND.Thunder2, SOUND.Thunder3] as const;

export class Soundscape {
  readonly #undo: (() => void)[];
  #songs: SongFile | null = null;
  #player: SongPlayer | null = null;
  #songKey = '';
  #battleUntil = 0;
  /** Whether a town's song is playing. */
  #isInTown = false;
  /** Tags of the looping sounds of this place. */
  #layers: ReadonlySet<string> = new Set();
  #sinceCheck = CHECK_INTERVAL_S;
  /** Seconds until the next single sound, such as a bird or a drip. */
  #untilCall = 4;

  constructor(private readonly world: WorldRuntime) {
    const { controller, origin, drawn } = world;
    this.#undo = [
      controller.left.on(() => audio.silence()),
      controller.entered.on(() => {
        this.#sinceCheck = CHECK_INTERVAL_S;
      }),
      origin.register(audio),
      drawn.on((seconds) => this.#frame(seconds)),
    ];
    audio.isBehindWall = (position) => this.#isBehindWall(position);
    void this.#open();
  }

  async #open(): Promise<void> {
    const { readFile } = this.world.data;
    try {
      audio.start(await readSounds(readFile));
      this.#songs = new SongFile(await readFile(SONGS_FILE));
      if (audio.context && audio.music) this.#player = new SongPlayer(audio.context, audio.music);
    } catch (error) {
      console.warn('[audio] there is no music:', error);
    }
  }

  /** Ignores walls that are very close to the camera or to the sound. */
  #isBehindWall(position: Vec3): boolean {
    const eye = this.world.control.camera.position;
    const way = [position[0] - eye[0], position[1] + 1 - eye[1], position[2] - eye[2]] as const;
    const away = Math.hypot(...way);
    if (away < 3) return false;
    const look: Vec3 = [way[0] / away, way[1] / away, way[2] / away];
    return this.world.controller.scene.stage.collider.raycast(eye, look, away - 1.5) < away - 1.5;
  }

  #roomHere(): Room {
    const { controller, sky } = this.world;
    const { scene } = controller;
    const underWater = sky.environment.submerged;
    if (scene.mode === 'dungeon') {
      const wished = isActive(AMBIENCE) && ECHOES[String(modSettingsOf(AMBIENCE)['DungeonReverb.level'])];
      return {
        ...(wished || (isCave(scene.location?.mapTableData.dungeonType) ? ROOMS.cave : ROOMS.vault)),
        underWater,
      };
    }
    const isHall = this.#isInArena || (scene.site && STONE_HALLS.has(scene.site.building.data.buildingType));
    return { ...(isHall ? ROOMS.hall : ROOMS.none), underWater };
  }

  #frame(seconds: number): void {
    const { camera } = this.world.control;
    audioFrame(camera.position, camera.yaw);
    this.#playThunder(seconds);
    this.#sinceCheck += seconds;
    if (this.#sinceCheck < CHECK_INTERVAL_S) return;
    const passed = this.#sinceCheck;
    this.#sinceCheck = 0;
    audio.enter(this.#roomHere());
    this.#updateLayers();
    this.#playCall(passed);
    this.#chooseSong();
  }

  get #isInArena(): boolean {
    const { inner } = this.world.controller;
    return inner ? isArena(inner.plan) : false;
  }

  get #isDay(): boolean {
    const { hour } = this.world.clock;
    return hour >= 6 && hour < 18;
  }

  /** Starts and fades the looping sounds that fit this place. */
  #updateLayers(): void {
    const layers = [...this.#layersHere(), ...this.#layersNearby()];
    const wanted = new Map(layers.map((layer) => [`around ${layer.sound}`, layer]));
    for (const tag of this.#layers) if (!wanted.has(tag)) audio.fadeFar(tag, LAYER_FADE_S);
    for (const [tag, { sound, volume }] of wanted) audio.keepFar(tag, sound, volume, LAYER_FADE_S);
    this.#layers = new Set(wanted.keys());
  }

  #layersHere(): Layer[] {
    const { controller, sky, body } = this.world;
    const { scene } = controller;
    if (sky.environment.submerged) return [{ sound: SOUND.UnderwaterLoop, volume: 0.7 }];
    if (scene.mode === 'dungeon') return [{ sound: SOUND.CaveLoop, volume: 0.35 }];
    const { air } = sky.environment;
    const falls = audibleFalls(air);
    if (this.#isInArena) return this.#isDay ? [{ sound: SOUND.TownLoop, volume: ARENA_VOLUME }] : [];
    if (scene.mode === 'interior') {
      const layers: Layer[] = [];
      const guests = this.#guestsHere();
      if (guests > 0)
        layers.push({ sound: SOUND.TavernLoop, volume: 0.4 * Math.min(1, guests / LOUD_GUESTS) });
      for (const { sound, strength } of falls) layers.push({ sound, volume: strength * throughRoof() });
      return layers;
    }
    const layers: Layer[] = falls.map(({ sound, strength }) => ({ sound, volume: 0.2 + strength * 0.35 }));
    const wind = this.#loudnessOfWind(air.wind, body.pos[1] > WINDY_HEIGHT_M);
    if (wind > 0) layers.push({ sound: SOUND.WindLoop, volume: wind });
    const people = isInTown(this.world) ? this.#peopleAround() : 0;
    const shore = SHORES.find(({ within }) => this.#seaAt(within) > 0);
    if (shore) layers.push({ sound: SOUND.SeaLoop, volume: shore.volume });
    if (this.#isOnOpenSea) return layers;
    if (people > 0) layers.push({ sound: SOUND.TownLoop, volume: 0.3 * Math.min(1, people / LOUD_CROWD) });
    const [x, , z] = body.pos;
    const hasCrickets = isDry(air) && getPref('nightCrickets') && !this.world.renderer.isSnowyAt(x, z);
    if (!this.#isDay && hasCrickets) layers.push({ sound: SOUND.NightLoop, volume: 0.3 });
    else if (this.#isDay && people === 0 && isDry(air))
      layers.push({ sound: SOUND.ForestLoop, volume: 0.22 });
    return layers;
  }

  /** Fires and rivers near the player. */
  #layersNearby(): Layer[] {
    const { crafts, body, controller } = this.world;
    const [x, y, z] = body.pos;
    const fires = crafts.fires.all().flat();
    const toFire = Math.min(...fires.map((at) => Math.hypot(at[0] - x, at[1] - y, at[2] - z)));
    const toRiver = controller.mode === 'exterior' ? metresToRiver(this.world, RIVER.within) : Infinity;
    const faded = ({ sound, volume, within }: Layer & { readonly within: number }, away: number) =>
      away < within ? [{ sound, volume: volume * (1 - away / within) }] : [];
    return [...faded(FIRE, toFire), ...faded(RIVER, toRiver)];
  }

  /** Number of people near the player who are awake. It depends on the hour and the weather. */
  #peopleAround(): number {
    const { controller, body } = this.world;
    return controller.scene.stage.creatures
      .near(body.pos, CROWD_WITHIN_M)
      .filter(({ living, isAsleep }) => living && !isAsleep).length;
  }

  /** Guests of this inn who are awake; 0 elsewhere. */
  #guestsHere(): number {
    const { site, stage } = this.world.controller.scene;
    if (site?.building.data.buildingType !== BUILDING.Tavern) return 0;
    return stage.creatures.all.filter(
      ({ living, dead, isAsleep }) => living && !dead && !isAsleep && living.res.work !== site.key,
    ).length;
  }

  /** By strength, or with classic sounds either on or off. */
  #loudnessOfWind(wind: number, isHigh: boolean): number {
    if (!readSetting('Audio', 'EnhancedSounds')) return wind > 4.5 || isHigh ? 0.35 : 0;
    const strength = smoothstep(WIND.heard, WIND.howls, wind + (isHigh ? 4 : 0));
    return strength < 0.04 ? 0 : 0.08 + strength * 0.6;
  }

  /** Number of directions, of DIRECTIONS, with sea at this distance in metres. */
  #seaAt(away: number): number {
    const { control, controller } = this.world;
    const [x, , z] = control.camera.position;
    const { collider } = controller.scene.stage;
    let wet = 0;
    for (let turn = 0; turn < DIRECTIONS; turn++) {
      const angle = (turn / DIRECTIONS) * Math.PI * 2;
      if (collider.groundHeight(x + Math.sin(angle) * away, z + Math.cos(angle) * away) < -0.5) wet++;
    }
    return wet;
  }

  /** Whether there is no land around the player, and so no sounds of land animals. */
  get #isOnOpenSea(): boolean {
    return this.#seaAt(OPEN_SEA_M) === DIRECTIONS;
  }

  /** Plays single sounds around the player: birds, drips, howls. */
  #playCall(seconds: number): void {
    this.#untilCall -= seconds;
    if (this.#untilCall > 0) return;
    const { controller, sky, control } = this.world;
    const dry = isDry(sky.environment.air);
    const birdsSing = controller.mode === 'exterior' && this.#isDay && dry;
    this.#untilCall = birdsSing ? 2 + Math.random() * 9 : 6 + Math.random() * 16;
    let calls: readonly number[] = [];
    if (controller.mode === 'dungeon') {
      calls = [
        SOUND.WaterDripHigh,
        SOUND.WaterDripMedium,
        SOUND.NoiseEerieSoft,
        SOUND.RattleMetallic,
        SOUND.DoorCreaking,
      ];
    } else if (controller.mode === 'exterior' && !this.#isOnOpenSea) {
      if (birdsSing) calls = [...BIRDS, SOUND.Raven];
      else if (dry) calls = this.#nightCalls();
    }
    const call = calls[Math.floor(Math.random() * calls.length)];
    if (call === undefined) return;
    const angle = Math.random() * Math.PI * 2;
    const [x, y, z] = control.camera.position;
    const away = 14 + Math.random() * 18;
    audio.play3d(call, [x + Math.sin(angle) * away, y + 3, z + Math.cos(angle) * away], 0.6, {
      maxDistance: 70,
    });
  }

  /** Plays the thunder of each flash: close ones crack, distant ones roll. */
  #playThunder(passed: number): void {
    const { controller, sky } = this.world;
    const { air, seconds } = sky.environment;
    const isUnderRoof = controller.mode === 'interior' && !this.#isInArena;
    const loudness = controller.mode === 'exterior' ? 1 : isUnderRoof ? throughRoof() : 0;
    if (loudness === 0 || air.lightning <= 1) return;
    // Requested before the first flash, as these long sounds take time to decode.
    const isReady = THUNDER.map((sound) => audio.isReady(sound)).every(Boolean);
    const strike = thunderAt(seconds, passed, air.lightning);
    if (!strike || !isReady) return;
    const farness = Math.min(1, strike.distance / 3500);
    audio.playOneShot(THUNDER[Math.floor(farness * 2.99)]!, loudness * (1 - farness * 0.65));
  }

  #nightCalls(): readonly number[] {
    const howls = getPref('distantHowl') && this.#isNearGraveyard();
    return howls ? [SOUND.WolfHowl, SOUND.BirdWarbler] : [SOUND.BirdWarbler];
  }

  /** There is one on this map pixel or beside it. */
  #isNearGraveyard(): boolean {
    const { streamer, data } = this.world;
    const { x, y } = streamer.current;
    return [-1, 0, 1].some((east) =>
      [-1, 0, 1].some(
        (south) => data.maps.placeOn(x + east, y + south)?.mapTableData.locationType === LOCATION.Graveyard,
      ),
    );
  }

  #chooseSong(): void {
    if (!this.#songs || !this.#player || audio.context?.state !== 'running') return;
    const { clock, controller, streamer, data, sky } = this.world;
    const { scene } = controller;
    const climate = data.maps.getClimateIndex(streamer.current.x, streamer.current.y);
    const building = scene.site?.building.data ?? null;
    const location = scene.location;
    const row = location?.mapTableData ?? null;
    const inDungeon = scene.mode === 'dungeon';
    this.#isInTown =
      scene.mode === 'exterior'
        ? isInTown(this.world, this.#isInTown ? TOWN_SONG_M : undefined)
        : isTown(row?.locationType);
    if (this.world.combat.inBattle()) this.#battleUntil = audio.context.currentTime + BATTLE_MUSIC_S;
    const mood = moodFor({
      inBattle: audio.context.currentTime < this.#battleUntil,
      dungeonType: inDungeon ? (row?.dungeonType ?? null) : null,
      inDungeon,
      building,
      locationType: this.#isInTown ? (row?.locationType ?? null) : null,
      isDay: this.#isDay,
      climate: climate ?? CLIMATE.Woodlands,
      weather: sky.weather,
    });
    const gameDays = Math.floor(clock.ownMinutes / MINUTES_PER_DAY);
    // Underground, midnight must not restart the song.
    const key = `${mood} ${inDungeon ? '' : gameDays} ${musicKey({
      insideDungeon: inDungeon,
      dungeonType: row?.dungeonType ?? null,
      inLocationRect: location !== null,
      locationType: row?.locationType ?? null,
      isDay: this.#isDay,
      tail: 1,
    })}`;
    if (key === this.#songKey) return;
    this.#songKey = key;
    const picked = pickSong(SONG_MOODS[mood], {
      gameDays,
      tavern: mood === 'tavern',
      dungeonKey: inDungeon ? (row?.mapId ?? 0) : null,
    });
    this.#player.play(picked && this.#songs.getSong(picked.name), mood !== 'battle');
  }

  /**
   * Plays a song for a quest until the place or time of day changes the music. Falls back to a battle song if
   * the data does not have it.
   */
  playStory(name: string): void {
    const number = Number(/\d+/.exec(name)?.[0] ?? 0);
    const { battle } = SONG_MOODS;
    const song = this.#songs?.getSong(name) ?? this.#songs?.getSong(battle[number % battle.length]!);
    if (song) this.#player?.play(song);
  }

  end(): void {
    for (const undo of this.#undo) undo();
    this.#player?.stop();
    for (const tag of this.#layers) audio.fadeFar(tag);
    audio.isBehindWall = () => false;
    audio.silence();
  }
}
