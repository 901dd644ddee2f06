/** What other features can ask about fights. */

import { answeredBy, query } from '../../core/query';
import type { Swing } from '../../rules/combat/blow';
import type { SpellRecord } from '../../rules/entity';
import type { ItemRecord } from '../../rules/items/item';
import type { Foe, FoeEntry } from '../../scenes/foes/foe';
import type { Creature } from '../../scenes/people/creatures';
import type { TrapKind } from '../../scenes/stage';

/** `about` is shown below the name during a fight. */
export interface FoeCall {
  readonly name: string;
  readonly about: string;
}

export class Combat {
  /**
   * Fights with the player: ashore, at sea and with other players. Each returns what is left of their strength or hull,
   * from 0 to 1.
   */
  readonly battles = query<[], number>()('fights', 'ships', 'duel', 'guildBattle');
  readonly harmPlayer = answeredBy<[points: number, by: TrapKind], void>()('fights');
  /** The player has died, and nobody has helped them up. Healing does not change that. */
  readonly isPlayerDown = answeredBy<[], boolean>()('fights');
  /** Called when the player's health reaches 0. True if a feature keeps them alive and handles the rest. */
  readonly savedFromDeath = query<[], true>()('duel', 'guildBattle', 'arena', 'law');
  /** A blow that meets no foe: true if it was for another player. */
  readonly strikeOther = query<[weapon: ItemRecord | null, swing: Swing, reach: number], true>()(
    'duel',
    'guildBattle',
  );
  /** The player's blow, arrow or spell lands on a person who does not fight. */
  readonly strikePerson = answeredBy<[creature: Creature, by: ItemRecord | SpellRecord | null], void>()(
    'violence',
  );
  /** Whether people hide from a fight in the streets. */
  readonly clearsStreets = answeredBy<[], boolean>()('raids');
  /** Whether companions must stay away, as in the arena. */
  readonly alone = answeredBy<[], boolean>()('arena');
  /** The player is a prisoner, who is fed and can sleep. */
  readonly isFed = query<[], true>()('arena');
  /** The player talks to a foe that was ordered to wait. False if it has nothing to say. */
  readonly speakToFoe = answeredBy<[foe: Foe], boolean>()('quest');
  /**
   * The quest of a foe that friends fight together, by its key, and what the quest has placed on it. Null if the player
   * does not do that quest.
   */
  readonly friendsFoe = query<[key: string], Pick<FoeEntry, 'quest' | 'loot' | 'saved'>>()('quest');
  /** Whether the people of a site in the wilderness are those of another player's game, alive or dead. */
  readonly isPeopledByOthers = query<[site: string], true>()('otherPlayers');
  /** Whether words cannot calm a foe. */
  readonly isResolute = query<[foe: Foe], true>()('quest');
  /** Name and description of a named foe. */
  readonly foeCall = query<[foe: Foe], FoeCall>()('quest', 'bands', 'arena', 'law');

  inBattle(): boolean {
    return this.battles.first() !== null;
  }
}
