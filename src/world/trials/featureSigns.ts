/**
 * What shows that a feature is on. The sign must differ between on and off, and be the same again when the feature is.
 * `featureTrial` compares them.
 */

import { audio } from '../../audio/audio';
import { FACTION } from '../../core/codes/factions';
import { FOE } from '../../core/codes/foes';
import { firstTakeOf } from '../../core/codes/sounds';
import { seededRandom } from '../../core/random';
import type { Vec3 } from '../../core/units';
import { effectiveness } from '../../rules/combat/overhaul';
import { createFoe } from '../../rules/foes/createFoe';
import { equipItem, unequipItem } from '../../rules/items/equip';
import type { ItemRecord } from '../../rules/items/item';
import { kindleAny, putOut } from '../../rules/items/lights';
import { makeArtifact, makeByName, makeItem } from '../../rules/items/makeItem';
import { rollLoot } from '../../rules/loot/lootTables';
import { switches } from '../../rules/switches';
import type { Action } from '../../systems/input/actions';
import { input } from '../../systems/input/input';
import type { FeatureName } from '../../systems/settings/features';
import { t } from '../../text/textManager';
import { carriesGoods } from '../crafts/work';
import type { Fights } from '../fights/fights';
import { nameOfThing } from '../lookedAt';
import { foliageNow, landWishes, wantsGardens } from '../videoSettings';
import type { WorldRuntime } from '../worldRuntime';

const PLAY_FRAMES = 4;
/** Frames for which a picture must stay the same, if what it shows takes long to build. */
const SLOW_FRAMES = 8;

export class Eyes {
  constructor(
    readonly world: WorldRuntime,
    readonly fights: Fights,
  ) {
    this.#start = [...world.body.pos];
  }

  readonly #start: Vec3;
  #hasDrawn = false;
  /** Keys for steps to and fro, so that the player stays where they are. */
  #steps = ['KeyW', 'KeyS'];

  /** Takes a few steps. */
  async play(frames = PLAY_FRAMES): Promise<void> {
    const code = this.#steps[0]!;
    this.#steps.reverse();
    window.dispatchEvent(new KeyboardEvent('keydown', { code, cancelable: true }));
    for (let frame = 0; frame < frames; frame++)
      await new Promise<void>((resolve) => {
        const stop = this.world.played.on(() => {
          stop();
          resolve();
        });
      });
    window.dispatchEvent(new KeyboardEvent('keyup', { code, cancelable: true }));
  }

  /** Stops the world and draws it. Returns the function that lets it go on, without drawing. */
  pause(): () => void {
    const release = input.openWindow();
    const page = globalThis as { isDrawingDisabled?: boolean };
    const { isDrawingDisabled = false } = page;
    page.isDrawingDisabled = false;
    return () => {
      page.isDrawingDisabled = isDrawingDisabled;
      release();
    };
  }

  /** What the screen shows once it has not changed for some frames. The world must be paused. */
  async picture(frames: number): Promise<string> {
    let seen = '';
    // The first frames are empty until all programs are compiled.
    await this.world.until(() => this.world.renderer.isReady && this.world.streamer.isComplete);
    const stable = this.#hasDrawn ? frames : frames + SLOW_FRAMES;
    this.#hasDrawn = true;
    for (let tries = 0, same = 0; tries < 60 && same < stable; tries++) {
      const now = await this.#frame();
      same = now === seen ? same + 1 : 0;
      seen = now;
    }
    return seen;
  }

