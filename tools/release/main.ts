/** npm run release: makes a release of this state of the game, or serves one to copies on this machine. */

import { existsSync, readFileSync } from 'node:fs';
import path from 'node:path';
import { parseArgs } from 'node:util';
import { deltaOf, GAME_FILES, parseManifestFile } from '../../app/lib/gameChannel';
import { cachedNews } from '../../app/lib/releaseNews';
import { releaseServiceAt } from '../../app/lib/updateCheck';
import { buildRelease } from './build';
import { ReleaseServer } from './service';

const { values, positionals } = parseArgs({
  allowPositionals: true,
  options: {
    version: { type: 'string' },
    update: { type: 'string' },
    service: { type: 'string' },
    out: { type: 'string', default: path.join('build', 'release') },
    previous: { type: 'string' },
    port: { type: 'string', default: '4180' },
    speed: { type: 'string' },
  },
});

const manifestIn = (folder: string) =>
  parseManifestFile(readFileSync(path.join(folder, GAME_FILES.manifest)));
const megabytes = (bytes: number) => `${(bytes / 1e6).toFixed(2)} MB`;

function make(): void {
  const { version: own } = JSON.parse(readFileSync('package.json', 'utf8')) as { version: string };
  const { version = own, update, service, out, previous } = values;
  if (service && !releaseServiceAt(service)) throw new Error(`"${service}" is no https address.`);
  // Read first: the new release may take its place.
  const before = previous ? manifestIn(previous) : null;
  buildRelease('build', { version, out, ...(update ? { update } : {}), ...(service ? { service } : {}) });
  const made = manifestIn(out);
  console.log(`v${version} lies in ${out}: ${made.files.length} files, ${megabytes(made.pack.size)} packed.`);
  if (!before) return;
  const { files, bytes, share } = deltaOf(before, made);
  const percent = (share * 100).toFixed(1);
  console.log(`A player on v${before.version} fetches ${files} files, ${megabytes(bytes)} (${percent} %).`);
}

async function serve(): Promise<void> {
  const server = new ReleaseServer();
  const files = new Map(
    [GAME_FILES.manifest, GAME_FILES.pack].map((name) => [name, readFileSync(path.join(values.out, name))]),
  );
  const { version, update } = manifestIn(values.out);
  const news = path.join('app', 'news.json');
  const notes = existsSync(news) ? cachedNews(JSON.parse(readFileSync(news, 'utf8'))) : [];
  const body = (notes.find((item) => item.version === version) ?? notes[0])?.text ?? '';
  server.releases = [{ version, body, files, ...(update ? { name: `Update ${update}` } : {}) }];
  const bytesPerSecond = Number(values.speed) || 0;
  server.trouble = (asked) => (bytesPerSecond && asked.endsWith('.pack') ? { bytesPerSecond } : undefined);
  console.log(`v${version} is served at ${await server.listen(Number(values.port))}`);
}

if (positionals[0] === 'serve') await serve();
else make();
