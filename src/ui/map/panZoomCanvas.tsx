/** A canvas to pan and zoom: by dragging, pinching, the wheel, keys, and a pad's stick. */

import type { RefObject } from 'preact';
import { useEffect, useRef } from 'preact/hooks';
import { WheelNotches } from '../../systems/input/wheelNotches';
import { WINDOW_KEYS } from '../../systems/input/windowKeys';
import { onShortcut, onStick } from '../parts/uiKeys';

/** All positions and distances are fractions of the picture's size, to the right and downwards. */
export interface PanZoomHandlers {
  /** Moves the map with the finger, without animation. */
  drag(right: number, down: number): void;
  /** Moves the map by a key's step, animated. */
  push(right: number, down: number): void;
  /** Zooms around a point that stays in place. */
  zoom(times: number, x: number, y: number): void;
  pick?(x: number, y: number): void;
  hover?(x: number, y: number): void;
}

const wheel = new WheelNotches();
const ZOOM_STEP = 1.4;
/** Fraction of the picture by which a key moves it. */
const KEY_STEP = 0.2;
/** The same per second for a stick at full lean. */
const STICK_SPEED = 0.9;
/** Pixels that a pointer may move during a click. */
const CLICK_SLOP_PX = 5;

type KeyAction = (hand: PanZoomHandlers) => void;
const nearer: KeyAction = (hand) => hand.zoom(ZOOM_STEP, 0.5, 0.5);
const farther: KeyAction = (hand) => hand.zoom(1 / ZOOM_STEP, 0.5, 0.5);
type MapKey = readonly [code: string, pad: string, deed: KeyAction];
const ZOOM_KEYS: readonly MapKey[] = [
  [WINDOW_KEYS.nearer.code, WINDOW_KEYS.nearer.pad, nearer],
  ['NumpadAdd', '', nearer],
  [WINDOW_KEYS.farther.code, WINDOW_KEYS.farther.pad, farther],
  ['NumpadSubtract', '', farther],
];
const MOVE_KEYS: readonly MapKey[] = [
  ['KeyW', '', (hand) => hand.push(0, KEY_STEP)],
  ['KeyS', '', (hand) => hand.push(0, -KEY_STEP)],
  ['KeyA', '', (hand) => hand.push(KEY_STEP, 0)],
  ['KeyD', '', (hand) => hand.push(-KEY_STEP, 0)],
];

interface Point {
  readonly x: number;
  readonly y: number;
}

/** The centre of the fingers on the canvas, and their distance. */
function grip([first, second]: readonly Point[]): Point & { readonly wide: number } {
  const other = second ?? first!;
  return {
    x: (first!.x + other.x) / 2,
    y: (first!.y + other.y) / 2,
    wide: Math.max(1, Math.hypot(first!.x - other.x, first!.y - other.y)),
  };
}

export function PanZoomCanvas(props: {
  readonly canvas: RefObject<HTMLCanvasElement | null>;
  readonly hand: PanZoomHandlers;
  readonly label: string;
  readonly class?: string;
}) {
  const { canvas, label } = props;
  const hand = useRef(props.hand);
  hand.current = props.hand;
  const fingers = useRef(new Map<number, Point>());
  const slipped = useRef(false);
  useEffect(() => {
    const isUnder = () => canvas.current?.closest('[inert]') !== null;
    // Beside a search field, letters are typed into it.
    const searches = canvas.current?.closest('.window')?.querySelector('[type=search]') != null;
    const stops = [...ZOOM_KEYS, ...(searches ? [] : MOVE_KEYS)].map(([code, pad, deed]) =>
      onShortcut({ code, pad, act: () => isUnder() || deed(hand.current) }),
    );
    stops.push(
      onStick((right, down, seconds) => {
        if (isUnder()) return false;
        hand.current.drag(-right * STICK_SPEED * seconds, -down * STICK_SPEED * seconds);
        return true;
      }),
    );
    return () => {
      for (const stop of stops) stop();
    };
  }, [canvas]);
  const shareOf = ({ x, y }: Point): readonly [x: number, y: number] => {
    const { left, top, width, height } = canvas.current!.getBoundingClientRect();
    return [(x - left) / width, (y - top) / height];
  };
  const letGo = ({ pointerId }: PointerEvent) => fingers.current.delete(pointerId);
  return (
    <canvas
      ref={canvas}
      class={`map ${props.class ?? ''}`}
      role="img"
      aria-label={label}
      onWheel={(event) => {
        event.preventDefault();
        const notch = wheel.turn(event);
        if (notch !== 0) hand.current.zoom(notch > 0 ? 1 / ZOOM_STEP : ZOOM_STEP, ...shareOf(event));
      }}
      onPointerDown={(event) => {
        event.currentTarget.setPointerCapture(event.pointerId);
        // With a second finger it is not a click.
        slipped.current = fingers.current.size > 0;
        fingers.current.set(event.pointerId, { x: event.clientX, y: event.clientY });
      }}
      onPointerMove={(event) => {
        const held = fingers.current;
        const from = held.get(event.pointerId);
        const to = { x: event.clientX, y: event.clientY };
        if (!from) {
          hand.current.hover?.(...shareOf(to));
          return;
        }
        if (!slipped.current && Math.hypot(to.x - from.x, to.y - from.y) < CLICK_SLOP_PX) return;
        slipped.current = true;
        const before = grip([...held.values()]);
        held.set(event.pointerId, to);
        const now = grip([...held.values()]);
        const { clientWidth, clientHeight } = event.currentTarget;
        hand.current.drag((now.x - before.x) / clientWidth, (now.y - before.y) / clientHeight);
        if (held.size > 1) hand.current.zoom(now.wide / before.wide, ...shareOf(now));
      }}
      onPointerUp={letGo}
      onPointerCancel={letGo}
      onClick={(event) => {
        if (!slipped.current) hand.current.pick?.(...shareOf(event));
        slipped.current = false;
      }}
    />
  );
}
