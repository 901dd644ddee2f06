/** Enters the world with a new character, a save or a named place, and creates all features. */

import { switchToRareziLeveling } from '../rules/character/levelling';
import { registerModItems } from '../rules/items/modItems';
import { convertSaveForJoin, convertSaveForLeaving } from '../rules/online/convertSaveForJoin';
import { ensureKelth2 } from '../systems/data/dataSource';
import { inNextFrame } from '../systems/nextFrame';
import { queryParam } from '../systems/pageReport';
import { saveGame } from '../systems/saves/saveGame';
import { saveSections } from '../systems/saves/saveSections';
import type { Save } from '../systems/saves/saveSlots';
import { isModSwitchOn } from '../systems/settings/modSettings';
import { playBySharedRules } from '../systems/settings/sharedRules';
import type { EnterWorld, OnlineStart, PrepareWorld, WorldPage, WorldStart } from '../systems/worldStart';
import type { CompassMark } from '../ui/hud/compass';
import { Hud } from '../ui/hud/hud';
import { HurtFlash } from '../ui/hud/hurtFlash';
import type { PartyMember } from '../ui/hud/partyPanel';
import { closeAllWindows, closeWindowsHere } from '../ui/parts/windowStack';
import { paintVials } from '../ui/skin/vials';
import { Autosave } from './autosave';
import { CarriedLight } from './character/carriedLight';
import { Curses } from './character/curses';
import { allowsCheckpoint, DeathCheckpoint } from './character/deathCheckpoint';
import { deathVideo, fallDown, playDeath } from './character/deathScene';
import { GiantLife } from './character/giantLife';
import { HeldTorch } from './character/heldTorch';
import { Hints } from './character/hints';
import { listenForFoes } from './character/keenEars';
import { PlayerBody } from './character/playerBody';
import { PlayerLife } from './character/playerLife';
import { PlayerWindows } from './character/playerWindows';
import { QuickSlots } from './character/quickSlots';
import { readyCharacter } from './character/readyCharacter';
import { Recall } from './character/recall';
import { Resting } from './character/resting';
import { Sneaking } from './character/sneaking';
import { Company } from './company/company';
import { Friends } from './company/friends';
import { postWork } from './crafts/boards';
import { Fishing } from './crafts/fishing';
import { Hunting } from './crafts/hunting';
import { OwnFire } from './crafts/ownFire';
import { Stations } from './crafts/stations';
import { Work } from './crafts/work';
import { keepDungeonAir } from './dungeonAir';
import { AmbientText } from './events/ambientText';
import { Herds } from './events/herds';
import { tellOfLawless } from './events/lawless';
import { OpenFires } from './events/openFires';
import { WildLife } from './events/wildLife';
import { WildPlaces } from './events/wildPlaces';
import { beginWorldEvents } from './events/worldEvents';
import { Features } from './features';
import { Arena } from './fights/arena/arena';
import { Fights } from './fights/fights';
import { Revenants } from './fights/revenants';
import { Rulers } from './fights/rulers';
import { Violence } from './fights/violence';
import { plantFloodedRooms } from './floodedRooms';
import { Footsteps } from './footsteps';
import { playClimbing } from './handSounds';
import { Decorating } from './home/decorating';
import { FamilyLife } from './home/familyLife';
import { Furnishing } from './home/furnishing';
import { HomeLife } from './home/homeLife';
import { rehouse } from './home/rehouse';
import { explainKeysOfOthers } from './keysOfOthers';
import type { OnlineNeighbours, OnlineWorld } from './online/onlineWorld';
import { FIRST_MORNING, placePlayer } from './placePlayer';
import { OwnPlaces } from './places/ownPlaces';
import { preloadWorld, takeWorld } from './preloadWorld';
import { fetchQuests } from './quests/questPacks';
import { WorldQuests } from './quests/worldQuests';
import { BlueHoles } from './sailing/blueHoles';
import { Diving } from './sailing/diving';
import { floatOnWaves } from './sailing/floatOnWaves';
import { Sailing } from './sailing/sailing';
import { SeaGardens } from './sailing/seaGardens';
import { Shoals } from './sailing/shoals';
import { prepareRenderer } from './sharedLand';
import { Soundscape } from './soundscape';
import { Bank } from './towns/bank';
import { CardTables } from './towns/cardTables';
import { holdReviews } from './towns/guildReviews';
import { Holdings } from './towns/holdings';
import { Household } from './towns/household';
import { Law } from './towns/law';
import { openLocks } from './towns/locks';
import { NightWatch } from './towns/nightWatch';
import { hangNotices } from './towns/notices';
import { piecesAtSmiths } from './towns/smiths';
import { lightLamps } from './towns/talkingLamp';
import { Thieving } from './towns/thieving';
import { TownLedger } from './towns/townLedger';
import { TownServices } from './towns/townServices';
import { TownTalk } from './towns/townTalk';
import { TownWater } from './towns/townWater';
import { Trespass } from './towns/trespass';
import { offerPassages } from './travel/carriages';
import { goForaging } from './travel/foragingWork';
import { OwnMark } from './travel/ownMark';
import { PlayerMaps } from './travel/playerMaps';
import { Riding } from './travel/riding';
import { RoadJourney } from './travel/roadJourney';
import { keepStables } from './travel/stables';
import { turnWindmills } from './windmills';
import type { WorldRuntime } from './worldRuntime';
import { beginSaves } from './worldSaves';

