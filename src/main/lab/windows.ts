/**
 * The player's windows without a world: `?lab=windows&open=inventory`, `&skin=classic`. The global `turnTo(name)` opens
 * another one and returns the milliseconds it took; `speak`, `wear` and `enlarge` change language, skin and letters.
 */

import { BUILDING, CLIMATE } from '../../core/codes/places';
import { seededRandom } from '../../core/random';
import { WORLD_HEIGHT, WORLD_WIDTH } from '../../core/units';
import { portraitOf } from '../../life/towns/resident';
import { STAGES } from '../../rules/character/chargen';
import { CLASSES } from '../../rules/character/classes';
import { createCharacter } from '../../rules/character/createCharacter';
import { setMasterSkills } from '../../rules/character/masterSkills';
import { RACES } from '../../rules/character/races';
import type { Entity } from '../../rules/entity';
import { makeByName, makeItem } from '../../rules/items/makeItem';
import { pickUp } from '../../rules/items/pack';
import { rollLoot } from '../../rules/loot/lootTables';
import { applyRarity } from '../../rules/loot/rarity';
import { makeRecipe } from '../../rules/magic/brewing';
import { POTIONS } from '../../rules/magic/potions';
import { leaveForRepair } from '../../rules/shops/repairs';
import { stockShop } from '../../rules/shops/stock';
import { restPreview } from '../../rules/survival/rest';
import { travelMap } from '../../rules/travel/mapFilters';
import { queryParam, reportLoaded } from '../../systems/pageReport';
import { type SheetPage, showCharacterSheet } from '../../ui/character/characterSheet';
import { mountEnhancedLevelUp } from '../../ui/character/enhancedLevelUp';
import { showMasterSkills } from '../../ui/character/masterSkillsWindow';
import { showRestWindow } from '../../ui/character/restWindow';
import type { QuickShelf } from '../../ui/hud/quickKeys';
import { mountEnhancedInventory } from '../../ui/inventory/enhancedInventory';
import { mountReforgeWindow, REFORGE_SMITH_PAGES } from '../../ui/inventory/reforgeWindow';
import { showCutscene } from '../../ui/journal/cutscene';
import { showQuestJournal } from '../../ui/journal/questJournal';
import { showDungeonMap } from '../../ui/map/dungeonMap';
import { showTownMap } from '../../ui/map/townMap';
import { showTravelMap } from '../../ui/map/travelMap';
import { attachMessageBoxes } from '../../ui/parts/messageBox';
import { closeAllWindows } from '../../ui/parts/windowStack';
import { mountEnhancedTalk } from '../../ui/talk/enhancedTalk';
import { showBank } from '../../ui/trade/bankWindow';
import { mountEnhancedTrade, showRepairs } from '../../ui/trade/enhancedTrade';
import { showItemMaker } from '../../ui/trade/itemMaker';
import { showPotionMaker } from '../../ui/trade/potionMaker';
import { showServices } from '../../ui/trade/serviceList';
import { showSpellMaker } from '../../ui/trade/spellMaker';
import { lookOf } from '../../world/quests/questPeople';
import { showCreation } from './chargen';
import { looks } from './looks';
import { PLACE_WINDOWS } from './placeWindows';
import { playBelow } from './playBelow';
import { missedByHands } from './reach';
import { TABLE_WINDOWS } from './tableWindows';
import { TOGETHER_WINDOWS } from './togetherWindows';
import { WORK_WINDOWS } from './workWindows';

