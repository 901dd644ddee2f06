/**
 * Ruins, shrines, docks, dens and forts in the wilderness. They have names, and are marked on the map once
 * found.
 */

import * as v from 'valibot';
import { numbered, refill, savedForm, section } from '../../core/saveSection';
import { book } from '../../core/schema';
import { type MapPixel, mapIdOf, pixelOf } from '../../core/units';
import { hashPoint } from '../../land/ground/noise';
import { nameOfRegion } from '../../land/places/placeNames';
import type { WildStage } from '../../scenes/exterior/wildStage';
import { USE_REACH } from '../../scenes/things';
import { t } from '../../text/textManager';
import type { MapPlace } from '../../ui/map/mapPlaces';
import { hudText } from '../../ui/notify';
import type { Uses } from '../uses';
import { hasWildSites } from '../videoSettings';

/** Real seconds between checks. */
const CHECK_INTERVAL_S = 1;
/** Metres at which a place is found. */
const FIND_DISTANCE = 55;
/** Kinds by the prefix of their layout's name. Texts are in `wild.<kind>`. */
const KINDS = [
  ['WOX_Ruins_', 'ruin'],
  ['WOX_Shrine_', 'shrine'],
  ['WOX_Rocks_Cave_', 'den'],
  ['WOX_BanditFort_', 'fort'],
  ['WOX_Poor_Docks_', 'docks'],
  ['WOX_Betony_Docks_', 'docks'],
] as const;
type Kind = (typeof KINDS)[number][1];
/** Number of beginnings, and of endings, of names. */
const NAME_PARTS = 10;

const kindOf = (layoutName: string): Kind | null =>
  KINDS.find(([prefix]) => layoutName.startsWith(prefix))?.[1] ?? null;

function nameOf(kind: Kind, { x, y }: MapPixel): string {
  const part = (seed: number) => Math.floor(hashPoint(x, y, seed) * NAME_PARTS);
  const name = t(`wild.nameStart.${part(751)}`) + t(`wild.nameEnd.${part(752)}`);
  return t(`wild.${kind}`, { name });
}

/** Keyed by map id of the pixel. */
const SAVED = savedForm('wildPlaces', book(v.picklist(KINDS.map(([, kind]) => kind)), 5000));

export class WildPlaces {
  /** Keyed by map id of the pixel. */
  readonly #found = new Map<number, Kind>();
  /** Altars where the player can pray, each with the function that removes it. */
  readonly #altars = new Map<WildStage, () => void>();
  #left = 0;
  readonly #stop: () => void;

  constructor(private readonly world: Uses<'body' | 'controller' | 'data' | 'hud' | 'played' | 'streamer'>) {
    world.hud.mapMarks.answer('wildPlaces', () => this.#marks());
    this.#stop = world.played.on((seconds) => this.#update(seconds));
  }

  #update(seconds: number): void {
    this.#left -= seconds;
    const { controller, streamer, body } = this.world;
    if (this.#left > 0 || controller.mode !== 'exterior') return;
    this.#left = CHECK_INTERVAL_S;
    const standing = new Set<WildStage>();
    for (const { px, py, wild } of streamer.loaded.values()) {
      const kind = wild?.isWhole ? kindOf(wild.site.layoutName) : null;
      if (!wild || !kind) continue;
      standing.add(wild);
      if (kind === 'shrine' && !this.#altars.has(wild)) this.#altars.set(wild, this.#addAltar(wild));
      const [x, , z] = wild.toScene(wild.middle);
      const pixel = { x: px, y: py };
      if (this.#found.has(mapIdOf(pixel)) || Math.hypot(x - body.pos[0], z - body.pos[2]) > FIND_DISTANCE)
        continue;
      this.#found.set(mapIdOf(pixel), kind);
      hudText(t('wild.found', { name: nameOf(kind, pixel) }));
    }
    for (const [wild, remove] of this.#altars) {
      if (standing.has(wild)) continue;
      remove();
      this.#altars.delete(wild);
    }
  }

  #addAltar(wild: WildStage): () => void {
    const { stage } = this.world.controller.scene;
    return stage.things.add({
      kind: 'thing',
      position: wild.toScene(wild.middle),
      radius: 1.6,
      height: 2.4,
      // The whole shrine counts: the statue is not in the middle of the site.
      solid: wild.key,
      reach: USE_REACH + 1,
      name: () => t('wayside.shrine'),
      use: () => stage.services.pray(),
    });
  }

  #marks(): readonly MapPlace[] {
    if (!hasWildSites()) return [];
    const { maps } = this.world.data;
    return [...this.#found].map(([mapId, kind]) => {
      const pixel = pixelOf(mapId);
      const region = nameOfRegion(maps.getRegion(maps.getRegionIndex(pixel.x, pixel.y) ?? -1));
      return { name: nameOf(kind, pixel), region, kind: 'spots', rank: 0, pixel };
    });
  }

  readonly section = section(SAVED, {
    write: () => Object.fromEntries(this.#found),
    load: (found) => refill(this.#found, numbered(found)),
  });

  end(): void {
    this.#stop();
    for (const remove of this.#altars.values()) remove();
  }
}
