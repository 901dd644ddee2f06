/**
 * The army game at a tavern's table: what one settles with a regular before the battle, and the board as it lies there
 * for whoever sits or stands around it.
 */

import { GROUND, GROUND_SURFACES } from '../../core/codes/ground';
import { CLIMATE } from '../../core/codes/places';
import { faceArchive, foeArchive, groundArchive, MISSILES_ARCHIVE } from '../../core/codes/textures';
import type { Vec3 } from '../../core/units';
import type { DecalMark } from '../../render/passes/decals';
import { type Crown, KING } from '../../rules/cards/gambit/army';
import { type Battle, COLS, groundAt, type HazardKind, ROWS } from '../../rules/cards/gambit/battle';
import { GambitSetup } from '../../ui/cards/gambitSetup';
import type { Opponent } from '../../ui/cards/opponent';
import { raceKeyOf } from '../../ui/inventory/paperDoll';
import type { Uses } from '../uses';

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
/** By the element that looks like it. */
const HAZARD_RECORDS: Readonly<Record<HazardKind, number>> = { fire: 0, spikes: 1, poison: 2 };
/** What only threatens is seen through. */
const THREATENS = 0.35;

interface Picture {
  readonly archive: number;
  readonly record: number;
  readonly marks: DecalMark[];
}

export class GambitTable extends GambitSetup {
  /** Everybody has got up; nothing is drawn any more. */
  closed = false;
  #pictures: readonly Picture[] = [];

  constructor(
    private readonly world: Uses<'controller' | 'player'>,
    /** Where it stands. */
    private readonly place: Vec3,
    regs: readonly Opponent[] = [],
  ) {
    super(regs);
  }

  gold(): number {
    return this.world.player.gold;
  }

  /** Lays the game as it stands on the table. */
  lay(battle: Battle, crowns: readonly [Crown, Crown]): void {
    const pictures = new Map<string, Picture>();
    const put = (archive: number, record: number, col: number, row: number, mark: Partial<DecalMark>) => {
      const key = `${archive}.${record}`;
      const picture = pictures.get(key) ?? { archive, record, marks: [] };
      pictures.set(key, picture);
      const [x, y, z] = this.place;
      const position: Vec3 = [x + (col - (COLS - 1) / 2) * CELL, y + UP, z + ((ROWS - 1) / 2 - row) * CELL];
      picture.marks.push({ position, normal: [0, 1, 0], size: CELL, turn: 0, opacity: 1, ...mark });
    };
    for (let row = 0; row < ROWS; row++)
      for (let col = 0; col < COLS; col++)
        put(SURFACES, CELLS[groundAt(battle, { col, row })] ?? FLOOR, col, row, {});
    for (const [cells, opacity] of [
      [battle.warnings, THREATENS],
      [battle.hazards, 1],
    ] as const)
      for (const { kind, col, row } of cells)
        put(MISSILES_ARCHIVE, HAZARD_RECORDS[kind], col, row, { opacity, keepsShape: true });
    for (const { unit, side, col, row } of battle.fighters) {
      const { race, face } = crowns[side];
      const [archive, record] =
        unit === KING ? [faceArchive(raceKeyOf(race), 'male'), face] : [foeArchive(unit.foe), 0];
      // Each lies the right way up for whoever leads it.
      const turn = side === 0 ? -Math.PI / 2 : Math.PI / 2;
      put(archive, record, col, row, { size: PIECE, turn, keepsShape: true });
    }
    this.#pictures = [...pictures.values()];
    const { art } = this.world.controller.scene.stage;
    void art.showArchives(new Set(this.#pictures.map(({ archive }) => archive)));
  }

  draw(): void {
    if (this.closed) return;
    const { renderer } = this.world.controller.scene.stage.art;
    for (const { archive, record, marks } of this.#pictures)
      if (renderer.hasArchive(archive)) renderer.decals.add(marks, archive, record);
  }
}

/** All tables of a tavern on which the game lies. */
export class GambitTables {
  readonly #tables = new Map<string, GambitTable>();
  readonly #undo: (() => void)[];

  constructor(private readonly world: Uses<'controller' | 'drawing' | 'player'>) {
    this.#undo = [
      world.drawing.on(() => {
        for (const table of this.#tables.values()) table.draw();
      }),
      world.controller.left.on(() => this.#clear()),
    ];
  }

  /** The player sits down to a game with those around. */
  open(place: Vec3, regs: readonly Opponent[]): GambitTable {
    const table = new GambitTable(this.world, place, regs);
    this.#tables.set(place.join(' '), table);
    return table;
  }

  /** Others play there. The board stays until the next game, or until one leaves. */
  lay(place: Vec3, battle: Battle, crowns: readonly [Crown, Crown]): void {
    const table = this.#tables.get(place.join(' ')) ?? this.open(place, []);
    table.lay(battle, crowns);
  }

  #clear(): void {
    for (const table of this.#tables.values()) table.closed = true;
    this.#tables.clear();
  }

  end(): void {
    this.#clear();
    for (const undo of this.#undo) undo();
  }
}
