// Makes a release of this state of the game: npm run release -- [wishes]
//   --version 1.2.3   the package's own by default       --update 1.2.3   the number that players know it by
//   --service URL     where its copies ask for releases  --out FOLDER     build/release by default
//   --previous FOLDER tells what a player on that release has to fetch
//   --key FILE        signs it, and its copies take no updates but those signed with the same key; made when it is absent
//   --quick           without the files to download
// The copy starts with: node build/release/app/main.mjs
// To try an update by hand, serve a newer release: npm run release -- serve --out FOLDER [--port 4180] [--speed BYTES]
import { buildAll, writeProvince } from './build.mjs';
import { installPackers } from './install.mjs';
import { buildTool } from './run.mjs';
import { fail, run } from './steps.mjs';

try {
  const args = process.argv.slice(2);
  if (args[0] !== 'serve') {
    await buildAll();
    await writeProvince();
    if (!args.includes('--quick')) installPackers();
  }
  await run(process.execPath, ['--enable-source-maps', await buildTool('tools/release/main.ts'), ...args]);
} catch (error) {
  fail(error);
}
