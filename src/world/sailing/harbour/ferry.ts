/** Rowing boats between the quay of a port and the player's ships that lie off it. */

import type { Vec3 } from '../../../core/units';
import { nameOfPlace } from '../../../land/places/placeNames';
import { hasDeed } from '../../../life/sea/hulls';
import { boardOrLeaveShip, type ShorePosition } from '../../../rules/property/ships';
import { t } from '../../../text/textManager';
import { hudText } from '../../../ui/notify';
import { isPort, onQuay } from '../../landings';
import type { WorldRuntime } from '../../worldRuntime';
import type { Boat } from '../boat';
import { hullName } from '../boatNames';
import type { Fleet } from '../fleet';

/** Metres from a quay within which they reach a ship. */
const REACH_M = 600;

interface Passage {
  readonly to: 'aboard' | 'ashore';
  readonly quay: Vec3;
  /** Name of the port. */
  readonly port: string;
}

export class HarbourFerry {
  /** Where the player stood ashore before they were rowed aboard. */
  #cameFrom: ShorePosition | null = null;

  constructor(
    private readonly world: WorldRuntime,
    private readonly fleet: Fleet,
    private readonly releaseHelm: () => void,
  ) {}

  /** Where the player can be rowed now: from the shore to this ship, or back. Null if no port is near. */
  passage(boat: Boat): Passage | null {
    const { world, fleet } = this;
    if (!hasDeed(boat.hull) || !fleet.isInScene(boat) || world.controller.mode !== 'exterior') return null;
    const isAboard = fleet.steered === boat || fleet.underfoot() === boat;
    const away = isAboard ? fleet.at(boat) : world.body.pos;
    for (const { plan } of world.towns()) {
      if (!isPort(plan.location)) continue;
      const { pixel, outside } = onQuay(world.data, plan.location.mapPixel);
      const corner = world.streamer.pixelTranslation(pixel.x, pixel.y);
      const quay: Vec3 = [corner[0] + outside[0], corner[1], corner[2] + outside[2]];
      const isNear = Math.hypot(quay[0] - away[0], quay[2] - away[2]) < REACH_M;
      if (isNear) return { to: isAboard ? 'ashore' : 'aboard', quay, port: nameOfPlace(plan.location) };
    }
    return null;
  }

  row(boat: Boat): void {
    const { world, fleet } = this;
    const passage = this.passage(boat);
    if (!passage) return;
    if (world.combat.inBattle()) {
      hudText(t('travel.enemies'));
      return;
    }
    world.mount.dismount();
    this.releaseHelm();
    const plan = boardOrLeaveShip(
      { mapPixel: fleet.pixelOf(boat), isAboard: passage.to === 'ashore' },
      { boardShipPosition: this.#cameFrom, position: this.#shorePosition() },
    );
    this.#cameFrom = plan?.boardShipPosition ?? null;
    if (passage.to === 'aboard') {
      fleet.climbAboard(boat);
      hudText(t('sea.goAboard', { name: hullName(boat.hull) }));
      return;
    }
    // Back in the port where they came aboard, the player returns to where they stood; elsewhere to the quay.
    const [x, , z] = (plan?.restore && this.#nearQuay(plan.restore, passage.quay)) ?? passage.quay;
    world.body.place(world.freeGround(x, z));
    hudText(t('sea.goAshore', { port: passage.port }));
  }

  #shorePosition(): ShorePosition {
    const { streamer, body } = this.world;
    const { x, y } = streamer.current;
    const corner = streamer.pixelTranslation(x, y);
    const [east, up, north] = body.pos;
    return { mapPixel: { x, y }, at: [east - corner[0], up - corner[1], north - corner[2]] };
  }

  /** Scene position of a place ashore; null if it is too far from this quay. */
  #nearQuay({ mapPixel, at }: ShorePosition, quay: Vec3): Vec3 | null {
    const [x, y, z] = this.world.streamer.pixelTranslation(mapPixel.x, mapPixel.y);
    const spot: Vec3 = [x + at[0], y + at[1], z + at[2]];
    return Math.hypot(spot[0] - quay[0], spot[2] - quay[2]) < REACH_M ? spot : null;
  }
}
