/** What one hears: steps by the ground, weather and creatures by the place and hour, and the song that suits it all. */

import { SONGS_FILE, SongFile } from '../assets/classic/songFile';
import { SOUNDS_FILE, SoundFile } from '../assets/classic/soundFile';
import { audio, audioFrame } from '../audio/audio';
import { pickSong } from '../audio/music';
import { musicKey } from '../audio/musicKey';
import { moodFor } from '../audio/songMoods';
import { SongPlayer } from '../audio/songPlayer';
import { MINUTES_PER_DAY } from '../core/clock';
import { GROUND } from '../core/codes/ground';
import { BUILDING, CLIMATE, LOCATION } from '../core/codes/places';
import { SONG_MOODS } from '../core/codes/songs';
import { SOUND } from '../core/codes/sounds';
import { tileIndex } from '../core/groundGrid';
import { TILE_METRES, TILES_PER_PIXEL, type Vec3 } from '../core/units';
import { getPref } from '../systems/settings/uiPrefs';
import type { WorldRuntime } from './worldRuntime';

interface Layer {
  readonly sound: number;
  readonly volume: number;
}

const TILE_INDEX_BITS = 0x3f;
const STEPS: Readonly<Record<number, number>> = {
  [GROUND.Water]: SOUND.StepWater,
  [GROUND.Earth]: SOUND.StepEarth,
  [GROUND.Grass]: SOUND.StepGrass,
  [GROUND.Stone]: SOUND.StepStone,
  [GROUND.Cobbles]: SOUND.StepStone,
  [GROUND.Track]: SOUND.StepEarth,
  [GROUND.Planks]: SOUND.StepWood,
  [GROUND.Field]: SOUND.StepEarth,
};
const STONE_HALLS: ReadonlySet<number> = new Set([
  BUILDING.Palace,
  BUILDING.Temple,
  BUILDING.Bank,
  BUILDING.Library,
  BUILDING.GuildHall,
]);
/** Seconds between two looks at place and weather. */
const LOOK_EVERY = 1;
const LAYER_FADE = 2.5;
/** Seconds for which the drums go on when nobody is left to fight. */
const BATTLE_LASTS = 9;

export class Soundscape {
  readonly #undo: (() => void)[];
  #songs: SongFile | null = null;
  #player: SongPlayer | null = null;
  #songKey = '';
  #battleUntil = 0;
  #layers = new Map<string, Layer>();
  #left = false;
  #sinceLook = LOOK_EVERY;
  /** Seconds until the next bird, drip or roll of thunder. */
  #untilCall = 4;

  constructor(private readonly world: WorldRuntime) {
    const { body, control, controller, origin, drawn } = world;
    this.#undo = [
      control.bob.stepped.on((speed) => this.#step(speed)),
      body.landed.on(({ fallen, intoWater }) => {
        if (intoWater) audio.playOneShot(fallen > 1.5 ? SOUND.SplashLarge : SOUND.SplashSmall, 0.8);
        else if (fallen > 0.7) audio.playOneShot(SOUND.Land, Math.min(1, 0.25 + fallen * 0.1));
      }),
      controller.left.on(() => audio.silence()),
      controller.entered.on(() => {
        this.#sinceLook = LOOK_EVERY;
      }),
      origin.register(audio),
      drawn.on((seconds) => this.#frame(seconds)),
    ];
    void this.#open();
  }

  async #open(): Promise<void> {
    const { readFile } = this.world.data;
    try {
      const [sounds, songs] = await Promise.all([readFile(SOUNDS_FILE), readFile(SONGS_FILE)]);
      const clips = new SoundFile(sounds);
      audio.start((id) => clips.getSound(id));
      this.#songs = new SongFile(songs);
      if (audio.context && audio.music) this.#player = new SongPlayer(audio.context, audio.music);
    } catch (error) {
      console.warn('[audio] the world stays silent:', error);
    }
  }

  #frame(seconds: number): void {
    const { camera } = this.world.control;
    audioFrame(camera.position, camera.yaw);
    this.#sinceLook += seconds;
    if (this.#sinceLook < LOOK_EVERY) return;
    const passed = this.#sinceLook;
    this.#sinceLook = 0;
    this.#hearPlace();
    this.#hearCalls(passed);
    this.#chooseSong();
  }

