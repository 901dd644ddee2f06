// Runs a PostgreSQL server that is not our own, as some hosts do. Installs Debian's if run as root.
import { execFileSync } from 'node:child_process';
import { existsSync, mkdtempSync, readdirSync, rmSync } from 'node:fs';
import { createServer } from 'node:net';
import os from 'node:os';
import path from 'node:path';

const HOME = '/usr/lib/postgresql';

/**
 * Returns the bin folder of the last listed version that has initdb, or undefined if none has.
 */
function programs() {
  const versions = existsSync(HOME) ? readdirSync(HOME) : [];
  return versions
    .map((version) => path.join(HOME, version, 'bin'))
    .findLast((bin) => existsSync(`${bin}/initdb`));
}

/**
 * Port 0 lets the system pick a free one. The promise resolves after the close, so that PostgreSQL
 * can bind the port.
 */
const freePort = () =>
  new Promise((resolve) => {
    const server = createServer().listen(0, '127.0.0.1', () => {
      const { port } = server.address();
      server.close(() => resolve(port));
    });
  });

/** Calls `work` with the database's URL. Does nothing if there is no PostgreSQL and it cannot be installed. */
export async function withOutsidePostgres(work) {
  const isRoot = process.getuid?.() === 0;
  if (!programs() && isRoot && existsSync('/usr/bin/apt-get')) {
    const install = 'apt-get update && apt-get install -y postgresql';
    // The lock makes a second process wait, as two runs of apt-get at once can fail.
    execFileSync('flock', ['/tmp/corvel-apt.lock', 'sh', '-c', install], { stdio: 'inherit' });
  }
  const bin = programs();
  if (!bin) return;
  const folder = mkdtempSync(path.join(os.tmpdir(), 'corvel-outside-'));
  // PostgreSQL refuses to run as root. Otherwise `env` simply starts the program, so `run` can
  // treat both cases alike.
  const user = isRoot ? ['runuser', '-u', 'postgres', '--'] : ['env'];
  const run = (program, ...args) => {
    const [command, ...before] = user;
    execFileSync(command, [...before, path.join(bin, program), ...args], {
      cwd: os.tmpdir(),
      stdio: 'ignore',
    });
  };
  // mkdtempSync gives access to the owner only, and the server writes its data and log here as
  // postgres.
  if (isRoot) execFileSync('chown', ['postgres', folder]);
  const data = path.join(folder, 'data');
  const port = await freePort();
  run('initdb', '-D', data, '--auth=trust', '--username=tester', '--encoding=UTF8');
  const options = `-p ${port} -c listen_addresses=127.0.0.1 -c unix_socket_directories=''`;
  run('pg_ctl', '-D', data, '-w', '-l', path.join(folder, 'log'), '-o', options, 'start');
  try {
    await work(`postgres://tester@127.0.0.1:${port}/postgres`);
  } finally {
    // Also runs when `work` rejects. The server must have stopped before its folder goes, and fast
    // mode ends open connections instead of waiting for them.
    run('pg_ctl', '-D', data, '-m', 'fast', '-w', 'stop');
    rmSync(folder, { recursive: true, force: true });
  }
}
