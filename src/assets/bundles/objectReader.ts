/** Reads objects of a bundle by their type trees. */

import type { TypeTreeNode } from './typeTree';
import { bundleFault, type UnityByteReader } from './unityByteReader';

/** Field values by name. Lists become arrays, lists of bytes a Uint8Array. */
export type Fields = Readonly<Record<string, unknown>>;

type ReadValue = (from: UnityByteReader) => unknown;
const u8: ReadValue = (from) => from.u8();
const i8: ReadValue = (from) => from.i8();
const u16: ReadValue = (from) => from.u16();
const i16: ReadValue = (from) => from.i16();
const u32: ReadValue = (from) => from.u32();
const i32: ReadValue = (from) => from.i32();
const u64: ReadValue = (from) => from.u64();
const i64: ReadValue = (from) => from.i64();

/**
 * Types that are read in one step, by their names in the type tree. `readUnaligned` takes every
 * other type as text, a list or a record of its children.
 */
const PLAIN = new Map<string, ReadValue>([
  ['bool', (from) => from.u8() !== 0],
  ['SInt8', i8],
  ['UInt8', u8],
  ['char', u8],
  ['SInt16', i16],
  ['short', i16],
  ['UInt16', u16],
  ['unsigned short', u16],
  ['SInt32', i32],
  ['int', i32],
  ['UInt32', u32],
  ['unsigned int', u32],
  ['Type*', u32],
  ['SInt64', i64],
  ['long long', i64],
  ['UInt64', u64],
  ['unsigned long long', u64],
  ['FileSize', u64],
  ['float', (from) => from.f32()],
  ['double', (from) => from.f64()],
]);
const BYTES = new Set(['UInt8', 'char', 'SInt8']);
/** Flag: the next value is aligned to four bytes. */
const ALIGNS = 0x4000;
/**
 * Replaces invalid bytes instead of throwing, so damaged text does not end the reading.
 */
const utf8 = new TextDecoder();

/**
 * Alignment follows the whole value, nested ones included: one that ends at position 9 and has the
 * flag is followed by 3 unused bytes.
 */
function readValue(node: TypeTreeNode, from: UnityByteReader): unknown {
  const value = readUnaligned(node, from);
  if (node.metaFlag & ALIGNS) from.align();
  return value;
}

function readUnaligned(node: TypeTreeNode, from: UnityByteReader): unknown {
  const { type, children } = node;
  const plain = PLAIN.get(type);
  if (plain) return plain(from);
  if (type === 'string') {
    const letters = children[0] ? readValue(children[0], from) : from.bytesOf(from.count());
    return letters instanceof Uint8Array ? utf8.decode(letters) : '';
  }
  // The first child stands for the count, which `readList` reads itself, and the second describes
  // the elements.
  if (type === 'Array' || type === 'TypelessData') return readList(children[1], from);
  // Lists, maps and sets have their array as the only child.
  if (children.length === 1 && children[0]!.type === 'Array') return readValue(children[0]!, from);
  // Children are read in order, because nothing in the data tells where a field starts.
  return Object.fromEntries(children.map((child) => [child.name, readValue(child, from)]));
}

function readList(element: TypeTreeNode | undefined, from: UnityByteReader): unknown {
  if (!element) throw bundleFault('a list of nothing');
  const count = from.count();
  // Bytes are taken in one go rather than as an array of numbers; `string` relies on that to get
  // its letters.
  if (BYTES.has(element.type)) return from.bytesOf(count);
  return Array.from({ length: count }, () => readValue(element, from));
}

export const readObject = (root: TypeTreeNode, from: UnityByteReader): Fields =>
  readValue(root, from) as Fields;

/** The requested fields, up to the first one that is not complete in the loaded bytes. */
export function readHead(root: TypeTreeNode, from: UnityByteReader, wanted: readonly string[]): Fields {
  // Unwanted fields are read too, to reach the ones behind them.
  const found = new Map<string, unknown>();
  for (const child of root.children) {
    if (found.size === wanted.length) break;
    let value: unknown;
    try {
      value = readValue(child, from);
    } catch {
      // Without the end of this field, the start of the next is unknown. Callers get fewer fields
      // than they wanted, not an error.
      break;
    }
    if (wanted.includes(child.name)) found.set(child.name, value);
  }
  return Object.fromEntries(found);
}
