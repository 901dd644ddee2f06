/** The page's way into the world: a new character, a save, or a named place to look at. */

import { convertSaveForJoin, convertSaveForLeaving } from '../net/convertSaveForJoin';
import { chargenSession } from '../rules/character/chargenSession';
import { getBytes } from '../systems/data/dataSource';
import { pageWish } from '../systems/pageReport';
import { saveGame } from '../systems/saves/saveGame';
import { saveSections } from '../systems/saves/saveSections';
import type { Save } from '../systems/saves/saveSlots';
import type { EnterWorld, OnlineStart, WorldPage } from '../systems/worldStart';
import { Hud } from '../ui/hud/hud';
import { HurtFlash } from '../ui/hud/hurtFlash';
import { CarriedLight } from './character/carriedLight';
import { Curses } from './character/curses';
import { DeathCheckpoint } from './character/deathCheckpoint';
import { fallDown, playDeath } from './character/deathScene';
import { PlayerBody } from './character/playerBody';
import { PlayerLife } from './character/playerLife';
import { PlayerWindows } from './character/playerWindows';
import { readyCharacter } from './character/readyCharacter';
import { Recall } from './character/recall';
import { Resting } from './character/resting';
import { WildLife } from './events/wildLife';
import { beginWorldEvents } from './events/worldEvents';
import { Features } from './features';
import { Arena } from './fights/arena';
import { Fights } from './fights/fights';
import { Revenants } from './fights/revenants';
import { Violence } from './fights/violence';
import type { OnlineWorld } from './online/onlineWorld';
import { WorldQuests } from './quests/worldQuests';
import { Sailing } from './sailing/sailing';
import { Soundscape } from './soundscape';
import { standPlayer } from './standPlayer';
import { Bank } from './towns/bank';
import { CardTables } from './towns/cardTables';
import { Holdings } from './towns/holdings';
import { Household } from './towns/household';
import { Law } from './towns/law';
import { openLocks } from './towns/locks';
import { hangNotices } from './towns/notices';
import { Thieving } from './towns/thieving';
import { TownLedger } from './towns/townLedger';
import { TownServices } from './towns/townServices';
import { TownTalk } from './towns/townTalk';
import { offerPassages } from './travel/carriages';
import { goForaging } from './travel/foragingWork';
import { PlayerMaps } from './travel/playerMaps';
import { Riding } from './travel/riding';
import { RoadJourney } from './travel/roadJourney';
import { WorldRuntime } from './worldRuntime';
import { beginSaves } from './worldSaves';

