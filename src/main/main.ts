/** The game page's entry. */

import type { UpdateLine } from '../core/shell';
import { startLanguage } from '../systems/language/language';
import { pageWish, secondPassed } from '../systems/pageReport';
import { ensureWebGL2 } from '../ui/menu/webglCheck';
import { offerLanguage } from '../ui/settings/languages';
import { acceptDroppedFiles } from './droppedFiles';
import { reportErrors } from './errorReport';
import { onSecond } from './lowFpsHint';
import { start } from './play';

/**
 * Scenes that can be looked at by themselves, before or beside the game: `npm run shot -- --query lab=NAME`,
 * and `--query language=de` for one of the other languages.
 * Each module of `src/main/lab` exports `show(stage)` and calls `reportLoaded` when it stands.
 */
const labs = import.meta.glob<{ show(stage: HTMLElement): void | Promise<void> }>('./lab/*.{ts,tsx}');

function tellUpdate(line: UpdateLine): void {
  // The menu of the window says the same.
  import('../ui/updateLine').then(
    ({ showUpdateLine }) => showUpdateLine(line),
    (error: unknown) => console.warn('[update] the line about a new version is missing:', error),
  );
}

async function boot(): Promise<void> {
  reportErrors();
  secondPassed.on(onSecond);
  acceptDroppedFiles();
  await startLanguage(pageWish('language') ?? undefined);
  const lab = pageWish('lab');
  if (lab !== null) {
    const load = labs[`./lab/${lab}.ts`] ?? labs[`./lab/${lab}.tsx`];
    if (!load) throw new Error(`There is no lab page "${lab}".`);
    await (await load()).show(document.body);
    return;
  }
  const { atMenu } = await start();
  // Tells the shell that the game came up: without it an update is taken back at the next start.
  window.corvelShell?.onUpdateReady(tellUpdate);
  await atMenu;
  await ensureWebGL2();
  await offerLanguage();
}

void boot();
