/** The world's own save sections: character, time, weather, and the player's position. */

import * as v from 'valibot';
import { textSeed } from '../core/maths/seed';
import { type SaveSection, savedForm, section } from '../core/saveSection';
import { moment, putBack } from '../core/schema';
import {
  CHARACTER_TIME_PATHS,
  characterIdentity,
  loadCharacter,
  writeCharacter,
} from '../rules/character/savedCharacter';
import { isDead } from '../rules/character/vitals';
import type { Entity } from '../rules/entity';
import { pickUp } from '../rules/items/pack';
import { liveVampirism } from '../rules/magic/vampirism';
import { pageStorage } from '../systems/pageStorage';
import { type SaveHost, saveGame } from '../systems/saves/saveGame';
import { saveSections } from '../systems/saves/saveSections';
import type { Save, SaveSummary } from '../systems/saves/saveSlots';
import { captureWantedScreenshot } from '../systems/saves/screenshots';
import { capturePendingScreenshot } from '../systems/saves/thumbnail';
import { t } from '../text/textManager';
import { placeOf, SAVED_PLACE, type SavedPlace } from './savedPlace';
import type { WorldRuntime } from './worldRuntime';

const CLOCK = savedForm('clock', { minutes: v.optional(moment('minutes')) });
const PLACE = savedForm('place', v.nullable(SAVED_PLACE));

export interface WorldSaves {
  /** Restores a save and returns the player's position. Throws an error with a message for the player. */
  restore(save: Save): SavedPlace | null;
  end(): void;
}

/** Facts about a character for the list of saves. `life` distinguishes characters of the same name. */
export function summaryOf(
  character: Entity,
): Pick<SaveSummary, 'name' | 'level' | 'gold' | 'looks'> & { readonly life: string } {
  const { name, level, gold, race, gender, face = 0 } = character;
  const life = textSeed(characterIdentity(character)).toString(36);
  const skin = liveVampirism(character) ? { isPale: true as const } : {};
  return { name, level, gold, life, looks: { race, gender, face, ...skin } };
}

/**
 * `others` are the sections of the features. They are loaded before the player's position.
 * `keep` stores saves of a game without slots. `refusal` says why saving is not possible.
 */
export function beginSaves(
  world: WorldRuntime,
  others: readonly SaveSection[],
  { keep, refusal, isTest = false }: Pick<SaveHost, 'keep' | 'refusal' | 'isTest'> = {},
): WorldSaves {
  let place: SavedPlace | null = null;
  let played = 0;
  const sections: SaveSection[] = [
    {
      key: 'character',
      moments: { minutes: CHARACTER_TIME_PATHS },
      isRequired: true,
      write: () => {
        const { player } = world;
        const { items, gold } = world.others.pledged();
        return writeCharacter({ ...player, gold: player.gold + gold, items: [...player.items, ...items] });
      },
      load: (saved, unread = []) => {
        const character = loadCharacter(putBack(saved, unread), unread);
        if (!character) throw new Error('no character');
        // Earlier versions could save a player who had just died.
        character.health = Math.max(1, character.health);
        // They also returned gold from sold houses and wagons as an item, which buys nothing.
        for (const coins of character.items.filter(({ group }) => group === 'Currency'))
          pickUp(character, coins, character.items);
        world.player = character;
      },
    },
    section(CLOCK, {
      write: () => ({ minutes: world.clock.ownMinutes }),
      load: ({ minutes }) => {
        if (minutes !== undefined) world.clock.ownMinutes = minutes;
      },
    }),
    world.sky.section,
    world.living.section,
    world.controller.memorySection,
    ...others,
    section(PLACE, {
      write: () => placeOf(world),
      load: (saved) => {
        place = saved;
        const { control } = world;
        control.crouches = saved?.crouches ?? false;
        // A setting may have begun the game in third person.
        control.behind = saved?.behind ?? control.behind;
      },
    }),
  ];
  const stops = [
    ...sections.map((section) => saveSections.register(section)),
    saveGame.begin({
      summary: () => ({
        ...summaryOf(world.player),
        place: world.placeName(),
        minutes: world.clock.ownMinutes,
        played: Math.round(played),
        ...(world.combat.inBattle() ? { inBattle: true } : {}),
      }),
      // A save of a dead player would end at once each time it is loaded.
      refusal: () =>
        refusal?.() ?? (world.changing || isDead(world.player) ? 'menu.save.notHereWhy' : undefined),
      ...(keep ? { keep } : {}),
      isTest,
    }),
    world.playedFrame.on((seconds) => {
      played += seconds;
    }),
    world.drawn.on(() => {
      capturePendingScreenshot(world.canvas, pageStorage);
      captureWantedScreenshot(world.canvas);
    }),
  ];
  return {
    restore(save) {
      place = null;
      try {
        saveGame.restore(save);
      } catch (error) {
        throw new Error(t('menu.save.noCharacter'), { cause: error });
      }
      played = save.info.played ?? 0;
      return place;
    },
    end() {
      for (const stop of stops) stop();
    },
  };
}
