// The licences of all packages in the game and its shell. Every copy must include them.
import { readdirSync, readFileSync } from 'node:fs';
import path from 'node:path';
import { root } from './steps.mjs';

/** Build tools: listed in `dependencies`, but not shipped. */
const BUILDERS = ['vite'];

/** The packages in `dependencies`, and all that they depend on. */
export function shippedPackages() {
  const { packages } = JSON.parse(readFileSync(path.join(root, 'package-lock.json'), 'utf8'));
  const shipped = new Set(Object.keys(packages[''].dependencies).filter((name) => !BUILDERS.includes(name)));
  // This loop also visits what it adds.
  for (const name of shipped)
    for (const needed of Object.keys(packages[`node_modules/${name}`].dependencies ?? {}))
      shipped.add(needed);
  return [...shipped].sort();
}

export function notices() {
  const parts = shippedPackages().map((name) => {
    const folder = path.join(root, 'node_modules', name);
    const file = readdirSync(folder).find((entry) => /^licen[cs]e/i.test(entry));
    if (!file) throw new Error(`The package ${name} has no licence file.`);
    return `${name}\n\n${readFileSync(path.join(folder, file), 'utf8').trim()}\n`;
  });
  return ['This game contains the following packages.\n', ...parts].join(`\n${'-'.repeat(80)}\n\n`);
}
