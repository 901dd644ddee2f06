/**
 * The ship's book, opened at the helm with the activate key: orders, crew, hold, and the player's papers.
 * Every order of the helm is here too, for devices with few buttons.
 */

import { MINUTES_PER_DAY } from '../../core/clock';
import { LOOT_ARCHIVE } from '../../core/codes/textures';
import { type BoatAction, comeSailAwayActions } from '../../life/sea/comeSailAwayActions';
import { damageState, spiritsOf } from '../../life/sea/condition';
import { CROWNS, rankOf } from '../../life/sea/crowns';
import { GOODS, piecesIn, stow, weightOf } from '../../life/sea/goods';
import { pay } from '../../rules/shops/services';
import type { ItemPile } from '../../scenes/foes/itemPiles';
import { input } from '../../systems/input/input';
import { capitalised, t } from '../../text/textManager';
import { dateText, timeLeftText } from '../../ui/journal/dates';
import { type Deal, showCounter } from '../../ui/trade/counter';
import type { Uses } from '../uses';
import type { Boat } from './boat';
import { hullName } from './boatNames';
import { goodName, type PrivateerDesk } from './harbour/privateerDesk';
import { drinkGrog, settleWages, wagesOwed } from './harbour/shipyard';
import type { Helm } from './helm';
import type { ShipWorld } from './ships/shipWorld';
import type { ShoreParty } from './shoreParty';

/**
 * The order of the tabs. Each id is also the end of a text key, `sea.book.<id>`, so a new page
 * needs a text as well as an entry in `lines`.
 */
const PAGES = ['orders', 'crew', 'hold', 'papers'] as const;
type BookPage = (typeof PAGES)[number];

/**
 * For lines that only inform. They are disabled as well.
 */
const nothing = () => '';

/**
 * Builds the pages as lists of deals for the trade counter. The book keeps no state of its own:
 * each list is read from the boat, the desk and the shore party when the counter asks for it, and
 * the deals change those directly.
 */
export class ShipBook {
  constructor(
    private readonly world: Uses<'body' | 'clock' | 'loot' | 'player' | 'target'>,
    private readonly helm: Helm,
    private readonly desk: PrivateerDesk,
    private readonly ships: ShipWorld,
    private readonly ashore: ShoreParty,
    private readonly openChart: () => void,
  ) {}

  /** Call once per frame. Opens the book if the player presses activate at the helm without a target. */
  update(): void {
    const { boat } = this.helm;
    // With a target in view, the activate key is left to that target.
    if (boat && this.world.target === '' && input.pressed('activate')) this.open(boat);
  }

  open(boat: Boat): void {
    // Functions instead of finished lists, so that a page shows the state after a deal, such as
    // fewer casks, when it is asked for again.
    const lines: Readonly<Record<BookPage, () => readonly Deal[]>> = {
      orders: () => this.#orders(boat),
      crew: () => this.#crew(boat),
      hold: () => this.#hold(boat),
      papers: () => this.#papers(),
    };
    showCounter({
      title: capitalised(hullName(boat.hull)),
      pages: PAGES.map((id) => ({ id, label: t(`sea.book.${id}`) })),
      first: 'orders',
      nothing: () => t('sea.book.nothing'),
      figures: (page) => this.#figures(page, boat),
      deals: (page) => lines[page](),
    });
  }

