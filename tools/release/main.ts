/** `npm run release`: builds a release from the current sources, or serves one to copies on this machine. */

import { createHash, createPrivateKey, generateKeyPairSync, type KeyObject } from 'node:crypto';
import { existsSync, readFileSync, writeFileSync } from 'node:fs';
import path from 'node:path';
import { parseArgs } from 'node:util';
import { GAME_FILES, parseManifestFile } from '../../app/updates/gameFormat';
import { deltaOf } from '../../app/updates/gamePlan';
import { cachedNews } from '../../app/updates/patchNotes';
import { DOWNLOAD_FILES, releaseServiceAt } from '../../app/updates/releaseFiles';
import { release } from '../../scripts/commands.mjs';
import { writeArchives } from './archives';
import { buildRelease } from './build';
import { ReleaseServer } from './service';

const { values, positionals } = parseArgs({ ...release, allowPositionals: true });

const manifestIn = (folder: string) =>
  parseManifestFile(readFileSync(path.join(folder, GAME_FILES.manifest)));
const megabytes = (bytes: number) => `${(bytes / 1e6).toFixed(2)} MB`;

/** Reads the signing key, or creates it if the file does not exist. */
function readKey(file: string): KeyObject {
  if (!existsSync(file)) {
    const { privateKey } = generateKeyPairSync('ed25519');
    writeFileSync(file, privateKey.export({ format: 'pem', type: 'pkcs8' }), { mode: 0o600 });
    console.log(`${file} is a new key. Keep it: only who has it can bring updates to these copies.`);
  }
  return createPrivateKey(readFileSync(file));
}

async function make(): Promise<void> {
  const { version: own } = JSON.parse(readFileSync('package.json', 'utf8')) as { version: string };
  const { version = own, update, service, out, previous } = values;
  if (service && !releaseServiceAt(service)) throw new Error(`"${service}" is no https address.`);
  // Read it first: the new release may overwrite that folder.
  const before = previous ? manifestIn(previous) : null;
  buildRelease('build', {
    version,
    out,
    province: path.join('build', 'province'),
    ...(update ? { update } : {}),
    ...(service ? { service } : {}),
    ...(values.key ? { key: readKey(values.key) } : {}),
  });
  const made = manifestIn(out);
  console.log(`v${version} lies in ${out}: ${made.files.length} files, ${megabytes(made.pack.size)} packed.`);
  if (!values.quick) {
    const build = createHash('sha256').update(readFileSync(path.join(out, GAME_FILES.manifest)));
    const files = await writeArchives({ out, version, build: build.digest('hex').slice(0, 8) });
    for (const [name, size] of files) console.log(`${megabytes(size).padStart(10)}  ${name}`);
  }
  if (!before) return;
  const { files, bytes, share } = deltaOf(before, made);
  const percent = (share * 100).toFixed(1);
  console.log(`A player on v${before.version} fetches ${files} files, ${megabytes(bytes)} (${percent} %).`);
}

async function serve(): Promise<void> {
  const server = new ReleaseServer();
  const names = [...Object.values(GAME_FILES), ...Object.values(DOWNLOAD_FILES)];
  const made = names.filter((name) => existsSync(path.join(values.out, name)));
  const files = new Map(made.map((name) => [name, readFileSync(path.join(values.out, name))]));
  const { version, update } = manifestIn(values.out);
  const news = path.join('app', 'news.json');
  const notes = existsSync(news) ? cachedNews(JSON.parse(readFileSync(news, 'utf8'))) : [];
  const body = (notes.find((item) => item.version === version) ?? notes[0])?.text ?? '';
  server.releases = [{ version, body, files, ...(update ? { name: `Update ${update}` } : {}) }];
  const bytesPerSecond = Number(values.speed) || 0;
  server.faultsFor = (asked) => (bytesPerSecond && asked.endsWith('.pack') ? { bytesPerSecond } : undefined);
  console.log(`v${version} is served at ${await server.listen(Number(values.port))}`);
}

if (positionals[0] === 'serve') await serve();
else await make();
