/** Travel in the open world with an autopilot: destination, caution and encounters. */

import { attributeOf, skillOf } from '../character/attributes';
import type { Entity } from '../entity';

export interface JourneyTarget {
  readonly name: string;
}

/** What a journey needs from the world. */
export interface JourneyWorld<Target extends JourneyTarget> {
  /** The translated name of a place, if it has one. */
  localizedLocationName?(target: Target): string | null;
  worldTimeNow?(): number;
  setMouseLookEnabled(on: boolean): void;
  setFacing(yaw: number, pitch: number): void;
  entity?(): Entity | null;
  /** 1 to 100. */
  roll100?(): number;
  setDestinationName(name: string): void;
  showMessage(message: 'MsgAvoidSuccess' | 'MsgAvoidFail'): void;
  /** Real time in seconds, without pauses. */
  seconds(): number;
  start(target: Target): Autopilot;
  stopped?(): void;
}

export interface Autopilot {
  /** View direction in radians. */
  readonly yaw: number;
  readonly pitch: number;
}

/** Seconds without new encounters after avoiding one. */
export const AVOIDED_SECONDS = 15;
const AVERAGE_LUCK = 50;

/** Percent chance to avoid an encounter. */
export function avoidChance(luck: number, stealth: number, most: number): number {
  return Math.max(0, Math.min(most, Math.round(25 + stealth * 0.6 + (luck - AVERAGE_LUCK) / 2)));
}

export class TravelOptions<Target extends JourneyTarget> {
  destinationName = '';
  destinationSummary: Target | null = null;
  destinationCautious = false;
  beginTime = 0;
  estimateMinutes: number | null = null;
  autopilot: Autopilot | null = null;
  ignoreEncounters = false;
  ignoreEncountersTime = 0;

  constructor(
    private readonly world: JourneyWorld<Target>,
    public settings: { readonly maxAvoidChance: number },
  ) {}

  beginJourneyTo(target: Target, cautious = false, estimate?: number): void {
    const { world } = this;
    const name = world.localizedLocationName?.(target) || target.name;
    if (!name) throw new Error('TravelOptions: destination not found!');
    this.destinationName = name;
    world.setDestinationName(name);
    this.destinationSummary = target;
    this.destinationCautious = cautious;
    this.#travel(target);
    this.beginTime = world.worldTimeNow?.() ?? 0;
    this.estimateMinutes = Number.isFinite(estimate) && estimate! > 0 ? estimate! : null;
  }

  #travel(target: Target): void {
    this.world.setMouseLookEnabled(false);
    this.autopilot = this.world.start(target);
  }

  endJourney(): void {
    const { world, autopilot } = this;
    world.setMouseLookEnabled(true);
    if (!autopilot) return;
    world.setFacing(autopilot.yaw, autopilot.pitch);
    this.autopilot = null;
    world.stopped?.();
  }

  /** Tries to avoid an encounter, and continues the journey if that works. */
  tryAvoidEncounter(): boolean {
    const { world } = this;
    const entity = world.entity?.() ?? null;
    const luck = entity ? attributeOf(entity, 'luck') : AVERAGE_LUCK;
    const stealth = entity ? skillOf(entity, 'Stealth') : 0;
    if ((world.roll100?.() ?? 100) > avoidChance(luck, stealth, this.settings.maxAvoidChance)) {
      world.showMessage('MsgAvoidFail');
      return false;
    }
    this.ignoreEncounters = true;
    this.ignoreEncountersTime = Math.floor(world.seconds()) + AVOIDED_SECONDS;
    if (this.destinationSummary) this.#travel(this.destinationSummary);
    world.showMessage('MsgAvoidSuccess');
    return true;
  }

  /** Whether an encounter nearby ends the journey. */
  stopsForEncounters(): boolean {
    if (this.ignoreEncounters && this.world.seconds() > this.ignoreEncountersTime)
      this.ignoreEncounters = false;
    return !this.ignoreEncounters;
  }
}