/** Prepares in the background, while the menu is open, what entering the world needs. */
export const prepareWorld: PrepareWorld = async (begins) => {
  // Both calls are synchronous and come before the first await. If one of them throws, the
  // returned promise rejects and neither the quests nor the world begin to load.
  prepareRenderer();
  paintVials();
  const preload = async () => {
    const { state } = await ensureKelth2();
    // A world from a damaged folder would still be used after the player has repaired it.
    if (state === 'ready') await preloadWorld(begins);
  };
  // The two loads run side by side. The first rejection rejects the whole at once, while the other
  // load carries on. A data state other than 'ready' is no failure: `preload` then simply
  // resolves, so success here does not prove that a world was preloaded.
  await Promise.all([fetchQuests(), preload()]);
};

/** The shared rules hold from before an online world is built until it is left. */
export const enterWorld: EnterWorld = async (stage, start, page) => {
  // The list is made here and not in `buildWorld`, so that the catch below can reach the features
  // that were added before a failure.
  const features = new Features();
  // The switch-off is the first entry in the list. Features end in reverse order, so the rules
  // change back only after the world and all the others have ended. Offline, this call sets the
  // rules to false explicitly.
  playBySharedRules(Boolean(start.online));
  features.add({ end: () => playBySharedRules(false) });
  try {
    // The await matters: if the promise were returned or left alone, a rejection would pass by the
    // catch and the features made so far would go on running.
    await buildWorld(features, stage, start, page);
  } catch (error) {
    // The features so far already listen to keys and use GPU memory.
    features.end();
    // Thrown again after the clean-up, because there is no usable list to return and the caller
    // has to learn that entering failed.
    throw error;
  }
  return features;
};

/** Shows a stage that blocks the page: the text must be drawn before. */
async function showStage({ loading }: WorldPage, stage: string): Promise<void> {
  // Setting the text alone paints nothing. The first promise waits for the next frame, and the
  // timeout then gives the browser a turn to paint before the caller starts its blocking work.
  loading(stage);
  await new Promise<void>(inNextFrame);
  await new Promise((drawn) => setTimeout(drawn));
}

/**
 * The order of the statements is the order of dependence: a feature is handed to those built after
 * it. Each goes into `features` as soon as it exists, so that a failure at a later await still
 * ends it. Saves, autosave and the placing of the player come last because they work on the
 * finished set.
 */
