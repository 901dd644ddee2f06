// Builds one entry of `tools` for Node.js and runs it: node scripts/run.mjs tools/province/main.ts [arguments]
import { spawn } from 'node:child_process';
import path from 'node:path';
import { pathToFileURL } from 'node:url';
import { filesBelow, root } from './steps.mjs';

/** Bundles the entry and every `*.worker.ts` in its folder. Returns the path of the built file. */
export async function buildTool(entry) {
  const { build } = await import('vite');
  const folder = path.dirname(entry);
  const name =
    path
      .relative('tools', folder)
      .replaceAll(path.sep, '-')
      .replace(/^\.\.-/, '') || 'tool';
  const input = { main: path.join(root, entry) };
  for (const file of filesBelow(path.join(root, folder))) {
    if (file.endsWith('.worker.ts')) input[path.basename(file, '.ts')] = path.join(root, folder, file);
  }
  const outDir = path.join(root, 'build', 'tools', name);
  await build({
    root,
    configFile: false,
    logLevel: 'warn',
    ssr: { noExternal: true },
    build: {
      ssr: true,
      outDir,
      emptyOutDir: true,
      target: 'node20',
      minify: false,
      sourcemap: 'inline',
      rolldownOptions: {
        input,
        output: {
          entryFileNames: '[name].mjs',
          // Without hashes and comments, editing a comment does not change the program. Otherwise the province would be
          // written again.
          chunkFileNames: '[name].mjs',
          comments: false,
        },
      },
    },
  });
  return path.join(outDir, 'main.mjs');
}

if (import.meta.url === pathToFileURL(process.argv[1]).href) {
  const [entry, ...args] = process.argv.slice(2);
  const built = await buildTool(entry);
  const child = spawn(process.execPath, ['--enable-source-maps', built, ...args], { stdio: 'inherit' });
  child.on('close', (code) => process.exit(code ?? 1));
}
