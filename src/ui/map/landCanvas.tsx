/** The world map on the screen, which can be panned and zoomed. */

import { useEffect, useRef } from 'preact/hooks';
import { RoadDirectionBits } from '../../core/codes/roads';
import { clamp } from '../../core/maths/scalar';
import { runInSlices, runToEnd, type Steps } from '../../core/steps';
import { type MapPixel, WORLD_HEIGHT, WORLD_WIDTH } from '../../core/units';
import { nameOfRegion } from '../../land/places/placeNames';
import type { Atlas } from './atlas';
import { drawGoal, GOAL_INK } from './mapCanvas';
import { drawLandscape, drawPlace, Lettering, type Projection, symbolScale } from './mapMarks';
import { type MapPlace, withoutErrandTowns } from './mapPlaces';
import { type LandView, paintLand } from './paintLand';
import { PanZoomCanvas } from './panZoomCanvas';

/**
 * `LandCanvas` hands these to its picture after each render. A new `target` also moves the view;
 * the other properties only cause a redraw.
 */
export interface LandCanvasProps {
  readonly atlas: Atlas;
  readonly places: readonly MapPlace[];
  readonly here: MapPixel;
  readonly target: MapPlace | null;
  readonly rivers: boolean;
  readonly streams: boolean;
  readonly roads: boolean;
  readonly tracks: boolean;
  /** Draws larger symbols for larger towns. */
  readonly sized: boolean;
  /** The colours of place names and of the selected place. */
  readonly names: string;
  /**
   * Also colours the dashed line from the player to the selected place.
   */
  readonly marked: string;
  readonly label: string;
  /** Called after a click on a place, or on open land. */
  onPick(place: MapPlace | null, spot: MapPixel): void;
}

/**
 * Limits of the view's width, in map pixels.
 */
const [MIN_ACROSS, MAX_ACROSS] = [14, 420];
const INITIAL_ACROSS = 56;
/** Rate per second at which the view approaches its target. */
const GLIDE_RATE = 11;
/** The ground is painted wider than the view, so that small movements need no new painting. */
const MARGIN = 1.35;
/** Resolution of the ground while it moves, relative to the fine one. */
const ROUGH_DETAIL = 0.4;
/** Milliseconds per time slice for painting the fine ground. */
const SLICE_MS = 8;
/** A click selects a place within this many pixels. */
const CLICK_RADIUS_PX = 24;
/**
 * Names of smaller places appear when zoomed in: the view's width in map pixels below which each rank is
 * named.
 */
const NAMED_BELOW = [26, 60, 120, 420] as const;
/**
 * Letter sizes by rank. Like `NAMED_BELOW` it is indexed by rank, so both need an entry for each
 * rank that occurs.
 */
const RANK_SIZE = [14, 15, 17, 21] as const;
/** Radius of the ring around the player's own place. */
const RING_PX = 7;
/** Colours of roads, of the light line beside them, and of rivers. */
const EARTH = 'rgb(126 74 40 / 0.9)';
const VERGE = 'rgb(240 226 192 / 0.75)';
const WATER = 'rgb(92 138 158 / 0.8)';

/**
 * `view` is the widened area that was painted, not the one on the screen, and `up` is its height
 * in map pixels.
 */
interface Ground {
  readonly canvas: HTMLCanvasElement;
  readonly view: LandView;
  readonly up: number;
  readonly rough: boolean;
}

/** Visible map pixels that contain such lines. */
function* linesIn(land: Projection, lines: Uint8Array) {
  // Starts a pixel before the view and ends just past it, because lines from a pixel outside can
  // reach into the picture. A north edge at 10.4 starts at row 9.
  for (let y = Math.max(0, Math.floor(land.north) - 1); y < Math.min(WORLD_HEIGHT, land.south + 1); y++) {
    for (let x = Math.max(0, Math.floor(land.west) - 1); x < Math.min(WORLD_WIDTH, land.east + 1); x++) {
      const mask = lines[y * WORLD_WIDTH + x]!;
      if (mask !== 0) yield { x, y, mask };
    }
  }
}

/**
 * Strokes the current path with whatever colour and dashes the caller has set.
 */
