/** What a place does to every sound in it: halls and caves answer, water and walls swallow the bright part. */

export interface Room {
  /** Seconds until an echo has died away, and how loud it is; 0 under the open sky. */
  readonly echo: number;
  readonly answer: number;
  readonly underWater: boolean;
}

const OPEN_HERTZ = 20_000;
const WATER_HERTZ = 480;
const WALL_HERTZ = 900;
/** Seconds in which the ear gets used to another place. */
const CHANGE = 0.12;

export class RoomSound {
  readonly #water: BiquadFilterNode;
  readonly #answer: GainNode;
  readonly #convolver: ConvolverNode;
  #echo = 0;

  constructor(
    private readonly context: AudioContext,
    sounds: AudioNode,
    out: AudioNode,
  ) {
    this.#water = lowPass(context, OPEN_HERTZ);
    this.#answer = context.createGain();
    this.#answer.gain.value = 0;
    this.#convolver = context.createConvolver();
    sounds.connect(this.#water).connect(out);
    this.#convolver.connect(this.#answer).connect(out);
  }

  enter({ echo, answer, underWater }: Room): void {
    const now = this.context.currentTime;
    this.#water.frequency.setTargetAtTime(underWater ? WATER_HERTZ : OPEN_HERTZ, now, CHANGE);
    this.#answer.gain.setTargetAtTime(answer, now, CHANGE);
    if (echo === this.#echo) return;
    // Out in the open nothing is reckoned for an echo that nobody hears.
    if (this.#echo > 0) this.#water.disconnect(this.#convolver);
    this.#echo = echo;
    if (echo === 0) return;
    this.#convolver.buffer = fadingNoise(this.context, echo);
    this.#water.connect(this.#convolver);
  }
}

export const wallFilter = (context: AudioContext): BiquadFilterNode => lowPass(context, WALL_HERTZ);

function lowPass(context: AudioContext, hertz: number): BiquadFilterNode {
  const filter = context.createBiquadFilter();
  filter.type = 'lowpass';
  filter.frequency.value = hertz;
  return filter;
}

/** What comes back from many walls at once. */
function fadingNoise(context: AudioContext, seconds: number): AudioBuffer {
  const length = Math.ceil(seconds * context.sampleRate);
  const buffer = context.createBuffer(2, length, context.sampleRate);
  for (const ear of [0, 1]) {
    const samples = buffer.getChannelData(ear);
    let last = 0;
    for (let at = 0; at < length; at++) {
      // Stone keeps the high part back.
      last += (Math.random() * 2 - 1 - last) * 0.35;
      samples[at] = last * (1 - at / length) ** 3;
    }
  }
  return buffer;
}