  #frame(): Promise<string> {
    return new Promise((resolve) => {
      const stop = this.world.drawn.on(() => {
        stop();
        const { canvas } = this.world;
        const { width, height } = canvas;
        const context = Object.assign(document.createElement('canvas'), { width, height }).getContext('2d')!;
        context.drawImage(canvas, 0, 0);
        resolve(hash(context.getImageData(0, 0, width, height).data));
      });
    });
  }

  /** The land around the player, once it is complete. */
  async land(): Promise<string> {
    const { streamer } = this.world;
    await this.world.until(() => streamer.isComplete);
    return streamer.nearestFirst
      .map(({ ground }) =>
        ground
          ? [ground.heights, ground.tiles, ground.plants].map((part) => hash(part)).join() +
            JSON.stringify([ground.wild !== null, ground.wayside.length])
          : '',
      )
      .join(' ');
  }

  /** Text of the window that an action opens. */
  window(action: Action, press = ''): Promise<string> {
    input.trigger(action);
    return this.textOf(press);
  }

  /** Text of the top window, which is then closed. `press` is a control to press before. */
  async textOf(press = ''): Promise<string> {
    const top = () => document.querySelector('.layer:not([inert])');
    const drawn = () => new Promise((resolve) => setTimeout(resolve, 50));
    for (let tries = 0; tries < 60 && !top(); tries++) await drawn();
    // Classic windows wait for their pictures.
    for (let tries = 0; tries < 5; tries++) await drawn();
    if (press) {
      top()?.querySelector<HTMLElement>(press)?.click();
      await drawn();
    }
    const text = top()?.innerHTML ?? '';
    while (top()) {
      window.dispatchEvent(new KeyboardEvent('keydown', { code: 'Escape', cancelable: true }));
      await drawn();
    }
    return text;
  }

  /** What an action's window draws. */
  async drawing(action: Action): Promise<string> {
    this.world.body.place(this.#start);
    const { toDataURL } = HTMLCanvasElement.prototype;
    input.trigger(action);
    let seen = '';
    for (let tries = 0; tries < 12; tries++) {
      await new Promise((resolve) => setTimeout(resolve, 50));
      const canvas = document.querySelector<HTMLCanvasElement>('.layer canvas');
      if (canvas) seen = toDataURL.call(canvas);
    }
    await this.textOf();
    return hash([...seen].map((sign) => sign.charCodeAt(0)));
  }

  /** The sounds that a few steps make. */
  async steps(): Promise<readonly number[]> {
    const heard: number[] = [];
    const { playOneShot } = audio;
    audio.playOneShot = (id) => void heard.push(id);
    for (let step = 0; step < 4; step++) this.world.control.bob.stepped.emit(3);
    audio.playOneShot = playOneShot;
    // Left and right foot have recordings of their own, with a random choice of takes.
    return heard.map((id) => firstTakeOf(id)).map((id) => id - (id % 2));
  }

  /** Whether this text stands on the HUD, or what it has of an element. */
  hud(selector: string): string {
    const found = document.querySelector<HTMLElement>(selector);
    return found && found.offsetParent !== null ? `${found.className} ${found.dataset['state'] ?? ''}` : '';
  }

  /** Puts an item into the player's hand, and takes it away again. */
  async holding<Seen>(item: ItemRecord, see: () => Seen | Promise<Seen>): Promise<Seen> {
    const { player } = this.world;
    player.items.push(item);
    equipItem(player, item);
    await this.play();
    const seen = await see();
    unequipItem(player, item);
    player.items.splice(player.items.indexOf(item), 1);
    return seen;
  }
}

function hash(numbers: ArrayLike<number>): string {
  let sum = 2166136261;
  for (let at = 0; at < numbers.length; at++)
    sum = Math.imul(sum ^ Math.round(numbers[at]! * 1000), 16777619);
  return String(sum >>> 0);
}

export type Sign = (eyes: Eyes) => unknown;

/** Signs that are pictures of the paused world, and what to do before it is paused. */
export const PICTURES = new Map<Sign, (eyes: Eyes) => unknown>();
function pictureOf(prepare: (eyes: Eyes) => unknown = () => {}, frames = 2): Sign {
  const sign: Sign = (eyes) => eyes.picture(frames);
  PICTURES.set(sign, prepare);
  return sign;
}
const picture = pictureOf();
const land: Sign = (eyes) => eyes.land();

/** A noon in game minutes. */
const OCTOBER = (9 * 30 + 15.5) * 1440;
const BOAT_PARTS = 1100;
/** A hammer that strikes with lightning. */
const GLOWING = 142;

const rolled = (level: number, luck = 50) =>
  rollLoot('chest', { level, luck, danger: 0 }, () => 0.5)[0]?.stackCount ?? 0;

