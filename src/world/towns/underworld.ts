/** With a setting on, the underworld's guilds expel members who fail them. */

import type { Entity } from '../../rules/entity';
import { changeReputation, reputationWith } from '../../rules/guilds/factions';
import { GUILDS, membershipIn, SECRET_GUILDS } from '../../rules/guilds/guilds';
import { nameOf } from '../../rules/tableNames';
import { isModSwitchOn } from '../../systems/settings/modSettings';
import { t } from '../../text/textManager';

/**
 * Changes a character's reputation with a faction. Returns the message if that costs them their membership.
 */
export function applyReputationChange(character: Entity, faction: number, by: number): string | null {
  changeReputation(character, faction, by);
  const guild = GUILDS.find((row) => row.faction === faction);
  const isHarsh =
    by < 0 &&
    guild !== undefined &&
    SECRET_GUILDS.includes(guild.key) &&
    isModSwitchOn('roleplayRealism', 'underworldExpulsion');
  if (!isHarsh) return null;
  // A failure counts twice in these guilds.
  changeReputation(character, faction, by);
  if (!membershipIn(character, guild.key) || reputationWith(character, faction) >= 0) return null;
  character.guilds = character.guilds?.filter((membership) => membership.guild !== guild.key) ?? [];
  return t('guild.expelled', { name: nameOf('guild', guild.name) });
}
