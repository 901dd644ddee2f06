/** Builds the files that players download: one per system, each complete with its runtime; and packs the runtimes. */

import { spawn } from 'node:child_process';
import { createReadStream, createWriteStream, readdirSync, readFileSync } from 'node:fs';
import { chmod, copyFile, cp, link, mkdir, readFile, rm, writeFile } from 'node:fs/promises';
import path from 'node:path';
import { pipeline } from 'node:stream/promises';
import { RUNTIME_PACKS } from '../../app/updates/gameFormat';
import { DOWNLOAD_FILES } from '../../app/updates/releaseFiles';
import { writePack } from './build';
import { packFiles, type ReleaseFacts } from './pack';
import { runtimeFor, type System } from './runtimes';

const STARTERS = path.join('tools', 'release', 'starters');
export const HOW_TO = 'How to start.txt';

interface Release extends ReleaseFacts {
  /** The folder with the application in `app`. Other folders are made in it, and deleted. */
  readonly out: string;
  /** The folder for the downloads. */
  readonly uploads: string;
  /** Identifies this build, so that files unpacked by another build are not reused. */
  readonly build: string;
}

function run(program: string, args: readonly string[], cwd?: string): Promise<void> {
  return new Promise((resolve, reject) => {
    const child = spawn(program, args, { stdio: ['ignore', 'ignore', 'inherit'], ...(cwd ? { cwd } : {}) });
    child.on('error', () =>
      reject(new Error(`${program} is needed to make this file, and is not installed.`)),
    );
    child.on('close', (code) =>
      code === 0 ? resolve() : reject(new Error(`${program} ended with ${code}`)),
    );
  });
}

/** Copies the game and its runtime into one folder. */
async function copyWithRuntime({ out }: Release, system: System): Promise<string> {
  const folder = path.join(out, `.${system}`);
  await mkdir(folder, { recursive: true });
  await cp(path.join(out, 'app'), path.join(folder, 'app'), { recursive: true });
  const runtime = runtimeFor(system);
  const program = path.join(folder, path.basename(runtime));
  await copyFile(runtime, program);
  await chmod(program, 0o755);
  const ofPackages = await readFile(path.join(out, 'app', 'dist', 'licences.txt'), 'utf8');
  // The licence is the same for all systems, but not every package includes it.
  const ofNode = await readFile(path.join(path.dirname(runtimeFor('linux')), '..', 'LICENSE'), 'utf8');
  await writeFile(path.join(folder, 'licence.txt'), `${ofPackages}\n${'-'.repeat(80)}\n\n${ofNode}`);
  return folder;
}

/** Packs what lies beside the application, which is the same in most releases. */
export function writeRuntimePack(release: Release, platform: string, folder: string): void {
  const names = RUNTIME_PACKS[platform];
  if (!names) throw new Error(`There is no pack for "${platform}".`);
  const beside = readdirSync(folder, { withFileTypes: true }).filter((entry) => entry.isFile());
  const files = new Map(beside.map(({ name }) => [name, readFileSync(path.join(folder, name))]));
  writePack(release.uploads, names, packFiles(files, release, names));
}

/** Only for this machine, and with the Node.js that runs now: quick to make, to try an update. */
export function writeOwnRuntime(release: Release): void {
  const names = RUNTIME_PACKS[process.platform];
  if (!names) return;
  const files = new Map([
    [names.entry, readFileSync(process.execPath)],
    ['licence.txt', readFileSync(path.join(release.out, 'app', 'dist', 'licences.txt'))],
  ]);
  writePack(release.uploads, names, packFiles(files, release, names));
}

/** Reproducible: the same files give the same bytes. */
async function packed(folder: string): Promise<string> {
  const archive = `${folder}.tar.gz`;
  const plain = ['--sort=name', '--mtime=@0', '--owner=0', '--group=0', '--numeric-owner'];
  await run('tar', [...plain, '-I', 'gzip -9n', '-cf', path.resolve(archive), '-C', folder, '.']);
  return archive;
}