/** By place: the names are those of `?place=`. */
export const SIGNS = {
  square: {
    travelOptions: async (eyes) => (await eyes.window('travelMap', '.places button')).includes(t('walk.go')),
    'immersive-travel': ({ world }) =>
      world.talk.topics
        .all({ factionId: FACTION.CarriageDrivers, flat: {}, scene: world.controller.scene } as never)
        .flat().length,
    ownPlaces: () => input.isAvailable('ownPlaces'),
    comeSailAway: ({ world }) => world.crafts.useTool.first(makeItem(BOAT_PARTS)),
    foraging: ({ world }) => world.crafts.useTool.first(makeByName('Sickle')),
    climatesCalories: async (eyes) => (await eyes.window('characterSheet')).includes('°'),
    gentleHands: async (eyes) => (await eyes.window('professions')).length,
    carryGoods: () => carriesGoods(),
    enhancedClimbing: ({ world }) => world.control.climber.enabled,
    meanerMonsters: () => createFoe(FOE.GrizzleyBear, 1, () => 0.5).maxHealth,
    pcaao: () => effectiveness({ ...makeByName('Steel:Longsword'), currentCondition: 1 }),
    shieldBlock: (eyes) => eyes.holding(makeByName('Iron:Buckler'), () => eyes.fights.weapon.canBlock),
    bowsLeftHand: (eyes) => {
      const bow = makeByName('Iron:Long Bow');
      return eyes.holding(bow, () => bow.equipSlot);
    },
    unleveledLoot: () => rolled(20) === rolled(1),
    lootRarity: () => {
      const random = seededRandom(1);
      const finds = Array.from({ length: 300 }, () =>
        rollLoot('chest', { level: 15, luck: 80, danger: 2 }, random),
      );
      return finds.flat().some(({ rarity }) => rarity);
    },
    enhancedAi: ({ fights }) => fights.enhanced,
    enemyInfighting: ({ fights }) => fights.infighting,
    blood: ({ fights }) => fights.stains,
    combatVoices: ({ fights }) => fights.voices,
    // A cloudy day has no shadows, and only a graphics card has bloom.
    enhancedLighting: ({ world }) => world.renderer.look.shadows,
    enhancedEnvironments: picture,
    dynamicSkies: picture,
    // Without a graphics card there is nothing to see of it.
    groundSharpness: ({ world }) => world.renderer.look.groundSamples,
    wind: picture,
    weaponGlow: (eyes) =>
      eyes.holding(makeArtifact(GLOWING), async () => {
        await eyes.play(70);
        return eyes.fights.weapon.rig.gleam !== null;
      }),
    weaponWidget: ({ fights }) => JSON.stringify(fights.weapon.rig.swings),
    shieldWidget: ({ fights }) => JSON.stringify(fights.weapon.rig.shield.style),
    eyeOfTheBeholder: async (eyes) => {
      const { world } = eyes;
      const turn = (deltaY: number) => window.dispatchEvent(new WheelEvent('wheel', { deltaY }));
      turn(100);
      await eyes.play(40);
      const { position } = world.control.camera;
      const away = Math.hypot(position[0]! - world.body.eye[0]!, position[2]! - world.body.eye[2]!);
      for (let back = 0; back < 5; back++) {
        turn(-100);
        await eyes.play();
      }
      return away > 1;
    },
    immersiveFootsteps: (eyes) => eyes.holding(makeByName('Iron:Cuirass'), () => eyes.steps()),
    questTracker: (eyes) => eyes.hud('.quest-card'),
    questMarks: ({ world }) =>
      world.hud.compassMarks
        .all()
        .flat()
        .some(({ mark }) => mark === 'goal' || mark === 'quest'),
    quickSlots: () => document.querySelector('.hud.quick')?.innerHTML.length,
    calmHud: async (eyes) => {
      const { player } = eyes.world;
      Object.assign(player, {
        fatigue: player.maxFatigue,
        magicka: player.maxMagicka,
        health: player.maxHealth,
      });
      await eyes.play();
      return eyes.hud('.hud.calm');
    },
    nearDeathWarning: async (eyes) => {
      const { player } = eyes.world;
      player.health = 1;
      await eyes.play();
      const seen = document.querySelector<HTMLElement>('.pulse')?.dataset['state'];
      player.health = player.maxHealth;
      return seen;
    },
    worldTooltips: ({ world }) =>
      nameOfThing([...world.controller.scene.stage.things].find(({ kind }) => kind === 'person')!),
    beautifulTowns: () => wantsGardens(),
    classicWindows: () => document.documentElement.dataset['skin'],
    classicPicture: pictureOf(undefined, SLOW_FRAMES),
    renderScale: picture,
    enhancedMap: async (eyes) => (await eyes.window('automap')).includes('art-window'),
    weatherEvents: ({ world }) => {
      const { sky, streamer } = world;
      const { x, y } = streamer.current;
      const { weather } = sky;
      const seen = new Set<string>();
      for (let away = 0; away < 200; away += 4) {
        sky.setFromMap({ x: x + away, y });
        seen.add(sky.weather);
      }
      sky.set(weather);
      return seen.size;
    },
    wildernessCamps: ({ world }) => world.wildsAreHeld,
  },
  hills: {
    realForests: land,
    roadsBrackwood: land,
    worldOfCorvelline: land,
    windmillsTolliver: () => landWishes().mills,
    seasonsNimbrelBay: () => foliageNow(OCTOBER),
    // Plants are built over several frames.
    grass: pictureOf(undefined, SLOW_FRAMES),
    cloudQuality: picture,
  },
  crypt: {
    torchesFromItems: pictureOf(({ world }) => putOut(world.player)),
    betterAmbience: picture,
    firstPersonLighting: ({ world }) => world.renderer.look.litHands,
    dungeonMap3d: (eyes) => eyes.drawing('automap'),
    handheldTorches: async (eyes) => {
      const { player } = eyes.world;
      kindleAny(player);
      window.dispatchEvent(new KeyboardEvent('keydown', { code: 'KeyG', cancelable: true }));
      window.dispatchEvent(new KeyboardEvent('keyup', { code: 'KeyG', cancelable: true }));
      await eyes.play();
      return player.light?.burning;
    },
  },
  harbour: {
    enhancedWater: picture,
    waterQuality: picture,
    nimbrelPuddleNoMore: () => switches.gills,
  },
  tavern: {
    kingsGambit: async (eyes) => {
      const guest = [...(eyes.world.controller.inner?.people ?? [])].find(({ factionId }) => factionId === 0);
      eyes.world.boards.playCards([...guest!.position]);
      return (await eyes.textOf()).length;
    },
  },
} as const satisfies Record<string, Partial<Record<FeatureName, Sign>>>;

