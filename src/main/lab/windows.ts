/** The player's windows without a world behind them: `?lab=windows&open=inventory`. */

import { seededRandom } from '../../core/random';
import { CLASSES } from '../../rules/character/classes';
import { createCharacter } from '../../rules/character/createCharacter';
import { RACES } from '../../rules/character/races';
import type { Entity } from '../../rules/entity';
import { makeByName } from '../../rules/items/makeItem';
import { pickUp } from '../../rules/items/pack';
import { rollLoot } from '../../rules/loot/lootTables';
import { startLanguage } from '../../systems/language/language';
import { pageWish, reportLoaded } from '../../systems/pageReport';
import { mountEnhancedInventory } from '../../ui/inventory/enhancedInventory';
import { attachMessageBoxes } from '../../ui/parts/messageBox';

/** Somebody with a day's work behind them. */
function someone(): Entity {
  const career = CLASSES.find(({ name }) => name === (pageWish('class') ?? 'Battlemage'))!;
  const random = seededRandom(5);
  const race = RACES[Number(pageWish('race') ?? 4)]!;
  const face = 3;
  const who = { name: 'Ysolde of Ravenfield', gender: 'female', race, career, face } as const;
  const entity = createCharacter({ ...who, attributes: career.attributes }, random);
  for (const kind of ['chest', 'crypt', 'library']) {
    const things = rollLoot(kind, { level: 6 }, random);
    for (const item of [...things]) pickUp(entity, item, things);
  }
  for (const name of ['Cart', 'Steel:Helm', 'Iron:Greaves']) entity.items.push(makeByName(name));
  entity.health = Math.round(entity.maxHealth * 0.6);
  entity.gold = 412;
  return entity;
}

const WINDOWS: Readonly<Record<string, (entity: Entity) => void>> = {
  inventory: (entity) =>
    mountEnhancedInventory({
      entity,
      other: { title: 'Chest', items: rollLoot('chest', { level: 8 }, seededRandom(3)) },
      wagonAtHand: true,
      use: () => null,
      canUse: () => true,
      changed: () => {},
      closed: () => {},
    }),
};

export async function show(): Promise<void> {
  await startLanguage();
  attachMessageBoxes();
  document.body.style.background = '#2b3a33';
  WINDOWS[pageWish('open') ?? 'inventory']?.(someone());
  await document.fonts.ready;
  setTimeout(() => reportLoaded(), 400);
}
