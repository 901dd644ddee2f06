// What a fresh clone needs before anything else: packages and a browser. Plain Node.js, no packages.
import { execFileSync } from 'node:child_process';
import { existsSync, readFileSync } from 'node:fs';
import path from 'node:path';
import { root, run } from './steps.mjs';

/** Whether a version such as 22.13.1 is in a range such as `^20.19.0 || >=22.12.0`. */
function isInRange(version, range) {
  return range.split('||').some((part) => {
    const [lowest] = part.match(/\d[\d.]*/);
    const isNewer = version.localeCompare(lowest, 'en', { numeric: true }) >= 0;
    return isNewer && (part.includes('>=') || Number.parseInt(version, 10) === Number.parseInt(lowest, 10));
  });
}

/** The range is that of the packages: Vite asks for the newest version of all. */
export function checkNode() {
  const { node: range } = JSON.parse(readFileSync(path.join(root, 'package.json'), 'utf8')).engines;
  if (isInRange(process.versions.node, range)) return;
  const [newest] = range.match(/[\d.]+$/);
  throw new Error(
    `The game needs Node.js ${newest} or newer: https://nodejs.org. This is ${process.version}.`,
  );
}

function packagesOf(file) {
  try {
    return JSON.parse(readFileSync(path.join(root, file), 'utf8')).packages;
  } catch {
    return {};
  }
}

/** Whether the installed packages are those of the lock file. Packages for other systems may be missing. */
function isInstalled(folder = '.', develops = true) {
  const installed = packagesOf(path.join(folder, 'node_modules/.package-lock.json'));
  return Object.entries(packagesOf(path.join(folder, 'package-lock.json'))).every(
    ([name, { version, optional, dev }]) =>
      name === '' ||
      (dev && !develops) ||
      installed[name]?.version === version ||
      (optional && !installed[name]),
  );
}

/** The devDependencies take two thirds of the space, and only `develops` asks for them: players do without. */
export async function installPackages(develops = false) {
  // It would empty the folder first, so it runs only when it has to.
  if (isInstalled('.', develops)) return;
  const hadDev = existsSync(path.join(root, 'node_modules/vitest'));
  const omit = develops || hadDev ? [] : ['--omit=dev'];
  const options = ['--no-audit', '--no-fund', '--loglevel=error', ...omit];
  await run('npm', ['ci', ...options], { shell: process.platform === 'win32' });
}

/** What only those need who host the shared world: a database, above all. */
export async function installService() {
  if (isInstalled('service')) return;
  const options = { cwd: path.join(root, 'service'), shell: process.platform === 'win32' };
  await run('npm', ['ci', '--no-audit', '--no-fund', '--loglevel=error'], options);
}

const canInstall = () => process.getuid?.() === 0 && existsSync('/usr/bin/apt-get');

function installFromDebian(packages) {
  // Two at once would stand in each other's way.
  execFileSync(
    'flock',
    ['/tmp/corvel-apt.lock', 'sh', '-c', `apt-get update && apt-get install -y ${packages}`],
    {
      stdio: 'inherit',
      env: { ...process.env, DEBIAN_FRONTEND: 'noninteractive' },
    },
  );
}

/** What packs a release for Windows and the Mac. */
export function installPackers() {
  if (existsSync('/usr/bin/makensis') && existsSync('/usr/bin/genisoimage')) return;
  if (!canInstall())
    throw new Error('A release needs makensis and genisoimage (or wish for it with --quick).');
  installFromDebian('nsis genisoimage');
}

/** The browser engine that draws the windows. Where root asks on Debian, as a build machine does, it is installed. */
export async function installBrowser() {
  const { findBrowser, NO_BROWSER } = await import('../build/shell/findBrowser.mjs');
  if (findBrowser()) return;
  if (!canInstall() || process.env.CORVEL_BROWSER) throw new Error(NO_BROWSER);
  installFromDebian('chromium fonts-liberation fonts-noto-cjk');
  if (!findBrowser()) throw new Error(NO_BROWSER);
}
