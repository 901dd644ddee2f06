/** What all sounds pass on their way to the speakers. */

/** The music's volume at full sliders, compared with that of the sounds. */
export const MUSIC_LEVEL = 1.2;

/** Up to this level samples stay as they are. */
const STRAIGHT = 0.7;
/** The highest level that the curve covers, far above what the compressor lets through. */
const MOST = 8;

/** Lowers what is too loud, and bends the peaks that are left, so that nothing is clipped. */
export function limiter(context: BaseAudioContext): readonly [first: AudioNode, last: AudioNode] {
  const guard = context.createDynamicsCompressor();
  guard.threshold.value = -9;
  guard.ratio.value = 8;
  const scale = context.createGain();
  scale.gain.value = 1 / MOST;
  const curve = context.createWaveShaper();
  curve.curve = Float32Array.from({ length: 8193 }, (_, i) => bent((i / 4096 - 1) * MOST));
  guard.connect(scale).connect(curve);
  return [guard, curve];
}

function bent(value: number): number {
  const over = Math.abs(value) - STRAIGHT;
  const room = 1 - STRAIGHT;
  return over <= 0 ? value : Math.sign(value) * (STRAIGHT + room * Math.tanh(over / room));
}
