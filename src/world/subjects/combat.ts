/** Fights, as those who are no part of them ask about them. */

import { answeredBy, query } from '../../core/query';
import type { Swing } from '../../rules/combat/blow';
import type { SpellRecord } from '../../rules/entity';
import type { ItemRecord } from '../../rules/items/item';
import type { Foe } from '../../scenes/foes/foe';
import type { Creature } from '../../scenes/people/creatures';
import type { TrapKind } from '../../scenes/stage';

/** `about` stands under the name while the player fights them. */
export interface FoeCall {
  readonly name: string;
  readonly about: string;
}

export class Combat {
  /** Whether somebody is after the player. */
  readonly inBattle = answeredBy<[], boolean>()('fights');
  readonly harmPlayer = answeredBy<[points: number, by: TrapKind], void>()('fights');
  /** At the last moment: true if a feature keeps the player alive, and has seen to what follows. */
  readonly savedFromDeath = query<[], true>()('duel', 'guildBattle', 'arena');
  /** A blow that meets no foe: true if it was for another player. */
  readonly strikeOther = query<[weapon: ItemRecord | null, swing: Swing, reach: number], true>()(
    'duel',
    'guildBattle',
  );
  /** The player's blow, arrow or spell lands on a person who does not fight. */
  readonly strikePerson = answeredBy<[creature: Creature, by: ItemRecord | SpellRecord | null], void>()(
    'violence',
  );
  /** Whether nobody may stand by the player, as on the sand of an arena. */
  readonly alone = answeredBy<[], boolean>()('arena');
  /** The player speaks to a foe that was told to wait: false if it has nothing to say. */
  readonly speakToFoe = answeredBy<[foe: Foe], boolean>()('quest');
  /** For a foe that has a name of its own. */
  readonly foeCall = answeredBy<[foe: Foe], FoeCall | null>()('bands');
}
