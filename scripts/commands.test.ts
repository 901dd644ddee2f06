import { spawnSync } from 'node:child_process';
import { cpSync, existsSync, mkdtempSync, readFileSync, rmSync } from 'node:fs';
import os from 'node:os';
import path from 'node:path';
import { expect, it } from 'vitest';

it('in a fresh clone, every command rejects an unknown option with its usage, before it installs anything', () => {
  const clone = mkdtempSync(path.join(os.tmpdir(), 'corvel-clone-'));
  try {
    for (const part of ['scripts', 'package.json']) cpSync(part, path.join(clone, part), { recursive: true });
    const { scripts } = JSON.parse(readFileSync('package.json', 'utf8')) as {
      scripts: Record<string, string>;
    };
    for (const [name, line] of Object.entries(scripts)) {
      const [, ...args] = line.split(' ');
      const options = { cwd: clone, encoding: 'utf8' } as const;
      const { status, stderr } = spawnSync(process.execPath, [...args, '--nonsense'], options);
      expect([status, stderr]).toEqual([1, expect.stringContaining(`\n\nnpm run ${name}`)]);
    }
    expect(existsSync(path.join(clone, 'node_modules'))).toBe(false);
  } finally {
    rmSync(clone, { recursive: true });
  }
});
