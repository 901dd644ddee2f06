/**
 * Hunger, thirst, sleep and temperature: reads the surroundings, and shows the player messages about their
 * needs.
 */

import { MINUTES_PER_DAY } from '../../core/clock';
import { GROUND } from '../../core/codes/ground';
import type { Vec3 } from '../../core/units';
import { seasonAt } from '../../land/weather/season';
import { fallIn } from '../../land/weather/weather';
import { liveVampirism } from '../../rules/magic/vampirism';
import { drinkAtWater, eatOnTheRoad } from '../../rules/survival/eat';
import { ageFood, arrive, sleptFor, updateNeeds } from '../../rules/survival/needs';
import { ensureSurvival } from '../../rules/survival/survivalRecord';
import { feltTemperature, type WeatherExposure } from '../../rules/survival/warmth';
import { NEEDS_RULES, switches } from '../../rules/switches';
import { isActive, readModSetting, watchMod } from '../../systems/settings/modSettings';
import { t } from '../../text/textManager';
import { hudText } from '../../ui/notify';
import { isSeaWater, surfaceAt } from '../openGround';
import type { WorldRuntime } from '../worldRuntime';
import { isInShade } from './shade';

/** Wetness (0 to 1) above which the character sheet adds that the player is wet. */
const WET_FROM = 0.3;
/** Metres within which a campfire warms. */
const FIRE_RANGE_M = 5;
const RULES = 'climatesCalories';

export class BodilyNeeds {
  /** The player sleeps beside a campfire. */
  byFire = false;
  /** The player sleeps in a tent. */
  inTent = false;
  /** In the open: a fire is near enough, and the sun does not reach the player. Updated once per game minute. */
  #isWarmed = false;
  #isShaded = false;
  #checkedMinute = Number.NaN;
  /** Whether the temperature is shown beside the clock. */
  #showsTemperature = false;
  readonly end: () => void;

  constructor(private readonly world: WorldRuntime) {
    const choose = () => {
      const chosen = readModSetting<string>(RULES, 'Rules', 'boons');
      switches.needs = (isActive(RULES) && NEEDS_RULES.find((rule) => rule === chosen)) || 'off';
      this.#showsTemperature = switches.needs !== 'off' && readModSetting(RULES, 'TempHud', false);
    };
    choose();
    this.end = watchMod(RULES, choose);
  }

  surroundings(): WeatherExposure {
    const { world } = this;
    const { clock, body, controller, sky } = world;
    const { air } = sky.environment;
    this.#lookAround();
    return {
      climate: world.climateHere(),
      winter: seasonAt(clock.worldMinutes) === 'winter',
      hour: clock.hour,
      rain: fallIn(air),
      sheltered: controller.mode !== 'exterior' || this.inTent,
      shaded: this.#isShaded,
      inWater: body.isPlayerSwimming,
      byFire: this.byFire || this.#isWarmed,
    };
  }

  /** Fires and shade only matter outdoors; buildings and dungeons are neither cold nor hot. */
  #lookAround(): void {
    const { clock, controller, crafts, body } = this.world;
    const minute = Math.floor(clock.ownMinutes);
    if (minute === this.#checkedMinute) return;
    this.#checkedMinute = minute;
    const [x, , z] = body.pos;
    const isNear = ([fx, , fz]: Vec3) => Math.hypot(fx - x, fz - z) < FIRE_RANGE_M;
    const isOutside = controller.mode === 'exterior';
    this.#isWarmed = isOutside && crafts.fires.all().flat().some(isNear);
    this.#isShaded = isOutside && isInShade(this.world);
  }

  /** For the HUD. Null if the player has turned it off. */
  readonly degreesShown = (): number | null => (this.#showsTemperature ? this.#degrees() : null);

  /** For the character sheet: felt temperature, and whether the player is wet. Null if needs are off. */
  felt(): string | null {
    if (switches.needs === 'off') return null;
    const { wet } = this.#survival();
    const degrees = this.#degrees();
    return t(wet > WET_FROM ? 'sheet.feltWet' : 'sheet.felt', { degrees });
  }

  #survival() {
    const { player, clock } = this.world;
    return ensureSurvival(player, clock.ownMinutes);
  }

  #degrees(): number {
    return Math.round(feltTemperature(this.world.player, this.surroundings(), this.#survival().wet));
  }

  pass(from: number, to: number): void {
    const { player } = this.world;
    if (this.world.combat.isFed.first()) arrive(player, from);
    for (const { need, stage } of updateNeeds(player, from, to, this.surroundings(), Math.random)) {
      const isMild = stage === 3 && switches.needs !== 'hard';
      hudText(t(`life.need.${need}.${isMild ? 'mild' : stage}`));
    }
    if (switches.needs !== 'off' && this.#standsInFreshWater() && drinkAtWater(player, to))
      hudText(t('life.drank'));
  }

  #standsInFreshWater(): boolean {
    const { body, controller } = this.world;
    const [x, y, z] = body.pos;
    const surface = controller.scene.waterAt(x, z);
    const wades = surface !== null && surface >= y + 0.15;
    if (controller.mode !== 'exterior') return wades;
    // Rivers and brooks lie above sea level and run under bridges, so `waterAt` does not find them. Players in a boat do
    // not stand on the ground.
    const isInRiver =
      body.grounded && body.groundKey === null && surfaceAt(this.world, x, z) === GROUND.Water;
    return (wades || isInRiver) && !isSeaWater(this.world, y);
  }

  slept(hours: number): void {
    sleptFor(this.world.player, hours, this.world.clock.ownMinutes);
  }

  /** After a journey: inns provide food, but camping uses up food from the pack. */
  travelled(minutes: number, atInns: boolean): void {
    const { player, clock } = this.world;
    const isFed = atInns || switches.needs === 'off' || liveVampirism(player) !== null;
    const hungry = isFed ? 0 : eatOnTheRoad(player, Math.floor(minutes / MINUTES_PER_DAY));
    arrive(player, clock.ownMinutes, hungry);
    ageFood(player, minutes);
  }
}
