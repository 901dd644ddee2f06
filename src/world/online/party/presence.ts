/** Shows messages when party members leave or come back, and keeps their faces while they are away. */

import * as v from 'valibot';
import { GENDERS, type Gender, RACE_KEYS, type RaceKey } from '../../../core/codes/races';
import { count } from '../../../core/schema';
import { t } from '../../../text/textManager';
import { raceKeyOf } from '../../../ui/inventory/paperDoll';
import { hudText } from '../../../ui/notify';
import type { Party } from './party';

/** Milliseconds for coming back without a word, for example after a fall or with a new connection. */
const UNNOTICED_MS = 20_000;
/** Milliseconds in which a friend who has left may still be waited for. */
const MAY_RETURN_MS = 5 * 60_000;

export const FACE = v.object({
  race: v.picklist(RACE_KEYS),
  gender: v.picklist(GENDERS),
  face: count(99),
});
interface Looks {
  readonly race: string;
  readonly gender: Gender;
  readonly face?: number;
}

export interface Face {
  readonly race: RaceKey;
  readonly gender: Gender;
  readonly face: number;
}

/** Beyond all portraits: the box stays empty. */
export const UNKNOWN_FACE: Face = { race: RACE_KEYS[0], gender: 'male', face: 99 };

export const faceOf = ({ race, gender, face = 0 }: Looks): Face => ({
  race: raceKeyOf(race.toLowerCase()),
  gender,
  face,
});

export class Presence {
  readonly #faces = new Map<string, Face>();
  readonly #left = new Map<string, { readonly at: number; isTold: boolean }>();
  readonly end: () => void;

  constructor(private readonly party: Party) {
    const { line } = party;
    const undo = [
      line.peerLeft.on(({ id, look }) => {
        if (look) this.#faces.set(id, faceOf(look));
        this.#left.set(id, { at: performance.now(), isTold: false });
      }),
      line.peerCame.on(({ id }) => {
        if (this.#left.get(id)?.isTold) hudText(t('party.back', { name: party.nameOf(id) }));
        this.#left.delete(id);
      }),
    ];
    this.end = () => {
      for (const stop of undo) stop();
    };
  }

  /** The last known face; null if the player has never seen them. */
  faceOf(id: string): Face | null {
    const look = this.party.line.peers.get(id)?.look;
    return look ? faceOf(look) : (this.#faces.get(id) ?? null);
  }

  /** Members who left a moment ago and may come back. */
  get expected(): readonly string[] {
    const since = performance.now() - MAY_RETURN_MS;
    return [...this.#left].flatMap(([id, { at }]) => (at > since && this.party.isMate(id) ? [id] : []));
  }

  update(): void {
    const { party } = this;
    // While the player's own connection is down, nobody has left.
    if (party.line.status !== 'open') return;
    const now = performance.now();
    for (const [id, gone] of this.#left) {
      if (gone.isTold || now - gone.at < UNNOTICED_MS) continue;
      gone.isTold = true;
      if (party.isMate(id)) hudText(t('party.gone', { name: party.nameOf(id) }));
    }
  }

  write(): Readonly<Record<string, Face>> {
    const members = this.party.state?.members ?? [];
    return Object.fromEntries(
      members.flatMap(({ id }) => {
        const face = this.party.isMate(id) ? this.faceOf(id) : null;
        return face ? [[id, face]] : [];
      }),
    );
  }

  load(faces: Readonly<Record<string, Face>>): void {
    for (const [id, face] of Object.entries(faces)) this.#faces.set(id, face);
  }
}
