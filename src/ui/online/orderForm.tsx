/** The form for a buy order: any kind of ware, with its material, power, quality and condition. */

import { useSignal } from '@preact/signals';
import { QUALITIES } from '../../rules/crafts/professions';
import { POWERS } from '../../rules/items/artifacts';
import type { Enchantment, ItemGroup, ItemRecord } from '../../rules/items/item';
import { templateOf } from '../../rules/items/templates';
import { powerWords } from '../../rules/magic/enchanting';
import { SPELLS } from '../../rules/magic/spells';
import { type Currency, familiesOf, MAX_ORDERED, MAX_PRICE } from '../../rules/online/market';
import {
  isGraded,
  madeOf,
  materialsFor,
  ORDERED_POWERS,
  type Wanted,
  wantedOf,
  waresOf,
} from '../../rules/online/wanted';
import { worthOf } from '../../rules/online/worth';
import { nameOf, thingName } from '../../rules/tableNames';
import { itemName } from '../inventory/itemWords';
import { Button } from '../parts/button';
import { ChoiceRow } from '../parts/choiceRow';
import { pickFromList } from '../parts/pickFromList';
import { ActionRow, NumberRow } from '../parts/rows';
import { Window } from '../parts/window';
import { showWindow } from '../parts/windowStack';
import { t } from '../words';
import { type MarketHost, moneyOf } from './marketHost';
import { moneyText } from './money';
import { CurrencyRow, PriceRow } from './offerForm';

/**
 * What the form hands to onOrder: the wish itself plus its terms. `price` is for one piece, so the
 * whole order costs price times `count`, counted in `currency`.
 */
export interface Order extends Wanted {
  readonly price: number;
  readonly count: number;
  readonly currency: Currency;
}

/**
 * The choices for the least condition. 0 asks for nothing and is shown as "any"; the others are
 * shown as "at least" that number.
 */
const CONDITIONS = [0, 25, 50, 75, 100] as const;

/**
 * `first` is the currency selected when the form opens. Callers of askOrder leave out `close`,
 * which showWindow supplies.
 */
interface FormProps {
  readonly host: MarketHost;
  readonly first: Currency;
  onOrder(order: Order): void;
  close(): void;
}

export const groupName = (group: ItemGroup): string => t(`market.group.${group}`);

/** Asks for a group, then for a kind in it. */
function chooseWare(onChoice: (item: ItemRecord) => void): void {
  // The picker answers with a position, which is used to index `groups` and then `wares`. The
  // labels must therefore be made from these same arrays in the same order.
  const groups = familiesOf('orders');
  pickFromList(
    groups.map(groupName),
    (at) => {
      const wares = waresOf(groups[at]!);
      // A ware that comes in several materials is listed by its template's plain name, because the
      // material is chosen later in the form. A ware without such a choice has its full item name
      // here.
      const names = wares.map((item) =>
        materialsFor(item).length > 0 ? thingName(templateOf(item.templateIndex)!.name) : itemName(item),
      );
      pickFromList(names, (place) => onChoice(wares[place]!), groupName(groups[at]!));
    },
    t('market.ware'),
  );
}

/** Asks for a power, and for a spell if it casts one. */
function choosePower(onChoice: (power: Enchantment | null) => void): void {
  // Powers of kind 'cast' need a spell id as their `param`. For the others `param` is the
  // strength, which starts at 1 and can be changed in the form afterwards.
  const isCast = (type: number) => POWERS[type]?.kind === 'cast';
  const labels = ORDERED_POWERS.map((type) =>
    isCast(type) ? t(`market.${POWERS[type]!.key}`) : powerWords({ type, param: 1 }),
  );
  pickFromList(
    [t('market.noPower'), ...labels],
    (at) => {
      // "No power" takes the first row, so the powers sit one row lower: row 3 is
      // ORDERED_POWERS[2]. Row 0 reads index -1, which gives undefined and is answered with null.
      const type = ORDERED_POWERS[at - 1];
      if (type === undefined) onChoice(null);
      else if (!isCast(type)) onChoice({ type, param: 1 });
      else {
        // Spells with a price of 0 are not offered. The filtered list serves both the labels and
        // the lookup, and the answer carries the spell's id, since its position here differs from
        // that in SPELLS.
        const spells = SPELLS.filter(({ price }) => price > 0);
        pickFromList(
          spells.map(({ name }) => nameOf('spell', name)),
          (place) => onChoice({ type, param: spells[place]!.id }),
          labels[at - 1],
        );
      }
    },
    t('market.power'),
  );
}

/** What an order for this usually costs, per piece. */
function suggestedPrice(item: ItemRecord): number {
  // If worthOf gives no finite number, the item's own `value` stands in. The floor of 1 keeps a
  // cheap ware orderable: a worth of 0.4 rounds to 0 and is suggested as 1, the least price that
  // isPossible accepts.
  const worth = worthOf(item);
  return Math.max(1, Math.round(Number.isFinite(worth) ? worth : item.value));
}

/**
 * The chosen item carries the material and the power, while quality, condition, count and currency
 * are kept beside it and survive a change of ware. Until a ware is chosen, only the ware row and
 * the disabled button are shown. The parts are joined into one Order when the button is pressed.
 */
