/** People in the streets of every town of the province say different things. */

import { readFileSync } from 'node:fs';
import { expect, it } from 'vitest';
import { BLOCKS_FILE, BlocksFile } from '../../src/assets/classic/blocksFile';
import { MAPS_FILE, MapsFile } from '../../src/assets/classic/mapsFile';
import type { LocationRecord } from '../../src/assets/records';
import { CLIMATE, isTown } from '../../src/core/codes/places';
import { seededRandom } from '../../src/core/random';
import { runToEnd } from '../../src/core/steps';
import type { Weather } from '../../src/land/weather/weather';
import { LivingTown } from '../../src/life/towns/livingTown';
import { createResidents } from '../../src/life/towns/residents';
import { testCharacter } from '../../src/rules/testCharacter';
import { housesOf, placesOf } from '../../src/scenes/exterior/townPlaces';
import { planTown } from '../../src/scenes/exterior/townPlan';
import type { StandingPerson } from '../../src/scenes/scene';
import { tAny } from '../../src/text/textManager';
import { Talk } from '../../src/world/subjects/talk';
import { SmallTalk } from '../../src/world/towns/smallTalk';

/**
 * Minutes on the world clock: 10 × 1440 + 720 = 15120, which is noon after ten whole days. It must
 * agree with the hour of 12 in the clock that ask builds.
 */
const NOON = 10 * 1440 + 12 * 60;
const ASKED = 20;
const MIN_DIFFERENT = 10;
/**
 * Lower than MIN_DIFFERENT because leaving out names can only merge texts: there are never more
 * wordings than different texts.
 */
const MIN_WORDINGS = 8;

const read = (name: string) => readFileSync(`build/province/${name}`);
const maps = new MapsFile(read(MAPS_FILE));
const blocks = new BlocksFile(read(BLOCKS_FILE));

const towns = maps.regions.flatMap(({ index, mapTable }) =>
  mapTable.flatMap(({ locationType }, place) =>
    isTown(locationType) ? (maps.getLocation(index, place) ?? []) : [],
  ),
);

/** Tells texts apart that differ by more than names and numbers. */
const withoutNames = (text: string): string => text.replace(/\p{Lu}[\p{L}'-]*|\d+/gu, '');

/** Greetings and first news of people in the street. */
function ask(town: LivingTown, location: LocationRecord, weather: Weather) {
  const subject = new Talk();
  // Place1 and Place2 make two different texts, but withoutNames removes both the capitalised word
  // and the digits, so the same sentence counts as one wording.
  let told = 0;
  // Each time about another place, so that only the wordings can be the same.
  subject.rumour.answer('breach', (random) =>
    tAny('breach.rumour', random, { place: `Place${++told}`, lord: 'Ruvaz' }),
  );
  // Holds just the members set here, and the cast keeps the compiler from reporting the rest. If
  // SmallTalk starts to read another member of the world, this object needs it too.
  const world = {
    talk: subject,
    clock: { hour: 12, worldMinutes: NOON },
    living: { parentKnownTo: () => null, parent: null },
    player: testCharacter({ name: 'Ada' }),
    weather: () => weather,
    climateHere: () => CLIMATE.Woodlands,
    peopleOf: () => town,
  } as unknown as ConstructorParameters<typeof SmallTalk>[0];
  const talk = new SmallTalk(world);
  const outside = town.people().filter((who) => town.whereabouts(who, NOON) === 'street');
  return outside.slice(0, ASKED).map((who) => {
    const person = { who, scene: { site: null, location } } as unknown as StandingPerson;
    // One generator, seeded by the person, serves both texts, so the greeting has to stay before
    // the news: swapping them would change which draws each one gets.
    const random = seededRandom(who.seed);
    const greeting = talk.greeting(person, who, { card: null, mood: 2, random });
    // Only the first piece of news is taken. People without any give '', which counts as one
    // single text and so lowers the variety.
    return { greeting, news: talk.news(person, who, random)?.next().value ?? '' };
  });
}

it('twenty people in the street of a town tell ten different things, in eight wordings', () => {
  const dull: string[] = [];
  let counted = 0;
  for (const location of towns) {
    const plan = planTown(location, (name) => blocks.getTownBlock(name));
    const people = runToEnd(createResidents(housesOf(plan), location.mapTableData.mapId, CLIMATE.Woodlands));
    const town = new LivingTown(placesOf(plan), people);
    for (const weather of ['sunny', 'rain', 'snow'] as const) {
      const said = ask(town, location, weather);
      // Counts pairs of town and weather with a full sample. Smaller samples are not judged, so
      // without the check of this number at the end the test could pass with nothing tested.
      if (said.length === ASKED) counted++;
      for (const what of ['greeting', 'news'] as const) {
        const different = new Set(said.map((one) => one[what])).size;
        const wordings = new Set(said.map((one) => withoutNames(one[what]))).size;
        // Both limits must hold: twelve different texts in seven wordings are still dull, as 7 <
        // 8.
        if (said.length === ASKED && (different < MIN_DIFFERENT || wordings < MIN_WORDINGS))
          dull.push(
            `${location.storedName}, ${weather}: ${different} different ${what}s, ${wordings} wordings`,
          );
      }
    }
  }
  expect(counted).toBeGreaterThan(0);
  expect(dull).toEqual([]);
});
