// @ts-check
// The commands of package.json: what each does and runs, and the options that it takes. `npm run NAME -- --help` prints it.
//   runs      the script, and its first arguments
//   develops  needs the devDependencies, too
//   windows   opens windows of the game, for which a browser must be installed
//   words     what may follow without dashes; without it, nothing may
//   fault     why the arguments make no sense, or nothing
//   options   as parseArgs takes them. `value` and `does` are for the usage. Tools read their own ones from here.
import { readdirSync, readFileSync } from 'node:fs';
import path from 'node:path';
import { fileURLToPath } from 'node:url';

/**
 * Gives neither `words` nor `options`, so nothing may follow it but `--help`. `windows` is what
 * ties it to an installed browser: with CORVEL_BROWSER pointing nowhere, the command has to stop
 * before it installs anything.
 */
export const play = {
  does: 'Sets everything up and starts the game.',
  runs: ['scripts/play.mjs'],
  windows: true,
};

export const start = {
  does: 'Opens the launcher, where you choose the data folder.',
  runs: ['scripts/start.mjs'],
  windows: true,
  options: { play: { type: 'boolean', does: 'starts the game at once, with the folder chosen before' } },
};

/**
 * The const assertion keeps each `type` as the literal 'string' or 'boolean'. The typings of
 * parseArgs need that to tell a tool which values are strings and which are booleans; without it,
 * both would widen to string.
 */
export const online = /** @type {const} */ ({
  does: 'Hosts a shared world, and prints the address that friends enter. See docs/hosting.md.',
  runs: ['scripts/online.mjs'],
  words: '[backup FILE | restore FILE | trial [MINUTES]]',
  /** @param {readonly string[]} words @param {{ port?: string, windows?: string, cert?: string, key?: string }} values */
  fault([command, file, ...more], { port = '0', windows = '1', cert, key }) {
    // No command at all means hosting, the usual case, so undefined has to pass here and in the
    // check of the file below.
    if (command !== undefined && !['backup', 'restore', 'trial'].includes(command))
      return `"${command}" is no command.`;
    // A trial must be settled before the next check, which demands a file: its second word is a
    // number of minutes and may be missing. 60 then stands in, so `trial` passes, as do 1 to 9999,
    // while `trial 0`, `trial 05` and `trial 10000` are refused. It returns either way, so the
    // options are not looked at for a trial.
    if (command === 'trial') return /^[1-9]\d{0,3}$/.test(file ?? '60') ? undefined : 'Say how many minutes.';
    // Only backup and restore still get here with a command. Both take exactly one file: `backup`
    // alone fails, and so does `backup a b`, because `b` lands in `more`.
    if (command !== undefined && (!file || more.length > 0)) return 'Name one file.';
    // The pattern comes first because Number() would also take '', '1e3' or '0x50'. 65535 is the
    // highest port there is; 0 passes.
    if (!/^\d+$/.test(port) || Number(port) > 65_535) return `"${port}" is not a port.`;
    // One digit from 1 to 9, so '0' and '10' are both refused.
    if (!/^[1-9]$/.test(windows)) return `"${windows}" is not a number of games.`;
    // Both missing or both given compares equal and is fine; one without the other is the fault. A
    // new check must go before this line, since it returns in either case.
    return (cert === undefined) === (key === undefined)
      ? undefined
      : 'A certificate and its key go together.';
  },
  options: {
    port: { type: 'string', default: '4190', value: 'PORT', does: 'where it listens' },
    public: { type: 'string', value: 'NAME[:PORT]', does: 'how players elsewhere reach this machine' },
    'behind-proxy': {
      type: 'boolean',
      default: false,
      does: 'a load balancer names each player in a line of the PROXY protocol',
    },
    local: { type: 'boolean', default: false, does: 'this machine alone' },
    folder: {
      type: 'string',
      value: 'FOLDER',
      does: 'where the world is stored (default: among your data; the start prints it)',
    },
    database: { type: 'string', value: 'URL', does: 'a PostgreSQL of your own; better in CORVEL_DATABASE' },
    cert: { type: 'string', value: 'FILE', does: 'a certificate that everybody trusts' },
    key: { type: 'string', value: 'FILE', does: 'the key of that certificate' },
    documents: { type: 'string', value: 'FOLDER', does: 'your own terms.txt and privacy.txt' },
    moderators: { type: 'string', value: 'ANN,BEN', does: 'who may silence others' },
    developers: { type: 'string', value: 'ANN', does: 'who may call events' },
    windows: { type: 'string', value: 'COUNT', does: 'opens as many games that know it already' },
  },
});

