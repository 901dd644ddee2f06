/**
 * Hints for new players: a line with the right key at the edge of the screen, when it is needed. A hint
 * disappears for good once the player has done what it says or has had time to read it. Only for players who
 * asked for explanations.
 */

import { savedForm, section } from '../../core/saveSection';
import { flag, list, text } from '../../core/schema';
import type { Vec3 } from '../../core/units';
import { RANGE, type Skill } from '../../rules/entity';
import { isBow } from '../../rules/items/weapons';
import { castRefusal } from '../../rules/magic/cast';
import { hasHorse } from '../../rules/property/transport';
import { stageOf } from '../../rules/survival/needs';
import { switches } from '../../rules/switches';
import type { ThingKind } from '../../scenes/things';
import type { Action } from '../../systems/input/actions';
import { type Device, input } from '../../systems/input/input';
import { keysOf } from '../../systems/input/keyOf';
import { t } from '../../text/textManager';
import { HintCard } from '../../ui/hud/hintCard';
import { type Fights, isNearTown } from '../fights/fights';
import type { WorldRuntime } from '../worldRuntime';

/** The current situation, as the conditions of the hints see it. */
interface Moment {
  readonly world: WorldRuntime;
  readonly fights: Fights;
  /** A foe is near or attacks. */
  readonly fight: boolean;
  /** Kind of the target, if it can be used. */
  readonly looksAt: ThingKind | null;
  /** Seconds in this place, and metres walked since the start. */
  readonly here: number;
  readonly walked: number;
  readonly hasStruck: boolean;
  readonly hasCast: boolean;
  /** The player has more items than at the start. */
  readonly hasFound: boolean;
  readonly hasGathered: boolean;
}

interface Hint {
  readonly keys: readonly Action[];
  when(now: Moment): boolean;
  /**
   * True once the player has learnt it. Without this function, pressing the key while `when` is true counts.
   */
  done?(now: Moment): boolean;
  /** Texts for other devices, if its own one is about keys or the mouse. Null: not shown there. */
  readonly on?: Partial<Record<Device, string | null>>;
}

const holdsBow = ({ fights }: Moment): boolean => isBow(fights.weapon.arm.weapon);
const isWeak = ({ world: { player } }: Moment): boolean => player.health < player.maxHealth * 0.6;
const isOutside = ({ controller }: WorldRuntime): boolean => controller.mode === 'exterior';
const isHungry = ({ world: { player, clock } }: Moment): boolean =>
  switches.needs !== 'off' &&
  (['food', 'water'] as const).some((need) => stageOf(player, need, clock.ownMinutes) > 0);
const canThrowSpell = ({ world: { player } }: Moment): boolean =>
  player.spells.some((spell) => spell.rangeType === RANGE.target && !castRefusal(player, spell));

const ARMS: readonly Skill[] = ['ShortBlade', 'LongBlade', 'Axe', 'BluntWeapon', 'Archery', 'HandToHand'];
/** Fighters learn to strike before they learn to cast. */
const livesByArms = ({ world: { player } }: Moment): boolean =>
  player.career.primarySkills.some((skill) => ARMS.includes(skill));

