/**
 * The launcher, the first window at startup. Disk and network access runs beside it, so it never waits for
 * them.
 */

import type { LauncherMessage, ToLauncher } from '../bridge/messages';
import type { Find, Question } from '../lib/kelth2Answers';
import {
  DETECT_DEADLINE_MS,
  INSTALL_GIVEUP_MS,
  INSTALL_NOTICE_MS,
  initialState,
  installAttemptFor,
  JUDGE_DEADLINE_MS,
  type LauncherEvent,
  type LauncherState,
  nextStep,
  PICK_DEADLINE_MS,
  reduce,
  SETUP_DONE,
} from '../lib/launcherState';
import { PAGE_WORDS, viewOf } from '../lib/launcherView';
import { runCommand } from '../runtime/runCommand';
import type { ShellWindow } from '../runtime/runtime';
import { loadNews } from '../updates/newsCache';
import { isNewer } from '../updates/versions';
import { currentLanguage, translated } from '../words';
import { createGameWindow, noGameWindow } from './gameWindow';
import { launcherAction } from './launcherActions';
import { withLinks } from './links';
import { buildMenu } from './menu';
import { readPlace } from './place';
import type { Preparation } from './preparation';
import { askFolder, type FolderAnswer, folderAnswer, type RefusedFolder, refuseFolder } from './probes';
import { LAUNCHER_ORIGIN, LAUNCHER_URL } from './scheme';
import { bridgeOf, type OpenLauncher, type Shell } from './shell';

function firstState(shell: Shell): LauncherState {
  const { config: file, env, runtime, updates } = shell;
  const config = file.load();
  const attempt = installAttemptFor(config.installAttempt, runtime.facts.appVersion);
  if (config.installAttempt !== undefined && !attempt.keep) file.change({ installAttempt: undefined });
  // The settings are older than the launcher, so its news is new to this player.
  const returning =
    Object.keys(config).length > 0 && config.lastPlayed === undefined && config.launcherSeen !== true;
  if (config.launcherSeen !== true) file.change({ launcherSeen: true });
  const heard = loadNews(shell.storageRoot);
  const newest = heard[0]?.version ?? '0.0.0';
  // A copy that was installed by hand may be newer than the service's last list.
  const included = loadNews(runtime.facts.appFolder).filter(({ version }) => isNewer(version, newest));
  return initialState({
    current: updates.gameVersion,
    transport: updates.transport,
    platform: runtime.facts.platform,
    hasService: updates.hasService,
    checkEnabled: updates.checksEnabled,
    checkOnLaunch: updates.hasService && config.updateCheck !== false,
    savedDir: file.kelth2Path,
    province: shell.province,
    inGamePicker: config.kelth2InGame === true || Boolean(env['CORVEL_SKIP_KELTH2_PROMPT']),
    news: [...included, ...heard],
    lastPlayed: config.lastPlayed,
    returning,
    installFailedFor: attempt.failed,
  });
}

/** Shows the progress, then starts the game. */
function playWhenPrepared(launcher: Launcher, { listen, done }: Preparation, judge: () => void): void {
  listen((share) => launcher.dispatch({ type: 'preparing', share }));
  done.then(
    () => {
      launcher.dispatch({ type: 'preparing', share: null });
      judge();
      launcher.playWhenFree();
    },
    (error: unknown) => noGameWindow(launcher.shell, error),
  );
}

/** Opens the launcher. The window comes first; the saved folder is checked beside it. */
export async function runLauncher(shell: Shell, preparation?: Preparation | null): Promise<void> {
  shell.served.serve(null);
  const launcher = new Launcher(shell, firstState(shell));
  shell.launcher = launcher;
  buildMenu(shell);
  const opened = launcher.open();
  if (shell.updates.checksEnabled) shell.updates.launcherOpened();
  const saved = shell.config.kelth2Path;
  const judge = () => {
    if (saved !== null) void launcher.judgeSaved(saved);
  };
  if (preparation) playWhenPrepared(launcher, preparation, judge);
  else judge();
  launcher.advance();
  await opened;
}

