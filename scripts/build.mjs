// Builds the game's pages into build/dist and the desktop shell into build/shell.
import { createHash } from 'node:crypto';
import {
  copyFileSync,
  readdirSync,
  readFileSync,
  renameSync,
  rmSync,
  statSync,
  symlinkSync,
  writeFileSync,
} from 'node:fs';
import path from 'node:path';
import { pathToFileURL } from 'node:url';
import { notices } from './notices.mjs';
import { buildTool } from './run.mjs';
import { hashOfFiles, root, run, runIfChanged } from './steps.mjs';

const COMMON = ['package.json', 'package-lock.json', 'vite.config.ts'];
const BUILD = path.join(root, 'build');
const DAY_MS = 86_400_000;

/**
 * Builds into a new folder and lets the link `build/NAME` point to it. A running game goes on with the folder that it
 * started from, which is deleted at a build on another day.
 */
async function buildLinked(name, build) {
  const folder = `${name}-${Date.now().toString(36)}`;
  await build(path.join(BUILD, folder));
  const link = path.join(BUILD, name);
  const next = `${link}.next`;
  rmSync(next, { force: true });
  symlinkSync(folder, next, 'junction');
  try {
    renameSync(next, link);
  } catch {
    // Windows does not replace links, and nobody replaces a folder of an earlier version.
    rmSync(link, { recursive: true, force: true });
    renameSync(next, link);
  }
  for (const other of readdirSync(BUILD)) {
    const place = path.join(BUILD, other);
    const isOld =
      other.startsWith(`${name}-`) && other !== folder && Date.now() - statSync(place).mtimeMs > DAY_MS;
    if (isOld) rmSync(place, { recursive: true, force: true });
  }
}

export function buildSite() {
  return runIfChanged('site', hashOfFiles([...COMMON, 'src', 'data', 'play']), async () => {
    console.error('Building the game.');
    const { build } = await import('vite');
    await buildLinked('dist', async (outDir) => {
      await build({ root, logLevel: 'warn', build: { outDir } });
      writeFileSync(path.join(outDir, 'licences.txt'), notices());
    });
  });
}

const settings = (outDir, options) => ({
  root,
  configFile: false,
  logLevel: 'warn',
  base: './',
  build: { target: 'es2023', minify: false, emptyOutDir: false, assetsInlineLimit: 1e6, ...options, outDir },
});

export function buildShell() {
  return runIfChanged(
    'shell',
    hashOfFiles([...COMMON, 'app', 'data/shell', 'src/core', 'src/text', 'src/ui/menu', 'src/ui/parts/pad']),
    () => buildLinked('shell', buildShellInto),
  );
}

async function buildShellInto(folder) {
  const { build } = await import('vite');
  const modules = {
    application: 'app/main/main.ts',
    kelth2Probe: 'app/lib/kelth2Probe.ts',
    useSample: 'app/main/useSample.ts',
    folderReader: 'app/runtime/browser/folderReader.ts',
    updaterProcess: 'app/updates/updaterProcess.ts',
  };
  await build({
    ...settings(folder, {
      ssr: true,
      target: 'node20',
      sourcemap: true,
      rolldownOptions: {
        input: modules,
        output: { entryFileNames: '[name].mjs', chunkFileNames: '[name]-[hash].mjs' },
      },
    }),
    ssr: { noExternal: true },
  });
  // A single file, so that it works if others are missing.
  await build({
    ...settings(folder, {
      ssr: true,
      target: 'node20',
      rolldownOptions: {
        input: { main: 'app/main/starter.ts' },
        output: { entryFileNames: '[name].mjs' },
      },
    }),
    ssr: { noExternal: true },
  });
  // Injected into pages before their own scripts, so each must be a single file without imports.
  const scripts = {
    game: 'app/bridge/game.ts',
    launcher: 'app/bridge/launcher.ts',
    overlay: 'app/runtime/browser/overlay/page.ts',
  };
  for (const [name, input] of Object.entries(scripts)) {
    const output = { format: 'iife', entryFileNames: `${name}.js` };
    await build(settings(path.join(folder, 'page'), { rolldownOptions: { input, output } }));
  }
  await build({
    ...settings(path.join(folder, 'launcher'), {
      // The page's content security policy allows data: URLs for fonts only, so images must stay files.
      assetsInlineLimit: 0,
      rolldownOptions: {
        input: { launcher: 'app/launcher/index.html', menuPad: 'src/ui/parts/pad/menuPad.ts' },
        output: {
          entryFileNames: '[name].js',
          chunkFileNames: '[name].js',
          assetFileNames: '[name][extname]',
        },
      },
    }),
    root: path.join(root, 'app', 'launcher'),
  });
  copyFileSync(path.join(root, 'package.json'), path.join(folder, 'package.json'));
  copyFileSync(path.join(root, 'app', 'news.json'), path.join(folder, 'news.json'));
}

export async function buildAll() {
  await buildSite();
  await buildShell();
}

/** Hash of a built program without its inline source maps, which change with every comment. */
function hashOfProgram(program) {
  const folder = path.dirname(program);
  const hash = createHash('sha1');
  for (const file of readdirSync(folder).sort()) {
    hash.update(readFileSync(path.join(folder, file), 'utf8').replace(/^\/\/# sourceMappingURL.*$/gm, ''));
  }
  return hash.digest('hex');
}

/**
 * Writes the sample province, a complete data folder, to build/province. That takes minutes, so it is skipped if the
 * program that writes it has not changed. `progress` gets the finished fraction.
 */
export async function writeProvince(progress = () => {}) {
  const sources = hashOfFiles(['package-lock.json', 'tools/province', 'src', 'data']);
  await runIfChanged('province-program', sources, async () => {
    const program = await buildTool('tools/province/main.ts');
    await runIfChanged('province', hashOfProgram(program), () => {
      console.error('Painting the sample province. This takes a while, once.');
      return run(process.execPath, ['--enable-source-maps', program, '--out', 'build/province'], {
        started: (child) => child.on('message', progress),
      });
    });
  });
}

if (import.meta.url === pathToFileURL(process.argv[1]).href) await buildAll();
