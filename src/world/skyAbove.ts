/** Time of day, season and weather above the player, for the renderer and the sounds. */

import * as v from 'valibot';
import { playSeconds, type WorldClock } from '../core/clock';
import { savedForm, section } from '../core/saveSection';
import { flag } from '../core/schema';
import type { MapPixel } from '../core/units';
import { stormAhead, weatherAt, weatherOfClimate } from '../land/weather/chooseWeather';
import { seasonAt } from '../land/weather/season';
import {
  airOf,
  airOver,
  driftAir,
  FALLS,
  gatherStorm,
  WEATHERS,
  type Weather,
} from '../land/weather/weather';
import type { Environment, Surroundings } from '../render/types';
import type { WorldData } from '../scenes/worldData';
import { readSetting } from '../systems/settings/settings';

/** Game minutes between weather updates. */
const UPDATE_INTERVAL_MIN = 10;

const SAVED = savedForm('weather', { weather: v.optional(v.picklist(WEATHERS)), held: flag() });

export class SkyAbove {
  weather: Weather = 'sunny';
  readonly environment: Environment;
  /** Weather that was set explicitly, and does not change. */
  held = false;
  /** 0 to 1: darkens the sky near a breach. */
  omen = 0;
  /** Hides rain and snow, for journeys along roads. */
  hidesRain = false;
  /** Time, map pixel and setting of the last weather update. */
  #moment = -1;
  #from: MapPixel | null = null;
  #hasPlace = true;
  /** 0 to 1: how near an approaching thunderstorm is. */
  #approachingStorm = 0;
  /** The next update changes the air at once. */
  #isSudden = false;
  /** Target of the gradual change. */
  readonly #target = airOf('sunny');

  constructor(
    private readonly clock: WorldClock,
    private readonly data: WorldData,
  ) {
    this.environment = {
      minutes: clock.worldMinutes,
      seconds: 0,
      season: seasonAt(clock.worldMinutes),
      air: airOf('sunny'),
      surroundings: { kind: 'outdoors' },
      submerged: false,
    };
  }

  /** Changes the weather at once, for example after a journey. */
  set(weather: Weather): void {
    this.weather = weather;
    this.#isSudden = true;
    Object.assign(this.environment.air, airOf(weather));
  }

  /** Sets the current weather of a map pixel at once. */
  setFromMap(at: MapPixel): void {
    this.set(this.#weatherOver(at));
  }

  /**
   * Whether storms and showers move over the land. Otherwise each climate has the same weather everywhere.
   */
  get #weatherHasPlace(): boolean {
    return readSetting('World', 'WeatherEvents');
  }

  #weatherOver(at: MapPixel): Weather {
    const { worldMinutes: minutes } = this.clock;
    const climate = this.data.maps.getClimateIndex(at.x, at.y);
    const season = seasonAt(minutes);
    const hasPlace = this.#weatherHasPlace;
    this.#approachingStorm = hasPlace ? stormAhead(minutes, at, climate, season) : 0;
    return hasPlace ? weatherAt(minutes, at, climate, season) : weatherOfClimate(minutes, climate, season);
  }

  update(seconds: number, at: MapPixel, surroundings: Surroundings, submerged: boolean): void {
    const { environment, clock } = this;
    const moment = Math.floor(clock.worldMinutes / UPDATE_INTERVAL_MIN);
    const hasPlace = this.#weatherHasPlace;
    if ((moment !== this.#moment || at !== this.#from || hasPlace !== this.#hasPlace) && !this.held) {
      this.#moment = moment;
      this.#from = at;
      this.#hasPlace = hasPlace;
      this.weather = this.#weatherOver(at);
    }
    const climate = this.data.maps.getClimateIndex(at.x, at.y);
    const coming = airOver(this.weather, climate, this.omen, this.#target);
    if (!this.held) gatherStorm(coming, this.#approachingStorm);
    // Hours that pass at once, as in sleep, change it as much as if they had been played.
    const passed = playSeconds(Math.abs(clock.worldMinutes - environment.minutes));
    driftAir(environment.air, coming, this.#isSudden ? Infinity : Math.max(seconds, passed));
    this.#isSudden = false;
    if (this.hidesRain) for (const fall of FALLS) environment.air[fall] = 0;
    environment.minutes = clock.worldMinutes;
    environment.seconds += seconds;
    environment.season = seasonAt(clock.worldMinutes);
    environment.surroundings = surroundings;
    environment.submerged = submerged;
  }

  readonly section = section(SAVED, {
    write: () => ({ weather: this.weather, held: this.held }),
    load: ({ weather, held }) => {
      this.held = held;
      if (weather) this.set(weather);
    },
  });
}
