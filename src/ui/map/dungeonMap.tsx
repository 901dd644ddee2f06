/** The automap of a dungeon: explored cells, one floor at a time. */

import { useSignal } from '@preact/signals';
import { readSetting } from '../../systems/settings/settings';
import { PlayerWindow } from '../classic/playerWindow';
import { KeyButton } from '../parts/keyPrompt';
import { vars } from '../parts/vars';
import { showWindow } from '../parts/windowStack';
import { t } from '../words';
import { drawArrow, MapCanvas, type MapView } from './mapCanvas';
import { MapZoom } from './mapParts';
import './map.css';

/**
 * `cells` alone decides the map's extent and where walls go; `wet` and `stairs` are painted over
 * it as tints without outlines. A cell listed twice would be tinted twice and look darker.
 */
export interface SeenFloor {
  /** The floor's number, from the bottom up. */
  readonly level: number;
  /** Explored cells by column and row. */
  readonly cells: readonly (readonly [column: number, row: number])[];
  /** Cells under water. */
  readonly wet: SeenFloor['cells'];
  /** Cells with stairs or slopes. */
  readonly stairs: SeenFloor['cells'];
}

/** Marked objects and their colours. */
const SIGNS = {
  exit: '#3f7a3a',
  door: '#7e4a28',
  locked: '#a3402c',
  lever: '#34788c',
  chest: '#d8a03a',
} as const;
/**
 * Follows the keys of `SIGNS`, so a new entry there also needs a `map.sign.` word for the legend.
 */
export type DungeonSign = keyof typeof SIGNS;

/**
 * `here` and each mark's `floor` are indices into `floors`, not `level` numbers. `level` only sets
 * the height at which a floor is drawn in the 3D view.
 */
export interface DungeonMapHost {
  readonly name: string;
  /** The lowest first. */
  readonly floors: readonly SeenFloor[];
  /** The player's floor. */
  readonly here: number;
  /** In cells. */
  readonly player: { readonly x: number; readonly z: number; readonly yaw: number };
  /**
   * Positions are in cells and are drawn without the half-cell shift, so the middle of cell 3 is
   * 3.5.
   */
  readonly marks: readonly {
    readonly x: number;
    readonly z: number;
    readonly floor: number;
    readonly sign: DungeonSign;
  }[];
}

/**
 * Cells added to the whole extent, thus 2 on each side. The extent is measured between cell
 * centres, which leaves 1.5 free cells beyond the outermost ones in the flat view.
 */
const MARGIN = 4;
/** Minimum width of the map in cells, so that a single room does not fill it. */
const MIN_CELLS_ACROSS = 36;

/** The offset to each neighbour, and the corner of the cell at which the wall on that side starts. */
const SIDES = [
  [0, -1, 0, 0],
  [1, 0, 1, 0],
  [0, 1, 1, 1],
  [-1, 0, 0, 1],
] as const;

type Point = readonly [x: number, y: number];
/** Projects a position of the dungeon to the page; in cells, x to the right and y downwards. */
type Laying = (x: number, z: number, level: number) => Point;

/**
 * Z is negated because it grows up the page while canvas y grows downwards. The level is ignored,
 * so all floors lie on top of each other.
 */
const flat: Laying = (x, z) => [x, -z];

/** The 3D view's rotation, vertical scale, and cells between two floors. */
const TURN = Math.PI / 7;
const SQUASH = 0.6;
const RISE = 5;
/**
 * One cell along x moves about 0.90 right and 0.26 down; one along z moves 0.43 right and 0.54 up.
 * Each level lifts the floor by 5.
 */
const inDepth: Laying = (x, z, level) => [
  x * Math.cos(TURN) + z * Math.sin(TURN),
  (x * Math.sin(TURN) - z * Math.cos(TURN)) * SQUASH - level * RISE,
];

/** Centres the dungeon in the picture, then applies the user's zoom and offset. */
function placeAll(floors: readonly SeenFloor[], lay: Laying, w: number, h: number, view: MapView) {
  let [left, top, right, bottom] = [Infinity, Infinity, -Infinity, -Infinity];
  // Measures every floor, not just the selected one, so that scale and centre stay the same when
  // the user changes floors.
  for (const { cells, level } of floors) {
    for (const [x, z] of cells) {
      const [px, py] = lay(x + 0.5, z + 0.5, level);
      [left, top, right, bottom] = [
        Math.min(left, px),
        Math.min(top, py),
        Math.max(right, px),
        Math.max(bottom, py),
      ];
    }
  }
  // A room 6 cells wide gives 5 + 4 = 9, so the minimum of 36 applies; on a canvas 720 pixels wide
  // and high that makes 20 pixels per cell.
  const across = Math.max(MIN_CELLS_ACROSS, right - left + MARGIN);
  const up = Math.max(MIN_CELLS_ACROSS / 2, bottom - top + MARGIN);
  // The smaller ratio wins, so that the whole extent fits both ways at zoom 1.
  const scale = Math.min(w / across, h / up) * view.zoom;
  const [middleX, middleY] = [(0.5 + view.dx) * w, (0.5 + view.dy) * h];
  // Scales after projecting, so both layouts share the same zoom and offset.
  const at = (x: number, z: number, level: number): Point => {
    const [px, py] = lay(x, z, level);
    return [middleX + (px - (left + right) / 2) * scale, middleY + (py - (top + bottom) / 2) * scale];
  };
  return { scale, at };
}

