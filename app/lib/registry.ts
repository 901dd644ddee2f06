/** Reads the Windows registry. */

import { execFileSync } from 'node:child_process';
import { readFileSync, rmSync } from 'node:fs';
import os from 'node:os';
import path from 'node:path';

const REGISTRY_MS = 3000;

function longKey(key: string): string {
  return key
    .toUpperCase()
    .replace(/^HKLM\\/, 'HKEY_LOCAL_MACHINE\\')
    .replace(/^HKCU\\/, 'HKEY_CURRENT_USER\\');
}

/** Text values with that name in an exported registry file. */
export function regFileValues(text: string, key: string, value: string, recursive: boolean): string[] {
  const unescaped = (quoted: string) => quoted.replace(/\\(.)/g, '$1');
  const wanted = longKey(key);
  const found: string[] = [];
  let counts = false;
  for (const raw of text.split(/\r?\n/)) {
    const line = raw.replace(/^\ufeff/, '').trim();
    const section = /^\[(.*)\]$/.exec(line)?.[1];
    if (section !== undefined) {
      const name = longKey(section);
      counts = name === wanted || (recursive && name.startsWith(`${wanted}\\`));
      continue;
    }
    const [, name, data] = /^"((?:[^"\\]|\\.)*)"="((?:[^"\\]|\\.)*)"$/.exec(line) ?? [];
    if (!counts || name === undefined || data === undefined) continue;
    if (unescaped(name).toLowerCase() === value.toLowerCase()) found.push(unescaped(data));
  }
  return found;
}

/** The full path, so that no program in the current folder can run instead. */
export function regExe(env: Readonly<Record<string, string | undefined>>): string {
  return path.win32.join(env['SystemRoot'] || env['windir'] || 'C:\\Windows', 'System32', 'reg.exe');
}

/**
 * The key and all keys below it as the text of a registry file; empty if there is none. A file, because console output
 * would damage non-ASCII characters.
 */
export function exportKey(key: string): string {
  const random = Math.random().toString(36).slice(2);
  const file = path.join(os.tmpdir(), `corvel-reg-${process.pid}-${Date.now()}-${random}.reg`);
  try {
    const options = { windowsHide: true, stdio: 'ignore', timeout: REGISTRY_MS } as const;
    execFileSync(regExe(process.env), ['export', key, file, '/y'], options);
    return readFileSync(file, 'utf16le');
  } catch {
    return '';
  } finally {
    rmSync(file, { force: true });
  }
}
