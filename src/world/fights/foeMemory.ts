/**
 * Saves the foes and piles of scenes that the player has left, until new foes replace them. What the player has
 * dropped or put into a chest stays for ever.
 */

import { FORGOTTEN_DAYS, MINUTES_PER_DAY } from '../../core/clock';
import { recordOf } from '../../core/loose';
import { type Json, refill, savedForm } from '../../core/saveSection';
import { book } from '../../core/schema';
import type { MapPixel } from '../../core/units';
import { isOfQuest } from '../../quests/machine/questPack';
import type { QuestRef } from '../../quests/questHost';
import type { ItemRecord } from '../../rules/items/item';
import { DROPPED, STORED } from '../../rules/items/pack';
import { loadItems } from '../../rules/items/readItem';
import type { FightStage } from '../../scenes/foes/fightStage';
import { loadFoes, loadPiles, type SavedScene, savedScene, writeFoes } from '../../scenes/foes/savedFoes';
import type { Uses } from '../uses';

/** Number of scenes that are kept, besides the player's own houses and scenes with quest foes. */
const MAX_SCENES = 32;

/** By scene key. Scenes that hold only dropped things are small, and come on top. */
export const SAVED_FOES = savedForm('foes', book(savedScene, MAX_SCENES + 30));

/** The player has dropped it, or put something into the chest. */
const isPlayers = ({ owner, items }: SavedScene['piles'][number]): boolean =>
  owner === DROPPED || (owner === STORED && items.length > 0);

export type SavedFoe = NonNullable<SavedScene['foes']>[number];

/** What stays of a scene when new foes replace the old ones. */
const droppedIn = ({ foes: _, ...scene }: SavedScene): SavedScene => ({
  ...scene,
  piles: scene.piles.filter(isPlayers),
  stuck: [],
  missiles: [],
});

/** The scenes of an heir: the player's homes as they are, and what the player has left elsewhere. */
export function inheritedScenes(section: Json | undefined, isHome: (scene: string) => boolean): Json {
  const scenes = Object.entries(recordOf(section) as Readonly<Record<string, SavedScene>>);
  const kept = scenes.map(([key, scene]) => [key, isHome(key) ? scene : droppedIn(scene)] as const);
  return Object.fromEntries(kept.filter(([key, { piles }]) => isHome(key) || piles.length > 0)) as Json;
}

export class FoeMemory {
  readonly #scenes = new Map<string, SavedScene>();
  /** What was saved of the current scene when the player entered. */
  #known: SavedScene | null = null;

  constructor(private readonly world: Uses<'clock' | 'homes' | 'quests' | 'sceneAnchor' | 'streamer'>) {}

  /** Whether a quest needs a foe or an item in this scene. Then it must not be filled again. */
  #isAwaited({ foes = [] }: SavedScene): boolean {
    const { quests } = this.world;
    return foes.some(
      ({ owner, quest, diedAt, loot }) =>
        (owner === 'quest' && quest && diedAt === null && quests.isRunning(quest.uid)) ||
        loot.some(({ quest: ref }) => ref && quests.isOnBody(ref)),
    );
  }

  /**
   * Saves a scene. If its foes have not all been placed yet (`isPeopled`), the earlier state of the foes is
   * kept, with the current piles.
   */
  save(sceneKey: string, stage: FightStage, isPeopled: boolean): void {
    const { streamer, clock, homes } = this.world;
    const known = isPeopled ? null : this.#known;
    const { x, y } = pixelOf(known) ?? streamer.current;
    const now = writeFoes(stage, this.world.sceneAnchor({ x, y }), clock.ownMinutes);
    const { at, piles } = now;
    this.#scenes.delete(sceneKey);
    this.#scenes.set(sceneKey, {
      ...(isPeopled ? now : { at, stuck: [], missiles: [], ...known, piles }),
      pixel: [x, y],
    });
    const passing = [...this.#scenes].flatMap(([key, kept]) =>
      homes.keepsScene(key) || this.#isAwaited(kept) ? [] : key,
    );
    for (const oldest of passing.slice(0, Math.max(0, passing.length - MAX_SCENES))) {
      const left = droppedIn(this.#scenes.get(oldest)!);
      if (left.piles.length > 0) this.#scenes.set(oldest, left);
      else this.#scenes.delete(oldest);
    }
  }

  /**
   * Restores piles at once, so that they are not created a second time, and foes once `footing` has resolved.
   * Returns null if no foes are saved: the scene must be populated.
   */
  restore(sceneKey: string, stage: FightStage, footing: Promise<void> | null): Promise<void> | null {
    const { homes, clock } = this.world;
    const since = homes.keepsScene(sceneKey)
      ? Number.NEGATIVE_INFINITY
      : clock.ownMinutes - FORGOTTEN_DAYS * MINUTES_PER_DAY;
    const saved = this.#scenes.get(sceneKey);
    const kept = !saved || saved.at >= since || this.#isAwaited(saved) ? saved : droppedIn(saved);
    this.#known = kept ?? null;
    if (!kept) return null;
    const anchor = () => this.world.sceneAnchor(pixelOf(kept));
    loadPiles(stage, kept, anchor());
    // Removes those that a deal has emptied meanwhile.
    for (const pile of stage.piles.ofOwner(DROPPED)) stage.piles.refresh(pile);
    if (!kept.foes) return null;
    const comeBack = async () => {
      await footing;
      // Without those that a quest has removed on the player's arrival.
      if (!stage.life.over) await loadFoes(stage, this.#known ?? kept, anchor);
    };
    return comeBack();
  }

  /** Removes living foes from all saved scenes. */
  removeFoes(isGone: (foe: SavedFoe) => boolean): void {
    this.#changeFoes((foe) => (foe.diedAt === null && isGone(foe) ? [] : [foe]));
  }

  /** Removes a quest's item from the foes and bodies of all saved scenes. */
  removeItem(ref: QuestRef): void {
    const isIt = isOfQuest(ref);
    this.#changeFoes((foe) => [{ ...foe, loot: foe.loot.filter((item) => !isIt(item)) }]);
  }

  #changeFoes(change: (foe: SavedFoe) => readonly SavedFoe[]): void {
    for (const [sceneKey, scene] of this.#scenes) {
      if (!scene.foes) continue;
      const left = { ...scene, foes: scene.foes.flatMap(change) };
      this.#scenes.set(sceneKey, left);
      if (this.#known === scene) this.#known = left;
    }
  }

  /** Removes and returns all items that the player has dropped in a scene that they are not in. */
  takeDropped(sceneKey: string): ItemRecord[] {
    const { piles = [] } = this.#scenes.get(sceneKey) ?? {};
    this.#scenes.delete(sceneKey);
    return piles.filter(isPlayers).flatMap(({ items }) => loadItems(items));
  }

  /** All that the player has dropped or put into chests. What is taken out of these lists is gone from its scene. */
  get dropped(): readonly ItemRecord[][] {
    const lists: ItemRecord[][] = [];
    for (const [sceneKey, scene] of this.#scenes) {
      const piles = scene.piles.map((pile) => {
        if (!isPlayers(pile)) return pile;
        const items = loadItems(pile.items);
        lists.push(items);
        return { ...pile, items };
      });
      this.#scenes.set(sceneKey, { ...scene, piles });
    }
    return lists;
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
