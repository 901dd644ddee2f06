/** Writes the light of the place into the frame's uniforms: from the sky outdoors, from lamps indoors. */

import { mix } from '../../core/maths/scalar';
import { MAP_PIXEL_METRES, type Vec3 } from '../../core/units';
import { flashOf, lastStrike } from '../../land/weather/lightning';
import type { Air } from '../../land/weather/weather';
import { PREVAILING } from '../../land/weather/wind';
import type { FrameUniforms } from '../frameBlock';
import { Daylight, litWindows } from '../outdoors/daylight';
import { type CloudState, noClouds, smoothCloudState } from '../outdoors/enhancedSky';
import type { Environment, Surroundings } from '../types';
import type { View } from '../view';
import { PointLights } from './pointLights';

/** Strength of lamps: eyes used to the dark see them brighter. */
const LAMPS_INDOORS = 1.25;
const LAMPS_AT_NIGHT = 1.3;
/** Things are lost in the haze when their contrast has halved this many times. */
const CONTRAST_HALVINGS = 5.6;
const NO_FOG_M = 1e6;
/** Direction to the brighter side of a room. */
const ROOM_SIDE: Vec3 = [0.5, 0.62, -0.605];
/** Game minutes: if more pass between two frames, the player has slept, travelled or loaded a game. */
const JUMP_MINUTES = 5;
/** Fraction of a lightning flash that is left with the `calm` setting. */
const CALM_FLASH = 0.2;
/** Seconds between updates of the sky's colours: too short for a visible step. */
const UPDATE_INTERVAL_S = 0.1;

type Indoors = Extract<Surroundings, { kind: 'indoors' }>;

/** What a frame's light depends on besides the place and the weather. */
export interface Moment {
  readonly seconds: number;
  /** Seconds since the last frame. */
  readonly step: number;
  /** Distance to the end of the land, in map pixels. */
  readonly landDistance: number;
  /** Multiplies the usual haze. */
  readonly haze: number;
  /** Visibility under water in metres. */
  readonly waterSight: number;
}

export class FrameLight {
  readonly daylight = new Daylight();
  readonly lamps = new PointLights();
  readonly #sunPlace: [x: number, y: number, strength: number] = [0, 0, 0];
  /** Flames are steady and lightning is weak. */
  calm = false;
  /** As they are drawn. Null before the first frame. */
  clouds: CloudState | null = null;
  readonly #drawn = noClouds();
  readonly #target = noClouds();
  readonly #drift: [east: number, north: number] = [0, 0];
  #minutes = 0;
  /** The uniforms still have the sky's colours. */
  #isSky = false;
  /** Seconds since the sky's colours were updated. */
  #age = 0;
  readonly #block: FrameUniforms;

  constructor(block: FrameUniforms) {
    this.#block = block;
  }

  write(view: View, environment: Environment, moment: Moment): void {
    const block = this.#block;
    const { air, surroundings, minutes, submerged } = environment;
    const { seconds } = moment;
    const outdoors = surroundings.kind === 'outdoors';
    this.#age += moment.step;
    const hasLeapt = Math.abs(minutes - this.#minutes) > JUMP_MINUTES;
    const isOld = !this.clouds || hasLeapt || this.#age >= UPDATE_INTERVAL_S;
    if (isOld) {
      this.daylight.set(minutes, air);
      // After a jump in time the clouds do not blend from the old ones.
      this.#changeClouds(hasLeapt ? null : this.clouds, air, this.#age);
      this.#minutes = minutes;
      this.#age = 0;
    }
    this.#driftClouds(moment.step);
    block.setView(view, seconds);
    if (outdoors) {
      if (isOld || !this.#isSky) this.#writeSky(environment, moment);
      this.#writeNight(view, environment, seconds);
    } else {
      const ambient = surroundings.ambient ?? this.daylight.fromAbove;
      this.#writeRoom(view, ambient, surroundings, seconds);
    }
    const water = surroundings.kind === 'indoors' ? surroundings.water : undefined;
    if (submerged && water) this.#writeUnderWater(water.light, water.sight);
    else if (submerged) this.#writeDaylitWater(this.daylight.fromAbove, moment.waterSight);
    this.#isSky = outdoors && !submerged;
    block.set('weather', air.wind * PREVAILING.east, air.wind * PREVAILING.north, air.rain, air.snow);
    block.lightWindows(outdoors ? litWindows(minutes) : 0);
  }

  /** Blends colours and shape of the clouds towards the weather. */
  #changeClouds(before: CloudState | null, { cloudCover, cloudDarkness, wind }: Air, step: number): void {
    const { sunlight, fromAbove, zenith } = this.daylight;
    const target = this.#target;
    target.cover = cloudCover;
    target.grey = cloudDarkness;
    // A closed cloud cover has soft edges.
    target.soft = 0.26 + cloudDarkness * 0.16;
    target.wind[0] = wind * PREVAILING.east;
    target.wind[1] = wind * PREVAILING.north;
    const dim = 1 - 0.45 * cloudDarkness;
    for (let i = 0; i < 3; i++) {
      target.lit[i] = sunlight[i]! * 0.62 + fromAbove[i]! * 0.75;
      target.shade[i] = mix(fromAbove[i]! * 0.85 + sunlight[i]! * 0.12, zenith[i]!, 0.35) * dim;
    }
    const isElsewhere = !before || Math.abs(before.cover - cloudCover) > 0.3;
    const clouds = smoothCloudState(isElsewhere ? null : before, target, step, undefined, this.#drawn);
    this.clouds = clouds;
    this.#block.setColour('cloudLit', clouds.lit, clouds.soft);
    this.#block.setColour('cloudShade', clouds.shade, 0);
  }

  /** Moves the clouds on with the wind. */
  #driftClouds(step: number): void {
    this.#drift[0]! += this.#drawn.wind[0] * step;
    this.#drift[1]! += this.#drawn.wind[1] * step;
    this.#block.set('drift', this.#drift[0]!, this.#drift[1]!, 0, 0);
  }

  /** Lamps and lightning. */
  #writeNight(view: View, { air, seconds: played }: Environment, seconds: number): void {
    const block = this.#block;
    block.setLast(
      'source',
      this.lamps.write(
        block,
        view,
        this.calm ? null : seconds,
        // In the sun they are not seen, and cost nothing.
        LAMPS_AT_NIGHT * (1 - this.daylight.day * (1 - 0.2 * air.cloudDarkness)),
      ),
    );
    const strike = air.lightning > 1 ? lastStrike(played, air.lightning) : null;
    block.setLast('towards', strike ? flashOf(strike) * (this.calm ? CALM_FLASH : 1) : 0);
  }

