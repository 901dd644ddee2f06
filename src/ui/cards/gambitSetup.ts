/** Setup of a battle with a computer opponent: who, for how much, and the king that leads the army. */

import { Emitter } from '../../core/emitter';
import { CROWNS, type Crown, DEFAULT_CROWNS } from '../../rules/cards/gambit/army';
import { type Battle, emptyBoard } from '../../rules/cards/gambit/battle';
import { playUiSound } from '../skin/uiSounds';
import { t } from '../words';
import type { Opponent } from './opponent';

/** Possible stakes, as multiples of the opponent's base stake. */
export const STAKES = [1, 2, 4] as const;

export abstract class GambitSetup {
  /** Index into `regs` of the chosen opponent. */
  regular = 0;
  /** Null if played for fun. */
  stakeMult: number | null = null;
  /** An index into CROWNS. */
  crown = CROWNS.indexOf(DEFAULT_CROWNS[0]);
  phase: 'setup' | 'army' = 'setup';
  /** The opponent's last line. */
  said = '';
  /** The gold of the current battle. It changes hands at the end, so the game cannot be saved until then. */
  staked = 0;
  readonly changed = new Emitter();

  /** In the shared world regulars play for fun only: the service keeps the accounts. */
  constructor(
    readonly regs: readonly Opponent[],
    readonly forGold = true,
  ) {}

  abstract gold(): number;
  /** Shows a battle on the table in the world. */
  abstract lay(battle: Battle, crowns: readonly [Crown, Crown]): void;

  get foe(): Opponent | undefined {
    return this.regs[this.regular];
  }

  /** The multiples that both the player and the opponent can pay. */
  get stakes(): readonly number[] {
    return this.forGold ? STAKES.filter((times) => this.#shortOf(times) === null) : [];
  }

  /** The lowest stake that cannot be played for, and why; null if all can. */
  get refusedStake(): { readonly stake: number; readonly why: 'purse' | 'night' } | null {
    for (const times of this.forGold ? STAKES : []) {
      const why = this.#shortOf(times);
      if (why) return { stake: this.foe!.stake * times, why };
    }
    return null;
  }

  /** Who has too little gold for this stake: the player, or the opponent for tonight. */
  #shortOf(times: number): 'purse' | 'night' | null {
    const { foe } = this;
    if (!foe) return null;
    const stake = foe.stake * times;
    if (stake > foe.purse()) return 'night';
    return stake > this.gold() ? 'purse' : null;
  }

  /** In gold; 0 for fun. */
  get stake(): number {
    return (this.foe?.stake ?? 0) * (this.stakeMult ?? 0);
  }

  /** Without gold for the least stake the player may not play for fun either, unless the opponent does so tonight. */
  get canPlay(): boolean {
    if (!this.foe) return false;
    if (this.stakeMult !== null) return this.stakes.includes(this.stakeMult);
    return !this.forGold || this.#shortOf(STAKES[0]) !== 'purse';
  }

  /** Applies one choice. Invalid choices are ignored. */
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
      // Until the battle starts, only the kings are on the board.
      this.lay(emptyBoard(), [CROWNS[value], DEFAULT_CROWNS[1]]);
    } else if (kind === 'next' && this.canPlay) this.phase = 'army';
    this.changed.emit();
  }

  /**
   * Whether a battle can begin. After the last one the player or the opponent may not be able to pay the same stake: the
   * player then chooses a lower one. An opponent who has lost the evening's limit plays without a stake.
   */
  mayBegin(): boolean {
    if (this.canPlay) return true;
    this.stakeMult = null;
    return this.canPlay && this.stakes.length === 0;
  }

  /** Returns to the choice of opponent. */
  chooseAnew(): void {
    this.phase = 'setup';
    this.said = '';
    if (!this.canPlay) this.stakeMult = null;
    this.changed.emit();
  }
}
