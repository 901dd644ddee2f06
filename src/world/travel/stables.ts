/** Stables at inns and with carriage drivers, who also repair wagons. */

import { FACTION } from '../../core/codes/factions';
import { BUILDING } from '../../core/codes/places';
import { hasWagon } from '../../rules/items/carry';
import { upkeepOf, wagonState } from '../../rules/property/upkeep';
import { pay } from '../../rules/shops/services';
import type { StandingPerson } from '../../scenes/scene';
import { readSetting } from '../../systems/settings/settings';
import { t } from '../../text/textManager';
import type { TalkTopic } from '../../ui/talk/enhancedTalk';
import type { WorldRuntime } from '../worldRuntime';
import type { Riding } from './riding';

/**
 * Gold charged once, when the mount is handed over; fetching it costs nothing.
 */
const STABLE_PRICE = 4;
/** Gold per percent of wear. */
const REPAIR_PRICE = 1.5;

export function keepStables(world: WorldRuntime, riding: Riding): void {
  world.talk.topics.answer('stables', (person) => [
    ...(isInnkeeper(person) ? stableTopics(world, riding) : []),
    ...(person.factionId === FACTION.CarriageDrivers
      ? [...stableTopics(world, riding), ...repairTopics(world)]
      : []),
  ]);
}

/**
 * Being in a tavern is not enough: the person must work in this very building, so its guests offer
 * no stabling. Without a site the first comparison already fails.
 */
const isInnkeeper = ({ scene: { site }, who }: StandingPerson): boolean =>
  site?.building.data.buildingType === BUILDING.Tavern && who?.work === site.key;

/**
 * Offers fetching or leaving, never both. With nothing stabled and nothing that can be, the list
 * is empty.
 */
function stableTopics({ player }: WorldRuntime, riding: Riding): readonly TalkTopic[] {
  if (riding.stabled) {
    return [
      {
        label: t('stable.fetch'),
        answer: () => {
          riding.fetchFromStable();
          return t('stable.fetched');
        },
      },
    ];
  }
  if (!riding.canStable) return [];
  return [
    {
      label: t('stable.take'),
      answer: () => {
        // Payment comes before the handover, so a player who cannot pay keeps the mount.
        if (!pay(player, STABLE_PRICE)) return t('trade.refuse.tooPoor');
        riding.giveIntoStable();
        return t('stable.taken', { gold: STABLE_PRICE });
      },
    },
  ];
}

function repairTopics({ player, clock }: WorldRuntime): readonly TalkTopic[] {
  if (!hasWagon(player) || readSetting('World', 'WagonUpkeep') === 'off') return [];
  return [
    {
      label: t('stable.mend'),
      answer: () => {
        // Wear is read when the topic is chosen, not when the list is built, so the price fits the
        // wagon's state at that moment.
        const upkeep = upkeepOf(player, clock.ownMinutes);
        if (wagonState(upkeep) === 'sound') return t('stable.fine');
        // Rounds up to whole gold: a wear of 15 gives 22.5, so 23 gold.
        const gold = Math.ceil(upkeep.wear * REPAIR_PRICE);
        if (!pay(player, gold)) return t('trade.refuse.tooPoor');
        // Reset only once the gold is paid; a refusal above leaves the wear as it was.
        upkeep.wear = 0;
        return t('stable.mended', { gold });
      },
    },
  ];
}
