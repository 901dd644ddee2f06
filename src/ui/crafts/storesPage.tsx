/**
 * The Stores and the Materials Bag: their content sorted by name, count or tier, and moving it to the pack.
 */

import { useSignal } from '@preact/signals';
import { staysAtBench } from '../../rules/crafts/making';
import {
  allOf,
  BAG_CAPACITY,
  type Kept,
  MATERIALS_OF_WORK,
  type Material,
  piecesOn,
  type Shelf,
  storeAll,
  takeFromStores,
  unpack,
} from '../../rules/crafts/stores';
import { makeItem } from '../../rules/items/makeItem';
import { forgeOf } from '../../rules/loot/reforge';
import { nounFor, thingName } from '../../rules/tableNames';
import { sentences } from '../../text/compose';
import { searchable } from '../../text/searchable';
import { compareNames } from '../../text/textManager';
import { askAmount } from '../inventory/askAmount';
import { buyersText } from '../inventory/itemWords';
import { Button } from '../parts/button';
import { ChoiceRow } from '../parts/choiceRow';
import { ActionRow, Section } from '../parts/rows';
import { t } from '../words';
import { coinName, purseText } from './stationWords';
import type { WorkPagesHost } from './workPagesHost';

/**
 * These words also end the text keys of the sort choices, such as prof.page.stores.sortTier, so a
 * new order needs a new text.
 */
type Order = 'Name' | 'Count' | 'Tier';
interface Lying {
  readonly material: Material;
  readonly kept: Kept;
}

/**
 * Names run upwards as the player reads them, counts and tiers downwards: with counts 3 and 8 the
 * difference is 5, which puts the 8 first. Equal rows keep the order of the shelf, because sorting
 * is stable.
 */
const ORDERS: Readonly<Record<Order, (a: Lying, b: Lying) => number>> = {
  Name: (a, b) => compareNames(thingName(a.material.name), thingName(b.material.name)),
  Count: (a, b) => allOf(b.kept) - allOf(a.kept),
  Tier: (a, b) => b.material.tier - a.material.tier,
};

/**
 * Gives a new array, so sorting it leaves the shelf as it is. Each index on a shelf must be in
 * MATERIALS_OF_WORK; otherwise the material is undefined and reading its name fails.
 */
const lying = (shelf: Shelf): Lying[] =>
  [...shelf].map(([index, kept]) => ({ material: MATERIALS_OF_WORK.get(index)!, kept }));

/** How many were gathered, bought or taken from the pack. Empty for those parts that are 0. */
const originText = ({ own, bought, loose }: Kept): string =>
  [
    own > 0 && (bought + loose === 0 ? t('prof.page.stores.ownOnly') : t('prof.page.stores.own', { n: own })),
    bought > 0 && t('prof.page.stores.bought', { n: bought }),
    loose > 0 && t('prof.page.stores.fromPack', { n: loose }),
  ]
    .filter(Boolean)
    .join(' · ');

/**
 * The value is the material's worth as the table has it, not multiplied by the count.
 */
const lineOf = ({ material: { name, tier, worth }, kept }: Lying): string =>
  t('prof.page.stores.matLine', {
    name: thingName(name),
    n: allOf(kept),
    tier,
    value: worth,
    coin: coinName(),
  });

/**
 * Draws the stores at the left and the bag at the right, straight from the player's goods. Each
 * move changes those goods first and then goes through done, which reports it and draws both sides
 * again.
 */
