/** The page's way into the world: a new character, a save, or a named place to look at. */

import { WOODS_FILE, WoodsWldReader } from '../assets/classic/woodsFile';
import { MINUTES_PER_DAY } from '../core/clock';
import { DAYS_PER_MONTH } from '../land/weather/season';
import { convertSaveForJoin, convertSaveForLeaving } from '../net/convertSaveForJoin';
import { chargenSession } from '../rules/character/chargenSession';
import type { Thing } from '../scenes/things';
import { getBytes } from '../systems/data/dataSource';
import { pageWish, reportLoaded } from '../systems/pageReport';
import { saveGame } from '../systems/saves/saveGame';
import { saveSections } from '../systems/saves/saveSections';
import type { Save } from '../systems/saves/saveSlots';
import type { EnterWorld, OnlineStart, WorldPage, WorldStart } from '../systems/worldStart';
import { Hud } from '../ui/hud/hud';
import { HurtFlash } from '../ui/hud/hurtFlash';
import { Arena } from './arena';
import { Bank } from './bank';
import { offerPassages } from './carriages';
import { CarriedLight } from './carriedLight';
import { comeBack } from './comeBack';
import { Curses } from './curses';
import { DeathCheckpoint } from './deathCheckpoint';
import { fallDown, playDeath } from './deathScene';
import { beginWorldEvents } from './events/worldEvents';
import { Fights } from './fights';
import { sayFirstWords } from './firstWords';
import { goForaging } from './foragingWork';
import { Holdings } from './holdings';
import { Household } from './household';
import { Law } from './law';
import { openLocks } from './locks';
import { NamedPlaces, type Spot } from './namedPlaces';
import { hangNotices } from './notices';
import type { OnlineWorld } from './online/onlineWorld';
import { PlayerBody } from './playerBody';
import { PlayerLife } from './playerLife';
import { PlayerMaps } from './playerMaps';
import { PlayerWindows } from './playerWindows';
import { WorldQuests } from './quests/worldQuests';
import { readyCharacter } from './readyCharacter';
import { Recall } from './recall';
import { Resting } from './resting';
import { Revenants } from './revenants';
import { Riding } from './riding';
import { RoadJourney } from './roadJourney';
import { Sailing } from './sailing/sailing';
import type { SavedPlace } from './savedPlace';
import { Soundscape } from './soundscape';
import { Thieving } from './thieving';
import { TownLedger } from './townLedger';
import { TownServices } from './townServices';
import { TownTalk } from './townTalk';
import { Violence } from './violence';
import { WildLife } from './wildLife';
import { WorldRuntime } from './worldRuntime';
import { beginSaves } from './worldSaves';

/** A new game begins on a summer morning. */
const FIRST_MORNING = (5 * DAYS_PER_MONTH + 3) * MINUTES_PER_DAY + 9 * 60;

