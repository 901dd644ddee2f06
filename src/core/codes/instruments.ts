/** Instruments of the songs, by their General MIDI program numbers. */
export const INSTRUMENT = {
  Harpsichord: 6,
  MusicBox: 10,
  TubularBells: 14,
  Dulcimer: 15,
  ChurchOrgan: 19,
  ReedOrgan: 20,
  Lute: 24,
  Viola: 41,
  Cello: 42,
  Harp: 46,
  Timpani: 47,
  Strings: 48,
  Choir: 52,
  Trumpet: 56,
  Horn: 60,
  Oboe: 68,
  Bassoon: 70,
  Flute: 73,
  Recorder: 74,
  /** A soft, slow pad for caves and mist. */
  Pad: 89,
} as const;
export type Instrument = (typeof INSTRUMENT)[keyof typeof INSTRUMENT];

/** On this channel each note is a drum (see DRUM); the program is ignored. */
export const DRUM_CHANNEL = 9;
export const DRUM = {
  BassDrum: 35,
  FrameDrum: 41,
  Tambourine: 54,
  Cymbal: 49,
  WoodBlock: 76,
  Shaker: 70,
} as const;
