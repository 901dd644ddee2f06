/**
 * The sea chart around the player's ship: depths, ports and islands, the ship's track, the wind, and known
 * ships.
 */

import { useSignal } from '@preact/signals';
import { useLayoutEffect, useRef } from 'preact/hooks';
import type { Wind } from '../../land/weather/wind';
import { Button } from '../parts/button';
import { Window } from '../parts/window';
import { showWindow } from '../parts/windowStack';
import { t } from '../words';
import './seaChart.css';

/** Positions are fractional map pixels, counted east and south. */
type Place = readonly [x: number, y: number];

export interface ChartMark {
  readonly at: Place;
  readonly kind: 'port' | 'island' | 'ship' | 'foe' | 'goal';
  readonly name: string;
}

export interface SeaChartView {
  /** The navigator's comment. */
  readonly text: string;
  readonly at: Place;
  readonly heading: number;
  readonly wind: Wind;
  /** Map pixels from the centre to the edge. */
  readonly reach: number;
  /** Water depth in metres for each map pixel, row by row; 0 is land. */
  readonly depths: Float32Array;
  readonly marks: readonly ChartMark[];
  /** The ship's track: a line for each voyage. */
  readonly voyages: readonly (readonly Place[])[];
  /**
   * `widths` are in pixels. `misses` is the distance in map pixels at which the pointer still finds a mark.
   */
  readonly widths: { readonly mark: number; readonly outline: number; readonly own: number };
  readonly misses: number;
  /** Darkness behind the chart in percent. */
  readonly backdrop: number;
}

const SIZE = 640;
const INK = '#3b2a18';
const COLOURS = {
  port: '#8c2f1f',
  island: '#4c6b2c',
  ship: '#3b5c8c',
  foe: '#141014',
  goal: '#c98a12',
} as const;
const LAND = [214, 190, 140] as const;
/** Colours of shallow and deep water, and the depth in metres at which the second is reached. */
const [SHALLOW, DEEP, DEEPEST] = [[186, 205, 196], [74, 110, 128], 180] as const;

function paintDepths(context: CanvasRenderingContext2D, { depths, reach }: SeaChartView): void {
  const side = reach * 2 + 1;
  const small = document.createElement('canvas');
  small.width = small.height = side;
  const picture = new ImageData(side, side);
  for (const [cell, depth] of depths.entries()) {
    const share = Math.sqrt(Math.min(1, depth / DEEPEST));
    for (const channel of [0, 1, 2] as const) {
      const water = SHALLOW[channel] + (DEEP[channel] - SHALLOW[channel]) * share;
      picture.data[cell * 4 + channel] = depth > 0 ? water : LAND[channel];
    }
    picture.data[cell * 4 + 3] = 255;
  }
  small.getContext('2d')?.putImageData(picture, 0, 0);
  context.imageSmoothingEnabled = true;
  context.drawImage(small, 0, 0, SIZE, SIZE);
}

function draw(context: CanvasRenderingContext2D, view: SeaChartView): void {
  const { at, reach, marks, voyages, widths, heading, wind } = view;
  const cell = SIZE / (reach * 2 + 1);
  const left = Math.floor(at[0]) - reach;
  const top = Math.floor(at[1]) - reach;
  const on = ([x, y]: Place): Place => [(x - left) * cell, (y - top) * cell];
  paintDepths(context, view);
  context.lineJoin = 'round';
  context.strokeStyle = INK;
  context.setLineDash([5, 5]);
  context.lineWidth = 1.5;
  context.beginPath();
  for (const [from, ...way] of voyages) {
    if (from) context.moveTo(...on(from));
    for (const place of way) context.lineTo(...on(place));
  }
  context.stroke();
  context.setLineDash([]);
  context.font = '600 20px Cormorant, Georgia, serif';
  context.textAlign = 'center';
  for (const mark of marks) {
    const [x, y] = on(mark.at);
    context.beginPath();
    context.arc(x, y, 2 + widths.mark * 1.5, 0, Math.PI * 2);
    context.fillStyle = COLOURS[mark.kind];
    context.fill();
    context.lineWidth = widths.outline;
    if (widths.outline > 0) context.stroke();
    context.fillStyle = INK;
    context.fillText(mark.name, x, y - 9);
  }
  const arrow = (x: number, y: number, yaw: number, length: number, width: number) => {
    context.save();
    context.translate(x, y);
    context.rotate(yaw);
    context.lineWidth = width;
    context.beginPath();
    context.moveTo(0, length);
    context.lineTo(0, -length);
    context.moveTo(-length * 0.5, -length * 0.4);
    context.lineTo(0, -length);
    context.lineTo(length * 0.5, -length * 0.4);
    context.stroke();
    context.restore();
  };
  context.strokeStyle = COLOURS.port;
  arrow(...on(at), heading, 11, widths.own);
  context.strokeStyle = COLOURS.ship;
  arrow(34, 38, wind.yaw, 18, 1 + wind.speed * 0.3);
}

function Chart(props: { readonly view: SeaChartView; close(): void; wholeLand(): void }) {
  const { view, close, wholeLand } = props;
  const canvas = useRef<HTMLCanvasElement>(null);
  const named = useSignal('');
  useLayoutEffect(() => {
    const context = canvas.current?.getContext('2d');
    if (context) draw(context, view);
  }, [view]);
  const name = (event: PointerEvent) => {
    const { left, top, width } = canvas.current!.getBoundingClientRect();
    const side = view.reach * 2 + 1;
    const x = Math.floor(view.at[0]) - view.reach + ((event.clientX - left) / width) * side;
    const y = Math.floor(view.at[1]) - view.reach + ((event.clientY - top) / width) * side;
    const away = ({ at }: ChartMark) => Math.hypot(at[0] - x, at[1] - y);
    const [near] = [...view.marks].sort((a, b) => away(a) - away(b));
    named.value = near && away(near) < view.misses ? near.name : '';
  };
  return (
    <>
      <div class="sea-chart-backdrop" style={{ opacity: view.backdrop / 100 }} />
      <Window
        title={t('sea.chart')}
        isTall
        onClose={close}
        footer={<Button onPress={wholeLand}>{t('sea.chart.land')}</Button>}
      >
        <div class="sea-chart">
          <canvas
            ref={canvas}
            width={SIZE}
            height={SIZE}
            aria-label={view.text}
            onPointerMove={name}
            onPointerDown={name}
          />
          <p>{named.value || view.text}</p>
        </div>
      </Window>
    </>
  );
}

/** Shows the chart. `wholeLand` is called after it has closed, to open the world map. */
export const showSeaChart = (view: SeaChartView, wholeLand: () => void): (() => void) =>
  showWindow((close) => (
    <Chart
      view={view}
      close={close}
      wholeLand={() => {
        close();
        wholeLand();
      }}
    />
  ));
