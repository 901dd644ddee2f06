import path from 'node:path';

/** The folder keeps this name even if the game is renamed, so that old saves are found. */
const STORAGE_FOLDER = 'Corvelline Web';

/** The folder with the player's saves and settings. */
export function storageRootOf(
  applicationData: string,
  env: Readonly<Record<string, string | undefined>>,
): string {
  return env['CORVEL_USER_DATA'] || path.join(applicationData, STORAGE_FOLDER);
}
