/**
 * Plays the sounds of the page with Web Audio, with or without a position in the scene. Without a sound device, or
 * before the first user input, the game is silent.
 */

import type { ReadSound } from '../assets/classic/soundFile';
import { isOfSurroundings, isVoice, SOUND, takesOf } from '../core/codes/sounds';
import { readStepClip } from '../core/codes/stepClips';
import type { PositionHolder } from '../core/floatingOrigin';
import { runInSlices, runToEnd, type Steps } from '../core/steps';
import type { MutableVec3, Vec3 } from '../core/units';
import { packChanged, packFile, packNames } from '../systems/packs/packs';
import { readSetting, watchSetting } from '../systems/settings/settings';
import { ClipCache } from './clipCache';
import { convertSamples, playedPerSample } from './doubleRate';
import { limiter, MUSIC_LEVEL } from './output';
import { type Room, RoomSound, WALL_VOLUME, wallFilter } from './room';
import { StepTakes } from './stepTakes';

export const PANNING_MODEL: PanningModelType = 'equalpower';
/** Fade time of voices and distant sounds in seconds. */
export const VOICE_FADE_S = 0.35;
/** Quest sounds that accompany dialogue and must not be louder than it. */
export const QUIET_QUEST_SOUNDS: ReadonlySet<number> = new Set([
  SOUND.TalkingSofter,
  SOUND.TalkingSoft,
  SOUND.TalkingMedium,
  SOUND.TalkingLoud,
  SOUND.TalkingBackground,
  SOUND.MealBackground,
]);
/** Full volume up to this distance in metres. */
const NEAR_M = 2;
const DEFAULT_REACH_M = 32;
const MAX_PLACED = 48;
const SAMPLES_PER_STEP = 16_384;
/** 12 MB. All sounds of the data folder are more than three times as long. */
const MAX_DECODED_SAMPLES = 3_000_000;

/** Returns the time of the audio context in seconds. */
export type AudioClock = () => number;
export const defaultAudioClock: AudioClock = () => audio.context?.currentTime ?? 0;

/** Logarithmic distance attenuation: 1 up to `near`, 0 from `reach` on. */
export function logarithmicRolloff(distance: number, reach: number, near = NEAR_M): number {
  if (distance <= near) return 1;
  if (distance >= reach) return 0;
  return 1 - Math.log(distance / near) / Math.log(reach / near);
}

export function releaseNodes(...nodes: readonly (AudioNode | null)[]): void {
  for (const node of nodes) node?.disconnect();
}

/** Gain of a sound without a position, limited to protect the ears. */
export function plainSourceGain(volume: number): number {
  return Number.isFinite(volume) ? Math.min(Math.max(volume, 0), 1.5) : 0;
}

/** Ramps the gain linearly. Returns the audio time at which the ramp ends. */
function rampGain({ gain }: GainNode, level: number, seconds: number): number {
  const now = defaultAudioClock();
  const { value } = gain;
  gain.cancelScheduledValues(now);
  gain.setValueAtTime(value, now);
  gain.linearRampToValueAtTime(level, now + seconds);
  return now + seconds;
}

/** Positions a panner relative to the listener's head. */
export function placeAudio(panner: PannerNode, right: number, up: number, ahead: number): void {
  panner.positionX.value = right;
  panner.positionY.value = up;
  panner.positionZ.value = -ahead;
}

/** A sound that is played once. */
export interface OneShot {
  readonly id: number;
  /** Direction relative to the view in radians, positive to the right; null without a position. */
  readonly turn: number | null;
}
let observeOneShot: ((shot: OneShot) => void) | null = null;

/** Sets the callback for every single sound. Used for captions. */
export function setOneShotObserver(observer: typeof observeOneShot): void {
  observeOneShot = observer;
}

interface Placed {
  readonly source: AudioBufferSourceNode;
  readonly gain: GainNode;
  readonly panner: PannerNode;
  readonly position: MutableVec3;
  readonly volume: number;
  readonly reach: number;
}

export interface FarSound {
  readonly tag: string;
  readonly gain: GainNode;
  readonly src: AudioBufferSourceNode;
  volume: number;
}

export interface PlaceOptions {
  readonly maxDistance?: number;
  readonly pitch?: number;
}

