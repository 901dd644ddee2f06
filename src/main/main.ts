/** Entry point of the game page. */

import { readKeyLabels } from '../systems/input/keyLabels';
import { startLanguage } from '../systems/language/language';
import { queryParam, secondPassed } from '../systems/pageReport';
import { ensureWebGL2 } from '../ui/menu/webglCheck';
import { offerLanguage } from '../ui/settings/languages';
import { showUpdateLine } from '../ui/updateLine';
import { acceptDroppedFiles } from './droppedFiles';
import { reportErrors } from './errorReport';
import { onSecond } from './lowFpsHint';
import { start } from './play';

/**
 * Test pages that replace the game: `npm run shot -- --query lab=NAME`.
 * Each module in `src/main/lab` exports `show(stage)` and calls `reportLoaded` when it is ready.
 */
const labs = import.meta.glob<{ show(stage: HTMLElement): void | Promise<void> }>('./lab/*.{ts,tsx}');

async function boot(): Promise<void> {
  reportErrors();
  secondPassed.on(onSecond);
  acceptDroppedFiles();
  // The first page shows no keys, so nothing waits for it.
  void readKeyLabels();
  await startLanguage(queryParam('language') ?? undefined);
  const lab = queryParam('lab');
  if (lab !== null) {
    const load = labs[`./lab/${lab}.ts`] ?? labs[`./lab/${lab}.tsx`];
    if (!load) throw new Error(`There is no lab page "${lab}".`);
    await (await load()).show(document.body);
    return;
  }
  const { atMenu } = await start();
  // Also tells the shell that this version has started. Without that, the next start rolls the update back.
  window.corvelShell?.onUpdateReady(showUpdateLine);
  await atMenu;
  await ensureWebGL2();
  await offerLanguage();
}

void boot();
