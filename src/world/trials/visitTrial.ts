/** Checks that everything quests place in the world can be found: starts each quest and visits its places. */

import type { Quest } from '../../quests/machine/quest';
import type { QuestSite } from '../../quests/questHost';
import { registerPresenter } from '../../ui/notify';
import type { WorldQuests } from '../quests/worldQuests';
import type { WorldRuntime } from '../worldRuntime';

const TIMEOUT_MS = 12_000;
const GIVER = { npc: 'trial', name: 'Orla Fenn', sex: 'female', faction: 0, site: null } as const;

interface Expected {
  readonly site: QuestSite;
  readonly what: string;
  isThere(): boolean;
}

function expectedOf(world: WorldRuntime, quests: WorldQuests, quest: Quest): readonly Expected[] {
  const siteAt = (place: string | null) => (place === null ? undefined : quest.getPlace(place)?.siteDetails);
  const isSeen = (name: string) => () =>
    [...world.controller.scene.stage.things].some((thing) => thing.name()?.includes(name));
  return [...quest.resources.values()].flatMap((resource): Expected[] => {
    const { symbol } = resource;
    if (resource.kind === 'Person' && !resource.hidden) {
      const site = resource.at === 'home' ? resource.home : siteAt(resource.at);
      // Some hide as soon as the player comes, to be replaced by a foe.
      const isThere = () => resource.hidden || isSeen(resource.name)();
      return site ? [{ site, what: `${symbol} ${resource.name}`, isThere }] : [];
    }
    if (resource.kind === 'Item' && resource.at?.startsWith('place ')) {
      const site = siteAt(resource.at.slice('place '.length));
      const { name } = resource.record;
      return site ? [{ site, what: `${symbol} ${name}`, isThere: isSeen(name) }] : [];
    }
    const site = resource.kind === 'Foe' && (resource.waiting ?? 0) > 0 ? siteAt(resource.at) : undefined;
    const isThere = () => quests.foes.living.some(({ quest }) => quest?.symbol === symbol);
    return site ? [{ site, what: symbol, isThere }] : [];
  });
}

/** Returns the number of things found, or throws an error that lists the missing ones. */
export async function visitTrial(
  world: WorldRuntime,
  quests: WorldQuests,
  keys: readonly string[],
): Promise<Readonly<Record<string, number>>> {
  const { engine } = quests;
  const town = world.townHere()?.plan.location;
  const missing: string[] = [];
  let found = 0;
  const stop = registerPresenter(({ answer }) => {
    setTimeout(() => answer(0));
    return true;
  });
  try {
    for (const key of keys) {
      // Each quest starts from the same town, so that its places are near it.
      if (town) await quests.moveTo(quests.sites.town(town), null);
      const quest = engine.setUp(key, GIVER);
      if (!quest) {
        missing.push(`${key} itself`);
        continue;
      }
      engine.startQuestImmediate(quest);
      for (const { site, what, isThere } of expectedOf(world, quests, quest)) {
        await quests.moveTo(site, null);
        const begun = performance.now();
        await world.until(() => isThere() || performance.now() - begun > TIMEOUT_MS);
        if (isThere()) found++;
        else missing.push(`${key} ${what} in ${site.buildingName || site.locationName}`);
      }
      engine.tearDown(quest, false);
    }
  } finally {
    stop();
  }
  if (missing.length > 0) throw new Error(`[trial] missing: ${missing.join('; ')}`);
  return { questThings: found };
}
