/** Reads and writes the songs, by name, as notes for the song player. */

import type { Song, SongEvent } from '../records';
import { i16, list, oneOf, record, text, u8, u16, u32 } from './layout';
import { encode, type FileKind, RecordFile, writeRecordFile } from './recordFile';

export const SONGS_FILE = 'SONGS.QBA';
export const SONGS_KIND: FileKind = { tag: 'songs', kind: 'SONG', version: 1 };

/**
 * Record 0 holds the list of names, so the songs begin at record 1.
 */
const NAMES_ID = 0;

/**
 * One flat shape for all types of events, so that a single layout can store them. Fields that a
 * type does not use are 0.
 */
interface StoredEvent {
  readonly type: SongEvent['type'];
  /** Ticks since the previous event. */
  readonly wait: number;
  readonly channel: number;
  /** Note, program or controller. */
  readonly number: number;
  /** Velocity, controller value, bend, or beats per minute times 10. */
  readonly value: number;
}
const eventLayout = record<StoredEvent>('SongEvent', {
  type: oneOf(['noteOn', 'noteOff', 'programChange', 'controller', 'pitchBend', 'tempo']),
  wait: u16,
  channel: u8,
  number: u8,
  value: i16,
});

/**
 * A song whose events hold waits instead of absolute ticks.
 */
interface StoredSong extends Omit<Song, 'events'> {
  readonly events: readonly StoredEvent[];
}
export const songLayout = record<StoredSong>('Song', {
  name: text,
  ticksPerBeat: u16,
  lengthInTicks: u32,
  events: list(eventLayout),
});
export const songNamesLayout = list(text);

/**
 * The names are read once on opening; a song is decoded anew on each call of `getSong`.
 */
export class SongFile {
  readonly songNames: readonly string[];
  readonly #file: RecordFile;

  constructor(bytes: Uint8Array, name = SONGS_FILE) {
    this.#file = new RecordFile(SONGS_KIND, name, bytes);
    // `fail` throws, so `songNames` is never null.
    this.songNames = this.#file.read(NAMES_ID, songNamesLayout) ?? this.#file.fail('has no list of names');
  }

  /** Null if there is no such song. */
  getSong(name: string): Song | null {
    // The position in the list gives the record: the third name belongs to record 3. Of equal
    // names only the first can be found.
    const index = this.songNames.indexOf(name);
    const stored = index < 0 ? null : this.#file.read(1 + index, songLayout);
    if (!stored) return null;
    // Adds up the waits in the order of the events: 0, 96, 48 become the ticks 0, 96, 144.
    let tick = 0;
    return {
      ...stored,
      events: stored.events.map((event) => {
        tick += event.wait;
        return readEvent(event, tick);
      }),
    };
  }

  /**
   * Events must be in the order of their ticks, or a wait would be negative, which its unsigned
   * field cannot hold.
   */
  static write(songs: readonly Song[]): Uint8Array<ArrayBuffer> {
    const records = new Map([
      [
        NAMES_ID,
        encode(
          songNamesLayout,
          songs.map(({ name }) => name),
        ),
      ],
    ]);
    for (const [index, song] of songs.entries()) {
      // Starts again for each song, so the first wait is the tick of the first event.
      let tick = 0;
      const events = song.events.map((event) => {
        const wait = event.tick - tick;
        tick = event.tick;
        return { wait, ...storeEvent(event) };
      });
      // The id must match the place of the name in record 0, as `getSong` relies on it.
      records.set(1 + index, encode(songLayout, { ...song, events }));
    }
    return writeRecordFile(SONGS_KIND, records);
  }
}

function storeEvent(event: SongEvent): Omit<StoredEvent, 'wait'> {
  const { type } = event;
  // Only some events have a channel; the others store 0, which `readEvent` leaves out again.
  const channel = 'channel' in event ? event.channel : 0;
  switch (event.type) {
    case 'noteOn':
      return { type, channel, number: event.note, value: event.velocity };
    case 'noteOff':
      return { type, channel, number: event.note, value: 0 };
    case 'programChange':
      return { type, channel, number: event.program, value: 0 };
    case 'controller':
      return { type, channel, number: event.controller, value: event.value };
    case 'pitchBend':
      return { type, channel, number: 0, value: event.value };
    case 'tempo':
      return { type, channel, number: 0, value: event.beatsPerMinute };
  }
}

/**
 * Reverses `storeEvent`, so a change to the fields of one type must be made in both. The tick
 * comes from the caller, since a stored event knows only its wait.
 */
function readEvent({ type, channel, number, value }: StoredEvent, tick: number): SongEvent {
  switch (type) {
    case 'noteOn':
      return { tick, type, channel, note: number, velocity: value };
    case 'noteOff':
      return { tick, type, channel, note: number };
    case 'programChange':
      return { tick, type, channel, program: number };
    case 'controller':
      return { tick, type, channel, controller: number, value };
    case 'pitchBend':
      return { tick, type, channel, value };
    case 'tempo':
      return { tick, type, beatsPerMinute: value };
  }
}