function OrderForm({ host, first, onOrder, close }: FormProps) {
  const item = useSignal<ItemRecord | null>(null);
  const quality = useSignal(0);
  const condition = useSignal(0);
  const count = useSignal(1);
  const currency = useSignal<Currency>(first);
  /** Null for the suggested price. */
  const typed = useSignal<number | null>(null);
  const wanted = item.value;
  // Only the first enchantment is read. The form's own changes write a list with one entry, so an
  // order made here carries one power at most.
  const [power] = wanted?.enchantments ?? [];
  // A typed price wins over the suggestion, even a typed 0: `??` falls back for null only, so 0
  // stays on show and blocks the order instead of turning into the suggested price.
  const price = typed.value ?? (wanted ? suggestedPrice(wanted) : 0);
  // Three pieces at 120 each make 360, and this sum, not the single price, is compared with what
  // the player owns.
  const total = price * count.value;
  const owned = moneyOf(host, currency.value);
  // Covers the ware and the limits of price and count. Whether the player can pay is tested
  // separately, by comparing `total` with `owned`.
  const isPossible =
    wanted !== null && price >= 1 && price <= MAX_PRICE && count.value >= 1 && count.value <= MAX_ORDERED;
  // Ware, material, power and strength are all changed through here. A typed price belonged to the
  // earlier item, so it is dropped and the price follows the suggestion for the new one.
  const change = (next: ItemRecord) => {
    item.value = next;
    typed.value = null;
  };
  const changePower = () => {
    if (!wanted) return;
    // Takes the `enchantments` key out altogether, so that choosing "no power" leaves a plain item
    // and not one with an empty list.
    const { enchantments: _, ...plain } = wanted;
    choosePower((chosen) => change(chosen ? { ...plain, enchantments: [chosen] } : plain));
  };
  const order = () => {
    // The same test as on the button, repeated so that no order goes out if this is reached in
    // another way. It also narrows `wanted` to a real item for the lines below.
    if (!isPossible || !wanted || total > owned) return;
    // The form is closed before the order is handed over, so whatever onOrder has to tell must be
    // shown elsewhere.
    close();
    onOrder({
      ...wantedOf(wanted, quality.value, condition.value),
      price,
      count: count.value,
      currency: currency.value,
    });
  };
  const materials = wanted ? materialsFor(wanted) : [];
  return (
    <Window title={t('market.order')} size="small" onClose={close}>
      <form class="market-form" onSubmit={(event) => event.preventDefault()}>
        <ActionRow
          label={t('market.ware')}
          value={wanted ? itemName(wanted) : t('market.choose')}
          onPress={() => chooseWare(change)}
        />
        {wanted && materials.length > 0 && (
          <ChoiceRow
            label={t('market.material')}
            value={wanted.material ?? 0}
            choices={materials.map(({ name, armour, weapon }) => ({
              value: (wanted.group === 'Armor' ? armour : weapon) ?? 0,
              label: nameOf('material', name),
            }))}
            onChange={(code) => {
              // The row reports only a code. A material has one code for armour and another for
              // weapons, so the search compares the one that fits the ware's group, as the choices
              // above do.
              const material = materials.find(
                ({ armour, weapon }) => (wanted.group === 'Armor' ? armour : weapon) === code,
              )!;
              // The power is laid over the new item again, so a change of material keeps it
              // whatever madeOf returns.
              change({ ...madeOf(wanted, material), ...(power ? { enchantments: [power] } : {}) });
            }}
          />
        )}
        {wanted && isGraded(wanted) && (
          <>
            <ActionRow
              label={t('market.power')}
              value={power ? powerWords(power) : t('market.noPower')}
              onPress={changePower}
            />
            {power && POWERS[power.type]?.kind !== 'cast' && (
              <NumberRow
                label={t('market.strength')}
                value={power.param}
                digits={2}
                onChange={(param) => change({ ...wanted, enchantments: [{ ...power, param }] })}
              />
            )}
            <ChoiceRow
              label={t('market.quality')}
              value={quality.value}
              choices={QUALITIES.map((word, value) => ({
                value,
                label:
                  value === 0
                    ? t('market.any')
                    : t('prof.work.comm.orBetter', { quality: t(`prof.quality.${word}`) }),
              }))}
              onChange={(value) => (quality.value = value)}
            />
            <ChoiceRow
              label={t('market.condition')}
              value={condition.value}
              choices={CONDITIONS.map((value) => ({
                value,
                label: value === 0 ? t('market.any') : t('market.atLeast', { n: value }),
              }))}
              onChange={(value) => (condition.value = value)}
            />
          </>
        )}
        {wanted && (
          <>
            <NumberRow
              label={t('market.howMany', { most: MAX_ORDERED })}
              value={count.value}
              digits={3}
              onChange={(value) => (count.value = value)}
            />
            <PriceRow
              label={t('market.priceEach')}
              value={price}
              onChange={(value) => (typed.value = value)}
            />
            <CurrencyRow host={host} value={currency.value} onChange={(coin) => (currency.value = coin)} />
            <p class="note">
              {t('market.orderNote', {
                total: moneyText(total, currency.value),
                owned: moneyText(owned, currency.value),
              })}
            </p>
          </>
        )}
        <div class="buttons">
          <Button main submits disabled={!isPossible || total > owned} onPress={order}>
            {t('market.putUp')}
          </Button>
        </div>
      </form>
    </Window>
  );
}

export const askOrder = (props: Omit<FormProps, 'close'>): (() => void) =>
  showWindow((close) => <OrderForm {...props} close={close} />);
