// Installs what a fresh clone lacks: packages and a browser. Uses no packages itself.
import { execFileSync } from 'node:child_process';
import { existsSync, readFileSync } from 'node:fs';
import path from 'node:path';
import { findBrowser, NO_BROWSER } from '../app/runtime/browser/findBrowser.mjs';
import { root, run } from './steps.mjs';

/** Whether a version such as 22.13.1 is in a range such as `^20.19.0 || >=22.12.0`. */
function isInRange(version, range) {
  return range.split('||').some((part) => {
    const [lowest] = part.match(/\d[\d.]*/);
    const isNewer = version.localeCompare(lowest, 'en', { numeric: true }) >= 0;
    return isNewer && (part.includes('>=') || Number.parseInt(version, 10) === Number.parseInt(lowest, 10));
  });
}

/** The range is the one that Vite needs: it is the strictest of all packages. */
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

/** Whether the installed packages match the lock file. Optional packages for other systems may be missing. */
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

/**
 * Installs the devDependencies only if `develops` is set. They take two thirds of the space, and players do not need
 * them.
 */
export async function installPackages(develops = false) {
  // `npm ci` deletes node_modules first, so run it only if something is missing.
  if (isInstalled('.', develops)) return;
  const hadDev = existsSync(path.join(root, 'node_modules/vitest'));
  const omit = develops || hadDev ? [] : ['--omit=dev'];
  const options = ['--no-audit', '--no-fund', '--loglevel=error', ...omit];
  await run('npm', ['ci', ...options], { shell: process.platform === 'win32' });
}

/** Packages of the shared world's service, such as the database. */
export async function installService() {
  if (isInstalled('service')) return;
  const options = { cwd: path.join(root, 'service'), shell: process.platform === 'win32' };
  await run('npm', ['ci', '--no-audit', '--no-fund', '--loglevel=error'], options);
}

const canInstall = () => process.getuid?.() === 0 && existsSync('/usr/bin/apt-get');

function installFromDebian(packages) {
  // Two installations at once would fail on apt's lock.
  execFileSync(
    'flock',
    ['/tmp/corvel-apt.lock', 'sh', '-c', `apt-get update && apt-get install -y ${packages}`],
    {
      stdio: 'inherit',
      env: { ...process.env, DEBIAN_FRONTEND: 'noninteractive' },
    },
  );
}

/** Tools that pack a release for Windows and macOS. */
export function installPackers() {
  if (existsSync('/usr/bin/makensis') && existsSync('/usr/bin/genisoimage')) return;
  if (!canInstall())
    throw new Error('A release needs makensis and genisoimage (or wish for it with --quick).');
  installFromDebian('nsis genisoimage');
}

/** Finds the browser that shows the windows, or installs it: only as root on Debian, as on a build machine. */
export function installBrowser() {
  if (findBrowser()) return;
  if (!canInstall() || process.env.CORVEL_BROWSER) throw new Error(NO_BROWSER);
  installFromDebian('chromium fonts-liberation fonts-noto-cjk');
  if (!findBrowser()) throw new Error(NO_BROWSER);
}
