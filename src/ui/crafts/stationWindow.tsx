/**
 * A crafting station: recipes at the left, the chosen recipe at the right, and the timing game while
 * crafting.
 */

import { useSignal } from '@preact/signals';
import { useMemo } from 'preact/hooks';
import { craftResultText } from '../../rules/crafts/craftXp';
import {
  type Bench,
  type BenchAt,
  type Hand,
  type Made,
  makeHere,
  type Plan,
  planHere,
  professionOf,
  quickSeconds,
  takesHeartwood,
} from '../../rules/crafts/making';
import { FAMILIES, type Family, type Recipe, recipesAt } from '../../rules/crafts/recipes';
import {
  type Control,
  type StationId,
  type Station as StationRow,
  stationOf,
} from '../../rules/crafts/stations';
import { inPack, reachable } from '../../rules/crafts/stores';
import { buyGoods, priceOfGoods } from '../../rules/crafts/writs';
import { DYES } from '../../rules/items/dyes';
import { templateNamed, templateOf } from '../../rules/items/templates';
import { thingName } from '../../rules/tableNames';
import { readSetting } from '../../systems/settings/settings';
import { isTogether } from '../../systems/settings/sharedRules';
import { sentences } from '../../text/compose';
import { Button } from '../parts/button';
import { ChoiceRow } from '../parts/choiceRow';
import { NoticeLine, useNotice } from '../parts/notice';
import { ActionRow, FoldedRows, Section, SwitchRow } from '../parts/rows';
import { Window } from '../parts/window';
import { showWindow } from '../parts/windowStack';
import { t } from '../words';
import { Disenchanting } from './disenchanting';
import { HandTrial } from './handTrial';
import { missingText, RecipeDetails, stateText } from './recipeDetails';
import {
  ACT_WORDS,
  CONTROL_WORDS,
  coinName,
  madeText,
  newRanksText,
  purseText,
  quickWord,
  recipeName,
} from './stationWords';
import { TemperingRows } from './tempering';
import { useDelay } from './useDelay';
import '../inventory/inventory.css';
import './work.css';

/**
 * What the window asks of the place it is opened at. bench() is called again on every draw and for
 * other stations of the place, so it has to give the present state and not one kept from the
 * opening. finished() is called once for each piece that was really made, before the message about
 * it.
 */
export interface StationHost {
  /** The stations at this place. */
  readonly stations: readonly StationId[];
  /**
   * Only 'shop' makes a difference in this window: it adds the counter with goods and picks the
   * shop wording. 'home' and 'here' share the home wording.
   */
  readonly at: 'shop' | 'home' | 'here';
  /** The owner's name, if several trades have such a bench. */
  readonly who: string;
  /** The crafter's skills, materials and fee as they are now. */
  bench(station: StationId): Bench;
  /** Stores the finished product. */
  finished(recipe: Recipe, made: Made): void;
}

/**
 * Looked up once when the module loads, because pack and stores are asked by template index and
 * not by name.
 */
const HEARTWOOD = templateNamed('Heartwood').index;
const SKILLET = templateNamed('Skillet').index;
/**
 * Given to the timing game as its width factor when the game is 'pans' and the pack holds at least
 * one skillet. In every other case the factor is 1.
 */
const TOOL_WIDENING = 1.5;
/** Notes on what a station needs. */
const NOTES: Partial<Record<StationId, string>> = {
  forge: 'forge.charcoal',
  mason: 'mason.works',
  jewel: 'jewel.sources',
  alchemy: 'alchemy.sources',
  fire: 'fire.sources',
};
/** Notes above a group of recipes. */
const NOTES_OVER: Partial<Record<Family, string>> = {
  sculptor: 'mason.decor',
  transmuter: 'alchemy.transmuter',
};
/** Text keys of the purse, where they differ from the station's id. */
const PURSES: Partial<Record<StationId, string>> = {
  bench: 'workbench',
  jewel: 'jeweller',
  enchant: 'enchanter',
};
/** Items are sold in lots of LOT_SIZE, but singly from a price of SINGLE_PRICE silver on. */
const LOT_SIZE = 5;
const SINGLE_PRICE = 20;

