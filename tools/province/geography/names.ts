/** Generates names of places. Each language has its own syllables, and each type of place its own patterns. */

import { DUNGEON, type DungeonType, LOCATION, type LocationType } from '../../../src/core/codes/places';
import { pick, type RandomSource } from '../../../src/core/random';
import type { Tongue } from './realm';

/**
 * Syllables of one language. Town names and family names start with the same `first` list and
 * differ in their endings, so both sound alike within a region. Only town names use `middle`,
 * where an empty string means that the name has no middle syllable.
 */
interface Sounds {
  readonly first: readonly string[];
  readonly middle: readonly string[];
  readonly town: readonly string[];
  readonly family: readonly string[];
}

/**
 * Filled while the module loads, before the line that defines `words` is reached. That works
 * because `words` is a function declaration; as a `const` arrow function it would throw here.
 * Repeated dashes in `middle` set how many entries are empty: four of eight in `bay`, two of five
 * in `peak`.
 */
const SOUNDS: Readonly<Record<Tongue, Sounds>> = {
  bay: {
    first: words(
      'Ald Bram Car Cul Dun Eld Esk Fen Gal Gren Hal Hart Ives Kel Lor Mar Mel Nor Oak Pen Ral Sel Stan Tar Thorn Wen Whit Wil Yar',
    ),
    middle: words('- - - - er en ing el'),
    town: words(
      'ford wick ham ton moor gate mere wold by stead combe bridge field watch march haven vale brook',
    ),
    family: words('ard aine wyn mont mark ric stair well more croft'),
  },
  sand: {
    first: words('Ab Az Bar Dar Fah Ghar Has Ist Jal Kam Lah Mer Naz Oum Qas Rah Sah Tar Um Yaz Zah Zen'),
    middle: words('- - - a i ou ar im'),
    town: words('ira una aba adun essa imah oura eth azir anda ouda ibal'),
    family: words('ad ir azim oun ekh arra im adi'),
  },
  peak: {
    first: words('Bar Brak Dor Drag Gor Grim Grol Kar Kor Mor Nar Rag Thar Ur Vor Zag'),
    middle: words('- - a o ug'),
    town: words('hold crag fell tor gard stone peak rock hall deep'),
    family: words('ash bak gash mog rim nak dur zug'),
  },
};

function words(list: string): readonly string[] {
  // An empty syllable needs a visible sign in the list, so `- er` gives an empty string and `er`.
  // Separate words by exactly one space, since a second one would add another empty entry.
  return list.split(' ').map((word) => (word === '-' ? '' : word));
}

/**
 * Picks three times even if the middle turns out empty. For example, `Naz`, `a` and `ira` become
 * `Nazira`, because the `a` gives way to the `i`.
 */
export function townName(random: RandomSource, tongue: Tongue): string {
  const sounds = SOUNDS[tongue];
  const name = join(pick(random, sounds.first), pick(random, sounds.middle), pick(random, sounds.town));
  // The syllables also form the name of a real town.
  return name === 'Nazareth' ? 'Nazarith' : name;
}

export function familyName(random: RandomSource, tongue: Tongue): string {
  const sounds = SOUNDS[tongue];
  return join(pick(random, sounds.first), pick(random, sounds.family));
}

/** Joins syllables. If two vowels meet, the first one is dropped. */
function join(...sounds: readonly string[]): string {
  // The whole run of vowels at the end goes, not just one letter: `Ab`, `ou` and `eth` give
  // `Abou`, then `Abeth`. An empty syllable changes nothing. There is no initial value, so at
  // least one syllable is required.
  return sounds.reduce((name, sound) =>
    /^[aeiou]/.test(sound) ? name.replace(/[aeiou]+$/, '') + sound : name + sound,
  );
}

/** Each has an inn sign. */
const EMBLEMS = words('Boar Stag Cat Fox Crow Crown Goose Owl Badger Mermaid Ram Hare Sun Moon');
const LOOKS = words(
  'Gilded Black White Red Merry Sleeping Crooked Laughing Silver Thirsty Lame Howling Dancing Old',
);

