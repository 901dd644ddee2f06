/** A quiet save at the moment of death, for those who go on in a world that does not wait for them. */

export interface CheckpointGate {
  /** The character lives online. */
  readonly rarezi: boolean;
  readonly spawned: boolean;
  readonly seatOut: boolean;
  readonly duel: boolean;
  readonly walkWaiting: boolean;
}

/**
 * Offline the player's own last save is worth more than one beside the killer: only online characters, whose
 * world has gone on, are kept where they fell.
 */
export function allowsCheckpoint({ rarezi, spawned, seatOut, duel, walkWaiting }: CheckpointGate): boolean {
  return rarezi && spawned && !seatOut && !duel && !walkWaiting;
}

export interface SaveTarget {
  readonly lost: boolean;
  /** Answers whether it was written. */
  quickSave(options: { readonly quiet: true }): boolean;
}

export class DeathCheckpoint {
  /** When the last one was written, in milliseconds of the page. */
  at: number | null = null;

  constructor(
    private readonly player: () => { health: number },
    private readonly now: () => number = () => performance.now(),
  ) {}

  /** `otherwise` keeps the character where there is no save to write to. */
  write(gate: CheckpointGate, target: SaveTarget | null, otherwise: () => boolean): boolean {
    if (!allowsCheckpoint(gate)) return false;
    const player = this.player();
    const { health } = player;
    try {
      // Nobody wakes up dead.
      player.health = Math.max(1, health);
      this.at = this.now();
      if (!target) return otherwise();
      return !target.lost && target.quickSave({ quiet: true });
    } catch (error) {
      console.error('[wild] the death checkpoint failed', error);
      return false;
    } finally {
      player.health = health;
    }
  }
}
