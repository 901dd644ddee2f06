/**
 * The page's storage as files: a folder for each save slot, which a player can copy, and a file for each
 * preference. It writes nowhere else.
 */

import {
  closeSync,
  existsSync,
  fstatSync,
  openSync,
  readdirSync,
  readFileSync,
  readSync,
  rmdirSync,
  rmSync,
  statSync,
} from 'node:fs';
import path from 'node:path';
import { SAVE_INFO_PREFIX, SAVE_PREFIX, SAVE_SHOT_PREFIX } from '../../src/core/shell';
import { writeAtomic } from './atomicFile';

export const SAVES_DIR = 'Saves';
export const PREFS_DIR = 'Prefs';
const DATA_FILE = 'SaveData.txt';
const INFO_FILE = 'SaveInfo.txt';

/** No encoded key contains it, so an interrupted write is never mistaken for a key. */
const TMP_MARK = '~tmp';

const SHOT_FILES = [
  { name: 'Screenshot.jpg', type: 'image/jpeg' },
  { name: 'Screenshot.png', type: 'image/png' },
  // Values that are not such images are stored as text.
  { name: 'Screenshot.dataurl', type: null },
] as const;

export interface FileStorage {
  readonly root: string;
  /** Reads the list of keys again and clears the cached texts. */
  rescan(): void;
  length(): number;
  key(index: number): string | null;
  getItem(key: string): string | null;
  /** Throws if the value could not be written to the disk. */
  setItem(key: string, value: string): void;
  removeItem(key: string): void;
  /** The beginning of each save and its last character, by key. */
  saveEnds(): Readonly<Record<string, string>>;
}

export interface FileStorageOptions {
  readonly scanTtlMs?: number;
  readonly readTtlMs?: number;
}

type Place =
  { readonly kind: 'data' | 'info' | 'shot'; readonly slot: string } | { readonly kind: 'preference' };

/** Only canonical numbers are slots: "03" must not use the files of "3". */
function isSlotNumber(text: string): boolean {
  return /^\d+$/.test(text) && String(Number(text)) === text;
}

function placeOf(key: string): Place {
  const prefixes = [
    ['data', SAVE_PREFIX],
    ['info', SAVE_INFO_PREFIX],
    ['shot', SAVE_SHOT_PREFIX],
  ] as const;
  for (const [kind, prefix] of prefixes) {
    const slot = key.slice(prefix.length);
    if (key.startsWith(prefix) && isSlotNumber(slot)) return { kind, slot };
  }
  return { kind: 'preference' };
}

const DEVICE_NAME = /^(con|prn|aux|nul|com\d|lpt\d)(?=\.|$)/i;

function escapeByte(byte: number): string {
  return `%${byte.toString(16).toUpperCase().padStart(2, '0')}`;
}

