/**
 * Tells the service what the player gathers. It counts for the limits of all characters of the account, and proves the
 * ground: in large worlds precious ore is found only where several players have worked.
 */

import { recordOf } from '../../core/loose';
import { type MapPixel, mapIdOf } from '../../core/units';
import type { AccountService } from '../../net/account/accountService';
import type { Harvest } from '../subjects/events';
import type { Uses } from '../uses';

/** Seconds between two requests for the proven ground. */
const REQUEST_INTERVAL_S = 600;

export class SharedGround {
  /** Map ids. Null while all ground counts as proven. */
  #proven: ReadonlySet<number> | null = null;
  #untilRequest = 0;
  readonly #undo: (() => void)[];

  constructor(
    private readonly world: Uses<'events' | 'playedFrame' | 'streamer'>,
    private readonly service: AccountService,
    private readonly character: string,
    /** Takes over how often the account has gathered today. */
    private readonly countToday: (counts: Readonly<Record<string, unknown>>) => void,
  ) {
    this.#undo = [
      world.playedFrame.on((seconds) => {
        this.#untilRequest -= seconds;
        if (this.#untilRequest <= 0) void this.#ask();
      }),
      world.events.gathered.on((harvest) => void this.#report(harvest)),
    ];
  }

  isProven = (pixel: MapPixel): boolean => this.#proven?.has(mapIdOf(pixel)) ?? true;

  async #ask(): Promise<void> {
    this.#untilRequest = REQUEST_INTERVAL_S;
    const answer = await this.service.ask('ground', {});
    if (!answer.ok) return;
    this.countToday(recordOf(answer.today));
    const before = this.#proven;
    this.#proven = Array.isArray(answer.proven) ? new Set(answer.proven.map(Number)) : null;
    const isSame = before === null ? this.#proven === null : this.#proven?.size === before.size;
    if (!isSame) this.world.events.groundProven.emit();
  }

  async #report({ profession, isGreat }: Harvest): Promise<void> {
    const ground = mapIdOf(this.world.streamer.current);
    const { service, character } = this;
    const answer = await service.ask('harvest', { character, ground, profession, great: isGreat });
    if (answer.ok) this.countToday(recordOf(answer.today));
  }

  end(): void {
    for (const undo of this.#undo) undo();
  }
}
