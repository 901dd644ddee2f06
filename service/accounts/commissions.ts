/** Commissions: pieces that players order from other players. The service holds the pay until the piece is delivered. */

import { COMMISSIONED, recipeOf } from '../../src/rules/crafts/commissions';
import { ORDER_DAYS } from '../../src/rules/crafts/guildOffice';
import { QUALITIES } from '../../src/rules/crafts/professions';
import { madeFor } from '../../src/rules/crafts/writs';
import { afterTax, type Currency, MAX_COMMISSIONS } from '../../src/rules/online/market';
import { NO_GOODS } from '../../src/rules/online/trade';
import { notify, type Query } from '../database/database';
import { ownName } from './characters';
import { checkCurrency, checkPrice, goods, money, refuseUnlisted, SHORT, send, settle } from './counter';
import { type Answers, type Call, lock, Refusal } from './requests';
import { nameKey, newId } from './secrets';

const MAX_PER_CRAFTER = 10;
const LIFETIME_MS = ORDER_DAYS * 24 * 3_600_000;

interface Commission {
  readonly id: string;
  readonly character: string;
  readonly region: string;
  readonly named: boolean;
  readonly crafter: string | null;
  readonly recipe: string;
  readonly quality: number;
  readonly pay: number;
  readonly currency: Currency;
}

/** Pays back commissions that have expired. */
export async function endCommissions(sql: Query, now: number): Promise<void> {
  const over = await sql<Commission[]>`
    delete from commissions where id in (
      select id from commissions where ends <= ${now} order by id limit 50 for update skip locked) returning *`;
  for (const { character, pay, currency } of over) await send({ sql }, character, money(pay, currency));
}

/** Locks the commission until this request ends. */
async function lockCommission({ sql, now }: Pick<Call, 'sql' | 'now'>, id: string): Promise<Commission> {
  const [found] = await sql<Commission[]>`
    select * from commissions where id = ${id} and ends > ${now} for update`;
  if (!found) throw new Refusal('marketGone');
  return found;
}

const removeCommission = ({ sql }: Pick<Call, 'sql'>, { id }: Commission) =>
  sql`delete from commissions where id = ${id}`;

/** The crafter that the commission names; null if any player may fill it. */
async function findCrafter(
  { sql }: Pick<Call, 'sql'>,
  named: string,
  character: string,
): Promise<string | null> {
  const name = named.trim();
  if (name === '') return null;
  const [crafter] = await sql<{ id: string; waiting: number }[]>`
    select id, (select count(*)::int from commissions where crafter = characters.id) as waiting
    from characters where key = ${nameKey(name)}`;
  if (!crafter) throw new Refusal('noPlayer');
  if (crafter.id === character) throw new Refusal('commissionSelf');
  if (crafter.waiting >= MAX_PER_CRAFTER)
    throw new Refusal('commissionsCrafterMax', { max: MAX_PER_CRAFTER });
  return crafter.id;
}

export const COMMISSIONS: Answers<
  'commissions' | 'commission' | 'fillCommission' | 'declineCommission' | 'withdrawCommission'
> = {
  /** The character's own commissions, those that name the character, and all open ones of this region. */
  async commissions({ sql, now, character: { id } }, { region }) {
    const rows = await sql`
      select commissions.id, region, recipe, quality, pay, currency, poster.name as poster, crafter.name as crafter,
        (ends - ${now})::float8 / 3600000 as hours, commissions.character = ${id} as mine,
        coalesce(commissions.crafter = ${id}, false) as asked, named and commissions.crafter is null as gone
      from commissions join characters poster on poster.id = commissions.character
      left join characters crafter on crafter.id = commissions.crafter
      where commissions.character = ${id} or ends > ${now}
        and (commissions.crafter = ${id} or region = ${region} and not named)
      order by mine desc, asked desc, ends desc limit 100`;
    return { rows: [...rows] };
  },

  async commission(call, asked) {
    const { sql, now } = call;
    const character = call.character.id;
    const { region, quality, pay, currency } = asked;
    const recipe = COMMISSIONED.find(({ key }) => key === asked.recipe);
    if (!recipe || quality >= QUALITIES.length) throw new Refusal('commissionRecipe');
    checkPrice(pay);
    await checkCurrency(call, currency);
    await lock(call, character);
    const crafter = await findCrafter(call, asked.crafter, character);
    const own = await sql`select from commissions where character = ${character}`;
    if (own.length >= MAX_COMMISSIONS) throw new Refusal('commissionsMax', { max: MAX_COMMISSIONS });
    const settled = await settle(call, character, money(pay, currency), NO_GOODS, SHORT[currency]);
    const wish = {
      character,
      region,
      recipe: recipe.key,
      quality,
      pay,
      currency,
      named: crafter !== null,
      crafter,
    };
    await sql`insert into commissions ${sql({ ...wish, id: newId(), ends: now + LIFETIME_MS })}`;
    if (crafter !== null) await notify(sql, crafter, 'commission', { name: call.character.name });
    return settled;
  },

  async fillCommission(call, { commission, region, item: piece }) {
    const { id, name } = call.character;
    const wanted = await lockCommission(call, commission);
    if (wanted.character === id) throw new Refusal('commissionSelf');
    if (wanted.named && wanted.crafter !== id) throw new Refusal('commissionCrafter');
    if (wanted.region !== region) throw new Refusal('commissionElsewhere');
    refuseUnlisted(piece);
    await checkCurrency(call, wanted.currency);
    const recipe = recipeOf(wanted);
    const isRight =
      recipe &&
      [name, ownName(name)].some(
        (maker) => madeFor({ recipe, quality: wanted.quality }, [piece], maker).length > 0,
      );
    if (!isRight) throw new Refusal('commissionPiece');
    await removeCommission(call, wanted);
    const settled = await settle(
      call,
      id,
      goods(piece),
      money(afterTax(wanted.pay), wanted.currency),
      'badHeld',
    );
    await send(call, wanted.character, goods(piece));
    return settled;
  },

  /** For the crafter that the commission names. */
  async declineCommission(call, { commission }) {
    const asked = await lockCommission(call, commission);
    if (asked.crafter !== call.character.id) throw new Refusal('commissionNotYours');
    await removeCommission(call, asked);
    await send(call, asked.character, money(asked.pay, asked.currency));
    return {};
  },

  async withdrawCommission(call, { commission }) {
    const { id } = call.character;
    const own = await lockCommission(call, commission);
    if (own.character !== id) throw new Refusal('commissionNotYours');
    await removeCommission(call, own);
    return settle(call, id, NO_GOODS, money(own.pay, own.currency), 'busy');
  },
};