export class AudioEngine implements PositionHolder {
  context: AudioContext | null = null;
  /** Gains for all sounds and all songs. */
  sounds: GainNode | null = null;
  music: GainNode | null = null;
  /** Additional gains for voices and ambient sounds. */
  #voices: GainNode | null = null;
  #surroundings: GainNode | null = null;
  /** Sounds without a position that can be faded by their tag. */
  far: FarSound[] = [];
  #room: RoomSound | null = null;
  /** Whether a wall is between the listener and a position. */
  isBehindWall: (position: Vec3) => boolean = () => false;
  readonly #placed = new Set<Placed>();
  /** The player's own recordings. Null for sounds that do not exist. */
  #buffers = new Map<number, AudioBuffer | null>();
  #decoded = new ClipCache<AudioBuffer>(MAX_DECODED_SAMPLES);
  #takes = new StepTakes<AudioBuffer>();
  readonly #unpacking = new Set<number>();
  #readClip: ReadSound | null = null;
  readonly #ear: MutableVec3 = [0, 0, 0];
  #yaw = 0;

  /**
   * Can be called at any time: browsers keep the context suspended until the first user input. Further calls only
   * replace `readClip` and reload the player's recordings.
   */
  start(readClip: ReadSound): void {
    this.#readClip = readClip;
    if (this.context) {
      void this.#takePack();
      return;
    }
    try {
      this.context = new AudioContext({ latencyHint: 'interactive' });
    } catch (error) {
      console.warn('[audio] there is no sound here:', error);
      return;
    }
    const { context } = this;
    this.sounds = context.createGain();
    this.music = context.createGain();
    const [guard, guarded] = limiter(context);
    const [voices, surroundings, master] = [context.createGain(), context.createGain(), context.createGain()];
    this.#voices = voices;
    this.#surroundings = surroundings;
    voices.connect(this.sounds);
    surroundings.connect(this.sounds);
    this.#room = new RoomSound(context, this.sounds, guard);
    this.music.connect(guard);
    guarded.connect(master).connect(context.destination);
    // Squared, so that the middle of the slider sounds half as loud.
    watchSetting('Audio', 'SoundVolume', (volume) => this.#turn(this.sounds, volume * volume));
    watchSetting('Audio', 'MusicVolume', (volume) => this.#turn(this.music, volume * volume * MUSIC_LEVEL));
    watchSetting('Audio', 'VoiceVolume', (volume) => this.#turn(voices, volume * volume));
    watchSetting('Audio', 'SurroundingsVolume', (volume) => this.#turn(surroundings, volume * volume));
    const turnMaster = () => {
      const isSilent = readSetting('Audio', 'SilentInBackground') && !document.hasFocus();
      this.#turn(master, isSilent ? 0 : readSetting('Audio', 'MasterVolume') ** 2);
    };
    for (const option of ['MasterVolume', 'SilentInBackground'] as const)
      watchSetting('Audio', option, turnMaster);
    for (const event of ['focus', 'blur']) addEventListener(event, turnMaster);
    const wake = () => {
      if (context.state === 'suspended') void context.resume().catch(() => {});
    };
    for (const event of ['pointerdown', 'keydown', 'touchend'])
      addEventListener(event, wake, { passive: true });
    wake();
    void this.#takePack();
    packChanged.on((pack) => {
      if (pack === 'sounds') void this.#takePack();
    });
  }

  /** The player's own recordings replace the sounds of the data folder. */
  async #takePack(): Promise<void> {
    // A new map, so that recordings of an older pack that are still being decoded are ignored.
    const buffers = new Map<number, AudioBuffer | null>();
    this.#buffers = buffers;
    this.#decoded = new ClipCache(MAX_DECODED_SAMPLES);
    const takes = new StepTakes<AudioBuffer>();
    this.#takes = takes;
    for (const name of await packNames('sounds')) {
      try {
        const bytes = await (await packFile('sounds', name))?.arrayBuffer();
        const buffer = bytes && (await this.context?.decodeAudioData(bytes));
        if (!buffer) continue;
        const clip = readStepClip(name);
        if (clip) takes.add(clip, buffer);
        for (const id of clip?.sounds ?? takesOf(Number(name))) buffers.set(id, buffer);
      } catch (error) {
        console.warn(`[audio] the recording of the sound ${name} cannot be played:`, error);
      }
    }
  }

  /** Sets the acoustics of the listener's surroundings. */
  enter(room: Room): void {
    this.#room?.enter(room);
  }

  #turn(gain: GainNode | null, value: number): void {
    if (gain && this.context) gain.gain.setTargetAtTime(value, this.context.currentTime, 0.03);
  }

  buffer(id: number): AudioBuffer | null {
    return runToEnd(this.#unpack(id));
  }

  /** Undefined if it is not decoded. */
  #known(id: number): AudioBuffer | null | undefined {
    const own = this.#buffers.get(id);
    return own === undefined ? this.#decoded.get(id) : own;
  }

  /** False while a long sound is still being decoded in the background, so that starting it never delays a frame. */
  isReady(id: number): boolean {
    if (this.#known(id) !== undefined) return true;
    if (!this.#unpacking.has(id)) {
      this.#unpacking.add(id);
      void runInSlices(this.#unpack(id)).finally(() => this.#unpacking.delete(id));
    }
    return false;
  }

  *#unpack(id: number): Steps<AudioBuffer | null> {
    const known = this.#known(id);
    if (!this.context || known !== undefined) return known ?? null;
    let buffer: AudioBuffer | null = null;
    try {
      const clip = this.#readClip ? yield* this.#readClip(id) : null;
      if (clip && clip.samples.length > 0) {
        const times = playedPerSample(clip);
        buffer = this.context.createBuffer(1, clip.samples.length * times, clip.samplesPerSecond * times);
        const samples = buffer.getChannelData(0);
        for (let first = 0; first < clip.samples.length; first += SAMPLES_PER_STEP) {
          yield;
          convertSamples(clip, samples, first, Math.min(clip.samples.length, first + SAMPLES_PER_STEP));
        }
      } else if (id !== SOUND.Silence) console.warn(`[audio] the data folder has no sound ${id}`);
    } catch (error) {
      console.warn(`[audio] the sound ${id} cannot be read:`, error);
    }
    // The player's own recording may have been decoded meanwhile.
    const own = this.#buffers.get(id);
    if (own) return own;
    if (buffer) this.#decoded.add(id, buffer);
    else this.#buffers.set(id, null);
    return buffer;
  }

  #source(id: number, loop: boolean, pitch: number, take?: AudioBuffer): AudioBufferSourceNode | null {
    // A suspended context would play everything at once when it resumes.
    if (this.context?.state !== 'running') return null;
    const buffer = take ?? this.buffer(id);
    if (!buffer) return null;
    const source = this.context.createBufferSource();
    source.buffer = buffer;
    source.loop = loop;
    source.playbackRate.value = pitch;
    return source;
  }

  #laneOf(id: number): GainNode | null {
    if (isVoice(id)) return this.#voices;
    return isOfSurroundings(id) ? this.#surroundings : this.sounds;
  }

  /** Sounds like an early sound card: few volume steps, no high frequencies. */
  #oldSoundCard(context: AudioContext, lane: GainNode): AudioNode {
    if (!this.#card) {
      const steps = context.createWaveShaper();
      steps.curve = Float32Array.from({ length: 512 }, (_, at) => Math.round((at / 256 - 1) * 24) / 24);
      const dull = context.createBiquadFilter();
      dull.frequency.value = 3600;
      steps.connect(dull).connect(lane);
      this.#card = steps;
    }
    return this.#card;
  }
  #card: WaveShaperNode | null = null;