export const dev = {
  does: 'Starts the game from a development server: pages reload when you change them.',
  runs: ['scripts/dev.mjs'],
  windows: true,
  develops: true,
};

/**
 * Reports without changing files: Biome runs here without `--write`, and its warnings count as
 * errors. One failing check does not stop the others, so a single run shows the output of all that
 * failed.
 */
export const check = {
  does: 'Checks form, types, imports and texts.',
  runs: ['scripts/check.mjs'],
  develops: true,
};

/**
 * Runs Vitest's own script directly, and `run` makes it finish instead of watching for changes.
 * The options have the names and short forms that Vitest itself uses, so renaming one here would
 * break it there.
 */
export const unit = {
  does: 'Runs the unit tests, or those of the files whose paths contain a word.',
  runs: ['node_modules/vitest/vitest.mjs', 'run'],
  develops: true,
  words: '[FILE ...]',
  options: {
    testNamePattern: { type: 'string', short: 't', value: 'TEXT', does: 'only tests with such a name' },
    update: { type: 'boolean', short: 'u', does: 'writes new snapshots' },
    maxWorkers: { type: 'string', value: 'COUNT', does: 'how many run at once' },
  },
};

export const test = {
  does: 'Runs everything that must hold: checks, unit tests, and the real game in a browser.',
  runs: ['scripts/test.mjs'],
  windows: true,
  develops: true,
};

/**
 * `--unsafe` also applies the fixes that Biome marks as able to change what code does, so read the
 * differences before you commit them.
 */
export const format = {
  does: 'Formats all files.',
  runs: ['node_modules/@biomejs/biome/bin/biome', 'check', '--write', '--unsafe', '.'],
  develops: true,
};

/**
 * parseArgs knows only strings and booleans, so sizes and seconds are strings here, in their
 * defaults too, and the tool has to convert them. `multiple` collects a repeated option in a list:
 * `--query a=1 --query b=2` gives ['a=1', 'b=2']. `windows` and `sheet` replace the single
 * screenshot by another job. With a scale of 2, a window of 1280x800 gives 2560x1600 pixels.
 */
export const shot = /** @type {const} */ ({
  does: 'Takes a screenshot of the real game, and prints figures as JSON. Fails if the page had an error.',
  runs: ['scripts/withGame.mjs', 'tools/shot/main.ts'],
  windows: true,
  options: {
    out: { type: 'string', default: 'build/shot.png', value: 'FILE', does: 'a PNG or JPEG' },
    place: { type: 'string', value: 'NAME', does: 'where to look from, such as square, harbour or keep' },
    query: { type: 'string', multiple: true, value: 'KEY=VALUE', does: "a parameter of the page's address" },
    keys: { type: 'string', default: '', value: "'Escape KeyW:800'", does: 'keys to press, for so many ms' },
    wait: { type: 'string', default: '0', value: 'SECONDS', does: 'before the screenshot' },
    timeout: { type: 'string', default: '60', value: 'SECONDS', does: 'until it is loaded, at most' },
    size: { type: 'string', value: 'WxH', does: 'of the window (default: 1280x800)' },
    scale: { type: 'string', default: '1', value: 'FACTOR', does: 'pixels for each of them' },
    window: { type: 'string', default: 'game', value: 'NAME', does: 'or the launcher' },
    data: { type: 'string', default: 'build/province', value: 'FOLDER', does: 'the data folder' },
    windows: {
      type: 'string',
      value: 'PATTERN',
      does: 'instead: all windows with such a name, in several sizes; see build/windows/index.html',
    },
    language: {
      type: 'string',
      multiple: true,
      value: 'CODE',
      does: 'of these windows (default: en and de)',
    },
    sheet: {
      type: 'boolean',
      does: 'instead: forty fixed views at several hours and in several weathers; see build/views/index.html',
    },
  },
});