const HINTS: Readonly<Record<string, Hint>> = {
  cast: {
    keys: ['castSpell', 'recastSpell'],
    when: (now) => now.fight && canThrowSpell(now) && (now.hasStruck || !livesByArms(now)),
    done: ({ hasCast }) => hasCast,
    on: { touch: null },
  },
  draw: {
    keys: ['readyWeapon'],
    when: ({ fight, fights }) => fight && !fights.weapon.arm.drawn,
    done: ({ fights }) => fights.weapon.arm.drawn,
  },
  shoot: {
    keys: ['swingWeapon'],
    when: (now) => now.fight && holdsBow(now),
    done: (now) => now.hasStruck && holdsBow(now),
  },
  strike: {
    keys: ['swingWeapon'],
    when: (now) => now.fight && !holdsBow(now),
    done: (now) => now.hasStruck && !holdsBow(now),
  },
  shield: {
    keys: ['swingWeapon'],
    when: ({ fights }) => fights.weapon.canBlock,
    done: ({ fights }) => fights.weapon.guarding,
  },
  walk: {
    keys: ['moveForwards', 'moveLeft', 'moveBackwards', 'moveRight'],
    when: () => true,
    done: ({ walked: gone }) => gone > 3,
    on: { pad: 'menu.pad.walk', touch: 'menu.pad.walk' },
  },
  run: {
    keys: ['run'],
    when: ({ world, fight, walked }) => isOutside(world) && walked > 15 && !fight,
    on: { touch: null },
  },
  speak: { keys: ['activate'], when: ({ looksAt }) => looksAt === 'person' },
  use: { keys: ['activate'], when: ({ looksAt }) => looksAt !== null && looksAt !== 'person' },
  // In the shared world, where windows do not pause the game.
  others: {
    keys: ['chat', 'party'],
    when: ({ world, fight }) => world.sharesLand && !world.windowsPause && !fight,
    on: { touch: null },
  },
  rest: { keys: ['rest'], when: (now) => isWeak(now) && !now.fight },
  eat: { keys: ['inventory'], when: (now) => isHungry(now) && !now.fight },
  level: {
    keys: ['characterSheet'],
    when: ({ world, fight }) => world.player.readyToLevelUp === true && !fight,
  },
  pack: { keys: ['inventory'], when: ({ fight, hasFound }) => hasFound && !fight },
  craft: { keys: ['professions'], when: ({ fight, hasGathered }) => hasGathered && !fight },
  furnish: {
    keys: ['decorate'],
    when: ({ world: { controller, homes }, fight }) =>
      controller.scene.site !== null && homes.owns(controller.scene.site) && !fight,
  },
  ride: {
    keys: ['transport'],
    when: ({ world, fight }) => hasHorse(world.player) && isOutside(world) && !world.mount.rides() && !fight,
  },
  land: {
    keys: ['travelMap'],
    when: ({ world }) => isOutside(world) && !isNearTown(world),
  },
  journal: {
    keys: ['logBook'],
    when: ({ world, here }) => isOutside(world) && here > 20,
  },
  view: {
    keys: ['viewFarther', 'viewNearer'],
    when: ({ world, fight, here }) => isOutside(world) && here > 60 && !fight && world.hands.eyeLeaves(),
    on: { touch: 'hint.viewFingers' },
  },
  map: { keys: ['automap'], when: ({ world, here }) => world.controller.mode === 'dungeon' && here > 60 },
};

/** Check interval in seconds, and how long a hint stays after its condition has ended. */
const CHECK_INTERVAL_S = 0.25;
const LINGER_S = 2;
/** Seconds on screen after which a hint counts as read. */
const READ_AFTER_S = 25;

const SAVED = savedForm('hints', { wanted: flag(), known: list(text(40), 100) });

export class Hints {
  #wanted = false;
  readonly #known = new Set<string>();
  /** Seconds for which each hint has been shown. */
  readonly #shownFor = new Map<string, number>();
  readonly #card: HintCard;
  readonly #undo: readonly (() => void)[];
  #shown: string | null = null;
  #untilCheck = 0;
  #lingers = 0;
  #secondsHere = 0;
  #metresWalked = 0;
  #at: Vec3 | null = null;
  #itemsBefore = Number.POSITIVE_INFINITY;
  #looksAt: ThingKind | null = null;
  #hasStruck = false;
  #hasCast = false;
  #hasGathered = false;

