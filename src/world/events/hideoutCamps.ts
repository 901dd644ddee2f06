/** Hideouts of the bands: one hears of them, finds them, clears them, and has them on the map until then. */

import { MINUTES_PER_DAY } from '../../core/clock';
import { clamp } from '../../core/maths/scalar';
import { isRecord, type SaveSection } from '../../core/saveSection';
import type { WildSite } from '../../land/wilderness/sites';
import { type Band, bandOf, bandSighting, lastBandSighting, type Sighting } from '../../life/roads/hideouts';
import { WILD_KEY, type WildStage } from '../../scenes/exterior/wildStage';
import type { Foe } from '../../scenes/foes/foe';
import { t } from '../../text/textManager';
import type { CompassMark } from '../../ui/hud/compass';
import type { MapPlace } from '../../ui/map/mapPlaces';
import { hudText } from '../../ui/notify';
import type { Fights } from '../fights/fights';
import type { WorldRuntime } from '../worldRuntime';
import type { LandSites } from './landSites';

/** Map pixels around a town in which people know the bands. */
const KNOWN_WITHIN = 8;
/** How often news is of a band, when there is nothing that matters more. */
const TOLD = 0.6;
/** Real seconds between two looks around, and metres at which one sees whose camp it is. */
const EVERY = 1;
const SEEN_FROM = 70;
const DIRECTIONS = ['n', 'ne', 'e', 'se', 's', 'sw', 'w', 'nw'] as const;
/** What the commoners think better of whoever clears a camp. */
const THANKS = 2;

type Site = Pick<WildSite, 'layoutName' | 'px' | 'py'>;

/** Whoever holds a site of the wild now; null for what no band would live in. */
export function bandAt({ data, clock }: WorldRuntime, { layoutName, px, py }: Site): Band | null {
  const region = data.maps.getRegionIndex(px, py) ?? -1;
  return bandOf(layoutName, { px, py, region }, data.maps.getClimateIndex(px, py), clock.minutes);
}

/** The same for a site that stands around the player. */
export function bandOfCamp(world: WorldRuntime, { key, site }: Pick<WildStage, 'key' | 'site'>): Band | null {
  const [px = 0, py = 0] = key.slice(WILD_KEY.length).split(',').map(Number);
  return bandAt(world, { layoutName: site.layoutName, px, py });
}

export function bandName({ name, orcs, giants }: Band): string {
  return orcs ? t('band.orcs') : giants ? t('band.giants') : t(`band.name.${name}`);
}

export class HideoutCamps {
  /** By the band's key. */
  readonly turns = { heard: new Set<string>(), looted: new Set<string>() };
  readonly #sightings = new Map<string, Sighting>();
  readonly #marks: CompassMark[] = [];
  #seen = '';
  #left = 0;
  readonly #undo: (() => void)[];

  constructor(
    private readonly world: WorldRuntime,
    private readonly fights: Fights,
    private readonly sites: LandSites,
  ) {
    const { hooks } = world;
    const { rumour, compassMarks } = hooks;
    hooks.rumour = () => rumour() ?? (Math.random() < TOLD ? this.rumour(Math.random()) : null);
    hooks.compassMarks = () =>
      this.#marks.length > 0 ? [...compassMarks(), ...this.#marks] : compassMarks();
    hooks.mapMarks.push(() => this.marks());
    this.#undo = [
      world.played.on((seconds) => this.#look(seconds)),
      hooks.foeDied.on((foe) => this.#fallen(foe)),
    ];
  }

  // --- What people tell

  #near(): Band[] {
    const { x, y } = this.world.streamer.current;
    const bands: Band[] = [];
    for (let py = y - KNOWN_WITHIN; py <= y + KNOWN_WITHIN; py++) {
      for (let px = x - KNOWN_WITHIN; px <= x + KNOWN_WITHIN; px++) {
        const site = this.sites.siteOn(px, py);
        const band = site && bandAt(this.world, site);
        if (band && !this.turns.looted.has(band.key)) bands.push(band);
      }
    }
    return bands;
  }

  /** News of a band near by, whose hideout is on the map from then on; null when there is none. */
  rumour(roll: number): string | null {
    const bands = this.#near();
    const band = bands[Math.floor(roll * bands.length)];
    if (!band) return null;
    this.turns.heard.add(band.key);
    const { x, y } = this.world.streamer.current;
    const { px, py } = band.hideout;
    const eighth = Math.round((Math.atan2(px - x, y - py) / Math.PI) * 4);
    const where = t(`talk.direction.${DIRECTIONS[(eighth + 8) % 8]}`);
    const place = this.#dungeonBeside(px, py);
    const told = place
      ? t('band.rumourBeside', { name: bandName(band), where, place })
      : t('band.rumour', { name: bandName(band), where });
    const seen = lastBandSighting(band, this.#sightings, this.world.clock.minutes);
    if (!seen) return told;
    const days = Math.floor((this.world.clock.minutes - seen.t) / MINUTES_PER_DAY);
    return `${told} ${days < 1 ? t('band.seenToday') : t('band.seen', { days })}`;
  }

  #dungeonBeside(px: number, py: number): string | null {
    const { maps } = this.world.data;
    for (let step = 0; step < 9; step++) {
      const at = maps.locationAt(px - 1 + (step % 3), py - 1 + Math.floor(step / 3));
      const place = at && maps.getLocation(at.region, at.location);
      if (place?.dungeon) return place.name;
    }
    return null;
  }

