/** Takes the player to a person of the story, for pictures of their room. */

import type { Vec3 } from '../../core/units';
import { individualOf } from '../../quests/individuals';
import type { PersonResource } from '../../quests/machine/resources';
import type { QuestSite } from '../../quests/questHost';
import { registerPresenter } from '../../ui/notify';
import { attachMessageBoxes } from '../../ui/parts/messageBox';
import type { WorldQuests } from '../quests/worldQuests';
import type { WorldRuntime } from '../worldRuntime';

const TIMEOUT_MS = 20_000;
const GIVER = { npc: 'trial', name: 'Orla Fenn', sex: 'female', faction: 0, site: null } as const;
/** Metres from the person, and seconds until their furniture has loaded. */
const [AWAY_M, FURNISHED_S] = [3.1, 1];

interface Wanted {
  readonly name: string;
  readonly site: QuestSite;
}

/** A person of a quest, at the place where a line of its script puts them. */
function personOf({ engine }: WorldQuests, key: string, symbol: string): Wanted | null {
  const quest = engine.setUp(key, GIVER);
  const person: PersonResource | undefined = quest?.getPerson(symbol);
  if (!quest || !person) return null;
  engine.startQuestImmediate(quest);
  const lines = [...quest.tasks.values()].flatMap(({ work }) => work);
  const line = lines.find(({ typeName, fields }) => typeName === 'PlaceNpc' && fields['person'] === symbol);
  if (line) Object.assign(person, { at: String(line.fields['place']), hidden: false });
  const site = quest.getPlace(person.at ?? '')?.siteDetails ?? person.home;
  return site && { name: person.name, site };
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
    setTimeout(() => answer(0));
    return true;
  });
  try {
    const known = individualOf(Number(key)) && quests.engine.host.findIndividual(Number(key));
    const wanted = symbol
      ? personOf(quests, key, symbol)
      : known?.site && { name: known.name, site: known.site };
    if (!wanted) throw new Error(`[trial] ${who} has no place`);
    await quests.moveTo(wanted.site, null);
    const begun = performance.now();
    const creatures = () => world.controller.scene.stage.creatures.all;
    const person = () =>
      [...world.controller.scene.stage.things].find(
        (thing) => thing.kind === 'person' && thing.name()?.startsWith(wanted.name),
      );
    const body = () => {
      const [x, , z] = person()?.position ?? [Infinity, 0, 0];
      return creatures().find(({ feet }) => Math.hypot(feet[0] - x, feet[2] - z) < 0.5);
    };
    await world.until(() => body() !== undefined || performance.now() - begun > TIMEOUT_MS);
    const found = body();
    if (!found) throw new Error(`[trial] ${wanted.name} is not in ${wanted.site.locationName}`);
    await new Promise((done) => setTimeout(done, FURNISHED_S * 1000));
    const { collider } = world.controller.scene.stage;
    const {
      feet: [x, y, z],
      yaw,
    } = found;
    const ahead: Vec3 = [Math.sin(yaw), 0, Math.cos(yaw)];
    const away = Math.min(AWAY_M, collider.raycast([x, y + 1.5, z], ahead, AWAY_M + 0.5) - 0.5);
    world.body.place([x + ahead[0] * away, y, z + ahead[2] * away]);
    world.control.face(yaw + Math.PI);
    return { metresAway: away };
  } finally {
    attachMessageBoxes();
  }
}
