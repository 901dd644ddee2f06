/** What one has seen of a place under the ground, one floor at a time. */

import { useSignal } from '@preact/signals';
import { KeyButton } from '../parts/keyPrompt';
import { Window } from '../parts/window';
import { showWindow } from '../parts/windowStack';
import { t } from '../words';
import { drawArrow, MapCanvas } from './mapCanvas';
import './map.css';

export interface SeenFloor {
  /** Metres of height. */
  readonly level: number;
  /** Seen cells by column and row. */
  readonly cells: readonly (readonly [column: number, row: number])[];
  /** Those of them that lie under water. */
  readonly wet: SeenFloor['cells'];
}

export interface DungeonMapHost {
  readonly name: string;
  /** From the lowest up. */
  readonly floors: readonly SeenFloor[];
  /** The floor that one is on. */
  readonly here: number;
  /** In cells. */
  readonly player: { readonly x: number; readonly z: number; readonly yaw: number };
  readonly marks: readonly {
    readonly x: number;
    readonly z: number;
    readonly floor: number;
    readonly exit: boolean;
  }[];
}

const MARGIN = 4;
/** Cells across that are shown at least: a map of one room is no wall poster. */
const LEAST_ACROSS = 36;

function DungeonMap({ host, close }: { readonly host: DungeonMapHost; readonly close: () => void }) {
  const floor = useSignal(host.here);
  const shown = host.floors[floor.value];
  const turn = (by: number) => {
    floor.value = Math.max(0, Math.min(host.floors.length - 1, floor.value + by));
  };
  const draw = (context: CanvasRenderingContext2D, w: number, h: number) => {
    context.clearRect(0, 0, w, h);
    const all = host.floors.flatMap(({ cells }) => cells);
    if (!shown || all.length === 0) return;
    const bounds = all.reduce(
      ([x0, z0, x1, z1], [x, z]) =>
        [Math.min(x0, x), Math.min(z0, z), Math.max(x1, x), Math.max(z1, z)] as const,
      [Infinity, Infinity, -Infinity, -Infinity] as readonly [number, number, number, number],
    );
    const middle = [(bounds[0] + bounds[2] + 1) / 2, (bounds[1] + bounds[3] + 1) / 2] as const;
    const across = Math.max(LEAST_ACROSS, bounds[2] - bounds[0] + MARGIN);
    const up = Math.max(LEAST_ACROSS / 2, bounds[3] - bounds[1] + MARGIN);
    const scale = Math.min(w / across, h / up);
    const at = (x: number, z: number) =>
      [w / 2 + (x - middle[0]) * scale, h / 2 - (z - middle[1]) * scale] as const;
    const paint = (cells: SeenFloor['cells'], fill: string, edge: string | null) => {
      const seen = new Set(cells.map(([x, z]) => `${x},${z}`));
      for (const [x, z] of cells) {
        const [left, bottom] = at(x, z);
        context.fillStyle = fill;
        context.fillRect(left, bottom - scale, scale + 0.5, scale + 0.5);
        if (!edge) continue;
        context.fillStyle = edge;
        const wall = Math.max(1.5, scale * 0.16);
        if (!seen.has(`${x},${z + 1}`)) context.fillRect(left, bottom - scale, scale, wall);
        if (!seen.has(`${x},${z - 1}`)) context.fillRect(left, bottom - wall, scale, wall);
        if (!seen.has(`${x - 1},${z}`)) context.fillRect(left, bottom - scale, wall, scale);
        if (!seen.has(`${x + 1},${z}`)) context.fillRect(left + scale - wall, bottom - scale, wall, scale);
      }
    };
    for (const other of host.floors) if (other !== shown) paint(other.cells, 'rgb(120 84 48 / 0.13)', null);
    paint(shown.cells, 'rgb(160 110 60 / 0.42)', '#3a2418');
    paint(shown.wet, 'rgb(52 120 140 / 0.55)', null);
    for (const mark of host.marks) {
      if (mark.floor !== floor.value) continue;
      const [x, y] = at(mark.x, mark.z);
      context.fillStyle = mark.exit ? '#3f7a3a' : '#c8923a';
      context.beginPath();
      context.arc(x, y, Math.max(4, scale * 0.5), 0, Math.PI * 2);
      context.fill();
    }
    if (floor.value === host.here) {
      drawArrow(context, ...at(host.player.x, host.player.z), host.player.yaw, Math.max(8, scale * 0.9));
    }
  };
  return (
    <Window
      title={host.name}
      size="large"
      action="automap"
      onClose={close}
      footer={
        <>
          <KeyButton
            code="KeyQ"
            pad="Pad4"
            label={t('map.lower')}
            disabled={floor.value === 0}
            onPress={() => turn(-1)}
          />
          <KeyButton
            code="KeyE"
            pad="Pad5"
            label={t('map.higher')}
            disabled={floor.value >= host.floors.length - 1}
            onPress={() => turn(1)}
          />
          <span>{t('map.floor', { n: floor.value + 1, of: host.floors.length })}</span>
        </>
      }
    >
      <MapCanvas draw={draw} label={host.name} />
    </Window>
  );
}

export const showDungeonMap = (host: DungeonMapHost): (() => void) =>
  showWindow((close) => <DungeonMap host={host} close={close} />);
