/**
 * Furnishing a house: the catalogue, the player's own items, wall paint, and what the whole room is used for.
 */

import { useSignal } from '@preact/signals';
import type { ItemRecord } from '../../rules/items/item';
import {
  letterOf,
  ROOM_STYLES,
  type Style,
  SURFACES,
  type Surface,
} from '../../rules/property/retextureSets';
import { ItemRow, itemId } from '../inventory/itemRow';
import { ChoiceRow } from '../parts/choiceRow';
import { NoticeLine, useNotice } from '../parts/notice';
import { ActionRow, Section, SliderRow } from '../parts/rows';
import { Window } from '../parts/window';
import { showWindow } from '../parts/windowStack';
import { t } from '../words';
import { Catalogue, type CatalogueHost } from './catalogue';
import './home.css';

/** The placed piece that the player is looking at. */
export interface ChosenPiece {
  readonly name: string;
  takeUp(): void;
  putAway(): void;
}

export interface DecorHost extends CatalogueHost {
  readonly title: string;
  /** Only rooms have walls to paint and a bed to rent out. */
  readonly ground: 'room' | 'yard' | 'deck';
  /**
   * Null when no placed piece is chosen. Otherwise the panel opens on the room page, where the
   * actions for that piece appear.
   */
  readonly chosen: ChosenPiece | null;
  things(): readonly ItemRecord[];
  layOut(item: ItemRecord): void;
  arrange(): void;
  putAllAway(): void;
  /**
   * Selects the label alone: true offers to bring the original furniture back, false offers to
   * carry it out.
   */
  readonly bare: boolean;
  emptyHouse(): void;
  /** The number of pieces, and how many of them are lights and containers. */
  readonly uses: { readonly pieces: number; readonly lights: number; readonly storage: number };
  /** Brews in the player's cauldron; null without one. */
  readonly brew: (() => void) | null;
  /**
   * Holds a style under the letter that `letterOf` gives for each surface. A missing letter counts
   * as the built look.
   */
  readonly style: Style;
  /** Pays for new walls, and rebuilds the house. Returns why it failed, or null. */
  paint(wish: Style): string | null;
  /**
   * The asking price in gold. `taken` is called with this same number to work out the percentage
   * beside the slider.
   */
  readonly rent: number;
  /**
   * Gold that waits to be collected. The collect row is disabled while this is 0.
   */
  readonly rentHeld: number;
  /** Fraction of nights for which the room would be rented at that price. */
  taken(price: number): number;
  letRoom(price: number): void;
  collect(): void;
}

/**
 * The order here is the order of the tabs. Each id also selects a body in `BODIES` and a label
 * under `decor.page.`, so a new page needs all three.
 */
const PAGES = ['pieces', 'things', 'paint', 'room'] as const;
type Page = (typeof PAGES)[number];
/**
 * Yards and decks lose the paint tab but keep the other pages in the same order.
 */
const pagesOf = ({ ground }: DecorHost): readonly Page[] =>
  ground === 'room' ? PAGES : PAGES.filter((page) => page !== 'paint');

interface PageProps {
  readonly host: DecorHost;
  /** Shows a line, or closes the window if it is null. */
  after(said: string | null): void;
  /**
   * Renders the panel again after the host has changed. The host's fields are plain values, not
   * signals, so a change in them does not show by itself.
   */
  redraw(): void;
}

function Things({ host, after }: PageProps) {
  const things = host.things();
  if (things.length === 0) return <p class="message">{t('decor.noThings')}</p>;
  return (
    <>
      {things.map((item, index) => (
        <ItemRow
          key={itemId(item)}
          item={item}
          first={index === 0}
          onPress={() => {
            // The item is laid out first and the window closed afterwards, so the list is not
            // drawn again with the item gone.
            host.layOut(item);
            after(null);
          }}
        />
      ))}
    </>
  );
}

function Paint({ host, after }: PageProps) {
  // The wish starts as the present style and is a draft until the paint row is pressed. It belongs
  // to this page: a refused payment leaves it as it was, but a change of tab discards it.
  const wish = useSignal<Style>(host.style);
  const climate = useSignal('all');
  // The climate narrows only the choices on offer. A style picked before the filter changed stays
  // in the wish and still counts in the price.
  const styles = ROOM_STYLES.filter((row) => climate.value === 'all' || row.climate === climate.value);
  const choices = [
    { value: '', label: t('decor.style.built') },
    ...styles.map(({ style }) => ({ value: style, label: t(`decor.style.${style}`) })),
  ];
  // An absent letter becomes the same value as the "built" choice, so that the row can show it as
  // selected.
  const wished = (surface: Surface) => wish.value[letterOf(surface)] ?? '';
  const whole = SURFACES.every((surface) => wished(surface) === wished('walls')) ? wished('walls') : '';
  const price = paintPrice(host.style, wish.value);
  return (
    <>
      <ChoiceRow
        label={t('decor.panel.paint.climate')}
        value={climate.value}
        choices={['all', 'temperate', 'mountain', 'desert'].map((value) => ({
          value,
          label: t(`decor.climate.${value}`),
        }))}
        onChange={(value) => (climate.value = value)}
      />
      <ChoiceRow
        label={t('decor.panel.paint.set')}
        value={whole}
        choices={choices}
        onChange={(style) => (wish.value = { w: style, f: style, c: style })}
      />
      <Section title={t('decor.panel.paint.style')} />
      {SURFACES.map((surface) => (
        <ChoiceRow
          key={surface}
          label={t(`decor.surface.${surface}`)}
          value={wished(surface)}
          choices={choices}
          onChange={(style) => (wish.value = { ...wish.value, [letterOf(surface)]: style })}
        />
      ))}
      <ActionRow
        label={t('decor.panel.paint.paint')}
        value={t('trade.price', { gold: price })}
        disabled={price > host.gold()}
        onPress={() => after(host.paint(wish.value))}
      />
    </>
  );
}

