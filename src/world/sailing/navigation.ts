/** Records the boat's track and the islands that the player has found, and opens the sea chart. */

import * as v from 'valibot';
import { CLIMATE } from '../../core/codes/places';
import { savedForm, section } from '../../core/saveSection';
import { list, text } from '../../core/schema';
import { directionOf, isOnMap, MAP_PIXEL_METRES, WORLD_HEIGHT } from '../../core/units';
import { noiseAt } from '../../land/ground/noise';
import { islandNear } from '../../land/ground/outerGround';
import { chamferDistanceField } from '../../land/water/chamfer';
import { deepWaterDepth } from '../../land/water/deepWaterDepth';
import { DEEP_WATERS, type IslandRecord, islandForCell } from '../../land/water/islands';
import { airOf } from '../../land/weather/weather';
import { input } from '../../systems/input/input';
import { readModSetting } from '../../systems/settings/modSettings';
import { t } from '../../text/textManager';
import { hudText } from '../../ui/notify';
import { type ChartMark, showSeaChart } from '../../ui/sea/seaChart';
import type { Uses } from '../uses';
import type { Boat } from './boat';
import type { Fleet } from './fleet';
import type { PrivateerDesk } from './harbour/privateerDesk';
import { MOD } from './seaMod';
import type { ShipWorld } from './ships/shipWorld';

/** Map pixels to the edge of the chart, and beyond it to search for shores, on which depth depends. */
const [REACH, AROUND] = [20, 10];
/** Metres between two points of the track, and the number of points kept. */
const [TRACK_SPACING, MAX_TRACK_POINTS] = [400, 160];
/** Points that are farther apart, in metres, belong to two voyages. */
const MAX_GAP = 1000;
const DEEPEST = 200;
/**
 * With the setting that restricts readings: hours around noon and midnight at which the position can be read.
 */
const READING_HOURS = 1.5;
/** Distance in map pixels from an island's shore at which it is found. */
const SIGHTING_DISTANCE = 1;

const setting = (key: string, otherwise: number): number => readModSetting(MOD, `Map.${key}`, otherwise);

const SAVED = savedForm('seaChart', {
  track: list(v.tuple([v.number(), v.number()]), MAX_TRACK_POINTS),
  islands: list(text(12), DEEP_WATERS.columns * DEEP_WATERS.rows),
});

/** In map pixels, with fractions. */
type Place = [x: number, y: number];

const metresBetween = (from: Place | undefined, to: Place): number =>
  from ? Math.hypot(to[0] - from[0], to[1] - from[1]) * MAP_PIXEL_METRES : Infinity;

export class Navigation {
  readonly #track: Place[] = [];
  readonly #islands = new Set<string>();

  constructor(
    private readonly world: Uses<'clock' | 'data' | 'weather'>,
    private readonly fleet: Fleet,
    private readonly ships: ShipWorld,
    private readonly desk: PrivateerDesk,
  ) {}