  /** Robbers on the road come from the nearest camp; null where there is none. */
  bandOfRobbers(trip: string): string | null {
    const { x, y } = this.world.streamer.current;
    const away = ({ hideout }: Band) => Math.hypot(hideout.px - x, hideout.py - y);
    const [band] = this.#near()
      .filter(({ orcs, giants }) => !orcs && !giants)
      .sort((a, b) => away(a) - away(b));
    if (!band) return null;
    this.#sightings.set(bandSighting(band, trip), { t: this.world.clock.minutes, who: '' });
    return bandName(band);
  }

  // --- Where they are

  /** Of those that the player has heard of, for the map of the land. */
  marks(): readonly MapPlace[] {
    const { maps } = this.world.data;
    return [...this.turns.heard].flatMap((key): MapPlace[] => {
      const [px = 0, py = 0] = key.split(':')[0]!.split(',').map(Number);
      const site = this.sites.siteOn(px, py);
      const band = site && bandAt(this.world, site);
      // Cleared, or long since moved on.
      if (band?.key !== key || this.turns.looted.has(key)) return [];
      const name = band.orcs || band.giants ? bandName(band) : t('band.hideout', { name: bandName(band) });
      const region = maps.getRegion(band.hideout.region)?.name ?? '';
      return [{ name, region, kind: 'spots', rank: 0, pixel: { x: px, y: py } }];
    });
  }

  #look(seconds: number): void {
    this.#left -= seconds;
    if (this.#left > 0) return;
    this.#left = EVERY;
    this.#marks.length = 0;
    const { controller, streamer, body } = this.world;
    if (controller.mode !== 'exterior') return;
    for (const { wild } of streamer.loaded.values()) {
      const band = wild?.isWhole ? bandOfCamp(this.world, wild) : null;
      if (!wild || !band || this.turns.looted.has(band.key)) continue;
      const [x, , z] = wild.toScene(wild.posts[0]?.position ?? [0, 0, 0]);
      const away = Math.hypot(x - body.pos[0], z - body.pos[2]);
      if (this.turns.heard.has(band.key)) this.#marks.push({ xz: [x, z], mark: 'fire', a: 1 });
      if (away > SEEN_FROM || this.#seen === band.key) continue;
      this.#seen = band.key;
      this.turns.heard.add(band.key);
      hudText(t('band.found', { name: bandName(band) }));
    }
  }

  #fallen({ key }: Foe): void {
    if (!key.startsWith(WILD_KEY)) return;
    const [site = ''] = key.split('/');
    const isHeld = this.fights.stage?.foes.some((foe) => !foe.dead && foe.key.startsWith(`${site}/`));
    if (isHeld) return;
    for (const { wild } of this.world.streamer.loaded.values()) {
      const band = wild?.key === site ? bandOfCamp(this.world, wild) : null;
      if (!band || this.turns.looted.has(band.key)) continue;
      this.turns.looted.add(band.key);
      const { player } = this.world;
      const commoners = clamp((player.reputation?.commoners ?? 0) + THANKS, -100, 100);
      player.reputation = { ...player.reputation, commoners };
      hudText(t('band.cleared', { name: bandName(band) }));
    }
  }

  get section(): SaveSection {
    return {
      key: 'bands',
      timeStamps: ['seen.*'],
      write: () => ({
        heard: [...this.turns.heard],
        looted: [...this.turns.looted],
        seen: Object.fromEntries([...this.#sightings].map(([key, { t: minute }]) => [key, minute])),
      }),
      load: (raw) => {
        const saved = isRecord(raw) ? raw : {};
        for (const turn of ['heard', 'looted'] as const) {
          this.turns[turn].clear();
          const keys = saved[turn];
          if (!Array.isArray(keys)) continue;
          for (const key of keys) if (typeof key === 'string') this.turns[turn].add(key);
        }
        this.#sightings.clear();
        for (const [key, minute] of Object.entries(isRecord(saved['seen']) ? saved['seen'] : {})) {
          if (typeof minute === 'number') this.#sightings.set(key, { t: minute, who: '' });
        }
      },
    };
  }

  end(): void {
    for (const undo of this.#undo) undo();
  }
}
