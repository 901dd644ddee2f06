/** Now and then a line about where one is: the weather, the hour, the land. Under a roof it is quiet. */

import { CLIMATE, type Climate } from '../../core/codes/places';
import type { Weather } from '../../land/weather/weather';
import { modEnabled, modSettingsOf } from '../../systems/settings/modSettings';
import { t } from '../../text/textManager';
import { AmbientLine } from '../../ui/hud/ambientLine';
import type { WorldRuntime } from '../worldRuntime';

const MOD = 'ambientText';
/** Lines of each kind. */
const LINES = 4;

const LANDS: Readonly<Record<Climate, string>> = {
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
};
/** Weathers with lines of their own. */
const TOLD_OF: readonly Weather[] = ['fog', 'rain', 'thunder', 'snow'];

export class AmbientText {
  readonly #line: AmbientLine;
  /** Real seconds until the next throw of the dice. */
  #left = 20;
  #last = '';
  readonly #undo: () => void;

  constructor(
    private readonly world: WorldRuntime,
    stage: HTMLElement,
  ) {
    this.#line = new AmbientLine(stage);
    this.#undo = world.played.on((seconds) => this.#update(seconds));
  }

  #update(seconds: number): void {
    this.#left -= seconds;
    if (this.#left > 0) return;
    const own = modSettingsOf(MOD);
    this.#left = Number(own['interval']);
    const { controller, combat } = this.world;
    const isQuiet = controller.mode !== 'exterior' || combat.inBattle();
    if (!modEnabled(MOD) || isQuiet || Math.random() * 100 >= Number(own['textChance'])) return;
    this.#line.show(this.#choose(), Number(own['textDisplayTime']));
    this.#left = Number(own['postTextInterval']);
  }

  /** Nothing twice in a row. */
  #choose(): string {
    const kinds = this.#kindsHere();
    const choice = kinds.flatMap((kind) =>
      Array.from({ length: LINES }, (_, line) => `ambient.${kind}.${line}`),
    );
    const fresh = choice.filter((key) => key !== this.#last);
    this.#last = fresh[Math.floor(Math.random() * fresh.length)]!;
    return t(this.#last);
  }

  #kindsHere(): readonly string[] {
    const { controller, clock, sky } = this.world;
    const { hour } = clock;
    const isNight = hour < 5 || hour >= 21;
    const inTown = (controller.scene.location?.exterior.exteriorData.blockNames.length ?? 0) > 1;
    const kinds: string[] = TOLD_OF.filter((weather) => weather === sky.weather);
    if (hour >= 5 && hour < 7) kinds.push('dawn');
    if (hour >= 18 && hour < 21) kinds.push('dusk');
    if (inTown) kinds.push(isNight ? 'sleepingTown' : 'town');
    else kinds.push(isNight ? 'night' : LANDS[this.world.climateHere()]);
    return kinds;
  }

  end(): void {
    this.#undo();
    this.#line.end();
  }
}
