/** Draws thousands of finds, and compares how often they are magic, rare or legendary with the table in docs/rules.md. */

import { isHumanFoe } from '../../src/core/codes/foes';
import { DUNGEON } from '../../src/core/codes/places';
import { type RandomSource, seededRandom } from '../../src/core/random';
import type { Entity } from '../../src/rules/entity';
import { createFoe } from '../../src/rules/foes/createFoe';
import { dangerOf, drawFoe, drawMaster } from '../../src/rules/foes/encounters';
import { FOES } from '../../src/rules/foes/foeTable';
import type { ItemRecord, Rarity } from '../../src/rules/items/item';
import { countOf } from '../../src/rules/items/stacks';
import { LOOT_RARITIES } from '../../src/rules/loot/affixes';
import { findFor, lootOfFoe, rollLoot } from '../../src/rules/loot/lootTables';
import { testCharacter } from '../../src/rules/testCharacter';
import { meantRanges } from './meant';

const LEVELS = [1, 10, 20, 30] as const;
/** Foes and containers on the way through a dungeon, besides its ruler and the chest that it guards. */
const FOES_MET = 9;
const CONTAINERS = ['heap', 'heap', 'crypt', 'chest', 'chest'] as const;

interface Find {
  readonly name: string;
  draw(finder: Entity, random: RandomSource): readonly ItemRecord[];
}

const foesOf = (from: number, to: number): readonly Find[] =>
  FOES.filter(({ id, level }) => !isHumanFoe(id) && level >= from && level <= to).map(({ id, name }) => ({
    name,
    draw: (finder, random) => lootOfFoe(createFoe(id, finder.level, random), finder, random),
  }));

const rulerOf =
  (place: number): Find['draw'] =>
  (finder, random) =>
    lootOfFoe(drawMaster(place, finder.level, random)!, finder, random, dangerOf(place));

const containerOf = (row: string, danger = 1): Find => ({
  name: row,
  draw: (finder, random) => rollLoot(row, findFor(finder, danger), random),
});

/** The groups of the table in docs/rules.md, by the beginning of their names there. */
const GROUPS: readonly (readonly [group: string, finds: readonly Find[]])[] = [
  ['small foes', foesOf(1, 4)],
  ['strong foes', foesOf(5, 9)],
  ['great foes', foesOf(10, 19)],
  ['the greatest foes', foesOf(20, Infinity)],
  ['the ruler', Object.entries(DUNGEON).map(([name, place]) => ({ name, draw: rulerOf(place) }))],
  ['chests and heaps', [containerOf('heap'), containerOf('crypt'), containerOf('chest')]],
  ['the chest', [containerOf('hoard')]],
];

/** Aetheric and gilded things count as rare ones. */
const RANKS: Readonly<Record<Rarity, number>> = { magic: 1, rare: 2, aetheric: 2, gilded: 2, legendary: 3 };
const rankOf = ({ rarity }: ItemRecord): number => (rarity ? RANKS[rarity] : 0);

interface Sample {
  /** Percent of the finds with a thing of each rarity or a higher one. */
  readonly shares: readonly number[];
  /** Gold and the value of the things, on average. */
  readonly worth: number;
}

function sampleOf(draw: Find['draw'], level: number, count: number): Sample {
  const random = seededRandom(level);
  const finder = testCharacter({ level });
  const finds = Array.from({ length: count }, () => draw(finder, random));
  const best = finds.map((items) => Math.max(0, ...items.map(rankOf)));
  return {
    shares: LOOT_RARITIES.map((_, rank) => (best.filter((reached) => reached > rank).length * 100) / count),
    worth: finds.flat().reduce((sum, item) => sum + item.value * countOf(item), 0) / count,
  };
}

const cells = (values: readonly number[], digits: number) =>
  values.map((value) => value.toFixed(digits).padStart(8)).join('');

/** A visit to a dungeon: all its foes and containers. */
const visitTo =
  (place: number): Find['draw'] =>
  (finder, random) => [
    ...Array.from({ length: FOES_MET }, (_, at) =>
      lootOfFoe(drawFoe(place, finder.level, random, at / FOES_MET), finder, random, dangerOf(place)),
    ).flat(),
    ...rulerOf(place)(finder, random),
    ...['hoard', ...CONTAINERS].flatMap((row) => containerOf(row, dangerOf(place)).draw(finder, random)),
  ];

export function* lootRows(finds: number): Generator<string> {
  yield `percent with          magic    rare  legend   worth at level ${LEVELS.join(', ')}`;
  for (const [group, sources] of GROUPS) {
    yield group;
    for (const { name, draw } of sources) {
      const samples = LEVELS.map((level) => sampleOf(draw, level, finds));
      const shares = cells(samples[0]!.shares, 1);
      yield `  ${name.padEnd(18)}${shares}${cells(
        samples.map(({ worth }) => worth),
        0,
      )}`;
    }
  }
  yield 'a visit to a dungeon: things of each rarity at level 1, 10, 20 and 30, and their worth';
  for (const [name, place] of Object.entries(DUNGEON)) {
    const samples = LEVELS.map((level) => thingsOf(visitTo(place), level, Math.ceil(finds / 20)));
    yield `  ${name.padEnd(22)}${samples.join('  ')}`;
  }
}

/** Average number of things of each rarity in a find, and what all of it is worth. */
function thingsOf(draw: Find['draw'], level: number, count: number): string {
  const random = seededRandom(level);
  const finder = testCharacter({ level });
  const items = Array.from({ length: count }, () => draw(finder, random)).flat();
  const ranks = items.map(rankOf);
  const counts = [1, 2, 3].map((rank) => ranks.filter((one) => one === rank).length / count);
  const worth = items.reduce((sum, item) => sum + item.value * countOf(item), 0) / count;
  return `${counts.map((n) => n.toFixed(1)).join(' ')}${worth.toFixed(0).padStart(7)}`;
}

/** Names what is found more or less often than the table in docs/rules.md says, at any level of the player. */
export const brokenLoot = (finds: number): string[] =>
  GROUPS.flatMap(([group, sources]) => {
    const meant = meantRanges(LOOT_RARITIES.length).find(({ name }) => name.startsWith(group));
    if (!meant) return [`docs/rules.md has no row "${group}" for loot`];
    return LEVELS.flatMap((level) => {
      const samples = sources.map(({ draw }) => sampleOf(draw, level, finds).shares);
      return LOOT_RARITIES.flatMap((rarity, rank) => {
        const share = samples.reduce((sum, shares) => sum + shares[rank]!, 0) / samples.length;
        const [least, most] = meant.ranges[rank]!;
        return share < least || share > most
          ? [
              `${group}: ${share.toFixed(2)}% of finds are ${rarity}, not ${least} to ${most}%, at level ${level}`,
            ]
          : [];
      });
    });
  });