export class Launcher implements OpenLauncher {
  readonly shell: Shell;
  state: LauncherState;
  window: ShellWindow | null = null;
  /** Aborted when the launcher closes or hands over, to cancel everything it started. */
  private readonly stop = new AbortController();
  /** After its deadline the search continues only while the card waits for the player. */
  private search: AbortController | null = null;
  private detecting = false;
  private installing = false;
  /** Open dialogs and folder checks; an install waits for them. */
  private dialogs = 0;
  private judging = false;
  private wantsToPlay = false;

  constructor(shell: Shell, state: LauncherState) {
    this.shell = shell;
    this.state = state;
  }

  /** Check this after every await: the player may have closed the launcher meanwhile. */
  private get isOpen(): boolean {
    return this.shell.launcher === this;
  }

  async open(): Promise<void> {
    const { shell } = this;
    this.window = await shell.runtime.openWindow({
      kind: 'launcher',
      title: 'CVO Zuvuvu',
      width: 960,
      height: 600,
      background: '#0a0c11',
      place: readPlace(shell.config.load().launcherWindow),
      bridge: bridgeOf(shell, 'launcher'),
      navigationRule: () => 'stop',
      events: {
        message: (message) => this.handleMessage(message as LauncherMessage),
        navigated: (address) => {
          // Returns to the launcher from pages that the navigation rules cannot block, such as a blank one.
          if (!address.startsWith(LAUNCHER_ORIGIN)) void this.window?.load(LAUNCHER_URL).catch(() => {});
        },
        placed: (place) => shell.config.change({ launcherWindow: place }),
        closed: () => this.closed(),
      },
    });
    await this.window.load(LAUNCHER_URL).catch((error: Error) => {
      // The player may close the launcher while it loads.
      if (!this.window?.isClosed) throw error;
    });
  }

  private handleMessage(message: LauncherMessage): void {
    if (!this.isOpen) return;
    if (message === 'view') {
      this.render();
      this.shell.updates.windowOpened();
    } else
      runCommand(this.shell.runtime, this.window, () => launcherAction(this, message.action, message.arg));
  }

  private closed(): void {
    if (!this.isOpen) return;
    const launching = this.state.launch === 'started';
    this.cancelAndRelease();
    this.shell.updates.stopStallWatch();
    // The player closed the launcher while the game was loading behind it, which means that they want to
    // quit.
    if (!launching) return;
    for (const window of this.shell.runtime.windows) if (window.kind === 'game') window.destroy();
  }

  private cancelAndRelease(): void {
    this.stop.abort();
    this.shell.launcher = null;
  }

  dispatch(event: LauncherEvent): void {
    if (!this.isOpen) return;
    this.state = reduce(this.state, event);
    if (this.wantsToPlay) this.state = reduce(this.state, { type: 'play' });
    if (SETUP_DONE.includes(this.state.setup.status)) {
      this.search?.abort();
      this.search = null;
    }
    this.render();
    this.advance();
  }

  render(): void {
    const view = withLinks(this.shell.env, viewOf(this.state));
    const message: ToLauncher = { ...translated({ view, words: PAGE_WORDS }), language: currentLanguage() };
    this.window?.send(message);
  }

  advance(): void {
    if (!this.isOpen) return;
    const step = nextStep(this.state);
    if (step === 'detect' && !this.detecting) {
      this.detecting = true;
      void this.detect();
    } else if (step === 'install' && this.dialogs === 0) this.install();
    else if (step === 'launch') this.launchGame();
  }

  /**
   * The search on the first run. After a while its card shows what has been found so far, and later finds are
   * added.
   */
  private async detect(): Promise<void> {
    const { runtime, probes } = this.shell;
    const found: Find[] = [];
    let shown = false;
    const search = new AbortController();
    this.search = search;
    const timer = setTimeout(() => {
      shown = true;
      this.dispatch({ type: 'found', found: [...found], searching: true });
    }, DETECT_DEADLINE_MS);
    const looseDirs = (['downloads', 'desktop', 'documents'] as const).flatMap(
      (name) => runtime.place(name) ?? [],
    );
    await probes.ask(
      { op: 'detect', looseDirs },
      {
        signal: AbortSignal.any([this.stop.signal, search.signal]),
        onFound: (find) => {
          found.push(find);
          // The drive of the saved folder was only asleep.
          if (find.dir === this.state.setup.saved?.dir) this.useFolder(find.dir);
          else if (shown) this.dispatch({ type: 'found-more', found: find });
        },
      },
    );
    clearTimeout(timer);
    if (this.search === search) this.search = null;
    this.dispatch(shown ? { type: 'detect-done' } : { type: 'found', found, searching: false });
  }