export function StoresPage({
  host,
  showMessage,
}: {
  readonly host: WorkPagesHost;
  showMessage(line: string, refuses?: boolean): void;
}) {
  const { goods } = host.work;
  const { carrying } = host;
  // Carrying limits the stores to towns; without it they are open everywhere. This governs taking
  // out and putting in, but not unpacking the bag.
  const isOpen = host.inTown || !carrying;
  const { essence } = forgeOf(host.player);
  const search = useSignal('');
  const order = useSignal<Order>('Name');
  // The goods are no signals, so a move alone would leave the old counts on the page. Reading this
  // counter subscribes the page to it.
  const redraw = useSignal(0);
  void redraw.value;
  // Search text and names go through the same conversion, so they are compared in one form. Spaces
  // around the search text do not count.
  const wanted = searchable(search.value.trim());
  // Kept apart from the filtered rows, to tell empty stores from a search without a match. The
  // search field must also stay when nothing matches, or the player could not change the text.
  const stored = lying(goods.stores);
  const shown = stored
    .filter(({ material }) => searchable(thingName(material.name)).includes(wanted))
    .sort(ORDERS[order.value]);
  const done = (line: string) => {
    showMessage(line);
    redraw.value++;
  };
  // Asks for an amount up to everything kept of the material, whatever its origin, and moves it
  // only when the answer comes.
  const take = ({ material, kept }: Lying) => {
    const name = thingName(material.name);
    askAmount(
      name,
      allOf(kept),
      (wished) => {
        // The message uses what was really moved, which may differ from the wish.
        const { bag, pack, over } = takeFromStores(goods, host.player, material.index, wished, carrying);
        // With 5 to the bag and 3 to the pack this is 'both' and the text speaks of 8. With
        // nothing moved it falls to 'bag', but the line below is then left out.
        const where = bag > 0 && pack > 0 ? 'both' : pack > 0 ? 'pack' : 'bag';
        const lines = [
          bag + pack > 0 && t('prof.taken', { n: bag + pack, noun: nounFor(name, bag + pack), where }),
          over > 0 && t('prof.takenOver', { over }),
        ];
        done(sentences(...lines));
      },
      { deed: t('prof.page.stores.withdraw') },
    );
  };
  return (
    <div class="workbench">
      <div class="rows">
        <Section title={t('prof.page.stores.title')} />
        {stored.length === 0 ? (
          <p class="nothing">{t(carrying ? 'prof.page.stores.emptyCarry' : 'prof.page.stores.empty')}</p>
        ) : (
          <>
            <input
              type="text"
              class="choosable field"
              aria-label={t('prof.page.stores.search')}
              placeholder={t('prof.page.stores.search')}
              value={search.value}
              onInput={(event) => (search.value = event.currentTarget.value)}
            />
            <ChoiceRow
              label=""
              value={order.value}
              choices={(['Name', 'Count', 'Tier'] as const).map((value) => ({
                value,
                label: t(`prof.page.stores.sort${value}`),
              }))}
              onChange={(value) => (order.value = value)}
            />
          </>
        )}
        {stored.length > 0 && shown.length === 0 && <p class="nothing">{t('prof.page.stores.noMatch')}</p>}
        {shown.map((row) => {
          // Materials that stay at the bench cannot be taken out. Their row is disabled and gives
          // that reason in place of the origin.
          const stays = staysAtBench(host.work, row.material.index);
          return (
            <ActionRow
              key={row.material.index}
              label={lineOf(row)}
              note={stays ? t('prof.page.stores.stockStays') : originText(row.kept)}
              disabled={!isOpen || stays}
              onPress={() => take(row)}
            />
          );
        })}
      </div>
      <div class="rows">
        <Section title={t('prof.bag', { n: piecesOn(goods.bag), room: BAG_CAPACITY })} />
        {lying(goods.bag)
          .sort(ORDERS.Name)
          .map((row) => (
            <ActionRow
              key={row.material.index}
              label={lineOf(row)}
              note={buyersText(makeItem(row.material.index, 1))}
              value={t('prof.unpack')}
              onPress={() => {
                // The count comes from the move itself, so the message tells how many pieces
                // reached the pack.
                const n = unpack(goods, host.player.items, row.material.index);
                done(t('prof.unpacked', { n, name: thingName(row.material.name) }));
              }}
            />
          ))}
        {essence > 0 && (
          <p class="plain">
            {t('prof.essence', { n: essence })} {t('prof.page.stores.essenceStays')}
          </p>
        )}
        <p class="plain">{purseText(host.work, host.player)}</p>
        <div class="buttons">
          <Button
            disabled={!isOpen}
            onPress={() => done(t('prof.stored', { n: storeAll(goods, host.player.items) }))}
          >
            {t('prof.putIn')}
          </Button>
        </div>
        {!isOpen && <p class="note">{t('prof.storesInTowns')}</p>}
        {isOpen && stored.some(({ kept }) => kept.loose > 0) && (
          <p class="note">{t('prof.page.stores.looseGoods')}</p>
        )}
        {!carrying && stored.length > 0 && <p class="note">{t('prof.page.stores.withdrawNote')}</p>}
      </div>
    </div>
  );
}
