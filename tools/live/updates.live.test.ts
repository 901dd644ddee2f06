/** A released copy, and a release service with newer versions. */

import { mkdtempSync, readFileSync } from 'node:fs';
import os from 'node:os';
import path from 'node:path';
import { afterAll, afterEach, beforeAll, expect, test } from 'vitest';
import { GAME_ENTRY, GAME_PACK } from '../../app/updates/gameFormat';
import { App, type AppStart, press, until, value } from '../drive/app';
import { type Release, ReleaseServer } from '../drive/releaseServer';
import { removeFolder } from '../drive/removeFolder';
import { buildRelease } from '../release/build';
import { filesIn, packFiles } from '../release/pack';

const PROVINCE = path.resolve('build/province');
const folder = mkdtempSync(path.join(os.tmpdir(), 'corvel-copy-'));
const copy = path.join(folder, 'release', 'app');
const server = new ReleaseServer();

/** The installed pages with a different entry page, and no other change. */
function releaseOf(version: string, entry: (html: string) => string): Release {
  const { shell } = JSON.parse(readFileSync(path.join(copy, 'game-seed.json'), 'utf8')) as { shell: string };
  const pages = filesIn(path.join(copy, 'dist'));
  const html = entry(Buffer.from(pages.get(GAME_ENTRY) ?? []).toString('utf8'));
  pages.set(GAME_ENTRY, Buffer.from(html));
  const { manifest, pack } = packFiles(pages, { version, shell });
  const files = new Map([
    [GAME_PACK.manifest, manifest],
    [GAME_PACK.pack, pack],
  ]);
  return { version, files };
}
const marked = (version: string) =>
  releaseOf(version, (html) => html.replace('<head>', `<head><meta name="release" content="${version}">`));
const RELEASE = 'document.querySelector("meta[name=release]")?.content ?? "installed"';

beforeAll(async () => {
  buildRelease('build', { version: '0.1.0', out: path.join(folder, 'release') });
  await server.listen();
});
afterAll(() => {
  server.close();
  removeFolder(folder);
});

const open: App[] = [];
async function start(options: AppStart = {}): Promise<App> {
  const env = { CORVEL_RELEASE_SERVICE: server.origin };
  const app = await App.start({ copy, env, dataFolder: PROVINCE, ...options });
  open.push(app);
  return app;
}
async function close(app: App): Promise<void> {
  open.splice(open.indexOf(app), 1);
  await app.close();
}
afterEach(async () => {
  for (const app of open.splice(0)) await app.close();
});

const stateOf = (root: string) =>
  JSON.parse(readFileSync(path.join(root, 'Game', 'state.json'), 'utf8')) as Record<string, unknown>;

test('the launcher downloads only what has changed, and Play starts the new version', async () => {
  const release = marked('0.2.0');
  server.releases = [release];
  const app = await start();
  const launcher = await app.window('launcher');
  const ready = `!document.querySelector('#play').disabled && document.body.textContent.includes('v0.2.0')`;
  await until('the new version', async () => (await value<boolean>(launcher.page, ready)) || undefined);
  expect(server.sent).toBeLessThan((release.files.get(GAME_PACK.pack)?.length ?? 0) / 5);

  await press(launcher.page, 'Enter');
  const game = await app.window('game');
  await app.loaded(game);
  expect(await value(game.page, RELEASE)).toBe('0.2.0');
  await until('the end of its trial', () => stateOf(app.storageRoot)['trial'] === false || undefined);
  expect(stateOf(app.storageRoot)).toMatchObject({ current: '0.2.0', previous: null });
});

test('a version that does not start is rolled back at the next start', { timeout: 120_000 }, async () => {
  server.releases = [];
  const storageRoot = mkdtempSync(path.join(os.tmpdir(), 'corvel-trial-'));
  const app = await start({ play: true, storageRoot });
  const game = await app.window('game');
  await app.loaded(game);
  const choose = async (label: string) => {
    const items = () => app.shell?.updates.menuItems() ?? [];
    const item = await until(label, () => items().find((one) => 'label' in one && one.label === label));
    if ('click' in item) item.click(game);
  };
  const sees = (what: string, text: string) =>
    until(what, async () => {
      const seen = await value<string>(game.page, 'document.body.textContent').catch(() => '');
      return seen.includes(text) || undefined;
    });
  server.releases = [releaseOf('0.2.0', () => '<p>Nothing comes of this.')];
  await choose('Check for Updates...');
  await sees('the line about it', 'Version 0.2.0 is ready');
  await choose('Restart to Update (v0.2.0)');
  await sees('the new page', 'Nothing comes of this.');
  await close(app);

  const next = await start({ play: true, storageRoot });
  const again = await next.window('game');
  await next.loaded(again);
  expect(await value(again.page, RELEASE)).toBe('installed');
  expect(stateOf(storageRoot)).toMatchObject({ current: null, failed: [expect.any(String)] });
  await close(next);
  removeFolder(storageRoot);
});
