/** The full description of posted work, and how a beginner gets the goods. */

import { isHunted } from '../../rules/crafts/catches';
import { NODES } from '../../rules/crafts/nodes';
import { RECIPES, type Recipe } from '../../rules/crafts/recipes';
import { stationOf } from '../../rules/crafts/stations';
import type { PostedWork } from '../../rules/crafts/writs';
import { templateNamed } from '../../rules/items/templates';
import { sentences } from '../../text/compose';
import { listText } from '../../text/textManager';
import { Figures } from '../parts/pieces';
import { Window } from '../parts/window';
import { showWindow } from '../parts/windowStack';
import { t } from '../words';
import {
  coinName,
  goalText,
  guildName,
  materialName,
  qualityText,
  recipeName,
  writKind,
} from './stationWords';

/**
 * Shows one posted row as a small window with a table of facts and a paragraph on getting the
 * goods. factsOf picks the facts by the row's kind, while howText follows a writ's material to its
 * source or a commission's recipe to its station. Nothing here changes the work record.
 */
export interface SheetHost {
  readonly row: PostedWork;
  readonly region: string;
  /** The region's first town; empty if there is none. */
  readonly seat: string;
}

type Fact = readonly [label: string, text: string | number];

/**
 * Labels made by fact share one key prefix and are all given the coin name. The guild label has a
 * key outside that prefix, so its pair is written out. A writ with a town replaces the guild and
 * goal rows with a single row for the town.
 */
function factsOf({ row, region, seat }: SheetHost): readonly Fact[] {
  const fact = (label: string, text: string | number): Fact => [
    t(`prof.work.label.${label}`, { coin: coinName() }),
    text,
  ];
  if (row.kind === 'writ')
    return [
      fact('kind', writKind(row)),
      ...(row.town === undefined
        ? [
            [t('prof.work.aGuild'), guildName(row.guild)] as const,
            fact('for', goalText(row.goal, seat, true)),
          ]
        : [fact('for', row.town)]),
      fact('material', materialName(row.index)),
      fact('units', row.units),
      fact('silverEach', row.pay),
    ];
  if (row.kind === 'comm')
    return [
      fact('kind', t('prof.work.comm.kind')),
      fact('for', row.poster),
      fact('piece', recipeName(row.recipe)),
      fact('leastQuality', qualityText(row.quality)),
      fact('crafter', t('prof.anybody')),
      fact('paySilver', row.pay),
    ];
  return [
    fact('kind', t('prof.work.contract.kind')),
    [t('prof.work.aGuild'), guildName(row.guild)],
    fact('for', region),
    fact('defenders', row.deeds),
    fact('silverEach', row.pay),
  ];
}

/** Where a recipe is made, with its materials, rank and fee. */
function makingText(recipe: Recipe): string {
  // The station found for the recipe supplies both the fee and the name used in the text key, so
  // each station needs its own text.
  const { station, fee } = stationOf(recipe.station);
  const needs = recipe.needs.map(({ index, count }) =>
    t('prof.page.work.out', { name: materialName(index), n: count }),
  );
  const asked = t('prof.page.work.insRank', { inputs: listText(needs), rank: recipe.rank });
  return sentences(asked, t(`prof.page.${station}.away`, { fee }));
}

/** How a material is gathered or made. */
function sourceText(index: number): string {
  // Sources are tried in order: nodes, then hunting, then recipes, and the first match wins. A
  // material that a node yields only in its clean list still counts as gathered there.
  const node = NODES.find(({ gives, clean }) => [...gives, ...clean].some((found) => found.index === index));
  if (node) return t(`prof.page.how.${node.profession}`);
  if (isHunted(index)) return t('prof.page.how.hunting');
  // Recipes name their product while the caller has an index, so the name is resolved through its
  // template before comparing. Recipes outside the materials family are skipped, and no match
  // gives an empty text.
  const recipe = RECIPES.find(
    ({ family, makes }) => family === 'materials' && templateNamed(makes.name).index === index,
  );
  return recipe ? makingText(recipe) : '';
}

/**
 * A contract asks for no goods, so its text is empty.
 */
function howText(row: PostedWork): string {
  if (row.kind === 'writ') return sourceText(row.index);
  return row.kind === 'comm' ? makingText(row.recipe) : '';
}

function Sheet({ host, close }: { readonly host: SheetHost; readonly close: () => void }) {
  return (
    <Window title={t('prof.board', { region: host.region })} size="small" onClose={close}>
      <Figures rows={factsOf(host)} />
      <p class="plain">{howText(host.row)}</p>
    </Window>
  );
}

export const showWorkSheet = (host: SheetHost): (() => void) =>
  showWindow((close) => <Sheet host={host} close={close} />);
