/**
 * Characters of the shared world, and their saves. Each save is first stored on this device, in case the connection
 * fails, and then sent to the service, which only accepts it if it follows the last one.
 */

import { Emitter } from '../../core/emitter';
import { intUpTo, isRecord } from '../../core/loose';
import { ONLINE_SAVE_PREFIX } from '../../core/shell';
import { loadCharacter, writeCharacter } from '../../rules/character/savedCharacter';
import type { Entity } from '../../rules/entity';
import { type OnlineCharacter, readOnlineCharacter } from '../../rules/online/account';
import { type PageStorage, pageStorage } from '../../systems/pageStorage';
import type { SaveBody } from '../../systems/saves/saveSections';
import { newSave, readSave, type Save, type SaveInfo, type SaveSummary } from '../../systems/saves/saveSlots';
import type { OnlineStart, WorldStart } from '../../systems/worldStart';
import type { AccountService, Refused } from './accountService';

const RETRY_MS = 15_000;
const FINAL_REFUSALS: readonly string[] = ['saveTooLarge', 'body', 'badEntry'];

interface PendingSave {
  /** `seq` of the service's save that this one follows. */
  readonly seq: number;
  /** Stamps of saves sent since then: one may have arrived although its answer was lost. */
  readonly sent: readonly string[];
  readonly save: Save;
}

function readPending(storage: PageStorage, character: string): PendingSave | null {
  try {
    const raw: unknown = JSON.parse(storage.getItem(ONLINE_SAVE_PREFIX + character) ?? 'null');
    if (!isRecord(raw)) return null;
    const seq = intUpTo(raw['seq'], Number.MAX_SAFE_INTEGER);
    const answer = readSave(JSON.stringify(raw['save']));
    const sent = Array.isArray(raw['sent']) ? raw['sent'].map(String) : [];
    return seq !== null && answer.ok ? { seq, sent, save: answer.save } : null;
  } catch {
    return null;
  }
}

/**
 * Stores a new character on this device until its first save replaces it: the game may be closed while the world
 * loads.
 */
export function keepNewCharacter(id: string, character: Entity, storage: PageStorage = pageStorage): void {
  try {
    storage.setItem(ONLINE_SAVE_PREFIX + id, JSON.stringify({ created: writeCharacter(character) }));
  } catch (error) {
    console.warn('[saves] the new character is not stored on this device:', error);
  }
}

function readNewCharacter(storage: PageStorage, id: string): Entity | null {
  try {
    const raw: unknown = JSON.parse(storage.getItem(ONLINE_SAVE_PREFIX + id) ?? 'null');
    return isRecord(raw) ? loadCharacter(raw['created']) : null;
  } catch {
    return null;
  }
}

export async function listCharacters(service: AccountService): Promise<readonly OnlineCharacter[] | Refused> {
  const answer = await service.ask('characters');
  if (!answer.ok) return answer;
  const list = answer['characters'];
  return Array.isArray(list) ? list.flatMap((one) => readOnlineCharacter(one) ?? []) : [];
}

/** Saves that are being sent. `openCharacter` waits for them, because it would get an older one otherwise. */
const pendingSaves = new Set<Promise<void>>();

/**
 * Lets this device play the character. Returns what the world needs: the newest save, or the new character if there is
 * none yet.
 */
export async function openCharacter(
  service: AccountService,
  id: string,
  storage: PageStorage = pageStorage,
): Promise<(WorldStart & { readonly online: OnlineStart }) | Refused> {
  await Promise.allSettled([...pendingSaves]);
  const answer = await service.ask('play', { id });
  if (!answer.ok) return answer;
  const character = readOnlineCharacter(answer['character']);
  const seq = intUpTo(answer['seq'], Number.MAX_SAFE_INTEGER);
  const kept = answer['save'] ? readSave(JSON.stringify(answer['save'])) : null;
  if (!character || seq === null || (kept && !kept.ok)) return { ok: false, code: 'noData', args: {} };
  // A save that never reached the service is used, unless the character was played elsewhere since.
  const pending = readPending(storage, id);
  const known = kept?.ok ? kept.save : null;
  const follows = pending && (pending.seq === seq || pending.sent.includes(known?.info.stamp ?? ''));
  const save = follows ? pending.save : known;
  const online = { character: id, name: character.name, seq, deals: answer['deals'] };
  if (save) return { save, online };
  const created = readNewCharacter(storage, id);
  return created ? { character: created, online } : { online };
}

