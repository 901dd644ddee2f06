/** Enchanting for gold: an item, its powers and drawbacks, and the cost. */

import { useSignal } from '@preact/signals';
import type { Entity } from '../../rules/entity';
import { POWERS } from '../../rules/items/artifacts';
import type { Enchantment, ItemRecord } from '../../rules/items/item';
import {
  ItemMaker,
  isEnchantable,
  itemEnchantmentPower,
  powerFits,
  powerWords,
  spellsFor,
} from '../../rules/magic/enchanting';
import { nameOf } from '../../rules/tableNames';
import { ItemRow, itemId } from '../inventory/itemRow';
import { sorted } from '../inventory/itemTabs';
import { itemName } from '../inventory/itemWords';
import { ChoiceRow } from '../parts/choiceRow';
import { KeyButton } from '../parts/keyPrompt';
import { NoticeLine, useAnnounced, useNotice } from '../parts/notice';
import { pickFromList } from '../parts/pickFromList';
import { ActionRow, FoldedRows, StepRow } from '../parts/rows';
import { Window } from '../parts/window';
import { showWindow } from '../parts/windowStack';
import { t } from '../words';
import '../inventory/inventory.css';

/**
 * The order here is the order of the tabs, and the ids also complete the keys of their labels.
 */
const PAGES = ['thing', 'powers', 'drawbacks'] as const;
type Page = (typeof PAGES)[number];

/**
 * For these powers `param` holds the id of a spell; for the others it holds a strength. An index
 * outside the table counts as not cast.
 */
const isCast = (type: number) => POWERS[type]?.kind === 'cast';
/**
 * Upper end for stepped powers: a step of 5 from 98 stops at 100, and a step down from 0 stays at
 * 0.
 */
const MAX_STRENGTH = 100;

/**
 * The choices live in a plain ItemMaker, which is changed in place. Signals do not notice that, so
 * each handler that touches the maker has to end in did(), which bumps a counter to draw the
 * window again. Costs, refusals and rows are then read afresh from the maker.
 */
