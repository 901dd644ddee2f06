/** What the great story waits for and no script can tell: that the Crux was crossed, and that the dead king has his dust. */

import type { QuestEngine } from '../../quests/machine/engine';
import type { QuestRef } from '../../quests/questHost';
import { QuestTables } from '../../quests/script/tables';
import type { WorldRuntime } from '../worldRuntime';

const THE_CRUX = 'S0000016';
const THE_DUST = 'S0000022';
/** Metres from the last hall's middle at which one has reached it. */
const REACHED = 8;

export class StoryDeeds {
  readonly #tables = new QuestTables();

  constructor(
    private readonly world: WorldRuntime,
    private readonly engine: QuestEngine,
  ) {}

  /** Once a game minute: whether the player has reached the far end of the Crux. */
  look(): void {
    const { inner } = this.world.controller;
    if (!inner || !this.engine.running(THE_CRUX) || !this.#isIn('MantellanCrux')) return;
    const goal = [...inner.markers()].findLast(({ what }) => what.kind === 'quest')?.position;
    const [x, , z] = this.world.body.pos;
    if (goal && Math.hypot(goal[0] - x, goal[2] - z) < REACHED) this.#done('FinishedMantellanCrux');
  }

  /** The player used a thing of a quest; true when that was a deed of the story. */
  used({ uid }: QuestRef): boolean {
    if (this.engine.getQuest(uid)?.definition.key !== THE_DUST || !this.#isIn('LysandusTomb1')) return false;
    this.#done('LysandusSatisfied');
    return true;
  }

  #isIn(place: string): boolean {
    const numbers = this.#tables.row('places', place) ?? [];
    const { location } = this.world.controller.scene;
    return location !== null && Math.abs((numbers[0] ?? 0) - location.mapTableData.locationId) <= 1;
  }

  #done(flag: string): void {
    const id = this.#tables.id('globalVars', flag);
    if (id !== undefined) this.engine.raiseFlag(id);
  }
}
