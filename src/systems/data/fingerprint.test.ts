/*
 * Pins down which bytes reach the hash by comparing zero-filled blobs with copies that have a
 * single byte set to 1.
 */
import { expect, it } from 'vitest';
import { fileFingerprint } from './fingerprint';

const file = (size: number, changedAt?: number) => {
  const bytes = new Uint8Array(size);
  if (changedAt !== undefined) bytes[changedAt] = 1;
  return new Blob([bytes]);
};

it('includes every byte of a file of two chunks, and only both ends of a larger one', async () => {
  expect(await fileFingerprint(file(0))).toBe('811c9dc5');
  expect(await fileFingerprint(file(131072))).not.toBe(await fileFingerprint(file(131072, 65536)));
  // One byte above two chunks: index 65536 lies between the hashed ranges 0 to 65535 and 65537 to
  // 131072.
  expect(await fileFingerprint(file(131073))).toBe(await fileFingerprint(file(131073, 65536)));
  expect(await fileFingerprint(file(131073))).not.toBe(await fileFingerprint(file(131073, 131072)));
});
