/** Foraging with tools in the wild, and making arrows. */

import { DUNGEON } from '../../core/codes/places';
import { seasonAt } from '../../land/weather/season';
import { fletchArrows } from '../../rules/crafts/fletching';
import { FORAGE_HOURS, findWith, forage, forageRefusal, forageTool } from '../../rules/crafts/foraging';
import { addItemToList } from '../../rules/items/stacks';
import { switches } from '../../rules/switches';
import { isActive, watchMod } from '../../systems/settings/modSettings';
import { t } from '../../text/textManager';
import { itemLabel } from '../../ui/inventory/itemWords';
import type { PlayerLife } from '../character/playerLife';
import { type Fights, isInTown } from '../fights/fights';
import { playTool } from '../handSounds';
import { isByWater } from '../openGround';
import type { WorldQuests } from '../quests/worldQuests';
import { isAfloat } from '../underfoot';
import type { WorldRuntime } from '../worldRuntime';
import { hoursRefusal } from './journeyTime';

/**
 * Work in a mine is judged as if at this hour, whatever the clock says.
 */
const NOON = 12;
/** What these tools gather themselves. Their quests only add rare finds. */
const GATHERED: Readonly<Record<string, string>> = {
  'Wood-Axe': 'wood',
  'Fishing-Net': 'fish',
  Basket: 'food',
};
/** Metres within which water is near enough for a net. */
const WATER_RANGE_M = 12;

/** Returns the unsubscribe function. */
export function goForaging(
  world: WorldRuntime,
  fights: Fights,
  life: PlayerLife,
  quests: WorldQuests,
): () => void {
  // Copies the state of the mod into the shared switch. It runs once at the start and is then
  // handed to watchMod, so the switch follows the setting.
  const sellSpades = () => {
    switches.spades = isActive('foraging');
  };
  sellSpades();
  // Answers the use of an item with a text, or with null if it is neither fletching nor foraging.
  // Fletching is tried first and so works even with the mod off.
  world.crafts.useTool.answer('foraging', (item) => {
    const { player, clock, controller } = world;
    const fletched = fletchArrows(item, player.items);
    if (fletched) return fletched.text;
    const tool = forageTool(item);
    if (!tool || !isActive('foraging')) return null;
    // Only the pick-axe can count a mine as its workplace; other tools in a dungeon fail the test
    // for open ground.
    const inMine =
      tool === 'Pick-Axe' && controller.dungeonLocation?.mapTableData.dungeonType === DUNGEON.Mine;
    // A net works from a deck, everything else needs land.
    const hasGround = tool === 'Fishing-Net' ? !world.body.isPlayerSwimming : !isAfloat(world);
    // The conditions that both the refusal and the finds are judged by. A mine counts as open
    // ground, while outdoors the tool also needs its footing.
    const site = {
      climate: world.climateHere(),
      winter: seasonAt(clock.worldMinutes) === 'winter',
      hour: inMine ? NOON : clock.hour,
      inTown: isInTown(world),
      inOpen: inMine || (controller.mode === 'exterior' && hasGround),
      foesNear: fights.enemiesNearby,
      byWater: isByWater(world, WATER_RANGE_M),
    };
    // The tool's own refusal comes first, and the general one about hours is asked for only if
    // there is none. Both return before any quest, sound or clock is touched.
    const refusal = forageRefusal(player, tool, site, quests.workFatigue(tool));
    const why = refusal === null ? hoursRefusal(world) : t(`forage.refuse.${refusal}`);
    if (why !== null) return why;
    // If a quest takes on the work, this branch returns without advancing the clock here. Tools
    // listed in GATHERED still look for their usual find; others only report that work was done.
    if (quests.startWork(tool)) {
      playTool(world, tool);
      const kind = GATHERED[tool];
      if (!kind) return t('forage.worked');
      const own = findWith(tool, site, Math.random);
      if (own) addItemToList(player.items, own);
      return own ? t('forage.found', { thing: itemLabel(own) }) : t(`forage.none.${kind}`);
    }
    const found = forage(player, tool, site, Math.random);
    playTool(world, tool);
    // The clock moves before the player's life catches up, so that the hours of work are counted.
    clock.advance(FORAGE_HOURS * 60);
    life.catchUp();
    return found ? t('forage.found', { thing: itemLabel(found) }) : t('forage.nothing');
  });
  return watchMod('foraging', sellSpades);
}