  async judgeSaved(dir: string): Promise<void> {
    const options = { deadline: JUDGE_DEADLINE_MS, signal: this.stop.signal };
    const answer = folderAnswer(await this.shell.probes.ask({ op: 'judge', dir }, options));
    // Another folder may have been chosen while this one was checked.
    if (!this.isOpen || this.state.setup.status !== 'checking') return;
    if ('dir' in answer) this.shell.served.serve(answer.dir);
    this.dispatch({ type: 'saved-judged', ...answer });
  }

  async judge(question: Question, deadline: number): Promise<FolderAnswer | null> {
    if (!this.isOpen || this.judging) return null;
    this.judging = true;
    this.dispatch({ type: 'judging', on: true });
    try {
      const options = { deadline, signal: this.stop.signal };
      const answer = folderAnswer(await this.dialog(() => this.shell.probes.ask(question, options)));
      return this.isOpen ? answer : null;
    } finally {
      this.judging = false;
      this.dispatch({ type: 'judging', on: false });
    }
  }

  async dialog<T>(show: () => Promise<T>): Promise<T> {
    this.dialogs++;
    try {
      return await show();
    } finally {
      this.dialogs--;
      this.advance();
    }
  }

  async chooseFolder(): Promise<void> {
    if (!this.isOpen || this.state.launch !== null || this.judging) return;
    // Choosing another folder cancels a pending Play.
    this.wantsToPlay = false;
    const dir = await this.dialog(() =>
      askFolder(this.shell.runtime, this.window, this.shell.config.kelth2Before),
    );
    if (dir === null || !this.isOpen) return;
    const answer = await this.judge({ op: 'pick', dir }, PICK_DEADLINE_MS);
    if (answer === null) return;
    if ('dir' in answer) this.useFolder(answer.dir);
    else await this.refuse(answer);
  }

  async refuse(answer: RefusedFolder): Promise<void> {
    const refused: LauncherEvent = { type: 'picked-bad', ...answer };
    // The card shows the problem if it is visible, otherwise a dialog does.
    if (reduce(this.state, refused).setup.status === 'bad') this.dispatch(refused);
    else await this.dialog(() => refuseFolder(this.shell.runtime, this.window, answer));
  }

  useFolder(dir: string): void {
    // Play may have been pressed during the check. The game that is loading keeps its folder.
    if (this.state.launch !== null) return;
    this.shell.served.serve(dir);
    this.shell.config.saveKelth2Path(dir);
    this.dispatch({ type: 'picked', dir });
  }

  playWhenFree(): void {
    this.wantsToPlay = true;
    this.dispatch({ type: 'play' });
  }

  /** Installs an update that arrived before Play, after giving the player time to read the message. */
  private install(): void {
    if (this.installing) return;
    this.installing = true;
    const { version } = this.state.update;
    setTimeout(() => {
      if (!this.isOpen) return;
      if (this.dialogs > 0) {
        // `dialog` calls this again when the open dialog closes.
        this.installing = false;
        return;
      }
      this.shell.updates.installNow(version, this.wantsToPlay);
      setTimeout(() => this.dispatch({ type: 'install-failed' }), INSTALL_GIVEUP_MS).unref();
    }, INSTALL_NOTICE_MS);
  }

  private launchGame(): void {
    const { shell } = this;
    this.dispatch({ type: 'launching' });
    shell.config.change({ lastPlayed: shell.updates.gameVersion });
    const onShown = () => {
      if (!this.isOpen) return;
      this.cancelAndRelease();
      this.window?.destroy();
    };
    createGameWindow(shell, { onShown }).catch((error: Error) => {
      if (this.isOpen && !shell.gameWindow) void noGameWindow(shell, error);
      // The player closed the launcher before another window was open.
      else if (shell.runtime.windows.length === 0) shell.runtime.quit();
    });
  }
}