/** Leaves `@START@` for the caller, who appends an archive. */
async function startScript({ version, build }: Starter): Promise<string> {
  const script = await readFile(path.join(STARTERS, 'play.sh'), 'utf8');
  return script.replace('@RELEASE@', `${version}-${build}`);
}

type Starter = Pick<Release, 'version' | 'build' | 'uploads'>;

/** Writes a shell script with the archive appended, which unpacks itself and starts. */
export async function writeStarter(release: Starter, archive: string): Promise<string> {
  const draft = await startScript(release);
  // Padded to the placeholder's length, so that the offset stays correct.
  const start = String(draft.length + 1).padStart('@START@'.length, '0');
  const file = path.join(release.uploads, DOWNLOAD_FILES.linux);
  await writeFile(file, draft.replace('@START@', start), { mode: 0o755 });
  await pipeline(createReadStream(archive), createWriteStream(file, { flags: 'a' }));
  return file;
}

async function forLinux(release: Release): Promise<void> {
  const folder = await copyWithRuntime(release, 'linux');
  writeRuntimePack(release, 'linux', folder);
  await writeStarter(release, await packed(folder));
}

/** A disk image that contains the application. */
async function forMac(release: Release): Promise<void> {
  const folder = await copyWithRuntime(release, 'mac');
  writeRuntimePack(release, 'darwin', folder);
  const archive = await packed(folder);
  const image = path.join(release.out, '.image');
  const contents = path.join(image, 'CVO Zuvuvu.app', 'Contents');
  for (const folder of ['MacOS', 'Resources']) await mkdir(path.join(contents, folder), { recursive: true });
  const plist = await readFile(path.join(STARTERS, 'Info.plist'), 'utf8');
  await writeFile(path.join(contents, 'Info.plist'), plist.replace('@VERSION@', release.version));
  const script = await startScript(release);
  await writeFile(path.join(contents, 'MacOS', 'play'), script, { mode: 0o755 });
  await link(archive, path.join(contents, 'Resources', 'game.tar.gz'));
  await copyFile(path.join(STARTERS, HOW_TO), path.join(image, HOW_TO));
  const options = ['-quiet', '-V', 'CVO Zuvuvu', '-D', '-R', '-apple', '-no-pad'];
  await run('genisoimage', [...options, '-o', path.join(release.uploads, DOWNLOAD_FILES.mac), image]);
}

/** An installer and a self-extracting program. */
async function forWindows(release: Release): Promise<void> {
  const folder = path.resolve(await copyWithRuntime(release, 'windows'));
  const make = (kind: string, file: string) => {
    const facts = { KIND: kind, OUT: file, FOLDER: folder, VERSION: release.version };
    const all = { ...facts, RELEASE: `${release.version}-${release.build}` };
    const settings = Object.entries(all).map(([name, value]) => `-D${name}=${value}`);
    return run('makensis', ['-V1', ...settings, path.resolve(STARTERS, 'windows.nsi')]);
  };
  await make('play', path.join(folder, 'CVO Zuvuvu.exe'));
  writeRuntimePack(release, 'win32', folder);
  const out = path.resolve(release.uploads);
  await Promise.all([
    make('setup', path.join(out, DOWNLOAD_FILES.winSetup)),
    make('portable', path.join(out, DOWNLOAD_FILES.winPortable)),
  ]);
}

export async function writeArchives(release: Release): Promise<void> {
  try {
    await Promise.all([forLinux(release), forMac(release), forWindows(release)]);
  } finally {
    for (const rest of ['.linux', '.linux.tar.gz', '.mac', '.mac.tar.gz', '.windows', '.image']) {
      await rm(path.join(release.out, rest), { recursive: true, force: true });
    }
  }
  await copyFile(path.join(STARTERS, HOW_TO), path.join(release.uploads, HOW_TO));
}
