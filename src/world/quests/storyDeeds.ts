/**
 * Parts of the main quest that scripts cannot express: the dead king's voice in the streets of his city, the
 * crossing of the Crux, and the dust that gives him peace.
 */

import { SOUND } from '../../core/codes/sounds';
import type { QuestEngine } from '../../quests/machine/engine';
import type { QuestRef } from '../../quests/questHost';
import { QuestTables } from '../../quests/script/tables';
import { t } from '../../text/textManager';
import { hudText } from '../../ui/notify';
import type { Uses } from '../uses';
import { questSpots } from './questSpots';

const THE_CRUX = 'S0000016';
const THE_DUST = 'S0000022';
/** Metres from the far end of a dungeon within which the player has reached it. */
const REACHED_M = 8;
const THE_STORY = 'S0000999';
/** Hours between which he is heard, and game minutes between two calls. */
const [DARK, DAWN] = [21, 5];
const CALL_INTERVAL_MIN = 90;
const CALL_TEXTS = 4;

export class StoryDeeds {
  readonly #tables = new QuestTables();
  #called = Number.NEGATIVE_INFINITY;

  constructor(
    private readonly world: Uses<'body' | 'clock' | 'combat' | 'controller' | 'playAt'>,
    private readonly engine: QuestEngine,
  ) {}

  /** Once per game minute. */
  update(): void {
    this.#playKingsVoice();
    this.#crossCrux();
  }

  /** Outdoors in his city at night, until he has peace. */
  #playKingsVoice(): void {
    const { controller, clock, combat, body } = this.world;
    const isNight = clock.hour >= DARK || clock.hour < DAWN;
    const hasPeace = this.engine.flags.has(this.#tables.id('globalVars', 'LysandusSatisfied') ?? -1);
    const waits = Math.abs(clock.ownMinutes - this.#called) < CALL_INTERVAL_MIN;
    if (!isNight || hasPeace || waits || controller.mode !== 'exterior' || combat.inBattle()) return;
    if (!this.engine.running(THE_STORY) || !this.#isIn('CorvellineCity1')) return;
    this.#called = clock.ownMinutes;
    this.world.playAt(SOUND.NoiseEerieLoud, body.eye, 0.8);
    hudText(t(`quest.king.${Math.floor(this.engine.host.random() * CALL_TEXTS)}`));
  }

  /** Completes the crossing when the player reaches the far end. */
  #crossCrux(): void {
    if (!this.engine.running(THE_CRUX) || !this.#isIn('MantellanCrux')) return;
    if (this.#isAtFarEnd()) this.#done('FinishedMantellanCrux');
  }

  #isAtFarEnd(): boolean {
    const { inner } = this.world.controller;
    const goal = inner && questSpots(inner).at(-1)?.position;
    const [x, , z] = this.world.body.pos;
    return goal != null && Math.hypot(goal[0] - x, goal[2] - z) < REACHED_M;
  }

  /** Called when the player uses a quest item. Returns true if the main quest handled it. */
  used({ uid }: QuestRef): boolean {
    if (this.engine.getQuest(uid)?.definition.key !== THE_DUST || !this.#isIn('LysandusTomb1')) return false;
    if (this.#isAtFarEnd()) this.#done('LysandusSatisfied');
    else hudText(t('quest.dust.deeper'));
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
