// Checks that every link, file and name in the documents exists, and every page of docs that the code mentions.
import { existsSync, readdirSync, readFileSync } from 'node:fs';
import path from 'node:path';

const pages = ['README.md', 'CONTRIBUTING.md', 'src/ui/parts/README.md'];
for (const name of readdirSync('docs')) if (name.endsWith('.md')) pages.push(`docs/${name}`);

const files = ['src', 'app', 'service', 'tools', 'scripts', 'data'].flatMap((top) =>
  readdirSync(top, { recursive: true })
    .map((name) => `${top}/${name.replaceAll(path.sep, '/')}`)
    .filter((name) => !name.includes('node_modules')),
);
/** Also without extensions and leading folders: documents write `land/ground/ground`. */
const endings = new Set();
for (const file of files) {
  // For `src/land/ground.test.ts` the forms end in `ground.test.ts`, `ground.test` and `ground`.
  // The loop adds each of them from every slash on: `src/land/ground`, `land/ground`, `ground`.
  // With no slash left, indexOf gives -1, the sum is 0, and `|| -1` ends the loop.
  for (const form of [file, file.replace(/\.\w+$/, ''), file.replace(/(\.test)?\.\w+$/, '')])
    for (let at = 0; at >= 0; at = form.indexOf('/', at) + 1 || -1) endings.add(form.slice(at));
}
const sources = files
  .filter((name) => /\.(tsx?|mjs|csv)$/.test(name))
  .map((name) => [name, readFileSync(name, 'utf8')]);
const words = new Set(sources.flatMap(([, text]) => text.match(/\w+/g) ?? []));

const faults = [];
for (const page of pages) {
  // Code blocks go first: their fences would upset the pairing of single backticks below.
  const text = readFileSync(page, 'utf8').replace(/```[\s\S]*?```/g, '');
  const named = (what) => faults.push(`${page} names ${what}, which does not exist`);
  // Skips web addresses and links within the page, and cuts an anchor off the rest. Links count
  // from the folder of their page.
  for (const [, link] of text.matchAll(/\]\((?!https?:)([^)#]+)/g))
    if (!existsSync(path.join(path.dirname(page), link))) named(link);
  for (const [, name] of text.matchAll(/`([^`\n]+)`/g)) {
    // Only what looks like a path is looked up as one. `build/` is exempt, as its files are
    // generated.
    if (/^[a-z]\w*(\/[\w.-]*[a-z][\w.-]*)+$/i.test(name) && !name.startsWith('build/')) {
      if (!endings.has(name)) named(name);
    } else if (/^[a-z]+[A-Z]\w*(\(.*\))?$/.test(name)) {
      // Names in camel case may stand with arguments: `isRead(key)` is looked up as `isRead`.
      if (!words.has(name.replace(/\(.*/, '')) && !endings.has(name)) named(name);
    }
  }
}
for (const [file, text] of sources) {
  for (const [page] of text.matchAll(/\bdocs\/[\w-]+\.md/g))
    if (!existsSync(page)) faults.push(`${file} names ${page}, which does not exist`);
}
for (const fault of faults) console.error(fault);
if (faults.length > 0) process.exit(1);
