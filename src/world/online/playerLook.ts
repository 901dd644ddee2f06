/**
 * The player's look for others: their own gear, and a default figure for their class where there is no art for it.
 */

import type { PersonLook } from '../../core/codes/people';
import type { Entity, Skill } from '../../rules/entity';
import { beastOf } from '../../rules/magic/lycanthropy';
import { liveVampirism } from '../../rules/magic/vampirism';
import type { PeerLook } from '../../rules/online/looks';
import { packDoll, packLayers, wornLayers } from '../../rules/online/wornLook';
import { readSetting } from '../../systems/settings/settings';

/** The first row with one of the class's primary skills decides. */
const DRESSES: readonly (readonly [skills: readonly Skill[], man: PersonLook, woman: PersonLook])[] = [
  [['Destruction', 'Mysticism', 'Thaumaturgy', 'Illusion', 'Alteration'], 'mageMan', 'mageWoman'],
  [['Lockpicking', 'Pickpocket', 'Backstabbing', 'Stealth'], 'thiefMan', 'thiefWoman'],
  [['Restoration', 'Medical'], 'priestMan', 'priestWoman'],
  [['LongBlade', 'Axe', 'BluntWeapon'], 'knightMan', 'knightWoman'],
  [['Streetwise', 'Etiquette', 'Mercantile'], 'bardMan', 'bardWoman'],
];

export function playerLook(player: Entity): PeerLook {
  const { career, gender, level, race, face = 0, equip } = player;
  const dress = DRESSES.find(([skills]) => skills.some((skill) => career.primarySkills.includes(skill)));
  const [, man, woman] = dress ?? [[], 'fighterMan', 'fighterWoman'];
  return {
    figure: gender === 'female' ? woman : man,
    beast: beastOf(player),
    isPale: liveVampirism(player) !== null,
    level,
    race,
    career: career.name,
    gender,
    face,
    worn: packLayers(wornLayers(equip.slots)),
    doll: packDoll(equip.slots),
    onMap: readSetting('Peers', 'Show'),
  };
}