async function buildWorld(
  features: Features,
  stage: HTMLElement,
  start: WorldStart,
  page: WorldPage,
): Promise<void> {
  page.loading('loading data');
  registerModItems(isModSwitchOn);
  const world = await takeWorld();
  // Added before any feature that uses the world. In reverse order it therefore ends after them,
  // and they can still reach the world and its canvas while they shut down.
  features.add({
    end() {
      world.close();
      world.canvas.remove();
    },
  });
  await showStage(page, 'indexing locations');
  // When `start` brings no character, one from `readyCharacter()` takes its place, so that
  // `world.player` is there for the features below. A save is restored much later, in
  // `placePlayer`.
  world.show(stage, start.character ?? readyCharacter(), Boolean(start.online));
  // The features note the time now. The land may have been preloaded at that of another character.
  if (!start.save) world.clock.ownMinutes = start.place === undefined && !start.test ? FIRST_MORNING : 0;
  if (start.online) switchToRareziLeveling(world.player);
  const fights = features.add(new Fights(world));
  const life = features.add(new PlayerLife(world, fights));
  showHud(world, fights, life, stage, features);
  const hints = features.add(new Hints(world, fights, stage));
  // Some features are plain functions that return their own undo function. Wrapped as `{ end }`,
  // it takes part in the same shutdown order as the classes.
  features.add({ end: openLocks(world, fights) });
  const ledger = features.add(new TownLedger());
  // Built before two of the things it calls. `giveHouse` and `openTeleportMap` are assigned
  // further down, because `Bank` takes `services` itself and `PlayerMaps` takes `talk`, which in
  // turn takes `services`.
  const services = new TownServices(world, life, ledger);
  const talk = features.add(new TownTalk(world, services));
  hangNotices(world, talk);
  features.add({ end: lightLamps(world, services) });
  features.add({ end: holdReviews(world) });
  const company = features.add(new Company(world, fights));
  const sailing = features.add(new Sailing(world, fights, company, stage));
  features.add({ end: floatOnWaves(world) });
  features.add(new Diving(world, fights));
  features.add(new SeaGardens(world));
  features.add(new BlueHoles(world));
  features.add(new Shoals(world));
  const holdings = features.add(new Holdings(world, fights, sailing.fleet));
  const furnishing = features.add(new Furnishing(world, fights, holdings, sailing.fleet));
  const decorating = features.add(new Decorating(world, furnishing, stage));
  features.add(new HomeLife(world, furnishing, decorating, services));
  features.add(new OwnPlaces(world, stage));
  const bank = new Bank(world, holdings, furnishing, talk, sailing.fleet, services);
  // Closes the circle between the guilds and the bank: only now do both exist. The arrow function
  // keeps `bank` as the receiver of `give`.
  services.guilds.giveHouse = (site) => bank.give(site);
  const arena = features.add(new Arena(world, fights, services));
  const tables = features.add(new CardTables(world, talk));
  features.add(new Revenants(world, fights, company));
  features.add(new Rulers(world, fights));
  features.add(new PlayerBody(world, fights));
  const riding = features.add(new Riding(world, fights, stage));
  keepStables(world, riding);
  offerPassages(world, life);
  const work = features.add(new Work(world, stage));
  // The result has two roles: it is a feature that must end, and `beginWorldEvents` receives it
  // below as the supplies.
  const supplies = features.add(postWork(world, work));
  features.add(new Fishing(world, work));
  features.add(new Hunting(world, fights, work));
  features.add(new Stations(world, work, furnishing));
  features.add(new TownWater(world));
  const fires = features.add(new OpenFires(world));
  features.add(new OwnFire(world, fires, (fuel) => work.burnGathered(fuel)));
  const journey = features.add(new RoadJourney(world, fights, stage));
  const ownMark = features.add(new OwnMark(world));
  const maps = features.add(new PlayerMaps(world, fights, life, talk, journey, ownMark, work));
  // The maps need `talk`, and `talk` needs `services`, so this link cannot be passed to a
  // constructor. It must be set before a service can open the map.
  services.openTeleportMap = (pays) => maps.openTeleportMap(pays);
  const law = features.add(new Law(world, fights, life, arena, company));
  const gates = features.add(new NightWatch(world, fights));
  const soundscape = features.add(new Soundscape(world));
  // The first await since the features began to be created. Frames and input events can arrive
  // here while the later features do not exist yet. If opening fails, `enterWorld` ends those
  // already added.
  const quests = features.add(await WorldQuests.open(world, fights, { company, sailing, hints, soundscape }));
  features.add({ end: goForaging(world, fights, life, quests) });
  const household = features.add(new Household(world));
  const friends = features.add(new Friends(world, company, household));
  const quick = features.add(new QuickSlots(world, fights, stage));
  const family = features.add(
    new FamilyLife(world, household, holdings, (slot) => {
      // Read when an heir takes over, not when the feature is built, so it is the place where the
      // player is at that moment. Without a location the object stays empty, and `inherit` gets no
      // region or name.
      const { location } = world.controller.scene;
      const place = location ? { region: String(location.regionIndex), loc: location.storedName } : {};
      page.inherit(slot, place);
    }),
  );
  // Needs `family` for the next of kin, which is why the death handling is connected only here and
  // not next to `fights`.
  endAtDeath(world, fights, family, stage, page);
  const resting = new Resting(world, fights, life, ledger, company, arena);
  const giants = features.add(new GiantLife(world, fights));
  const windows = features.add(
    new PlayerWindows(world, fights, stage, resting, quick, {
      // These entries are functions, so each call reads the state of that moment. Values computed
      // here would stay as they were while the world was being built, before a save is restored.
      felt: () => life.needs.felt(),
      age: () => household.age,
      law: () => law.lines(),
      holdings: () => [
        ...holdings.lines(),
        ...sailing.lines(),
        ...riding.lines(),
        ...giants.lines(),
        ...piecesAtSmiths(world.player, world.clock.ownMinutes),
      ],
      family: () => [...household.lines(), ...family.heirs(), ...friends.fallen()],
      wagonAtHand: () => riding.wagonAtHand,
    }),
  );
  // `riding` was created long before the windows, so the way from the wagon to the inventory is
  // connected afterwards.
  riding.openWagon = () => windows.openInventory();
  new Violence(world, fights);
  features.add(new Curses(world, fights));
  listenForFoes(world, fights);
  features.add(new Recall(world, sailing.fleet));
  features.add({ end: tellOfLawless(world) });
  features.add(new Sneaking(world, fights, stage));
  features.add(new Thieving(world, fights));
  features.add(new Trespass(world, fights));
  features.add(new WildPlaces(world));
  features.add(new Herds(world));
  // The events are used twice: `WildLife` takes their camps, and an online world shares them with
  // the others further down.
  const events = features.add(beginWorldEvents(world, fights, life, fires, supplies));
  features.add(new WildLife(world, fights, events.camps));
  features.add(new Footsteps(world));
  features.add({ end: keepDungeonAir(world) });
  features.add({ end: plantFloodedRooms(world) });
  features.add({ end: turnWindmills(world) });
  features.add({ end: playClimbing(world) });
  features.add(new AmbientText(world, stage));
  features.add(new CarriedLight(world, Boolean(start.save)));
  features.add(new HeldTorch(world, fights));

  // Comes after the features because the online world is given many of them. Offline the value is
  // null, and the code below uses that to choose the save sections, the autosave and the clock.
  const online = start.online
    ? await playOnline(
        world,
        fights,
        { holdings, furnishing, sailing, maps, resting, quests, arena, tables, work },
        start.online,
        page,
        stage,
      )
    : null;
  online?.shareEvents({ ...events, gates });
  world.checkAnswers();
  // `features.sections` is read at this point, so a feature with something to save has to be added
  // above. Online, the section of the shared world joins them and `keep` hands the saving to its
  // keeper. Offline the `keep` property is absent, not undefined.
  const saves = features.add(
    beginSaves(world, online ? [...features.sections, online.section] : features.sections, {
      ...(online ? { keep: online.keeper.save } : {}),
      isTest: start.test !== undefined,
      // Returns a text key that gives the reason, or undefined if nothing forbids saving. The
      // stake is looked up at each call, because it can change during play. In a test start the
      // first reason wins, even with cards staked.
      refusal: () => {
        if (start.test) return 'menu.save.notHereWhy';
        return tables.gambit.areStaked ? 'cards.kingsGambit.save.staked' : undefined;
      },
    }),
  );
  // After the saves, so that it ends before them: leaving the shared world saves first.
  features.add(online ?? { end: explainKeysOfOthers() });
  // Null online and in tests, so the optional call at the end of the function does nothing there.
  const autosave = online || start.test ? null : features.add(new Autosave(world, quests));
  // Before the scene is saved: what the player drops or puts into a chest belongs to it.
  features.add({ end: world.controller.leaving.on(closeWindowsHere) });
  // Ends first, as closing a window may still need the other features.
  features.add({ end: closeAllWindows });
  // Compared with null, so an empty value also switches this on. The trial modules are imported
  // dynamically and are loaded only when they are needed; the last two wait until their function
  // is called.
  if (queryParam('hands') !== null) {
    const { KeyHands } = await import('./trials/keyHands');
    const { SeaHands } = await import('./trials/seaHands');
    Object.assign(globalThis, {
      hands: new KeyHands(world, fights, quests),
      seaHands: new SeaHands(world, sailing),
      visitPerson: async (who: string) =>
        (await import('./trials/sceneTrial')).sceneTrial(world, quests, who),
      featureTrial: async (...args: [never]) =>
        (await import('./trials/featureTrial')).featureTrial(world, fights, ...args),
    });
  }
  // Null offline, and also if the client returns no time. `onOwnClock` treats both cases alike.
  // The time is read once, before the player is placed, and the restore below uses this value.
  const worldMinutes = online?.client.worldMinutes() ?? null;
  // Restoring blocks the page, so its text has to be painted first. A start without a save has no
  // such step and only sets the text.
  if (start.save) await showStage(page, 'reading the towns of the homes');
  else page.loading('streaming world');
  await placePlayer(world, start, {
    restore: (save) => {
      // Read from the inside out: the times in the save are converted to the clock of this world,
      // then `rehouse` adapts the save to the world data, and only then do the sections receive
      // it. The place it yields goes back to `placePlayer`.
      const place = saves.restore(rehouse(onOwnClock(save, worldMinutes), world.data));
      page.loading('streaming world');
      return place;
    },
    begin: () => quests.beginStory(),
    tries: async (door) => {
      const { throughDoor } = await import('./trials/testDoors');
      await throughDoor({ world, fights, sailing, riding }, door);
    },
    trials: async (place, places) => {
      const { runTrials } = await import('./trials/runTrials');
      return runTrials({ world, fights, quests, sailing, bank, furnishing, journey }, place, places);
    },
  });
  // Both wait until the player has been placed. At most one of them runs, since an online world
  // has no autosave. The argument is true for a start without a save and false after a restore.
  online?.begin();
  autosave?.begin(!start.save);
}

