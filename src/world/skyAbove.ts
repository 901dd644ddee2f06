/** The hour, the season and the weather over the player, as the picture and the ear need them. */

import * as v from 'valibot';
import type { WorldClock } from '../core/clock';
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

/** Game minutes after which the player looks up again. */
const LOOKS_EVERY = 10;

const SAVED = savedForm('weather', { weather: v.optional(v.picklist(WEATHERS)), held: flag() });

export class SkyAbove {
  weather: Weather = 'sunny';
  readonly environment: Environment;
  /** Weather that someone asked for stays until it is let go. */
  held = false;
  /** From 0 to 1: how near the player is to what darkens the sky. */
  omen = 0;
  /** Nothing is seen to fall: whoever hurries along a road has asked for it. */
  dry = false;
  /** When and where one looked up last, and by which rule the weather went. */
  #moment = -1;
  #from: MapPixel | null = null;
  #hasPlace = true;
  /** How near a thunderstorm is that has not come yet. */
  #ahead = 0;
  /** Where the air drifts to. */
  readonly #coming = airOf('sunny');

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

  /** Changes at once, as after a journey. */
  set(weather: Weather): void {
    this.weather = weather;
    Object.assign(this.environment.air, airOf(weather));
  }

  /** Looks up the weather that lies over a map pixel now. */
  settle(at: MapPixel): void {
    this.set(this.#weatherOver(at));
    airOver(this.weather, this.data.maps.getClimateIndex(at.x, at.y), 0, this.environment.air);
  }

  /** Storms and showers are places that drift over the land; else a whole climate has one weather. */
  get #weatherHasPlace(): boolean {
    return readSetting('World', 'WeatherEvents');
  }

  #weatherOver(at: MapPixel): Weather {
    const { worldMinutes: minutes } = this.clock;
    const climate = this.data.maps.getClimateIndex(at.x, at.y);
    const season = seasonAt(minutes);
    const hasPlace = this.#weatherHasPlace;
    this.#ahead = hasPlace ? stormAhead(minutes, at, climate, season) : 0;
    return hasPlace ? weatherAt(minutes, at, climate, season) : weatherOfClimate(minutes, climate, season);
  }

  update(seconds: number, at: MapPixel, surroundings: Surroundings, submerged: boolean): void {
    const { environment, clock } = this;
    const moment = Math.floor(clock.worldMinutes / LOOKS_EVERY);
    const hasPlace = this.#weatherHasPlace;
    if ((moment !== this.#moment || at !== this.#from || hasPlace !== this.#hasPlace) && !this.held) {
      this.#moment = moment;
      this.#from = at;
      this.#hasPlace = hasPlace;
      this.weather = this.#weatherOver(at);
    }
    const climate = this.data.maps.getClimateIndex(at.x, at.y);
    const coming = airOver(this.weather, climate, this.omen, this.#coming);
    driftAir(environment.air, this.held ? coming : gatherStorm(coming, this.#ahead), seconds);
    if (this.dry) for (const fall of FALLS) environment.air[fall] = 0;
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
