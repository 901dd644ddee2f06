/** Effects of the player's lit stars, and the window in which new ones are lit. */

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
    /** Called with the player's renown level. */
    private readonly knows: (renown: number) => void,
  ) {
    const host = { service, character, shine: this.#shine };
    this.end = input.onPressed('firmament', () => showFirmament(host));
  }

  readonly #shine = (lit: readonly string[]): void =>
    applyStars(this.world.player, lit, t('pause.door.firmament'));

  /** Without an answer, the effects stay as they were in the save. */
  async begin(): Promise<void> {
    const answer = await this.service.ask('stars', { character: this.character });
    if (!answer.ok) return;
    this.#shine(starsOf(answer));
    this.knows(numberOf(answer['renown'], 1));
  }
}
