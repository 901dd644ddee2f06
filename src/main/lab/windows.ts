/** The player's windows without a world behind them: `?lab=windows&open=inventory`, `&skin=classic`. */

import { seededRandom } from '../../core/random';
import { CLASSES } from '../../rules/character/classes';
import { createCharacter } from '../../rules/character/createCharacter';
import { RACES } from '../../rules/character/races';
import type { Entity } from '../../rules/entity';
import { makeByName, makeItem } from '../../rules/items/makeItem';
import { pickUp } from '../../rules/items/pack';
import { rollLoot } from '../../rules/loot/lootTables';
import { makeRecipe } from '../../rules/magic/brewing';
import { POTIONS } from '../../rules/magic/potions';
import { stockShop } from '../../rules/shops/stock';
import { restPreview } from '../../rules/survival/rest';
import { pageWish, reportLoaded } from '../../systems/pageReport';
import { setPref } from '../../systems/settings/uiPrefs';
import { type SheetPage, showCharacterSheet } from '../../ui/character/characterSheet';
import { mountEnhancedLevelUp } from '../../ui/character/enhancedLevelUp';
import { showRestWindow } from '../../ui/character/restWindow';
import { mountEnhancedInventory } from '../../ui/inventory/enhancedInventory';
import { showQuestJournal } from '../../ui/journal/questJournal';
import { showToldScene } from '../../ui/journal/toldScene';
import { attachMessageBoxes } from '../../ui/parts/messageBox';
import { mountEnhancedTalk } from '../../ui/talk/enhancedTalk';
import { showBank } from '../../ui/trade/bankWindow';
import { mountEnhancedTrade } from '../../ui/trade/enhancedTrade';
import { showItemMaker } from '../../ui/trade/itemMaker';
import { showPotionMaker } from '../../ui/trade/potionMaker';
import { showServices } from '../../ui/trade/serviceList';
import { showSpellMaker } from '../../ui/trade/spellMaker';
import { lookOf } from '../../world/quests/questPeople';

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

const sheet = (page: SheetPage) => (entity: Entity) => {
  entity.readyToLevelUp = true;
  entity.activeEffects.push(
    {
      kind: 'fortify',
      source: 'spell:a',
      name: 'Fortify Strength',
      magnitude: 12,
      minutesLeft: 9,
      stat: 'strength',
    },
    { kind: 'light', source: 'worn:16', name: 'Light', magnitude: 1, minutesLeft: null },
  );
  return showCharacterSheet(
    {
      entity,
      cast: () => {},
      endEffect: () => {},
      levelUp: () => {},
      felt: () => 'The air feels like 21 °C.',
      law: () => [{ region: 'Corvelline', word: 'Decent', notes: [] }],
      holdings: () => [{ label: 'Account in Corvelline', value: '1200 gold' }],
      family: () => [{ label: 'Lysise Copperham', note: 'Wed to you' }],
      rest: () => {},
      useMagicItem: () => {},
    },
    page,
  );
};

const rest = (entity: Entity) =>
  showRestWindow(
    {
      preview: restPreview(entity),
      noSleep: null,
      begin: () => {},
      hour: () => null,
      healed: () => false,
      finish: () => [],
      vitals: () => ({ health: 0.5, fatigue: 0.4, magicka: 0.8 }),
      clock: () => '12:30',
    },
    () => {},
  );

const lines = (text: string) => ({ lines: text.split('\n').map((row) => ({ text: row, centred: false })) });

const journal = () => {
  const entry = {
    id: 1,
    name: 'It Got In Through the Kitchen',
    entries: [lines('There is a bear in a kitchen in Ashford. I have a day to persuade it to leave.')],
    isMainStory: false,
    companions: ['Wilard Woodham'],
    timeLeft: 1300,
    places: [{ where: 'The Woodham House, Ashford', note: null, find: null, town: 'Ashford' }],
  };
  const finished = [
    { id: 2, name: 'Not a House Cat', won: true, endedAt: 9000, beginsAgain: false },
    { id: 3, name: 'The Letter', won: false, endedAt: 12000, beginsAgain: true },
  ];
  const nothing = () => '';
  showQuestJournal(
    {
      model: () => ({ active: [entry], finished, hidden: [] }),
      notes: () => [{ at: 8000, rows: ['The third stone from the left is loose.'] }],
      strike: nothing,
      pinned: null,
      pin: nothing,
      shelved: () => [],
      hide: nothing,
      show: nothing,
      restart: nothing,
      reclaim: nothing,
      repair: nothing,
    },
    pageWish('page') === 'ended' ? 'ended' : 'lasting',
    () => {},
  );
};

const WINDOWS: Readonly<Record<string, (entity: Entity) => void>> = {
  stats: sheet('stats'),
  skills: sheet('skills'),
  spells: sheet('spells'),
  combat: sheet('combat'),
  standing: sheet('standing'),
  level: (entity) => {
    entity.readyToLevelUp = true;
    mountEnhancedLevelUp(entity);
  },
  rest,
  talk: () =>
    mountEnhancedTalk({
      name: 'Lysbert Northham',
      look: 'innkeeperMan',
      coat: 0,
      about: 'The Laughing Herring',
      greeting: 'Good day, stranger.',
      topics: () => [
        {
          label: 'A room for the night',
          answer: () => {
            const services = () => [{ label: 'One night', price: 7, buy: () => 'The room is yours.' }];
            showServices({ title: 'Rooms', nothing: '', gold: () => 90, services });
            return null;
          },
        },
        {
          label: 'Where is…',
          topics: () => [{ label: 'The Keen Edge', answer: () => 'It is north of here.' }],
        },
        { label: 'Any news?', answer: () => 'Spiders. In the mine. Again. I moved to town for this?' },
      ],
    }),
  trade: (entity) =>
    mountEnhancedTrade({
      title: 'Crooked Lantern Goods',
      customer: entity,
      shop: { building: 9, quality: 8, shelves: stockShop(9, 8, seededRandom(2)) },
    }),
  journal,
  told: () =>
    showToldScene({
      title: 'Clavicus Vile',
      rows: [
        '"Congratulations!" There is a small, cheerful gentleman in the room, and a large dog, and both of them look at you as if you were dinner.',
        '"You are our thousandth customer! You may have a wish."',
      ],
      picture: lookOf({ faction: 1, sex: 'male' }),
      choices: ['Yes', 'No'],
    }),
  enchant: (entity) => showItemMaker(entity, 12),
  spell: showSpellMaker,
  brew: (entity) => {
    const [potion] = POTIONS;
    entity.items.push(makeRecipe(potion!), ...potion!.recipe.ingredients.map((index) => makeItem(index, 2)));
    showPotionMaker(entity);
  },
  bank: () =>
    showBank({
      title: 'The Old Bank',
      figures: () => [['You carry', '120 gold']],
      deals: () => [{ label: 'Pay in gold', note: 'It is safe here.', most: 120, deal: () => 'Done.' }],
    }),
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
  attachMessageBoxes();
  if (pageWish('skin') === 'classic') setPref('skin', 'classic');
  document.body.style.background = '#2b3a33';
  WINDOWS[pageWish('open') ?? 'inventory']?.(someone());
  await document.fonts.ready;
  setTimeout(() => reportLoaded(), 400);
}
