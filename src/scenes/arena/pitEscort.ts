/** Guards who take the player to a cell: opens the doors on their way and leads the player into the cell. */

import type { MutableVec3, Vec3 } from '../../core/units';

export interface EscortDoor {
  /** Its key in the scene. */
  readonly loadID: string;
}

export interface Keeper {
  readonly dead: boolean;
  readonly ai: { readonly feet: Vec3 } | null;
  /** Its usual position. */
  readonly _pitPost?: Vec3;
}

export interface LedWalkWish {
  readonly to: Vec3;
  readonly reason: string;
  readonly timeoutMs: number;
  readonly points: readonly Vec3[];
}

export interface EscortHost {
  feet(): Vec3 | null;
  guards(): readonly Keeper[];
  keeperPath?(from: Vec3, to: Vec3): readonly Vec3[] | null;
  openAlong?(path: readonly Vec3[]): readonly EscortDoor[];
  openDoors(doors: readonly EscortDoor[]): void;
  openCell(loadID: string): boolean;
  /** The player's way to a point in front of the cell's door. */
  wayToCell(): readonly Vec3[];
  readonly led: { begin(wish: LedWalkWish): boolean };
  /** Called when the player starts walking into the cell. */
  entered(): void;
  now(): number;
}

export interface Cell {
  readonly loadID: string;
  readonly centre: Vec3;
}

export class PitEscort {
  /** Clock time in milliseconds at which the walk must end. */
  walkUntil: number | null = null;
  leg: 'fetch' | 'cell' = 'fetch';

  constructor(
    private readonly host: EscortHost,
    readonly cell: Cell,
  ) {}

  /** Opens every door between the guards and the player, and between the guards and their posts. */
  openDoors(): void {
    const { host } = this;
    const { keeperPath, openAlong } = host;
    if (!keeperPath || !openAlong) return;
    const player = host.feet();
    const found = new Map<string, EscortDoor>();
    const along = (from: Vec3, to: Vec3) => {
      const path = keeperPath.call(host, from, to);
      for (const door of path ? openAlong.call(host, path) : []) {
        if (!found.has(door.loadID)) found.set(door.loadID, door);
      }
    };
    for (const { dead, ai, _pitPost } of host.guards()) {
      if (dead || !ai) continue;
      if (player) along(ai.feet, player);
      if (_pitPost) along(ai.feet, _pitPost);
    }
    host.openDoors([...found.values()]);
  }

  /** Leads the player into the cell; false if its door does not open or the walk cannot start. */
  enterCell(): boolean {
    const { host, cell } = this;
    if (!host.openCell(cell.loadID)) {
      console.warn('[PIT4f] the cell door would not open');
      return false;
    }
    const left = this.walkUntil === null ? 1 : Math.max(1, this.walkUntil - host.now());
    const to: MutableVec3 = [...cell.centre];
    const points = [...host.wayToCell(), cell.centre];
    if (!host.led.begin({ to, reason: 'cell', timeoutMs: left, points })) return false;
    host.entered();
    this.leg = 'cell';
    return true;
  }
}
