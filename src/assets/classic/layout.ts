/**
 * Layouts of the data folder's records, built from small parts. The same description reads, writes and documents a
 * record.
 */

import type { Vec3 } from '../../core/units';
import { type ByteReader, type ByteWriter, DataFileError } from './bytes';

/** Description of a layout for the documentation. */
export interface Form {
  readonly name: string;
  /** Minimum size of a value. A list that cannot fit into its file is rejected before memory is allocated. */
  readonly minBytes: number;
  /** Every value has exactly `minBytes` bytes. */
  readonly fixed?: boolean;
  /** Fields of a record in their order. */
  readonly fields?: readonly { readonly name: string; readonly form: Form }[];
  /** Content of a list or an optional value. */
  readonly of?: Form;
}

export interface Layout<T> extends Form {
  read(from: ByteReader): T;
  write(to: ByteWriter, value: T): void;
}

function whole(
  name: string,
  bytes: number,
  min: number,
  max: number,
  kind: 'u8' | 'u16' | 'i16' | 'u32' | 'i32',
) {
  const layout: Layout<number> = {
    name,
    minBytes: bytes,
    fixed: true,
    read: (from) => from[kind](),
    write(to, value) {
      if (!Number.isInteger(value) || value < min || value > max) {
        throw new RangeError(`${value} does not fit into ${name}`);
      }
      to[kind](value);
    },
  };
  return layout;
}

export const u8 = whole('u8', 1, 0, 0xff, 'u8');
export const u16 = whole('u16', 2, 0, 0xffff, 'u16');
export const i16 = whole('i16', 2, -0x8000, 0x7fff, 'i16');
export const u32 = whole('u32', 4, 0, 0xffffffff, 'u32');
export const i32 = whole('i32', 4, -0x80000000, 0x7fffffff, 'i32');

/** Reading throws for infinity and NaN. */
export const f32: Layout<number> = {
  name: 'f32',
  minBytes: 4,
  fixed: true,
  read(from) {
    const value = from.f32();
    if (!Number.isFinite(value)) throw new DataFileError('holds a number that is none');
    return value;
  },
  write(to, value) {
    if (!Number.isFinite(Math.fround(value))) throw new RangeError(`${value} does not fit into f32`);
    to.f32(value);
  },
};

export const flag: Layout<boolean> = {
  name: 'flag',
  minBytes: 1,
  fixed: true,
  read: (from) => from.u8() !== 0,
  write: (to, value) => to.u8(value ? 1 : 0),
};

export const vec3: Layout<Vec3> = {
  name: '3 × f32',
  minBytes: 12,
  fixed: true,
  read: (from) => [f32.read(from), f32.read(from), f32.read(from)],
  write(to, value) {
    for (const part of value) f32.write(to, part);
  },
};

const decoder = new TextDecoder('utf-8');
const encoder = new TextEncoder();

/** UTF-8 after its length in bytes. */
export const text: Layout<string> = {
  name: 'text',
  minBytes: 2,
  read: (from) => decoder.decode(from.bytes(from.u16())),
  write(to, value) {
    const bytes = encoder.encode(value);
    u16.write(to, bytes.length);
    to.bytes(bytes);
  },
};

/** For texts above 64 KB: a book, a complete table. */
export const longText: Layout<string> = {
  name: 'long text',
  minBytes: 4,
  read: (from) => decoder.decode(from.bytes(from.u32())),
  write(to, value) {
    const bytes = encoder.encode(value);
    u32.write(to, bytes.length);
    to.bytes(bytes);
  },
};

/** Bytes after their count. They are copied, so that they can outlive the file or be transferred to a worker. */
export const bytes: Layout<Uint8Array> = {
  name: 'bytes',
  minBytes: 4,
  read: (from) => from.bytes(from.u32()).slice(),
  write(to, value) {
    u32.write(to, value.length);
    to.bytes(value);
  },
};

