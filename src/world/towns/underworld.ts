/** The guilds of the underworld are hard on whoever fails them, for those who have asked for it. */

import type { Entity } from '../../rules/entity';
import { changeReputation, reputationWith } from '../../rules/guilds/factions';
import { GUILDS, membershipIn } from '../../rules/guilds/guilds';
import { nameOf } from '../../rules/tableNames';
import { modWants } from '../../systems/settings/modSettings';
import { t } from '../../text/textManager';

const UNDERWORLD: readonly string[] = ['ThievesGuild', 'DarkBrotherhood'];

/** Changes what a faction thinks; answers what the player is told when that costs them their place in a guild. */
export function judgeDeed(character: Entity, faction: number, by: number): string | null {
  changeReputation(character, faction, by);
  const guild = GUILDS.find((row) => row.faction === faction);
  const isHarsh =
    by < 0 &&
    guild !== undefined &&
    UNDERWORLD.includes(guild.key) &&
    modWants('roleplayRealism', 'underworldExpulsion');
  if (!isHarsh) return null;
  // Failure counts twice there.
  changeReputation(character, faction, by);
  if (!membershipIn(character, guild.key) || reputationWith(character, faction) >= 0) return null;
  character.guilds = character.guilds?.filter((membership) => membership.guild !== guild.key) ?? [];
  return t('guild.expelled', { name: nameOf('guild', guild.name) });
}