/** The price of the surfaces that change; the house's original look is free. */
export const paintPrice = (now: Style, wish: Style): number =>
  SURFACES.reduce((sum, surface) => {
    // Both sides get the same fallback, so a missing letter and an empty one count as equal and
    // cost nothing.
    const letter = letterOf(surface);
    if ((now[letter] ?? '') === (wish[letter] ?? '')) return sum;
    // Each changed surface pays the full price of its new style, and the old style earns nothing
    // back. Two surfaces changed to a style of price 40 add 80; a wish without a row in
    // `ROOM_STYLES` adds 0.
    return sum + (ROOM_STYLES.find(({ style }) => style === wish[letter])?.price ?? 0);
  }, 0);

/**
 * Upper end of the rent slider, in gold. It limits the slider only; `letRoom` receives the price
 * as it is.
 */
const MAX_RENT = 60;

function Room({ host, after, redraw }: PageProps) {
  const { chosen, uses } = host;
  // Wraps an action so that it runs and then closes the window. The action is called as a bare
  // function, so the host's and the piece's methods passed here must work without `this`.
  const doing = (act: () => void) => () => {
    act();
    after(null);
  };
  return (
    <>
      {chosen && (
        <>
          <Section title={t('decor.panel.group.piece')} />
          <ActionRow label={t('decor.takeUp', { name: chosen.name })} onPress={doing(chosen.takeUp)} />
          <ActionRow label={t('decor.putAway', { name: chosen.name })} onPress={doing(chosen.putAway)} />
        </>
      )}
      <Section title={t('decor.panel.group.arrange')} />
      <ActionRow label={t('decor.arrange')} note={t('decor.arrangeNote')} onPress={doing(host.arrange)} />
      <Section title={t('decor.panel.group.use')} />
      <p>{t('decor.uses', { ...uses })}</p>
      {host.brew && (
        <>
          <Section title={t('decor.panel.group.station')} />
          <ActionRow label={t('brew.title')} onPress={doing(host.brew)} />
        </>
      )}
      <Section title={t('decor.panel.group.whole')} />
      <ActionRow label={t('decor.allAway')} disabled={uses.pieces === 0} onPress={doing(host.putAllAway)} />
      {host.ground === 'room' && <Rooms host={host} after={after} redraw={redraw} />}
    </>
  );
}

/** Removes or restores the house's original furniture, and rents out the spare bed. */
function Rooms({ host, after, redraw }: PageProps) {
  // Read afresh on each render, so the host must return current values here once `letRoom` or
  // `collect` has run.
  const { rent, rentHeld } = host;
  return (
    <>
      <ActionRow
        label={t(host.bare ? 'decor.bringBack' : 'decor.carryOut')}
        note={t('decor.carryOutNote')}
        onPress={() => {
          // The same call serves both labels and carries no direction, so the host decides from
          // its own state whether to empty or refill.
          host.emptyHouse();
          after(null);
        }}
      />
      <Section title={t('decor.panel.group.offer')} />
      <SliderRow
        label={t('decor.panel.group.price')}
        note={t('decor.lodgers', { percent: Math.round(host.taken(rent) * 100) })}
        value={rent}
        min={0}
        max={MAX_RENT}
        step={1}
        text={t('trade.price', { gold: rent })}
        onChange={(price) => {
          // The price is stored before the redraw, because the slider, its text and the percentage
          // are all read back from the host. If `taken` returns 0.45 for the new rent, the note
          // shows 45.
          host.letRoom(price);
          redraw();
        }}
      />
      <ActionRow
        label={t('decor.panel.group.rent')}
        value={t('trade.price', { gold: rentHeld })}
        disabled={rentHeld === 0}
        onPress={() => {
          // The window stays open, and the redraw shows what is still held and disables the row at
          // 0.
          host.collect();
          redraw();
        }}
      />
    </>
  );
}

/**
 * Every body gets the same three props from `Panel`, so pages can be swapped without special
 * cases.
 */
const BODIES = { pieces: Catalogue, things: Things, paint: Paint, room: Room } as const;

function Panel({ host, close }: { readonly host: DecorHost; readonly close: () => void }) {
  // Only the first render uses this starting page. A chosen piece leads straight to the page with
  // its take-up and put-away rows.
  const page = useSignal<Page>(host.chosen ? 'room' : 'pieces');
  const notice = useNotice();
  const drawn = useSignal(0);
  // Reading the signal subscribes the panel to it, although the number itself is not used. Without
  // this read, `redraw` would raise the counter and nothing would be drawn again.
  void drawn.value;
  const Body = BODIES[page.value];
  return (
    <Window
      title={host.title}
      size="large"
      action="decorate"
      onClose={close}
      footer={<NoticeLine of={notice} or={t('decor.purse', { gold: host.gold() })} />}
      tabs={{
        list: pagesOf(host).map((id) => ({
          id,
          label: t(`decor.page.${id === 'room' ? host.ground : id}`),
        })),
        active: page.value,
        onSelect: (id) => (page.value = id),
      }}
    >
      <Body
        host={host}
        after={(said) => {
          // Null means success and ends the visit. A text is a refusal: it appears in the footer
          // and the window stays open for another try.
          if (said === null) close();
          else notice.say(said);
        }}
        redraw={() => drawn.value++}
      />
    </Window>
  );
}

export const showDecorPanel = (host: DecorHost): (() => void) =>
  showWindow((close) => <Panel host={host} close={close} />);
