/** Seafarers in harbours sell boats, and lend them for a day. */

import { MINUTES_PER_DAY } from '../../core/clock';
import { FACTION } from '../../core/codes/factions';
import { lookOfPicture } from '../../core/codes/people';
import type { MapPixel } from '../../core/units';
import { takeAnotherHand } from '../../life/sea/crew';
import { HULLS, type Hull } from '../../life/sea/hulls';
import { NO_SHIP, SHIPS } from '../../rules/property/ships';
import { pay } from '../../rules/shops/services';
import { modEnabled } from '../../systems/settings/modSettings';
import { t } from '../../text/textManager';
import { hudText } from '../../ui/notify';
import type { TalkTopic } from '../../ui/talk/enhancedTalk';
import { type Service, showServices } from '../../ui/trade/serviceList';
import type { Holdings } from '../towns/holdings';
import type { WorldRuntime } from '../worldRuntime';
import { type Boat, type Fleet, hullName } from './fleet';
import { MOD } from './helm';

/** Metres from the buyer within which a boat finds a place. */
const BERTHS = 110;
/** Gold for a hand and the mates who come along. */
const HAND_PRICE = 150;
/** A ship of a bank's lies out in the roads, where she has room; one looks for that in wider steps. */
const [BANK_BERTHS, BERTH_STEP] = [260, 7];

export function sellBoats(world: WorldRuntime, fleet: Fleet): void {
  world.hooks.talkTopics.push(({ factionId, flat }): readonly TalkTopic[] => {
    // Those on the quay sell as well as those aboard.
    const isSailor =
      factionId === FACTION.Seafarers || lookOfPicture(flat.archive, flat.record)?.startsWith('sailor');
    if (!isSailor || !modEnabled(MOD)) return [];
    const answer = () => {
      showServices({
        title: t('sea.boats.title'),
        nothing: t('sea.boats.nothing'),
        gold: () => world.player.gold,
        services: () => [
          ...HULLS.flatMap((hull) => offersOf(world, fleet, hull)),
          ...fleet.boats.flatMap((boat) => handsFor(world, fleet, boat)),
        ],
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

/** Sailors who look for a berth, for a ship that lies in this harbour. */
function handsFor(world: WorldRuntime, fleet: Fleet, boat: Boat): readonly Service[] {
  const answer = takeAnotherHand(boat.hull.crew, boat.hands, boat.crew);
  if (!answer.ok || fleet.distanceTo(boat) > BANK_BERTHS) return [];
  const { crew } = answer;
  return [
    {
      label: t('sea.hands', { boat: hullName(boat.hull) }),
      note: t('sea.hands.note', { aboard: boat.crew, most: boat.hull.crew }),
      price: HAND_PRICE,
      buy: () => {
        if (!pay(world.player, HAND_PRICE)) return null;
        boat.crew = crew;
        boat.hands++;
        return t('sea.hands.done');
      },
    },
  ];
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

function isPort({ data: { maps } }: WorldRuntime, { x, y }: MapPixel): boolean {
  const found = maps.locationAt(x, y);
  const location = found && maps.getLocation(found.region, found.location);
  return location?.exterior.exteriorData.port ?? false;
}

/** Visits to harbours without room: one looks again at the next. */
const fullHarbours = new WeakSet<MapPixel>();

/**
 * A ship that a bank sold lies in its harbour from the first visit on, and is sailed from there. The bank's books say
 * whose she is; when she is sold back, she goes.
 */
export function keepBankShip(world: WorldRuntime, fleet: Fleet, { ship }: Holdings): void {
  const name = SHIPS[ship.kind]?.name;
  const own = fleet.boats.find(({ banked }) => banked);
  if (own) {
    // Her harbour is wherever she was last brought into one.
    const pixel = fleet.pixelOf(own);
    if (isPort(world, pixel)) ship.mapPixel = pixel;
  }
  const isInUse = own && (own === fleet.steered || own === fleet.underfoot());
  if (own && !isInUse && (ship.kind === NO_SHIP || own.hull.name !== name)) fleet.remove(own);
  if (own || ship.kind === NO_SHIP || !ship.mapPixel || world.controller.mode !== 'exterior') return;
  const { current, here } = world.streamer;
  const { x, y } = ship.mapPixel;
  if (x !== current.x || y !== current.y || !here?.town?.isWhole || fullHarbours.has(current)) return;
  const hull = HULLS.find((one) => one.name === name);
  const berth = hull && fleet.berth(hull, BANK_BERTHS, BERTH_STEP);
  if (berth) fleet.add(hull, berth, null, true);
  else fullHarbours.add(current);
}
