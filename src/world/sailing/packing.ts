/** A rowboat can be taken apart, carried, and launched again near a port or in a flooded dungeon. */

import type { ItemRecord } from '../../rules/items/item';
import { makeByName } from '../../rules/items/makeItem';
import { receive, takeOut } from '../../rules/items/pack';
import { templateOf } from '../../rules/items/templates';
import { isActive, readModSetting } from '../../systems/settings/modSettings';
import { t } from '../../text/textManager';
import { hudText } from '../../ui/notify';
import { closeAllWindows } from '../../ui/parts/windowStack';
import type { Uses } from '../uses';
import { findBerth } from './berths';
import type { Boat } from './boat';
import type { Fleet } from './fleet';
import type { SeaPorts } from './harbour/seaPorts';
import { MOD } from './seaMod';

export const PARTS = 'Boat Parts';
/** Heaviest hull, in kilograms, that the player can carry. */
const MAX_PORTABLE_WEIGHT = 30;
/** Search radius and step in metres for a launch, outside and in dungeons. */
const [SEARCH_OUTSIDE, SEARCH_INSIDE] = [
  [40, 1.5],
  [9, 0.6],
] as const;

const hasCargo = ({ hold }: Boat): boolean => Object.keys(hold).length > 0;

export class Packing {
  constructor(
    private readonly world: Uses<'controller' | 'crafts' | 'player' | 'streamer'>,
    private readonly fleet: Fleet,
    private readonly ports: SeaPorts,
  ) {
    world.crafts.useTool.answer('boat', (item) => this.useBoatItem(item));
    world.controller.left.on(() => this.#leave());
  }

  /**
   * When the player leaves a dungeon, their boats there are packed. A boat stays if a setting says so or if
   * she has cargo.
   */
  #leave(): void {
    const { fleet } = this;
    const { rooms } = fleet.waters;
    if (rooms === '') return;
    const stay = !isActive(MOD) || readModSetting(MOD, 'Compatibility.PersistentDungeonBoats', false);
    for (const boat of fleet.boats.filter(({ within }) => within === rooms)) {
      fleet.removeFromScene(boat);
      if (stay || boat.hull.weight > MAX_PORTABLE_WEIGHT) continue;
      if (hasCargo(boat)) hudText(t('sea.pack.stays'));
      else this.#takeApart(boat);
    }
  }

  /** The parts are made first: if that fails, the boat still exists. */
  #takeApart(boat: Boat): void {
    const parts = makeByName(PARTS);
    this.fleet.remove(boat);
    receive(this.world.player, parts);
    hudText(t('sea.pack.done'));
  }

  /** Takes a boat apart into the player's items. Does nothing for larger boats and hired ones. */
  pack(boat: Boat): void {
    const { fleet } = this;
    if (boat.hull.weight > MAX_PORTABLE_WEIGHT || boat.due !== null) return;
    const why =
      boat === fleet.steered
        ? 'sea.pack.driving'
        : fleet.underfoot() === boat || fleet.passengersAboard(boat) > 0
          ? 'sea.pack.aboard'
          : hasCargo(boat) || boat.chest.length + boat.deck.pieces.length > 0
            ? 'sea.pack.loaded'
            : null;
    if (why) {
      hudText(t(why));
      return;
    }
    this.#takeApart(boat);
  }

  /** Launches a boat from her parts. Returns the message, or null if the item is something else. */
  useBoatItem(item: ItemRecord): string | null {
    const { world, fleet, ports } = this;
    if (templateOf(item.templateIndex)?.name !== PARTS) return null;
    if (!isActive(MOD)) return t('gear.noUse');
    const isInside = world.controller.mode !== 'exterior';
    // In dungeons a boat needs no port, only deep enough water.
    if (isInside && fleet.waters.level() === null) return t('gear.noUse');
    closeAllWindows();
    const reach = readModSetting(MOD, 'Controls.PortLocationSearchRange', 2);
    const isPlace = isInside || ports.near(world.streamer.current, reach) !== null;
    const [within, step] = isInside ? SEARCH_INSIDE : SEARCH_OUTSIDE;
    const berth = isPlace && findBerth(fleet, fleet.smallest, within, step);
    const { refusal } = fleet;
    const isLaunched = !refusal && berth && takeOut(world.player, item, 1) !== null;
    if (isLaunched) fleet.add(fleet.smallest, berth, null);
    return refusal ?? t(isLaunched ? 'sea.pack.launched' : isPlace ? 'sea.noWater' : 'sea.pack.noPort');
  }
}