function finish(pen: CanvasRenderingContext2D, width: number): void {
  pen.lineCap = 'round';
  pen.lineWidth = width;
  pen.stroke();
}

/**
 * Keeps two views: `goal`, which input changes at once, and `view`, which follows it frame by
 * frame and is the one drawn. Changes request a frame through `refresh`, and frames go on until
 * both agree. Needs `stop` at the end.
 */
class LandPicture {
  view: LandView;
  goal: LandView;
  props: LandCanvasProps;
  /**
   * The last painted ground, reused while it covers the view.
   */
  #ground: Ground | null = null;
  /**
   * Id of the requested frame, or 0 if none is pending.
   */
  #frame = 0;
  #last = 0;

  constructor(
    private readonly canvas: HTMLCanvasElement,
    props: LandCanvasProps,
  ) {
    this.props = props;
    // The half aims at the middle of the map pixel. Both views may share this object because views
    // are replaced, not modified.
    this.goal = { x: props.here.x + 0.5, y: props.here.y + 0.5, across: INITIAL_ACROSS };
    this.view = this.goal;
  }

  /**
   * The minimum of 1 avoids dividing by zero. A view's height in map pixels is `across` divided by
   * this.
   */
  get #aspect(): number {
    return Math.max(1, this.canvas.width) / Math.max(1, this.canvas.height);
  }

  /** Shows the player and the place, or only the player if `place` is null. */
  lookAt(place: MapPlace | null): void {
    const { here } = this.props;
    const to = place?.pixel ?? here;
    // The factors leave room around both ends. From 100,100 to 140,110 at aspect 2 the candidates
    // are 33.6, 60 and 32, so the view is 60 wide and centred on 120.5,105.5.
    const across = Math.max(
      place ? INITIAL_ACROSS * 0.6 : INITIAL_ACROSS,
      Math.abs(to.x - here.x) * 1.5,
      Math.abs(to.y - here.y) * 1.6 * this.#aspect,
    );
    this.move({ x: (to.x + here.x) / 2 + 0.5, y: (to.y + here.y) / 2 + 0.5, across });
  }

  /**
   * Panning, zooming and `lookAt` all set their goal here, so the limits hold for each of them.
   * The centre may reach the edge of the world but not pass it.
   */
  move(goal: LandView): void {
    this.goal = {
      x: clamp(goal.x, 0, WORLD_WIDTH),
      y: clamp(goal.y, 0, WORLD_HEIGHT),
      across: clamp(goal.across, MIN_ACROSS, MAX_ACROSS),
    };
    this.refresh();
  }

  /** Moves the map by fractions of the picture. */
  push(right: number, down: number): void {
    // Starts from the goal, not the animated view, so that quick steps add up. The signs are
    // negative because moving the map right moves its centre left: 0.1 at a width of 56 takes 5.6
    // from x.
    const { x, y, across } = this.goal;
    this.move({ x: x - right * across, y: y - (down * across) / this.#aspect, across });
  }

  /** As `push`, but without animation, to follow the finger. */
  drag(right: number, down: number): void {
    this.push(right, down);
    // Overrides the glide before the requested frame runs, so that frame finds nothing left to
    // move.
    this.view = this.goal;
  }

  /** Zooms around a point given in fractions of the picture. */
  zoom(times: number, px: number, py: number): void {
    const { x, y, across } = this.goal;
    // Limited before `gained` is computed; otherwise the centre would still drift when the zoom is
    // at its limit.
    const now = clamp(across / times, MIN_ACROSS, MAX_ACROSS);
    const gained = across - now;
    // Keeps the point under the pointer still. Doubling the zoom at px = 0.75 takes the width from
    // 56 to 28 and moves x by 7; the point is at x + 14 before, and at x + 7 + 7 after.
    this.move({ x: x + (px - 0.5) * gained, y: y + ((py - 0.5) * gained) / this.#aspect, across: now });
  }

  refresh(): void {
    // Several changes within one frame lead to a single painting.
    if (this.#frame !== 0) return;
    // Measured from the request, so that a long rest before it does not turn into one big jump.
    this.#last = performance.now();
    this.#frame = requestAnimationFrame((now) => this.#step(now));
  }

  #step(now: number): void {
    // Cleared first, because `refresh` below does nothing while a frame counts as pending.
    this.#frame = 0;
    const { view, goal } = this;
    // The exponential makes the speed independent of the frame rate: 16 ms cover about 16% of the
    // remaining way. The minimum of 8 ms guarantees progress when the frame's timestamp is close
    // to the request, or before it.
    const share = 1 - Math.exp((-GLIDE_RATE * Math.max(8, now - this.#last)) / 1000);
    const glide = (from: number, to: number) => from + (to - from) * share;
    const next = {
      x: glide(view.x, goal.x),
      y: glide(view.y, goal.y),
      across: glide(view.across, goal.across),
    };
    const left = Math.abs(goal.x - next.x) + Math.abs(goal.y - next.y) + Math.abs(goal.across - next.across);
    // The glide alone would never quite arrive, so a rest below 1/400 of the width, 0.14 at 56, is
    // skipped by taking over the goal exactly.
    const settled = left < goal.across / 400;
    this.view = settled ? goal : next;
    this.#paint(settled);
    if (!settled) this.refresh();
  }

  stop(): void {
    // Tells a ground still being painted to drop its result, since cancelling the frame does not
    // end that work.
    this.#stopped = true;
    cancelAnimationFrame(this.#frame);
  }

  /**
   * Converts map pixels to canvas pixels for the current view. On a canvas 1120 wide showing 56
   * map pixels the scale is 20, and the view's centre lands at 560.
   */
  projection(): Projection {
    const { x, y, across } = this.view;
    const { width, height } = this.canvas;
    const scale = width / across;
    const up = height / scale;
    return {
      scale,
      at: (px, py) => [(px - x + across / 2) * scale, (py - y + up / 2) * scale],
      west: x - across / 2,
      east: x + across / 2,
      north: y - up / 2,
      south: y + up / 2,
    };
  }

  /**
   * Returns the ground for the view: a rough one immediately, and a fine one once it has been painted for a
   * view that no longer moves.
   */
  #groundFor(settled: boolean): Ground {
    const { view } = this;
    const { width, height } = this.canvas;
    const up = (view.across * height) / width;
    const last = this.#ground;
    // The whole view must lie inside the painted area; the 0.01 absorbs rounding. A view 56 wide
    // has ground 75.6 wide, so its centre can move 9.8 before this fails.
    const covers =
      last !== null &&
      Math.abs(view.x - last.view.x) + view.across / 2 <= last.view.across / 2 + 0.01 &&
      Math.abs(view.y - last.view.y) + up / 2 <= last.up / 2 + 0.01;
    // Is 1 at the zoom for which the ground was painted, and greater after zooming in.
    const magnified = last ? last.view.across / view.across / MARGIN : 0;
    const isSharp = Math.abs(magnified - 1) < 0.08 && !last?.rough;
    // Not awaited: this frame uses the ground it has, and `#refine` requests another frame when
    // the fine one is ready.
    if (settled && !(covers && isSharp)) void this.#refine(view);
    // Stretched ground is accepted up to 2.5 times, as it costs nothing to reuse. Beyond that, or
    // if it no longer covers the view, a rough one is painted within this frame.
    if (last && covers && magnified < 2.5) return last;
    this.#ground = runToEnd(this.#paintGround(view, true));
    return this.#ground;
  }

  /**
   * A generator, so that the same painting can run in one go for the rough ground or in slices for
   * the fine one.
   */
  *#paintGround(seen: LandView, rough: boolean): Steps<Ground> {
    const { width, height } = this.canvas;
    const view: LandView = { ...seen, across: seen.across * MARGIN };
    const canvas = document.createElement('canvas');
    // Fine ground gets one pixel per CSS pixel, not per device pixel. At a ratio of 2, a canvas
    // 1600 wide gets ground 1080 wide, or 432 when rough.
    const detail = (MARGIN / Math.max(1, devicePixelRatio)) * (rough ? ROUGH_DETAIL : 1);
    canvas.width = Math.round(width * detail);
    canvas.height = Math.round(height * detail);
    const picture = yield* paintLand(this.props.atlas, view, canvas.width, canvas.height);
    canvas.getContext('2d')?.putImageData(picture, 0, 0);
    // Uses the rounded canvas size, so that the picture is drawn back without distortion.
    return { canvas, view, up: (view.across * canvas.height) / canvas.width, rough };
  }

  /** Paints in time slices between frames. If the view has moved meanwhile, the next frame asks again. */
  async #refine(view: LandView): Promise<void> {
    // Only one fine painting runs at a time. Requests made meanwhile are dropped, and the
    // `refresh` at its end leads back to `#groundFor`, which checks the view anew.
    if (this.#refining) return;
    this.#refining = true;
    const ground = await runInSlices(this.#paintGround(view, false), () => SLICE_MS);
    this.#refining = false;
    // The component may have been removed while the slices ran.
    if (this.#stopped) return;
    this.#ground = ground;
    this.refresh();
  }
  #refining = false;
  #stopped = false;

  /**
   * Paints from back to front: ground, landscape, lines, then symbols and names. Everything but
   * the ground is redrawn on each frame and stays sharp while the view moves.
   */
  #paint(settled: boolean): void {
    const { canvas, props } = this;
    const pen = canvas.getContext('2d');
    // A canvas without layout size is held at 1 pixel, which is not worth painting.
    if (!pen || canvas.width < 2) return;
    const pixel = symbolScale();
    const ground = this.#groundFor(settled);
    const land = this.projection();
    const { scale, at } = land;
    pen.fillStyle = '#cfd2bc';
    pen.fillRect(0, 0, canvas.width, canvas.height);
    const [left, top] = at(ground.view.x - ground.view.across / 2, ground.view.y - ground.up / 2);
    pen.imageSmoothingQuality = 'high';
    pen.drawImage(ground.canvas, left, top, ground.view.across * scale, ground.up * scale);
    drawLandscape(pen, props.atlas, land, pixel);
    this.#drawLines(pen, land, pixel);
    this.#write(pen, land, pixel);
  }

  #drawLines(pen: CanvasRenderingContext2D, land: Projection, pixel: number): void {
    const { props } = this;
    const { atlas } = props;
    pen.strokeStyle = WATER;
    if (props.streams) this.#waters(pen, land, atlas.streams, 1 * pixel);
    if (props.rivers) this.#waters(pen, land, atlas.rivers, 2.4 * pixel);
    pen.strokeStyle = EARTH;
    pen.setLineDash([2 * pixel, 4 * pixel]);
    if (props.tracks) this.#ways(pen, land, atlas.tracks, 1.2 * pixel);
    // The pen keeps its dashes, which would otherwise break up the roads too.
    pen.setLineDash([]);
    if (!props.roads) return;
    pen.strokeStyle = VERGE;
    // The same roads twice: the wide light line first, then the narrower dark one, which leaves
    // 1.1 units of light on either side.
    this.#ways(pen, land, atlas.roads, 4.4 * pixel);
    pen.strokeStyle = EARTH;
    this.#ways(pen, land, atlas.roads, 2.2 * pixel);
  }

  /**
   * Collects all lines into one path, so that the translucent colour does not build up where they
   * meet. Relies on both ends of a road having their bit set, since the northern end, or the
   * western one in a row, draws it.
   */
  #ways(pen: CanvasRenderingContext2D, land: Projection, ways: Uint8Array, width: number): void {
    pen.beginPath();
    for (const { x, y, mask } of linesIn(land, ways)) {
      for (const { bit, dx, dy } of RoadDirectionBits) {
        // Each road is drawn from only one of its ends.
        if (!(mask & bit) || dy < 0 || (dy === 0 && dx < 0)) continue;
        pen.moveTo(...land.at(x + 0.5, y + 0.5));
        pen.lineTo(...land.at(x + dx + 0.5, y + dy + 0.5));
      }
    }
    finish(pen, width);
  }

  /** Draws rivers as curves between the edges of each map pixel. */
  #waters(pen: CanvasRenderingContext2D, land: Projection, waters: Uint8Array, width: number): void {
    pen.beginPath();
    for (const { x, y, mask } of linesIn(land, waters)) {
      // `linesIn` skips empty masks, so there is a first direction. Each other direction is joined
      // to it by a curve bent towards the middle: three directions give two curves. A single one,
      // such as at a source, ends in the middle.
      const [first, ...others] = RoadDirectionBits.filter(({ bit }) => mask & bit);
      const middle = land.at(x + 0.5, y + 0.5);
      for (const { dx, dy } of others.length > 0 ? others : [{ dx: 0, dy: 0 }]) {
        pen.moveTo(...land.at(x + 0.5 + first!.dx / 2, y + 0.5 + first!.dy / 2));
        pen.quadraticCurveTo(...middle, ...land.at(x + 0.5 + dx / 2, y + 0.5 + dy / 2));
      }
    }
    finish(pen, width);
  }

  /**
   * Reserves space for the player's ring and all symbols before the first call to `letters.write`.
   * Names then follow by importance: the target, the goals, and the rest from the highest rank
   * down.
   */
  #write(pen: CanvasRenderingContext2D, land: Projection, pixel: number): void {
    const { props, view } = this;
    const { here, target, atlas } = props;
    const letters = new Lettering(pen, pixel);
    // Two map pixels of slack keep symbols that are only partly outside the picture.
    const isSeen = (x: number, y: number) =>
      x > land.west - 2 && x < land.east + 2 && y > land.north - 2 && y < land.south + 2;
    const [hx, hy] = land.at(here.x + 0.5, here.y + 0.5);
    if (view.across > 70) {
      pen.textAlign = 'center';
      for (const region of atlas.regionNames) {
        const { x, y, width } = region;
        const name = nameOfRegion(region);
        // Fits the letters to the region's width: 40 map pixels at scale 8 and 10 letters give
        // about 29. Names that would come out below 11 are left out.
        const letter = clamp((width * land.scale) / name.length / 1.1, 0, 34 * pixel);
        if (!isSeen(x, y) || letter < 11 * pixel) continue;
        pen.font = `600 ${letter}px Cormorant, Georgia, serif`;
        pen.letterSpacing = `${letter * 0.25}px`;
        pen.fillStyle = 'rgb(143 42 28 / 0.5)';
        pen.fillText(name, ...land.at(x, y));
        pen.letterSpacing = '0px';
      }
    }
    if (target) {
      pen.setLineDash([7 * pixel, 6 * pixel]);
      pen.lineWidth = 2.4 * pixel;
      pen.strokeStyle = props.marked;
      pen.beginPath();
      pen.moveTo(hx, hy);
      pen.lineTo(...land.at(target.pixel.x + 0.5, target.pixel.y + 0.5));
      pen.stroke();
      pen.setLineDash([]);
    }
    letters.keepFree(hx, hy, RING_PX * 1.4 * pixel);
    // Symbols are 11 units at the initial width of 56. They shrink to 6.05 when zoomed out to
    // about 102 or more, and grow to at most 14.3.
    const size = 11 * pixel * clamp(INITIAL_ACROSS / view.across, 0.55, 1.3);
    // Beyond a width of 170 only ranks from 2 up remain, besides goals. Sorting by y lets southern
    // symbols overlap those behind them; `filter` has made a copy, so the order in `props` is
    // untouched.
    const seen = props.places
      .filter(
        ({ pixel: { x, y }, rank, isGoal }) => isSeen(x, y) && (isGoal || view.across < 170 || rank >= 2),
      )
      .sort((a, b) => a.pixel.y - b.pixel.y);
    for (const { kind, rank, pixel: spot, isGoal } of seen) {
      const [x, y] = land.at(spot.x + 0.5, spot.y + 0.5);
      if (isGoal) drawGoal(pen, x, y, size);
      else drawPlace(pen, kind, props.sized ? rank : Math.min(rank, 1), x, y + size * 0.3, size);
      letters.keepFree(x, y, size * 0.8);
    }
    if (target) {
      const [x, y] = land.at(target.pixel.x + 0.5, target.pixel.y + 0.5);
      letters.write(target.name, x, y, 24 * pixel, props.marked, true);
    }
    for (const { name, pixel: spot, isGoal } of seen)
      if (isGoal && name !== target?.name)
        letters.write(name, ...land.at(spot.x + 0.5, spot.y + 0.5), 19 * pixel, GOAL_INK, true);
    const byRank = withoutErrandTowns(seen)
      .filter(({ isGoal }) => !isGoal)
      .sort((a, b) => b.rank - a.rank);
    for (const { name, rank, pixel: spot } of byRank) {
      // At a width of 100, ranks 0 and 1 stay without names while 2 and 3 have them. The target's
      // name is already written.
      if (name === target?.name || view.across > NAMED_BELOW[rank]!) continue;
      const [x, y] = land.at(spot.x + 0.5, spot.y + 0.5);
      letters.write(name, x, y, RANK_SIZE[rank]! * pixel, props.names);
    }
    // Drawn last, so that nothing covers the player. The same circle is stroked twice, which
    // leaves a light edge around the dark ring.
    pen.beginPath();
    pen.arc(hx, hy, RING_PX * pixel, 0, Math.PI * 2);
    pen.lineWidth = 5 * pixel;
    pen.strokeStyle = 'rgb(247 236 208 / 0.9)';
    pen.stroke();
    pen.lineWidth = 2.6 * pixel;
    pen.strokeStyle = '#8f2a1c';
    pen.stroke();
  }

  /** Selects what is at a point of the picture. */
  pick(px: number, py: number): void {
    const { props, canvas, view } = this;
    const { scale } = this.projection();
    const x = view.x + (px - 0.5) * view.across;
    const y = view.y + ((py - 0.5) * canvas.height) / scale;
    // Converts the click radius to map pixels: 1.2 at a scale of 20 and a device ratio of 1, so it
    // covers less land the further one zooms in.
    const reach = (CLICK_RADIUS_PX * devicePixelRatio) / scale;
    let best: MapPlace | null = null;
    let least = reach;
    for (const place of props.places) {
      // Each rank counts as 8% of the reach nearer, so that a city wins over a hamlet beside it.
      // Rank 3 can thus be hit from up to 24% beyond the radius.
      const away = Math.hypot(place.pixel.x + 0.5 - x, place.pixel.y + 0.5 - y) - place.rank * reach * 0.08;
      if (away >= least) continue;
      least = away;
      best = place;
    }
    const spot = { x: Math.floor(x), y: Math.floor(y) };
    // Clicks outside the world are ignored; on open land `best` is null.
    if (spot.x >= 0 && spot.y >= 0 && spot.x < WORLD_WIDTH && spot.y < WORLD_HEIGHT) props.onPick(best, spot);
  }
}

/**
 * The picture lives outside the render cycle, in a ref. The effects run in the order written: the
 * first creates it, and the other two rely on that.
 */
export function LandCanvas(props: LandCanvasProps) {
  const canvas = useRef<HTMLCanvasElement>(null);
  const picture = useRef<LandPicture | null>(null);
  useEffect(() => {
    const element = canvas.current!;
    const land = new LandPicture(element, props);
    picture.current = land;
    const resize = () => {
      // Setting the size also clears the canvas, so a repaint must follow.
      element.width = Math.max(1, Math.round(element.clientWidth * devicePixelRatio));
      element.height = Math.max(1, Math.round(element.clientHeight * devicePixelRatio));
      land.refresh();
    };
    const watcher = new ResizeObserver(resize);
    watcher.observe(element);
    // Called directly as well, because `lookAt` below needs the canvas's proportions on the first
    // run.
    resize();
    return () => {
      watcher.disconnect();
      land.stop();
    };
  }, []);
  // Has no dependency list, so the picture gets the current properties after each render.
  useEffect(() => {
    if (!picture.current) return;
    picture.current.props = props;
    picture.current.refresh();
  });
  // Runs only for a different `target` object, so other changes leave the user's view alone. An
  // equal but newly made object would move it again.
  useEffect(() => picture.current?.lookAt(props.target), [props.target]);
  return (
    <PanZoomCanvas
      canvas={canvas}
      class="land"
      label={props.label}
      hand={{
        push: (right, down) => picture.current?.push(right, down),
        drag: (right, down) => picture.current?.drag(right, down),
        zoom: (times, x, y) => picture.current?.zoom(times, x, y),
        pick: (x, y) => picture.current?.pick(x, y),
      }}
    />
  );
}