  /**
   * The figures of a page as pairs of label and value. The papers have no branch of their own:
   * they are what remains after the other three pages.
   */
  #figures(page: BookPage, boat: Boat): readonly (readonly [string, string])[] {
    const { hull, condition, hold } = boat;
    const { crew, maxCrew, wants } = this.ships.shipStatus(boat);
    if (page === 'orders')
      return [
        [t('sea.panel.hull'), t(`sea.state.${damageState(hull, condition)}`)],
        ...(wants ? [[t('sea.wants'), t(`sea.wants.${wants}`)] as const] : []),
      ];
    if (page === 'hold')
      return [
        [t('sea.book.hold'), t('sea.load', { weight: Math.round(weightOf(hold)), most: hull.capacity })],
      ];
    if (page === 'crew')
      return [
        [t('sea.book.crew'), t('sea.crew.of', { crew, most: maxCrew })],
        ...(crew > 0 ? [[t('sea.spirits'), t(`sea.spirits.${spiritsOf(condition)}`)] as const] : []),
      ];
    return CROWNS.map(({ name }) => {
      const standing = this.desk.standingWith(name);
      const notoriety = Math.round(standing.notoriety);
      return [
        name,
        t('sea.papers.standing', { rank: t(`sea.rank.${rankOf(standing)}`), notoriety }),
      ] as const;
    });
  }

  #orders(boat: Boat): readonly Deal[] {
    const { helm } = this;
    // Wraps an action without a result as a deal, which has to return a text.
    const does = (label: string, act: () => void): Deal => ({
      label: t(label),
      leaves: true,
      deal: () => {
        act();
        return '';
      },
    });
    // Passes the order through `helm.order`, so the book does not carry out sailing actions
    // itself.
    const order = (label: string, action: BoatAction) =>
      does(label, () => helm.order(comeSailAwayActions[action]));
    // Hulls that cannot sail get no line for canvas. The others get one line, which stows if any
    // sail is set and sets sail otherwise.
    return [
      ...(boat.hull.sailing > 0
        ? [helm.canvas.isAnySet ? order('sea.order.stow', 'sailDown') : order('sea.order.set', 'sailUp')]
        : []),
      order(boat.lit ? 'sea.order.dark' : 'sea.order.light', 'toggleLight'),
      does('sea.order.chart', this.openChart),
      order('sea.order.hurry', 'timeScaleUp'),
      order('sea.order.slow', 'timeScaleDown'),
      order('sea.order.leave', 'disembark'),
    ];
  }

  #crew(boat: Boat): readonly Deal[] {
    const { world } = this;
    const { condition, crew, hold } = boat;
    // Without a crew there is nobody to pay, call or give grog to, so a single disabled line
    // replaces the whole page.
    if (crew === 0)
      return [{ label: t('sea.noHands', { hull: hullName(boat.hull) }), disabled: true, deal: nothing }];
    // Read once, so that the wages shown, the gold paid and the time up to which they are settled
    // all belong to the same minute.
    const now = world.clock.ownMinutes;
    const owed = wagesOwed(boat, now);
    // Only whole casks can be served: 2.5 count as 2, and 0.7 disables the line.
    const casks = Math.floor(piecesIn(hold, 'Grog'));
    const { along, most } = this.ashore.of(boat);
    // The label changes once the party is full. With `most` at 2, the first text shows for 0 or 1
    // along and the second for 2. With `most` at 0 the first text stays, but disabled.
    return [
      {
        label: t(along < most || along === 0 ? 'sea.companion' : 'sea.companion.stay'),
        note: t('sea.companion.note', { along, most }),
        disabled: most === 0,
        deal: () => {
          this.ashore.call(boat);
          // Asked again, because `call` may have changed the number since the page was built.
          return t('sea.companion.said', { along: this.ashore.of(boat).along });
        },
      },
      {
        label: t('sea.wages'),
        note: t('sea.wages.note', { days: Math.floor((now - boat.paid) / MINUTES_PER_DAY) }),
        value: t('trade.price', { gold: owed }),
        disabled: owed === 0,
        deal: () => {
          // Payment comes first: if the player cannot pay, the wages stay owed and only the
          // refusal is shown.
          return pay(world.player, owed) ? settleWages(boat, now) : t('trade.refuse.tooPoor');
        },
      },
      {
        label: t('sea.grog'),
        note: t('sea.grog.aboard', { casks }),
        disabled: casks === 0,
        deal: () => {
          // The cask leaves the hold before the crew's condition changes. The line is disabled
          // without a whole cask, so this does not take more than there is.
          stow(hold, 'Grog', -1);
          return drinkGrog(condition);
        },
      },
    ];
  }

  /**
   * The pile holds the boat's own chest array, not a copy, and is placed where the player stands.
   */
  openChest(boat: Boat): void {
    this.world.loot.open(chestOf(boat, this.world.body.pos), () => {});
  }

  #hold(boat: Boat): readonly Deal[] {
    const chest: Deal = {
      label: t('sea.chest'),
      note: t('sea.chest.note', { things: boat.chest.length }),
      leaves: true,
      deal: () => {
        this.openChest(boat);
        return '';
      },
    };
    // Less than one whole piece is not listed. Of 3.6 pieces, 3 are shown and can be thrown
    // overboard.
    const goods = GOODS.filter(({ name }) => piecesIn(boat.hold, name) >= 1).map(({ name, weight }): Deal => {
      const pieces = Math.floor(piecesIn(boat.hold, name));
      return {
        section: t('sea.cargo.jettison'),
        label: capitalised(goodName(name)),
        note: t('sea.cargo.weight', { weight }),
        value: String(pieces),
        most: pieces,
        // `count` is the number chosen at the counter, for which `most` gives the limit.
        deal: (count) => {
          stow(boat.hold, name, -count);
          return t('sea.cargo.jettisoned', { pieces: count, good: goodName(name) });
        },
      };
    });
    return [chest, ...goods];
  }

  /**
   * Lists the letter of marque, then the contracts, then the log. All of it is for reading only,
   * so each line is disabled.
   */
  #papers(): readonly Deal[] {
    const { desk, world } = this;
    // Null without a letter of marque. The `desk.marque!` below relies on this check.
    const days = desk.marqueDays();
    const line = (section: string, label: string, value?: string): Deal => ({
      section: t(section),
      label,
      ...(value === undefined ? {} : { value }),
      disabled: true,
      deal: nothing,
    });
    return [
      ...(days === null
        ? []
        : [line('sea.marque', t('sea.marque.days', { crown: desk.marque!.crown, days }))]),
      ...desk.contracts.map((contract) =>
        line('sea.work.own', desk.titleOf(contract), timeLeftText(contract.until - world.clock.ownMinutes)),
      ),
      ...desk.log.map(({ at, text }) => line('sea.log', text, dateText(at))),
    ];
  }
}

/** The chest in the cabin, as a pile that the loot window can open. */
const chestOf = ({ uid, chest }: Boat, [x, y, z]: readonly [number, number, number]): ItemPile => ({
  key: `chest:${uid}`,
  items: chest,
  position: [x, y, z],
  label: t('sea.chest'),
  owner: 'boat',
  record: null,
  archive: LOOT_ARCHIVE,
  unsaved: true,
  noStore: false,
  stuckDir: null,
});