  #placeOf({ x, z }: Pick<Boat, 'x' | 'z'>): Place {
    return [x / MAP_PIXEL_METRES, WORLD_HEIGHT - z / MAP_PIXEL_METRES];
  }

  /** Called at intervals while the player is on a boat. Extends the track and finds islands. */
  update(boat: Boat): void {
    const place = this.#placeOf(boat);
    if (metresBetween(this.#track.at(-1), place) > TRACK_SPACING) this.#track.push(place);
    if (this.#track.length > MAX_TRACK_POINTS) this.#track.shift();
    const island = this.#islandAt(...place);
    if (!island || this.#islands.has(island.key)) return;
    this.#islands.add(island.key);
    hudText(t(`sea.island.${island.kind}`, { name: island.name }));
  }

  #islandAt(x: number, y: number): IslandRecord | null {
    const island = isOnMap(Math.floor(x), Math.floor(y)) ? null : islandNear(Math.floor(x), Math.floor(y));
    const isNear =
      island && Math.hypot(x - island.px - 0.5, y - island.py - 0.5) < island.r + SIGHTING_DISTANCE;
    return isNear ? island : null;
  }

  /** Why the position cannot be read now; null if it can. */
  #whyUnreadable(): string | null {
    const { hour } = this.world.clock;
    const fromNoon = Math.min(hour % 12, 12 - (hour % 12));
    if (readModSetting(MOD, 'Map.RestrictPositionReadingTime', false) && fromNoon > READING_HOURS)
      return t('sea.chart.wrongHour');
    const isClear = airOf(this.world.weather()).cloudCover < 1;
    if (readModSetting(MOD, 'Map.RestrictPositionReadingWeather', false) && !isClear)
      return t('sea.chart.noSky');
    return null;
  }

  /** Returns false if the player has no boat here, or the position cannot be read. */
  openSeaChart(): boolean {
    const boat = this.fleet.playersBoat();
    const blind = this.#whyUnreadable();
    if (blind) hudText(blind);
    if (!boat || blind) return false;
    const at = this.#placeOf(boat);
    showSeaChart(
      {
        text: this.#reading(boat),
        at,
        heading: boat.motion.yaw,
        wind: { ...this.fleet.wind },
        reach: REACH,
        depths: this.#depthsAround(Math.floor(at[0]), Math.floor(at[1])),
        marks: this.#marks(at),
        voyages: this.#voyages(),
        widths: {
          mark: setting('MarkerThickness', 2),
          outline: setting('MarkerOutlineThickness', 1),
          own: setting('PositiraReziThickness', 3),
        },
        misses: setting('ClickRangeThreshold', 3),
        backdrop: setting('BackdropOpacity', 50),
      },
      () => input.trigger('travelMap'),
    );
    return true;
  }

  /** Between two voyages, the player was ashore or has travelled by map. */
  #voyages(): readonly (readonly Place[])[] {
    const voyages: Place[][] = [];
    for (const place of this.#track) {
      const voyage = voyages.at(-1);
      if (voyage && metresBetween(voyage.at(-1), place) < MAX_GAP) voyage.push(place);
      else voyages.push([place]);
    }
    return voyages;
  }

  #reading(boat: Boat): string {
    const { yaw } = boat.motion;
    const wind = this.fleet.wind;
    const way = (angle: number) => t(`hud.compass.${directionOf(Math.sin(angle), Math.cos(angle))}`);
    return t('sea.chart.reading', {
      heading: way(yaw),
      depth: Math.round(this.fleet.depthUnder(boat)),
      // Winds are named after the direction that they come from.
      wind: way(wind.yaw + Math.PI),
      knots: Math.round(wind.speed * 1.944),
    });
  }

  #depthsAround(px: number, py: number): Float32Array {
    const wide = (REACH + AROUND) * 2 + 1;
    const sea = new Uint8Array(wide * wide);
    for (let cell = 0; cell < sea.length; cell++) {
      const [x, y] = [px - REACH - AROUND + (cell % wide), py - REACH - AROUND + Math.floor(cell / wide)];
      sea[cell] = Number(this.world.data.maps.getClimateIndex(x, y) === CLIMATE.Sea);
    }
    // Without a shore in range the distance field has no values.
    const isOpen = !sea.includes(0);
    const shores = chamferDistanceField(sea, wide, wide);
    const side = REACH * 2 + 1;
    return Float32Array.from({ length: side * side }, (_, cell) => {
      const [column, row] = [(cell % side) + AROUND, Math.floor(cell / side) + AROUND];
      const at = row * wide + column;
      if (sea[at] === 0) return 0;
      const x = (px - REACH + (cell % side) + 0.5) * MAP_PIXEL_METRES;
      const z = (WORLD_HEIGHT - (py - REACH + Math.floor(cell / side)) - 0.5) * MAP_PIXEL_METRES;
      const country = { roughness: noiseAt(x / 9000, z / 9000, 63), detail: 0.6 };
      return deepWaterDepth(
        x,
        z,
        { distance: (isOpen ? wide : shores[at]!) * MAP_PIXEL_METRES },
        country,
        DEEPEST,
      );
    });
  }

  #marks([x, y]: readonly [number, number]): readonly ChartMark[] {
    const isOn = (mark: ChartMark) => Math.max(Math.abs(mark.at[0] - x), Math.abs(mark.at[1] - y)) <= REACH;
    const goals = new Set(this.desk.contracts.map(({ to }) => to));
    const ports = [...this.desk.ports.all.values()].map(
      ({ key, name, pixel }): ChartMark => ({
        at: [pixel.x + 0.5, pixel.y + 0.5],
        kind: goals.has(key) ? 'goal' : 'port',
        name,
      }),
    );
    const islands = [...this.#islands].flatMap((key): ChartMark[] => {
      const [cx = 0, cy = 0] = key.split(',').map(Number);
      const island = islandForCell(cx, cy, key);
      return island ? [{ at: [island.px + 0.5, island.py + 0.5], kind: 'island', name: island.name }] : [];
    });
    const ships = this.ships.ships.flatMap((ship): ChartMark[] =>
      ship.isIdentified
        ? [
            {
              at: this.#placeOf(ship.boat),
              kind: ship.record.faction === 'pirate' ? 'foe' : 'ship',
              name: ship.record.name,
            },
          ]
        : [],
    );
    return [...ports, ...islands, ...ships].filter(isOn);
  }

  readonly section = section(SAVED, {
    write: () => ({ track: this.#track, islands: [...this.#islands] }),
    load: ({ track, islands }) => {
      this.#track.splice(0, Infinity, ...track);
      this.#islands.clear();
      for (const key of islands) this.#islands.add(key);
    },
  });
}
