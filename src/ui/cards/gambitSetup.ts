/** What one settles before a battle with a regular: whom one challenges, for how much, and whose king leads the army. */

import { Emitter } from '../../core/emitter';
import { CROWNS, type Crown, PLAIN_CROWNS } from '../../rules/cards/gambit/army';
import { type Battle, emptyBoard } from '../../rules/cards/gambit/battle';
import { playUiSound } from '../skin/uiSounds';
import { t } from '../words';
import type { Opponent } from './opponent';

/** The multiples of a regular's least stake that one can put down. */
export const STAKES = [1, 2, 4] as const;

export abstract class GambitSetup {
  /** The place of the one who is challenged. */
  regular = 0;
  /** Null for fun. */
  stakeMult: number | null = null;
  /** The place in CROWNS. */
  crown = CROWNS.indexOf(PLAIN_CROWNS[0]);
  phase: 'setup' | 'army' = 'setup';
  /** What the regular has said last. */
  said = '';
  readonly changed = new Emitter();

  constructor(readonly regs: readonly Opponent[]) {}

  abstract gold(): number;
  /** Shows those around what stands on the board. */
  abstract lay(battle: Battle, crowns: readonly [Crown, Crown]): void;

  get foe(): Opponent | undefined {
    return this.regs[this.regular];
  }

  /** The multiples that the player can pay, and the regular can pay out. */
  get stakes(): readonly number[] {
    const { foe } = this;
    return foe ? STAKES.filter((times) => foe.stake * times <= Math.min(this.gold(), foe.purse())) : [];
  }

  /** In gold; 0 for fun. */
  get stake(): number {
    return (this.foe?.stake ?? 0) * (this.stakeMult ?? 0);
  }

  get #canPlay(): boolean {
    return this.foe !== undefined && (this.stakeMult === null || this.stakes.includes(this.stakeMult));
  }

  /** Applies one choice; what cannot be chosen changes nothing. */
  chooseSetup(kind: 'regular' | 'stake' | 'crown' | 'next', value = -1): void {
    if (kind === 'regular' && this.regs[value] && value !== this.regular) {
      this.regular = value;
      this.stakeMult = null;
      this.said = t('cards.kingsGambit.bark.invite');
    } else if (kind === 'stake' && value === 0) this.stakeMult = null;
    else if (kind === 'stake' && this.stakes.includes(value)) {
      this.stakeMult = value;
      playUiSound('CoinsDrop');
    } else if (kind === 'crown' && CROWNS[value]) {
      this.crown = value;
      // Before the battle only the kings face each other.
      this.lay(emptyBoard(), [CROWNS[value], PLAIN_CROWNS[1]]);
    } else if (kind === 'next' && this.#canPlay) this.phase = 'army';
    this.changed.emit();
  }

  /** Back to the choice of whom to challenge; the last game may have cost what would be staked. */
  chooseAnew(): void {
    this.phase = 'setup';
    this.said = '';
    if (!this.#canPlay) this.stakeMult = null;
    this.changed.emit();
  }
}
