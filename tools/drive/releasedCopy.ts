/** Real releases behind a plain file server, and the Linux download as a player runs it, with a home of its own. */

import { type ChildProcess, execFileSync, spawn } from 'node:child_process';
import {
  cpSync,
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  realpathSync,
  rmSync,
  statSync,
  writeFileSync,
} from 'node:fs';
import os from 'node:os';
import path from 'node:path';
import { type CopiesState, readCopies } from '../../app/updates/copies';
import { sha256 } from '../../app/updates/gameFormat';
import { writeOwnRuntime, writeStarter } from '../release/archives';
import { buildRelease, versionFolder } from '../release/build';
import { publish } from '../release/publish';
import { FileServer, folderFiles } from '../release/service';
import { pause, until } from './app';

/** Changes the built application of a release: it gets the folder of `build/shell`. */
export type Change = (shell: string) => void;

export class ReleaseSite {
  readonly folder = mkdtempSync(path.join(os.tmpdir(), 'corvel-site-'));
  readonly server = new FileServer(() => null);

  static async open(): Promise<ReleaseSite> {
    const site = new ReleaseSite();
    await site.server.listen();
    return site;
  }

  /** Makes a release and uploads it. */
  async release(version: string, change: Change = () => {}): Promise<void> {
    const built = path.join(this.folder, 'built');
    rmSync(built, { recursive: true, force: true });
    for (const part of ['shell', 'dist']) {
      // Builds are behind links.
      cpSync(realpathSync(path.join('build', part)), path.join(built, part), { recursive: true });
    }
    // Each release changes the application, not only the game.
    writeFileSync(path.join(built, 'shell', 'release.txt'), version);
    change(path.join(built, 'shell'));
    const out = this.out(version);
    const service = this.server.origin;
    const facts = buildRelease(built, { version, service, out });
    const uploads = versionFolder(out, version);
    writeOwnRuntime({ ...facts, out, uploads, build: '' });
    await publish({ out, version, service, notes: [] });
    this.server.find = folderFiles(path.join(out, 'upload'));
  }

  private out(version: string): string {
    return path.join(this.folder, version);
  }

  /** The released application. */
  appOf(version: string): string {
    return path.join(this.out(version), 'app');
  }

  /** The file that a player downloads. */
  async download(version: string): Promise<string> {
    const content = path.join(this.folder, `download-${version}`);
    cpSync(this.appOf(version), path.join(content, 'app'), { recursive: true });
    cpSync(process.execPath, path.join(content, 'node'));
    const archive = `${content}.tar.gz`;
    execFileSync('tar', ['-I', 'gzip -1', '-cf', archive, '-C', content, '.']);
    return writeStarter({ uploads: content, version, build: '0000abcd' }, archive);
  }
}

function namesIn(folder: string): string[] {
  const entries = readdirSync(folder, { recursive: true, withFileTypes: true });
  return entries.filter((entry) => entry.isFile()).map((entry) => path.join(entry.parentPath, entry.name));
}

/** Digests by path. */
export function filesOf(folder: string): Record<string, string> {
  const files = namesIn(folder).sort();
  return Object.fromEntries(files.map((file) => [path.relative(folder, file), sha256(readFileSync(file))]));
}

/** Changes if any file of the folder is written, replaced or deleted. */
export function stampsOf(folder: string): string[] {
  return namesIn(folder)
    .sort()
    .map((file) => {
      const { ino, mtimeMs, size } = statSync(file);
      return `${file} ${ino} ${mtimeMs} ${size}`;
    });
}

export class Player {
  readonly home: string;
  private readonly starter: string;
  private readonly started: ChildProcess[] = [];

  /** `home` is a new folder, or an empty one on another disk. */
  constructor(starter: string, home = mkdtempSync(path.join(os.tmpdir(), 'corvel-player-'))) {
    this.starter = starter;
    this.home = home;
    mkdirSync(path.join(home, 'tmp'), { recursive: true });
    mkdirSync(this.storageRoot, { recursive: true });
    const settings = { kelth2InGame: true, launcherSeen: true };
    writeFileSync(path.join(this.storageRoot, 'config.json'), JSON.stringify(settings));
  }

  get storageRoot(): string {
    return path.join(this.home, 'config', 'Corvelline Web');
  }

  /** The folder of all copies that are not the download itself. */
  get copies(): string {
    return path.join(this.home, 'data', 'cvo-zuvuvu');
  }

  get state(): CopiesState {
    return readCopies(this.copies);
  }

  start(args: readonly string[] = []): ChildProcess {
    const { home } = this;
    const child = spawn(this.starter, args, {
      stdio: ['ignore', 'inherit', 'inherit'],
      env: {
        PATH: process.env['PATH'],
        HOME: home,
        TMPDIR: path.join(home, 'tmp'),
        XDG_CONFIG_HOME: path.join(home, 'config'),
        XDG_DATA_HOME: path.join(home, 'data'),
        CORVEL_HEADLESS: '1',
      },
    });
    this.started.push(child);
    return child;
  }

  /** Command lines of this player's processes by id: the game's and its browsers'. */
  processes(): Map<number, string> {
    const lines = execFileSync('ps', ['-eo', 'pid,args', '-ww'], { encoding: 'utf8' }).split('\n');
    const own = lines.filter((line) => line.includes(this.home) && !line.includes('<defunct>'));
    return new Map(own.map((line) => [Number.parseInt(line, 10), line.trim().replace(/^\d+ /, '')]));
  }

  /** The version whose window is open. */
  async window(seconds = 60): Promise<string> {
    return until('a window', () => this.openWindow(), seconds);
  }

  private openWindow(): string | undefined {
    const commands = [...this.processes().values()];
    // A renderer of its browser exists once it shows a page.
    if (!commands.some((command) => command.includes('--type=renderer'))) return undefined;
    const main = commands.filter((command) => command.includes('app/main.mjs'));
    return main.length === 1 ? /\/v?(\d+\.\d+\.\d+)-[^/]*\/app\/main\.mjs/.exec(main[0]!)?.[1] : undefined;
  }

  /** Waits until a version is known not to start. */
  async failure(seconds = 60): Promise<void> {
    await until('the failure', () => this.state.failed.length > 0 || undefined, seconds);
  }

  async update(version: string, seconds = 60): Promise<void> {
    const proved = () => this.state.copies.some((copy) => copy.version === version && copy.proved);
    await until(`v${version} to run`, () => proved() || undefined, seconds);
  }

  /** Ends everything at once, as a power cut would. */
  async kill(): Promise<void> {
    // The starter's own script has no path of this player in its command line.
    for (const child of this.started.splice(0)) child.kill('SIGKILL');
    for (const pid of this.processes().keys()) end(pid, 'SIGKILL');
    await until('the end', () => this.processes().size === 0 || undefined);
  }

  /** Quits as a player does. */
  async quit(): Promise<void> {
    for (const [pid, command] of this.processes()) if (command.includes('app/main.mjs')) end(pid, 'SIGTERM');
    await until('the end', () => this.processes().size === 0 || undefined, 30);
    await pause(50);
  }
}

function end(pid: number, signal: NodeJS.Signals): void {
  try {
    process.kill(pid, signal);
  } catch {
    // It has ended already.
  }
}

/** Kills an update after some milliseconds. The next start must open a window and finish the update. */
export async function surviveKill(player: Player, afterMs: number, version: string): Promise<void> {
  player.start();
  await pause(afterMs);
  await player.kill();
  player.start();
  await player.window();
  await player.update(version);
}
