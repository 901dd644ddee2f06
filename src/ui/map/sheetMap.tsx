/**
 * The travel map of the classic skin: a picture of the province with regions to press, and pictures of each region with
 * its places.
 */

import { type Signal, useSignal } from '@preact/signals';
import { useEffect, useMemo, useRef } from 'preact/hooks';
import { isOnMap, type MapPixel, WORLD_WIDTH } from '../../core/units';
import { isOnSheet, type MapSheet, PROVINCE_SHEET, regionSheets } from '../../land/places/mapSheets';
import { nameOfRegion } from '../../land/places/placeNames';
import { folderPicture } from '../classic/folderArt';
import { Button } from '../parts/button';
import { vars } from '../parts/vars';
import { playUiSound } from '../skin/uiSounds';
import { t } from '../words';
import { type Atlas, isSea } from './atlas';
import type { MapPlace, PlaceKind } from './mapPlaces';
import { regionLabel } from './regionLabel';

/** The picture that is shown: the province if `region` is null, else one of the region's. */
export interface SheetView {
  readonly region: number | null;
  /**
   * Index into the region's sheets, counted from 0, since one region can need several pictures.
   * The province has a single sheet, so it is 0 there.
   */
  readonly sheet: number;
}
export const PROVINCE_VIEW: SheetView = { region: null, sheet: 0 };

/** Greatest distance of a click from its place, in map pixels. */
const CLICK_REACH = 4;
/** Kinds that are shown on every picture. */
const MARKS: readonly PlaceKind[] = ['spots', 'mates'];
const INK = '#1d120e';
const GOAL_DOT = '#5fe08c';
const OTHER_DOT = '#ffe9a8';

interface SheetMapProps {
  readonly atlas: Atlas;
  readonly places: readonly MapPlace[];
  readonly here: MapPixel;
  /** Marked by the cross. Without it, the cross is where the player is. */
  readonly target: MapPlace | null;
  /**
   * The caller owns this signal, but SheetMap writes to it when a region is opened or left.
   */
  readonly view: Signal<SheetView>;
  readonly colours: Readonly<Partial<Record<PlaceKind, string>>>;
  readonly label: string;
  /**
   * Runs for clicks on a region's picture. The place is null if none was in reach, and the spot is
   * the clicked map pixel in either case.
   */
  onPick(place: MapPlace | null, spot: MapPixel): void;
}

/** The region that owns the land of a map pixel. Null at sea. */
function regionAt(atlas: Atlas, { x, y }: MapPixel): number | null {
  const place = y * WORLD_WIDTH + x;
  // The bounds must be tested before the index is used: an x beyond the right edge would otherwise
  // point into the next row.
  if (!isOnMap(x, y) || isSea(atlas, place)) return null;
  const region = atlas.regions[place]!;
  // Land whose region number has no entry in regionNames also gives null, so it can be neither
  // named nor opened.
  return atlas.regionNames.some(({ index }) => index === region) ? region : null;
}

const nameOf = ({ regionNames }: Atlas, region: number | null): string =>
  nameOfRegion(regionNames.find(({ index }) => index === region));

/** Draws the picture at its own size, with a dot for each place. */
function paint(
  canvas: HTMLCanvasElement,
  picture: HTMLCanvasElement,
  sheet: MapSheet,
  places: readonly MapPlace[],
  colours: SheetMapProps['colours'],
): void {
  // Setting the size also wipes the canvas, so dots of an earlier picture do not remain.
  canvas.width = picture.width;
  canvas.height = picture.height;
  const pen = canvas.getContext('2d');
  if (!pen) return;
  pen.drawImage(picture, 0, 0);
  // Picture pixels for each map pixel. The width alone decides it, and the same factor serves both
  // axes.
  const scale = picture.width / sheet.width;
  for (const { kind, pixel, rank, isGoal } of places) {
    const size = rank >= 2 || isGoal ? 5 : 3;
    // Half a pixel is added to aim at the middle of the map pixel. With left 0, scale 2 and size
    // 3, x 10 gives 10.5 * 2 - 1.5 = 19.5, rounded to 20, so the dot covers 20 to 22.
    const x = Math.round((pixel.x + 0.5 - sheet.left) * scale - size / 2);
    const y = Math.round((pixel.y + 0.5 - sheet.top) * scale - size / 2);
    // A square one pixel larger on each side goes down first and remains as a dark rim around the
    // dot.
    pen.fillStyle = INK;
    pen.fillRect(x - 1, y - 1, size + 2, size + 2);
    pen.fillStyle = isGoal ? GOAL_DOT : (colours[kind] ?? OTHER_DOT);
    pen.fillRect(x, y, size, size);
  }
}