export const enterWorld: EnterWorld = async (stage, start, page) => {
  const canvas = document.createElement('canvas');
  canvas.style.cssText = 'display:block;width:100%;height:100%';
  stage.append(canvas);
  const world = await WorldRuntime.open(canvas, getBytes, chargenSession.take() ?? readyCharacter());
  const hud = new Hud(stage);
  const fights = new Fights(world);
  const checkpoint = new DeathCheckpoint(() => world.player);
  fights.fallen.on(() => {
    checkpoint.write(
      world.hooks.checkpointGate(),
      { lost: false, quickSave: () => saveGame.quickSave().ok },
      () => false,
    );
    void playDeath({
      play: fallDown(world, stage),
      after: () => page.fallen(),
    });
  });
  const life = new PlayerLife(world, fights);
  const closeLocks = openLocks(world);
  const ledger = new TownLedger();
  const services = new TownServices(world, life, ledger);
  const talk = new TownTalk(world, services);
  hangNotices(world, talk);
  const holdings = new Holdings(world, fights);
  const bank = new Bank(world, holdings, talk, services);
  services.guilds.giveHouse = (site) => bank.give(site);
  const arena = new Arena(world, fights, services);
  const revenants = new Revenants(world, fights);
  const playerBody = new PlayerBody(world, fights);
  const riding = new Riding(world, fights);
  const sailing = new Sailing(world, holdings, stage);
  offerPassages(world, life);
  goForaging(world, fights, life);
  const maps = new PlayerMaps(world, fights, life, talk);
  const journey = new RoadJourney(world, fights);
  maps.walk = (place) => journey.begin(place);
  services.openTeleportMap = () => maps.openTeleportMap();
  const law = new Law(world, fights, life);
  const windows = new PlayerWindows(world, fights, new Resting(world, fights, life, ledger), {
    felt: () => life.needs.felt(),
    law: () => law.lines(),
    holdings: () => [...holdings.lines(), ...sailing.lines(), ...riding.lines()],
    family: () => household.lines(),
  });
  const flash = new HurtFlash(stage);
  fights.struck.on((lost) => {
    if (lost > 0) flash.show(lost / world.player.maxHealth);
  });
  const quests = await WorldQuests.open(world, fights);
  const household = new Household(world);
  new Violence(world, fights);
  const curses = new Curses(world, fights);
  const recall = new Recall(world);
  const thieving = new Thieving(world, fights);
  const wildLife = new WildLife(world, fights);
  const events = beginWorldEvents(world, fights, life);
  const online = start.online ? await playOnline(world, fights, holdings, start.online, page, stage) : null;
  const sections = [
    fights.section,
    wildLife.section,
    ...events.sections,
    ledger.section,
    holdings.section,
    riding.section,
    household.section,
    sailing.section,
    maps.section,
    recall.section,
    arena.section,
    ...quests.sections,
  ];
  const saves = online
    ? beginSaves(world, [...sections, online.section], { keep: online.keeper.keep })
    : beginSaves(world, sections, start.test ? { refusal: () => 'menu.save.notHereWhy' } : {});
  const soundscape = new Soundscape(world);
  const light = new CarriedLight(world);
  const stopHud = world.drawn.on(() => {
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
  const end = () => {
    online?.end();
    saves.end();
    windows.end();
    maps.end();
    journey.end();
    holdings.end();
    riding.end();
    household.end();
    sailing.end();
    closeLocks();
    quests.end();
    curses.end();
    law.end();
    thieving.end();
    events.end();
    life.end();
    fights.end();
    soundscape.end();
    light.end();
    recall.end();
    arena.end();
    revenants.end();
    playerBody.end();
    stopHud();
    hud.end();
    flash.end();
    world.close();
    canvas.remove();
  };
  if (pageWish('hands') !== null) {
    const { KeyHands } = await import('./trials/keyHands');
    Object.assign(globalThis, { hands: new KeyHands(world, fights) });
  }
  try {
    const worldMinutes = online?.client.worldMinutes() ?? null;
    await stand(
      world,
      fights,
      start,
      (save) => saves.restore(onOwnClock(save, worldMinutes)),
      quests,
      sailing,
    );
    online?.begin();
  } catch (error) {
    end();
    throw error;
  }
  return { end };
};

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

const clockAt = ({ month, hour }: Spot): number => (month * DAYS_PER_MONTH + 8) * MINUTES_PER_DAY + hour * 60;

async function stand(
  world: WorldRuntime,
  fights: Fights,
  { save, place, test }: WorldStart,
  restore: (save: Save) => SavedPlace | null,
  quests: WorldQuests,
  sailing: Sailing,
): Promise<void> {
  const begun = performance.now();
  const saved = save ? restore(save) : null;
  if (saved) {
    await comeBack(world, saved);
    return;
  }
  if (save) console.warn('[save] the save does not say where the player is; they wake where all begin');
  const heights = new WoodsWldReader();
  heights.load(await getBytes(WOODS_FILE));
  const places = new NamedPlaces(world.data, heights);
  if (test) {
    const { season, weather } = test.outdoors ?? {};
    const spot = season && weather ? places.someTown(season, weather) : places.find('square')!;
    world.clock.minutes = clockAt(spot);
    await goTo(world, spot);
    if (!test.outdoors) return;
    world.sky.held = true;
    world.sky.set(spot.weather);
    console.info(`[world] the test is in ${world.placeName()}`);
    return;
  }
  if (place === undefined) {
    world.clock.minutes = save ? world.clock.minutes : FIRST_MORNING;
    await goTo(world, places.beginning());
    if (!save) {
      sayFirstWords();
      quests.beginStory();
    }
    return;
  }
  const spot = places.find(place);
  if (!spot) throw new Error(`There is no place called ${place}.`);
  world.clock.minutes = clockAt(spot);
  world.sky.held = true;
  await goTo(world, spot);
  world.sky.set(spot.weather);
  const arrivedMs = performance.now() - begun;
  world.waiting = true;
  void world
    .until(() => world.streamer.whole && !world.controller.changing)
    .then(async () => {
      world.waiting = false;
      const wholeMs = performance.now() - begun;
      useNearest(world, pageWish('use'));
      const boat = pageWish('boat');
      if (boat !== null) {
        const { putToSea } = await import('./trials/voyage');
        await putToSea(world, sailing, boat);
      }
      const quest = pageWish('quest');
      if (quest) quests.engine.startQuest(quest);
      reportLoaded({ arrivedMs, wholeMs, ...(await runTrial(world, fights, place, places, quests)) });
    });
}

/** Trials walk by themselves before the place counts as loaded: `?place=walk`, `?place=square&play=10000`,
 * `?place=crypt&foes=40`, `?place=square&trial=quest`, `?place=square&trial=doors`, `?place=hills&cross=200`,
 * `?place=square&visit=M0B00Y00,A0C00Y11`, `?place=gate&meet=merchants`;
 * `?place=crypt&duel=Orc` sets up a fight to look at. */
async function runTrial(
  world: WorldRuntime,
  fights: Fights,
  place: string,
  places: NamedPlaces,
  quests: WorldQuests,
): Promise<Readonly<Record<string, number>>> {
  const seconds = Number(pageWish('play') ?? 0);
  if (seconds > 0) {
    const { randomPlay } = await import('./trials/randomPlay');
    return randomPlay(world, seconds, Number(pageWish('seed') ?? 1));
  }
  const foes = Number(pageWish('foes') ?? 0);
  if (foes > 0) {
    const { fightTrial } = await import('./trials/fightTrial');
    return fightTrial(world, fights, foes);
  }
  const foe = pageWish('duel');
  if (foe !== null) {
    const { duel } = await import('./trials/duel');
    await duel(world, fights, foe, pageWish('holds') ?? '');
  }
  if (pageWish('trial') === 'quest') {
    const { questTrial } = await import('./trials/questTrial');
    return questTrial(world, quests);
  }
  const visited = pageWish('visit');
  if (visited !== null) {
    const { visitTrial } = await import('./trials/visitTrial');
    return visitTrial(world, quests, visited.split(','));
  }
  if (pageWish('trial') === 'doors') {
    const { doorTrial } = await import('./trials/doorTrial');
    return doorTrial(world);
  }
  const met = pageWish('meet');
  if (met !== null) {
    const { meetTrial } = await import('./trials/meetTrial');
    return meetTrial(world, met);
  }
  const pixels = Number(pageWish('cross') ?? 0);
  if (pixels > 0) {
    const { crossTrial } = await import('./trials/crossTrial');
    return crossTrial(world, pixels);
  }
  if (place !== 'walk') return {};
  const { walkTrial } = await import('./trials/walkTrial');
  return walkTrial(world, places.gateOfCity());
}

/** For pictures: uses the nearest thing of a kind, as `?use=person`, or one farther away: `?use=person.2`. */
function useNearest({ body, controller }: WorldRuntime, wish: string | null): void {
  if (wish === null) return;
  const [kind, place = '0'] = wish.split('.');
  const [x, , z] = body.pos;
  const away = ({ position }: Thing) => Math.hypot(position[0] - x, position[2] - z);
  const things = [...controller.scene.stage.things].filter((thing) => thing.kind === kind);
  things.sort((a, b) => away(a) - away(b))[Number(place)]?.use();
}

async function goTo(world: WorldRuntime, spot: Spot): Promise<void> {
  const { bootExterior } = await import('./bootExterior');
  await bootExterior(world, spot);
  if (spot.inside === null) return;
  const town = world.townOn(spot.pixel);
  const site = town?.sites.find(({ building }) => building.data.buildingType === spot.inside);
  const { bootDungeon } = await import('./bootDungeon');
  await bootDungeon(world, {
    pixel: spot.pixel,
    buildingKey: site?.key ?? 0,
    arrive: (scene) => (spot.inside === 'wake' ? scene.marked('start') : null) ?? scene.arrival(0),
    outsideYaw: spot.yaw,
  });
}
