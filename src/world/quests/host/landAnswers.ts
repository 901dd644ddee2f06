/** Answers the quest engine's questions about places, people, names and factions. */

import { QuestAudioSource } from '../../../audio/audio';
import { pick, type RandomSource, seededRandom } from '../../../core/random';
import { type Direction, directionOf } from '../../../core/units';
import { nameOfRegion } from '../../../land/places/placeNames';
import { orderOf } from '../../../life/towns/orderHalls';
import { peopleOf } from '../../../life/towns/resident';
import { individualOf, npcOfIndividual } from '../../../quests/individuals';
import type { QuestHost, QuestSite } from '../../../quests/questHost';
import { drawName } from '../../../rules/character/names';
import { FACTIONS, factionOf } from '../../../rules/guilds/factions';
import { changeLegalReputation } from '../../../rules/law/law';
import { clanOf, liveVampirism } from '../../../rules/magic/vampirism';
import { t } from '../../../text/textManager';
import { dateText } from '../../../ui/journal/dates';
import { canBeMet } from '../../inReach';
import { factionHere, peopleHere } from '../../towns/peopleHere';
import type { Uses } from '../../uses';
import type { WorldRuntime } from '../../worldRuntime';
import { groundOf } from '../questMarks';
import type { QuestSites } from '../questSites';

const OATHS = 6;
const JOKES = 6;
/** Kinds of factions, in the order of their numbers in the quest table. */
const KINDS = [
  'daedra',
  'god',
  'group',
  'service',
  'person',
  'court',
  'clan',
  'region',
  'coven',
  'temple',
  'order',
];

/**
 * Builds the part of the quest host that deals with the land. Places are left to `sites`, and the
 * rest is read from the world at the time of each question, so the answers follow the player
 * around. Draws go through `random`, which lets a caller make them repeatable.
 */
export function landAnswers(world: WorldRuntime, sites: QuestSites, random: RandomSource) {
  const { maps } = world.data;
  const { knownPlaces } = world.quests;
  const voice = new QuestAudioSource();
  // The people of a quest site's climate, or of the player's current map pixel if no home is
  // given.
  const people = (home?: QuestSite) => {
    const { x, y } = home ? maps.pixelOf(home.mapId) : world.streamer.current;
    return peopleOf(maps.getClimateIndex(x, y));
  };
  const regionHere = () => {
    const { x, y } = world.streamer.current;
    return maps.getRegionIndex(x, y);
  };
  return {
    findSite: (query) => sites.find(query),
    findPermanentSite: (_, numbers) => sites.permanent(numbers),
    findIndividual: (faction) => {
      const name = factionOf(faction)?.name;
      const individual = individualOf(faction);
      // A faction without a name or without an entry among the individuals cannot be placed, so
      // the answer is null.
      if (!name || !individual) return null;
      const site = sites.homeOf(individual);
      return { npc: npcOfIndividual(faction), name, sex: individual.sex, faction, site };
    },
    drawName: (sex, home) => drawName(people(home), sex, random),
    residentsOf: (site) => sites.residentsOf(site),
    factionOfType: (type) => {
      // A number outside the table leaves `kind` undefined and ends at the people of this place.
      const kind = KINDS[type];
      // A player with live vampirism gets their own clan. Otherwise type 6, 'clan', goes on like
      // the other kinds: first the faction here, then a random one of that kind, and last the
      // people here.
      const clan = kind === 'clan' && liveVampirism(world.player) && clanOf(world.player);
      if (clan) return clan.id;
      const own = kind === 'order' ? orderOf(regionHere() ?? 0) : kind && factionHere(world, kind);
      if (own) return own;
      const known = kind ? FACTIONS.filter((row) => row.kind === kind) : [];
      return known.length > 0 ? pick(random, known).id : peopleHere(world);
    },
    factionName: (faction) => factionOf(faction)?.name ?? '',
    // Falls back to the stored name when no region matches or the region has no name to show.
    regionText: (name) => nameOfRegion(maps.regions.find(({ storedName }) => storedName === name)) || name,
    daysTo: (site) => sites.daysTo(maps.pixelOf(site.mapId)),
    directionTo: (site) => direction(world, site),
    word(kind) {
      switch (kind) {
        case 'date':
          return dateText(world.clock.ownMinutes);
        case 'god':
          return pick(
            random,
            FACTIONS.filter((row) => row.kind === 'god'),
          ).name;
        case 'order':
          return factionOf(orderOf(regionHere() ?? 0))?.name ?? '';
        case 'oath':
          // The draw is rounded down, so with 6 oaths the text numbers run from 0 to 5: a draw of
          // 0.5 gives 3.
          return t(`quest.oath.${Math.floor(random() * OATHS)}`);
        case 'joke':
          return t(`quest.joke.${Math.floor(random() * JOKES)}`);
        case 'rulerTitle':
          return t('quest.ruler.title');
        case 'ruler':
          // Seeded with the faction of the people here instead of drawn from `random`, so that the
          // ruler keeps the same name each time it is asked for among the same people.
          return drawName(people(), 'male', seededRandom(peopleHere(world)));
        default:
          // Any other word is answered with the name of the place.
          return world.placeName();
      }
    },
    playSound: (sound) => voice.play(sound, world.body.eye),
    isHeld: () => world.doors.barredIn.first() !== null,
    canBeReached: () => canBeMet(world),
    discoverLocation: ({ mapId }) => void knownPlaces.add(mapId),
    discoverByNumber: (mapId) => {
      // Numbers that the map does not know are ignored, so they never get among the known places.
      if (maps.atMapId(mapId)) knownPlaces.add(mapId);
    },
    // Outside any region the number passed on is -1, because 0 is a region number of its own.
    changeLegalRep: (amount) => changeLegalReputation(world.player, regionHere() ?? -1, amount),
  } satisfies Partial<QuestHost>;
}

/** As the compass shows it, also to a house in this town. */
function direction(world: Uses<'controller' | 'data' | 'streamer' | 'townHere'>, site: QuestSite): Direction {
  const [x, , z] = world.controller.outsidePosition;
  // Without a known spot the player's own position stands in, which makes both differences 0.
  const [east, north] = groundOf(world, site) ?? [x, z];
  return directionOf(east - x, north - z);
}