function Maker(props: { readonly entity: Entity; readonly discount: number; readonly close: () => void }) {
  const { entity, discount, close } = props;
  // The signal keeps its first value, so the same maker serves every redraw until the window
  // closes.
  const maker = useSignal(new ItemMaker(entity, discount)).value;
  const page = useSignal<Page>('thing');
  const notice = useNotice();
  const redraw = useSignal(0);
  // Reading the counter subscribes the component to it; without this line, did() would not redraw
  // anything by its counter.
  void redraw.value;
  const did = (message = '', refuses = false) => {
    notice.say(message, refuses);
    redraw.value++;
  };
  const things = sorted(entity.items).filter(isEnchantable);
  const strengthOf = (type: number) => maker.powers.find((power) => power.type === type)?.param ?? 0;
  // Takes out the old entry before adding the new one, so a type occurs at most once. A param of 0
  // only takes out: stepping from 1 to 0 removes the power, while 5 to 6 replaces it and moves it
  // to the end.
  const setPower = (power: Enchantment) => {
    maker.powers = maker.powers.filter(({ type }) => type !== power.type);
    if (power.param > 0) maker.powers.push(power);
    did();
  };
  // Works as a switch: a power that is already chosen is removed, and only otherwise is a spell
  // asked for. Since strengthOf gives 0 for a type that is not chosen, a spell needs an id above 0
  // to count as chosen.
  const chooseSpell = (type: number) => {
    const spells = spellsFor(entity, type);
    if (strengthOf(type) > 0) setPower({ type, param: 0 });
    else if (spells.length === 0) did(t('enchant.noSpell'), true);
    else {
      // Cheapest in points first. The picker answers with an index into the list it was shown, so
      // that index must be looked up in this sorted array, not in `spells`. The name hides the
      // imported sorting function within this block.
      const sorted = spells
        .map((spell) => ({ spell, ...maker.costOf({ type, param: spell.id }) }))
        .sort((a, b) => a.points - b.points);
      pickFromList(
        sorted.map(({ spell, points, gold }) =>
          t('enchant.spell', { name: nameOf('spell', spell.name), points, gold }),
        ),
        (index) => setPower({ type, param: sorted[index]!.spell.id }),
      );
    }
  };
  const make = () => {
    // Asked before the attempt, because make() gives back only the item or nothing, and the reason
    // is wanted for the message if nothing was made.
    const refusal = maker.refusal();
    const made = maker.make();
    did(made ? t('enchant.done', { name: itemName(made) }) : (refusal ?? ''));
    if (made) page.value = 'thing';
  };
  /** Powers that this item cannot hold, or the customer not pay, are hidden at the end. */
  const rows = (drawbacks: boolean) => {
    // A power's type is its index in POWERS, so flatMap picks the fitting ones while the index is
    // still at hand; filtering first would renumber them. Entries without a price are left out,
    // and without an item the list is empty.
    const types = POWERS.flatMap(({ side, price }, type) =>
      (side !== null) === drawbacks && price !== null && maker.item && powerFits(maker.item, type)
        ? [type]
        : [],
    );
    // Drawbacks are never folded away, and a chosen power stays open even when it is out of reach,
    // so that it can still be taken off. For the others the maker is asked about the params they
    // could start with: the ids of the fitting spells, or strength 1.
    const isOpen = (type: number) =>
      drawbacks ||
      strengthOf(type) > 0 ||
      maker.isWithinReach(type, isCast(type) ? spellsFor(entity, type).map(({ id }) => id) : [1]);
    const closed = types.filter((type) => !isOpen(type));
    return (
      <>
        {rowsOf(types.filter(isOpen))}
        {closed.length > 0 && (
          <FoldedRows label={t('enchant.beyond', { n: closed.length })}>{rowsOf(closed)}</FoldedRows>
        )}
      </>
    );
  };
  // Declared below rows(), which calls it; that works because rows() first runs in the markup
  // further down, when both exist.
  const rowsOf = (types: readonly number[]) =>
    types.map((type) => {
      const power = POWERS[type]!;
      const param = strengthOf(type);
      if (isCast(type)) {
        return (
          <ActionRow
            key={power.key}
            label={param > 0 ? powerWords({ type, param }) : t(`enchant.cast.${power.key}`)}
            value={param > 0 ? '✓' : '›'}
            onPress={() => chooseSpell(type)}
          />
        );
      }
      // A power at 0 is worded as if it had strength 1, so the label tells what a first step would
      // bring, while the value beside it still shows 0.
      const words = powerWords({ type, param: Math.max(1, param) });
      return (
        <StepRow
          key={power.key}
          label={words}
          value={String(param)}
          text={String(param)}
          onStep={(by) => setPower({ type, param: Math.max(0, Math.min(MAX_STRENGTH, param + by)) })}
        />
      );
    });
  // Powers are dropped because they were picked to fit the item before; pressing the same item
  // again clears them too. The soul is not touched here.
  const choose = (item: ItemRecord) => {
    maker.item = item;
    maker.powers = [];
    page.value = 'powers';
    did();
  };
  const costText = maker.item
    ? t('enchant.costs', { gold: maker.goldCost, points: maker.enchantmentCost })
    : '';
  useAnnounced(costText);
  return (
    <Window
      title={maker.item ? itemName(maker.item) : t('enchant.title')}
      onClose={close}
      tabs={{
        list: PAGES.map((id) => ({ id, label: t(`enchant.page.${id}`) })),
        active: page.value,
        // The tabs can be opened before an item is chosen; the two later pages then show a message
        // in place of rows.
        onSelect: (id) => (page.value = id),
      }}
      footer={
        <>
          <span>{t('gear.gold', { gold: entity.gold })}</span>
          <b>{costText}</b>
          <KeyButton
            does="agree"
            label={t('enchant.make')}
            disabled={maker.refusal() !== null}
            onPress={make}
          />
          <NoticeLine of={notice} />
        </>
      }
    >
      {page.value === 'thing' && (
        <>
          {things.length > 0 && (
            <p class="heads">
              <span>{t('gear.head.name')}</span>
              <span>{t('enchant.head.holds')}</span>
            </p>
          )}
          {things.map((item, place) => (
            <ItemRow
              key={itemId(item)}
              item={item}
              first={place === 0}
              staged={item === maker.item}
              value={String(itemEnchantmentPower(item))}
              onPress={() => choose(item)}
            />
          ))}
          {things.length === 0 && <p class="message">{t('enchant.noThing')}</p>}
        </>
      )}
      {page.value === 'powers' && maker.item && maker.souls.length > 0 && (
        <ChoiceRow
          label={t('enchant.soul')}
          value={maker.soul?.kind ?? -1}
          choices={[
            { value: -1, label: t('enchant.noSoul') },
            ...maker.souls.map(({ kind, name, points }) => ({
              value: kind,
              label: t('enchant.soulOf', { name: nameOf('foe', name), points }),
            })),
          ]}
          onChange={(kind) => {
            // The choice for no soul sends -1; when no soul has that kind, find gives undefined,
            // which is stored as null.
            maker.soul = maker.souls.find((soul) => soul.kind === kind) ?? null;
            did();
          }}
        />
      )}
      {page.value !== 'thing' &&
        (maker.item ? rows(page.value === 'drawbacks') : <p class="message">{t('enchant.nothing')}</p>)}
    </Window>
  );
}

export const showItemMaker = (entity: Entity, discount: number): (() => void) =>
  showWindow((close) => <Maker entity={entity} discount={discount} close={close} />);