  constructor(
    private readonly world: WorldRuntime,
    private readonly fights: Fights,
    stage: HTMLElement,
  ) {
    this.#card = new HintCard(stage);
    const { controller, playedFrame, events } = world;
    const keys = new Set(Object.values(HINTS).flatMap((hint) => (hint.done ? [] : hint.keys)));
    this.#undo = [
      ...[...keys].map((key) => input.onPressed(key, () => this.#pressed(key))),
      events.aimed.on((aim, inReach) => {
        this.#looksAt = inReach && aim && aim.thing.name() !== null ? aim.thing.kind : null;
      }),
      events.foeStruck.on(() => {
        this.#hasStruck = true;
      }),
      events.spellCast.on(() => {
        this.#hasCast = true;
      }),
      events.gathered.on(() => {
        this.#hasGathered = true;
      }),
      controller.entered.on(() => {
        this.#secondsHere = 0;
      }),
      controller.left.on(() => {
        this.#secondsHere = 0;
      }),
      playedFrame.on((seconds) => this.#update(seconds)),
    ];
  }

  /** Sets whether the player wants hints, as asked at the start of a new game. */
  setWanted(wanted: boolean): void {
    this.#wanted = wanted;
    this.#itemsBefore = this.world.player.items.length;
  }

  #update(seconds: number): void {
    if (!this.#wanted) return;
    this.#secondsHere += seconds;
    this.#addSteps();
    this.#untilCheck -= seconds;
    if (this.#untilCheck > 0) return;
    this.#untilCheck = CHECK_INTERVAL_S;
    this.#choose(this.#moment());
  }

  /** Pressing the key while the hint applies counts as learnt. */
  #pressed(key: Action): void {
    if (!this.#wanted) return;
    const now = this.#moment();
    for (const [name, { keys, when, done }] of Object.entries(HINTS))
      if (!done && keys.includes(key) && when(now)) this.#known.add(name);
    this.#untilCheck = 0;
  }

  /** Adds up steps. Jumps of more than a metre are journeys or doors, and do not count. */
  #addSteps(): void {
    const { pos } = this.world.body;
    const step = this.#at ? Math.hypot(pos[0] - this.#at[0], pos[2] - this.#at[2]) : 0;
    if (step < 1) this.#metresWalked += step;
    this.#at = [...pos];
  }

  #moment(): Moment {
    const { world, fights } = this;
    return {
      world,
      fights,
      fight: fights.enemiesNearby,
      looksAt: this.#looksAt,
      here: this.#secondsHere,
      walked: this.#metresWalked,
      hasStruck: this.#hasStruck,
      hasCast: this.#hasCast,
      hasGathered: this.#hasGathered,
      hasFound: world.player.items.length > this.#itemsBefore,
    };
  }

  #choose(now: Moment): void {
    let next: string | null = null;
    for (const [name, hint] of Object.entries(HINTS)) {
      if (this.#known.has(name) || hint.on?.[input.device] === null) continue;
      const isCalledFor = hint.when(now);
      if (hint.done?.(now)) this.#known.add(name);
      else if (isCalledFor) next ??= name;
    }
    this.#lingers = next === null ? this.#lingers - CHECK_INTERVAL_S : LINGER_S;
    // Leaves the old hint for a moment, so that it can be read to its end.
    if (next === null && this.#lingers > 0 && this.#shown !== null && !this.#known.has(this.#shown)) return;
    if (next !== null) {
      const told = (this.#shownFor.get(next) ?? 0) + CHECK_INTERVAL_S;
      this.#shownFor.set(next, told);
      if (told > READ_AFTER_S) this.#known.add(next);
    }
    this.#shown = next;
    this.#card.show(next === null ? null : { keys: this.#keysOf(next), text: this.#textOf(next) });
  }

  /** Touch players have no keys to press. */
  #keysOf(name: string): readonly string[] {
    return input.device === 'touch' ? [] : keysOf(HINTS[name]?.keys ?? []);
  }

  #textOf(name: string): string {
    return t(HINTS[name]?.on?.[input.device] ?? `hint.${name}`);
  }

  /** Saves without this section belong to players who no longer need hints, so the default is off. */
  readonly section = section(SAVED, {
    write: () => ({ wanted: this.#wanted, known: [...this.#known] }),
    load: ({ wanted, known }) => {
      this.#wanted = wanted;
      this.#known.clear();
      for (const name of known) this.#known.add(name);
      this.#itemsBefore = this.world.player.items.length;
      this.#shown = null;
      this.#card.show(null);
    },
  });

  end(): void {
    for (const undo of this.#undo) undo();
    this.#card.end();
  }
}
