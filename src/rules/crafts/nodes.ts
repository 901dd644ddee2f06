/** Nodes: trees, veins, boulders and herbs in the wild. Where each kind is found, and what it gives. */

import source from '../../../data/tables/workNodes.csv?raw';
import { CLIMATE } from '../../core/codes/places';
import { WORK_NODES } from '../../core/codes/workNodes';
import { lwRng, pickOf, pickWeighted, rollInt } from '../../core/maths/seed';
import type { RandomSource } from '../../core/random';
import { list, oneOf, optional, readTable, span, text, whole } from '../../core/table';
import { MAP_PIXEL_METRES } from '../../core/units';
import type { Entity } from '../entity';
import { templateNamed } from '../items/templates';
import { finds, type Hand, skilledCount, type Yield } from './finds';
import { profession, rankIn } from './professions';
import type { WorkRecord } from './workRecord';

export const SKILLS = ['chop', 'strike', 'steady', 'net'] as const;

export const NODES = readTable('workNodes', source, {
  node: oneOf(WORK_NODES),
  profession,
  rank: whole,
  tool: optional(text),
  skill: oneOf(SKILLS),
  climates: list(oneOf(Object.keys(CLIMATE) as (keyof typeof CLIMATE)[])),
  chance: whole,
  deep: whole,
  groups: span,
  each: span,
  gives: finds,
  clean: finds,
  leaves: optional(oneOf(WORK_NODES)),
});
export type NodeKind = (typeof NODES)[number];

export interface NodeSite {
  /** Unique in the whole world. */
  readonly key: string;
  readonly kind: NodeKind;
}

export interface WildNode extends NodeSite {
  /** Metres from the map pixel's corner. */
  readonly x: number;
  readonly z: number;
}

/** Metres from the edge of the map pixel, and radius of a group. */
const MARGIN = 20;
const SPREAD = 22;

/** The same for every player and at any time. */
export function nodesOn(px: number, py: number, climate: number): readonly WildNode[] {
  return NODES.flatMap((kind) => {
    const { node, climates, chance, groups, each } = kind;
    if (climates.length > 0 && !climates.some((name) => CLIMATE[name] === climate)) return [];
    const random = lwRng('node', px, py, node);
    if (random() * 100 >= chance) return [];
    const within = () => MARGIN + SPREAD + random() * (MAP_PIXEL_METRES - 2 * (MARGIN + SPREAD));
    return Array.from({ length: rollInt(random, groups.min, groups.max) }, (_, group) => {
      const [x, z] = [within(), within()];
      return Array.from({ length: rollInt(random, each.min, each.max) }, (_one, place): WildNode => {
        const angle = random() * Math.PI * 2;
        const out = place === 0 ? 0 : SPREAD * (0.35 + random() * 0.65);
        return {
          key: `${px},${py}/${node}/${group}.${place}`,
          kind,
          x: x + Math.sin(angle) * out,
          z: z + Math.cos(angle) * out,
        };
      });
    }).flat();
  });
}

/** Kinds of veins in a map pixel, in table order. */
export const veinsOn = (px: number, py: number, climate: number): readonly NodeKind[] => [
  ...new Set(
    nodesOn(px, py, climate).flatMap(({ kind }) =>
      kind.profession === 'mining' && kind.clean.length > 0 ? [kind] : [],
    ),
  ),
];

/** The highest rank of ore that lies on any ground: silver. */
const COMMON_ORE_RANK = 3;
/** Whether a node has ore that only proven ground gives. */
export const isPrecious = ({ profession: id, rank }: NodeKind): boolean =>
  id === 'mining' && rank > COMMON_ORE_RANK;

const PICKED = new Set(
  NODES.filter(({ profession: id }) => id === 'herbalism').flatMap(({ gives }) =>
    gives.map(({ index }) => index),
  ),
);
/** Whether it is a herb: picked by hand, and undamaged after clean work. */
export const isPicked = (index: number): boolean => PICKED.has(index);

const [MIN_VEINS, MAX_VEINS] = [1, 3];
/** Additional veins in mines. */
const IN_MINES = 4;
const DEEP = NODES.filter(({ deep }) => deep > 0);

/** Veins in a dungeon, by its map id. Mines have more, and more of rank 1. */
export function veinsUnder(mapId: number, isMine: boolean): readonly NodeSite[] {
  const random = lwRng('veins', mapId);
  const count = rollInt(random, MIN_VEINS, MAX_VEINS) + (isMine ? IN_MINES : 0);
  return Array.from({ length: count }, (_, place) => ({
    key: `under ${mapId}/${place}`,
    kind: pickWeighted(random, DEEP, ({ deep, rank }) => (isMine && rank === 1 ? deep * IN_MINES : deep)),
  }));
}

export const hasTool = ({ items }: Entity, tool: string | null): boolean =>
  tool === null || items.some(({ templateIndex }) => templateIndex === templateNamed(tool).index);

export type NodeRefusal = 'rank' | 'tool' | 'tired';

const FATIGUE = 4;

export function nodeRefusal(kind: NodeKind, who: Entity, work: WorkRecord): NodeRefusal | null {
  // Checked first: without the rank, buying the tool does not help.
  if (rankIn(work.practice, kind.profession) < kind.rank) return 'rank';
  if (!hasTool(who, kind.tool)) return 'tool';
  return who.fatigue <= FATIGUE ? 'tired' : null;
}

/** Percent chance that clean work gives an extra item. */
const EXTRA_CHANCE = 20;

/** What a node gives: the minimum after plain work, and more to a skilled hand. */
export function yieldOf(
  { gives, clean, skill }: NodeKind,
  { isClean, ranksAbove }: Hand,
  random: RandomSource,
): readonly Yield[] {
  const { index, count } = pickOf(random, gives);
  const usual = isClean ? rollInt(random, count.min, count.max) : count.min;
  const some = skilledCount(usual, ranksAbove, random);
  const found: Yield[] = [{ index, count: some, fine: isClean && skill === 'steady' ? some : 0 }];
  if (isClean && clean.length > 0 && random() * 100 < EXTRA_CHANCE)
    found.push({ index: pickOf(random, clean).index, count: 1, fine: 0 });
  return found;
}

/** Experience for gathering from a node of a rank. */
export const gatherXp = (rank: number, isClean: boolean): number => 10 * rank + (isClean ? 5 * rank : 0) + 6;
