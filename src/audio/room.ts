/** Acoustics of a place: echo in halls and caves, and filters for water and walls. */

export interface Room {
  /** Duration of the echo in seconds and its volume; 0 outdoors. */
  readonly echo: number;
  readonly echoVolume: number;
  readonly underWater: boolean;
}

const OPEN_HERTZ = 20_000;
const WATER_HERTZ = 480;
const WALL_HERTZ = 500;
/** Volume behind a wall. Deep sounds pass its filter. */
export const WALL_VOLUME = 0.28;
/** Seconds over which the acoustics change. */
const CHANGE_S = 0.12;

export class RoomSound {
  readonly #water: BiquadFilterNode;
  readonly #echoGain: GainNode;
  /** Null without an echo. It needs some 10 MB for each second. */
  #convolver: ConvolverNode | null = null;
  #echo = 0;

  constructor(
    private readonly context: AudioContext,
    sounds: AudioNode,
    out: AudioNode,
  ) {
    this.#water = lowPass(context, OPEN_HERTZ);
    this.#echoGain = context.createGain();
    this.#echoGain.gain.value = 0;
    sounds.connect(this.#water).connect(out);
    this.#echoGain.connect(out);
  }

  enter({ echo, echoVolume, underWater }: Room): void {
    const now = this.context.currentTime;
    this.#water.frequency.setTargetAtTime(underWater ? WATER_HERTZ : OPEN_HERTZ, now, CHANGE_S);
    this.#echoGain.gain.setTargetAtTime(echoVolume, now, CHANGE_S);
    if (echo === this.#echo) return;
    if (this.#convolver) this.#end(this.#convolver, this.#echo);
    this.#echo = echo;
    this.#convolver = echo > 0 ? this.context.createConvolver() : null;
    if (!this.#convolver) return;
    this.#convolver.buffer = fadingNoise(this.context, echo);
    this.#water.connect(this.#convolver).connect(this.#echoGain);
  }

  /** Frees the reverb's memory once its echo has faded, not only at the next garbage collection. */
  #end(convolver: ConvolverNode, echo: number): void {
    this.#water.disconnect(convolver);
    setTimeout(() => {
      convolver.disconnect();
      convolver.buffer = null;
    }, echo * 1000);
  }
}

export const wallFilter = (context: BaseAudioContext): BiquadFilterNode => lowPass(context, WALL_HERTZ);

function lowPass(context: BaseAudioContext, hertz: number): BiquadFilterNode {
  const filter = context.createBiquadFilter();
  filter.type = 'lowpass';
  filter.frequency.value = hertz;
  return filter;
}

/** Impulse response of a room: decaying noise. */
function fadingNoise(context: AudioContext, seconds: number): AudioBuffer {
  const length = Math.ceil(seconds * context.sampleRate);
  const buffer = context.createBuffer(2, length, context.sampleRate);
  for (const ear of [0, 1]) {
    const samples = buffer.getChannelData(ear);
    let last = 0;
    for (let at = 0; at < length; at++) {
      // Stone absorbs high frequencies.
      last += (Math.random() * 2 - 1 - last) * 0.35;
      samples[at] = last * (1 - at / length) ** 3;
    }
  }
  return buffer;
}
