/**
 * Orders that the player posts as a high-ranking guild member: writs for materials, and contracts for a
 * region's defence.
 */

import { useSignal } from '@preact/signals';
import {
  budgetOf,
  GOALS,
  type Goal,
  type GuildOrder,
  MAX_ORDERS,
  maxPay,
  type Office,
  ORDER_DAYS,
  type OrderRefusal,
  officesOf,
  openOffice,
  orderRefusal,
  postOrder,
  takeFromGuild,
  withdrawOrder,
} from '../../rules/crafts/guildOffice';
import { allOf, MATERIALS_OF_WORK, type Material } from '../../rules/crafts/stores';
import type { WorkRecord } from '../../rules/crafts/workRecord';
import type { Entity } from '../../rules/entity';
import { type GuildRow, membershipIn } from '../../rules/guilds/guilds';
import { sentences } from '../../text/compose';
import { Button } from '../parts/button';
import { ChoiceRow } from '../parts/choiceRow';
import { NoticeLine, useNotice } from '../parts/notice';
import { pickFromList } from '../parts/pickFromList';
import { ActionRow, NumberRow, Section } from '../parts/rows';
import { Window } from '../parts/window';
import { showWindow } from '../parts/windowStack';
import { t } from '../words';
import { coinName, goalText, guildName, leftText, materialName, silverText } from './stationWords';

/**
 * The work record holds the offices and the player's own stores; both are handed to the rules,
 * which act on them directly.
 */
export interface OfficesHost {
  readonly work: WorkRecord;
  readonly player: Entity;
  /** The region's index, its name, and the name of its first town. */
  readonly here: { readonly region: number; readonly name: string; readonly seat: string };
  /** The world's day. */
  readonly day: number;
  /**
   * Needed for orders posted in other regions, since `here` names only the present one.
   */
  regionName(region: number): string;
}

interface Props {
  readonly host: OfficesHost;
  showMessage(line: string, refuses?: boolean): void;
}

export const GuildOffices = ({ host, showMessage }: Props) => (
  <>
    {officesOf(host.player).map((guild) => (
      <GuildOffice key={guild.key} guild={guild} host={host} showMessage={showMessage} />
    ))}
  </>
);

/**
 * One guild's section: buttons for the two kinds of order, then the orders posted so far, then the
 * goods the guild keeps for the player to take. A withdrawal is announced only if withdrawOrder
 * reports success. Taking goods happens while the message is being put together, as the message
 * contains the number taken.
 */
function GuildOffice({ guild, host, showMessage }: Props & { readonly guild: GuildRow }) {
  const { work, player, here, day } = host;
  const office = openOffice(work.offices, guild.key, day);
  // Null means that there is no budget and the office's own silver is what counts; 0 means that
  // the member has none to spend. The two must not be confused, so the tests below compare with
  // null and 0 explicitly.
  const budget = budgetOf(guild.key, membershipIn(player, guild.key)!, office);
  // Never below zero for a budget: with a budget of 500 and 620 spent, 0 is left.
  const left = budget === null ? office.silver : Math.max(0, budget - office.spent);
  const name = guildName(guild.name);
  const posted = () => showMessage(t('prof.work.posted', { region: here.name }));
  // The form gets the same office object and the budget as worked out in this render.
  const post = (kind: GuildOrder['kind']) =>
    showOrderForm({ kind, guild: name, office, budget, here, day, posted });
  const money =
    budget === null
      ? t('prof.treasury', { held: silverText(office.silver) })
      : budget === 0
        ? t('prof.work.noBudget')
        : t('prof.work.budget', { left: silverText(left), budget: silverText(budget) });
  // Writs add what the materials are for, contracts only give place and state. The town's name is
  // known only for this region, so an order elsewhere passes an empty seat.
  const orderNote = (order: Office['orders'][number]): string => {
    const isHere = order.region === here.region;
    const where = isHere ? t('prof.work.here') : host.regionName(order.region);
    const state = t('prof.work.yours.where', { where, said: stateOf(order, day) });
    if (order.kind !== 'writ') return state;
    return sentences(
      state,
      t('prof.work.seat.for', { place: goalText(order.goal, isHere ? here.seat : '', false) }),
    );
  };
  return (
    <>
      <Section title={name} />
      <ActionRow label={t('prof.work.open.writ')} note={money} onPress={() => post('writ')} />
      <ActionRow label={t('prof.work.open.contract')} onPress={() => post('contract')} />
      {office.orders.map((order) => (
        <ActionRow
          key={order.id}
          label={orderText(order, name)}
          note={orderNote(order)}
          value={order.state === 'open' ? t('prof.work.withdraw') : ''}
          disabled={order.state !== 'open'}
          onPress={() =>
            withdrawOrder(office, order) && showMessage(t('prof.work.withdrawnGuild', { coin: coinName() }))
          }
        />
      ))}
      {[...office.stores].map(([index, kept]) => (
        <ActionRow
          key={index}
          label={t('prof.page.work.out', { name: materialName(index), n: allOf(kept) })}
          note={t('prof.work.writ.guildStores')}
          value={t('prof.takeFromGuild')}
          onPress={() =>
            showMessage(
              t('prof.tookFromGuild', {
                n: takeFromGuild(office, work.goods.stores, index),
                name: materialName(index),
              }),
            )
          }
        />
      ))}
    </>
  );
}

