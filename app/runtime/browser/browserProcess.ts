/** One browser process of the shell's own, driven over a pipe: no port that another program could reach. */

import { type ChildProcess, spawn } from 'node:child_process';
import type { Readable, Writable } from 'node:stream';
import { Devtools } from './devtools';

export interface BrowserStart {
  readonly program: string;
  /** Its own profile folder: two processes never share one. */
  readonly profile: string;
  /** Without a screen, for pictures and tests. */
  readonly headless: boolean;
  readonly switches: readonly string[];
}

/** What a game window needs of a browser: quiet, no questions, sound at once. */
const SWITCHES = [
  '--remote-debugging-pipe',
  '--no-first-run',
  '--no-default-browser-check',
  '--disable-background-networking',
  '--disable-component-update',
  '--disable-sync',
  // Others meet in a world that goes on while its window is covered.
  '--disable-background-timer-throttling',
  '--disable-renderer-backgrounding',
  '--disable-quic',
  '--disable-features=Translate,MediaRouter,OptimizationHints,AutofillServerCommunication',
  '--disable-session-crashed-bubble',
  '--disable-search-engine-choice-screen',
  '--password-store=basic',
  '--use-mock-keychain',
  '--autoplay-policy=no-user-gesture-required',
  // Without it a bar over the page warns of the switches that the shell has set itself.
  '--test-type',
  // The window is there before its page, and must not flash white in a dark room.
  '--force-dark-mode',
  // Without a usable graphics card, WebGL falls back to software; Chromium refuses that unless asked.
  '--enable-unsafe-swiftshader',
];

/** Chromium refuses its own sandbox to root, and only to root. */
const ROOT_SWITCHES = process.getuid?.() === 0 ? ['--no-sandbox'] : [];

const HEADLESS_SWITCHES = [
  '--headless',
  '--hide-scrollbars',
  '--mute-audio',
  // Software WebGL even with a graphics card, so that screenshots are the same on every machine.
  '--use-angle=swiftshader',
  // Without a card the page itself is drawn faster by hand; WebGL stays as it is.
  '--disable-gpu-compositing',
];

export class BrowserProcess {
  readonly devtools: Devtools;
  /** Settles when the process has ended. */
  readonly ended: Promise<void>;
  private readonly child: ChildProcess;

  constructor(start: BrowserStart) {
    this.child = spawn(
      start.program,
      [
        ...SWITCHES,
        ...ROOT_SWITCHES,
        ...(start.headless ? HEADLESS_SWITCHES : []),
        `--user-data-dir=${start.profile}`,
        ...start.switches,
      ],
      { stdio: ['ignore', 'ignore', 'ignore', 'pipe', 'pipe'] },
    );
    this.devtools = new Devtools(this.child.stdio[3] as Writable, this.child.stdio[4] as Readable);
    this.ended = new Promise((resolve) => {
      this.child.once('exit', () => resolve());
      this.child.once('error', () => resolve());
    });
  }

  get pid(): number | undefined {
    return this.child.pid;
  }

  kill(): void {
    this.child.kill('SIGKILL');
  }
}
