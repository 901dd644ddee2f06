// Installs the packages if they are missing, then runs a script: node scripts/withPackages.mjs SCRIPT [arguments]
// Every command of package.json starts here, so each of them works as the first one in a fresh clone.
// The script must not be among the imports below: it has to run only after the installation.
import path from 'node:path';
import { pathToFileURL } from 'node:url';
import { installPackages } from './install.mjs';

try {
  await installPackages();
} catch (error) {
  console.error(error.message);
  process.exit(1);
}
// The script sees its own name and arguments, as if Node.js had started it.
process.argv.splice(1, 2, path.resolve(process.argv[2]));
await import(pathToFileURL(process.argv[1]).href);