/**
 * A filled order names the goods or defenders and the full number. Any other shows what is still
 * lacking: 10 units with 4 done reads as 6. The pay is the price of one unit, not of the whole
 * order.
 */
function orderText({ kind, index, units, done, pay, state }: GuildOrder, guild: string): string {
  if (state === 'filled') {
    const name = kind === 'writ' ? materialName(index) : t('prof.work.label.defenders');
    return t('prof.page.work.out', { name, n: units });
  }
  const rest = { guild, n: units - done, pay: silverText(pay) };
  return kind === 'writ'
    ? t('prof.work.yours.writ', { ...rest, material: materialName(index) })
    : t('prof.work.yours.contract', rest);
}

/**
 * The time left is counted in whole days and turned into hours: if orders ran for 10 days, one
 * posted on day 100 would have 7 days, or 168 hours, left on day 103. An order that ended short of
 * its units also mentions the silver returned; a complete one just names its state.
 */
const stateOf = ({ state, day, done, units }: GuildOrder, today: number): string =>
  state === 'open'
    ? leftText((day + ORDER_DAYS - today) * 24)
    : done < units
      ? t('prof.work.yours.silverBack', { coin: coinName(), state: t(`prof.work.said.${state}`) })
      : t(`prof.work.said.${state}`);

interface FormProps extends Pick<OfficesHost, 'here' | 'day'> {
  readonly kind: GuildOrder['kind'];
  /** The guild's displayed name. */
  readonly guild: string;
  readonly office: Office;
  /**
   * Null if the office's silver sets the limit instead of a budget.
   */
  readonly budget: number | null;
  /**
   * Called after the order has been accepted and the form closed.
   */
  posted(): void;
  close(): void;
}

/**
 * Sorted by tier, so the first entry, which the form starts with, is one of the lowest tier. The
 * spread makes a new array, and the shared map keeps its order.
 */
const MATERIALS = [...MATERIALS_OF_WORK.values()].sort((a, b) => a.tier - b.tier);
/**
 * Starting values of the form. The 0 for a writ isn't a price: it makes the form take the worth of
 * the first material instead.
 */
const FIRST = { writ: { units: 10, pay: 0 }, contract: { units: 3, pay: 60 } } as const;

/**
 * The fields keep what the player typed, while `wish` holds the values brought into range. The sum
 * shown, the check and the posting all use `wish`, so they agree with each other even if a field
 * holds a number out of range.
 */