/**
 * Holds the player's choices in signals and works out everything else anew on each draw: bench,
 * then a plan for each recipe, then the sorted groups and the recipe shown. Work runs from begin,
 * through the timing game or a timer, to finish, which makes the piece, hands it to the host and
 * reports it.
 */
function Station({
  host,
  first,
  close,
}: {
  readonly host: StationHost;
  readonly first: StationId;
  readonly close: () => void;
}) {
  // The prop first counts only for the first draw. Afterwards the tabs alone change the station.
  const at = useSignal<StationId>(first);
  const chosen = useSignal<Recipe | null>(null);
  const heartwood = useSignal(false);
  // A position in CLOTH_COLOURS, not a dye code; 0 is undyed. It is kept while other recipes are
  // chosen, so dyeOf has to check the family.
  const dye = useSignal(0);
  const notice = useNotice();
  /** The running work: with a timing game, or quick without one. */
  const busy = useSignal<Control | 'quick' | null>(null);
  // Crafting and buying change the crafter's records, which are not signals and so cause no redraw
  // by themselves. Reading this counter here subscribes the component, and showMessage raises it.
  const redraw = useSignal(0);
  void redraw.value;
  const wait = useDelay();

  const station = stationOf(at.value);
  // Asked anew on each draw, so that gold, fee and materials are right after every piece or
  // purchase.
  const bench = host.bench(at.value);
  const recipes = recipesAt(at.value);
  // Lets a plan look at the other stations of this place too. A station that is not here gives
  // null. Planning and making use the same function, so both see the same benches.
  const benchAt: BenchAt = (id) => (host.stations.includes(id) ? host.bench(id) : null);
  const planOf = (row: Recipe) => planHere(row, benchAt);
  // Keyed by the recipe object itself. A Map keeps the order of insertion, so the groups sorted
  // from it keep the order of recipesAt.
  const plans = new Map(recipes.map((row) => [row, planOf(row)]));
  const sorted = sortRecipes(plans);
  // Stays the same when the materials have been used up.
  const usual = useMemo(() => [...sorted.now, ...sorted.soon, ...recipes][0], [at.value]);
  // A recipe chosen at another station is not found among these, so after a change of tab the
  // usual one is shown without chosen being cleared. A station with no recipes gives null, and the
  // right side then shows no recipe.
  const recipe = recipes.find((row) => row === chosen.value) ?? usual ?? null;
  // Read now, not when the work ends: meanwhile the player may choose for the next piece.
  const wishes = { heartwood: heartwood.value, ...(recipe && dyeOf(recipe, dye.value)) };

  // The tempering, disenchanting and goods rows report through this as well, so whatever they
  // changed is drawn at once along with the message.
  const showMessage = (line: string, refuses = false) => {
    notice.say(line, refuses);
    redraw.value++;
  };
  // For quick work the timer holds the finish of the draw in which the button was pressed, with
  // that draw's recipe and wishes. Choosing another row meanwhile does not alter the piece in
  // hand.
  const finish = (hand: Hand) => {
    // Cleared before anything can return, so a refused piece does not leave the buttons disabled.
    busy.value = null;
    if (!recipe) return;
    // A copy, because newRanksText compares the ranks before and after the work. A mere reference
    // would follow changes made in place, and no rank would ever seem to rise.
    const practice = { ...bench.work.practice };
    // Materials may have gone since the work began, so making can still be refused. A string as
    // the result means refusal, and then nothing reaches the host.
    const made = makeHere(recipe, benchAt, { hand, ...wishes }, Math.random);
    if (typeof made === 'string') {
      // Plans the recipe again instead of using the plans map, which dates from the draw and may
      // still say that the recipe can be made.
      showMessage(refusalText(host.who, bench, recipe, planOf(recipe)), true);
      return;
    }
    host.finished(recipe, made);
    const lesson = craftResultText(made.piece, made.result, t(`prof.name.${professionOf(recipe)}`));
    showMessage(sentences(madeText(recipe, made), lesson, newRanksText(practice, bench.work.practice)));
  };
  // The timing game needs three things: the plain hand, a station with a control, and a recipe
  // with strokes. Anything else runs on the timer and finishes as 'quick'. A recipe with 0 strokes
  // therefore takes the timer even from the main button of a station that has a game.
  const begin = (hand: Hand) => {
    if (!recipe) return;
    if (hand === 'plain' && station.control && recipe.strokes > 0) {
      busy.value = station.control;
      notice.say(t(`prof.page.${CONTROL_WORDS[station.control].busy}`));
      return;
    }
    busy.value = 'quick';
    notice.say(t(`prof.page.${ACT_WORDS[recipe.act][1]}`));
    // quickSeconds counts in seconds and the delay in milliseconds: 2 seconds become 2000.
    wait(() => finish('quick'), quickSeconds(recipe) * 1000);
  };
  // Ends the game without calling finish, so makeHere does not run and no piece is made.
  const setDown = () => {
    if (station.control) notice.say(t(`prof.page.${CONTROL_WORDS[station.control].down}`));
    busy.value = null;
  };
  const plan = recipe && plans.get(recipe);
  // Null when the plan has no refusal or there is no recipe. Both buttons are disabled as long as
  // this holds a text, which is also shown above them.
  const refusal = plan?.refusal ? refusalText(host.who, bench, recipe!, plan) : null;
  // Null during quick work, so the recipe list stays in view and usable while the timer runs. Only
  // a timing game replaces it.
  const control = busy.value !== null && busy.value !== 'quick' ? busy.value : null;
  // Closing during a game only sets the work down and returns to the recipes; the next close shuts
  // the window. Tabs appear only where there are at least two stations.
  return (
    <Window
      title={t(`prof.page.${at.value}`)}
      size="large"
      page={control ? 'game' : 'recipes'}
      onClose={control ? setDown : close}
      {...(host.stations.length > 1 && {
        tabs: {
          list: host.stations.map((id) => ({ id, label: t(`prof.tab.${id}`) })),
          active: at.value,
          // Refused during any work. The recipe shown depends on the station, so a change in the
          // middle of a game would exchange the piece being worked on.
          onSelect: (id: StationId) => {
            if (busy.value !== null) {
              notice.refuse(t('prof.page.hands', { at: PURSES[at.value] ?? at.value }));
              return;
            }
            at.value = id;
            notice.say();
          },
        },
      })}
      footer={
        <>
          <b>{t('gear.gold', { gold: bench.maker.gold })}</b>
          <NoticeLine of={notice} />
        </>
      }
    >
      {control && recipe ? (
        <HandTrial
          control={control}
          name={recipeName(recipe)}
          strokes={recipe.strokes}
          wider={control === 'pans' && inPack(bench.pack, SKILLET) > 0 ? TOOL_WIDENING : 1}
          done={finish}
          setDown={setDown}
        />
      ) : (
        <div class="workbench">
          <div class="rows">
            <p class="plain">{placeText(host, at.value, bench)}</p>
            <TemperingRows station={at.value} bench={bench} showMessage={showMessage} />
            <RecipeList
              station={at.value}
              recipes={sorted}
              chosen={recipe}
              noteOf={(row) => stateText(row, bench, plans.get(row)!)}
              choose={(row) => {
                // After a game this row has the focus: one press too many must not remove the result.
                if (row === recipe) return;
                chosen.value = row;
                notice.say();
              }}
            />
            {at.value === 'enchant' && <Disenchanting bench={bench} wait={wait} showMessage={showMessage} />}
          </div>
          <div class="rows">
            {recipe && (
              <>
                <RecipeDetails
                  recipe={recipe}
                  bench={bench}
                  plan={plans.get(recipe)!}
                  heartwood={heartwood.value && reachable(bench, HEARTWOOD) > 0}
                />
                {takesHeartwood(recipe) && (
                  <SwitchRow
                    label={t('prof.page.heartwood', { n: reachable(bench, HEARTWOOD) })}
                    on={heartwood.value}
                    disabled={reachable(bench, HEARTWOOD) === 0}
                    onChange={(on) => (heartwood.value = on)}
                  />
                )}
                {recipe.family === 'clothing' && (
                  <ChoiceRow
                    label=""
                    value={dye.value}
                    choices={CLOTH_COLOURS.map(([word], value) => ({ value, label: t(`prof.page.${word}`) }))}
                    onChange={(value) => (dye.value = value)}
                  />
                )}
                {refusal && <p class="trouble">{refusal}</p>}
                <div class="buttons">
                  <Button
                    keepsFocus
                    disabled={busy.value !== null || refusal !== null}
                    onPress={() => begin(readSetting('Gameplay', 'GentleHands') ? 'quick' : 'plain')}
                  >
                    {t(`prof.page.${ACT_WORDS[recipe.act][0]}`)}
                  </Button>
                  {station.control && recipe.strokes > 0 && (
                    <Button
                      keepsFocus
                      disabled={busy.value !== null || refusal !== null}
                      onPress={() => begin('quick')}
                    >
                      {t(quickWord(at.value))}
                    </Button>
                  )}
                </div>
              </>
            )}
            {host.at === 'shop' && <Goods station={station} bench={bench} showMessage={showMessage} />}
            {NOTES[at.value] && <p class="note">{t(`prof.page.${NOTES[at.value]}`)}</p>}
          </div>
        </div>
      )}
    </Window>
  );
}