/** A sample character with some loot, wounds and gold. */
function sampleCharacter(): Entity {
  const career = CLASSES.find(({ name }) => name === (queryParam('class') ?? 'Battlemage'))!;
  const random = seededRandom(5);
  const race = RACES[Number(queryParam('race') ?? 4)]!;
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

const NO_QUICK_KEYS: QuickShelf = { names: () => [], put: () => {} };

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
      quick: NO_QUICK_KEYS,
      weapon: null,
      cast: () => {},
      endEffect: () => {},
      levelUp: () => {},
      felt: () => 'The air feels like 21 °C.',
      minutes: () => 0,
      highestRank: () => 9,
      owedBy: () => 0,
      law: () => [{ region: 'Corvelline', word: 'Decent', notes: [] }],
      holdings: () => [{ label: 'Account in Corvelline', value: '1200 gold' }],
      age: () => 31,
      family: () => [{ label: 'Lysise Copperham', note: 'Married to you' }],
      rest: () => {},
      useMagicItem: () => {},
    },
    page,
  );
};

const rest = (entity: Entity) =>
  showRestWindow(
    {
      preview: () => restPreview(entity),
      hoursUntilWell: () => 9,
      hoursUntilMorning: () => 9,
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

const lines = (text: string) => ({ lines: text.split('\n').map((row) => ({ text: row })) });

const journal = () => {
  const entry = {
    id: 1,
    name: 'It Got In Through the Kitchen',
    entries: [lines('There is a bear in a kitchen in Ashford. I have a day to persuade it to leave.')],
    pages: [lines('"It got in through the kitchen," says Orla Fenn. "It will not get out the same way."')],
    next: 'Defeat the bear: House 4',
    isMainStory: false,
    companions: ['Wilard Woodham'],
    timeLeft: 1300,
    places: [{ where: 'The Woodham House, Ashford', note: null, find: null, town: 'Ashford' }],
  };
  const pages = [['"That was no cat," says Wilard Woodham.']];
  const finished = [
    {
      id: 2,
      name: 'Not a House Cat',
      verdict: 'won',
      pages,
      endedAt: 9000,
      giver: 'Orla Fenn',
      region: 'Corvelline',
      beginsAgain: false,
    },
    {
      id: 3,
      name: 'The Letter',
      verdict: 'otherwise',
      pages: [],
      endedAt: 12000,
      giver: 'Orla Fenn',
      region: 'Corvelline',
      beginsAgain: true,
    },
  ] as const;
  const nothing = () => '';
  showQuestJournal(
    {
      model: () => ({ active: [entry], finished, hidden: [] }),
      notes: () => [{ at: 8000, rows: ['The third stone from the left is loose.'] }],
      advice: () => [['LEVERS', 'If a passage ends in nothing, look for what can be pulled.']],
      strike: nothing,
      pinned: null,
      followed: null,
      pin: nothing,
      shelved: () => [],
      hide: nothing,
      show: nothing,
      restart: nothing,
      reclaim: nothing,
      abandon: nothing,
      share: () => nothing,
      promised: () => [{ name: 'Work at sea', task: 'Bring 6 Grain to Corvelline', timeLeft: 4000 }],
      hunts: () => [
        {
          id: 'hunt:1',
          name: 'Bounty: the Red Hands',
          text: '240 gold for clearing their camp, north of Ashford.',
        },
      ],
      clearArchive: nothing,
    },
    queryParam('page') === 'ended' ? 'ended' : 'lasting',
    () => {},
  );
};

/** The other stages of character creation. */
const CREATION = Object.fromEntries(
  STAGES.slice(1, -1).map((stage) => [`creation-${stage}`, () => showCreation(stage)]),
);

const WINDOWS: Readonly<Record<string, (entity: Entity) => void>> = {
  stats: sheet('stats'),
  skills: sheet('skills'),
  masters: (entity) => {
    setMasterSkills(entity, true);
    entity.skills[entity.career.primarySkills[0]!] = 100;
    showMasterSkills(entity);
  },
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
      face: portraitOf({ look: 'innkeeperMan', coat: 0 }),
      about: 'The Laughing Herring',
      greeting: 'Good day, stranger.',
      topics: () => [
        {
          label: 'A room for the night',
          answer: () => {
            let gold = 90;
            const buy = () => {
              gold -= 7;
              return 'The room is yours.';
            };
            const all = [
              { label: 'A hot bath', price: 7, buy },
              { label: 'One night', price: 7, buy },
            ];
            // There is one bath.
            const services = () => all.slice(gold < 90 ? 1 : 0);
            showServices({ title: 'Rooms', nothing: '', gold: () => gold, services });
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
      bag: new Map(),
      shop: { building: 9, quality: 8, shelves: stockShop(9, 8, seededRandom(2)) },
      isNeeded: () => false,
    }),
  repairs: (entity) => {
    const smith = { key: '', name: 'The Keen Edge, Ravenfield', quality: 8 };
    const [mace, helm] = ['Iron:Mace', 'Steel:Helm'].map((name, fresh) => {
      const item = makeByName(name);
      item.currentCondition = ((item.maxCondition ?? 0) * fresh) / 2;
      entity.items.push(item);
      return item;
    });
    entity.gold = 10_000;
    leaveForRepair(entity, [mace!, helm!], smith, 0);
    return showRepairs({ title: 'The Keen Edge', smith, customer: entity, now: () => 7 * 60 });
  },
  journal,
  told: () =>
    showCutscene({
      title: 'Clavicus Vile',
      rows: [
        '"Congratulations!" There is a small, cheerful gentleman in the room, and a large dog, and both of them look at you as if you were dinner.',
        '"You are our thousandth customer! You may have a wish."',
      ],
      picture: lookOf({ faction: 1, sex: 'male' }),
      choices: ['Yes', 'No'],
    }),
  town: () => {
    const autoMapData = new Uint8Array(64 * 64);
    const groundData = new Uint8Array(16 * 16).fill(2);
    const houses = [
      BUILDING.Tavern,
      BUILDING.Temple,
      BUILDING.House1,
      BUILDING.GeneralStore,
      BUILDING.GuildHall,
    ];
    const places = houses.map((type, index) => {
      const [column, row] = [6 + (index % 3) * 20, 8 + Math.floor(index / 3) * 26];
      for (let cell = 0; cell < 80; cell++)
        autoMapData[(row + Math.floor(cell / 10)) * 64 + column + (cell % 10)] = type + 1;
      const [x, z] = [(column + 5) / 64, (row + 4) / 64];
      return { name: `The Crooked House ${index}`, kind: 'House', type, x, z, marked: index === 1 };
    });
    showTownMap({
      name: 'Ravenfield',
      width: 1,
      height: 1,
      blocks: [{ block: { fldHeader: { autoMapData, groundData } }, column: 0, row: 0 }],
      player: { x: 0.45, z: 0.5, yaw: 0.6 },
      places,
      goals: [{ x: 0.7, z: 0.6 }],
      signs: [{ kind: 'mates', name: 'Hild Northam', x: 0.3, z: 0.4 }],
      mark: () => {},
    });
  },
  travel: () => {
    const size = WORLD_WIDTH * WORLD_HEIGHT;
    const [nothing, land] = [new Uint8Array(size), new Uint8Array(size).fill(CLIMATE.Woodlands)];
    const atlas = {
      climates: land,
      heights: new Uint8Array(size).fill(30),
      shore: new Float32Array(size).fill(20),
      roads: nothing,
      tracks: nothing,
      rivers: nothing,
      streams: nothing,
      light: new Int16Array(size),
      wash: new Uint8Array(size * 3).fill(210),
      regions: nothing,
      regionNames: [],
    };
    const here = { x: 200, y: 200 };
    const places = ['Ravenfield', 'Ashford', 'Nether Grenelmoor'].map((name, index) => {
      const pixel = { x: 205 + index * 4, y: 196 + index * 5 };
      return { name, region: 'Corvelline', kind: 'towns', rank: index + 1, pixel } as const;
    });
    showTravelMap({
      here,
      atlas,
      places: [...places, { ...places[0]!, name: 'The bear', kind: 'spots', rank: 0, isGoal: true }],
      gold: 90,
      hindrance: null,
      options: { speedCautious: true, travelShip: true, sleepModeInn: true },
      filters: travelMap.filters,
      marked: null,
      mark: () => {},
      spotAt: () => null,
      plan: () => ({ days: 2, minutes: 2000, gold: 12, bySea: 0, aboard: false }),
      luggage: () => 'Your horse comes along.',
      sails: () => true,
      arrival: () => 'You arrive at 23:40, when the gates are locked.',
      shows: { ways: true, rivers: true, streams: true, sized: true, names: '#2a1a12', marked: '#8f2a1c' },
      travel: () => {},
      walk: () => {},
      walkGoal: (to) => to,
    });
  },
  dungeon: () => {
    const cells = Array.from({ length: 90 }, (_, cell) => [cell % 15, Math.floor(cell / 15)] as const);
    showDungeonMap({
      name: 'The Old Crypt',
      floors: [{ level: 0, cells, wet: cells.slice(0, 9), stairs: cells.slice(40, 43) }],
      here: 0,
      player: { x: 4, z: 3, yaw: 1 },
      marks: [{ x: 8, z: 2, floor: 0, sign: 'exit' }],
    });
  },
  race: () => showCreation(),
  ...CREATION,
  ...WORK_WINDOWS,
  ...TOGETHER_WINDOWS,
  ...TABLE_WINDOWS,
  ...PLACE_WINDOWS,
  enchant: (entity) => showItemMaker(entity, 12),
  spell: showSpellMaker,
  brew: (entity) => {
    const [potion] = POTIONS;
    entity.items.push(makeRecipe(potion!), ...potion!.recipe.ingredients.map((index) => makeItem(index, 2)));
    showPotionMaker(entity, new Map());
  },
  bank: () =>
    showBank({
      title: 'The Old Bank',
      figures: () => [['You carry', '120 gold']],
      deals: () => [{ label: 'Pay in gold', note: 'It is safe here.', most: 120, deal: () => 'Done.' }],
    }),
  reforge: (entity) => {
    const random = seededRandom(4);
    entity.forge = { essence: 24, patterns: ['owl'] };
    for (const rarity of ['magic', 'rare'] as const)
      for (const name of ['Steel:Helm', 'Iron:Dagger']) {
        const { unidentified: _, ...item } = applyRarity(makeByName(name), rarity, random);
        entity.items.push(item);
      }
    return mountReforgeWindow(entity, REFORGE_SMITH_PAGES, () => false);
  },
  inventory: (entity) =>
    mountEnhancedInventory({
      weapon: () => null,
      entity,
      quick: NO_QUICK_KEYS,
      other: { title: 'Chest', items: rollLoot('chest', { level: 8 }, seededRandom(3)) },
      wagonAtHand: true,
      use: () => null,
      canUse: () => true,
      changed: () => {},
      closed: () => {},
    }),
};

async function turnTo(name: string): Promise<number> {
  closeAllWindows();
  const entity = sampleCharacter();
  const before = performance.now();
  WINDOWS[name]?.(entity);
  // Preact renders in a later task.
  await new Promise((drawn) => setTimeout(drawn));
  // Reading a size forces the layout, which is part of the measured time.
  void document.body.offsetHeight;
  return performance.now() - before;
}

export async function show(): Promise<void> {
  attachMessageBoxes();
  if (queryParam('skin') === 'classic') looks.wear('classic');
  document.body.style.background = '#2b3a33';
  await turnTo(queryParam('open') ?? 'inventory');
  Object.assign(globalThis, playBelow(WINDOWS, sampleCharacter), {
    ...looks,
    turnTo,
    missedByHands,
    windowNames: Object.keys(WINDOWS),
  });
  await document.fonts.ready;
  setTimeout(() => reportLoaded(), 400);
}
