/** Using an item from the pack: drinks, bandages, books, maps, lights and enchanted items. */

import { SOUND } from '../../core/codes/sounds';
import { isDead } from '../../rules/character/vitals';
import type { Entity, SpellRecord } from '../../rules/entity';
import { isBroken } from '../../rules/items/condition';
import { unequipItem } from '../../rules/items/equip';
import type { ItemRecord } from '../../rules/items/item';
import { useRegistered } from '../../rules/items/itemUses';
import { burningLight, givesLight, kindle, putOut } from '../../rules/items/lights';
import { isMap } from '../../rules/items/maps';
import { takeFromList } from '../../rules/items/stacks';
import { templateNamed } from '../../rules/items/templates';
import { ingredientNames, recipeOn } from '../../rules/magic/brewing';
import { drink, drinkable } from '../../rules/magic/potions';
import { spellNotice } from '../../rules/magic/spellNotice';
import { useItem } from '../../rules/magic/useItem';
import { liveVampirism } from '../../rules/magic/vampirism';
import { bandage } from '../../rules/survival/bandage';
import { draughtsIn, drinkFromSkin, eat, isWaterskin } from '../../rules/survival/eat';
import { foodOf } from '../../rules/survival/food';
import { nameOf } from '../../rules/tableNames';
import { listText, t } from '../../text/textManager';
import { purposeLines } from '../../ui/inventory/itemPurpose';
import { itemName, questLine } from '../../ui/inventory/itemWords';
import { readBookItem } from '../../ui/journal/bookWindow';
import { messageBox } from '../../ui/notify';
import { secretPlace } from '../travel/secretPlaces';
import type { WorldRuntime } from '../worldRuntime';

const BANDAGE = templateNamed('Bandage').index;

