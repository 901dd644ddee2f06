/** The foes in the data folder's format, from the game's table. */

import type { MonsterRecord } from '../../../src/assets/classic/monsterFile';
import { foeVoice } from '../../../src/core/codes/sounds';
import { foeArchive } from '../../../src/core/codes/textures';
import { FOES } from '../../../src/rules/foes/foeTable';

/**
 * Builds a new map on each call, keyed by the foe's id; if two foes shared an id, the later one
 * would stay.
 */
export function monsters(): ReadonlyMap<number, MonsterRecord> {
  return new Map(
    FOES.map((foe) => {
      // `flies` and `swims` both come from `moves`, so at most one is true, and any other way of
      // moving leaves both false.
      const record: MonsterRecord = {
        name: foe.name,
        figure: foeArchive(foe.id),
        farVoice: foeVoice(foe.id, 0),
        nearVoice: foeVoice(foe.id, 1),
        attackVoice: foeVoice(foe.id, 2),
        height: foe.height,
        flies: foe.moves === 'flies',
        swims: foe.moves === 'swims',
      };
      return [foe.id, record];
    }),
  );
}