/** Seconds between updates of the compass marks. The compass itself turns every frame. */
const MARKS_INTERVAL_S = 0.1;

function showHud(
  world: WorldRuntime,
  fights: Fights,
  life: PlayerLife,
  stage: HTMLElement,
  features: Features,
): void {
  const hud = features.add(new Hud(stage));
  const flash = features.add(new HurtFlash(stage));
  // The strength of the flash is the share of full health: 15 lost of 60 gives 0.25. Blows that
  // cost nothing show no flash. Without `from` the flash gets no direction.
  fights.struck.on((lost, from) => {
    if (lost > 0) flash.show(lost / world.player.maxHealth, from && fights.turnTo(from));
  });
  let marks: readonly CompassMark[] = [];
  let party: readonly PartyMember[] = [];
  let manner = '';
  // Starts at zero, so the very first drawn frame already collects marks, party and manner.
  let untilLook = 0;
  const lookAgain = () => {
    untilLook = 0;
  };
  // The marks are kept between two looks. After the origin has moved, old ones would be shown
  // beside an eye position from the new origin, so the next frame collects them again without
  // waiting.
  features.add({ end: world.origin.register({ offsetOrigin: lookAgain }) });
  const stop = world.drawn.on((seconds) => {
    const { camera } = world.control;
    untilLook -= seconds;
    if (untilLook <= 0) {
      // Set to the full interval, without carrying over the overshoot. With frames of 0.03 s the
      // counter falls from 0.1 to 0.07, 0.04, 0.01 and -0.02, so a look happens every fourth
      // frame. A very long frame causes just one look.
      untilLook = MARKS_INTERVAL_S;
      marks = world.hud.compassMarks.all().flat();
      party = world.hud.party.all().flat();
      manner = world.hands.manner();
    }
    hud.update({
      player: world.player,
      eye: [camera.position[0], camera.position[2]],
      yaw: camera.yaw,
      marks,
      minutes: world.clock.worldMinutes,
      target: world.target,
      manner,
      foe: fights.foe,
      breath: life.breathLeft,
      degrees: life.needs.degreesShown,
      party,
    });
  });
  // Added after the HUD and therefore ended before it: no drawn frame can update a HUD that has
  // already ended.
  features.add({ end: stop });
}