/** Returns a message about the result, or null if none is needed. */
export function usePlayerItem(
  world: WorldRuntime,
  item: ItemRecord,
  release: (spell: SpellRecord) => void,
): string | null {
  const { player } = world;
  // The pack may still be open when the player dies.
  if (isDead(player)) return null;
  // Only 'told' ends the use here. Any other answer, such as 'done', lets the item go on to its
  // normal effect and merely suppresses the no-use text at the end.
  const forQuest = item.quest ? world.quests.useItem(item.quest) : null;
  if (forQuest === 'told') return null;
  if (item.letter) {
    void messageBox(item.letter.split('\n'), { title: itemName(item) });
    return null;
  }
  const isUsedUp =
    isMap(item) ||
    drinkable(item) !== undefined ||
    foodOf(item) !== undefined ||
    item.templateIndex === BANDAGE ||
    givesLight(item);
  // Must stand before the branches below that drink, eat, apply, read or light the item, so that a
  // quest item of these kinds is refused first. Quest books, recipes and enchanted items still
  // work.
  if (item.questItem && isUsedUp) return questLine(item);
  if (isMap(item)) return readMap(world, item);
  if (item.group === 'Books') {
    world.playAt(SOUND.PageTurn, world.body.eye);
    readBookItem(item);
    return null;
  }
  const recipe = recipeOn(item);
  if (recipe) {
    void messageBox(ingredientNames(recipe.recipe.ingredients), { title: nameOf('potion', recipe.name) });
    return null;
  }
  if (drinkable(item)) {
    // A shallow copy is enough, because gainText compares only the numbers health, fatigue and
    // magicka, which drinking changes on the player itself.
    const before = { ...player };
    const outcome = drink(player, item);
    if (!outcome) return null;
    // An empty list of hits also counts as needless, so no drinking sound is played then.
    const isNeedless = outcome.hits.every((hit) => hit.outcome === 'needless');
    if (!isNeedless) world.playAt(SOUND.Drink, world.body.eye);
    // The first text that is not empty wins: points gained, then the spell notice, then the names
    // of the effects.
    return (
      gainText(before, player) ||
      spellNotice(outcome, { player, target: player, name: '' }) ||
      listText(outcome.hits.map(({ name }) => nameOf('effect', name)))
    );
  }
  if (isWaterskin(item)) {
    if (!drinkFromSkin(player, item, world.clock.ownMinutes)) return t('gear.skin.empty');
    world.playAt(SOUND.Drink, world.body.eye);
    return t('gear.skin.left', { n: draughtsIn(item) });
  }
  // A falsy result means that the item was not eaten or drunk, and the checks below go on with it.
  const eaten = eat(player, item, world.clock.ownMinutes, Math.random);
  if (eaten) {
    world.playAt(eaten === 'drunk' ? SOUND.Drink : SOUND.Eat, world.body.eye);
    // Vampirism replaces only the text for 'eaten'; other results keep their own message.
    return t(eaten === 'eaten' && liveVampirism(player) ? 'gear.tasteless' : `gear.${eaten}`);
  }
  if (item.templateIndex === BANDAGE) {
    // Returns before bandage() is called, so a player at full health does not use one.
    if (player.health >= player.maxHealth) return t('gear.notHurt');
    const bandaged = bandage(item, player.items, player);
    return bandaged ? t('gear.bandaged', { points: bandaged.healed }) : t('gear.noUse');
  }
  if (givesLight(item)) return useLight(player, item);
  const answer = useRegistered(item, player.items);
  if (answer) return answer.text;
  // Null means that no tool handler took the item. An empty string means that one did but has
  // nothing to say, so the search ends there and the caller gets null.
  const worked = world.crafts.useTool.first(item);
  if (worked !== null) return worked || null;
  const used = useItem(player, item);
  // Nothing was cast or learnt, so the player gets a reason: broken first, then what the item is
  // for, then silence if a quest reacted, and the general no-use text last.
  if (!used) {
    if (isBroken(item)) return t('gear.refuse.broken', { name: itemName(item) });
    return purposeLines(item).join(' · ') || (forQuest ? null : t('gear.noUse'));
  }
  for (const spell of used.spells) release(spell);
  // Otherwise a broken ring would be worn, and work, until the next fight.
  if (used.spent) unequipItem(player, item);
  // Comes before the text for a spent item, so an item that is spent without releasing a spell is
  // still reported as learnt.
  if (used.spells.length === 0) return t('gear.learnt');
  return used.spent
    ? t('gear.spent', { name: itemName(item) })
    : listText(used.needed.map(({ name }) => nameOf('spell', name))) || null;
}

/** "+24 health": the points that a drink has restored. */
const gainText = (before: Entity, after: Entity): string =>
  listText(
    (['health', 'fatigue', 'magicka'] as const)
      .map((pool) => [pool, Math.round(after[pool] - before[pool])] as const)
      .flatMap(([pool, points]) => (points > 0 ? [t(`gear.gives.${pool}`, { points })] : [])),
  );

/** Adds the place to the travel map and uses up the paper. */
function readMap(world: WorldRuntime, item: ItemRecord): string {
  world.playAt(SOUND.PageTurn, world.body.eye);
  // The result is a function that is called only after the paper is taken. If there is no place to
  // learn, the paper stays in the pack, though the page sound has already played.
  const learn = secretPlace(world);
  if (!learn) return t('gear.map.known');
  takeFromList(world.player.items, item, 1);
  return t('gear.map.read', { place: learn() });
}

/** Lights it, or puts it out if it is burning. */
function useLight(player: Entity, item: ItemRecord): string {
  // Compares the kind of light, not the single item: while one torch burns, using another torch of
  // the same template puts the burning one out.
  if (burningLight(player)?.index === item.templateIndex) {
    putOut(player);
    return t('gear.putOut');
  }
  // Null from kindle means success; any other result is reported as lack of oil.
  return t(kindle(player, item) === null ? 'gear.lit' : 'gear.noOil');
}
