/** Stealing: breaking into houses, and taking from other people's chests and pockets. */

import * as v from 'valibot';
import { FORGOTTEN_DAYS } from '../../core/clock';
import { lookOfPicture } from '../../core/codes/people';
import { seededRandom } from '../../core/random';
import { numbered, refill, savedForm, section } from '../../core/saveSection';
import { book, flag, moment } from '../../core/schema';
import { uncoated } from '../../life/towns/coats';
import type { DoorLock, LockWork } from '../../rules/character/locks';
import { practise } from '../../rules/character/practise';
import { calculatePickpocketingChance, calculateShopliftingChance } from '../../rules/combat/thievery';
import { extraLoot } from '../../rules/crafts/foragingLaw';
import { itemWeight } from '../../rules/items/weight';
import { HOUSEHOLD, type ItemPile } from '../../scenes/foes/itemPiles';
import { fillChests } from '../../scenes/foes/populate';
import type { BuildingSite, Scene, StandingPerson } from '../../scenes/scene';
import type { ThingKind } from '../../scenes/things';
import { input } from '../../systems/input/input';
import { keyOf } from '../../systems/input/keyOf';
import { isActive } from '../../systems/settings/modSettings';
import { t } from '../../text/textManager';
import { hudText } from '../../ui/notify';
import { handsRefusal, touchRefusal } from '../character/refusals';
import type { Fights } from '../fights/fights';
import { bystander } from '../fights/violence';
import type { Refusal } from '../subjects/doors';
import type { WorldRuntime } from '../worldRuntime';
import { attemptLock, lockLabel } from './locks';
import { isPlayerSeen } from './onlookers';

/** Interaction modes, by the actions that select them. */
const MODES = { stealMode: 'steal', grabMode: 'grab', infoMode: 'info', talkMode: 'talk' } as const;
type Mode = (typeof MODES)[keyof typeof MODES];
/** What the mode for talking is for. */
const LIVING: readonly ThingKind[] = ['person', 'sleeper', 'creature'];

/** Greatest distance in metres at which somebody notices a theft. */
const WITNESS_DISTANCE = 9;
/**
 * The lock value of a door in a house of the lowest quality, and the value used when a saved lock
 * lacks one.
 */
const DOOR_LOCK = 6;
/** Minutes until a picked pocket has gold again. */
const DAY_MINUTES = 1440;

/** When the player last tried to pick somebody's pocket. */
interface Purse {
  /**
   * In the player's own minutes, and set by failed and successful attempts alike.
   */
  readonly at: number;
  readonly caught: boolean;
}

interface HouseLock extends DoorLock {
  /**
   * The day of the world on which this lock was made. On another day it is replaced.
   */
  readonly day: number;
}

/** Entries older than a day are not saved. */
const SAVED = savedForm('thieving', {
  purses: book(v.object({ at: v.optional(moment('minutes'), 0), caught: flag() }), 200),
  locks: book(
    v.object({
      day: v.optional(moment('worldDays'), 0),
      currentLockValue: v.optional(v.number(), DOOR_LOCK),
      failedSkill: v.exactOptional(v.number()),
      watched: v.exactOptional(v.boolean()),
    }),
    200,
  ),
});

/**
 * Works by answering questions of the world: what a touch, a talk, a closed door or a household
 * chest should lead to, depending on `mode`. The constructor registers these answers, and the
 * private methods carry out the theft and report crimes through events. Purses and locks are kept
 * apart because they expire differently: a purse 1440 of the player's own minutes after the
 * attempt, a lock when the day of the world changes.
 */
export class Thieving {
  mode: Mode = 'grab';
  #knowsWayBack = false;
  /** Keyed by the person's name seed. */
  readonly #purses = new Map<number, Purse>();
  /** Locks of doors that the player has tried today. */
  readonly #locks = new Map<string, HouseLock>();
  readonly #undo: (() => void)[];