/** Fraction of the gold that is lost at death online. */
const GOLD_LOST_AT_DEATH = 0.1;

/** On death: fades to black, then shows the death menu. */
function endAtDeath(
  world: WorldRuntime,
  fights: Fights,
  family: FamilyLife,
  stage: HTMLElement,
  page: WorldPage,
): void {
  // Takes a function, so that it can ask for the player at the time of a death and not keep the
  // one from the start.
  const checkpoint = new DeathCheckpoint(() => world.player);
  fights.fallen.on(() => {
    // In the shared world they do not pause the game. What the player did in them now would not be saved.
    closeAllWindows();
    // Also below a death video, during which the keys still work.
    world.control.fall();
    const { player, others } = world;
    const gate = others.checkpointGate();
    // Rounded down: 57 gold costs 5, and fewer than 10 costs nothing. Where the gate allows no
    // checkpoint the loss is 0, and the same code runs on without effect on the gold.
    const gold = allowsCheckpoint(gate) ? Math.floor(player.gold * GOLD_LOST_AT_DEATH) : 0;
    // Must come before the checkpoint is written, so that the saved state already lacks the gold.
    player.gold -= gold;
    checkpoint.write(gate, { lost: false, quickSave: () => saveGame.quickSave().ok }, () => false);
    let close: (() => void) | null = null;
    let isUp = false;
    // Listens before the death scene starts, so that help during the scene is noticed too.
    const stop = fights.risen.on(() => {
      // Makes the listener work once. If it stayed, the next rise would pay back the gold of this
      // fall a second time.
      stop();
      isUp = true;
      player.gold += gold;
      // Still null if the player rises before the menu has opened. In that case `isUp` keeps the
      // menu from opening.
      close?.();
    });
    void playDeath({
      play: deathVideo(world, stage, fallDown(world, stage)),
      after: () => {
        // A friend may have helped them up meanwhile. If they have fallen again since, that fall opens its own menu.
        if (!isUp)
          close = page.fallen({
            cause: fights.causeOfDeath,
            heir: family.nextOfKin(),
            gold,
            // A function, as a friend can come near or leave while the menu is open. Heir and gold
            // are fixed when it opens.
            helper: () => others.helperNear(),
          });
      },
    });
  });
}

/** A separate chunk, loaded for online play only. */
async function playOnline(
  world: WorldRuntime,
  fights: Fights,
  others: OnlineNeighbours,
  start: OnlineStart,
  page: WorldPage,
  stage: HTMLElement,
): Promise<OnlineWorld> {
  // This constant hides the imported type of the same name. The import at the top is type-only and
  // vanishes when compiled, so it does not pull the chunk into the main bundle.
  const { OnlineWorld } = await import('./online/onlineWorld');
  return new OnlineWorld(world, fights, start, page, stage, others);
}

/** The shared world has its own clock, so saves from the other side are converted. */
function onOwnClock(save: Save, worldMinutes: number | null): Save {
  // Offline, every save passes through the conversion for leaving, wherever it was made. With a
  // shared time the save is moved to that clock instead. Both need the same list of moments from
  // the sections.
  const moments = saveSections.moments();
  return worldMinutes === null
    ? convertSaveForLeaving(save, moments)
    : convertSaveForJoin(save, worldMinutes, moments);
}
