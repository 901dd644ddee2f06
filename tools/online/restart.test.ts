/*
 * Runs a small program as a service and counts its starts by the letters that it leaves in a file.
 */
import { readFileSync, rmSync, writeFileSync } from 'node:fs';
import path from 'node:path';
import { expect, test } from 'vitest';
import { runWithRestarts } from '../../scripts/restart.mjs';
import { temporaryFolder } from '../drive/onlinePlayer';

test('the service restarts after a crash, but not if it never opened or was ended', async () => {
  const folder = temporaryFolder();
  const [program, starts] = [path.join(folder, 'service.mjs'), path.join(folder, 'starts')];
  // Each start adds an x before it reads the file, so the length is the number of the start: the
  // first kills itself, the second exits with 1, the third with 0.
  writeFileSync(
    program,
    `import { appendFileSync, readFileSync } from 'node:fs';
    appendFileSync(${JSON.stringify(starts)}, 'x');
    const { length } = readFileSync(${JSON.stringify(starts)}, 'utf8');
    const end = () => length === 1 ? process.kill(process.pid, 'SIGKILL') : process.exit(length === 2 ? 1 : 0);
    if (process.argv[2]) process.send('open', end); else process.exit(1);`,
  );
  await runWithRestarts([program, 'opens'], 10);
  expect(readFileSync(starts, 'utf8')).toBe('xxx');
  // One more x and no second: a program that exits with 1 before it sends `open` is not tried
  // again.
  await expect(runWithRestarts([program], 10)).rejects.toThrow();
  expect(readFileSync(starts, 'utf8')).toBe('xxxx');
  rmSync(folder, { recursive: true });
});
