/**
 * The army board game at a tavern's table: the setup against a regular, and the board as seen by everybody
 * around it.
 */

import { GROUND, GROUND_SURFACES } from '../../core/codes/ground';
import { CLIMATE } from '../../core/codes/places';
import { faceArchive, groundArchive, MISSILES_ARCHIVE } from '../../core/codes/textures';
import type { Vec3 } from '../../core/units';
import type { DecalMark } from '../../render/passes/decals';
import { type Crown, KING } from '../../rules/cards/gambit/army';
import { type Battle, COLS, groundAt, type HazardKind, ROWS } from '../../rules/cards/gambit/battle';
import { nimbrelCard } from '../../rules/cards/nimbrel/cardSet';
import { GambitSetup } from '../../ui/cards/gambitSetup';
import type { Opponent } from '../../ui/cards/opponent';
import { raceKeyOf } from '../../ui/inventory/paperDoll';
import type { Uses } from '../uses';

/**
 * Sizes in metres of a cell and of a piece, and the height of the board above the table's mark, so that it
 * covers the cloth and cards there.
 */
const [CELL_SIZE, PIECE_SIZE, BOARD_HEIGHT] = [0.082, 0.095, 0.066];
const SURFACES = groundArchive(CLIMATE.Woodlands, 'summer');
const surface = (tile: (typeof GROUND_SURFACES)[number]) => GROUND_SURFACES.indexOf(tile);
const CELLS: Readonly<Record<string, number>> = {
  '#': surface(GROUND.Stone),
  o: surface(GROUND.Cobbles),
  '~': surface(GROUND.Water),
};
const FLOOR = surface(GROUND.Planks);
/** Records of the elements that look like each hazard. */
const HAZARD_RECORDS: Readonly<Record<HazardKind, number>> = { fire: 0, spikes: 1, poison: 2 };
/** Opacity of announced hazards. */
const WARNING_OPACITY = 0.35;

interface Picture {
  readonly archive: number;
  readonly record: number;
  readonly marks: DecalMark[];
}

export class GambitTable extends GambitSetup {
  /** Set when the player leaves the tavern; nothing is drawn any more. */
  closed = false;
  #pictures: readonly Picture[] = [];

  constructor(
    private readonly world: Uses<'controller' | 'player'>,
    /** Scene position of the table's mark. */
    private readonly place: Vec3,
    regs: readonly Opponent[] = [],
    forGold = true,
  ) {
    super(regs, forGold);
  }

  gold(): number {
    return this.world.player.gold;
  }

  /** Builds the decals that show the current state of the game. */
  lay(battle: Battle, crowns: readonly [Crown, Crown]): void {
    const pictures = new Map<string, Picture>();
    const put = (archive: number, record: number, col: number, row: number, mark: Partial<DecalMark>) => {
      const key = `${archive}.${record}`;
      const picture = pictures.get(key) ?? { archive, record, marks: [] };
      pictures.set(key, picture);
      const [x, y, z] = this.place;
      const position: Vec3 = [
        x + (col - (COLS - 1) / 2) * CELL_SIZE,
        y + BOARD_HEIGHT,
        z + ((ROWS - 1) / 2 - row) * CELL_SIZE,
      ];
      picture.marks.push({ position, normal: [0, 1, 0], size: CELL_SIZE, turn: 0, opacity: 1, ...mark });
    };
    for (let row = 0; row < ROWS; row++)
      for (let col = 0; col < COLS; col++)
        put(SURFACES, CELLS[groundAt(battle, { col, row })] ?? FLOOR, col, row, {});
    for (const [cells, opacity] of [
      [battle.warnings, WARNING_OPACITY],
      [battle.hazards, 1],
    ] as const)
      for (const { kind, col, row } of cells)
        put(MISSILES_ARCHIVE, HAZARD_RECORDS[kind], col, row, { opacity, keepsShape: true });
    for (const { unit, side, col, row } of battle.fighters) {
      const { race, face } = crowns[side];
      const picture = unit === KING ? null : nimbrelCard(unit.id).picture;
      const { archive, record } = picture ?? { archive: faceArchive(raceKeyOf(race), 'male'), record: face };
      // Each side's pieces face their player.
      const turn = side === 0 ? -Math.PI / 2 : Math.PI / 2;
      put(archive, record, col, row, { size: PIECE_SIZE, turn, keepsShape: true });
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

/** All tables of the current tavern with a game on them. */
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

  /** Starts a game at a table with the regulars around it. */
  open(place: Vec3, regs: readonly Opponent[], forGold = true): GambitTable {
    const table = new GambitTable(this.world, place, regs, forGold);
    this.#tables.set(place.join(' '), table);
    return table;
  }

  /** Gold is at stake at one of the tables. */
  get areStaked(): boolean {
    return [...this.#tables.values()].some(({ staked }) => staked > 0);
  }

  /** Shows a game of other players. The board stays until the next game, or until the player leaves. */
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
