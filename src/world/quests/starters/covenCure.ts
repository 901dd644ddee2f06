/** The Glenmoril witches cure lycanthropy for players with a good reputation. */

import { FACTION } from '../../../core/codes/factions';
import type { QuestEngine } from '../../../quests/machine/engine';
import { factionOf, reputationWith } from '../../../rules/guilds/factions';
import { cureInfections } from '../../../rules/magic/afflictions';
import { liveLycanthropy } from '../../../rules/magic/lycanthropy';
import type { StandingPerson } from '../../../scenes/scene';
import { t } from '../../../text/textManager';
import type { TalkTopic } from '../../../ui/talk/enhancedTalk';
import type { Uses } from '../../uses';
import { isWitch } from '../questGivers';
import { callOffHunt } from './questLetters';

/**
 * Offers a talk topic to the witches and carries out the cure when the player picks it. Infections
 * and the hunter's quest are handled together here.
 */
export class CovenCure {
  constructor(
    private readonly world: Uses<'player'>,
    private readonly engine: QuestEngine,
  ) {}

  /**
   * Reputation is not tested here. A lycanthrope in poor standing still sees the topic and learns
   * the reason from the answer.
   */
  topics(person: StandingPerson): readonly TalkTopic[] {
    const isTheirs = person.scene.location?.storedName === factionOf(FACTION.GlenmorilWitches)?.name;
    if (!isTheirs || !isWitch(person) || !liveLycanthropy(this.world.player)) return [];
    return [{ label: t('coven.cure.ask'), answer: () => this.#lift() }];
  }

  #lift(): string {
    const { player } = this.world;
    // A reputation of 0 is refused, and 1 is enough.
    if (reputationWith(player, FACTION.GlenmorilWitches) <= 0) return t('coven.cure.first');
    cureInfections(player);
    // Must follow the cure, because callOffHunt returns at once while the curse is still active.
    callOffHunt(this.engine, player);
    return t('coven.cure.done');
  }
}
