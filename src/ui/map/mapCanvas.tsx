/** A map that redraws when its data change, at the screen's full resolution. */

import { useSignal } from '@preact/signals';
import { useEffect, useRef } from 'preact/hooks';
import { PanZoomCanvas } from './panZoomCanvas';

/** The user's zoom, and the offset in fractions of the width and height. */
export interface MapView {
  readonly zoom: number;
  readonly dx: number;
  readonly dy: number;
}

/** A point of the picture in pixels, with the picture's size and the view. */
export interface MapPoint {
  readonly x: number;
  readonly y: number;
  readonly width: number;
  readonly height: number;
  readonly view: MapView;
}

export interface MapCanvasProps {
  /** Draws the map. The size is in screen pixels. */
  readonly draw: (context: CanvasRenderingContext2D, width: number, height: number, view: MapView) => void;
  readonly label: string;
  onPick?(point: MapPoint): void;
  onHover?(point: MapPoint): void;
}

const UNZOOMED: MapView = { zoom: 1, dx: 0, dy: 0 };
const MAX_ZOOM = 8;

/** Zooms around a point given in fractions from the centre. Part of the map always stays visible. */
function zoomed({ zoom, dx, dy }: MapView, by: number, x: number, y: number): MapView {
  const next = Math.min(MAX_ZOOM, Math.max(1, zoom * by));
  const gained = next / zoom;
  if (next === 1) return UNZOOMED;
  return pushed({ zoom: next, dx: x + (dx - x) * gained, dy: y + (dy - y) * gained }, 0, 0);
}

function pushed(view: MapView, dx: number, dy: number): MapView {
  const most = (view.zoom - 1) / 2;
  const held = (value: number) => Math.min(most, Math.max(-most, value));
  return { ...view, dx: held(view.dx + dx), dy: held(view.dy + dy) };
}

export function MapCanvas({ draw, label, onPick, onHover }: MapCanvasProps) {
  const canvas = useRef<HTMLCanvasElement>(null);
  const view = useSignal(UNZOOMED);
  // Subscribes the component, so that it redraws when the view moves.
  const held = view.value;
  const latest = useRef(draw);
  latest.current = draw;
  const paint = () => {
    const element = canvas.current;
    const context = element?.getContext('2d');
    if (!element || !context) return;
    element.width = Math.max(1, Math.round(element.clientWidth * devicePixelRatio));
    element.height = Math.max(1, Math.round(element.clientHeight * devicePixelRatio));
    latest.current(context, element.width, element.height, view.value);
  };
  useEffect(paint, [draw, held]);
  useEffect(() => {
    const watcher = new ResizeObserver(paint);
    if (canvas.current) watcher.observe(canvas.current);
    return () => watcher.disconnect();
  }, []);
  const pointAt = (x: number, y: number): MapPoint => {
    const { width, height } = canvas.current!;
    return { x: x * width, y: y * height, width, height, view: view.value };
  };
  const move = (right: number, down: number) => {
    view.value = pushed(view.value, right, down);
  };
  return (
    <PanZoomCanvas
      canvas={canvas}
      label={label}
      hand={{
        drag: move,
        push: move,
        zoom: (times, x, y) => {
          view.value = zoomed(view.value, times, x - 0.5, y - 0.5);
        },
        pick: (x, y) => onPick?.(pointAt(x, y)),
        hover: (x, y) => onHover?.(pointAt(x, y)),
      }}
    />
  );
}

/** The player as an arrow in their view direction. */
export function drawArrow(
  context: CanvasRenderingContext2D,
  x: number,
  y: number,
  yaw: number,
  size: number,
): void {
  context.save();
  context.translate(x, y);
  context.rotate(yaw);
  context.beginPath();
  context.moveTo(0, -size);
  context.lineTo(size * 0.7, size * 0.8);
  context.lineTo(0, size * 0.35);
  context.lineTo(-size * 0.7, size * 0.8);
  context.closePath();
  context.fillStyle = '#8f2a1c';
  context.strokeStyle = '#f7ecd0';
  context.lineWidth = size / 5;
  context.stroke();
  context.fill();
  context.restore();
}

/** The goal of the tracked quest: a star, in the same colour as elsewhere. */
export function drawGoal(context: CanvasRenderingContext2D, x: number, y: number, size: number): void {
  context.beginPath();
  for (let point = 0; point < 10; point++) {
    const reach = point % 2 === 0 ? size : size * 0.45;
    const turn = (point * Math.PI) / 5;
    context.lineTo(x + Math.sin(turn) * reach, y - Math.cos(turn) * reach);
  }
  context.closePath();
  context.fillStyle = GOAL_INK;
  context.strokeStyle = '#f7ecd0';
  context.lineWidth = size / 5;
  context.stroke();
  context.fill();
}

/** On paper. On dark backgrounds the style sheets use `--goal`. */
export const GOAL_INK = '#1f7a46';
