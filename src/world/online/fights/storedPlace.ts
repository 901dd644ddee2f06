/**
 * Stores the state of a dungeon or a house at the relay while this player hosts it, and restores it if the player
 * comes back and no host is there.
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

/** Milliseconds between two updates, and the delay after a death or a change in a chest. */
const [STORE_INTERVAL_MS, STORE_SOON_MS] = [5000, 300];
/** Milliseconds after arrival in which another host would have sent the current state. */
const HOST_ANSWER_MS = 8000;

export class StoredPlace {
  #scene: Scene | null = null;
  #arrivedAt = 0;
  /** The stored state, until it is certainly outdated. */
  #left: Body<'keep'> | null = null;
  #isPeopled = false;
  #storeAt = 0;
  /** Doors of a house. Those of a dungeon are part of `SharedFights`. */
  #doors: SharedDoors | null = null;
  readonly #undo: (() => void)[];

  constructor(
    private readonly world: Uses<'controller' | 'data' | 'events' | 'streamer'>,
    private readonly fights: Fights,
    private readonly client: RareziSessionClient,
    private readonly foes: SharedFights,
    private readonly chests: SharedChests,
  ) {
    this.#undo = [
      world.events.foeDied.on(this.#storeSoon),
      chests.changed.on(this.#storeSoon),
      client.on('doorsMoved', (from, rows) => this.#doors?.receive(from, rows)),
    ];
  }

  readonly #storeSoon = (): void => {
    this.#storeAt = Math.min(this.#storeAt, performance.now() + STORE_SOON_MS);
  };

  /** Call once a frame. */
  update(): void {
    const { client } = this;
    const { changing, mode, scene } = this.world.controller;
    if (changing || client.status !== 'open') return;
    if (scene !== this.#scene) this.#arrive(scene);
    if (mode === 'exterior') return;
    const now = performance.now();
    if (!client.isHost()) {
      if (now - this.#arrivedAt > HOST_ANSWER_MS) this.#left = null;
      return;
    }
    const isDungeon = mode === 'dungeon';
    const foes = isDungeon ? this.foes.kept : { moved: this.#doors?.moved ?? [] };
    if (!this.#isPeopled || !foes) return;
    if (this.#left) {
      if (isDungeon) this.foes.restore(this.#left);
      this.chests.restore(this.#left.chests);
      this.#left = null;
    } else if (now > this.#storeAt) {
      this.#storeAt = now + STORE_INTERVAL_MS;
      client.storePlace({ ...foes, chests: this.chests.kept });
    }
  }

  #arrive(scene: Scene): void {
    this.#scene = scene;
    this.#arrivedAt = performance.now();
    this.#left = this.client.kept;
    this.#isPeopled = false;
    this.#storeAt = 0;
    this.#doors?.end();
    // An arena's cells are opened for each convict separately.
    const { inner } = this.world.controller;
    const isHouse = inner?.mode === 'interior' && !isArena(inner.plan);
    this.#doors = isHouse ? new SharedDoors(scene.stage.registry, this.client, this.world) : null;
    const { moved } = this.#left ?? {};
    // The stored state may be some seconds older than what a player who comes back alone remembers.
    if (moved && this.client.isHost()) this.#doors?.apply(moved);
    else if (moved) this.#doors?.applyWhole(moved);
    void this.fights.peopled.then(() => {
      this.#isPeopled ||= this.#scene === scene;
    });
  }

  end(): void {
    this.#doors?.end();
    for (const undo of this.#undo) undo();
  }
}
