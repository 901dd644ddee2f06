/** A rowboat can be taken apart, carried over land, and put into the water again near another port. */

import type { ItemRecord } from '../../rules/items/item';
import { makeByName } from '../../rules/items/makeItem';
import { takeFromList } from '../../rules/items/stacks';
import { templateNamed } from '../../rules/items/templates';
import { readModSetting } from '../../systems/settings/modSettings';
import { t } from '../../text/textManager';
import { hudText } from '../../ui/notify';
import { closeAllWindows } from '../../ui/parts/windowStack';
import type { WorldRuntime } from '../worldRuntime';
import type { Boat } from './boat';
import type { Fleet } from './fleet';
import type { SeaPorts } from './harbour/seaPorts';
import { MOD } from './helm';

const PARTS = 'Boat Parts';
/** Metres from the player within which she is put into the water. */
const LAUNCHED_WITHIN = 40;

export class Packing {
  constructor(
    private readonly world: WorldRuntime,
    private readonly fleet: Fleet,
    private readonly ports: SeaPorts,
  ) {
    world.hooks.work.add('event', (item) => this.#useParts(item));
  }

  /** Whoever means to take things takes the boat itself; false for whoever only wants to go aboard. */
  take(boat: Boat): boolean {
    const { world, fleet } = this;
    if (!world.hooks.takesThings() || boat.hull !== fleet.smallest || boat.due !== null) return false;
    const why =
      boat === fleet.steered
        ? 'sea.pack.driving'
        : fleet.underfoot() === boat
          ? 'sea.pack.aboard'
          : Object.keys(boat.hold).length > 0 || boat.chest.length > 0
            ? 'sea.pack.loaded'
            : null;
    if (why) {
      hudText(t(why));
      return true;
    }
    fleet.remove(boat);
    world.player.items.push(makeByName(PARTS));
    hudText(t('sea.pack.done'));
    return true;
  }

  /** Null for anything else than a boat's parts. */
  #useParts(item: ItemRecord): string | null {
    const { world, fleet, ports } = this;
    if (item.templateIndex !== templateNamed(PARTS).index) return null;
    if (world.controller.mode !== 'exterior') return t('gear.noUse');
    closeAllWindows();
    const reach = readModSetting(MOD, 'Controls.PortLocationSearchRange', 2);
    const berth = ports.near(world.streamer.current, reach) && fleet.berth(fleet.smallest, LAUNCHED_WITHIN);
    const isLaunched = berth && takeFromList(world.player.items, item, 1) !== null;
    if (isLaunched) fleet.add(fleet.smallest, berth, null);
    const told = t(isLaunched ? 'sea.pack.launched' : 'sea.pack.noPort');
    hudText(told);
    return told;
  }
}
