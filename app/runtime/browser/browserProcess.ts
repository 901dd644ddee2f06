/** A browser process controlled over a pipe instead of a port, which other programs could reach. */

import { type ChildProcess, spawn } from 'node:child_process';
import type { Readable, Writable } from 'node:stream';
import { BrowserError, START_PROBLEMS, type StartProblem } from '../startError';
import { Devtools } from './devtools';

export interface BrowserStart {
  readonly program: string;
  /** Each process needs its own profile folder. */
  readonly profile: string;
  /** Without a screen, for screenshots and tests. */
  readonly headless: boolean;
  readonly switches: readonly string[];
  /** Time for the first window, in milliseconds. */
  readonly patience: number;
}

/** What a browser prints if a policy forbids to control it. It then runs on without a window. */
const FORBIDDEN = 'disallowed by the system admin';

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
  // The last one puts the game's internal address into the browser's note on how to free the pointer.
  '--disable-features=Translate,MediaRouter,OptimizationHints,AutofillServerCommunication,FullscreenBubbleShowOrigin',
  '--disable-session-crashed-bubble',
  '--disable-search-engine-choice-screen',
  // A gamepad opens links too, which browsers take for unwanted windows.
  '--disable-popup-blocking',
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
  /** Rejects if the browser will open no window. */
  readonly failed: Promise<never>;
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
      {
        stdio: ['ignore', 'ignore', 'pipe', 'pipe', 'pipe'],
        // On Linux the window has the colour of the GTK theme until its first paint, in spite of the dark mode above.
        env: { GTK_THEME: 'Adwaita:dark', ...process.env },
        // Out of the terminal's reach: Ctrl+C and a closed terminal would end the browser before the player is asked.
        detached: process.platform !== 'win32',
      },
    );
    this.devtools = new Devtools(this.child.stdio[3] as Writable, this.child.stdio[4] as Readable);
    this.ended = new Promise((resolve) => {
      this.child.once('exit', () => resolve());
      this.child.once('error', () => resolve());
    });
    this.failed = new Promise((_, reject) => {
      const fail = (problem: StartProblem) => reject(new BrowserError(problem));
      setTimeout(() => fail(START_PROBLEMS.browserSilent), start.patience).unref();
      this.child.stderr?.on('data', (text: Buffer) => {
        if (text.includes(FORBIDDEN)) fail(START_PROBLEMS.browserForbidden);
      });
      void this.ended.then(() => fail(START_PROBLEMS.browserEnded));
    });
    // After the first window nobody waits for it.
    this.failed.catch(() => {});
  }

  get pid(): number | undefined {
    return this.child.pid;
  }

  kill(): void {
    this.child.kill('SIGKILL');
  }
}
