/** The player's horse and wagon, with their speed and sounds. */

import { answeredBy } from '../../core/query';

/** World units and yaw. */
interface Place {
  readonly x: number;
  readonly z: number;
  readonly yaw: number;
}

/** Where horse and wagon wait for the player. Null if they are not in the scene. */
export interface ParkedTeam {
  readonly horse: Place | null;
  readonly wagon: Place | null;
}

export class Mount {
  /** Whether the player sits on a horse, or behind one. */
  readonly rides = answeredBy<[], boolean>()('riding');
  /** Whether a wagon is behind the horse that the player rides. */
  readonly drives = answeredBy<[], boolean>()('riding');
  readonly parked = answeredBy<[], ParkedTeam>()('riding');
  /** Whether the player's horse and wagon are with them, also aboard a ship. False for those parked elsewhere. */
  readonly isWith = answeredBy<[], { readonly horse: boolean; readonly wagon: boolean }>()('riding');
  /** The player gets out of the saddle, if they sit in one. */
  readonly dismount = answeredBy<[], void>()('riding');
  /** Speed relative to a player on foot. */
  readonly pace = answeredBy<[], number>()('riding');
  /** The same for long journeys over land, with a horse that comes along. */
  readonly journeyPace = answeredBy<[], number>()('riding');
  /** A long journey of these minutes begins: what comes along is fed, and wears. */
  readonly travelled = answeredBy<[minutes: number], void>()('riding');
  /** Whether footsteps and hooves are audible. */
  readonly stepsHeard = answeredBy<[], boolean>()('journey');
}
