/** The player's bank accounts, and their houses with the chests in them. */

import * as v from 'valibot';
import { MINUTES_PER_DAY } from '../../core/clock';
import { Emitter } from '../../core/emitter';
import { refill, savedForm, section } from '../../core/saveSection';
import { amount, book, flag, list, moment, retired, text } from '../../core/schema';
import type { MapPixel, Vec3 } from '../../core/units';
import { nameOfRegionNumber } from '../../land/places/placeNames';
import { yearsSince } from '../../life/family/ages';
import { HULLS } from '../../life/sea/hulls';
import { containerName, holdsThings } from '../../rules/items/containerFlats';
import type { ItemRecord } from '../../rules/items/item';
import { MAX_HELD, receive } from '../../rules/items/pack';
import { savedItems } from '../../rules/items/readItem';
import { addItemToList } from '../../rules/items/stacks';
import { dropCharge } from '../../rules/law/law';
import { type BankAccount, collectLoans, loansToRemind } from '../../rules/property/accounts';
import { type HomeRecord, isHome } from '../../rules/property/homes';
import { HOUSEHOLD, IN_FURNITURE } from '../../scenes/foes/itemPiles';
import type { BuildingSite, Scene } from '../../scenes/scene';
import { sentences } from '../../text/compose';
import { locationNameText, t } from '../../text/textManager';
import type { Holding } from '../../ui/character/sheetHost';
import { dateText } from '../../ui/journal/dates';
import { hudText } from '../../ui/notify';
import type { Fights } from '../fights/fights';
import type { Fleet } from '../sailing/fleet';
import type { Uses } from '../uses';

/** Ships of older saves, indexed by their number there. */
const OLD_SHIPS = [null, 'Small Ship', 'Large Galley'];

const SAVED = savedForm('holdings', {
  accounts: list(
    v.object({
      region: v.number(),
      rarezi: flag(),
      accountGold: amount(1e12),
      loan: amount(1e12),
      loanDue: moment('minutes'),
      defaulted: v.exactOptional(v.boolean()),
    }),
    200,
  ),
  homes: list(
    v.object({
      region: v.number(),
      location: text(200),
      mapId: v.number(),
      buildingKey: v.number(),
      price: v.exactOptional(v.number()),
      since: v.exactOptional(moment('days')),
      crossed: v.exactOptional(v.boolean()),
    }),
    100,
  ),
  /** Keyed by the house's scene and the number of the chest. */
  chests: book(savedItems(MAX_HELD), 300),
  ashore: retired,
  /** Only in older saves. Ships now belong to the fleet. */
  ship: v.optional(
    v.object({ kind: v.number(), mapPixel: v.nullable(v.object({ x: v.number(), y: v.number() })) }),
  ),
});
type OldShip = NonNullable<v.InferOutput<typeof SAVED.schema>['ship']>;

/** Positions on the decks of ships in a harbour. Empty until the town's blocks are loaded. */
export function decksIn(world: Uses<'townOn'>, pixel: MapPixel): readonly Vec3[] {
  return (world.townOn(pixel)?.groups ?? []).flatMap((group) =>
    [...group.each('markers')].flatMap(({ what, position }) => (what.kind === 'start' ? [position] : [])),
  );
}

export class Holdings {
  readonly accounts: BankAccount[] = [];
  readonly homes: HomeRecord[] = [];
  /** Fires when a house is no longer the player's. */
  readonly gone = new Emitter<[home: HomeRecord]>();
  /** Items in the chests of each house, keyed by scene and number of the chest. */
  readonly #chests = new Map<string, ItemRecord[]>();
  #day = 0;
  /** From the save being loaded; added to the fleet once that is loaded too. */
  #oldShip: OldShip | undefined;
  readonly #undo: (() => void)[];

  constructor(
    private readonly world: Uses<
      'clock' | 'controller' | 'data' | 'doors' | 'events' | 'homes' | 'played' | 'player' | 'sharesLand'
    >,
    private readonly fights: Fights,
    private readonly fleet: Fleet,
  ) {
    const { doors, homes, controller } = world;
    homes.owns.answer('holdings', (site) => this.owns(site));
    homes.keepsScene.answer('holdings', (scene) =>
      this.homes.some(({ mapId, buildingKey }) => scene === `in:${mapId}:${buildingKey}`),
    );
    doors.buildingName.answer('owner', (site) =>
      this.owns(site) ? t('holdings.residence', { name: world.player.name }) : null,
    );
    doors.admits.answer('owner', (site) => (this.owns(site) ? 'open' : null));
    this.#undo = [
      controller.entered.on((scene) => this.#fillChests(scene)),
      world.played.on(() => this.#passDays()),
    ];
  }

  /** What is in the chests of all houses. */
  get inChests(): readonly ItemRecord[][] {
    return [...this.#chests.values()];
  }

  owns({ location, key }: BuildingSite): boolean {
    return isHome(this.homes, location.mapTableData.mapId, key);
  }

  #fillChests(scene: Scene): void {
    const { inner } = this.world.controller;
    if (!inner || !scene.site || !this.owns(scene.site)) return;
    let place = 0;
    const holders = [...inner.flats()].filter(({ what }) => holdsThings(what));
    this.#clearMissingChests(inner.plan.key, holders.length);
    const piles = this.fights.stage?.piles;
    // From a visit before the player bought the house: the chests would still be those of strangers.
    const old = piles?.ofOwner(HOUSEHOLD) ?? [];
    for (const { what, position } of holders) {
      const sold = old.find(({ key }) => key === `chest${place}`);
      const key = `${inner.plan.key}/${place++}`;
      const items = this.#chests.get(key) ?? [];
      for (const item of sold?.items ?? []) addItemToList(items, item);
      this.#chests.set(key, items);
      piles?.seedPile(items, position, {
        key,
        owner: IN_FURNITURE,
        label: containerName(what),
        radius: 0.5,
        height: 0.9,
        unsaved: true,
        noStore: false,
      });
    }
    for (const pile of old) piles?.removePile(pile);
  }

  /**
   * If a house has fewer chests than when the game was saved, the items of the missing ones go to the player.
   */
  #clearMissingChests(house: string, chests: number): void {
    let back = 0;
    for (const [key, lost] of this.#chests) {
      const [scene, place] = key.split('/');
      if (scene !== house || Number(place) < chests) continue;
      this.#chests.delete(key);
      for (const item of lost) receive(this.world.player, item);
      back += lost.length;
    }
    if (back > 0) hudText(t('decor.vanished', { n: back }));
  }

