/** The cauldron: ingredients from the pack, those that the player has gathered, and recipes. */

import { useSignal } from '@preact/signals';
import type { Shelf } from '../../rules/crafts/stores';
import type { Entity } from '../../rules/entity';
import type { ItemRecord } from '../../rules/items/item';
import { countOf } from '../../rules/items/stacks';
import { brew, ingredientNames, isIngredient, recipesOf } from '../../rules/magic/brewing';
import { itemsOfBag } from '../../rules/shops/trade';
import { nameOf } from '../../rules/tableNames';
import { listText } from '../../text/textManager';
import { ItemRow, itemId } from '../inventory/itemRow';
import { sorted } from '../inventory/itemTabs';
import { itemName } from '../inventory/itemWords';
import { KeyButton } from '../parts/keyPrompt';
import { NoticeLine, useNotice } from '../parts/notice';
import { ActionRow } from '../parts/rows';
import { Window } from '../parts/window';
import { showWindow } from '../parts/windowStack';
import { playUiSound } from '../skin/uiSounds';
import { t } from '../words';
import '../inventory/inventory.css';
import './trade.css';

/**
 * Counts single units, not different ingredients: three of one herb take up three of the eight
 * places.
 */
const MAX_INGREDIENTS = 8;

interface PotionMakerProps {
  readonly entity: Entity;
  readonly gathered: Shelf;
  close(): void;
}

/**
 * Ingredients come from two places, the player's items and the gathered shelf, and are shown as
 * one list. Rows and recipes only fill the cauldron signal; nothing is handed to brew() until the
 * boil button is pressed. The items of the entity are not signals, so the list is built anew on
 * each redraw, which a change of the cauldron sets off.
 */
function PotionMaker({ entity, gathered, close }: PotionMakerProps) {
  // Holds the item records themselves, one entry per unit, so a stack added twice stands here
  // twice. The array is replaced rather than pushed to, because a signal only notices a new value.
  const cauldron = useSignal<readonly ItemRecord[]>([]);
  const notice = useNotice();
  // The signal keeps what it read when the window opened, so it has to be set again after brewing.
  const ownHerbs = useSignal(itemsOfBag(gathered));
  const pack = sorted([...entity.items, ...ownHerbs.value]).filter(isIngredient);
  // Compares by identity, so two separate stacks of the same herb are counted apart.
  const inCauldron = (item: ItemRecord) => cauldron.value.filter((other) => other === item).length;
  // A press does nothing once the cauldron is full or holds as many units as the stack has: with a
  // stack of 3, the fourth press is ignored.
  const add = (item: ItemRecord) => {
    if (cauldron.value.length < MAX_INGREDIENTS && inCauldron(item) < countOf(item))
      cauldron.value = [...cauldron.value, item];
  };
  // Recipes that can be filled come first: `missing` is empty for them, which sorts as 0 against
  // 1. The sort is stable, so within both groups the order of recipesOf stays.
  const recipes = recipesOf(entity)
    .map((potion) => {
      // Keeps one place per ingredient, with undefined where the pack has none, so places match
      // those of the recipe. If the second of three is lacking, `missing` names just that one and
      // `things` holds the other two.
      const found = potion.recipe.ingredients.map((index) =>
        pack.find(({ templateIndex }) => templateIndex === index),
      );
      return {
        potion,
        things: found.filter((item) => item !== undefined),
        missing: ingredientNames(potion.recipe.ingredients.filter((_, place) => !found[place])),
      };
    })
    .sort((a, b) => Number(a.missing !== '') - Number(b.missing !== ''));
  // The contents must be handed to brew() before the cauldron is emptied. It is emptied after a
  // failure as well, so a mixture that gives nothing has to be put together again.
  const boil = () => {
    const potion = brew(entity, cauldron.value, gathered);
    cauldron.value = [];
    // The shelf was handed to brew() too, so its herbs are read again in case some were used;
    // otherwise the list could still offer them.
    ownHerbs.value = itemsOfBag(gathered);
    notice.say(potion ? t('brew.done', { name: itemName(potion) }) : t('brew.nothing'), !potion);
    playUiSound(potion ? 'PickUp' : 'ButtonClick');
  };
  return (
    <Window
      title={t('brew.title')}
      size="large"
      onClose={close}
      footer={
        <>
          <KeyButton
            does="agree"
            label={t('brew.boil')}
            disabled={cauldron.value.length === 0}
            onPress={boil}
          />
          <KeyButton does="all" label={t('brew.empty')} onPress={() => (cauldron.value = [])} />
          <NoticeLine of={notice} />
        </>
      }
    >
      <div class="trade">
        <div class="list">
          <header>
            <h3>{t('brew.ingredients')}</h3>
          </header>
          <div class="rows">
            {pack.map((item, place) => (
              <ItemRow
                key={itemId(item)}
                item={item}
                first={place === 0}
                staged={inCauldron(item) > 0}
                value={`${inCauldron(item)} / ${countOf(item)}`}
                onPress={() => add(item)}
              />
            ))}
            {pack.length === 0 && <p class="nothing">{t('brew.noIngredients')}</p>}
          </div>
        </div>
        <div class="list">
          <header>
            <h3>{t('brew.recipes')}</h3>
          </header>
          <div class="rows">
            {recipes.map(({ potion, things, missing }) => (
              <ActionRow
                key={potion.key}
                label={nameOf('potion', potion.name)}
                note={
                  missing
                    ? t('prof.page.craft.lacks', { stuff: missing })
                    : ingredientNames(potion.recipe.ingredients)
                }
                disabled={missing !== ''}
                onPress={() => {
                  // Replaces what was in the cauldron instead of adding to it. The row is disabled
                  // while anything is missing, so `things` has an entry for each ingredient here.
                  cauldron.value = things;
                }}
              />
            ))}
            {recipes.length === 0 && <p class="nothing">{t('brew.noRecipes')}</p>}
          </div>
        </div>
        <p class="wares">{listText(cauldron.value.map(itemName)) || t('brew.hint')}</p>
      </div>
    </Window>
  );
}

export const showPotionMaker = (entity: Entity, gathered: Shelf): (() => void) =>
  showWindow((close) => <PotionMaker entity={entity} gathered={gathered} close={close} />);