function OrderForm({ kind, guild, office, budget, here, day, posted, close }: FormProps) {
  const material = useSignal<Material>(MATERIALS[0]!);
  const goal = useSignal<Goal>('stores');
  const units = useSignal<number>(FIRST[kind].units);
  const pay = useSignal<number>(FIRST[kind].pay || MATERIALS[0]!.worth);
  const notice = useNotice();
  const { index } = material.value;
  // The cap on the pay for one unit: for a writ it depends on the material, for a contract it is
  // all the silver the office holds.
  const most = kind === 'writ' ? maxPay(index) : office.silver;
  // At least 1 unit, so an entered 0 counts as 1. The pay is raised to 1 first and capped last:
  // with a cap of 40, an entered 55 becomes 40, and with an empty treasury the pay of a contract
  // is 0. Contracts have no material and carry index 0.
  const wish = {
    kind,
    region: here.region,
    goal: goal.value,
    index: kind === 'writ' ? index : 0,
    units: Math.max(1, units.value),
    pay: Math.min(most, Math.max(1, pay.value)),
  };
  // The silver set aside is the pay for all units together: 10 units at 12 each make 120.
  const held = { escrow: silverText(wish.units * wish.pay), held: silverText(office.silver) };
  // Worked out at each render, so the button is disabled and the footer gives the reason before
  // anything is pressed.
  const why = orderRefusal(office, wish, budget);
  // Turns each refusal into its text. The last one is for going past the budget and names what is
  // left of it, which is never shown as less than 0.
  const refusalText = (refusal: OrderRefusal): string => {
    if (refusal === 'full') return t(`prof.work.${kind}.full`, { n: MAX_ORDERS[kind] });
    if (refusal === 'stores') return t('prof.work.writ.guildFull');
    if (refusal === 'treasury') return t('prof.work.treasuryShort', { held: held.held });
    return refusal === 'noBudget'
      ? t('prof.work.noBudget')
      : t('prof.work.pastBudget', { left: silverText(Math.max(0, (budget ?? 0) - office.spent)) });
  };
  const post = () => {
    // Posting answers with a refusal, or with nothing once the order stands. The form closes only
    // in the second case, and keeps its entries in the first.
    const refusal = postOrder(office, wish, budget, day);
    if (refusal) {
      notice.refuse(refusalText(refusal));
      return;
    }
    close();
    posted();
  };
  const choose = () =>
    pickFromList(
      MATERIALS.map(({ index: one, tier, worth }) =>
        t('prof.materialWorth', { name: materialName(one), tier, worth: silverText(worth) }),
      ),
      (at) => {
        // `at` is a place in the sorted MATERIALS, not a material's own index; the two must not be
        // mixed up.
        material.value = MATERIALS[at]!;
        // A new material brings its own worth as the pay and replaces a typed one, since a price
        // for the former material says little about this one.
        pay.value = material.value.worth;
      },
      t('prof.work.writ.materialLabel'),
    );
  return (
    <Window
      title={t(`prof.work.${kind}.title`)}
      subtitle={guild}
      size="small"
      onClose={close}
      footer={<NoticeLine of={notice} or={why ? refusalText(why) : ''} />}
    >
      {kind === 'writ' && (
        <>
          <ActionRow label={t('prof.work.writ.materialLabel')} value={materialName(index)} onPress={choose} />
          <ChoiceRow
            label={t('prof.work.writ.forLabel')}
            value={goal.value}
            choices={GOALS.map((value) => ({ value, label: goalText(value, here.seat, true) }))}
            note={goal.value === 'stores' ? undefined : t(`prof.seat.${goal.value}`)}
            onChange={(value) => (goal.value = value)}
          />
        </>
      )}
      <NumberRow
        label={t(kind === 'writ' ? 'prof.work.writ.unitsAsked' : 'prof.work.contract.deedsLabel')}
        value={units.value}
        digits={3}
        onChange={(n) => (units.value = n)}
      />
      <NumberRow
        label={t(kind === 'writ' ? 'prof.work.label.silverEach' : 'prof.work.contract.payLabel', {
          coin: coinName(),
        })}
        value={pay.value}
        digits={4}
        onChange={(n) => (pay.value = n)}
      />
      <p class="note">
        {kind === 'writ'
          ? t('prof.work.writ.said', { ...held, most: silverText(most) })
          : sentences(t('prof.work.contract.said', { ...held, region: here.name }), t('prof.defendersCome'))}
      </p>
      <div class="buttons">
        <Button disabled={why !== null} onPress={post}>
          {t('prof.work.post')}
        </Button>
      </div>
    </Window>
  );
}

/**
 * The caller gives everything but close, which the window stack supplies.
 */
export const showOrderForm = (host: Omit<FormProps, 'close'>): (() => void) =>
  showWindow((close) => <OrderForm {...host} close={close} />);
