/** Saves an online character at the moment of death, because the shared world does not wait for a reload. */

export interface CheckpointGate {
  /** The character is played online. */
  readonly rarezi: boolean;
  readonly spawned: boolean;
  readonly seatOut: boolean;
  readonly duel: boolean;
  readonly walkWaiting: boolean;
}

/**
 * Offline the player's own last save is worth more than one beside the killer. Only online characters are
 * saved where they died, because their world has gone on.
 */
export function allowsCheckpoint({ rarezi, spawned, seatOut, duel, walkWaiting }: CheckpointGate): boolean {
  return rarezi && spawned && !seatOut && !duel && !walkWaiting;
}

export interface SaveTarget {
  readonly lost: boolean;
  /** Returns whether the save was written. */
  quickSave(options: { readonly quiet: true }): boolean;
}

export class DeathCheckpoint {
  /** Time of the last checkpoint, from `performance.now()`. */
  at: number | null = null;

  constructor(
    private readonly player: () => { health: number },
    private readonly now: () => number = () => performance.now(),
  ) {}

  /** `otherwise` saves the character if there is no save target. */
  write(gate: CheckpointGate, target: SaveTarget | null, otherwise: () => boolean): boolean {
    if (!allowsCheckpoint(gate)) return false;
    const player = this.player();
    const { health } = player;
    try {
      // The character must be alive when the save is loaded.
      player.health = Math.max(1, health);
      this.at = this.now();
      if (!target) return otherwise();
      return !target.lost && target.quickSave({ quiet: true });
    } catch (error) {
      console.error('[save] saving at the moment of death failed:', error);
      return false;
    } finally {
      player.health = health;
    }
  }
}
