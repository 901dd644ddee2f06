/** The map of a town: houses by trade, with their names, and the player. */

import { useComputed, useSignal } from '@preact/signals';
import { useCallback, useMemo } from 'preact/hooks';
import { clamp } from '../../core/maths/scalar';
import { TOWN_BLOCK_METRES } from '../../core/units';
import { AUTOMAP, type AutomapSource, exteriorAutomapFromBlocks } from '../../land/places/automap';
import { TOWN_VIEWS } from '../../systems/settings/options';
import { readSetting, writeSetting } from '../../systems/settings/settings';
import { PlayerWindow } from '../classic/playerWindow';
import { markerIconSvg } from '../hud/glyphs';
import { Button } from '../parts/button';
import { ActionRow } from '../parts/rows';
import { showWindow } from '../parts/windowStack';
import { t } from '../words';
import { drawArrow, drawGoal, MapCanvas, type MapPoint, type MapView } from './mapCanvas';
import { drawPlace, Lettering, symbolScale } from './mapMarks';
import { MapKeys, MapLegend, PlaceSearch } from './mapParts';
import { findPlaces } from './mapPlaces';
import { type Trade, townColours, tradeOf } from './townColours';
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
  /**
   * Decides the trade through tradeOf, and with it whether the legend can hide the place.
   */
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

/**
 * Gives null for cells that stay unpainted. Codes other than nothing, water and way are a building
 * type plus one, hence the subtraction.
 */
function colourOf(code: number, trades: Readonly<Record<Trade, string>>): string | null {
  if (code === AUTOMAP.nothing) return null;
  if (code === AUTOMAP.water) return 'rgb(47 95 143 / 0.35)';
  return code === AUTOMAP.way ? 'rgb(120 84 48 / 0.22)' : trades[tradeOf(code - 1)];
}

/** Pixels of the drawn plan for each cell of the map. */
const CELL_PX = 6;

/** Draws the whole map once. Houses have a roof, one side of it in the light, and an outline in ink. */
function paintPlan(host: TownMapHost, trades: Readonly<Record<Trade, string>>): HTMLCanvasElement {
  const plan = document.createElement('canvas');
  const map = exteriorAutomapFromBlocks(host);
  // Without a map the canvas stays blank, but it can still be drawn, so the caller needs no
  // special case.
  if (!map) return plan;
  const { cells, width, height } = map;
  plan.width = width * CELL_PX;
  plan.height = height * CELL_PX;
  const context = plan.getContext('2d')!;
  // Takes cells with y counted from the south and turns them over, as canvas rows run downwards.
  // In a map 16 cells high, a house at y 0 with h 2 starts at (16 - 0 - 2) * 6 = 84 and ends at
  // the lower edge, 96.
  const fill = (colour: string, x: number, y: number, w: number, h: number) => {
    context.fillStyle = colour;
    context.fillRect(x * CELL_PX, (height - y - h) * CELL_PX, w * CELL_PX, h * CELL_PX);
  };
  // Empty cells have been skipped by the time this is asked, so whatever is neither water nor way
  // is a building.
  const isHouse = (code: number) => code !== AUTOMAP.water && code !== AUTOMAP.way;
  // Cells already covered by a rectangle. Water and ways are translucent, so painting a cell twice
  // would darken it.
  const seen = new Uint8Array(cells.length);
  for (let from = 0; from < cells.length; from++) {
    const code = cells[from]!;
    const colour = colourOf(code, trades);
    if (!colour || seen[from]) continue;
    const [x, y] = [from % width, Math.floor(from / width)];
    // The rectangle of equal cells that begins here.
    let [w, h] = [1, 1];
    const isFree = (at: number) => cells[at] === code && !seen[at];
    // Grows to the right first, and the bound keeps it from running on into the next row.
    while (x + w < width && isFree(from + w)) w++;
    // Then adds rows as long as the whole width is free. An L of three cells with one above the
    // first becomes two rectangles, 3 by 1 and 1 by 1, each with its own roof. Touching houses of
    // one type can merge in the same way.
    while (y + h < height && Array.from({ length: w }, (_, i) => from + h * width + i).every(isFree)) h++;
    for (let row = 0; row < h; row++) seen.fill(1, from + row * width, from + row * width + w);
    fill(colour, x, y, w, h);
    if (!isHouse(code)) continue;
    // The ridge lies along the longer side, and light falls from the north-west.
    if (w >= h) fill('rgb(255 240 205 / 0.28)', x, y + h / 2, w, h / 2);
    else fill('rgb(255 240 205 / 0.28)', x, y, w / 2, h);
    context.strokeStyle = 'rgb(42 28 20 / 0.8)';
    context.lineWidth = 1.5;
    context.strokeRect(x * CELL_PX, (height - y - h) * CELL_PX, w * CELL_PX, h * CELL_PX);
  }
  return plan;
}