export class SaveUploader {
  /** The service has taken this save. */
  readonly stored = new Emitter<[Save]>();
  /** The service will not take such a save, however often it is sent. Emitted once until it takes one. */
  readonly refused = new Emitter<[Refused]>();
  #isRefused = false;
  #seq: number;
  #latest: Save | null = null;
  #sent: string[] = [];
  #sending: Promise<void> | null = null;
  #retry: ReturnType<typeof setTimeout> | undefined;
  #closed = false;
  #ended = false;

  constructor(
    private readonly service: AccountService,
    private readonly start: Pick<OnlineStart, 'character' | 'seq'>,
    /** Called when another device plays the character, or the session has ended. No more saves are sent. */
    private readonly onLost: (answer: Refused) => void,
    private readonly storage: PageStorage = pageStorage,
  ) {
    this.#seq = start.seq;
  }

  /**
   * Stores the save on this device and begins to send it. Throws if the storage does, but the service gets the save
   * anyway.
   */
  save = (summary: SaveSummary, sections: SaveBody): SaveInfo => {
    // A copy, because the game may change the sections before they are sent.
    const save = JSON.parse(JSON.stringify(newSave(summary, sections, Date.now()))) as Save;
    this.#latest = save;
    try {
      this.#store(save);
    } finally {
      this.#startSending();
    }
    return save.info;
  };

  #startSending(): void {
    if (this.#sending) return;
    // If `#sending` stayed set after an error, no later save would be sent.
    const sending = this.#send().catch((error: unknown) => {
      console.warn('[saves] not sent, will retry:', error);
      this.#sending = null;
      this.#retryLater();
    });
    this.#sending = sending;
    pendingSaves.add(sending);
    void sending.finally(() => pendingSaves.delete(sending));
  }

  #retryLater(): void {
    if (!this.#ended) this.#retry = setTimeout(() => this.#startSending(), RETRY_MS);
  }

  #store(save: Save): void {
    const pending: PendingSave = { seq: this.#seq, sent: this.#sent, save };
    this.storage.setItem(ONLINE_SAVE_PREFIX + this.start.character, JSON.stringify(pending));
  }

  /** Records that the save is being sent. If the disk is full, it is sent nevertheless. */
  #noteSent(save: Save): void {
    try {
      this.#store(save);
    } catch (error) {
      console.warn('[saves] not stored on this device:', error);
    }
  }

  async #send(): Promise<void> {
    clearTimeout(this.#retry);
    while (this.#latest && !this.#closed) {
      const save = this.#latest;
      this.#sent.push(save.info.stamp);
      this.#noteSent(save);
      const answer = await this.service.ask('save', { id: this.start.character, save, seq: this.#seq });
      if (!answer.ok) {
        const { stamp, seq } = answer.args;
        if (answer.code === 'seq' && typeof seq === 'number' && this.#sent.includes(String(stamp))) {
          // The service has this device's own save: its answer was lost.
          this.#seq = seq;
          continue;
        }
        if (answer.code === 'lease' || answer.code === 'seq' || answer.code === 'auth') {
          this.#closed = true;
          this.onLost(answer);
        } else if (FINAL_REFUSALS.includes(answer.code)) {
          // The next save may be smaller.
          if (!this.#isRefused) this.refused.emit(answer);
          this.#isRefused = true;
        } else this.#retryLater();
        break;
      }
      this.#seq = intUpTo(answer['seq'], Number.MAX_SAFE_INTEGER) ?? this.#seq + 1;
      this.#sent = [];
      this.#isRefused = false;
      this.stored.emit(save);
      if (this.#latest === save) {
        this.#latest = null;
        this.storage.removeItem(ONLINE_SAVE_PREFIX + this.start.character);
      } else this.#noteSent(this.#latest);
    }
    this.#sending = null;
  }

  /**
   * Call when the game ends. A save that is being sent still arrives; one that fails stays on this device for the
   * next session.
   */
  end(): void {
    this.#ended = true;
    clearTimeout(this.#retry);
  }

  /** Resolves when the current save was sent or has failed. */
  async settled(): Promise<void> {
    await this.#sending;
  }
}
