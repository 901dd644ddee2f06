/** Takes the player to a person or foe of the story, for pictures of their room. */

import type { Vec3 } from '../../core/units';
import { individualOf } from '../../quests/individuals';
import type { QuestSite } from '../../quests/questHost';
import type { Creature } from '../../scenes/people/creatures';
import { registerPresenter } from '../../ui/notify';
import { attachMessageBoxes } from '../../ui/parts/messageBox';
import type { WorldQuests } from '../quests/worldQuests';
import type { WorldRuntime } from '../worldRuntime';
import { GIVER } from './trialGiver';

/**
 * Finds where a person or foe should be, moves the player there, waits for their creature to
 * appear and places the player in front of it, face to face. The place comes either from the known
 * individuals or from a quest that is started for this. While it runs, a presenter answers the
 * message boxes by itself, and the normal boxes are attached again at the end, also after an
 * error.
 */
const TIMEOUT_MS = 20_000;
/** Metres from the person. */
const AWAY_M = 3.1;
const READ_MS = 500;
const FURNISHED_MS = 1000;

const pause = (ms: number) => new Promise((done) => setTimeout(done, ms));

interface Wanted {
  readonly name: string;
  readonly site: QuestSite | null | undefined;
}

/** Starts a quest. The person or foe is where a line of its script puts them. */
async function ofQuest({ engine }: WorldQuests, key: string, symbol: string): Promise<Wanted | null> {
  const quest = engine.setUp(key, GIVER);
  if (!quest) return null;
  engine.startQuestImmediate(quest);
  await pause(READ_MS);
  const foe = quest.getFoe(symbol);
  // The empty name marks a foe: the search in the scene then goes by the quest symbol alone.
  if (foe) return { name: '', site: quest.getPlace(foe.at ?? '')?.siteDetails };
  const person = quest.getPerson(symbol);
  if (!person) return null;
  const lines = [...quest.tasks.values()].flatMap(({ work }) => work);
  const line = lines.find(({ typeName, fields }) => typeName === 'PlaceNpc' && fields['person'] === symbol);
  // Writes the place from the script line into the person and shows them, without waiting for the
  // quest to run that line. Without such a line, the place they already have or their home is
  // used.
  if (line) Object.assign(person, { at: String(line.fields['place']), hidden: false });
  return { name: person.name, site: quest.getPlace(person.at ?? '')?.siteDetails ?? person.home };
}

/** `who` is the id of a known person, or a quest and its symbol: `S0000010:_agent`. */
export async function sceneTrial(
  world: WorldRuntime,
  quests: WorldQuests,
  who: string,
): Promise<Record<string, number>> {
  const [key = '', symbol] = who.split(':');
  // Closes what the quest says at its start.
  registerPresenter(({ answer }) => {
    // Deferred, so that the answer comes only after this presenter has returned.
    setTimeout(() => answer(0));
    return true;
  });
  try {
    const known = individualOf(Number(key)) && quests.engine.host.findIndividual(Number(key));
    // `S0000010:_agent` has a symbol and goes through the quest, while a plain `303` has none and
    // uses the known individual.
    const wanted = symbol ? await ofQuest(quests, key, symbol) : known;
    if (!wanted?.site) throw new Error(`[trial] ${who} has no place`);
    await quests.moveTo(wanted.site, null);
    const find = (): Creature | undefined => {
      const { things, creatures } = world.controller.scene.stage;
      const foe = quests.foes.living.find(({ quest }) => quest?.symbol === symbol);
      if (foe || !wanted.name) return foe;
      const person = [...things].find(
        (thing) => thing.kind === 'person' && thing.name()?.startsWith(wanted.name),
      );
      // Without a matching person the distance becomes infinite, so no creature fits.
      const [x, , z] = person?.position ?? [Infinity, 0, 0];
      return creatures.all.find(({ feet }) => Math.hypot(feet[0] - x, feet[2] - z) < 0.5);
    };
    const begun = performance.now();
    // The wait also ends after the timeout, so the search is repeated below to tell the two cases
    // apart.
    await world.until(() => find() !== undefined || performance.now() - begun > TIMEOUT_MS);
    const found = find();
    if (!found) throw new Error(`[trial] ${who} is not in ${wanted.site.locationName}`);
    await pause(FURNISHED_MS);
    const {
      feet: [x, y, z],
      yaw,
    } = found;
    const ahead: Vec3 = [Math.sin(yaw), 0, Math.cos(yaw)];
    const { collider } = world.controller.scene.stage;
    // Keeps half a metre from a wall in front of the person: one at 2 m gives 1.5 m, and a free
    // view gives 3.1 m.
    const away = Math.min(AWAY_M, collider.raycast([x, y + 1.5, z], ahead, AWAY_M + 0.5) - 0.5);
    world.body.place([x + ahead[0] * away, y, z + ahead[2] * away]);
    // Half a turn from the person's own direction, so the player looks back at them.
    world.control.face(yaw + Math.PI);
    return { metresAway: away };
  } finally {
    attachMessageBoxes();
  }
}
