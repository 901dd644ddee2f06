/** `npm run release`: builds a release from the current sources, serves one on this machine, or checks an uploaded one. */

import { createPrivateKey, generateKeyPairSync, type KeyObject } from 'node:crypto';
import { existsSync, readFileSync, writeFileSync } from 'node:fs';
import path from 'node:path';
import { parseArgs } from 'node:util';
import { APP_PACK, type Manifest, type PackNames, parseManifestFile } from '../../app/updates/gameFormat';
import { deltaOf } from '../../app/updates/gamePlan';
import { cachedNews } from '../../app/updates/patchNotes';
import { releaseServiceAt } from '../../app/updates/releaseFiles';
import { release } from '../../scripts/commands.mjs';
import { writeArchives, writeOwnRuntime } from './archives';
import { buildRelease, publicPart, versionFolder } from './build';
import { checkRelease } from './check';
import { publish } from './publish';
import { FileServer, folderFiles } from './service';

/**
 * Options may stand before or after the command word, because positionals are allowed here. The
 * command is picked from them at the end of the module.
 */
const { values, positionals } = parseArgs({ ...release, allowPositionals: true });

const megabytes = (bytes: number) => `${(bytes / 1e6).toFixed(2)} MB`;

/**
 * Takes the version from the `package.json` inside the folder, so that the caller needs to know
 * nothing but the folder. This is how a previous release is read as well as the one just built.
 */
function manifestIn(out: string, names: PackNames): Manifest {
  const { version } = JSON.parse(readFileSync(path.join(out, 'app', 'package.json'), 'utf8')) as {
    version: string;
  };
  return parseManifestFile(readFileSync(path.join(versionFolder(out, version), names.manifest)), { names });
}

/** The signing key. It is created only on request: after a typing error, all copies would refuse the release. */
function readKey(file: string, create: boolean): KeyObject {
  // An existing key is never overwritten here, since copies that know its public half would refuse
  // what a different key signs.
  if (create) {
    if (existsSync(file)) throw new Error(`${file} exists already: use it without --new-key.`);
    const { privateKey } = generateKeyPairSync('ed25519');
    // Mode 0o600 lets only the owner of the file read or write it.
    writeFileSync(file, privateKey.export({ format: 'pem', type: 'pkcs8' }), { mode: 0o600 });
    console.log(`${file} is a new key. Keep it: only who has it can bring updates to these copies.`);
  } else if (!existsSync(file)) throw new Error(`There is no key ${file}. For a new one add --new-key.`);
  // A new key is also read back from its file, so the release is signed with exactly what was
  // stored.
  return createPrivateKey(readFileSync(file));
}

/**
 * Checks the address and the key before it builds, so a typing error there leaves the previous
 * output untouched. The archives must be written before `publish`, which lists whatever lies in
 * the version's folder.
 */
async function make(): Promise<void> {
  const { version: own } = JSON.parse(readFileSync('package.json', 'utf8')) as { version: string };
  const { version = own, update, service, out, previous, quick } = values;
  if (service && !releaseServiceAt(service)) throw new Error(`"${service}" is no https address.`);
  const key = values.key ? readKey(values.key, values['new-key'] === true) : undefined;
  // Read it first: the new release may overwrite that folder.
  const before = previous ? manifestIn(previous, APP_PACK) : null;
  // Options that are missing or empty are left out entirely instead of being passed as undefined.
  const facts = buildRelease('build', {
    version,
    out,
    province: path.join('build', 'province'),
    ...(update ? { update } : {}),
    ...(service ? { service } : {}),
    ...(key ? { key } : {}),
  });
  // Read back from the disk, so the figures below describe what was really written.
  const made = manifestIn(out, APP_PACK);
  const uploads = versionFolder(out, version);
  const target = { ...facts, out, uploads, build: made.id.slice(0, 8) };
  if (quick) writeOwnRuntime(target);
  else await writeArchives(target);
  console.log(`v${version} lies in ${out}: ${made.files.length} files, ${megabytes(made.pack.size)} packed.`);
  const notes = cachedNews(JSON.parse(readFileSync(path.join('app', 'news.json'), 'utf8')));
  if (service) {
    // Download addresses are made by appending `/releases/...`, so a slash at the end would be
    // doubled.
    await publish({ out, version, update, service: service.replace(/\/+$/, ''), key, notes });
    // The list names the other files. Uploaded last, it does not announce anything that is still
    // on its way.
    console.log(`Upload what is in ${path.join(out, 'upload')} to ${service}, releases.json last.`);
  } else console.log(`The files to download are in ${uploads}.`);
  if (!before) return;
  const { files, bytes, share } = deltaOf(before, made);
  // `share` is a fraction: 0.125 is printed as 12.5 %.
  const percent = (share * 100).toFixed(1);
  console.log(`A player on v${before.version} fetches ${files} files, ${megabytes(bytes)} (${percent} %).`);
}

async function serve(): Promise<void> {
  const server = new FileServer(folderFiles(path.join(values.out, 'upload')));
  // A missing speed or one that is no number becomes 0, which means no limit. Packs alone are
  // slowed, so the list and the manifests still arrive at once.
  const bytesPerSecond = Number(values.speed) || 0;
  server.faultsFor = (asked) => (bytesPerSecond && asked.endsWith('.pack') ? { bytesPerSecond } : undefined);
  console.log(`${values.out} is served at ${await server.listen(Number(values.port))}`);
}

async function check(address: string): Promise<void> {
  // The file holds the private key, but the check gets just the public half, as a copy would have
  // it. Without `--key` it gets null.
  const key = values.key ? publicPart(readKey(values.key, false)) : null;
  const faults = await checkRelease(address, key, console.log);
  for (const fault of faults) console.error(`✘ ${fault}`);
  // Setting the exit code instead of exiting lets the faults be printed completely.
  if (faults.length > 0) process.exitCode = 1;
  else console.log('Copies can update from there.');
}

/**
 * Without a command, or with any other word than these two, a release is built.
 */
const [command, address = ''] = positionals;
if (command === 'serve') await serve();
else if (command === 'check') await check(address);
else await make();