  #step(speed: number): void {
    this.#left = !this.#left;
    const sound = this.#groundSound() + Number(this.#left);
    audio.playOneShot(
      sound,
      (this.world.body.crouching ? 0.06 : 0.14) + speed * 0.035,
      0.94 + Math.random() * 0.12,
    );
  }

  #groundSound(): number {
    const { body, controller, streamer, sky } = this.world;
    const { scene } = controller;
    const water = scene.waterAt(body.pos[0], body.pos[2]);
    if (water !== null && water > body.pos[1] + 0.08) return SOUND.StepWater;
    if (scene.mode === 'dungeon') return SOUND.StepStone;
    if (scene.site) {
      return STONE_HALLS.has(scene.site.building.data.buildingType) ? SOUND.StepStone : SOUND.StepWood;
    }
    if (body.groundKey !== null) return SOUND.StepStone;
    if (sky.environment.air.snow > 0.3) return SOUND.StepSnow;
    const { x, y } = streamer.current;
    const corner = streamer.pixelTranslation(x, y);
    const tile = (metres: number) =>
      Math.min(TILES_PER_PIXEL - 1, Math.max(0, Math.floor(metres / TILE_METRES)));
    const tiles = streamer.here?.ground?.tiles;
    const code =
      tiles?.[tileIndex(tile(body.pos[0] - corner[0]), tile(body.pos[2] - corner[2]))] ?? GROUND.Grass;
    return STEPS[code & TILE_INDEX_BITS] ?? SOUND.StepGrass;
  }

  get #isDay(): boolean {
    const { hour } = this.world.clock;
    return hour >= 6 && hour < 18;
  }

  /** Sounds that run on all around; those that no longer belong here fade. */
  #hearPlace(): void {
    const wanted = new Map<string, Layer>(
      this.#layersHere().map((layer) => [`around ${layer.sound}`, layer]),
    );
    for (const tag of this.#layers.keys()) if (!wanted.has(tag)) audio.fadeFar(tag, LAYER_FADE);
    for (const [tag, { sound, volume }] of wanted) {
      // The next look will find it.
      if (!audio.isReady(sound)) continue;
      if (!this.#layers.has(tag) || !audio.far.some((far) => far.tag === tag)) {
        audio.playFar(tag, sound, volume, true, LAYER_FADE);
      }
    }
    this.#layers = wanted;
  }

  #layersHere(): Layer[] {
    const { controller, sky, control, body } = this.world;
    const { scene } = controller;
    if (sky.environment.submerged) return [{ sound: SOUND.UnderwaterLoop, volume: 0.7 }];
    if (scene.mode === 'dungeon') return [{ sound: SOUND.CaveLoop, volume: 0.35 }];
    const { air } = sky.environment;
    if (scene.site) {
      const layers: Layer[] = [];
      if (scene.site.building.data.buildingType === BUILDING.Tavern)
        layers.push({ sound: SOUND.TavernLoop, volume: 0.4 });
      if (air.rain > 0.2) layers.push({ sound: SOUND.RainLoop, volume: 0.12 });
      return layers;
    }
    const layers: Layer[] = [];
    if (air.rain > 0.2) layers.push({ sound: SOUND.RainLoop, volume: 0.5 });
    if (air.wind > 4.5 || body.pos[1] > 250) layers.push({ sound: SOUND.WindLoop, volume: 0.35 });
    const inTown = (scene.location?.exterior.exteriorData.blockNames.length ?? 0) > 1;
    if (!this.#isDay && air.rain < 0.2 && getPref('nightCrickets'))
      layers.push({ sound: SOUND.NightLoop, volume: 0.3 });
    else if (inTown && this.#isDay) layers.push({ sound: SOUND.TownLoop, volume: 0.3 });
    else if (this.#isDay && air.rain < 0.2) layers.push({ sound: SOUND.ForestLoop, volume: 0.22 });
    if (this.#nearSea(control.camera.position)) layers.push({ sound: SOUND.SeaLoop, volume: 0.45 });
    return layers;
  }

  #nearSea([x, , z]: Vec3): boolean {
    const { collider } = this.world.controller.scene.stage;
    const sea = this.world.seaLevel();
    for (let turn = 0; turn < 8; turn++) {
      const angle = (turn * Math.PI) / 4;
      if (collider.groundHeight(x + Math.sin(angle) * 90, z + Math.cos(angle) * 90) < sea - 0.5) return true;
    }
    return false;
  }

  /** Single calls from somewhere around: birds, drips, howls, thunder. */
  #hearCalls(seconds: number): void {
    this.#untilCall -= seconds;
    if (this.#untilCall > 0) return;
    const { controller, sky, control } = this.world;
    this.#untilCall = 6 + Math.random() * 16;
    const { lightning, rain } = sky.environment.air;
    const dry = rain < 0.2;
    let calls: readonly number[] = [];
    if (controller.mode === 'dungeon') {
      calls = [
        SOUND.WaterDripHigh,
        SOUND.WaterDripMedium,
        SOUND.NoiseEerieSoft,
        SOUND.RattleMetallic,
        SOUND.DoorCreaking,
      ];
    } else if (controller.mode === 'exterior') {
      if (lightning > 50) calls = [SOUND.Thunder1, SOUND.Thunder2, SOUND.Thunder3];
      else if (this.#isDay && dry) calls = [SOUND.BirdSong, SOUND.BirdWarbler, SOUND.Raven];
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

  /** Towns keep the wolves away; graveyards do not. */
  #nightCalls(): readonly number[] {
    const { location } = this.world.controller.scene;
    const lonely = !location || location.mapTableData.locationType === LOCATION.Graveyard;
    return lonely && getPref('distantHowl') ? [SOUND.WolfHowl, SOUND.BirdWarbler] : [SOUND.BirdWarbler];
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
    if (this.world.hooks.inBattle()) this.#battleUntil = audio.context.currentTime + BATTLE_LASTS;
    const mood = moodFor({
      inBattle: audio.context.currentTime < this.#battleUntil,
      dungeonType: inDungeon ? (row?.dungeonType ?? null) : null,
      inDungeon,
      building,
      locationType:
        location && location.exterior.exteriorData.blockNames.length > 1 ? row!.locationType : null,
      isDay: this.#isDay,
      climate: climate ?? CLIMATE.Woodlands,
      weather: sky.weather,
    });
    const gameDays = Math.floor(clock.minutes / MINUTES_PER_DAY);
    const key = `${mood} ${gameDays} ${musicKey({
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
    this.#player.play(picked && this.#songs.getSong(picked.name));
  }

  end(): void {
    for (const undo of this.#undo) undo();
    this.#player?.stop();
    for (const tag of this.#layers.keys()) audio.fadeFar(tag);
    audio.silence();
  }
}