  /** Removes a house from the player's. Returns the items from its chests. */
  giveUp(home: HomeRecord): ItemRecord[] {
    const { mapId, buildingKey } = home;
    this.homes.splice(this.homes.indexOf(home), 1);
    this.gone.emit(home);
    const house = `in:${mapId}:${buildingKey}/`;
    const all: ItemRecord[] = [];
    for (const [key, items] of this.#chests) {
      if (!key.startsWith(house)) continue;
      all.push(...items);
      this.#chests.delete(key);
    }
    return all;
  }

  /** The accounts of this world. Its banks know nothing of the others: a loan there cannot be paid back here. */
  get #accountsHere(): readonly BankAccount[] {
    return this.accounts.filter(({ rarezi }) => rarezi === this.world.sharesLand);
  }

  #passDays(): void {
    const { clock, events, data, player } = this.world;
    const { maps } = data;
    const day = Math.floor(clock.ownMinutes / MINUTES_PER_DAY);
    if (day === this.#day) return;
    const before = this.#day * MINUTES_PER_DAY;
    const accounts = this.#accountsHere;
    // Nothing is known of the time before a game was loaded.
    const reminded = this.#day > 0 ? loansToRemind(accounts, before, day * MINUTES_PER_DAY) : [];
    this.#day = day;
    for (const { loan, loanDue, region } of reminded) {
      const bank = { region: nameOfRegionNumber(maps, region), when: dateText(loanDue) };
      hudText(t('bank.reminder', { ...bank, gold: loan }));
    }
    const overdue = accounts.flatMap((account) => (account.defaulted ? { account, owed: account.loan } : []));
    for (const region of collectLoans(accounts, clock.ownMinutes)) {
      hudText(t('bank.defaulted'));
      events.crime.emit('LoanDefault', region);
    }
    // A loan that has been collected is paid, as if at the counter.
    for (const { account, owed } of overdue) {
      if (account.loan > 0) continue;
      dropCharge(player, account.region, 'LoanDefault');
      hudText(t('bank.repaid', { gold: owed }));
    }
  }

  /** Entries for the character sheet. */
  lines(): readonly Holding[] {
    const { maps } = this.world.data;
    const regionName = (region: number) => nameOfRegionNumber(maps, region);
    const price = (gold: number) => t('trade.price', { gold });
    return [
      ...this.#accountsHere
        .filter(({ accountGold, loan }) => accountGold > 0 || loan > 0)
        .map(({ region, accountGold, loan, loanDue }) => ({
          label: t('holdings.account', { region: regionName(region) }),
          value: price(accountGold),
          ...(loan > 0 ? { note: t('holdings.loan', { gold: loan, when: dateText(loanDue) }) } : {}),
        })),
      ...this.homes.map(({ location, mapId, region, since }) => {
        const years = since === undefined ? 0 : yearsSince(since, this.#day);
        const note = regionName(region);
        return {
          label: t('holdings.house', { place: locationNameText(mapId, location) }),
          note: years > 0 ? sentences(note, t('holdings.since', { n: years })) : note,
        };
      }),
    ];
  }

  readonly section = section(SAVED, {
    write: () => ({
      accounts: this.accounts,
      homes: this.homes,
      chests: Object.fromEntries([...this.#chests].filter(([, items]) => items.length > 0)),
    }),
    load: ({ accounts, homes, chests, ship }) => {
      this.#day = 0;
      this.accounts.splice(0, Infinity, ...accounts);
      this.homes.splice(0, Infinity, ...homes);
      refill(this.#chests, Object.entries(chests));
      this.#oldShip = ship;
    },
    loaded: () => {
      if (this.#oldShip) this.#addOldShip(this.#oldShip);
      this.#oldShip = undefined;
    },
  });

  /** Adds the ship of an older save, unless the fleet already has one of her kind. */
  #addOldShip({ kind, mapPixel }: OldShip): void {
    const hull = HULLS.find(({ name }) => name === OLD_SHIPS[kind]);
    const { boats } = this.fleet;
    if (hull && mapPixel && !boats.some((boat) => boat.hull === hull)) this.fleet.sendTo(hull, mapPixel);
  }

  end(): void {
    for (const undo of this.#undo) undo();
  }
}
