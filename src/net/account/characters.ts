/**
 * Characters of the shared world: fetched from the account service when one plays them, and kept there. Each save first goes
 * into the page's own storage, so that it outlives a line that breaks, and then to the service, which takes only what
 * is built on the save it has.
 */

import { intUpTo, isRecord } from '../../core/loose';
import { type OnlineCharacter, readOnlineCharacter } from '../../rules/online/account';
import { type PageStorage, pageStorage } from '../../systems/pageStorage';
import type { SaveBody } from '../../systems/saves/saveSections';
import { newSave, readSave, type Save, type SaveInfo, type SaveSummary } from '../../systems/saves/saveSlots';
import type { OnlineStart } from '../../systems/worldStart';
import type { AccountService, Refused } from './accountService';

const PENDING = 'corvel.realm.';
const RETRY_MS = 15_000;

interface PendingSave {
  /** The service's save that it follows. */
  readonly seq: number;
  /** Stamps of saves that were sent after it: one may have arrived although no answer came back. */
  readonly sent: readonly string[];
  readonly save: Save;
}

function readPending(storage: PageStorage, character: string): PendingSave | null {
  try {
    const raw: unknown = JSON.parse(storage.getItem(PENDING + character) ?? 'null');
    if (!isRecord(raw)) return null;
    const seq = intUpTo(raw['seq'], Number.MAX_SAFE_INTEGER);
    const answer = readSave(JSON.stringify(raw['save']));
    const sent = Array.isArray(raw['sent']) ? raw['sent'].map(String) : [];
    return seq !== null && answer.ok ? { seq, sent, save: answer.save } : null;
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

/** Saves on their way: whoever opens a character waits for them, or would begin with an older one. */
const underWay = new Set<Promise<void>>();

/** From now on this device plays the character; answers with what the world needs to begin. */
export async function openCharacter(
  service: AccountService,
  id: string,
  storage: PageStorage = pageStorage,
): Promise<{ readonly save: Save | null; readonly online: OnlineStart } | Refused> {
  await Promise.allSettled([...underWay]);
  const answer = await service.ask('play', { id });
  if (!answer.ok) return answer;
  const character = readOnlineCharacter(answer['character']);
  const seq = intUpTo(answer['seq'], Number.MAX_SAFE_INTEGER);
  const kept = answer['save'] ? readSave(JSON.stringify(answer['save'])) : null;
  if (!character || seq === null || (kept && !kept.ok)) return { ok: false, code: 'noData', args: {} };
  // What never reached the service counts as long as nobody has played on without it.
  const pending = readPending(storage, id);
  const known = kept?.ok ? kept.save : null;
  const follows = pending && (pending.seq === seq || pending.sent.includes(known?.info.stamp ?? ''));
  const save = follows ? pending.save : known;
  return { save, online: { character: id, name: character.name, seq, deals: answer['deals'] } };
}

export class SaveKeeper {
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
    /** Somebody else plays the character now: nothing more is kept. */
    private readonly lost: (answer: Refused) => void,
    private readonly storage: PageStorage = pageStorage,
  ) {
    this.#seq = start.seq;
  }

  /** Kept on this device when it returns. Throws what the storage throws, but the service gets the save anyway. */
  keep = (summary: SaveSummary, sections: SaveBody): SaveInfo => {
    // A copy: it is sent later, and the sections may hand over what they go on changing.
    const save = JSON.parse(JSON.stringify(newSave(summary, sections, Date.now()))) as Save;
    this.#latest = save;
    try {
      this.#store(save);
    } finally {
      this.#begin();
    }
    return save.info;
  };

  #begin(): void {
    if (this.#sending) return;
    // If `#sending` stayed set after an error, no later save would be sent.
    const sending = this.#send().catch((error: unknown) => {
      console.warn('[saves] not sent, will retry:', error);
      this.#sending = null;
      this.#retryLater();
    });
    this.#sending = sending;
    underWay.add(sending);
    void sending.finally(() => underWay.delete(sending));
  }

  #retryLater(): void {
    if (!this.#ended) this.#retry = setTimeout(() => this.#begin(), RETRY_MS);
  }

  #store(save: Save): void {
    const pending: PendingSave = { seq: this.#seq, sent: this.#sent, save };
    this.storage.setItem(PENDING + this.start.character, JSON.stringify(pending));
  }

  /** Writes down that the save is on its way. Where the disk is full, the service has it all the same. */
  #noteSent(save: Save): void {
    try {
      this.#store(save);
    } catch (error) {
      console.warn('[saves] not kept on this device:', error);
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
          // It is our own save that the service has: its answer was lost.
          this.#seq = seq;
          continue;
        }
        if (answer.code === 'lease' || answer.code === 'seq' || answer.code === 'auth') {
          this.#closed = true;
          this.lost(answer);
        } else this.#retryLater();
        break;
      }
      this.#seq = intUpTo(answer['seq'], Number.MAX_SAFE_INTEGER) ?? this.#seq + 1;
      this.#sent = [];
      if (this.#latest === save) {
        this.#latest = null;
        this.storage.removeItem(PENDING + this.start.character);
      } else this.#noteSent(this.#latest);
    }
    this.#sending = null;
  }

  /** The game is over: what is on its way still arrives, and what does not lies here for the next one. */
  end(): void {
    this.#ended = true;
    clearTimeout(this.#retry);
  }

  /** Settles when everything that was kept has reached the service, or has failed to. */
  async settled(): Promise<void> {
    await this.#sending;
  }
}
