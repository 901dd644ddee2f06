/**
 * Runs what the page's address asks for before a place counts as loaded: a scene to look at, or a
 * measurement.
 */

import { parseInt32 } from '../../core/parseInt32';
import type { Thing } from '../../scenes/things';
import { queryParam } from '../../systems/pageReport';
import type { Fights } from '../fights/fights';
import type { Furnishing } from '../home/furnishing';
import type { NamedPlaces } from '../namedPlaces';
import type { WorldQuests } from '../quests/worldQuests';
import type { Sailing } from '../sailing/sailing';
import type { Bank } from '../towns/bank';
import type { RoadJourney } from '../travel/roadJourney';
import type { WorldRuntime } from '../worldRuntime';

/**
 * Turns the page's query parameters into actions on the running world and returns the measured
 * figures. Setup comes first and can be combined: gold, a used thing, a boat and a quest. After
 * that the first measurement whose parameter is present wins, except that a duel goes on to the
 * later checks and random play is followed by a tour. Each trial's module is imported only in the
 * branch that runs it.
 */
export interface TrialGround {
  readonly world: WorldRuntime;
  readonly fights: Fights;
  readonly quests: WorldQuests;
  readonly sailing: Sailing;
  readonly bank: Bank;
  readonly furnishing: Furnishing;
  readonly journey: RoadJourney;
}

type Figures = Readonly<Record<string, number>>;

/** Sets up the scene, then runs the trial. */
export async function runTrials(ground: TrialGround, place: string, places: NamedPlaces): Promise<Figures> {
  const { world, quests, sailing } = ground;
  const purse = queryParam('purse');
  if (purse !== null) world.player.gold = Number(purse);
  // Happens before any boat, quest or trial, so those start from whatever the used thing has
  // changed.
  useNearest(world, queryParam('use'));
  const boat = queryParam('boat');
  if (boat !== null) {
    const { putToSea } = await import('./voyage');
    await putToSea(world, sailing, boat);
    // A fleet or the deck trial is looked at only with a boat, and returns before a quest could
    // start. With a boat alone, the code goes on to the quest and the other trials.
    const ships = parseInt32(queryParam('fleet'));
    if (ships > 0) {
      const { seaFight } = await import('./seaFight');
      return seaFight(world, sailing, ships);
    }
    if (queryParam('trial') === 'decks') {
      const { deckTrial } = await import('./deckTrial');
      return deckTrial(world, sailing);
    }
  }
  const quest = queryParam('quest');
  if (quest) quests.engine.startQuest(quest);
  return runTrial(ground, place, places);
}

/**
 * `?place=walk`, `?place=square&play=10000`, `?place=crypt&foes=40`, `?place=square&trial=quest`,
 * `?place=square&trial=doors`, `?place=square&trial=origin`, `?place=square&trial=journeys&count=20&seed=1`,
 * `?place=hills&cross=200`, `?place=square&person=303`,
 * `?place=HouseForSale&pieces=300`, `?place=square&visit=M0B00Y00,A0C00Y11`, `?place=gate&meet=merchants`.
 * `?place=crypt&duel=Orc` sets up a fight to look at, and `&purse=9000` sets the player's gold.
 */
async function runTrial(
  { world, fights, quests, bank, furnishing, journey }: TrialGround,
  place: string,
  places: NamedPlaces,
): Promise<Figures> {
  // The order of the checks matters: with both `play=10` and `foes=40` only the random play runs.
  // A missing parameter becomes 0 and text that is no number becomes NaN, and both fail the test
  // for more than zero.
  const seconds = Number(queryParam('play') ?? 0);
  if (seconds > 0) {
    const { randomPlay } = await import('./randomPlay');
    const played = await randomPlay(world, seconds, Number(queryParam('seed') ?? 1));
    // The tour adds its own figures under other names, or an empty object if no tour is asked for.
    return { ...played, ...(await tour(world, places)) };
  }
  const foes = Number(queryParam('foes') ?? 0);
  if (foes > 0) {
    const { fightTrial } = await import('./fightTrial');
    return fightTrial(world, fights, foes);
  }
  const foe = queryParam('duel');
  if (foe !== null) {
    const { duel } = await import('./duel');
    // Returns nothing, so the checks below still run. With `place=walk` and no other trial, the
    // walk follows the duel.
    await duel(world, fights, foe, queryParam('holds') ?? '');
  }
  if (queryParam('trial') === 'origin') {
    const { originTrial } = await import('./originTrial');
    return originTrial(world);
  }
  if (queryParam('trial') === 'quest') {
    const { questTrial } = await import('./questTrial');
    return questTrial(world, fights, quests);
  }
  const visited = queryParam('visit');
  if (visited !== null) {
    const { visitTrial } = await import('./visitTrial');
    return visitTrial(world, quests, visited.split(','));
  }
  const person = queryParam('person');
  if (person !== null) {
    const { sceneTrial } = await import('./sceneTrial');
    return sceneTrial(world, quests, person);
  }
  if (queryParam('trial') === 'doors') {
    const { doorTrial } = await import('./doorTrial');
    return doorTrial(world);
  }
  if (queryParam('trial') === 'journeys') {
    const { journeyTrial } = await import('./journeyTrial');
    // Without parameters it makes 3 journeys with seed 1. A fixed seed by default keeps runs
    // comparable.
    return journeyTrial(
      world,
      { journey, fights },
      Number(queryParam('count') ?? 3),
      Number(queryParam('seed') ?? 1),
    );
  }
  const met = queryParam('meet');
  if (met !== null) {
    const { meetTrial } = await import('./meetTrial');
    return meetTrial(world, met);
  }
  const pieces = queryParam('pieces');
  if (pieces !== null) {
    const { homeTrial } = await import('./homeTrial');
    return homeTrial(world, bank, furnishing, Number(pieces));
  }
  const pixels = Number(queryParam('cross') ?? 0);
  if (pixels > 0) {
    const { crossTrial } = await import('./crossTrial');
    return crossTrial(world, pixels);
  }
  // Reached when no parameter above has returned. Places other than `walk` give the figures of a
  // tour, which are empty without one.
  if (place !== 'walk') return tour(world, places);
  const { walkTrial } = await import('./walkTrial');
  return walkTrial(world, places.gateOfCity());
}

/** `?place=square&tour=crypt,hills,square`, also after `play`. */
async function tour(world: WorldRuntime, places: NamedPlaces): Promise<Figures> {
  // Names are split at commas without trimming, and a name that is not found makes the tour throw.
  const names = queryParam('tour');
  if (names === null) return {};
  const { tourTrial } = await import('./tourTrial');
  return tourTrial(world, places, names.split(','));
}

/**
 * For screenshots: uses the nearest thing of a kind, as in `?use=person`, or a more distant one:
 * `?use=person.2`.
 */
function useNearest({ body, controller }: WorldRuntime, wish: string | null): void {
  if (wish === null) return;
  // Without a suffix the index is 0, the nearest. `person.2` is the third nearest, as counting
  // starts at zero.
  const [kind, place = '0'] = wish.split('.');
  const [x, , z] = body.pos;
  const away = ({ position }: Thing) => Math.hypot(position[0] - x, position[2] - z);
  // Copied into an array, so that sorting does not touch the stage's own collection.
  const things = [...controller.scene.stage.things].filter((thing) => thing.kind === kind);
  // Distance is measured on the ground plane, without height. An index past the end gives
  // undefined, and then nothing is used.
  things.sort((a, b) => away(a) - away(b))[Number(place)]?.use();
}