/** One of a fixed list of words, stored as its index. */
export function oneOf<T extends string>(words: readonly T[]): Layout<T> {
  return {
    name: `u8: ${words.map((word, index) => `${index} ${word}`).join(', ')}`,
    minBytes: 1,
    fixed: true,
    read(from) {
      const index = from.u8();
      const word = words[index];
      if (word === undefined) throw new DataFileError(`holds the unknown kind ${index}`);
      return word;
    },
    write(to, value) {
      const index = words.indexOf(value);
      if (index < 0) throw new RangeError(`${value} is none of ${words.join(', ')}`);
      to.u8(index);
    },
  };
}

/** A code of a table; others are rejected. */
export function codeOf<T extends number>(name: string, table: Readonly<Record<string, T>>): Layout<T> {
  const known = new Map<number, T>(Object.values(table).map((code) => [code, code]));
  return {
    name: `u8: ${name}`,
    minBytes: 1,
    fixed: true,
    read(from) {
      const found = from.u8();
      const code = known.get(found);
      if (code === undefined) throw new DataFileError(`holds the unknown ${name} ${found}`);
      return code;
    },
    write: (to, value) => u8.write(to, value),
  };
}

export function list<T>(of: Layout<T>): Layout<readonly T[]> {
  return {
    name: `list of ${of.name}`,
    minBytes: 4,
    of,
    read(from) {
      const count = from.u32();
      if (count * of.minBytes > from.remaining)
        throw new DataFileError(`holds a list of ${count} that cannot fit`);
      const values: T[] = [];
      for (let i = 0; i < count; i++) values.push(of.read(from));
      return values;
    },
    write(to, values) {
      u32.write(to, values.length);
      for (const value of values) of.write(to, value);
    },
  };
}

/** A flag, then the value if the flag is set. */
export function orNull<T>(of: Layout<T>): Layout<T | null> {
  return {
    name: `flag, then if set ${of.name}`,
    minBytes: 1,
    of,
    read: (from) => (flag.read(from) ? of.read(from) : null),
    write(to, value) {
      flag.write(to, value !== null);
      if (value !== null) of.write(to, value);
    },
  };
}

/** As `orNull`, for an optional field. */
export function optional<T>(of: Layout<T>): Layout<T | undefined> {
  const inner = orNull(of);
  return {
    ...inner,
    read: (from) => inner.read(from) ?? undefined,
    write: (to, value) => inner.write(to, value ?? null),
  };
}

type FieldLayouts<T> = {
  readonly [K in keyof T]-?: Layout<Record<never, never> extends Pick<T, K> ? T[K] | undefined : T[K]>;
};

/** Fields in the order in which they are listed. */
export function record<T extends object>(name: string, fields: FieldLayouts<T>): Layout<T> {
  const entries = (Object.keys(fields) as (keyof T & string)[]).map((key) => ({ key, layout: fields[key] }));
  return {
    name,
    minBytes: entries.reduce((sum, { layout }) => sum + layout.minBytes, 0),
    fixed: entries.every(({ layout }) => layout.fixed === true),
    fields: entries.map(({ key, layout }) => ({ name: key, form: layout })),
    read(from) {
      const value: Partial<T> = {};
      for (const { key, layout } of entries) {
        const part = layout.read(from);
        if (part !== undefined) value[key] = part as T[typeof key];
      }
      return value as T;
    },
    write(to, value) {
      for (const { key, layout } of entries) layout.write(to, value[key]);
    },
  };
}

type Numbers = Float32Array | Uint32Array | Uint16Array | Int16Array;

/** Numbers of one width after their count. They are copied, so that they can be transferred to a worker. */
export function numbers<T extends Numbers>(
  name: string,
  width: number,
  make: (buffer: ArrayBuffer) => T,
): Layout<T> {
  return {
    name: `count (u32), then that many ${name}`,
    minBytes: 4,
    read: (from) => make(from.bytes(from.u32() * width).slice().buffer as ArrayBuffer),
    write(to, values) {
      to.u32(values.length);
      to.bytes(new Uint8Array(values.buffer, values.byteOffset, values.byteLength));
    },
  };
}
export const f32s = numbers('f32', 4, (buffer) => new Float32Array(buffer));
export const i16s = numbers('i16', 2, (buffer) => new Int16Array(buffer));
export const u16s = numbers('u16', 2, (buffer) => new Uint16Array(buffer));