export const enterWorld: EnterWorld = async (stage, start, page) => {
  const canvas = document.createElement('canvas');
  canvas.style.cssText = 'display:block;width:100%;height:100%';
  stage.append(canvas);
  const world = await WorldRuntime.open(canvas, getBytes, chargenSession.take() ?? readyCharacter());
  const features = new Features();
  const fights = features.add(new Fights(world));
  showHud(world, fights, stage, features);
  endAtDeath(world, fights, stage, page);

  const life = features.add(new PlayerLife(world, fights));
  features.add({ end: openLocks(world) });
  const ledger = features.add(new TownLedger());
  const services = new TownServices(world, life, ledger);
  const talk = new TownTalk(world, services);
  hangNotices(world, talk);
  const holdings = features.add(new Holdings(world, fights));
  const bank = new Bank(world, holdings, talk, services);
  services.guilds.giveHouse = (site) => bank.give(site);
  features.add(new Arena(world, fights, services));
  features.add(new CardTables(world, talk));
  features.add(new Revenants(world, fights));
  features.add(new PlayerBody(world, fights));
  const riding = features.add(new Riding(world, fights));
  const sailing = features.add(new Sailing(world, holdings, stage));
  offerPassages(world, life);
  goForaging(world, fights, life);
  const maps = features.add(new PlayerMaps(world, fights, life, talk));
  const journey = features.add(new RoadJourney(world, fights));
  maps.walk = (place) => journey.begin(place);
  services.openTeleportMap = () => maps.openTeleportMap();
  const law = features.add(new Law(world, fights, life));
  const quests = features.add(await WorldQuests.open(world, fights));
  const household = features.add(new Household(world));
  features.add(
    new PlayerWindows(world, fights, new Resting(world, fights, life, ledger), {
      felt: () => life.needs.felt(),
      law: () => law.lines(),
      holdings: () => [...holdings.lines(), ...sailing.lines(), ...riding.lines()],
      family: () => household.lines(),
    }),
  );
  new Violence(world, fights);
  features.add(new Curses(world, fights));
  features.add(new Recall(world));
  features.add(new Thieving(world, fights));
  features.add(new WildLife(world, fights));
  const events = features.add(beginWorldEvents(world, fights, life));
  features.add(new Soundscape(world));
  features.add(new CarriedLight(world));

  const online = start.online ? await playOnline(world, fights, holdings, start.online, page, stage) : null;
  online?.shareRaids(events.raids);
  const saves = features.add(
    beginSaves(world, online ? [...features.sections, online.section] : features.sections, {
      ...(online ? { keep: online.keeper.keep } : {}),
      ...(start.test ? { refusal: () => 'menu.save.notHereWhy' } : {}),
    }),
  );
  // After the saves, so that it ends before them: whoever leaves the realm is kept there first.
  if (online) features.add(online);
  const end = () => {
    features.end();
    world.close();
    canvas.remove();
  };
  if (pageWish('hands') !== null) {
    const { KeyHands } = await import('./trials/keyHands');
    Object.assign(globalThis, { hands: new KeyHands(world, fights) });
  }
  try {
    const worldMinutes = online?.client.worldMinutes() ?? null;
    await standPlayer(world, start, {
      restore: (save) => saves.restore(onOwnClock(save, worldMinutes)),
      begin: () => quests.beginStory(),
      trials: async (place, places) => {
        const { runTrials } = await import('./trials/runTrials');
        return runTrials({ world, fights, quests, sailing }, place, places);
      },
    });
    online?.begin();
  } catch (error) {
    end();
    throw error;
  }
  return { end };
};

function showHud(world: WorldRuntime, fights: Fights, stage: HTMLElement, features: Features): void {
  const hud = features.add(new Hud(stage));
  const flash = features.add(new HurtFlash(stage));
  fights.struck.on((lost) => {
    if (lost > 0) flash.show(lost / world.player.maxHealth);
  });
  const stop = world.drawn.on(() => {
    const { camera } = world.control;
    hud.update({
      player: world.player,
      eye: [camera.position[0], camera.position[2]],
      yaw: camera.yaw,
      marks: world.hooks.compassMarks(),
      target: world.target,
      foe: fights.foe,
    });
  });
  features.add({ end: stop });
}

/** Whoever falls sees the world go dark, and then chooses what is next. */
function endAtDeath(world: WorldRuntime, fights: Fights, stage: HTMLElement, page: WorldPage): void {
  const checkpoint = new DeathCheckpoint(() => world.player);
  fights.fallen.on(() => {
    checkpoint.write(
      world.hooks.checkpointGate(),
      { lost: false, quickSave: () => saveGame.quickSave().ok },
      () => false,
    );
    void playDeath({ play: fallDown(world, stage), after: () => page.fallen() });
  });
}

/** Loaded only for those who play with others. */
async function playOnline(
  world: WorldRuntime,
  fights: Fights,
  holdings: Holdings,
  start: OnlineStart,
  page: WorldPage,
  stage: HTMLElement,
): Promise<OnlineWorld> {
  const { OnlineWorld } = await import('./online/onlineWorld');
  return new OnlineWorld(world, fights, start, page, stage, holdings);
}

/** A save from the other side of the realm's border comes with another clock. */
function onOwnClock(save: Save, worldMinutes: number | null): Save {
  const stamps = saveSections.timeStamps();
  return worldMinutes === null
    ? convertSaveForLeaving(save, stamps)
    : convertSaveForJoin(save, worldMinutes, stamps);
}
