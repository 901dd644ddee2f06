/** What the world itself writes into a save: the character, the hour, the weather, and where the player is. */

import type { Json, SaveSection } from '../core/saveSection';
import { CHARACTER_TIME_STAMPS, loadCharacter, writeCharacter } from '../rules/character/savedCharacter';
import { pageStorage } from '../systems/pageStorage';
import { type SaveHost, saveGame } from '../systems/saves/saveGame';
import { saveSections } from '../systems/saves/saveSections';
import type { Save } from '../systems/saves/saveSlots';
import { captureWantedScreenshot } from '../systems/saves/screenshots';
import { capturePendingScreenshot } from '../systems/saves/thumbnail';
import { placeOf, readPlace, type SavedPlace, writePlace } from './savedPlace';
import type { WorldRuntime } from './worldRuntime';

export interface WorldSaves {
  /** Puts a save into the running world; answers where it has the player. */
  restore(save: Save): SavedPlace | null;
  end(): void;
}

/**
 * `others` are the sections of what else lives in the world; they are loaded before the player is put into it.
 * `keep` takes the saves of a game that has no slot; `refusal` says why there are none.
 */
export function beginSaves(
  world: WorldRuntime,
  others: readonly SaveSection[],
  { keep, refusal }: Pick<SaveHost, 'keep' | 'refusal'> = {},
): WorldSaves {
  let place: SavedPlace | null = null;
  const sections: SaveSection[] = [
    {
      key: 'character',
      timeStamps: CHARACTER_TIME_STAMPS,
      write: () => writeCharacter(world.player),
      load: (raw) => {
        world.player = loadCharacter(raw) ?? world.player;
      },
    },
    {
      key: 'clock',
      timeStamps: ['minutes'],
      write: (): Json => ({ minutes: world.clock.minutes }),
      load: (raw) => {
        const minutes = (raw as { readonly minutes?: unknown } | undefined)?.minutes;
        if (typeof minutes === 'number' && minutes >= 0) world.clock.minutes = minutes;
      },
    },
    world.sky.section,
    world.living.section,
    world.controller.memorySection,
    ...others,
    {
      key: 'place',
      write: () => writePlace(placeOf(world)),
      load: (raw) => {
        place = readPlace(raw);
      },
    },
  ];
  const stops = [
    ...sections.map((section) => saveSections.register(section)),
    saveGame.begin({
      summary: () => ({
        name: world.player.name,
        level: world.player.level,
        gold: world.player.gold,
        place: world.placeName(),
        minutes: world.clock.minutes,
      }),
      refusal: () => refusal?.() ?? (world.controller.changing ? 'menu.save.notHereWhy' : undefined),
      ...(keep ? { keep } : {}),
    }),
    world.drawn.on(() => {
      capturePendingScreenshot(world.canvas, pageStorage);
      captureWantedScreenshot(world.canvas);
    }),
  ];
  return {
    restore(save) {
      place = null;
      saveGame.restore(save);
      return place;
    },
    end() {
      for (const stop of stops) stop();
    },
  };
}
