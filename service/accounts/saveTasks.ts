/** Reads saves. They may have megabytes, so this runs in threads of its own: see `saveReader`. */

import { gunzipSync, gzipSync } from 'node:zlib';
import { isRecord, parseRecord, recordOf, type UnknownRecord } from '../../src/core/loose';
import { identityFieldsOf } from '../../src/rules/character/savedCharacter';
import { yardsIn } from '../../src/rules/online/yards';
import { kindsIn, type Owned, ownedInSave } from './goods';

/** Nesting of a request. A save has about ten levels. */
export const MAX_DEPTH = 100;
/** A save when it is unpacked. */
const MAX_UNPACKED_BYTES = 24 * 1024 * 1024;
/** Characters of JSON in the parts that are passed on as they are. */
const MAX_PART_LENGTH = 20_000;
/** A save names the deals since the last one. */
const MAX_DEALS = 5000;

export interface SaveRequest {
  /** The request. Its save has only what the service reads, and is small. */
  readonly body: UnknownRecord;
  /** What the character owns in it, one record for each kind. */
  readonly owned: Owned;
  /** The whole save, compressed. */
  readonly packed: Uint8Array<ArrayBuffer>;
  /** Bytes of the request when it is unpacked. */
  readonly length: number;
}

const small = (part: unknown): unknown =>
  (JSON.stringify(part)?.length ?? 0) <= MAX_PART_LENGTH ? part : undefined;

/** What else the service reads of a save, in the same form. Handlers that need another section need it here. */
function summaryOf(save: UnknownRecord): UnknownRecord {
  const sections = recordOf(save['sections']);
  const known = recordOf(sections['online'])['deals'];
  const yards = yardsIn(save);
  return {
    info: small(save['info']),
    sections: {
      character: identityFieldsOf(recordOf(sections['character'])),
      online: { deals: Array.isArray(known) ? known.slice(0, MAX_DEALS) : [] },
      // Not the whole section: what the court holds of a convict may be large.
      arena: { progress: small(recordOf(sections['arena'])['progress']) },
      holdings: { homes: yards.map(({ town, building }) => ({ mapId: town, buildingKey: building })) },
      furnishing: {
        houses: Object.fromEntries(
          yards.map(({ town, building, pieces }) => [`yard:${town}:${building}`, { pieces }]),
        ),
      },
    },
  };
}

/** One section of a stored save. */
const readSection = (packed: Uint8Array, name: string): unknown => {
  const save: unknown = JSON.parse(gunzipSync(packed).toString('utf8'));
  return recordOf(recordOf(save)['sections'])[name];
};

/** Returns the code of a refusal if the request cannot be read. */
function readSaveRequest(sent: Uint8Array, isPacked: boolean): SaveRequest | 'body' | 'tooLong' {
  let bytes = sent;
  try {
    if (isPacked) bytes = gunzipSync(sent, { maxOutputLength: MAX_UNPACKED_BYTES });
  } catch {
    return 'tooLong';
  }
  const body = parseRecord(
    Buffer.from(bytes.buffer, bytes.byteOffset, bytes.length).toString('utf8'),
    MAX_DEPTH,
  );
  const save = body?.['save'];
  if (!body || !isRecord(save)) return 'body';
  const packed = new Uint8Array(gzipSync(JSON.stringify(save), { level: 1 }));
  const { goods, ...money } = ownedInSave(save);
  const owned = { ...money, goods: kindsIn(goods) };
  return { body: { ...body, save: summaryOf(save) }, owned, packed, length: bytes.length };
}

export type SaveTask =
  | { readonly do: 'request'; readonly bytes: Uint8Array; readonly isPacked: boolean }
  | { readonly do: 'section'; readonly bytes: Uint8Array; readonly name: string };

export const runSaveTask = (task: SaveTask): unknown =>
  task.do === 'request' ? readSaveRequest(task.bytes, task.isPacked) : readSection(task.bytes, task.name);