export const quests = /** @type {const} */ ({
  does: 'Checks quests, plays them, or shows their scripts. See docs/quests.md.',
  runs: ['scripts/run.mjs', 'tools/quests/main.ts'],
  words: 'check [FILE ...] | play [KEY] | story | show KEY',
  /** @param {readonly string[]} words */
  fault([command = '', key]) {
    // A missing command becomes '' and fails the same test as an unknown one, so `npm run quests`
    // alone does nothing but explain itself.
    if (!['check', 'play', 'story', 'show'].includes(command)) return 'Say what to do.';
    // `check` and `play` may stand alone, as their brackets in `words` say; only `show` needs a
    // key.
    return command === 'show' && !key ? 'Say which quest.' : undefined;
  },
  options: { seed: { type: 'string', value: 'NUMBER', does: 'plays differently with another number' } },
});

/**
 * None of these options has a default, and `fault` relies on it: parseArgs puts defaults among the
 * values, so with a single one they would never be empty and the command would run without being
 * told what to write.
 */
export const province = /** @type {const} */ ({
  does: 'Writes the sample province, or shows what is in it.',
  runs: ['scripts/run.mjs', 'tools/province/main.ts'],
  /** @param {readonly string[]} _words @param {object} values */
  fault: (_words, values) => (Object.keys(values).length === 0 ? 'Say what to write.' : undefined),
  options: {
    out: { type: 'string', value: 'FOLDER', does: 'writes the data folder, usually build/province' },
    sheet: { type: 'string', value: 'FOLDER', does: 'draws its pictures side by side' },
    formats: { type: 'boolean', does: 'updates the tables of docs/data-formats*.md' },
  },
});

/**
 * `each` counts per calling, so `--each 3 --calling Mage` plays three characters. `place` means
 * something only together with `random`, which replaces the usual play by random keys.
 */
export const newcomers = /** @type {const} */ ({
  does: 'Plays the first hours as a newcomer who only follows the screen. Nine of ten must earn money in time.',
  runs: ['scripts/withGame.mjs', 'tools/newcomers/main.ts'],
  windows: true,
  options: {
    each: { type: 'string', default: '1', value: 'COUNT', does: 'characters of each calling' },
    calling: { type: 'string', value: 'NAME', does: 'only Warrior, Archer, Thief or Mage' },
    seed: { type: 'string', default: '1', value: 'NUMBER', does: 'of the first character' },
    days: { type: 'boolean', default: false, does: 'until the morning of the third day' },
    random: { type: 'string', value: 'MINUTES', does: 'presses random keys in five places instead' },
    place: {
      type: 'string',
      value: 'NAME',
      does: 'with --random: only town, inn, dungeon, open land or sea',
    },
    tell: { type: 'boolean', default: false, does: 'prints what happens' },
  },
});

/**
 * The value of `only` is shown in quotes because a shell would take a bare `>` as a redirection
 * and write to a file named after the second town. `seed` has no default, so the tool can tell
 * that none was given.
 */
export const journeys = /** @type {const} */ ({
  does: 'Lets the player walk between towns, half of the walks from walled cities. All must arrive.',
  runs: ['scripts/withGame.mjs', 'tools/journeys/main.ts'],
  windows: true,
  options: {
    count: {
      type: 'string',
      default: '20',
      value: 'COUNT',
      does: 'of walks; 120 begin in every walled city',
    },
    seed: { type: 'string', value: 'NUMBER', does: 'draws the same walks again' },
    only: { type: 'string', value: "'FROM>TO'", does: 'a single one, by the names of the towns' },
  },
});

/**
 * `place` and `only` each narrow the run, and `alone` leaves out the combinations, so the three
 * together give the shortest run for one feature.
 */
export const features = /** @type {const} */ ({
  does: 'Turns every feature off and on in the game, alone and beside others, and looks for what it promises.',
  runs: ['scripts/withGame.mjs', 'tools/features/main.ts'],
  windows: true,
  options: {
    place: { type: 'string', value: 'NAME', does: 'only there: square, hills, harbour, crypt or tavern' },
    only: { type: 'string', value: 'NAME', does: 'a single feature' },
    alone: { type: 'boolean', default: false, does: 'not beside others' },
  },
});

