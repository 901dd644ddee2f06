/** What belongs to the player in the land: accounts, houses with their chests, a ship. */

import { LOOT_ARCHIVE } from '../../core/codes/textures';
import type { Json, SaveSection } from '../../core/saveSection';
import { MAP_PIXEL_METRES, type MapPixel, type Vec3 } from '../../core/units';
import type { ItemRecord } from '../../rules/items/item';
import { loadItems } from '../../rules/items/readItem';
import { type BankAccount, collectLoans } from '../../rules/property/accounts';
import { type HomeRecord, isHome } from '../../rules/property/homes';
import {
  type BoardPosition,
  boardOrLeaveShip,
  isAboard,
  NO_SHIP,
  SHIPS,
  type ShipHoldings,
} from '../../rules/property/ships';
import type { BuildingSite, Scene } from '../../scenes/scene';
import { t } from '../../text/textManager';
import type { Holding } from '../../ui/character/characterSheet';
import { dateText } from '../../ui/journal/dates';
import { hudText } from '../../ui/notify';
import type { Fights } from '../fights/fights';
import type { WorldRuntime } from '../worldRuntime';

/** Where the player stood before going aboard. */
export interface Ashore extends BoardPosition {
  /** Metres from the map pixel's corner. */
  readonly at: readonly [x: number, z: number];
  readonly yaw: number;
}

type Loose = Readonly<Record<string, unknown>>;
const recordOf = (raw: unknown): Loose =>
  typeof raw === 'object' && raw !== null && !Array.isArray(raw) ? (raw as Loose) : {};
const numberOf = (raw: unknown): number => (typeof raw === 'number' && Number.isFinite(raw) ? raw : 0);
const textOf = (raw: unknown): string => (typeof raw === 'string' ? raw : '');
const listOf = (raw: unknown): readonly Loose[] => (Array.isArray(raw) ? raw.map(recordOf) : []);

function pixelOf(raw: unknown): MapPixel | null {
  const { x, y } = recordOf(raw);
  return Number.isInteger(x) && Number.isInteger(y) ? { x: x as number, y: y as number } : null;
}

/** A place on the deck of a ship that lies in the harbour, once its block stands. */
export async function deckIn(world: WorldRuntime, pixel: MapPixel): Promise<Vec3 | null> {
  await world.until(() => world.townOn(pixel)?.isWhole ?? true);
  const decks = [...world.controller.scene.markers()].filter(({ what }) => what.kind === 'start');
  return decks.length > 0 ? decks[Math.floor(Math.random() * decks.length)]!.position : null;
}

export class Holdings {
  readonly accounts: BankAccount[] = [];
  readonly homes: HomeRecord[] = [];
  readonly ship: ShipHoldings = { kind: NO_SHIP, mapPixel: null };
  ashore: Ashore | null = null;
  /** What lies in the chests of each house, by the house's scene and the chest's place in it. */
  readonly #chests = new Map<string, ItemRecord[]>();
  #day = 0;
  readonly #undo: (() => void)[];

  constructor(
    private readonly world: WorldRuntime,
    private readonly fights: Fights,
  ) {
    const { hooks, controller } = world;
    const { buildingName, closedDoor } = hooks;
    hooks.ownsShip = () => this.ship.kind !== NO_SHIP;
    hooks.ownsHouse = (site) => this.owns(site);
    hooks.keptForGood = (scene) =>
      this.homes.some(({ mapId, buildingKey }) => scene === `in:${mapId}:${buildingKey}`);
    hooks.buildingName = (site) =>
      this.owns(site) ? t('holdings.residence', { name: world.player.name }) : buildingName(site);
    hooks.closedDoor = (site) => (this.owns(site) ? null : closedDoor(site));
    this.#undo = [
      controller.entered.on((scene) => this.#fillChests(scene)),
      world.played.on(() => this.#passDays()),
    ];
  }

  owns({ location, key }: BuildingSite): boolean {
    return isHome(this.homes, location.mapTableData.mapId, key);
  }

  #fillChests(scene: Scene): void {
    const { inner } = this.world.controller;
    if (!inner || !scene.site || !this.owns(scene.site)) return;
    let place = 0;
    for (const { what, position } of inner.flats()) {
      if (what.archive !== LOOT_ARCHIVE) continue;
      const key = `${inner.plan.key}/${place++}`;
      const items = this.#chests.get(key) ?? [];
      this.#chests.set(key, items);
      this.fights.stage?.piles.seedPile(items, position, {
        key,
        owner: 'home',
        label: t('combat.chest'),
        radius: 0.5,
        height: 0.9,
        unsaved: true,
      });
    }
  }

  /** A house that is sold goes with its furniture; what lay in it comes back to the player. */
  emptyChests({ mapId, buildingKey }: HomeRecord): ItemRecord[] {
    const house = `in:${mapId}:${buildingKey}/`;
    const all: ItemRecord[] = [];
    for (const [key, items] of this.#chests) {
      if (!key.startsWith(house)) continue;
      all.push(...items);
      this.#chests.delete(key);
    }
    return all;
  }

  #passDays(): void {
    const { clock, hooks } = this.world;
    const day = Math.floor(clock.minutes / 1440);
    if (day === this.#day) return;
    this.#day = day;
    for (const region of collectLoans(this.accounts, clock.minutes)) {
      hudText(t('bank.defaulted'));
      hooks.crime('LoanDefault', region);
    }
  }

