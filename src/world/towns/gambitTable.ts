/** The board of the army game as it lies on a tavern's table, for whoever sits or stands around it. */

import { GROUND, GROUND_SURFACES } from '../../core/codes/ground';
import { CLIMATE } from '../../core/codes/places';
import { faceArchive, foeArchive, groundArchive } from '../../core/codes/textures';
import type { Vec3 } from '../../core/units';
import type { DecalMark } from '../../render/passes/decals';
import { type Crown, KING, PLAIN_CROWNS } from '../../rules/cards/gambit/army';
import { type Battle, COLS, groundAt, ROWS } from '../../rules/cards/gambit/battle';
import { raceKeyOf } from '../../ui/inventory/paperDoll';
import type { WorldRuntime } from '../worldRuntime';

/** Metres of a cell, of a piece on it, and from the table's mark up to the board: over the cloth and the cards on it. */
const [CELL, PIECE, UP] = [0.082, 0.095, 0.066];
const SURFACES = groundArchive(CLIMATE.Woodlands, 'summer');
const surface = (tile: (typeof GROUND_SURFACES)[number]) => GROUND_SURFACES.indexOf(tile);
const CELLS: Readonly<Record<string, number>> = {
  '#': surface(GROUND.Stone),
  o: surface(GROUND.Cobbles),
  '~': surface(GROUND.Water),
};
const FLOOR = surface(GROUND.Planks);
interface Picture {
  readonly archive: number;
  readonly record: number;
  readonly marks: DecalMark[];
}

export class GambitTable {
  /** What lies on each table, by where that stands. */
  readonly #boards = new Map<string, readonly Picture[]>();
  readonly #undo: (() => void)[];

  constructor(private readonly world: WorldRuntime) {
    this.#undo = [world.drawing.on(() => this.draw()), world.controller.left.on(() => this.clear())];
  }

  /** Lays the game as it stands on the table at that mark; it stays there until the next one, or until one leaves. */
  lay(table: Vec3, battle: Battle, crowns: readonly [Crown, Crown] = PLAIN_CROWNS): void {
    const pictures = new Map<string, Picture>();
    const put = (archive: number, record: number, col: number, row: number, mark: Partial<DecalMark>) => {
      const key = `${archive}.${record}`;
      const picture = pictures.get(key) ?? { archive, record, marks: [] };
      pictures.set(key, picture);
      const [x, y, z] = table;
      const position: Vec3 = [x + (col - (COLS - 1) / 2) * CELL, y + UP, z + ((ROWS - 1) / 2 - row) * CELL];
      picture.marks.push({ position, normal: [0, 1, 0], size: CELL, turn: 0, opacity: 1, ...mark });
    };
    for (let row = 0; row < ROWS; row++)
      for (let col = 0; col < COLS; col++)
        put(SURFACES, CELLS[groundAt(battle, { col, row })] ?? FLOOR, col, row, {});
    for (const { unit, side, col, row } of battle.fighters) {
      const { race, face } = crowns[side];
      const [archive, record] =
        unit === KING ? [faceArchive(raceKeyOf(race), 'male'), face] : [foeArchive(unit.foe), 0];
      // Each lies the right way up for whoever leads it.
      const turn = side === 0 ? -Math.PI / 2 : Math.PI / 2;
      put(archive, record, col, row, { size: PIECE, turn, keepsShape: true });
    }
    const shown = [...pictures.values()];
    this.#boards.set(table.join(' '), shown);
    const { art } = this.world.controller.scene.stage;
    void art.showArchives(new Set(shown.map(({ archive }) => archive)));
  }

  clear(): void {
    this.#boards.clear();
  }

  draw(): void {
    const { renderer } = this.world.controller.scene.stage.art;
    for (const board of this.#boards.values())
      for (const { archive, record, marks } of board)
        if (renderer.knows(archive)) renderer.decals.add(marks, archive, record);
  }

  end(): void {
    for (const undo of this.#undo) undo();
  }
}
