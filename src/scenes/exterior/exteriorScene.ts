/** The open land: streets, hills and shores. What stands in it comes and goes with the player's way. */

import type { LocationRecord, Marker } from '../../assets/records';
import type { Vec3 } from '../../core/units';
import type { Surroundings } from '../../render/types';
import type { Scene } from '../scene';
import type { Stage } from '../stage';
import type { Found } from '../stagedGroup';
import type { TownStage } from './townStage';

export interface LandAround {
  /** The place on the player's map pixel. */
  location(): LocationRecord | null;
  towns(): Iterable<TownStage>;
  /** Scene height of the sea. */
  seaLevel(): number;
}

export class ExteriorScene implements Scene {
  readonly mode = 'exterior';
  readonly site = null;
  readonly surroundings: Surroundings = { kind: 'outdoors' };

  constructor(
    readonly stage: Stage,
    private readonly land: LandAround,
  ) {}

  get location(): LocationRecord | null {
    return this.land.location();
  }

  waterAt(): number {
    return this.land.seaLevel();
  }

  *markers(): Iterable<Found<Marker>> {
    for (const town of this.land.towns()) for (const group of town.groups) yield* group.each('markers');
  }

  update(seconds: number): void {
    for (const town of this.land.towns()) town.update(seconds);
  }

  draw(eye: Vec3): void {
    for (const town of this.land.towns()) town.draw(eye);
    this.stage.creatures.showFigures();
  }
}