  constructor(
    private readonly world: WorldRuntime,
    private readonly fights: Fights,
  ) {
    const { hands, controller, doors, talk, loot } = world;
    hands.takesThings.answer('thieving', () => this.mode === 'steal');
    hands.manner.answer('thieving', () =>
      this.mode === 'grab' ? '' : t(`steal.manner.${this.mode}`, { key: keyOf('grabMode') }),
    );
    hands.touch.answer('thieving', (thing) => {
      // The keys still work while the player falls: they must not go through a door.
      if (world.combat.isPlayerDown()) return;
      // The mode for information only shows a name, so it works even when the player could not
      // touch anything. The refusal comes before the check for the talk mode.
      const refusal = touchRefusal(world.player);
      if (this.mode === 'info') hudText(thing.name() ?? '');
      else if (refusal) hudText(refusal);
      else if (this.mode === 'talk' && !LIVING.includes(thing.kind)) hudText(t('steal.mode.talk'));
      else thing.use();
    });
    talk.begins.answer('thieving', (person) => {
      // Null leaves the conversation to others. True ends it here, even when the player's hands
      // are not free, so a failed theft does not turn into a chat.
      if (this.mode !== 'steal') return null;
      const refusal = handsRefusal(world.player);
      if (refusal) hudText(refusal);
      else this.#pickPocket(person);
      return true;
    });
    doors.breakIn.answer('thieving', (site, closed, work) => {
      // `work` is given when the door is forced in another way, such as by a blow or by magic, and
      // then the mode does not matter. Without it, only the mode for stealing tries the lockpicks,
      // and `closed` stays the answer.
      if (!work && this.mode !== 'steal') return closed;
      const refusal = this.#breakIn(site, work ?? { by: 'picks' });
      if (!refusal) world.events.brokeIn.emit(site);
      return refusal;
    });
    // The label shows the lock only on doors that refuse entry. Asking for it already creates
    // today's entry through `#lockOf`.
    doors.doorName.answer('thieving', (site, name) =>
      this.mode === 'steal' && doors.refusal(site) ? lockLabel(world, name, this.#lockOf(site)) : name,
    );
    loot.guarded.answer('thieving', (pile, changed) => {
      // Piles of other owners are left to the usual handling. True tells that this one has been
      // dealt with, opened or not.
      if (pile.owner !== HOUSEHOLD) return null;
      if (this.mode === 'steal') this.#openChest(pile, changed);
      else hudText(t('steal.notYours', { key: keyOf('stealMode') }));
      return true;
    });
    // Kept for `end`. A mode key carries a condition that holds only while it would change the
    // mode.
    this.#undo = [
      ...(Object.keys(MODES) as (keyof typeof MODES)[]).map((action) =>
        input.onPressed(
          action,
          () => {
            this.mode = MODES[action];
            hudText(t(`steal.mode.${this.mode}`));
            this.#explainMode();
          },
          () => this.mode !== MODES[action],
        ),
      ),
      controller.entered.on((scene) => this.#fillChests(scene)),
      // After travel or an arrest, a player must not still be in the mode for stealing.
      ...[world.arrived, world.events.arrested].map((moved) =>
        moved.on(() => {
          this.mode = 'grab';
        }),
      ),
    ];
  }

  /** Once per session, tells how to leave a mode that was perhaps chosen by mistake. */
  #explainMode(): void {
    if (this.mode === 'grab' || this.#knowsWayBack) return;
    this.#knowsWayBack = true;
    hudText(t('steal.wayBack', { key: keyOf('grabMode'), menu: keyOf('pause') }));
  }

  /** Fills the chests of a house that is not the player's. */
  #fillChests(scene: Scene): void {
    const { inner } = this.world.controller;
    const { stage } = this.fights;
    const { site } = scene;
    if (!inner || !stage || !site || this.world.homes.owns(site)) return;
    // Chests that are already there stay as they are, so entering again does not refill what was
    // taken.
    if (stage.piles.ofOwner(HOUSEHOLD).length > 0) return;
    // When the last visit is forgotten, the people of the house have other things.
    const period = Math.floor(this.world.clock.ownMinutes / DAY_MINUTES / FORGOTTEN_DAYS);
    // The same house yields the same goods throughout a period. Map 3 and key 5 give seed 748 in
    // period 0 and 8667 in period 1.
    const random = seededRandom(site.location.mapTableData.mapId * 31 + site.key * 131 + period * 7919);
    // Quality 6 gives level 2. Quality 1 would round to 0 and is raised to 1.
    const level = Math.max(1, Math.round(site.building.data.quality / 3));
    fillChests(stage, inner, { level, random, owner: HOUSEHOLD });
    if (!isActive('foraging')) return;
    // Continues with the same random source after the chests are filled, so the additions are
    // repeatable as well. Swapping the two steps would change the goods.
    const fill = { containerType: 'HouseContainers', buildingType: site.building.data.buildingType };
    for (const pile of stage.piles.ofOwner(HOUSEHOLD)) pile.items.push(...extraLoot(fill, random));
  }