  /** For the character sheet. */
  lines(): readonly Holding[] {
    const { maps } = this.world.data;
    const regionName = (region: number) => maps.getRegion(region)?.name ?? String(region);
    const price = (gold: number) => t('trade.price', { gold });
    return [
      ...this.accounts
        .filter(({ accountGold, loan }) => accountGold > 0 || loan > 0)
        .map(({ region, accountGold, loan, loanDue }) => ({
          label: t('holdings.account', { region: regionName(region) }),
          value: price(accountGold),
          ...(loan > 0 ? { note: t('holdings.loan', { gold: loan, when: dateText(loanDue) }) } : {}),
        })),
      ...this.homes.map(({ location, region }) => ({
        label: t('holdings.house', { place: location }),
        note: regionName(region),
      })),
      ...this.#shipLine(),
    ];
  }

  #shipLine(): readonly Holding[] {
    const { ship, ashore, world } = this;
    const name = SHIPS[ship.kind]?.name ?? '';
    const goesBack = ashore !== null && isAboard(ship, ashore, world.streamer.current);
    if (ship.kind === NO_SHIP && !goesBack) return [];
    const harbour = ship.mapPixel && world.data.maps.locationAt(ship.mapPixel.x, ship.mapPixel.y);
    const place = harbour ? (world.data.maps.getLocation(harbour.region, harbour.location)?.name ?? '') : '';
    return [
      {
        label: t('holdings.ship', { ship: name }),
        note: place,
        value: t(goesBack ? 'holdings.ashore' : 'holdings.aboard'),
        act: () => void this.boardOrLeave(),
      },
    ];
  }

  /** Onto the deck of one's ship, or back to where one came from. */
  async boardOrLeave(): Promise<void> {
    const { world, ship, ashore, fights } = this;
    const { streamer, controller, body, control } = world;
    if (fights.enemiesNearby || controller.mode !== 'exterior') {
      hudText(t(fights.enemiesNearby ? 'travel.enemies' : 'travel.inside'));
      return;
    }
    const mapPixel = { ...streamer.current };
    const corner = streamer.pixelTranslation(mapPixel.x, mapPixel.y);
    const position: Ashore = {
      mapPixel,
      at: [body.pos[0] - corner[0], body.pos[2] - corner[2]],
      yaw: control.camera.yaw,
    };
    const plan = boardOrLeaveShip(ship, { boardShipPosition: ashore, mapPixel, position });
    if (!plan) return;
    this.ashore = plan.boardShipPosition;
    const { restore, go } = plan;
    const middle = MAP_PIXEL_METRES / 2;
    const spot = restore?.at ?? [middle, middle];
    await world.travelTo(go, ([x, y, z]) => [x + spot[0], y, z + spot[1]], restore?.yaw ?? 0);
    if (restore) return;
    const deck = await deckIn(world, go);
    if (deck) body.place(deck);
  }

  get section(): SaveSection {
    return {
      key: 'holdings',
      timeStamps: ['accounts.*.loanDue'],
      write: () =>
        JSON.parse(
          JSON.stringify({
            accounts: this.accounts,
            homes: this.homes,
            ship: this.ship,
            ashore: this.ashore,
            chests: Object.fromEntries([...this.#chests].filter(([, items]) => items.length > 0)),
          }),
        ) as Json,
      load: (raw) => this.#load(recordOf(raw)),
    };
  }

  #load({ accounts, homes, ship, ashore, chests }: Loose): void {
    this.#day = 0;
    this.accounts.splice(
      0,
      Infinity,
      ...listOf(accounts).map((account) => ({
        region: numberOf(account['region']),
        rarezi: account['rarezi'] === true,
        accountGold: Math.max(0, numberOf(account['accountGold'])),
        loan: Math.max(0, numberOf(account['loan'])),
        loanDue: numberOf(account['loanDue']),
        ...(account['defaulted'] === true ? { defaulted: true } : {}),
      })),
    );
    this.homes.splice(
      0,
      Infinity,
      ...listOf(homes).map((home) => ({
        region: numberOf(home['region']),
        location: textOf(home['location']),
        mapId: numberOf(home['mapId']),
        buildingKey: numberOf(home['buildingKey']),
        price: numberOf(home['price']),
        ...(home['crossed'] === true ? { crossed: true } : {}),
      })),
    );
    const { kind, mapPixel } = recordOf(ship);
    this.ship.kind = SHIPS[numberOf(kind)] ? numberOf(kind) : NO_SHIP;
    this.ship.mapPixel = pixelOf(mapPixel);
    const { at, yaw, mapPixel: from } = recordOf(ashore);
    const pixel = pixelOf(from);
    const [x, z] = Array.isArray(at) ? (at as unknown[]).map(numberOf) : [];
    this.ashore =
      pixel && x !== undefined && z !== undefined
        ? { mapPixel: pixel, at: [x, z], yaw: numberOf(yaw) }
        : null;
    this.#chests.clear();
    for (const [key, items] of Object.entries(recordOf(chests))) this.#chests.set(key, loadItems(items));
  }

  end(): void {
    for (const undo of this.#undo) undo();
  }
}
