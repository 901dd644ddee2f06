/** What is known of the foes of each scene that the player has left, and when others have moved in there. */

import { FORGOTTEN_DAYS, MINUTES_PER_DAY } from '../../core/clock';
import { refill, savedForm } from '../../core/saveSection';
import { book } from '../../core/schema';
import type { MapPixel } from '../../core/units';
import type { ItemRecord } from '../../rules/items/item';
import { loadItems } from '../../rules/items/readItem';
import type { FightStage } from '../../scenes/foes/fightStage';
import { DROPPED } from '../../scenes/foes/itemPiles';
import {
  isAwaited,
  loadFoes,
  loadPiles,
  type SavedScene,
  savedScene,
  writeFoes,
} from '../../scenes/foes/savedFoes';
import type { Uses } from '../uses';

/** Scenes that are remembered, beside the player's own houses and those with a quest's people. */
const KEPT = 32;

/** By scene. */
export const SAVED_FOES = savedForm('foes', book(savedScene, KEPT + 30));

export class FoeMemory {
  readonly #scenes = new Map<string, SavedScene>();
  /** What was known of the scene at hand when the player came. */
  #known: SavedScene | null = null;

  constructor(private readonly world: Uses<'clock' | 'homes' | 'sceneAnchor' | 'streamer'>) {}

  /** As long as not everybody has come, people are kept as they were known, and what lies about as it is now. */
  keep(sceneKey: string, stage: FightStage, isPeopled: boolean): void {
    const { streamer, clock, homes } = this.world;
    const known = isPeopled ? null : this.#known;
    const { x, y } = pixelOf(known) ?? streamer.current;
    const now = writeFoes(stage, this.world.sceneAnchor({ x, y }), clock.ownMinutes);
    const { at, piles } = now;
    this.#scenes.delete(sceneKey);
    this.#scenes.set(sceneKey, {
      ...(isPeopled ? now : { at, missiles: [], ...known, piles }),
      pixel: [x, y],
    });
    const passing = [...this.#scenes].flatMap(([key, kept]) =>
      homes.keepsScene(key) || isAwaited(kept) ? [] : key,
    );
    for (const oldest of passing.slice(0, Math.max(0, passing.length - KEPT))) this.#scenes.delete(oldest);
  }

  /**
   * Lays down at once what lay about, so that nobody puts the same there anew, and lets people come back once they have
   * a `footing`; null when nobody is remembered.
   */
  bringBack(sceneKey: string, stage: FightStage, footing: Promise<void> | null): Promise<void> | null {
    const { homes, clock } = this.world;
    const since = homes.keepsScene(sceneKey)
      ? Number.NEGATIVE_INFINITY
      : clock.ownMinutes - FORGOTTEN_DAYS * MINUTES_PER_DAY;
    const kept = this.#scenes.get(sceneKey);
    this.#known = kept && (kept.at >= since || isAwaited(kept)) ? kept : null;
    if (!this.#known || !kept) return null;
    const anchor = () => this.world.sceneAnchor(pixelOf(kept));
    loadPiles(stage, kept, anchor());
    if (!kept.foes) return null;
    const comeBack = async () => {
      await footing;
      if (!stage.life.over) await loadFoes(stage, kept, anchor);
    };
    return comeBack();
  }

  /** Takes up all that the player has put down in a scene that they are not in. */
  takeDropped(sceneKey: string): ItemRecord[] {
    const { piles = [] } = this.#scenes.get(sceneKey) ?? {};
    this.#scenes.delete(sceneKey);
    return piles.filter(({ owner }) => owner === DROPPED).flatMap(({ items }) => loadItems(items));
  }

  write(): Readonly<Record<string, SavedScene>> {
    return Object.fromEntries(this.#scenes);
  }

  load(scenes: Readonly<Record<string, SavedScene>>): void {
    refill(this.#scenes, Object.entries(scenes));
  }
}

function pixelOf(scene: SavedScene | null): MapPixel | undefined {
  return scene?.pixel && { x: scene.pixel[0], y: scene.pixel[1] };
}
