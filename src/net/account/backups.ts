/** Matches the player's own saves with their backups at the account service, and finds the newer of the two. */

import { isNumber, recordsOf, textOf } from '../../core/loose';
import { ownKindOf, readSaveInfo, type SaveInfo, type SlotEntry } from '../../systems/saves/saveSlots';
import type { AccountService, Refused } from './accountService';

export interface Backup {
  readonly key: string;
  readonly info: SaveInfo;
  /** Time of the backup. */
  readonly at: number;
}

type Known = SlotEntry & { readonly info: SaveInfo };

export type BackupState =
  | { readonly kind: 'none' }
  /** The service has exactly this save, an older one of the same slot, or a newer one from another computer. */
  | { readonly kind: 'saved' | 'wait' | 'newer'; readonly backup: Backup };

export interface BackupRows {
  readonly here: readonly { readonly entry: Known; readonly state: BackupState }[];
  /** Backups of saves that this computer does not have. */
  readonly elsewhere: readonly Backup[];
}

/** Equal for the same character and slot on every computer. */
export const backupKey = ({ slot, info }: Known): string => `${info.life ?? info.name} ${slot}`;

export async function listBackups(service: AccountService): Promise<readonly Backup[] | Refused> {
  const answer = await service.ask('backups');
  if (!answer.ok) return answer;
  return recordsOf(answer['backups']).flatMap(({ key, info, at }) => {
    const known = readSaveInfo(info);
    return known && textOf(key) !== '' && isNumber(at) ? [{ key: textOf(key), info: known, at }] : [];
  });
}

export function matchBackups(entries: readonly SlotEntry[], backups: readonly Backup[]): BackupRows {
  const known = entries.filter((entry): entry is Known => entry.info !== undefined);
  const stateOf = (entry: Known): BackupState => {
    const same = backups.find(({ info }) => info.stamp === entry.info.stamp);
    if (same) return { kind: 'saved', backup: same };
    const backup = backups.find(({ key }) => key === backupKey(entry));
    if (!backup) return { kind: 'none' };
    return { kind: backup.info.savedAt > entry.info.savedAt ? 'newer' : 'wait', backup };
  };
  const here = known.map((entry) => ({ entry, state: stateOf(entry) }));
  const met = new Set(here.map(({ state }) => (state.kind === 'none' ? null : state.backup)));
  return { here, elsewhere: backups.filter((backup) => !met.has(backup)) };
}

/**
 * The key for a save's next backup, and the backup of another save that it replaces. Slots are used again after a
 * save was deleted, and on a new computer, so that backup may be the only copy. Autosaves and quick saves replace their
 * own kind here, too, and need no question.
 */
export function nextBackup({ entry, state }: BackupRows['here'][number]): {
  readonly key: string;
  readonly replaces: Backup | null;
} {
  if (state.kind === 'saved') return { key: state.backup.key, replaces: null };
  const isAsked = state.kind === 'newer' || (state.kind === 'wait' && ownKindOf(entry) === null);
  return { key: backupKey(entry), replaces: isAsked ? state.backup : null };
}