  #writeSky({ air }: Environment, { landDistance, haze }: Moment): void {
    const block = this.#block;
    const light = this.daylight;
    const edge = landDistance * MAP_PIXEL_METRES;
    block.setColour('source', light.source, 0);
    block.setColour('sunlight', light.sunlight, 0);
    block.setColour('fromAbove', light.fromAbove, this.clouds?.cover ?? air.cloudCover);
    block.setColour('fromBelow', light.fromBelow, this.clouds?.grey ?? air.cloudDarkness);
    block.setColour('zenith', light.zenith, light.stars);
    block.setColour('away', light.away, 1);
    block.setColour('towards', light.towards, 0);
    block.setColour('sun', light.sun, light.day);
    block.setColour('masser', light.masser, 0);
    block.setColour('secunda', light.secunda, 0);
    block.set('haze', (CONTRAST_HALVINGS * haze) / air.visibility, edge * 0.72, edge * 0.98, 0);
  }

  #writeRoom(view: View, [red, green, blue]: Vec3, { visibility, fog }: Indoors, seconds: number): void {
    const block = this.#block;
    // More light comes from one side, so that walls and furniture have a bright and a dark one.
    const count = this.lamps.write(block, view, this.calm ? null : seconds, LAMPS_INDOORS);
    block.set('source', ROOM_SIDE[0], ROOM_SIDE[1], ROOM_SIDE[2], count);
    block.set('sunlight', red * 0.66, green * 0.57, blue * 0.42, 0);
    block.set('fromAbove', red * 0.68, green * 0.68, blue * 0.74, 0);
    block.set('fromBelow', red * 0.4, green * 0.38, blue * 0.4, 0);
    block.set('away', red * 0.12, green * 0.12, blue * 0.12, 0);
    block.set('towards', 0, 0, 0, 0);
    block.set('haze', CONTRAST_HALVINGS / visibility, NO_FOG_M, NO_FOG_M * 2, 0);
    if (!fog) return;
    block.setColour('away', fog.colour, 0);
    block.set('haze', 0, fog.start, fog.end, 0);
  }

  /** Under water the light is green and reaches a few metres. */
  #writeDaylitWater([red, green, blue]: Vec3, sight: number): void {
    this.#writeUnderWater([0.05 * red, 0.3 * green, 0.34 * blue], sight);
  }

  #writeUnderWater([red, green, blue]: Vec3, sight: number): void {
    this.#block.set('away', red, green, blue, 0);
    this.#block.set('haze', CONTRAST_HALVINGS / sight, NO_FOG_M, NO_FOG_M * 2, 1);
  }

  /** Position of the sun on the screen, 0 to 1, and how strongly it is seen there. */
  sunOn(view: View): readonly [x: number, y: number, strength: number] {
    const { sun, day } = this.daylight;
    const along = (axis: Float32Array) => sun[0] * axis[0]! + sun[1] * axis[1]! + sun[2] * axis[2]!;
    const ahead = along(view.forward);
    const place = this.#sunPlace;
    place[2] = 0;
    if (!this.#isSky || ahead <= 0.2 || sun[1] <= -0.03) return place;
    place[0] = (along(view.right) / ahead / view.tanX) * 0.5 + 0.5;
    place[1] = (along(view.up) / ahead / view.tanY) * 0.5 + 0.5;
    place[2] = day * Math.min(1, (ahead - 0.2) * 2);
    return place;
  }
}
