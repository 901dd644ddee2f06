/**
 * Bounties of town courts on bands: shown on the notice board, listed in the journal, and paid when the camp
 * is cleared.
 */

import * as v from 'valibot';
import { MINUTES_PER_DAY } from '../../core/clock';
import { lwSeed, rollInt } from '../../core/maths/seed';
import { numbered, refill, savedForm, section } from '../../core/saveSection';
import { book, moment, text } from '../../core/schema';
import { nameOfPlace } from '../../land/places/placeNames';
import {
  priceOn,
  type SiteNearTown,
  siteNearTown,
  type Town,
  wayFrom,
  wayTo,
} from '../../life/roads/bounties';
import { type Band, noteBand } from '../../life/roads/hideouts';
import { type Hunt, type HuntJournal, registerHuntJournal } from '../../quests/journal/hunts';
import { t } from '../../text/textManager';
import { hudText } from '../../ui/notify';
import { tellNews } from '../quests/tellNews';
import type { Uses } from '../uses';
import { bandAt, type HideoutCamps } from './hideoutCamps';
import type { LandSites } from './landSites';

/** Map pixels around a town in which a court looks for bands, and random pixels that it tries. */
const SEARCH_RADIUS = 8;
const SEARCH_TRIES = 8;
/** Days for which a bounty is on the board. */
const BOUNTY_DAYS = 15;

interface AcceptedBounty {
  /** Map id of the town. */
  readonly town: number;
  /** Key of the band. Another one may hold the same camp later. */
  readonly band: string;
  /**
   * World time at which the bounty was accepted: it is on the band that held the camp then. Bands have other keys after
   * a save has moved to the shared world's clock. Absent in older saves.
   */
  readonly at?: number | undefined;
}

/** Keyed by the seed of the bounty. */
const SAVED = savedForm(
  'bounties',
  book(v.object({ town: v.number(), band: text(60), at: v.optional(moment('worldMinutes')) }), 100),
);

export class Bounties implements HuntJournal {
  /** Keyed by the seed that determines the court's choice. */
  readonly #accepted = new Map<number, AcceptedBounty>();
  readonly #undo: () => void;

  constructor(
    private readonly world: Uses<
      'boards' | 'clock' | 'data' | 'location' | 'player' | 'streamer' | 'wildsAreHeld'
    >,
    private readonly camps: HideoutCamps,
    private readonly sites: LandSites,
  ) {
    registerHuntJournal(this);
    world.boards.sheets.answer('bounties', () => this.#readBounty());
    this.#undo = camps.cleared.on((band) => this.#pay(band));
  }

  #townOf(mapId: number): Town | null {
    const { maps } = this.world.data;
    const at = maps.atMapId(mapId);
    const location = at && maps.getLocation(at.region, at.location);
    return location && { name: nameOfPlace(location), px: location.mapPixel.x, py: location.mapPixel.y };
  }

  #campNear(seed: number, mapId: number): SiteNearTown | null {
    const town = this.#townOf(mapId);
    if (!town) return null;
    const { px, py } = town;
    return siteNearTown(seed, [town], (_, random) => {
      for (let look = 0; look < SEARCH_TRIES; look++) {
        const [x, y] = [
          px + rollInt(random, -SEARCH_RADIUS, SEARCH_RADIUS),
          py + rollInt(random, -SEARCH_RADIUS, SEARCH_RADIUS),
        ];
        if (this.#bandOn({ px: x, py: y })) return { x, y };
      }
      return null;
    });
  }

  #bandOn({ px, py }: Pick<SiteNearTown, 'px' | 'py'>): Band | null {
    const site = this.sites.siteOn(px, py);
    return site && bandAt(this.world, site);
  }

  /** Text of today's bounty. Reading it accepts it. */
  #readBounty(): string | null {
    const { clock, streamer } = this.world;
    const town = this.world.location()?.mapTableData.mapId;
    if (town === undefined) return null;
    const seed = lwSeed('bounty', town, Math.floor(clock.worldMinutes / MINUTES_PER_DAY / BOUNTY_DAYS));
    const camp = this.#campNear(seed, town);
    const band = camp && this.#bandOn(camp);
    if (!camp || !band || this.camps.bandKeys.looted.has(band.key)) return null;
    if (!this.#accepted.has(seed)) {
      // By now the player could read that they have moved on.
      for (const [old, taken] of this.#accepted)
        if (this.#huntedBy(taken)?.isThere === false) this.#accepted.delete(old);
      tellNews(t('quest.news.note'));
      this.#accepted.set(seed, { town, band: band.key, at: clock.worldMinutes });
    }
    noteBand(this.camps.bandKeys.heard, band);
    const { x, y } = streamer.current;
    const way = wayTo(camp.px - x, y - camp.py);
    return t('lw.wind.bounty', { gold: priceOn(band), band: this.camps.nameOf(band), ...way });
  }

  /** The band that a bounty is on, and whether it still holds its camp. */
  #huntedBy({ band: key, at }: AcceptedBounty): { readonly band: Band; readonly isThere: boolean } | null {
    const [px = 0, py = 0] = key.split(':')[0]!.split(',').map(Number);
    const site = this.sites.siteOn(px, py);
    const now = site && bandAt(this.world, site);
    const then =
      at === undefined ? now : site && bandAt(this.world, site, this.world.clock.worldMinutes - at);
    return now && then && { band: then, isThere: now.key === (at === undefined ? key : then.key) };
  }

  #pay(band: Band): void {
    for (const [seed, taken] of this.#accepted) {
      const hunted = this.#huntedBy(taken);
      if (!hunted?.isThere || hunted.band.key !== band.key) continue;
      this.#accepted.delete(seed);
      const gold = priceOn(band);
      this.world.player.gold += gold;
      hudText(t('lw.court.paid', { band: this.camps.nameOf(band), gold }));
    }
  }

  /** The journal's entries. */
  hunts(): readonly Hunt[] {
    return [...this.#accepted].flatMap(([seed, taken]): Hunt[] => {
      const hunted = this.#huntedBy(taken);
      const town = this.#townOf(taken.town);
      if (!hunted || !town) return [];
      const { band, isThere } = hunted;
      const name = this.camps.nameOf(band);
      const { px, py } = band.hideout;
      const way = wayFrom(town, { x: px, y: py });
      const text = isThere
        ? t('band.hunt', { gold: priceOn(band), name, town: town.name, way })
        : t('band.movedOn');
      return [{ id: String(seed), name: t('band.bounty', { name }), text }];
    });
  }

  abandon(id: string): boolean {
    return this.#accepted.delete(Number(id));
  }

  readonly section = section(SAVED, {
    write: () => Object.fromEntries(this.#accepted),
    load: (taken) => refill(this.#accepted, numbered(taken)),
  });

  end(): void {
    this.#undo();
    registerHuntJournal(null);
  }
}