type Signs = typeof SIGNS;
type Signed = { [Place in keyof Signs]: keyof Signs[Place] }[keyof Signs];

const SLOW = 'takes hours of play to come about';
/** Why the trial does not look at the others, or which test does. The compiler finds a feature without a row. */
export const UNSIGNED: Readonly<Record<Exclude<FeatureName, Signed>, string>> = {
  adultQuests: 'who offers such a quest depends on the day',
  ambientText: SLOW,
  aquaticSprites: 'needs a flooded dungeon',
  chooseGuildJobs: 'needs a guild that has work',
  dungeonWallStyle: 'counts from the next dungeon',
  enhancedCombatVisuals: 'needs an invisible foe',
  enhancedSounds: 'sounds that run on are not recorded',
  horseCare: 'src/world/travel/gallop.test.ts',
  horseCartAndCargo: 'src/world/travel/teamReach.test.ts',
  navalCombat: 'tools/live/sailing.live.test.ts',
  oceanHoles: 'needs the deep sea',
  questHerald: 'needs a new quest',
  quickLoot: 'src/world/character/quickLoot.test.ts',
  revenants: 'src/world/fights/revenants.test.ts',
  roleplayRealism: 'src/world/fights/realism.test.ts',
  roleplayRealismItems: 'src/world/fights/realism.test.ts',
  smallerDungeons: 'counts from the next dungeon',
  tarnBillboardLook: 'the body takes a while to load',
  townWatch: 'needs a fight in a town',
  ulmenreachRemasterLeveling: 'new characters choose it',
  variedDungeonMonsters: 'counts from the next dungeon',
  veroRudedShips: 'one voyage in four',
  wagonUpkeep: SLOW,
  weaponSheathing: 'the body takes a while to load',
  worldEventsRaidingParties: SLOW,
};
