/**
 * Shows a line about the surroundings at random intervals: weather, time of day, landscape. Only outdoors and
 * not in a fight.
 */

import { CLIMATE, type Climate } from '../../core/codes/places';
import { hasSnow } from '../../land/weather/chooseWeather';
import { seasonAt } from '../../land/weather/season';
import { hasAmbientTexts, WEATHER } from '../../land/weather/weather';
import { isActive, modSettingsOf } from '../../systems/settings/modSettings';
import { t } from '../../text/textManager';
import { AmbientLine } from '../../ui/hud/ambientLine';
import { isNearTown } from '../fights/fights';
import type { Uses } from '../uses';

const MOD = 'ambientText';
/** Each kind has the texts `ambient.<kind>.0` to `3`. */
const LINES = [0, 1, 2, 3] as const;

/**
 * `satisfies` makes a climate without an entry a type error, while `as const` keeps the exact
 * names from which the text keys are built.
 */
const LANDS = {
  [CLIMATE.Sea]: 'shore',
  [CLIMATE.Desert]: 'desert',
  [CLIMATE.Badlands]: 'badlands',
  [CLIMATE.Mountains]: 'mountains',
  [CLIMATE.Jungle]: 'jungle',
  [CLIMATE.Marsh]: 'marsh',
  [CLIMATE.Steppe]: 'steppe',
  [CLIMATE.Highlands]: 'highlands',
  [CLIMATE.Woodlands]: 'woodlands',
  [CLIMATE.Moor]: 'moor',
} as const satisfies Record<Climate, string>;

/** Lines of sunlight or stars, and of what snow covers. */
const NEED_CLEAR_SKY: readonly string[] = ['night.0', 'dusk.0', 'desert.3', 'woodlands.2'];
/**
 * 'woodlands.2' is in both lists, so it needs a clear sky and land without snow.
 */
const NEED_GREEN_LAND: readonly string[] = ['highlands.0', 'steppe.0', 'steppe.3', 'woodlands.2'];

export class AmbientText {
  readonly #line: AmbientLine;
  /** Real seconds until the next chance of a line. */
  #left = 20;
  /**
   * Holds the translated text, not its key.
   */
  #last = '';
  readonly #undo: () => void;

  constructor(
    private readonly world: Uses<
      | 'body'
      | 'climateHere'
      | 'clock'
      | 'combat'
      | 'controller'
      | 'playedFrame'
      | 'sea'
      | 'sky'
      | 'streamer'
      | 'townOn'
    >,
    stage: HTMLElement,
  ) {
    this.#line = new AmbientLine(stage);
    this.#undo = world.playedFrame.on((seconds) => this.#update(seconds));
  }

  #update(seconds: number): void {
    this.#left -= seconds;
    if (this.#left > 0) return;
    const own = modSettingsOf(MOD);
    // Set before the checks, so a fight, a stay indoors or a failed roll costs a whole interval. A
    // shown line replaces it with its own pause.
    this.#left = Number(own['interval']);
    const { controller, combat } = this.world;
    const isQuiet = controller.mode !== 'exterior' || combat.inBattle();
    // The roll lies in 0 to just under 100: a chance of 100 always passes and 0 never does.
    if (!isActive(MOD) || isQuiet || Math.random() * 100 >= Number(own['textChance'])) return;
    this.#line.show(this.#choose(), Number(own['textDisplayTime']));
    this.#left = Number(own['postTextInterval']);
  }

  /** Picks a line that differs from the last one. */
  #choose(): string {
    const { world } = this;
    const isClear = WEATHER[world.sky.weather].air.cloudCover < 1;
    const isWhite = seasonAt(world.clock.worldMinutes) === 'winter' && hasSnow(world.climateHere());
    const lines = this.#kindsHere().flatMap((kind) => LINES.map((line) => `${kind}.${line}` as const));
    // The bans go by key, so they must come before the translation.
    const fresh = lines
      .filter(
        (line) => (isClear || !NEED_CLEAR_SKY.includes(line)) && !(isWhite && NEED_GREEN_LAND.includes(line)),
      )
      .map((line) => t(`ambient.${line}`))
      .filter((text) => text !== this.#last);
    // The list must not be empty. Steppe lines in snow lose two of four and one more as the last
    // shown, which leaves one. Longer bans could leave none.
    this.#last = fresh[Math.floor(Math.random() * fresh.length)]!;
    return this.#last;
  }

  /**
   * Several kinds can apply together: at 19:00 in a forest, 'dusk' and 'woodlands' give eight
   * candidates. At night 'night' replaces the landscape.
   */
  #kindsHere() {
    const { controller, clock, sea, sky } = this.world;
    // The others speak of trees, birds and steps.
    if (sea.afloat.first()) return ['shore'] as const;
    const { hour } = clock;
    const isNight = hour < 5 || hour >= 21;
    const { blockNames = [] } = controller.scene.location?.exterior.exteriorData ?? {};
    // A place with a single block does not count as a town, even when the player stands next to
    // it.
    const inTown = blockNames.length > 1 && isNearTown(this.world);
    const land = isNight ? 'night' : LANDS[this.world.climateHere()];
    return [
      ...(hasAmbientTexts(sky.weather) ? [sky.weather] : []),
      ...(hour >= 5 && hour < 7 ? (['dawn'] as const) : []),
      ...(hour >= 18 && hour < 21 ? (['dusk'] as const) : []),
      inTown ? (isNight ? 'sleepingTown' : 'town') : land,
    ] as const;
  }

  end(): void {
    // Unsubscribes first, so that no frame can show text on an ended line.
    this.#undo();
    this.#line.end();
  }
}