/** Fits the town's map into the picture. */
function layPlan({ width, height }: TownMapHost, w: number, h: number, { zoom, dx, dy }: MapView) {
  // Pixels for each block. A town of 4 by 4 blocks in a picture of 800 by 600 gets 150 at zoom 1,
  // so left is 100 and top is 0.
  const scale = Math.min(w / width, h / height) * zoom;
  // The plan is centred first. The shifts dx and dy are fractions of the picture, so they keep
  // their meaning when its size changes.
  const [left, top] = [(w - width * scale) / 2 + dx * w, (h - height * scale) / 2 + dy * h];
  return {
    scale,
    left,
    top,
    // Turns z over, since it grows to the north. With the numbers above, the point x 1, z 1 lies
    // at 250, 450.
    at: ({ x, z }: TownPoint) => [left + x * scale, top + (height - z) * scale] as const,
  };
}

/**
 * Rounded to tens, so 147 metres are listed as 150.
 */
const metresTo = (player: TownPoint, { x, z }: TownPoint): number =>
  Math.round((Math.hypot(x - player.x, z - player.z) * TOWN_BLOCK_METRES) / 10) * 10;

/** The pointer finds a house within this many blocks. */
const HOVER_BLOCKS = 0.16;
/** Zoom from which names are shown beside the houses. */
const NAMES_ZOOM = 1.8;