function DungeonMap({ host, close }: { readonly host: DungeonMapHost; readonly close: () => void }) {
  // Read during rendering, so that setting it renders the component again and updates the buttons,
  // the footer and the picture together.
  const floor = useSignal(host.here);
  // Undefined if the index has no floor, in which case `draw` leaves the canvas empty.
  const shown = host.floors[floor.value];
  const turn = (by: number) => {
    floor.value = Math.max(0, Math.min(host.floors.length - 1, floor.value + by));
  };
  // A new function on each render; `MapCanvas` repaints when it receives a different one, which is
  // how a change of floor reaches the canvas.
  const draw = (context: CanvasRenderingContext2D, w: number, h: number, view: MapView) => {
    context.clearRect(0, 0, w, h);
    if (!shown) return;
    const lay = readSetting('Interface', 'DungeonMap3d') ? inDepth : flat;
    const { scale, at } = placeAll(host.floors, lay, w, h, view);
    // Fills each cell, and collects a wall wherever the neighbouring cell is not in the same list.
    // The walls are stroked once at the end, so that later fills do not cover them.
    const paint = ({ cells, level }: SeenFloor, fill: string, edge: string | null) => {
      // Keys are strings because a set compares arrays by identity.
      const seen = new Set(cells.map(([x, z]) => `${x},${z}`));
      context.fillStyle = fill;
      context.strokeStyle = edge ?? fill;
      context.lineWidth = Math.max(1.5, scale * 0.16);
      const walls = new Path2D();
      for (const [x, z] of cells) {
        // The four corners in order around the cell, so the wall of side `index` runs from corner
        // `index` to the next one, and side 3 ends at corner 0.
        const corners = SIDES.map(([, , cx, cz]) => at(x + cx, z + cz, level));
        context.beginPath();
        for (const corner of corners) context.lineTo(...corner);
        context.fill();
        for (const [index, [dx, dz]] of SIDES.entries()) {
          // With cells 3,4 and 4,4 no wall is drawn between them, but 4,4 gets one on its right,
          // from corner 5,4 to 5,5.
          if (seen.has(`${x + dx},${z + dz}`)) continue;
          walls.moveTo(...corners[index]!);
          walls.lineTo(...corners[(index + 1) % 4]!);
        }
      }
      if (edge) context.stroke(walls);
    };
    // Goes from the lowest floor up, so that in the 3D view higher floors overlap lower ones.
    for (const other of host.floors) {
      if (other === shown) {
        paint(shown, 'rgb(160 110 60 / 0.5)', '#3a2418');
        paint({ ...shown, cells: shown.wet }, 'rgb(52 120 140 / 0.55)', null);
        paint({ ...shown, cells: shown.stairs }, 'rgb(58 36 24 / 0.4)', null);
      } else paint(other, 'rgb(120 84 48 / 0.13)', lay === inDepth ? 'rgb(58 36 24 / 0.3)' : null);
    }
    for (const mark of host.marks) {
      if (mark.floor !== floor.value) continue;
      // Half the side of a square: at 20 pixels per cell it is 8, so the square is 16 wide. The
      // minimum keeps marks visible on large dungeons.
      const size = Math.max(3, scale * 0.4);
      const [px, py] = at(mark.x, mark.z, shown.level);
      context.fillStyle = SIGNS[mark.sign];
      context.strokeStyle = '#f7ecd0';
      context.lineWidth = size / 4;
      context.beginPath();
      // Exits are round; things to open or pull are square.
      if (mark.sign === 'exit') context.arc(px, py, size * 1.3, 0, Math.PI * 2);
      else context.rect(px - size, py - size, size * 2, size * 2);
      context.fill();
      context.stroke();
    }
    if (floor.value !== host.here) return;
    const { x, z, yaw } = host.player;
    const [px, py] = at(x, z, shown.level);
    // Projects a point one cell ahead and takes the angle on the page, so the arrow fits both
    // layouts. A yaw of 0 points straight up in the flat view, but about 39 degrees to the right
    // of that in 3D.
    const [nx, ny] = at(x + Math.sin(yaw), z + Math.cos(yaw), shown.level);
    drawArrow(context, px, py, Math.atan2(nx - px, py - ny), Math.max(8, scale * 0.9));
  };
  return (
    <PlayerWindow
      isMap
      next="travelMap"
      aside={host.floors.map(({ level }, index) => (
        <button
          key={level}
          type="button"
          class="choosable"
          aria-pressed={index === floor.value}
          onClick={() => (floor.value = index)}
        >
          {t('map.floor', { n: index + 1, of: host.floors.length })}
        </button>
      ))}
      title={host.name}
      action="automap"
      onClose={close}
      legend={
        <div class="legend">
          {(Object.keys(SIGNS) as DungeonSign[])
            .filter((sign) => host.marks.some((mark) => mark.sign === sign))
            .map((sign) => (
              <span key={sign} class="sign" style={vars({ '--sign': SIGNS[sign] })}>
                {t(`map.sign.${sign}`)}
              </span>
            ))}
        </div>
      }
      footer={
        <>
          <KeyButton
            does="floorBelow"
            label={t('map.lower')}
            disabled={floor.value === 0}
            onPress={() => turn(-1)}
          />
          <KeyButton
            does="floorAbove"
            label={t('map.higher')}
            disabled={floor.value >= host.floors.length - 1}
            onPress={() => turn(1)}
          />
          <MapZoom />
          <span>{t('map.floor', { n: floor.value + 1, of: host.floors.length })}</span>
        </>
      }
    >
      <MapCanvas draw={draw} label={host.name} />
    </PlayerWindow>
  );
}

export const showDungeonMap = (host: DungeonMapHost): (() => void) =>
  showWindow((close) => <DungeonMap host={host} close={close} />);
