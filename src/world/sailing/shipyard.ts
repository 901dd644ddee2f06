/** Seafarers in harbours sell boats, and lend them for a day. */

import { MINUTES_PER_DAY } from '../../core/clock';
import { FACTION } from '../../core/codes/factions';
import { HULLS, type Hull } from '../../life/sea/hulls';
import { pay } from '../../rules/shops/services';
import { modEnabled } from '../../systems/settings/modSettings';
import { t } from '../../text/textManager';
import { hudText } from '../../ui/notify';
import type { TalkTopic } from '../../ui/talk/enhancedTalk';
import { type Service, showServices } from '../../ui/trade/serviceList';
import type { WorldRuntime } from '../worldRuntime';
import { type Boat, type Fleet, hullName } from './fleet';
import { MOD } from './helm';

/** Metres from the buyer within which a boat finds a place. */
const BERTHS = 110;

export function sellBoats(world: WorldRuntime, fleet: Fleet): void {
  world.hooks.talkTopics.push(({ factionId }): readonly TalkTopic[] => {
    if (factionId !== FACTION.Seafarers || !modEnabled(MOD)) return [];
    const answer = () => {
      showServices({
        title: t('sea.boats.title'),
        nothing: t('sea.boats.nothing'),
        gold: () => world.player.gold,
        services: () => HULLS.flatMap((hull) => offersOf(world, fleet, hull)),
      });
      return null;
    };
    return [{ label: t('sea.boats'), answer }];
  });
}

function offersOf(world: WorldRuntime, fleet: Fleet, hull: Hull): readonly Service[] {
  const boat = hullName(hull);
  const sell = (price: number, due: number | null) => () => {
    const berth = fleet.berth(hull, BERTHS);
    if (!berth) hudText(t('sea.noWater'));
    else if (pay(world.player, price)) {
      fleet.add(hull, berth, due);
      hudText(t('sea.bought', { boat }));
    }
    return null;
  };
  const offers: Service[] = [];
  if (hull.hire !== null) {
    const due = world.clock.minutes + MINUTES_PER_DAY;
    const label = t('sea.hire', { boat });
    offers.push({
      label,
      note: t('sea.hire.note'),
      price: hull.hire,
      leaves: true,
      buy: sell(hull.hire, due),
    });
  }
  if (hull.price !== null) {
    const note = t('sea.buy.note', { length: Math.round(hull.length), weight: hull.capacity });
    offers.push({
      label: t('sea.buy', { boat }),
      note,
      price: hull.price,
      leaves: true,
      buy: sell(hull.price, null),
    });
  }
  return offers;
}

/** Owners come for what was lent, as soon as nobody is aboard. */
export function returnHired(world: WorldRuntime, fleet: Fleet): void {
  const isOver = (boat: Boat) => boat.due !== null && world.clock.minutes > boat.due;
  for (const boat of fleet.boats.filter(isOver)) {
    if (boat === fleet.steered || boat === fleet.underfoot()) continue;
    fleet.remove(boat);
    hudText(t('sea.returned', { boat: hullName(boat.hull) }));
  }
}
