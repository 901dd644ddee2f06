/** The Firmament: which stars a character has lit with their renown. */

import { textOf } from '../../src/core/loose';
import { starRefusal } from '../../src/rules/online/firmamentBook';
import { renownLevel } from '../../src/rules/online/renown';
import { type Call, characterOf, type Handlers, played, Refusal } from './requests';

/** Locked, so that two requests never spend the same renown. */
async function skyOf(
  call: Call,
): Promise<{ readonly id: string; readonly stars: readonly string[]; readonly renown: number }> {
  const { id } = await played(call, call.body['character']);
  const [sky] = await call.sql<{ stars: string[]; renown: number }[]>`
    select stars, renown from characters where id = ${id} for no key update`;
  return { id, stars: sky!.stars, renown: renownLevel(sky!.renown) };
}

const keep = async ({ sql }: Call, id: string, stars: readonly string[]) => {
  await sql`update characters set stars = ${[...stars]} where id = ${id}`;
  return { stars };
};

export const STARS: Handlers = {
  questions: {
    async stars(call) {
      const { id } = await characterOf(call, call.body['character']);
      const [sky] = await call.sql<{ stars: string[]; renown: number }[]>`
        select stars, renown from characters where id = ${id}`;
      return { stars: sky!.stars, renown: renownLevel(sky!.renown) };
    },
  },

  changes: {
    async lightStar(call) {
      const { id, stars, renown } = await skyOf(call);
      const key = textOf(call.body['star']);
      const refusal = starRefusal(stars, key, renown);
      if (refusal) throw new Refusal(refusal);
      return keep(call, id, [...stars, key]);
    },

    async putOutStars(call) {
      const { id, stars } = await skyOf(call);
      if (stars.length === 0) throw new Refusal('firmRespecEmpty');
      return keep(call, id, []);
    },
  },
};
