/*
 * Takes 5 from a guild member's reputation of 1 and checks whether they stay. A forgiving guild
 * ends at 1 - 5 = -4; a harsh one counts the loss twice, 1 - 10 = -9, and expels below 0.
 */
import { afterEach, expect, it } from 'vitest';
import { reputationWith } from '../../rules/guilds/factions';
import { GUILDS, membershipIn } from '../../rules/guilds/guilds';
import { testCharacter } from '../../rules/testCharacter';
import { featuresDefaults } from '../../systems/settings/featureTiles';
import { writeModSetting } from '../../systems/settings/modSettings';
import { applyReputationChange } from './underworld';

// Otherwise the setting written by one case would carry over into the next.
afterEach(featuresDefaults);

it.each([
  ['thieves forgive like other guilds while the setting is off', 'ThievesGuild', false, -4, true],
  ['thieves expel a member who fails them while the setting is on', 'ThievesGuild', true, -9, false],
  ['mages forgive although the setting is on', 'MagesGuild', true, -4, true],
])('%s', (_, key, harsh, reputation, stays) => {
  const { faction } = GUILDS.find((guild) => guild.key === key)!;
  const ada = testCharacter({
    guilds: [{ guild: key, rank: 1, joinedAt: 0 }],
    factionReputation: { [faction]: 1 },
  });
  writeModSetting('roleplayRealism', 'Enabled', harsh);
  const told = applyReputationChange(ada, faction, -5);
  // A message comes only with an expulsion, so `stays` is expected for both membership and
  // silence.
  expect([reputationWith(ada, faction), membershipIn(ada, key) !== null, told === null]).toEqual([
    reputation,
    stays,
    stays,
  ]);
});
