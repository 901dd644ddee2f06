/** A browser process controlled over a pipe instead of a port, which other programs could reach. */

import { type ChildProcess, spawn } from 'node:child_process';
import type { Readable, Writable } from 'node:stream';
import { Devtools } from './devtools';

export interface BrowserStart {
  readonly program: string;
  /** Each process needs its own profile folder. */
  readonly profile: string;
  /** Without a screen, for screenshots and tests. */
  readonly headless: boolean;
  readonly switches: readonly string[];
}

/** Switches for a game window: no dialogs, no background work, and sound without a click. */
const SWITCHES = [
  '--remote-debugging-pipe',
  '--no-first-run',
  '--no-default-browser-check',
  '--disable-background-networking',
  '--disable-component-update',
  '--disable-sync',
  // The shared world goes on while the window is covered.
  '--disable-background-timer-throttling',
  '--disable-renderer-backgrounding',
  '--disable-quic',
  '--disable-features=Translate,MediaRouter,OptimizationHints,AutofillServerCommunication',
  '--disable-session-crashed-bubble',
  '--disable-search-engine-choice-screen',
  '--password-store=basic',
  '--use-mock-keychain',
  '--autoplay-policy=no-user-gesture-required',
  // Hides the warning bar about the switches above.
  '--test-type',
  // The window opens before its page, and must not flash white.
  '--force-dark-mode',
  // Allows software WebGL on machines without a usable GPU; Chromium refuses it by default.
  '--enable-unsafe-swiftshader',
];

/** Chromium's sandbox does not work for root. */
const ROOT_SWITCHES = process.getuid?.() === 0 ? ['--no-sandbox'] : [];

const HEADLESS_SWITCHES = [
  '--headless',
  '--hide-scrollbars',
  '--mute-audio',
  // Always uses software WebGL, so that screenshots are the same on every machine.
  '--use-angle=swiftshader',
  // Without a GPU the page itself is drawn faster in software; WebGL is not affected.
  '--disable-gpu-compositing',
];

export class BrowserProcess {
  readonly devtools: Devtools;
  /** Resolves when the process has ended. */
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