/** {family} and {town} are replaced by names in the region's language. */
const DUNGEON_NAMES: Readonly<Record<DungeonType, readonly string[]>> = {
  [DUNGEON.Crypt]: ['The Crypt of {family}', 'The Tombs of {family}', '{family} Vaults'],
  [DUNGEON.OrcStronghold]: ['{orc} Stronghold', 'Fortress {orc}', 'The {orc} Warrens'],
  [DUNGEON.HumanStronghold]: ['{town} Hold', 'Castle {family}', 'The Stronghold of {family}'],
  [DUNGEON.Prison]: ['{town} Gaol', 'The {family} Oubliette', '{town} Dungeon'],
  [DUNGEON.DesecratedTemple]: [
    'The Fallen Temple of {town}',
    'The {family} Cloister',
    'The Broken Shrine of {town}',
  ],
  [DUNGEON.Mine]: ['{town} Mine', 'The {family} Pits', 'The {family} Excavation'],
  [DUNGEON.NaturalCave]: ['{town} Cavern', 'The Hollows of {town}', 'The {family} Grotto'],
  [DUNGEON.Coven]: ['The Coven of {town}', 'The {town} Circle'],
  [DUNGEON.VampireHaunt]: ['The {family} Haunt', 'The House of {family}', 'The Pale Halls of {family}'],
  [DUNGEON.Laboratory]: ['The {family} Laboratory', 'The Workings of {family}'],
  [DUNGEON.HarpyNest]: ['The {town} Aerie', 'The Screaming Cliffs of {town}'],
  [DUNGEON.RuinedCastle]: ['The Ruins of Castle {family}', 'Old {town} Castle'],
  [DUNGEON.SpiderNest]: ['The {town} Webs', 'The Silken Deeps of {town}'],
  [DUNGEON.GiantStronghold]: ['The Giants of {town}', "The {orc} Giants' Hall"],
  [DUNGEON.DragonsDen]: ["{town} Dragon's Den", 'The Lair of {orc}'],
  [DUNGEON.BarbarianStronghold]: ['The {orc} Camp', 'The {orc} Palisade'],
  [DUNGEON.VolcanicCaves]: ['The {town} Fires', 'The Burning Caves of {town}'],
  [DUNGEON.ScorpionNest]: ['The {town} Scorpion Nest', 'The Stinging Hollow of {town}'],
  [DUNGEON.Cemetery]: ['{town} Cemetery', 'The {family} Graveyard'],
};

/**
 * Types without an entry, such as `Keep`, `Ruin` and `Labyrinth`, are named after their dungeon in
 * `placeName`, so adding one here ends that. A pattern listed twice counts as two entries for
 * `pick`: two of the three for villages are the plain town name.
 */
const PLACE_NAMES: Readonly<Partial<Record<LocationType, readonly string[]>>> = {
  [LOCATION.City]: ['{town}'],
  [LOCATION.Hamlet]: ['{town}', '{town} Cross', 'Upper {town}', 'Nether {town}'],
  [LOCATION.Village]: ['{town}', '{town}', 'Little {town}'],
  [LOCATION.Farm]: ['The {family} Farmstead', 'The {family} Farm', '{family} Grange'],
  [LOCATION.ReligionTemple]: ['The Chapel of {town}', 'The {family} Abbey'],
  [LOCATION.Tavern]: ['The {look} {emblem}', 'The {look} {emblem}', 'The {emblem} and {other}'],
  [LOCATION.WealthyHome]: ['The {family} Manor', '{family} Hall', 'The {family} Estate'],
  [LOCATION.ReligionCult]: ['The Shrine of {town}', 'The Standing Stones of {town}'],
  [LOCATION.PoorHome]: ['The {family} Cottage', 'The {family} Hovel', 'Old {family}’s Place'],
  [LOCATION.Graveyard]: ['The {family} Graveyard', '{town} Burial Ground'],
  [LOCATION.Coven]: ['The Witches of {town}'],
};

/**
 * Keeps no record of earlier results, so two calls can return the same name.
 */
export function placeName(
  random: RandomSource,
  tongue: Tongue,
  locationType: LocationType,
  dungeonType: DungeonType | null,
): string {
  // The dungeon type matters only if the location type has no patterns of its own. If it is also
  // null, the patterns for a ruined castle apply, such as `Old {town} Castle`.
  const patterns = PLACE_NAMES[locationType] ?? DUNGEON_NAMES[dungeonType ?? DUNGEON.RuinedCastle];
  // Functions rather than finished names, so that random numbers are drawn only for the words in
  // the chosen pattern. Names made in advance would shift every later draw.
  const fill: Readonly<Record<string, () => string>> = {
    town: () => townName(random, tongue),
    family: () => familyName(random, tongue),
    // Uses the `peak` syllables whatever the language of the region.
    orc: () => familyName(random, 'peak'),
    look: () => pick(random, LOOKS),
    // This takes `Boar` to `Goose` and `other` takes `Owl` to `Moon`, so `The {emblem} and
    // {other}` cannot name the same emblem twice. Emblems added at the end of the list appear only
    // as `other`.
    emblem: () => pick(random, EMBLEMS.slice(0, 7)),
    other: () => pick(random, EMBLEMS.slice(7)),
  };
  // Draws the pattern first, then its words from left to right. `{town} Cross` with `Ald`, an
  // empty middle and `ford` becomes `Aldford Cross`. A word without an entry in `fill` stays in
  // the name, braces included.
  return pick(random, patterns).replace(/\{(\w+)\}/g, (whole, word: string) => fill[word]?.() ?? whole);
}
