/** What is known of the foes of each scene that the player has left, and when others have moved in there. */

import { FORGOTTEN_DAYS, MINUTES_PER_DAY } from '../../core/clock';
import { type Loose, recordOf, recordsOf } from '../../core/loose';
import type { Json } from '../../core/saveSection';
import type { MapPixel } from '../../core/units';
import type { ItemRecord } from '../../rules/items/item';
import { loadItems } from '../../rules/items/readItem';
import type { FightStage } from '../../scenes/foes/fightStage';
import { DROPPED } from '../../scenes/foes/itemPiles';
import { isAwaited, loadFoes, loadPiles, readKept, writeFoes } from '../../scenes/foes/savedFoes';
import type { WorldRuntime } from '../worldRuntime';

/** Scenes that are remembered. */
const KEPT = 32;

export class FoeMemory {
  readonly #scenes = new Map<string, Json>();
  /** What was known of the scene at hand when the player came. */
  #known: Loose | null = null;

  constructor(private readonly world: WorldRuntime) {}

  /** As long as not everybody has come, people are kept as they were known, and what lies about as it is now. */
  keep(sceneKey: string, stage: FightStage, isPeopled: boolean): void {
    const { streamer, clock, homes } = this.world;
    const known = isPeopled ? null : this.#known;
    const { x, y } = (known && pixelOf(known)) ?? streamer.current;
    const now = writeFoes(stage, this.world.sceneAnchor({ x, y }), clock.ownMinutes);
    const { at, piles } = now;
    this.#scenes.delete(sceneKey);
    this.#scenes.set(sceneKey, { ...(isPeopled ? now : { at, ...known, piles }), pixel: [x, y] } as Json);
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
    const kept = readKept(this.#scenes.get(sceneKey), since);
    this.#known = kept;
    if (!kept) return null;
    const anchor = () => this.world.sceneAnchor(pixelOf(kept));
    loadPiles(stage, kept, anchor());
    if (!('foes' in kept)) return null;
    const comeBack = async () => {
      await footing;
      if (!stage.life.over) await loadFoes(stage, kept, anchor());
    };
    return comeBack();
  }

  /** Takes up all that the player has put down in a scene that they are not in. */
  takeDropped(sceneKey: string): ItemRecord[] {
    const piles = recordsOf(recordOf(this.#scenes.get(sceneKey))['piles']);
    this.#scenes.delete(sceneKey);
    return piles.filter(({ owner }) => owner === DROPPED).flatMap(({ items }) => loadItems(items));
  }

  write(): Json {
    return Object.fromEntries(this.#scenes);
  }

  load(raw: Json | undefined): void {
    this.#scenes.clear();
    for (const [key, state] of Object.entries(recordOf(raw))) this.#scenes.set(key, state as Json);
  }
}

/** The map pixel that the places of a kept scene count from; the player may come back by another way. */
function pixelOf({ pixel }: Loose): MapPixel | undefined {
  const [x, y] = Array.isArray(pixel) ? (pixel as readonly unknown[]) : [];
  return typeof x === 'number' && typeof y === 'number' ? { x, y } : undefined;
}
