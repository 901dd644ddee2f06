/*
 * Changes a real folder step by step and compares its hash from hashOfFiles after each step.
 */
import { mkdtempSync, rmSync, symlinkSync, writeFileSync } from 'node:fs';
import path from 'node:path';
import { expect, test } from 'vitest';
import { hashOfFiles, root } from './steps.mjs';

test('links to nowhere, as editors make them, do not stop a build or change its hash', () => {
  const folder = mkdtempSync(path.join(root, 'build', 'links-'));
  const sources = [path.relative(root, folder)];
  writeFileSync(path.join(folder, 'a.ts'), '');
  const before = hashOfFiles(sources);
  // filesBelow drops this hidden name, while b.ts gets as far as statSync, which finds nothing.
  symlinkSync('somebody@computer.1234', path.join(folder, '.#a.ts'));
  symlinkSync('nowhere', path.join(folder, 'b.ts'));
  expect(hashOfFiles(sources)).toBe(before);
  // The size grows from 0 to 7 bytes, which alone changes the hash.
  writeFileSync(path.join(folder, 'a.ts'), 'changed');
  expect(hashOfFiles(sources)).not.toBe(before);
  rmSync(folder, { recursive: true });
});
