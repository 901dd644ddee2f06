/** The Firmament: stars that a character has lit with its renown. */

import { starRefusal } from '../../src/rules/online/firmamentBook';
import { renownLevel } from '../../src/rules/online/renown';
import { type Answers, type Call, Refusal } from './requests';

interface Sky {
  readonly stars: readonly string[];
  readonly renown: number;
}

/** Locked for a change, so that parallel requests cannot spend the same renown. */
async function skyOf({ sql, character }: Call<'character'>, use: 'read' | 'change'): Promise<Sky> {
  const [sky] = await sql<Sky[]>`
    select stars, renown from characters where id = ${character.id}
    ${use === 'change' ? sql`for no key update` : sql``}`;
  return { stars: sky!.stars, renown: renownLevel(sky!.renown) };
}

const storeStars = async ({ sql, character }: Call<'player'>, stars: readonly string[]) => {
  await sql`update characters set stars = ${[...stars]} where id = ${character.id}`;
  return { stars };
};

export const STARS: Answers<'stars' | 'lightStar' | 'putOutStars'> = {
  stars: async (call) => ({ ...(await skyOf(call, 'read')) }),

  async lightStar(call, { star }) {
    const { stars, renown } = await skyOf(call, 'change');
    const refusal = starRefusal(stars, star, renown);
    if (refusal) throw new Refusal(refusal);
    return storeStars(call, [...stars, star]);
  },

  async putOutStars(call) {
    const { stars } = await skyOf(call, 'change');
    if (stars.length === 0) throw new Refusal('firmRespecEmpty');
    return storeStars(call, []);
  },
};
