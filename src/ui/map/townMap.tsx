/** The map of a town: houses by trade, with their names, and the player. */

import { useComputed, useSignal } from '@preact/signals';
import { useCallback, useMemo } from 'preact/hooks';
import { BUILDING } from '../../core/codes/places';
import { AUTOMAP, type AutomapSource, exteriorAutomapFromBlocks } from '../../land/places/automap';
import { PlayerWindow } from '../classic/playerWindow';
import { markerIconSvg } from '../hud/glyphs';
import { ActionRow } from '../parts/rows';
import { showWindow } from '../parts/windowStack';
import { t } from '../words';
import { drawArrow, drawGoal, MapCanvas, type MapPoint, type MapView } from './mapCanvas';
import { drawPlace, Lettering } from './mapMarks';
import { MapLegend, PlaceSearch } from './mapParts';
import { findPlaces } from './mapPlaces';
import './map.css';

/** In blocks from the south-west corner. */
interface TownPoint {
  readonly x: number;
  readonly z: number;
}

export interface TownMapPlace extends TownPoint {
  readonly name: string;
  /** The kind of house as a word and as its type number. */
  readonly kind: string;
  readonly type: number;
  readonly marked: boolean;
}

export interface TownMapHost extends AutomapSource {
  readonly name: string;
  readonly player: TownPoint & { readonly yaw: number };
  readonly places: readonly TownMapPlace[];
  /** Goals of the tracked quest. */
  readonly goals: readonly TownPoint[];
  /** Party members, and places that others have marked. */
  readonly signs: readonly (TownPoint & { readonly kind: 'mates' | 'spots'; readonly name: string })[];
  /** Marks a house on the compass. */
  mark(place: number): void;
}

const TRADES = {
  tavern: '#3f7a3a',
  temple: '#3d68b4',
  guild: '#8a4a9a',
  palace: '#a3302a',
  shop: '#b07a2c',
  house: '#8d7659',
} as const;
type Trade = keyof typeof TRADES;

const TRADE_OF: Readonly<Record<number, Trade>> = {
  [BUILDING.Tavern]: 'tavern',
  [BUILDING.Temple]: 'temple',
  [BUILDING.GuildHall]: 'guild',
  [BUILDING.Palace]: 'palace',
};
const tradeOf = (type: number): Trade => TRADE_OF[type] ?? (type < BUILDING.House1 ? 'shop' : 'house');

function colourOf(code: number): string | null {
  if (code === AUTOMAP.nothing) return null;
  if (code === AUTOMAP.water) return 'rgb(47 95 143 / 0.35)';
  return code === AUTOMAP.way ? 'rgb(120 84 48 / 0.22)' : TRADES[tradeOf(code - 1)];
}

/** Draws the whole map once, a pixel per cell. Adjacent cells of one kind are drawn together. */
function paintPlan(host: TownMapHost): HTMLCanvasElement {
  const plan = document.createElement('canvas');
  const map = exteriorAutomapFromBlocks(host);
  if (!map) return plan;
  plan.width = map.width;
  plan.height = map.height;
  const context = plan.getContext('2d')!;
  const { cells, width } = map;
  for (let from = 0, to = 0; from < cells.length; from = to) {
    const code = cells[from]!;
    const rowEnds = from - (from % width) + width;
    for (to = from + 1; to < rowEnds && cells[to] === code; ) to++;
    const colour = colourOf(code);
    if (!colour) continue;
    context.fillStyle = colour;
    context.fillRect(from % width, map.height - 1 - Math.floor(from / width), to - from, 1);
  }
  return plan;
}

/** Fits the town's map into the picture. */
function layPlan({ width, height }: TownMapHost, w: number, h: number, { zoom, dx, dy }: MapView) {
  const scale = Math.min(w / width, h / height) * zoom;
  const [left, top] = [(w - width * scale) / 2 + dx * w, (h - height * scale) / 2 + dy * h];
  return {
    scale,
    left,
    top,
    at: ({ x, z }: TownPoint) => [left + x * scale, top + (height - z) * scale] as const,
  };
}

/** The pointer finds a house within this many blocks. */
const HOVER_BLOCKS = 0.16;
/** Zoom from which names are shown beside the houses. */
const NAMES_ZOOM = 1.8;

