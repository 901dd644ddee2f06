/** Hunger, thirst, sleep and weather in the world: what the air is like, and what the player is told of it. */

import { MINUTES_PER_DAY } from '../../core/clock';
import { CLIMATE } from '../../core/codes/places';
import { seasonAt } from '../../land/weather/season';
import { drinkAtWater, eatOnTheRoad } from '../../rules/survival/eat';
import { arrive, liveNeeds, sleptFor } from '../../rules/survival/needs';
import { ensureSurvival } from '../../rules/survival/survivalRecord';
import { type Airs, feltTemperature } from '../../rules/survival/warmth';
import { NEEDS_RULES, switches } from '../../rules/switches';
import { modEnabled, readModSetting, watchMod } from '../../systems/settings/modSettings';
import { t } from '../../text/textManager';
import { hudText } from '../../ui/notify';
import type { WorldRuntime } from '../worldRuntime';

/** From here on one's clothes cling. */
const SOAKED = 0.3;
const RULES = 'climatesCalories';

export class BodilyNeeds {
  /** One sits by a fire. */
  byFire = false;
  readonly end: () => void;

  constructor(private readonly world: WorldRuntime) {
    const choose = () => {
      const chosen = readModSetting<string>(RULES, 'Rules', 'boons');
      switches.needs = (modEnabled(RULES) && NEEDS_RULES.find((rule) => rule === chosen)) || 'off';
      const isRead = switches.needs !== 'off' && readModSetting(RULES, 'TempHud', false);
      world.hooks.degrees = isRead ? () => this.#degrees() : () => null;
    };
    choose();
    this.end = watchMod(RULES, choose);
  }

  airs(): Airs {
    const { world } = this;
    const { clock, body, controller, sky } = world;
    const { air } = sky.environment;
    return {
      climate: world.climateHere(),
      winter: seasonAt(clock.worldMinutes) === 'winter',
      hour: clock.hour,
      rain: Math.max(air.rain, air.snow),
      sheltered: controller.mode !== 'exterior',
      inWater: body.isPlayerSwimming,
      byFire: this.byFire,
    };
  }

  /** The temperature that one feels, and how wet one is; nothing for whoever does not mind. */
  felt(): string | null {
    if (switches.needs === 'off') return null;
    const { wet } = this.#survival();
    const degrees = this.#degrees();
    return t(wet > SOAKED ? 'sheet.feltWet' : 'sheet.felt', { degrees });
  }

  #survival() {
    const { player, clock } = this.world;
    return ensureSurvival(player, clock.ownMinutes);
  }

  #degrees(): number {
    return Math.round(feltTemperature(this.world.player, this.airs(), this.#survival().wet));
  }

  pass(from: number, to: number): void {
    const { player } = this.world;
    for (const { need, stage } of liveNeeds(player, from, to, this.airs(), Math.random))
      hudText(t(`life.need.${need}.${stage}`));
    if (switches.needs !== 'off' && this.#standsInFreshWater() && drinkAtWater(player, to))
      hudText(t('life.drank'));
  }

  #standsInFreshWater(): boolean {
    const { body, controller } = this.world;
    const [x, y, z] = body.pos;
    const surface = controller.scene.waterAt(x, z);
    if (surface === null || surface < y + 0.15) return false;
    return controller.mode !== 'exterior' || this.world.climateHere() !== CLIMATE.Sea;
  }

  slept(hours: number): void {
    sleptFor(this.world.player, hours, this.world.clock.ownMinutes);
  }

  /** The end of a journey: whoever slept at inns was looked after, whoever camped had what was in the pack. */
  travelled(minutes: number, atInns: boolean): void {
    const { player, clock } = this.world;
    const hungry = atInns ? 0 : eatOnTheRoad(player, Math.floor(minutes / MINUTES_PER_DAY));
    arrive(player, clock.ownMinutes, hungry);
  }
}