export const balance = /** @type {const} */ ({
  does: 'Lets characters of every class fight, level and shop, and names what is out of balance.',
  runs: ['scripts/run.mjs', 'tools/balance/main.ts'],
  options: { overhaul: { type: 'boolean', default: false, does: 'by the second set of combat rules' } },
});

export const bench = {
  does: `Measures the game, and prints JSON: each figure beside a yardstick of the same run.
NAME is a module of tools/bench/figures, or a part of a name in it.`,
  runs: ['scripts/bench.mjs'],
  windows: true,
  words: '[NAME]',
  /** @param {readonly string[]} words */
  fault([name]) {
    // Without a name everything is measured, so there is nothing to look up.
    if (name === undefined) return undefined;
    // Found from this module instead of the working directory, so it holds wherever the command is
    // called from.
    const folder = fileURLToPath(new URL('../tools/bench/figures', import.meta.url));
    const isKnown = readdirSync(folder).some((file) => {
      // Collects quoted texts that begin with lower-case words, a colon and a space, such as
      // 'walk: time of a frame'. The backreference wants the same quote at the end. A file without
      // such a text gives null, hence the empty list. The folder must hold files only, since
      // reading a subfolder would throw.
      const names = readFileSync(path.join(folder, file), 'utf8').match(/(['"`])[a-z ]+: .*?\1/g) ?? [];
      // A name is known if it begins with that of a module or is part of such a text. With a
      // module walk.ts that contains 'walk: time of a frame', both `walk` and `frame` are known.
      // The slice drops the quotes, so they cannot match.
      return name.startsWith(path.parse(file).name) || names.some((text) => text.slice(1, -1).includes(name));
    });
    return isKnown ? undefined : `Nothing is measured by the name "${name}".`;
  },
};

export const together = {
  does: 'Plays an evening of two friends in a shared world, or only the parts with a word in their name.',
  runs: ['scripts/together.mjs'],
  words: '[fight | dungeon | duel | market | work | breach | cards | boat]',
  windows: true,
  develops: true,
};

/**
 * Has no `develops`, so it must work where devDependencies were never installed: what the build
 * imports belongs among the ordinary dependencies.
 */
export const build = {
  does: "Builds the game's pages (build/dist) and the desktop shell (build/shell).",
  runs: ['scripts/build.mjs'],
};

export const release = /** @type {const} */ ({
  does: `Makes the files that players download, and a folder to upload for updates.
serve: serves that folder to copies on this machine. check URL: reads an uploaded one as a copy would.
trial: kills updates at twenty random moments, fills the disk, and starts versions that hang.`,
  runs: ['scripts/release.mjs'],
  words: '[serve | check URL | trial]',
  /** @param {readonly string[]} words */
  fault([command = 'serve', address]) {
    // The default 'serve' only lets a missing command pass this test. By itself, `npm run release`
    // makes the files and serves nothing.
    if (command === 'serve' || command === 'trial') return undefined;
    if (command !== 'check') return `"${command}" is not "serve", "check" or "trial".`;
    // A missing address becomes '', which is no URL. A bare host such as `localhost` fails, too,
    // because a URL needs its scheme.
    return URL.canParse(address ?? '') ? undefined : 'The address to check is missing.';
  },
  options: {
    out: { type: 'string', default: 'build/release', value: 'FOLDER', does: 'where the release is' },
    version: { type: 'string', value: '1.2.3', does: 'of the application (default: as in package.json)' },
    update: { type: 'string', value: '1.2.3', does: 'the number that players know it by' },
    service: {
      type: 'string',
      value: 'URL',
      does: 'where it is uploaded, and copies ask for releases (default: nowhere)',
    },
    key: {
      type: 'string',
      value: 'FILE',
      does: 'signs it. Copies then trust no other',
    },
    'new-key': { type: 'boolean', does: 'makes that file' },
    previous: { type: 'string', value: 'FOLDER', does: 'says how much a player on that release fetches' },
    quick: { type: 'boolean', does: 'without the files to download' },
    port: { type: 'string', default: '4180', value: 'PORT', does: 'for serve' },
    speed: { type: 'string', value: 'BYTES', does: 'for serve: a second, at most' },
  },
});
