/** What the stars give that the player has lit, and the window in which new ones are. */

import { numberOf } from '../../core/loose';
import type { AccountService } from '../../net/account/accountService';
import { applyStars } from '../../rules/online/firmamentBook';
import { input } from '../../systems/input/input';
import { t } from '../../text/textManager';
import { showFirmament, starsOf } from '../../ui/online/firmamentWindow';
import type { Uses } from '../uses';

export class Firmament {
  readonly end: () => void;

  constructor(
    private readonly world: Uses<'player'>,
    private readonly service: AccountService,
    private readonly character: string,
    /** Hears of the player's renown. */
    private readonly knows: (renown: number) => void,
  ) {
    const host = { service, character, shine: this.#shine };
    this.end = input.onPressed('firmament', () => showFirmament(host));
  }

  readonly #shine = (lit: readonly string[]): void =>
    applyStars(this.world.player, lit, t('pause.door.firmament'));

  /** Without an answer the stars shine as they did when the character was kept last. */
  async begin(): Promise<void> {
    const answer = await this.service.ask('stars', { character: this.character });
    if (!answer.ok) return;
    this.#shine(starsOf(answer));
    this.knows(numberOf(answer['renown'], 1));
  }
}