function houseAt(host: TownMapHost, { x, y, width, height, view }: MapPoint): number {
  const { at, scale } = layPlan(host, width, height, view);
  let [best, least] = [-1, HOVER_BLOCKS * scale];
  for (const [index, place] of host.places.entries()) {
    const [px, py] = at(place);
    const away = Math.hypot(px - x, py - y);
    if (away < least) [best, least] = [index, away];
  }
  return best;
}

function TownMap({ host, close }: { readonly host: TownMapHost; readonly close: () => void }) {
  const { width, height, player, places } = host;
  const plan = useMemo(() => paintPlan(host), [host]);
  const focused = useSignal(-1);
  const search = useSignal('');
  const hidden = useSignal<readonly Trade[]>([]);
  const listed = useComputed(() => {
    const shown = places.flatMap((place, index) =>
      hidden.value.includes(tradeOf(place.type)) ? [] : [{ ...place, index }],
    );
    return search.value.trim() ? findPlaces(shown, search.value) : shown;
  }).value;
  const mark = (index: number) => {
    host.mark(index);
    close();
  };
  const draw = useCallback(
    (context: CanvasRenderingContext2D, w: number, h: number, view: MapView) => {
      const { scale, left, top, at } = layPlan(host, w, h, view);
      const pixel = devicePixelRatio;
      context.clearRect(0, 0, w, h);
      context.imageSmoothingEnabled = false;
      context.drawImage(plan, left, top, width * scale, height * scale);
      for (const { index, marked } of listed) {
        if (index !== focused.value && !marked) continue;
        context.beginPath();
        context.arc(...at(places[index]!), Math.max(9 * pixel, scale * 0.09), 0, Math.PI * 2);
        context.lineWidth = 2.5 * pixel;
        context.strokeStyle = index === focused.value ? '#8f2a1c' : '#c8923a';
        context.stroke();
      }
      for (const goal of host.goals) drawGoal(context, ...at(goal), 11 * pixel);
      drawArrow(context, ...at(player), player.yaw, Math.max(8 * pixel, scale * 0.07));
      const letters = new Lettering(context, pixel);
      for (const { kind, name, ...point } of host.signs) {
        const [x, y] = at(point);
        drawPlace(context, kind, 2, x, y, 14 * pixel);
        letters.write(name, x, y, 15 * pixel, '#1d5f5a', true);
      }
      const pointed = places[focused.value];
      if (pointed) letters.write(pointed.name, ...at(pointed), 19 * pixel, '#8f2a1c', true);
      if (view.zoom < NAMES_ZOOM) return;
      for (const place of listed)
        if (place.index !== focused.value && tradeOf(place.type) !== 'house')
          letters.write(place.name, ...at(place), 14 * pixel, '#3a261a');
    },
    [listed, focused.value],
  );
  return (
    <PlayerWindow
      isMap
      next="travelMap"
      list={
        <PlaceSearch search={search}>
          <p class="plain">{t(places.length > 0 ? 'map.toMark' : 'map.noHouses')}</p>
          <div class="places">
            {listed.map(({ name, kind, marked, index }, place) => (
              <div key={`${name} ${index}`} onFocusIn={() => (focused.value = index)}>
                <ActionRow
                  label={name}
                  note={kind}
                  first={place === 0}
                  {...(marked ? { value: <img class="marker" src={markerIconSvg()} alt="" /> } : {})}
                  onPress={() => mark(index)}
                />
              </div>
            ))}
          </div>
        </PlaceSearch>
      }
      title={host.name}
      size="large"
      action="automap"
      onClose={close}
      footer={
        <MapLegend
          signs={TRADES}
          label={(trade) => t(`map.legend.${trade}`)}
          isHidden={(trade) => hidden.value.includes(trade)}
          onToggle={(trade) => {
            hidden.value = hidden.value.includes(trade)
              ? hidden.value.filter((other) => other !== trade)
              : [...hidden.value, trade];
          }}
        />
      }
    >
      <MapCanvas
        draw={draw}
        label={host.name}
        onHover={(point) => (focused.value = houseAt(host, point))}
        onPick={(point) => {
          const index = houseAt(host, point);
          if (index >= 0) mark(index);
        }}
      />
    </PlayerWindow>
  );
}

export const showTownMap = (host: TownMapHost): (() => void) =>
  showWindow((close) => <TownMap host={host} close={close} />);
