/**
 * Starts the main quest early for beginners: after the first sleep at an inn, or within two days of the first
 * town. Players of higher levels wait as long as the script says.
 */

import { MINUTES_PER_DAY } from '../../../core/clock';
import { BUILDING, isTown } from '../../../core/codes/places';
import type { QuestEngine } from '../../../quests/machine/engine';
import type { Uses } from '../../uses';

const STORY = '_BRISIEN';
const LETTER = '_invitepc';
/** Greatest level of a beginner. */
const MAX_BEGINNER_LEVEL = 4;
/** Game minutes in one step that count as sleep. */
const SLEEP_STEP_MIN = 180;

export class FirstLetter {
  #seen = Number.POSITIVE_INFINITY;

  constructor(
    private readonly world: Uses<'controller' | 'player'>,
    private readonly engine: QuestEngine,
  ) {}

  /** Once per game minute. */
  update(): void {
    const { engine, world } = this;
    const { time } = engine;
    const hasSlept = time - this.#seen > SLEEP_STEP_MIN;
    this.#seen = time;
    if (world.player.level > MAX_BEGINNER_LEVEL || !isTown(engine.here.locationType)) return;
    const letter = engine.running(STORY)?.getClock(LETTER);
    if (!letter || letter.endsAt === null) return;
    const isInn = world.controller.scene.site?.building.data.buildingType === BUILDING.Tavern;
    if (isInn && hasSlept) letter.endsAt = time;
    else if (letter.endsAt > time + 2 * MINUTES_PER_DAY) {
      letter.endsAt = time + (1 + engine.host.random()) * MINUTES_PER_DAY;
    }
  }
}