/** The recipes of a station by what the crafter can make: now, with more materials, or at a higher rank. */
function sortRecipes(plans: ReadonlyMap<Recipe, Plan>) {
  // Null in the list stands for recipes without a refusal.
  const those = (refusals: readonly Plan['refusal'][]) =>
    [...plans].flatMap(([recipe, { refusal }]) => (refusals.includes(refusal) ? [recipe] : []));
  // A recipe that lacks only the fee counts as 'now', since skill and materials suffice. Its
  // buttons stay disabled all the same, because the plan still has a refusal.
  return { now: those([null, 'fee']), soon: those(['needs']), later: those(['rank', 'path']) };
}

/** Text keys of the headings, where they differ from `craft.canMake`. */
const CAN: Partial<Record<StationId, string>> = { fire: 'fire.canCook', alchemy: 'alchemy.canBrew' };

/**
 * Shows the three groups in order of nearness, the last one folded and divided by family. A group
 * without recipes gets no heading.
 */
function RecipeList(props: {
  readonly station: StationId;
  readonly recipes: ReturnType<typeof sortRecipes>;
  readonly chosen: Recipe | null;
  noteOf(recipe: Recipe): string;
  choose(recipe: Recipe): void;
}) {
  const { station, recipes, chosen, noteOf, choose } = props;
  // The chosen row is found by identity, so chosen must be one of the very objects in these
  // groups.
  const rowsOf = (rows: readonly Recipe[]) =>
    rows.map((row) => (
      <ActionRow
        key={row.key}
        label={recipeName(row)}
        note={noteOf(row)}
        value={row === chosen ? '›' : ''}
        first={row === chosen}
        onPress={() => choose(row)}
      />
    ));
  const { now, soon, later } = recipes;
  return (
    <>
      {now.length > 0 && <Section title={t(`prof.page.${CAN[station] ?? 'craft.canMake'}`)} />}
      {rowsOf(now)}
      {soon.length > 0 && (
        <Section title={t(`prof.page.${station === 'alchemy' ? 'alchemy' : 'craft'}.wants`)} />
      )}
      {rowsOf(soon)}
      {later.length > 0 && (
        <FoldedRows label={t('prof.page.later', { n: later.length })}>
          {FAMILIES.map((family) => {
            // Goes through FAMILIES rather than the recipes, so the headings keep a fixed order
            // whatever order the recipes have.
            const rows = later.filter((row) => row.family === family);
            if (rows.length === 0) return null;
            const title = family === 'sculptor' ? 'mason.sculptors' : `family.${family}`;
            return (
              <div key={family}>
                <Section title={t(`prof.page.${title}`)} />
                {NOTES_OVER[family] && <p class="note">{t(`prof.page.${NOTES_OVER[family]}`)}</p>}
                {rowsOf(rows)}
              </div>
            );
          })}
        </FoldedRows>
      )}
    </>
  );
}