/** The file name of a preference: valid on every system and unique for each key. */
export function encodePrefName(key: string): string {
  if (key === '') return '%';
  // Throws if the key is not valid Unicode.
  const name = encodeURIComponent(key).replace(/[!~*'()]/g, (sign) => escapeByte(sign.charCodeAt(0)));
  const safe = DEVICE_NAME.test(name) ? escapeByte(name.charCodeAt(0)) + name.slice(1) : name;
  return safe.endsWith('.') ? `${safe.slice(0, -1)}%2E` : safe;
}

/** Null if the name does not encode a key. */
export function decodePrefName(name: string): string | null {
  if (name === '%') return '';
  try {
    return decodeURIComponent(name);
  } catch {
    return null;
  }
}

const DATA_URL = /^data:([a-z]+\/[a-z0-9.+-]+);base64,([a-z0-9+/=]*)$/i;

export function parseDataUrl(value: string): { type: string; bytes: Uint8Array } | null {
  const [, type, payload] = DATA_URL.exec(value) ?? [];
  if (type === undefined || payload === undefined) return null;
  return { type: type.toLowerCase(), bytes: Buffer.from(payload, 'base64') };
}

function readText(file: string): string | null {
  try {
    return readFileSync(file, 'utf8');
  } catch {
    return null;
  }
}

const HEAD_BYTES = 4000;

/** The beginning of a text and its last character. */
function readEnds(file: string): string {
  const handle = openSync(file, 'r');
  try {
    const ends = Buffer.alloc(HEAD_BYTES + 1);
    const read = readSync(handle, ends, 0, HEAD_BYTES, 0);
    readSync(handle, ends, read, 1, Math.max(0, fstatSync(handle).size - 1));
    return ends.toString('utf8', 0, read + 1);
  } finally {
    closeSync(handle);
  }
}

function listFolder(folder: string) {
  try {
    return readdirSync(folder, { withFileTypes: true });
  } catch {
    return [];
  }
}

/** Reads a single preference. The shell needs this before the storage is ready. */
export function readPref(root: string, key: string): string | null {
  try {
    return readText(path.join(root, PREFS_DIR, encodePrefName(key)));
  } catch {
    return null;
  }
}

export function createFileStorage(
  root: string,
  { scanTtlMs = 2000, readTtlMs = 1000 }: FileStorageOptions = {},
): FileStorage {
  const keys = new Set<string>();
  let order: string[] = [];
  let scannedAt = 0;
  const texts = new Map<string, { text: string | null; takenAt: number }>();

  const slotFolder = (slot: string) => path.join(root, SAVES_DIR, `SAVE${slot}`);

  function fileOf(key: string, place: Exclude<Place, { kind: 'shot' }>): string {
    if (place.kind === 'preference') return path.join(root, PREFS_DIR, encodePrefName(key));
    return path.join(slotFolder(place.slot), place.kind === 'data' ? DATA_FILE : INFO_FILE);
  }

  function add(key: string): void {
    if (keys.has(key)) return;
    keys.add(key);
    order.push(key);
  }

  function rescan(): void {
    texts.clear();
    keys.clear();
    order = [];
    const slots = listFolder(path.join(root, SAVES_DIR))
      .filter(
        (entry) => entry.isDirectory() && entry.name.startsWith('SAVE') && isSlotNumber(entry.name.slice(4)),
      )
      .map((entry) => entry.name.slice(4))
      .sort((a, b) => Number(a) - Number(b));
    for (const slot of slots) {
      const names = new Set(listFolder(slotFolder(slot)).map((entry) => entry.name));
      if (names.has(DATA_FILE)) add(SAVE_PREFIX + slot);
      if (names.has(INFO_FILE)) add(SAVE_INFO_PREFIX + slot);
      if (SHOT_FILES.some(({ name }) => names.has(name))) add(SAVE_SHOT_PREFIX + slot);
    }
    for (const entry of listFolder(path.join(root, PREFS_DIR))) {
      if (!entry.isFile() || entry.name.includes(TMP_MARK)) continue;
      const key = decodePrefName(entry.name);
      if (key !== null && placeOf(key).kind === 'preference') add(key);
    }
    scannedAt = Date.now();
  }

  function readShot(slot: string): string | null {
    // Two files exist only after a crash between writing one and deleting the other: the newer one counts.
    let best: { file: string; type: string | null; time: number } | null = null;
    for (const { name, type } of SHOT_FILES) {
      const file = path.join(slotFolder(slot), name);
      const time = statSync(file, { throwIfNoEntry: false })?.mtimeMs;
      if (time !== undefined && (!best || time > best.time)) best = { file, type, time };
    }
    if (!best) return null;
    if (best.type === null) return readText(best.file);
    return `data:${best.type};base64,${readFileSync(best.file, 'base64')}`;
  }

  function writeShot(slot: string, value: string): void {
    const picture = parseDataUrl(value);
    const kept = SHOT_FILES.find(({ type }) => type === (picture?.type ?? null)) ?? SHOT_FILES[2];
    const content = kept.type === null || !picture ? value : picture.bytes;
    writeAtomic(path.join(slotFolder(slot), kept.name), content, TMP_MARK);
    for (const { name } of SHOT_FILES) {
      if (name === kept.name) continue;
      try {
        rmSync(path.join(slotFolder(slot), name), { force: true });
      } catch {
        // If this fails, the newer file still has priority.
      }
    }
  }

  /** Deletes an empty slot's folder, unless the player has put files of their own into it. */
  function tidySlot(slot: string): void {
    const folder = slotFolder(slot);
    for (const { name } of listFolder(folder)) {
      if (name.includes(TMP_MARK)) rmSync(path.join(folder, name), { force: true });
    }
    if (existsSync(folder) && listFolder(folder).length === 0) rmdirSync(folder);
  }

  rescan();
  return {
    root,
    rescan,
    length() {
      const now = Date.now();
      // The clock may have been set back.
      if (now < scannedAt || now - scannedAt >= scanTtlMs) rescan();
      return order.length;
    },
    key: (index) => order[index] ?? null,
    getItem(key) {
      const place = placeOf(key);
      if (place.kind === 'shot') {
        try {
          return readShot(place.slot);
        } catch {
          return null;
        }
      }
      const file = fileOf(key, place);
      const now = Date.now();
      const known = texts.get(key);
      // If the clock was set back, a cached text seems to come from the future and is read again.
      if (known && known.takenAt <= now && now - known.takenAt < readTtlMs) return known.text;
      const text = readText(file);
      texts.set(key, { text, takenAt: now });
      return text;
    },
    setItem(key, value) {
      const place = placeOf(key);
      texts.delete(key);
      if (place.kind === 'shot') writeShot(place.slot, value);
      else {
        writeAtomic(fileOf(key, place), value, TMP_MARK);
        texts.set(key, { text: value, takenAt: Date.now() });
      }
      add(key);
    },
    removeItem(key) {
      const place = placeOf(key);
      texts.delete(key);
      const files =
        place.kind === 'shot'
          ? SHOT_FILES.map(({ name }) => path.join(slotFolder(place.slot), name))
          : [fileOf(key, place)];
      try {
        for (const file of files) rmSync(file, { force: true });
        if (place.kind !== 'preference') tidySlot(place.slot);
      } catch {
        // If deleting failed, the next read finds the key again.
      }
      if (keys.delete(key)) order = order.filter((other) => other !== key);
    },
    saveEnds() {
      const ends = order.flatMap((key) => {
        const place = placeOf(key);
        if (place.kind !== 'data') return [];
        try {
          return [[key, readEnds(fileOf(key, place))] as const];
        } catch {
          // Reading the save itself shows what is wrong.
          return [];
        }
      });
      return Object.fromEntries(ends);
    },
  };
}
