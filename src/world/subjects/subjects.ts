/**
 * Questions and events between features, grouped by subject. Each subject is a member of the world:
 * `world.doors`.
 */

import { Boards } from './boards';
import { Combat } from './combat';
import { Crafts } from './crafts';
import { Doors } from './doors';
import { Events } from './events';
import { Hands } from './hands';
import { Homes } from './homes';
import { HudFacts } from './hud';
import { Journeys } from './journeys';
import { Loot } from './loot';
import { Mount } from './mount';
import { ALONE, type Others } from './others';
import { Quests } from './quests';
import { Sea } from './sea';
import { Talk } from './talk';

export class Subjects {
  readonly doors = new Doors();
  readonly homes = new Homes();
  readonly talk = new Talk();
  readonly boards = new Boards();
  readonly combat = new Combat();
  readonly loot = new Loot();
  readonly events = new Events();
  readonly journeys = new Journeys();
  readonly mount = new Mount();
  readonly sea = new Sea();
  readonly hands = new Hands(this.sea);
  readonly crafts = new Crafts();
  readonly quests = new Quests();
  readonly hud = new HudFacts();

  /** Replaced once by the online game, so do not store it. */
  others: Others = ALONE;

  // Must be the last field: it lists those above, and none of the subclass.
  readonly #all: readonly [string, object][] = Object.entries(this);

  /** Throws if a required answer is missing. Called once all features exist. */
  checkAnswers(): void {
    const open = this.#all.flatMap(([subject, questions]) =>
      Object.entries(questions)
        .filter(([, question]) => question?.isAnswered === false)
        .map(([name]) => `${subject}.${name}`),
    );
    if (open.length > 0) throw new Error(`[query] not answered: ${open.join(', ')}`);
  }
}
