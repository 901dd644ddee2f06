/**
 * Stores the state of a dungeon or a house at the relay while this player hosts it, and restores it if the player
 * comes back and no host is there.
 */

import type { RareziSessionClient } from '../../../net/relay/sessionClient';
import type { Body } from '../../../rules/online/messages';
import type { Scene } from '../../../scenes/scene';
import type { Uses } from '../../uses';
import type { SharedChests } from './sharedChests';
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
  #storeAt = 0;
  readonly #undo: (() => void)[];

  constructor(
    private readonly world: Uses<'controller' | 'events'>,
    private readonly client: RareziSessionClient,
    private readonly foes: SharedFights,
    private readonly chests: SharedChests,
  ) {
    this.#undo = [
      world.events.foeDied.on(this.#storeSoon),
      chests.changed.on(this.#storeSoon),
      world.controller.leaving.on(() => {
        if (world.controller.mode !== 'exterior' && !this.#left) this.#store();
      }),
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
    // Outdated if the player is moved within the place, as by a spell.
    client.kept = null;
    if (mode === 'exterior') return;
    const now = performance.now();
    if (!client.isHost()) {
      if (now - this.#arrivedAt > HOST_ANSWER_MS) this.#left = null;
      return;
    }
    if (this.#left) {
      if (this.foes.restore(this.#left)) this.#left = null;
    } else if (now > this.#storeAt && this.#store()) this.#storeAt = now + STORE_INTERVAL_MS;
  }

  /** Returns false while the inhabitants are loading. */
  #store(): boolean {
    const foes = this.foes.kept;
    if (foes) this.client.storePlace({ ...foes, chests: this.chests.kept });
    return foes !== null;
  }

  #arrive(scene: Scene): void {
    this.#scene = scene;
    this.#arrivedAt = performance.now();
    this.#left = this.client.kept;
    // Guests need it, too: they may be host later.
    this.chests.restore(this.#left?.chests ?? []);
    this.#storeAt = 0;
  }

  end(): void {
    for (const undo of this.#undo) undo();
  }
}