/** Materials that the station's keeper sells for silver. */
function Goods(props: {
  readonly station: StationRow;
  readonly bench: Bench;
  showMessage(line: string, refuses?: boolean): void;
}) {
  const { station, bench, showMessage } = props;
  const { work, maker } = bench;
  if (station.sells.length === 0) return null;
  // The row's note and the purchase both use this count, so the player gets the lot that was
  // offered. At a price of 19 it is 5 pieces for 95; at 20 it is 1 piece for 20.
  const countOf = (index: number) => (priceOfGoods(index) < SINGLE_PRICE ? LOT_SIZE : 1);
  const buy = (index: number) => {
    const n = countOf(index);
    // Null means that the purchase was refused. The message is then what the player has to pay
    // with, shown as a refusal.
    const cost = buyGoods(work, maker, index, n);
    showMessage(cost === null ? purseText(work, maker) : t('prof.page.stores.bought', { n }), cost === null);
  };
  return (
    <>
      <Section title={t('prof.counter', { coin: coinName() })} />
      {station.sells.map((index) => (
        <ActionRow
          key={index}
          label={thingName(templateOf(index)?.name ?? '')}
          note={t('prof.page.buy', {
            n: countOf(index),
            who: station.counter ?? '',
            cost: priceOfGoods(index) * countOf(index),
            coin: coinName(),
          })}
          onPress={() => buy(index)}
        />
      ))}
      {isTogether() && (
        <>
          <p class="note">{purseText(work, maker)}</p>
          <p class="note">{t('prof.silverFrom')}</p>
        </>
      )}
    </>
  );
}

