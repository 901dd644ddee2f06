/** The application's menu, rebuilt when its content has changed. */

import path from 'node:path';
import { makeFolder } from '../lib/atomicFile';
import { SAVES_DIR } from '../lib/fileStorage';
import { folderWaitsBox } from '../lib/shellDialogs';
import type { MenuItem, ShellWindow } from '../runtime/runtime';
import { markLeaving } from './leaving';
import { locateKelth2 } from './probes';
import type { Shell } from './shell';

/**
 * Makes the folder before opening it, because it may not exist until something has been saved.
 */
export function openSavesFolder(shell: Shell): void {
  const folder = path.join(shell.storageRoot, SAVES_DIR);
  makeFolder(folder);
  shell.runtime.openFolder(folder);
}

async function locate(shell: Shell): Promise<void> {
  // While the launcher is open, it asks for the folder and shows the result.
  if (shell.launcher) {
    await shell.launcher.chooseFolder();
    return;
  }
  const { runtime, probes, config } = shell;
  const window = runtime.windows[0] ?? null;
  const folder = await locateKelth2(runtime, probes, window, config.kelth2Before);
  // Null means that the player cancelled or that the folder was refused, which `locateKelth2` has
  // already explained. The earlier folder then stays in use.
  if (folder === null) return;
  config.saveKelth2Path(folder);
  shell.served.serveNext(folder);
  // The window may have closed while the player was choosing. The choice is already stored by
  // then, so only the reload is skipped.
  if (!window || window.isClosed) return;
  // Must come right before the reload: the mark is used once and lapses after `LEAVE_ASK_MS`.
  // Without it, the reload would not count as the player leaving, and they would not be asked
  // about unsaved progress.
  markLeaving(window);
  const reads = await window.reload();
  if (!reads && !window.isClosed) await runtime.messageBox(window, folderWaitsBox(folder));
}

async function reload(shell: Shell, clicked: ShellWindow | null): Promise<void> {
  // The clicked window can be null or closed by now; then the first open window is reloaded
  // instead.
  const window = clicked && !clicked.isClosed ? clicked : shell.runtime.windows[0];
  if (!window) return;
  markLeaving(window);
  await window.reload();
}

export function buildMenu(shell: Shell): void {
  const file: MenuItem[] = [
    { label: 'Open Saves Folder', click: () => openSavesFolder(shell) },
    { label: 'Locate KELTH2 Folder...', click: () => locate(shell) },
    { separator: true },
    ...shell.updates.menuItems(),
    { separator: true },
    { role: 'quit' },
  ];
  const view: MenuItem[] = [
    { label: 'Reload', keys: 'CmdOrCtrl+R', click: (window) => reload(shell, window) },
    { role: 'fullScreen' },
    { role: 'developerTools' },
  ];
  shell.runtime.setMenu([
    { label: 'File', items: file },
    { label: 'View', items: view },
  ]);
}