export function SheetMap(props: SheetMapProps) {
  const { atlas, here, target, view, colours, onPick } = props;
  const canvas = useRef<HTMLCanvasElement>(null);
  // The map pixel under the pointer, null once it has left. Each change renders the component
  // again, which is why the sheets and places below are memoised.
  const pointed = useSignal<MapPixel | null>(null);
  const { region, sheet: index } = view.value;
  const sheets = useMemo(
    () => (region === null ? [PROVINCE_SHEET] : regionSheets(atlas.regions, region)),
    [region],
  );
  // An index without a sheet falls back to the province, so there is a picture to measure by in
  // any case.
  const sheet = sheets[index] ?? PROVINCE_SHEET;
  // Places carry their region as a name and not as a number, so this name also serves to filter
  // them.
  const name = nameOf(atlas, region);
  // Of other regions, only what the player looks for.
  const places = useMemo(
    () =>
      props.places.filter(
        ({ pixel, isGoal, kind, region: of }) =>
          isOnSheet(sheet, pixel.x, pixel.y) && (of === name || isGoal || MARKS.includes(kind)),
      ),
    [props.places, sheet, name],
  );
  // Pictures load asynchronously. If the sheet or the places change first, the cleanup clears the
  // flag, and a late picture cannot paint over the newer one.
  useEffect(() => {
    let isShown = true;
    void folderPicture(sheet.name).then((picture) => {
      if (isShown && picture && canvas.current) paint(canvas.current, picture, sheet, places, colours);
    });
    return () => {
      isShown = false;
    };
  }, [sheet, places]);
  const open = async (next: number, of = 0) => {
    playUiSound('ButtonClick');
    // The argument picks the part of the region: 0 for a region just pressed, the following index
    // when the player turns to the next part.
    const first = regionSheets(atlas.regions, next)[of];
    // A region without a picture stays closed.
    if (first && (await folderPicture(first.name))) view.value = { region: next, sheet: of };
  };

  // Looks only through the places shown on this sheet and takes the nearest. The reach is
  // inclusive: a place 4 map pixels away counts, one 3 across and 4 down is 5 away and does not.
  const placeAt = (spot: MapPixel): MapPlace | null => {
    const away = ({ pixel }: MapPlace) => Math.hypot(pixel.x - spot.x, pixel.y - spot.y);
    const [nearest] = places.filter((place) => away(place) <= CLICK_REACH).sort((a, b) => away(a) - away(b));
    return nearest ?? null;
  };
  // The rectangle is the canvas as displayed, so the result does not depend on how far CSS has
  // stretched it. On a sheet with left 100 and width 200, a pointer a quarter of the way across
  // gives x 150.
  const spotOf = ({ clientX, clientY }: MouseEvent): MapPixel => {
    const { left, top, width, height } = canvas.current!.getBoundingClientRect();
    return {
      x: Math.floor(sheet.left + ((clientX - left) / width) * sheet.width),
      y: Math.floor(sheet.top + ((clientY - top) / height) * sheet.height),
    };
  };
  const press = (event: MouseEvent) => {
    const spot = spotOf(event);
    // On the province picture places are ignored, so a press there can only open a region.
    const place = region === null ? null : placeAt(spot);
    const under = regionAt(atlas, spot);
    // The order matters: a place in reach wins over the region beneath it, so a goal across the
    // border can still be picked. A press on the open region or on the sea reports the bare spot,
    // and a press on the sea of the province does nothing.
    if (place) onPick(place, spot);
    else if (under !== null && under !== region) void open(under);
    else if (region !== null) onPick(null, spot);
  };

  const cross = target?.pixel ?? here;
  const crossRegion = regionAt(atlas, cross);
  const under = pointed.value;
  // The pointer comes before the target. While it is over the picture with no place in reach, the
  // label names the region there and not the target's.
  const marked = under ? placeAt(under) : target;
  // A place with an empty region name takes the region under the pointer, or the open one if there
  // is no pointer.
  const label = regionLabel({
    open: region === null ? null : name,
    under: marked?.region || (under ? nameOf(atlas, regionAt(atlas, under)) : name),
    place: marked?.name ?? null,
  });
  return (
    <div class="sheet-map">
      <div class="frame">
        <div
          class="picture"
          style={vars({ '--wide': sheet.width, '--high': sheet.height })}
          onPointerMove={(event) => (pointed.value = spotOf(event))}
          onPointerLeave={() => (pointed.value = null)}
        >
          <canvas ref={canvas} class="sheet" role="img" aria-label={props.label} onClick={press} />
          {isOnSheet(sheet, cross.x, cross.y) && (
            <i
              class="cross"
              style={{
                left: `${((cross.x + 0.5 - sheet.left) / sheet.width) * 100}%`,
                top: `${((cross.y + 0.5 - sheet.top) / sheet.height) * 100}%`,
              }}
            />
          )}
        </div>
      </div>
      <p class="region" aria-live="polite">
        {label || t('travel.chooseRegion')}
      </p>
      <div class="turns">
        {region !== null && (
          <Button onPress={() => (view.value = PROVINCE_VIEW)}>{t('travel.province')}</Button>
        )}
        {region !== null && sheets.length > 1 && (
          <Button onPress={() => void open(region, (index + 1) % sheets.length)}>
            {t('travel.nextPart')}
          </Button>
        )}
        {crossRegion !== null && crossRegion !== region && (
          <Button onPress={() => void open(crossRegion)}>
            {t('travel.mapOf', { region: nameOf(atlas, crossRegion) })}
          </Button>
        )}
      </div>
    </div>
  );
}
