// Bundles a module into one script that a benchmark evaluates in a page.
import path from 'node:path';
import { root } from './steps.mjs';

/** Writes `folder/page.js`, which sets a global variable `name` to the module's exports. */
export async function buildPageScript(entry, name, folder, alias = {}) {
  const { build } = await import('vite');
  await build({
    root,
    configFile: false,
    logLevel: 'warn',
    resolve: { alias },
    build: {
      outDir: folder,
      emptyOutDir: false,
      copyPublicDir: false,
      minify: false,
      lib: { entry: path.join(root, entry), formats: ['iife'], name, fileName: () => 'page.js' },
    },
  });
}
