/** A map that is drawn whenever what it shows has changed, as sharp as its place on the screen. */

import { useEffect, useRef } from 'preact/hooks';

export interface MapCanvasProps {
  /** Draws the map; the size is in pixels of the screen. */
  readonly draw: (context: CanvasRenderingContext2D, width: number, height: number) => void;
  readonly label: string;
  /** A press, in parts of the width and the height. */
  onPick?(x: number, y: number): void;
}

export function MapCanvas({ draw, label, onPick }: MapCanvasProps) {
  const canvas = useRef<HTMLCanvasElement>(null);
  const paint = () => {
    const element = canvas.current;
    const context = element?.getContext('2d');
    if (!element || !context) return;
    element.width = Math.max(1, Math.round(element.clientWidth * devicePixelRatio));
    element.height = Math.max(1, Math.round(element.clientHeight * devicePixelRatio));
    draw(context, element.width, element.height);
  };
  useEffect(paint);
  useEffect(() => {
    const watcher = new ResizeObserver(paint);
    if (canvas.current) watcher.observe(canvas.current);
    return () => watcher.disconnect();
  }, []);
  return (
    <canvas
      ref={canvas}
      class="map"
      role="img"
      aria-label={label}
      onClick={(event) => {
        const box = event.currentTarget.getBoundingClientRect();
        onPick?.((event.clientX - box.left) / box.width, (event.clientY - box.top) / box.height);
      }}
    />
  );
}

/** The player as an arrow that looks where they look. */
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
