/** A check requested by the player, which always ends with a message. */

import { goesAhead } from '../lib/shellDialogs';
import type { ShellParts } from '../main/shell';
import type { MessageBox, UpdaterCheck } from '../runtime/runtime';
import { tellBox, UPDATE_BOXES } from './boxes';
import type { GameUpdates } from './gameUpdates';
import type { InstallerUpdates } from './installerUpdates';
import type { Notices } from './notices';
import type { Releases } from './releases';
import { isNewerRelease, versionOfTag } from './versions';

export interface UpdateSides {
  readonly releases: Releases;
  readonly notes: Notices;
  readonly game: GameUpdates;
  readonly installer: InstallerUpdates;
}

/**
 * Asks the game channel first, because a release it delivers needs no installer. Only when gameBox
 * returns null does the check go on, to the updater if this copy can use it, otherwise to the
 * release list.
 */
export async function checkManually(shell: ShellParts, sides: UpdateSides): Promise<void> {
  const { game, installer, releases } = sides;
  if (!releases.service) {
    await tellBox(shell, UPDATE_BOXES.alone);
    return;
  }
  const box = gameBox(await game.ask(), sides);
  if (box) await tellBox(shell, box);
  else if (installer.transport === 'updater') await checkUpdater(shell, sides);
  else await checkReleases(shell, sides);
}

function unreachable({ releases }: UpdateSides): MessageBox {
  return UPDATE_BOXES.unreachable(releases.service?.page ?? '');
}

/** Null if the installer has to be checked instead. */
function gameBox(answer: Awaited<ReturnType<GameUpdates['ask']>>, sides: UpdateSides): MessageBox | null {
  // The order matters for the answer 'game': a running download is reported before a waiting
  // version, and a version that was activated at once, with no game window open, leaves neither
  // and is recognised by found.
  const { game, notes } = sides;
  if (answer === 'offline') return unreachable(sides);
  if (answer === 'current') return UPDATE_BOXES.current(game.version);
  if (answer === 'installer') return null;
  if (game.job !== null) return UPDATE_BOXES.gameDownloading(game.job, game.version);
  // A ready update with `game` false belongs to the installer and must not be announced here.
  if (notes.ready?.game) return UPDATE_BOXES.gameReady(notes.ready.version);
  // The download may have finished or failed already.
  return game.found === game.version ? UPDATE_BOXES.gameUpdated(game.version) : null;
}

async function checkUpdater(shell: ShellParts, sides: UpdateSides): Promise<void> {
  let check: UpdaterCheck | null;
  try {
    // This also starts the download. The catch covers only the check itself; a download that fails
    // later is handled inside askUpdater.
    check = await sides.installer.askUpdater();
  } catch {
    await tellBox(shell, unreachable(sides));
    return;
  }
  // If the updater cannot install the release, the player can download it.
  if (check) await tellBox(shell, updaterBox(check.version, sides));
  else await checkReleases(shell, sides);
}

function updaterBox(version: string | null, { notes, game }: UpdateSides): MessageBox {
  const have = game.version;
  // Tested first, since a downloaded version is still newer than the running one and would
  // otherwise be reported as downloading.
  if (version !== null && version === notes.ready?.version) return UPDATE_BOXES.installerReady(version);
  // The comparison expects a release tag, so 1.3.0 is passed as app-v1.3.0. A null version counts
  // as current.
  return version !== null && isNewerRelease(have, `app-v${version}`)
    ? UPDATE_BOXES.installerDownloading(version, have)
    : UPDATE_BOXES.current(have);
}

async function checkReleases(shell: ShellParts, sides: UpdateSides): Promise<void> {
  // The version that the launcher and the game show. The application itself may be older.
  const have = sides.game.version;
  const release = await sides.releases.latest();
  const version = release && versionOfTag(release.tag);
  // A missing release also makes version null, so this test has to come first, or a failed request
  // would be shown as up to date.
  if (!release) await tellBox(shell, unreachable(sides));
  else if (!version || !isNewerRelease(have, release.tag)) await tellBox(shell, UPDATE_BOXES.current(have));
  else if (goesAhead(await tellBox(shell, UPDATE_BOXES.byHand(version, have)))) {
    shell.runtime.openAddress(release.download);
  }
}
