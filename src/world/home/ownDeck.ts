/** The deck of the player's boat as a place to furnish. It turns with her and moves with the waves. */

import type { Scene } from '../../scenes/scene';
import type { Boat } from '../sailing/boat';
import { hullName } from '../sailing/boatNames';
import { BOAT_KEY } from '../sailing/boatView';
import type { Fleet } from '../sailing/fleet';
import type { OwnGround } from './ownPlace';

export const deckOf = (boat: Boat, fleet: Fleet, scene: Scene): OwnGround => ({
  house: boat.deck,
  scene,
  name: hullName(boat.hull),
  site: null,
  yard: null,
  deck: {
    boat,
    rises: () => boat.heave - boat.sunk,
    show: (pieces) => fleet.furnish(boat, pieces),
    setStill: (still) => {
      fleet.arranged = still ? boat : null;
    },
  },
  prefix: `${BOAT_KEY}${boat.uid}/`,
  frame: () => ({ position: fleet.at(boat), yaw: boat.motion.yaw }),
});
