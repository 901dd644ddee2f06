/** The hour, the season and the weather over the player, as the picture and the ear need them. */

import type { WorldClock } from '../core/clock';
import { recordOf } from '../core/loose';
import type { Json, SaveSection } from '../core/saveSection';
import type { MapPixel } from '../core/units';
import { weatherAt } from '../land/weather/chooseWeather';
import { seasonAt } from '../land/weather/season';
import { AIR, airOver, driftAir, WEATHERS, type Weather } from '../land/weather/weather';
import type { Environment, Surroundings } from '../render/types';
import type { WorldData } from '../scenes/worldData';

export class SkyAbove {
  weather: Weather = 'sunny';
  readonly environment: Environment;
  /** Weather that someone asked for stays until it is let go. */
  held = false;
  /** From 0 to 1: how near the player is to what darkens the sky. */
  omen = 0;
  #slot = -1;
  /** Where the air drifts to. */
  readonly #coming = { ...AIR.sunny };

  constructor(
    private readonly clock: WorldClock,
    private readonly data: WorldData,
  ) {
    this.environment = {
      minutes: clock.worldMinutes,
      seconds: 0,
      season: seasonAt(clock.worldMinutes),
      air: { ...AIR.sunny },
      surroundings: { kind: 'outdoors' },
      submerged: false,
    };
  }

  /** Changes at once, as after a journey. */
  set(weather: Weather): void {
    this.weather = weather;
    Object.assign(this.environment.air, AIR[weather]);
  }

  /** Looks up the weather that lies over a map pixel now. */
  settle(at: MapPixel): void {
    this.set(this.#weatherOver(at));
    airOver(this.weather, this.data.maps.getClimateIndex(at.x, at.y), 0, this.environment.air);
  }

  #weatherOver(at: MapPixel): Weather {
    const { worldMinutes: minutes } = this.clock;
    return weatherAt(minutes, at, this.data.maps.getClimateIndex(at.x, at.y), seasonAt(minutes));
  }

  update(seconds: number, at: MapPixel, surroundings: Surroundings, submerged: boolean): void {
    const { environment, clock } = this;
    const slot = Math.floor(clock.worldMinutes / 30);
    if (slot !== this.#slot && !this.held) {
      this.#slot = slot;
      this.weather = this.#weatherOver(at);
    }
    const climate = this.data.maps.getClimateIndex(at.x, at.y);
    driftAir(environment.air, airOver(this.weather, climate, this.omen, this.#coming), seconds);
    environment.minutes = clock.worldMinutes;
    environment.seconds += seconds;
    environment.season = seasonAt(clock.worldMinutes);
    environment.surroundings = surroundings;
    environment.submerged = submerged;
  }

  get section(): SaveSection {
    return {
      key: 'weather',
      moments: {},
      write: (): Json => ({ weather: this.weather, held: this.held }),
      load: (raw) => {
        const { weather, held } = recordOf(raw);
        this.held = held === true;
        if (WEATHERS.includes(weather as Weather)) this.set(weather as Weather);
      },
    };
  }
}
