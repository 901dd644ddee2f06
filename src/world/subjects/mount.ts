/** The player's horse and wagon, with their speed and sounds. */

import { answeredBy } from '../../core/query';

export class Mount {
  /** Whether the player sits on a horse, or behind one. */
  readonly rides = answeredBy<[], boolean>()('riding');
  /** Whether a wagon is behind the horse that the player rides. */
  readonly drives = answeredBy<[], boolean>()('riding');
  /** The player gets out of the saddle, if they sit in one. */
  readonly dismount = answeredBy<[], void>()('riding');
  /** Speed relative to a player on foot. */
  readonly pace = answeredBy<[], number>()('riding');
  /** The same for long journeys over land, with a horse that comes along. */
  readonly journeyPace = answeredBy<[], number>()('riding');
  /** Whether footsteps and hooves are audible. */
  readonly stepsHeard = answeredBy<[], boolean>()('journey');
}