  /** Whether somebody in the room can see the player. */
  #isWatched(): boolean {
    return isPlayerSeen(this.world, WITNESS_DISTANCE);
  }

  #openChest(pile: ItemPile, changed: () => void): void {
    const { player, controller } = this.world;
    // A copy of what belongs to the house. Things the player puts in are not part of it and can be
    // taken out again freely.
    const before = new Set(pile.items);
    const { site } = controller.scene;
    const quality = site?.building.data.quality ?? 5;
    // One opening of a chest leads to at most one report.
    let caught = false;
    this.world.loot.open(pile, () => {
      changed();
      const gone = [...before].filter((item) => !pile.items.includes(item));
      // Each item is judged once, at the moment it leaves. What was taken unseen does not count
      // later, when somebody comes in.
      for (const item of gone) before.delete(item);
      if (gone.length === 0 || caught || !this.#isWatched()) return;
      practise(player, 'Pickpocket');
      const kilograms = gone.reduce((sum, item) => sum + itemWeight(item), 0);
      // With a chance of 40, a roll of 39 goes unnoticed and a roll of 40 is caught. The weight is
      // that of everything taken in this one change.
      if (Math.random() * 100 < calculateShopliftingChance(player, quality, kilograms)) return;
      caught = true;
      // The town learns of it only if there is a building, but the crime below is reported either
      // way.
      if (site) this.world.peopleOf(site.location).houseRobbed(site.key, this.world.body.eye);
      this.world.events.crime.emit('Theft');
    });
  }

  get #today(): number {
    return Math.floor(this.world.clock.worldMinutes / DAY_MINUTES);
  }

  #lockOf(site: BuildingSite): DoorLock {
    // Building keys are combined with the map, as in `3:5`, so that towns do not share locks.
    const key = `${site.location.mapTableData.mapId}:${site.key}`;
    const day = this.#today;
    let lock = this.#locks.get(key);
    // Covers a missing entry as well as one from another day. Quality 6 gives a value of 6 + 2 =
    // 8, and earlier work on the lock is lost.
    if (lock?.day !== day) {
      lock = { day, currentLockValue: DOOR_LOCK + Math.floor(site.building.data.quality / 3) };
      this.#locks.set(key, lock);
    }
    // This is the object in the map itself, so progress made on it lasts for the rest of the day.
    return lock;
  }

  /**
   * Tries to open a locked house. Breaking the door is always noticed, a failed attempt with lockpicks only
   * if somebody is watching. Returns null if it opens.
   */
  #breakIn(site: BuildingSite, work: LockWork): Refusal | null {
    const { world, fights } = this;
    const lock = this.#lockOf(site);
    // A value of 0 means that the lock was opened earlier today. No new attempt is made, and no
    // crime is reported.
    if (lock.currentLockValue === 0) return null;
    const { opens, line } = attemptLock(world, fights, lock, work);
    // A blow is reported if the door gives way, and lockpicks if they fail in somebody's sight.
    // Other work, such as a spell of opening, is not reported here.
    if (work.by === 'blow' ? opens : !opens && work.by === 'picks' && this.#isWatched())
      world.events.crime.emit('BreakingAndEntering');
    if (!opens) return { why: line };
    hudText(line);
    return null;
  }

  #pickPocket({ flat, who, nameSeed, factionId, scene, wake }: StandingPerson): void {
    const { player, clock, events } = this.world;
    const at = clock.ownMinutes;
    const last = this.#purses.get(nameSeed);
    // Within a day of an attempt, the person is either on guard or has nothing left. Neither case
    // gives practice or a new roll.
    if (last && isFresh(last, at)) {
      hudText(t(last.caught ? 'steal.warned' : 'steal.emptyPurse'));
      return;
    }
    practise(player, 'Pickpocket');
    // Members of a faction carry twice as much.
    const rich = factionId === 0 ? 1 : 2;
    const look = who?.look ?? lookOfPicture(uncoated(flat.archive).archive, flat.record);
    // Seeded by the name, so the same person is not a different victim at each attempt while the
    // player's level stays the same.
    const victim = bystander(look, player.level, seededRandom(nameSeed));
    // A sleeper is as easy to rob as somebody without any level.
    const caught = Math.random() * 100 >= calculatePickpocketingChance(player, wake ? null : victim);
    // Noted before the outcome is handled, since a success and a failure both close this purse for
    // a day.
    this.#purses.set(nameSeed, { at, caught });
    if (!caught) {
      // At level 4 with a roll of 0.5 this is 2 + 5 * 2 = 12 gold, or 24 from a member of a
      // faction.
      const gold = Math.round((2 + Math.random() * 10 * Math.sqrt(player.level)) * rich);
      player.gold += gold;
      hudText(t('steal.purse', { gold }));
    } else {
      hudText(t('steal.caught'));
      wake?.();
      // Only residents are wronged in the eyes of their town, while the crime below is reported
      // for any victim.
      if (who && scene.location)
        this.world.peopleOf(scene.location).wronged('theft', who, this.world.body.eye);
      events.crime.emit('Pickpocketing');
    }
  }

  // --- Saves

  readonly section = section(SAVED, {
    write: () => {
      // Purses are compared by the player's own minutes and locks by the day of the world, as in
      // play.
      const [now, today] = [this.world.clock.ownMinutes, this.#today];
      const purses = [...this.#purses].filter(([, purse]) => isFresh(purse, now));
      const locks = [...this.#locks].filter(([, { day }]) => day === today);
      return { purses: Object.fromEntries(purses), locks: Object.fromEntries(locks) };
    },
    load: ({ purses, locks }) => {
      // Refills the existing maps, which are read-only fields. The number keys became strings in
      // the saved object and are turned back here.
      refill(this.#purses, numbered(purses));
      refill(this.#locks, Object.entries(locks));
    },
  });

  /**
   * Ends the key bindings and listeners collected in `#undo`, so that keys no longer change the
   * mode of this instance.
   */
  end(): void {
    for (const undo of this.#undo) undo();
  }
}

/**
 * A purse robbed at minute 1000 is fresh up to 2439. At 2440 the limit is 1000 itself, which no
 * longer counts.
 */
const isFresh = ({ at }: Purse, now: number): boolean => at > now - DAY_MINUTES;
