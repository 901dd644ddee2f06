/**
 * The relay knows how a dungeon or a house stands, too: for whoever comes back when nobody is there who could tell,
 * because all have left or whoever hosts has just broken off.
 */

import type { RareziSessionClient } from '../../../net/relay/sessionClient';
import type { Body } from '../../../rules/online/messages';
import { isArena } from '../../../scenes/arena/arenaPlan';
import type { Scene } from '../../../scenes/scene';
import type { Fights } from '../../fights/fights';
import type { Uses } from '../../uses';
import type { SharedChests } from './sharedChests';
import { SharedDoors } from './sharedDoors';
import type { SharedFights } from './sharedFights';

/** Milliseconds between two tellings, and until the next one after somebody fell or something was taken. */
const [TELLS_EVERY, TELLS_SOON] = [5000, 300];
/** Milliseconds after which whoever hosts has told how it stands now. */
const TOLD_WITHIN = 8000;

export class KeptPlace {
  #scene: Scene | null = null;
  #arrivedAt = 0;
  /** As it was left, until that is sure to be out of date. */
  #left: Body<'keep'> | null = null;
  #isPeopled = false;
  #tellsAt = 0;
  /** Doors of a house: those of a dungeon go with its foes. */
  #doors: SharedDoors | null = null;
  readonly #undo: (() => void)[];

  constructor(
    private readonly world: Uses<'controller' | 'events'>,
    private readonly fights: Fights,
    private readonly client: RareziSessionClient,
    private readonly foes: SharedFights,
    private readonly chests: SharedChests,
  ) {
    this.#undo = [
      world.events.foeDied.on(this.#tellSoon),
      chests.changed.on(this.#tellSoon),
      client.on('doorsMoved', (_from, rows) => this.#doors?.obey(rows)),
    ];
  }

  readonly #tellSoon = (): void => {
    this.#tellsAt = Math.min(this.#tellsAt, performance.now() + TELLS_SOON);
  };

  /** Once a frame. */
  update(): void {
    const { client } = this;
    const { changing, mode, scene } = this.world.controller;
    if (changing || client.status !== 'open') return;
    if (scene !== this.#scene) this.#arrive(scene);
    if (mode === 'exterior') return;
    const now = performance.now();
    if (!client.isHost()) {
      if (now - this.#arrivedAt > TOLD_WITHIN) this.#left = null;
      return;
    }
    const isDungeon = mode === 'dungeon';
    const foes = isDungeon ? this.foes.kept : { moved: this.#doors?.moved ?? [] };
    if (!this.#isPeopled || !foes) return;
    if (this.#left) {
      if (isDungeon) this.foes.restore(this.#left);
      this.chests.restore(this.#left.chests);
      this.#left = null;
    } else if (now > this.#tellsAt) {
      this.#tellsAt = now + TELLS_EVERY;
      client.storePlace({ ...foes, chests: this.chests.kept });
    }
  }

  #arrive(scene: Scene): void {
    this.#scene = scene;
    this.#arrivedAt = performance.now();
    this.#left = this.client.kept;
    this.#isPeopled = false;
    this.#tellsAt = 0;
    this.#doors?.end();
    // The keepers of an arena open its cells for each convict alone.
    const { inner } = this.world.controller;
    const isHouse = inner?.mode === 'interior' && !isArena(inner.plan);
    this.#doors = isHouse ? new SharedDoors(scene.stage.registry, this.client) : null;
    this.#doors?.obey(this.#left?.moved ?? []);
    void this.fights.peopled.then(() => {
      this.#isPeopled ||= this.#scene === scene;
    });
  }

  end(): void {
    this.#doors?.end();
    for (const undo of this.#undo) undo();
  }
}
