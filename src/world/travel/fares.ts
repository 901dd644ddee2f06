/** Paid journeys with carriages and ships: a list of destinations with prices. */

import type { MapPixel } from '../../core/units';
import { pay } from '../../rules/shops/services';
import type { WorldData } from '../../scenes/worldData';
import { t } from '../../text/textManager';
import { hudText } from '../../ui/notify';
import { showServices } from '../../ui/trade/serviceList';
import type { PlayerLife } from '../character/playerLife';
import type { Landing } from '../landings';
import type { Uses } from '../uses';
import { arrivalText, hoursRefusal, passJourney } from './journeyTime';
import { luggageText } from './luggage';

/**
 * One destination in the list. The price is in gold; the minutes are game minutes and serve the
 * note, the arrival text and the journey itself alike.
 */
export interface Way {
  readonly name: string;
  readonly region: string;
  readonly pixel: MapPixel;
  readonly price: number;
  readonly minutes: number;
}

/** Shows the destinations. Paying moves the player to the landing that `getOff` returns. */
export function offerWays(
  world: Uses<
    | 'clock'
    | 'combat'
    | 'data'
    | 'doors'
    | 'journeys'
    | 'minutes'
    | 'mount'
    | 'moveTo'
    | 'player'
    | 'sharesLand'
  >,
  life: PlayerLife,
  title: string,
  ways: readonly Way[],
  getOff: (data: WorldData, pixel: MapPixel) => Landing,
): void {
  const { player } = world;
  // Runs once the fare is paid. Time passes first, so the landing is worked out and the player
  // moved at the hour of arrival; the name appears only after the move has finished.
  const go = async ({ name, pixel, minutes }: Way): Promise<void> => {
    passJourney(world, life, minutes, { rests: true, atInns: true });
    await world.moveTo(getOff(world.data, pixel));
    hudText(name);
  };
  showServices({
    title,
    nothing: t('fares.nowhere'),
    about: luggageText(world, null),
    // A function, so that the list can read the purse afresh after a fare is taken.
    gold: () => player.gold,
    services: () =>
      ways.map((way) => ({
        label: way.name,
        note: [
          t('fares.note', { region: way.region, hours: Math.ceil(way.minutes / 60) }),
          arrivalText(world, way.minutes, true),
        ].join(' · '),
        price: way.price,
        leaves: true,
        // The refusal is asked for before paying, so a refused journey costs nothing. The journey
        // is not awaited: buy returns while it is still under way.
        buy: () => {
          const refusal = hoursRefusal(world);
          if (refusal !== null) hudText(refusal);
          else if (pay(player, way.price)) void go(way);
          return null;
        },
      })),
  });
}
