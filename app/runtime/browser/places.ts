/** The platform's user folders, and opening files with the system. */

import { spawn } from 'node:child_process';
import { readFileSync } from 'node:fs';
import os from 'node:os';
import path from 'node:path';
import { exportKey, regFileValues } from '../../lib/registry';
import type { PlaceName } from '../runtime';

const FOLDERS: Readonly<Record<PlaceName, string>> = {
  downloads: 'Downloads',
  desktop: 'Desktop',
  documents: 'Documents',
};

const XDG_KEYS: Readonly<Record<PlaceName, string>> = {
  downloads: 'XDG_DOWNLOAD_DIR',
  desktop: 'XDG_DESKTOP_DIR',
  documents: 'XDG_DOCUMENTS_DIR',
};

/** On Linux the names of these folders depend on the language; a file lists them. */
function xdgFolder(name: PlaceName, home: string): string | null {
  const config = process.env['XDG_CONFIG_HOME'] || path.join(home, '.config');
  try {
    const lines = readFileSync(path.join(config, 'user-dirs.dirs'), 'utf8');
    const value = new RegExp(`^${XDG_KEYS[name]}="(.+)"`, 'm').exec(lines)?.[1];
    return value?.replace('$HOME', home) ?? null;
  } catch {
    return null;
  }
}

/** On Windows the player, or OneDrive, may have moved them. */
const SHELL_FOLDERS = 'HKCU\\Software\\Microsoft\\Windows\\CurrentVersion\\Explorer\\Shell Folders';
const REGISTRY_NAMES: Readonly<Record<PlaceName, string>> = {
  downloads: '{374DE290-123F-4565-9164-39C4925E467B}',
  desktop: 'Desktop',
  documents: 'Personal',
};

/** `registry` is the exported key. */
export function windowsFolder(name: PlaceName, registry: string): string | null {
  return regFileValues(registry, SHELL_FOLDERS, REGISTRY_NAMES[name], false)[0] ?? null;
}

let shellFolders: string | undefined;

/** What the system says, or null. */
function systemFolder(name: PlaceName, home: string): string | null {
  if (process.platform === 'linux') return xdgFolder(name, home);
  if (process.platform !== 'win32') return null;
  shellFolders ??= exportKey(SHELL_FOLDERS);
  return windowsFolder(name, shellFolders);
}

export function folderNamed(name: PlaceName): string {
  const home = os.homedir();
  return systemFolder(name, home) ?? path.join(home, FOLDERS[name]);
}

export function applicationData(): string {
  const home = os.homedir();
  if (process.platform === 'win32') return process.env['APPDATA'] ?? path.join(home, 'AppData', 'Roaming');
  if (process.platform === 'darwin') return path.join(home, 'Library', 'Application Support');
  return process.env['XDG_CONFIG_HOME'] || path.join(home, '.config');
}

/** The program and its first arguments. Explorer would treat a URL with a query as a folder. */
function openerOf(target: string): readonly string[] {
  if (process.platform === 'darwin') return ['open'];
  if (process.platform !== 'win32') return ['xdg-open'];
  return /^https?:/i.test(target) ? ['rundll32.exe', 'url.dll,FileProtocolHandler'] : ['explorer.exe'];
}

/** Exit codes of `xdg-open` if no program was found for the target, or it failed. */
const NOT_OPENED: readonly unknown[] = [2, 3, 4];

/**
 * Opens a folder or a web address with the system. `target` is passed as one argument, never through a shell.
 */
export function openWithSystem(target: string, failed: () => void = () => {}): void {
  const [program = '', ...before] = openerOf(target);
  const child = spawn(program, [...before, target], { stdio: 'ignore', detached: true });
  child.on('error', (error) => {
    console.warn(`[shell] ${target} could not be opened: ${error.message}`);
    failed();
  });
  child.on('exit', (code) => {
    if (program === 'xdg-open' && NOT_OPENED.includes(code)) failed();
  });
  child.unref();
}
