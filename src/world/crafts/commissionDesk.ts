/** Commissions that townspeople carry out. In the shared world players take new ones. */

import {
  collectCommission,
  commission,
  MAX_COMMISSIONS,
  passCommissionDays,
  recipeOf,
  withdrawCommission,
} from '../../rules/crafts/commissions';
import { ORDER_DAYS } from '../../rules/crafts/guildOffice';
import { purseOf } from '../../rules/crafts/stores';
import type { OwnCommission, WorkRecord } from '../../rules/crafts/workRecord';
import { WORK_TAX } from '../../rules/crafts/writs';
import type { Entity } from '../../rules/entity';
import { addItemToList } from '../../rules/items/stacks';
import { t } from '../../text/textManager';
import type { CommissionDesk, Commissioned } from '../../ui/crafts/commissionDesk';
import { silverText } from '../../ui/crafts/stationWords';
import { itemName } from '../../ui/inventory/itemWords';

/**
 * Where and when a desk is used. The day is a fixed value, so a desk kept past midnight still
 * reckons with the old one.
 */
export interface Here {
  readonly region: number;
  regionName(region: number): string;
  /** Day of the world. */
  readonly day: number;
}

/**
 * Builds a desk that holds no orders itself: they live in the work record, and collected pieces go
 * into the player's items. Two desks over the same record therefore show the same orders.
 */
export function townsCrafters(work: WorkRecord, player: Entity, here: Here): CommissionDesk {
  const { region, regionName, day } = here;
  // Rows given out by look are copies, so the stored order is found again by id. It is undefined
  // once the order is gone.
  const own = ({ id }: Commissioned): OwnCommission | undefined =>
    work.commissions.find((row) => row.id === id);
  return {
    ownName: null,
    most: MAX_COMMISSIONS,
    tax: WORK_TAX * 100,
    money: silverText,
    balance: () => purseOf(work.goods, player),
    async look() {
      // Brings the orders up to this day before they are read; otherwise the states listed below
      // could be out of date.
      passCommissionDays(work, day);
      return work.commissions.flatMap((row): Commissioned[] => {
        const recipe = recipeOf(row);
        const { id, quality, pay, state, crafter } = row;
        // Counts whole days. An order from day 3 seen on day 5 has two days fewer than ORDER_DAYS,
        // times 24. The number is not held at zero for older orders.
        const hoursLeft = (row.day + ORDER_DAYS - day) * 24;
        // An order whose recipe cannot be found is left out of the list but stays in the record.
        if (!recipe) return [];
        return [
          {
            ...{ id, recipe, quality, pay, state, hoursLeft },
            other: crafter,
            where: row.region === region ? '' : regionName(row.region),
            isMine: true,
            isForMe: false,
          },
        ];
      });
    },
    async post({ recipe, quality, pay }) {
      // An empty result means the order was taken. Apart from 'full', every refusal is answered as
      // a lack of money, with the current balance.
      const refusal = commission(work, player, { region, recipe, quality, pay, day });
      if (refusal === 'full') return { ok: false, message: t('prof.work.comm.full', { n: MAX_COMMISSIONS }) };
      if (refusal) {
        const balance = silverText(purseOf(work.goods, player));
        return { ok: false, message: t('prof.work.comm.short', { balance }) };
      }
      return { ok: true, message: t('prof.work.posted', { region: regionName(region) }) };
    },
    // An order that is gone and one that can no longer be withdrawn get the same answer.
    async withdraw(row) {
      const found = own(row);
      const isBack = found !== undefined && withdrawCommission(work, found);
      return isBack ? t('prof.work.comm.withdrawn', { pay: silverText(row.pay) }) : t('prof.work.left.ended');
    },
    async collect(row) {
      const found = own(row);
      // The item is added only if the rules hand over a piece, so collecting a missing or
      // unfinished order changes nothing in the inventory.
      const piece = found ? collectCommission(work, found) : null;
      if (!piece) return t('prof.work.left.ended');
      addItemToList(player.items, piece);
      return t('prof.collected', { name: itemName(piece), crafter: row.other });
    },
    // Orders by townspeople are posted as ordinary work, not as commissions.
    fill: async () => t('prof.work.left.ended'),
    decline: async () => t('prof.work.left.ended'),
  };
}

/** The players' desk of the shared world, with what the player had ordered from townspeople before they came there. */
export function withEarlier(
  players: CommissionDesk,
  towns: CommissionDesk,
  work: WorkRecord,
): CommissionDesk {
  // Decided anew at each call by whether the id is in the player's own record. Such a row goes to
  // the townspeople, any other to the players.
  const deskOf = ({ id }: Commissioned) => (work.commissions.some((row) => row.id === id) ? towns : players);
  return {
    ...players,
    // The townspeople's orders are brought up to date first but listed last, and are marked as
    // paid in silver. Whatever is not overridden here, such as post and balance, comes from the
    // players' desk.
    async look() {
      const earlier = (await towns.look()).map((row) => ({ ...row, currency: 'silver' as const }));
      return [...(await players.look()), ...earlier];
    },
    withdraw: (row) => deskOf(row).withdraw(row),
    collect: (row) => deskOf(row).collect(row),
  };
}