/** Dyes for cloth by their text keys; the first leaves it undyed. */
const CLOTH_COLOURS: readonly (readonly [word: string, dye?: number])[] = [
  ['loom.undyed'],
  ['dye.red', DYES.Red],
  ['dye.blue', DYES.Blue],
  ['dye.green', DYES.Green],
  ['dye.yellow', DYES.Yellow],
  ['dye.purple', DYES.Purple],
  ['dye.white', DYES.White],
  ['dye.grey', DYES.Grey],
  ['dye.lightBrown', DYES.Brown],
  ['dye.darkBrown', DYES.Leather],
  ['dye.aquamarine', DYES.Teal],
];

/**
 * Gives an object to spread into the wishes, with no dye key at all for undyed cloth or other
 * families. Colour 2 of a clothing recipe gives DYES.Blue; colour 0 has no dye in its row and
 * gives an empty object. The test is against undefined, so a dye with code 0 would still count.
 */
function dyeOf({ family }: Recipe, colour: number): { readonly dye?: number } {
  const dye = family === 'clothing' ? CLOTH_COLOURS[colour]?.[1] : undefined;
  return dye === undefined ? {} : { dye };
}

/**
 * A fire has one text wherever it burns. For the rest the key is built from station and place: a
 * forge in a shop reads prof.page.forge.shop.
 */
function placeText({ at, who }: StationHost, id: StationId, { fee }: Bench): string {
  if (id === 'fire') return t('prof.page.fire.here');
  return t(`prof.page.${id}.${at === 'shop' ? 'shop' : 'home'}`, { fee, who });
}

/**
 * Expects a plan that was refused. The last line serves 'rank' and has no test of its own, so a
 * new kind of refusal needs its own line above it.
 */
function refusalText(who: string, bench: Bench, recipe: Recipe, { refusal, fee }: Plan): string {
  const purse = PURSES[recipe.station] ?? recipe.station;
  if (refusal === 'fee') return t(`prof.page.purse.${purse}`, { fee, have: bench.maker.gold, who });
  if (refusal === 'needs') return t('prof.page.craft.lacks', { stuff: missingText(recipe, bench) });
  if (refusal === 'path') return t(`prof.needsPath.${recipe.family}`);
  return t('prof.needsRank', { profession: t(`prof.name.${professionOf(recipe)}`), rank: recipe.rank });
}

/**
 * The station in first is the tab that is open at the start. The window gets its own close
 * function from showWindow, whose result goes back to the caller.
 */
export const showStation = (host: StationHost, first: StationId): (() => void) =>
  showWindow((close) => <Station host={host} first={first} close={close} />);