  /** Plays a sound once, without a position. `old` makes it sound like an early sound card. */
  playOneShot(id: number, volume = 1, pitch = 1, old = false): void {
    observeOneShot?.({ id, turn: null });
    const take = this.#takes.next(id, old);
    const source = this.#source(id, false, pitch, take?.clip);
    const lane = this.#laneOf(id);
    if (!source || !this.context || !lane) return;
    const gain = this.context.createGain();
    gain.gain.value = plainSourceGain(volume);
    const isMadeOld = old && !take?.isLowQuality;
    source.connect(gain).connect(isMadeOld ? this.#oldSoundCard(this.context, lane) : lane);
    source.onended = () => releaseNodes(source, gain);
    source.start();
  }

  /** Plays a sound at a position. Returns a function that fades it out and stops it. */
  play3d(id: number, position: Vec3, volume = 1, options: PlaceOptions = {}): () => void {
    const { maxDistance = DEFAULT_REACH_M, pitch = 1 } = options;
    const away = Math.hypot(...([0, 1, 2] as const).map((axis) => position[axis] - this.#ear[axis]));
    if (away < maxDistance) observeOneShot?.({ id, turn: this.#turnTo(position) });
    if (away >= maxDistance || this.#placed.size >= MAX_PLACED) return () => {};
    const source = this.#source(id, false, pitch);
    const lane = this.#laneOf(id);
    if (!source || !this.context || !lane) return () => {};
    const gain = this.context.createGain();
    const panner = this.context.createPanner();
    panner.panningModel = PANNING_MODEL;
    // The gain handles the distance.
    panner.rolloffFactor = 0;
    const wall = this.isBehindWall(position) ? wallFilter(this.context) : null;
    const placed: Placed = {
      source,
      gain,
      panner,
      position: [...position],
      volume: wall ? volume * WALL_VOLUME : volume,
      reach: maxDistance,
    };
    if (wall) source.connect(wall).connect(gain);
    else source.connect(gain);
    gain.connect(panner).connect(lane);
    this.#place(placed, 0);
    this.#placed.add(placed);
    source.onended = () => {
      this.#placed.delete(placed);
      releaseNodes(source, gain, panner, ...(wall ? [wall] : []));
    };
    source.start();
    return () => this.#fade(gain, source, VOICE_FADE_S);
  }

  #turnTo([x, , z]: Vec3): number {
    const turn = Math.atan2(x - this.#ear[0], z - this.#ear[2]) - this.#yaw;
    return Math.atan2(Math.sin(turn), Math.cos(turn));
  }

  #place({ gain, panner, position, volume, reach }: Placed, glide: number): void {
    const dx = position[0] - this.#ear[0];
    const dy = position[1] - this.#ear[1];
    const dz = position[2] - this.#ear[2];
    const sin = Math.sin(this.#yaw);
    const cos = Math.cos(this.#yaw);
    const away = Math.hypot(dx, dy, dz);
    const level = plainSourceGain(volume) * logarithmicRolloff(away, reach);
    if (glide > 0 && this.context) gain.gain.setTargetAtTime(level, this.context.currentTime, glide);
    else gain.gain.value = level;
    // A sound at the listener's own position must not jump between the ears.
    placeAudio(panner, dx * cos - dz * sin, dy, away < 0.5 ? 0.5 : dx * sin + dz * cos);
  }

  /**
   * Keeps a looping sound without a position at a volume; 0 fades it out. Call it repeatedly: what cannot start yet,
   * because the browser waits for the first user input or the sound is still being decoded, starts later.
   */
  keepFar(tag: string, id: number, volume: number, fadeSeconds: number): void {
    const playing = this.far.find((sound) => sound.tag === tag);
    if (volume <= 0) {
      if (playing) this.fadeFar(tag, fadeSeconds);
    } else if (!playing) {
      if (this.context?.state === 'running' && this.isReady(id)) this.#playFar(tag, id, volume, fadeSeconds);
    } else if (playing.volume !== volume) {
      playing.volume = volume;
      rampGain(playing.gain, plainSourceGain(volume), fadeSeconds);
    }
  }

  #playFar(tag: string, id: number, volume: number, fadeSeconds: number): void {
    const source = this.#source(id, true, 1);
    const lane = this.#laneOf(id);
    if (!source || !this.context || !lane) return;
    const gain = this.context.createGain();
    gain.gain.value = 0;
    rampGain(gain, plainSourceGain(volume), fadeSeconds);
    source.connect(gain).connect(lane);
    const entry: FarSound = { tag, gain, src: source, volume };
    this.far.push(entry);
    source.onended = () => {
      this.far = this.far.filter((other) => other !== entry);
      releaseNodes(source, gain);
    };
    source.start(0, Math.random() * (source.buffer?.duration ?? 0));
  }

  /** Fades out and stops all distant sounds with a tag. */
  fadeFar(tag: string | null | undefined, seconds = VOICE_FADE_S): void {
    if (!tag || this.far.length === 0) return;
    const fading = this.far.filter((sound) => sound.tag === tag);
    this.far = this.far.filter((sound) => sound.tag !== tag);
    for (const { gain, src } of fading) this.#fade(gain, src, seconds);
  }

  #fade(gain: GainNode, source: AudioBufferSourceNode, seconds: number): void {
    try {
      source.stop(rampGain(gain, 0, seconds) + 0.05);
    } catch {
      try {
        source.stop();
      } catch {
        // It was never started, or has ended.
      }
    }
  }

  offsetOrigin(dx: number, dz: number): void {
    for (const { position } of this.#placed) {
      position[0] += dx;
      position[2] += dz;
    }
  }

  /** Called once per frame with the position of the player's head. */
  listen(ear: Vec3, yaw: number): void {
    this.#ear[0] = ear[0];
    this.#ear[1] = ear[1];
    this.#ear[2] = ear[2];
    this.#yaw = yaw;
    for (const placed of this.#placed) this.#place(placed, 0.05);
  }

  /** Stops all positioned sounds when leaving a scene. */
  silence(): void {
    for (const { gain, source } of this.#placed) this.#fade(gain, source, VOICE_FADE_S);
  }
}

/** The only instance. */
export const audio = new AudioEngine();

/** Moves the listener with the camera. Called once per frame. */
export function audioFrame(ear: Vec3, yaw: number): void {
  audio.listen(ear, yaw);
}

/** Plays the sounds of quests, one at a time, and quietly if there is dialogue. */
export class QuestAudioSource {
  #stop: () => void = () => {};

  play(id: number, position: Vec3 | null): void {
    this.#stop();
    const volume = QUIET_QUEST_SOUNDS.has(id) ? 0.35 : 1;
    if (position) this.#stop = audio.play3d(id, position, volume);
    else audio.playOneShot(id, volume);
  }
}
