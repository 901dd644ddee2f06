/** The foes as the data folder names them, from the game's own table. */

import type { MonsterRecord } from '../../../src/assets/classic/monsterFile';
import { foeArchive } from '../../../src/core/codes/textures';
import { FOES } from '../../../src/rules/foes/foeTable';

/** Each foe has ten sound numbers of its own, of which it uses three. */
const FIRST_VOICE = 10000;

export function monsters(): ReadonlyMap<number, MonsterRecord> {
  return new Map(
    FOES.map((foe) => {
      const voice = FIRST_VOICE + foe.id * 10;
      const record: MonsterRecord = {
        name: foe.name,
        figure: foeArchive(foe.id),
        farVoice: voice,
        nearVoice: voice + 1,
        attackVoice: voice + 2,
        height: foe.height,
        flies: foe.moves === 'flies',
        swims: foe.moves === 'swims',
      };
      return [foe.id, record];
    }),
  );
}
