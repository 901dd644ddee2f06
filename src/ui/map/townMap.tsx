/** The plan of a town: its houses by their trade, where one stands, and what they are called. */

import { useSignal } from '@preact/signals';
import type { TownBlock } from '../../assets/records';
import { BUILDING } from '../../core/codes/places';
import { ActionRow } from '../parts/rows';
import { Window } from '../parts/window';
import { showWindow } from '../parts/windowStack';
import { t } from '../words';
import { drawArrow, MapCanvas } from './mapCanvas';
import './map.css';

/** Cells of a block's plan. */
const CELLS = 64;
const WAY = 255;

export interface TownMapHost {
  readonly name: string;
  /** In blocks. */
  readonly width: number;
  readonly height: number;
  readonly blocks: readonly { readonly block: TownBlock; readonly column: number; readonly row: number }[];
  /** In blocks from the south-west corner. */
  readonly player: { readonly x: number; readonly z: number; readonly yaw: number };
  readonly places: readonly {
    readonly name: string;
    readonly kind: string;
    readonly x: number;
    readonly z: number;
    readonly marked: boolean;
  }[];
  /** Marks a place on the compass. */
  mark(place: number): void;
}

const SHOP = '#b07a2c';
const COLOURS: Readonly<Record<number, string>> = {
  [BUILDING.Tavern]: '#3f7a3a',
  [BUILDING.Temple]: '#3d68b4',
  [BUILDING.GuildHall]: '#8a4a9a',
  [BUILDING.Palace]: '#a3302a',
};

function colourOf(code: number): string | null {
  if (code === 0) return null;
  if (code === WAY) return 'rgb(120 84 48 / 0.22)';
  const type = code - 1;
  return COLOURS[type] ?? (type < BUILDING.House1 ? SHOP : '#8d7659');
}

/** Draws all blocks, a pixel a cell, once. */
function paintPlan({ blocks, width, height }: TownMapHost): HTMLCanvasElement {
  const plan = document.createElement('canvas');
  plan.width = width * CELLS;
  plan.height = height * CELLS;
  const context = plan.getContext('2d')!;
  for (const { block, column, row } of blocks) {
    const { autoMapData } = block.fldHeader;
    for (const [cell, code] of autoMapData.entries()) {
      const colour = colourOf(code);
      if (!colour) continue;
      context.fillStyle = colour;
      const north = row * CELLS + Math.floor(cell / CELLS);
      context.fillRect(column * CELLS + (cell % CELLS), plan.height - 1 - north, 1, 1);
    }
  }
  return plan;
}

function TownMap({ host, close }: { readonly host: TownMapHost; readonly close: () => void }) {
  const { width, height, player, places } = host;
  const plan = useSignal(paintPlan(host));
  const lit = useSignal(-1);
  const redraw = useSignal(0);
  void redraw.value;
  const draw = (context: CanvasRenderingContext2D, w: number, h: number) => {
    const scale = Math.min(w / width, h / height);
    const [left, top] = [(w - width * scale) / 2, (h - height * scale) / 2];
    context.clearRect(0, 0, w, h);
    context.imageSmoothingEnabled = false;
    context.drawImage(plan.value, left, top, width * scale, height * scale);
    const at = (x: number, z: number) => [left + x * scale, top + (height - z) * scale] as const;
    for (const [index, place] of places.entries()) {
      if (index !== lit.value && !place.marked) continue;
      const [x, y] = at(place.x, place.z);
      context.beginPath();
      context.arc(x, y, scale * 0.09, 0, Math.PI * 2);
      context.lineWidth = scale * 0.025;
      context.strokeStyle = index === lit.value ? '#8f2a1c' : '#c8923a';
      context.stroke();
    }
    drawArrow(context, ...at(player.x, player.z), player.yaw, Math.max(8, scale * 0.07));
  };
  return (
    <Window title={host.name} size="large" action="automap" onClose={close}>
      <div class="with-map">
        <MapCanvas draw={draw} label={host.name} />
        <div class="places">
          {places.map(({ name, kind, marked }, index) => (
            <div key={`${name} ${index}`} onFocusIn={() => (lit.value = index)}>
              <ActionRow
                label={name}
                note={kind}
                {...(marked ? { value: '◆' } : {})}
                onPress={() => {
                  host.mark(index);
                  close();
                }}
              />
            </div>
          ))}
          {places.length === 0 && <p class="plain">{t('map.noHouses')}</p>}
        </div>
      </div>
    </Window>
  );
}

export const showTownMap = (host: TownMapHost): (() => void) =>
  showWindow((close) => <TownMap host={host} close={close} />);