/**
 * Gives the nearest house as an index into host.places, or -1 if none is near enough. The reach is
 * set in blocks and so grows with the zoom: at 150 pixels a block it is 24 pixels.
 */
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
  const view = useSignal(readSetting('Map', 'View'));
  const trades = useMemo(() => townColours(view.value), [view.value]);
  // The plan is painted again only for another host or other colours. Moving and zooming merely
  // stretch the finished canvas.
  const plan = useMemo(() => paintPlan(host, trades), [host, trades]);
  // Index into places, -1 for none. Both the list and the pointer set it, so a row in focus is
  // ringed on the map as well.
  const focused = useSignal(-1);
  const search = useSignal('');
  const hidden = useSignal<readonly Trade[]>([]);
  // Each entry keeps its index in places, because filtering and searching shift positions while
  // mark and focused need the original one. Hidden trades leave the list, the rings and the names,
  // but the plan still shows their houses.
  const listed = useComputed(() => {
    const shown = places.flatMap((place, index) =>
      hidden.value.includes(tradeOf(place.type)) ? [] : [{ ...place, index, away: metresTo(player, place) }],
    );
    return search.value.trim() ? findPlaces(shown, search.value, ({ kind }) => kind) : shown;
  }).value;
  // Steps through the views and starts over after the last. The choice is saved, so the next town
  // map opens with it.
  const showNextView = () => {
    view.value = TOWN_VIEWS[(TOWN_VIEWS.indexOf(view.value) + 1) % TOWN_VIEWS.length]!;
    writeSetting('Map', 'View', view.value);
  };
  const mark = (index: number) => {
    host.mark(index);
    close();
  };
  // A new function arises only when the list, the focus or the plan changes. The parameter view
  // holds zoom and shift, and hides the signal of the same name.
  const draw = useCallback(
    (context: CanvasRenderingContext2D, w: number, h: number, view: MapView) => {
      const { scale, left, top, at } = layPlan(host, w, h, view);
      const pixel = symbolScale();
      context.clearRect(0, 0, w, h);
      context.drawImage(plan, left, top, width * scale, height * scale);
      for (const { index, marked } of listed) {
        // Rings go to the focused house and to marked ones, and the focus decides the colour if a
        // house is both.
        if (index !== focused.value && !marked) continue;
        context.beginPath();
        // The ring grows with the zoom but keeps a least size. With a symbol scale of 1, 150
        // pixels a block give a radius of 13.5, while 80 would give 7.2 and are raised to 9.
        context.arc(...at(places[index]!), Math.max(9 * pixel, scale * 0.09), 0, Math.PI * 2);
        context.lineWidth = 2.5 * pixel;
        context.strokeStyle = index === focused.value ? '#8f2a1c' : '#c8923a';
        context.stroke();
      }
      for (const goal of host.goals) drawGoal(context, ...at(goal), 11 * pixel);
      // Journeys end before the houses: beyond the map, the arrow is at its edge.
      const [px, py] = at(player);
      const size = Math.max(8 * pixel, scale * 0.07);
      // Keeps the whole arrow inside the picture. With a width of 800 and size 10.5, a player at
      // 900 is drawn at 789.5.
      const you = [clamp(px, size, w - size), clamp(py, size, h - size)] as const;
      drawArrow(context, ...you, player.yaw, size);
      const letters = new Lettering(context, pixel);
      // Room for the arrow is reserved before the first name is written.
      letters.keepFree(...you, 10 * pixel);
      for (const { kind, name, ...point } of host.signs) {
        const [x, y] = at(point);
        drawPlace(context, kind, 2, x, y, 14 * pixel);
        letters.write(name, x, y, 15 * pixel, '#1d5f5a', true);
      }
      // With a focus of -1 this is undefined, and no name is written.
      const pointed = places[focused.value];
      if (pointed) letters.write(pointed.name, ...at(pointed), 19 * pixel, '#8f2a1c', true);
      // Leaves early when zoomed out, so everything that must show at any zoom has to be drawn
      // above this line.
      if (view.zoom < NAMES_ZOOM) return;
      // Homes get no name here, only while they are in focus, and the focused place already has
      // its name.
      for (const place of listed)
        if (place.index !== focused.value && tradeOf(place.type) !== 'house')
          letters.write(place.name, ...at(place), 14 * pixel, '#3a261a');
    },
    [listed, focused.value, plan],
  );
  return (
    <PlayerWindow
      isMap
      next="travelMap"
      list={
        <PlaceSearch search={search}>
          <p class="plain">{t(places.length > 0 ? 'map.toMark' : 'map.noHouses')}</p>
          <div class="places">
            {listed.map(({ name, kind, marked, index, away }, place) => (
              <div key={`${name} ${index}`} onFocusIn={() => (focused.value = index)}>
                <ActionRow
                  label={name}
                  note={`${kind} · ${t('poi.metres', { n: away })}`}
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
      action="automap"
      onClose={close}
      footer={
        <>
          <MapKeys />
          <Button onPress={showNextView}>{t(`options.map.view.${view.value}`)}</Button>
        </>
      }
      legend={
        <MapLegend
          signs={trades}
          label={(trade) => t(`map.legend.${trade}`)}
          isHidden={(trade) => hidden.value.includes(trade)}
          onToggle={(trade) => {
            // A new array each time, because a signal notices a change only when its value is
            // replaced.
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
          // Searched again and not taken from focused, which the list may have set to another
          // house. A click beside the houses gives -1 and leaves the window open.
          const index = houseAt(host, point);
          if (index >= 0) mark(index);
        }}
      />
    </PlayerWindow>
  );
}

/**
 * Each window starts with an empty search and no hidden trades. Only the view carries over,
 * through the settings.
 */
export const showTownMap = (host: TownMapHost): (() => void) =>
  showWindow((close) => <TownMap host={host} close={close} />);
