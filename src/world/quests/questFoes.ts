/** The foes of running quests: spawning, orders, and events back to the quest. */

import hauntsSource from '../../../data/tables/haunts.csv?raw';
import type { Fighter } from '../../combat/battlefield';
import { isDown } from '../../combat/battlefield';
import { isInDeepWater } from '../../combat/foes/enemySteering';
import { isHumanFoe } from '../../core/codes/foes';
import { BUILDING } from '../../core/codes/places';
import type { Lifetime } from '../../core/lifetime';
import { lwRng } from '../../core/maths/seed';
import { seededRandom } from '../../core/random';
import { readTable, text, whole } from '../../core/table';
import type { MutableVec3, Vec3 } from '../../core/units';
import type { ColliderQueries } from '../../physics/collider';
import type { QuestEngine } from '../../quests/machine/engine';
import type { Quest } from '../../quests/machine/quest';
import { inWorld, isOfQuest } from '../../quests/machine/questPack';
import type { FoeOrders, QuestHost, QuestRef } from '../../quests/questHost';
import { isStory } from '../../quests/script/definition';
import { sendAgain } from '../../quests/statements/foes';
import { createFoe } from '../../rules/foes/createFoe';
import { foeRow } from '../../rules/foes/foeTable';
import type { ItemRecord } from '../../rules/items/item';
import { applySpell } from '../../rules/magic/cast';
import { spellOf } from '../../rules/magic/spells';
import type { Foe, FoeEntry } from '../../scenes/foes/foe';
import { friendsFoeKey, readFriendsFoe } from '../../scenes/foes/foeOwner';
import type { Fights } from '../fights/fights';
import type { Sailing } from '../sailing/sailing';
import { decksIn } from '../towns/holdings';
import type { Uses } from '../uses';
import type { Spot } from './questPeople';
import { PIRATE_RAIDS } from './starters/voyages';

const [SPAWN_NEAR, SPAWN_FAR] = [7, 14];
const CLOSE_M = [2.2, 6] as const;
/** Metres between two foes on a deck. */
const ELBOW_ROOM_M = 0.8;
/** A quay is farther below or above the deck of a ship. */
const DECK_STEP_M = 0.15;

/** Metres that a foe's floor may be higher or lower than the player's. */
const MAX_STEP_M = 1.8;
/** Marks foes that a quest has sent to the player. A random number follows, as each friend's game sends its own. */
const SENT = 'sent';
const PLAYERS_TEAM = 1;
const MIN_LEVELS = readTable('haunts', hauntsSource, { quest: text, level: whole });
/** Seconds in which foes that wait in a place do not notice a player who comes in. */
const UNAWARE_S = 2;

/** Something of a quest that is shown in a scene. */
export interface ShownEntry {
  takeDown(): void;
  /** Must stay for now, although the quest no longer wants it here. */
  isBusy?(): boolean;
  /** Must be replaced, as friends do the quest together by now. */
  isOutdated?(): boolean;
}

/** Ordered foes whose sprites are still loading. */
interface PendingFoes {
  /** The latest orders of the quest. */
  orders: FoeOrders;
  /** The quest has killed them before they appeared. */
  areKilled: boolean;
  /** Sent to the player, not waiting in a place. */
  readonly isSent: boolean;
  /** Where they will stand. */
  readonly spots: readonly { readonly locate: () => MutableVec3; readonly yaw: number }[];
  readonly life: Lifetime;
}

/** Floor height near the point. Null over a pit or in a wall. */
function floorAt(collider: ColliderQueries, [x, y, z]: Vec3): number | null {
  const below = collider.raycast([x, y + MAX_STEP_M, z], [0, -1, 0], MAX_STEP_M * 2);
  return below < Infinity ? y + MAX_STEP_M - below : null;
}

type FoeAnswers = Pick<
  QuestHost,
  'spawnFoes' | 'removeFoes' | 'killFoes' | 'commandFoes' | 'foeCarries' | 'takeFromFoes' | 'freeFoes'
>;

export class QuestFoes {
  /** How many of its quest's spells have been applied to a foe. */
  readonly #spells = new WeakMap<Foe, number>();
  /** Foes that have not noticed the player yet, with the seconds left. */
  readonly #unaware = new Map<Foe, number>();
  readonly #pending = new Set<PendingFoes>();
  /** Killed by their quest, which has counted them already. */
  readonly #killedByQuest = new WeakSet<Foe>();
  readonly #undo: (() => void)[];

  constructor(
    private readonly world: Uses<
      | 'body'
      | 'combat'
      | 'controller'
      | 'events'
      | 'origin'
      | 'played'
      | 'player'
      | 'sea'
      | 'streamer'
      | 'townOn'
    >,
    private readonly fights: Fights,
    private readonly sailing: Pick<Sailing, 'raidSpots'>,
    /** A function, because the engine is created later: its host includes these answers. */
    private readonly engine: () => QuestEngine,
  ) {
    const { combat, events } = world;
    combat.speakToFoe.answer('quest', ({ quest }) => quest != null && engine().clickFoe(quest));
    // Sent to fight, unless the quest waits for a conversation with them.
    combat.isResolute.answer('quest', ({ quest: ref }) => {
      const quest = ref && engine().getQuest(ref.uid);
      return (quest && !quest.waitsForFoe(ref.symbol, 'ClickedFoe')) || null;
    });
    combat.foeCall.answer('quest', ({ quest: ref }) => {
      const quest = ref && engine().getQuest(ref.uid);
      const foe = quest?.getFoe(ref?.symbol ?? '');
      const name = foe ? quest?.heardNameOf(foe) : null;
      return name ? { name, about: '' } : null;
    });
    combat.friendsFoe.answer('quest', (key) => this.#friendsFoe(key));
    this.#undo = [
      world.played.on((seconds) => this.#wakeUnaware(seconds)),
      events.foeStruck.on((foe, lost) => this.#struck(foe, lost)),
      events.foeDied.on((foe, byPlayer) => {
        const { quest: ref, ai, entity } = foe;
        if (!ref) {
          if (!ai.isPuppet && !ai.ourSide) engine().strangerKilled(entity.careerIndex);
          return;
        }
        this.saveWounds();
        if (this.#killedByQuest.has(foe)) return;
        // If a friend's game controls the foe, that one counts its death.
        const deaths = ai.isPuppet ? [] : [{ kind: 'killed', ...ref } as const];
        // The hit that kills also counts as an injury: some foes get what they carry only then.
        if (byPlayer || deaths.length > 0) engine().handle({ kind: 'injured', ...ref }, ...deaths);
      }),
    ];
  }

  end(): void {
    for (const undo of this.#undo) undo();
  }

  /** Once per game minute. Frees foes whose quest ended while the player was elsewhere. */
  releaseOrphans(): void {
    for (const foe of this.living)
      if (foe.quest && !this.engine().getQuest(foe.quest.uid)) this.#release(foe);
  }

  /** Saves the health of waiting foes, as they are rebuilt at each visit and after loading. */
  saveWounds(): void {
    for (const { uid, resources } of this.engine().quests.values()) {
      for (const foe of resources.values()) {
        if (foe.kind !== 'Foe') continue;
        const group = this.#livingOf({ uid, symbol: foe.symbol }).filter(({ saved }) => !saved);
        if (group.length > 0) foe.wounds = group.map(({ entity }) => entity.health / entity.maxHealth);
      }
    }
  }

  /**
   * Before saving: counts the sent foes that the save will not contain. An autosave often follows at once, while their
   * sprites are loading.
   */
  countComing(): void {
    for (const { uid, resources } of this.engine().quests.values()) {
      for (const foe of resources.values()) {
        if (foe.kind !== 'Foe') continue;
        const ref = { uid, symbol: foe.symbol };
        const loading = this.#pendingOf(ref).filter(({ isSent, areKilled }) => isSent && !areKilled);
        // Until a scene has its inhabitants, its earlier foes are saved instead of the present ones.
        const unsaved = this.fights.isPeopled ? [] : this.#livingOf(ref).filter(({ saved }) => saved);
        foe.coming = loading.reduce((sum, { spots }) => sum + spots.length, unsaved.length);
      }
    }
  }

  /** Living quest foes on stage. */
  get living(): readonly Foe[] {
    return this.#onStage.filter(({ owner, dead }) => !dead && owner === 'quest');
  }

  get #onStage(): readonly Foe[] {
    return this.fights.stage?.foes ?? [];
  }

  #of(ref: QuestRef): readonly Foe[] {
    return this.#onStage.filter(isOfQuest(ref));
  }

  #livingOf(ref: QuestRef): readonly Foe[] {
    return this.#of(ref).filter(({ dead }) => !dead);
  }

  #pendingOf({ uid, symbol }: QuestRef): readonly PendingFoes[] {
    return [...this.#pending].filter(({ orders: { ref } }) => ref.uid === uid && ref.symbol === symbol);
  }

  readonly answers: FoeAnswers = {
    spawnFoes: (orders, count) => this.#spawn(orders, count),
    removeFoes: (ref) => {
      for (const { life } of this.#pendingOf(ref)) life.end();
      // One that now accompanies the player was only stunned, even by a deadly blow.
      const isUp = this.engine().getQuest(ref.uid)?.getFoe(ref.symbol)?.companion;
      for (const foe of isUp ? this.#of(ref) : this.#livingOf(ref)) this.fights.stage?.remove(foe);
      this.fights.removeAbsentFoes(isOfQuest(ref));
    },
    killFoes: (ref, most = Number.POSITIVE_INFINITY) => {
      // A friend has killed some. Those who are fought together here have fallen, or will.
      if (most < Number.POSITIVE_INFINITY && this.#of(ref).some(({ ai }) => ai.isPuppet)) return;
      if (most === Number.POSITIVE_INFINITY)
        for (const coming of this.#pendingOf(ref)) coming.areKilled = true;
      for (const foe of this.#livingOf(ref).slice(0, most)) this.#kill(foe);
    },
    commandFoes: (orders) => {
      for (const coming of this.#pendingOf(orders.ref)) coming.orders = orders;
      for (const foe of this.#livingOf(orders.ref)) this.#command(foe, orders);
    },
    foeCarries: (ref, item, thing) => {
      const foes = this.#of(ref);
      const carrier = foes.find(({ dead }) => !dead) ?? foes.at(-1);
      if (carrier) (carrier.pile?.items ?? carrier.loot).push(inWorld(item, thing));
    },
    takeFromFoes: (ref) => {
      for (const { loot, pile } of this.#onStage) {
        const items = pile?.items ?? loot;
        const at = items.findIndex(isOfQuest(ref));
        if (at >= 0) items.splice(at, 1);
      }
      this.fights.takeFromAbsentFoes(ref);
    },
    freeFoes: (uid) => {
      // Foes that are still loading stay: a quest can end right after it has sent them.
      for (const { orders, isSent, life } of this.#pending) if (orders.ref.uid === uid && !isSent) life.end();
      for (const foe of this.living) if (foe.quest?.uid === uid) this.#release(foe);
    },
  };

  #wakeUnaware(seconds: number): void {
    for (const [foe, left] of this.#unaware) {
      this.#unaware.set(foe, left - seconds);
      if (left > seconds) continue;
      this.#unaware.delete(foe);
      foe.ai.calmed = false;
    }
  }

  #struck(fighter: Fighter, lost: number): void {
    // Not for a miss, nor for the last hit: `foeDied` reports that one.
    if (lost <= 0 || isDown(fighter)) return;
    this.saveWounds();
    const foe = this.#onStage.find(({ ai }) => ai === fighter);
    if (foe?.quest) this.engine().handle({ kind: 'injured', ...foe.quest });
  }

  /** Places a group of waiting foes around a spot. */
  place(orders: FoeOrders, count: number, { position: [x, y, z], yaw }: Spot): ShownEntry {
    const around = (number: number) => {
      const aside = number * 2.4;
      const away = number === 0 ? 0 : 1.2;
      return { at: [x + Math.sin(aside) * away, y, z + Math.cos(aside) * away] as const, yaw };
    };
    // The group is not saved: the quest knows its size and places it again at the next visit.
    const group: Foe[] = [];
    const life = this.#bring(orders, count, around, group);
    const isShared = () => this.#keyOf(orders.ref, '0') !== null;
    const wasShared = isShared();
    return {
      isOutdated: () => isShared() !== wasShared,
      // A foe that is fighting stays until the fight is over, even if the quest has moved it.
      isBusy: () => group.some((foe) => foe.ai.target !== null && this.living.includes(foe)),
      // The dead stay where they are.
      takeDown: () => {
        life?.end();
        for (const foe of group) if (!foe.dead && foe.owner === 'quest') this.fights.stage?.remove(foe);
      },
    };
  }

  /**
   * Spawns foes near the player. Returns false if there is no free ground, if the player is dead, in the arena, out of
   * reach at sea, in a guarded palace or just leaving a scene, or if a haunt does not come here or not at the player's
   * level.
   */
  #spawn(orders: FoeOrders, count: number): boolean {
    // They would spoil a bout, or beat an unarmed prisoner in the cell.
    if (!this.fights.stage || this.world.combat.alone() || this.world.combat.isPlayerDown()) return false;
    const quest = this.engine().getQuest(orders.ref.uid);
    const key = quest?.definition.key ?? '';
    if (quest && this.#isInGuardedPalace(quest)) return false;
    // Of people, only pirates have a ship to reach that of the player.
    if (isHumanFoe(orders.kind) && this.world.sea.afloat.first() && !PIRATE_RAIDS.includes(key)) return false;
    const haunt = MIN_LEVELS.find((row) => row.quest === key);
    // They roam the streets, and leave the guests of an inn alone.
    const isOutdoors = this.world.controller.mode === 'exterior';
    if (haunt && (!isOutdoors || this.world.player.level < haunt.level)) return false;
    const { collider } = this.world.controller.scene.stage;
    const deck = this.sailing.raidSpots() ?? this.#harbourDeck();
    if (deck.length > 0) {
      const { pos } = this.world.body;
      const free = deck.filter((place) => !this.#isTaken(place));
      // The quest tries again later, when there is room for all.
      if (free.length < Math.min(count, deck.length)) return false;
      this.#bring(orders, count, (number) => {
        const at = free[number % free.length]!;
        return { at, yaw: Math.atan2(pos[0] - at[0], pos[2] - at[2]) };
      });
      return true;
    }
    const swims = foeRow(orders.kind).moves === 'swims';
    const [open] = this.#groundAround(SPAWN_NEAR, SPAWN_FAR, swims);
    if (open) {
      const [x, ground, z] = open.position;
      this.#bring(orders, count, (number) => {
        const [px, pz] = [x + (number % 3), z + Math.floor(number / 3)];
        const own = floorAt(collider, [px, ground, pz]);
        return { at: own === null ? open.position : [px, own, pz], yaw: open.yaw };
      });
      return true;
    }
    // In narrow places they stand wherever there is room.
    const close = [...this.#groundAround(...CLOSE_M, swims)];
    if (close.length === 0) return false;
    this.#bring(orders, count, (number) => {
      const { position, yaw } = close[number % close.length]!;
      return { at: position, yaw };
    });
    return true;
  }

  /** Pursuers wait outside a palace, unless their quest takes place there. Court intrigues of the story always do. */
  #isInGuardedPalace(quest: Quest): boolean {
    const { site } = this.world.controller.scene;
    return (
      site?.building.data.buildingType === BUILDING.Palace &&
      !isStory(quest.definition.key) &&
      !quest.usesSite(site.location.mapTableData.mapId, site.key)
    );
  }

  /** Places around the player on the ship of an interrupted voyage. She lies at a quay. */
  #harbourDeck(): readonly Vec3[] {
    const { sea, streamer } = this.world;
    if (!sea.afloat.first()) return [];
    const decks = decksIn(this.world, streamer.current);
    const around = [...this.#groundAround(CLOSE_M[0], SPAWN_FAR, false)].map(({ position }) => position);
    return around.filter(([, floor]) => decks.some(([, deck]) => Math.abs(floor - deck) < DECK_STEP_M));
  }

  /** Whether a living foe stands at this place on deck, or will stand there once it is loaded. */
  #isTaken([x, , z]: Vec3): boolean {
    const isHere = ([fx, , fz]: Vec3) => Math.hypot(fx - x, fz - z) < ELBOW_ROOM_M;
    return (
      this.#onStage.some(({ dead, feet }) => !dead && isHere(feet)) ||
      [...this.#pending].some(({ spots }) => spots.some(({ locate }) => isHere(locate())))
    );
  }

  /** Free spots between two distances that are visible from the player, in random directions. */
  *#groundAround(least: number, most: number, swims: boolean): Generator<Spot> {
    const { body, controller } = this.world;
    const stage = this.fights.stage!;
    const { collider } = controller.scene.stage;
    const [x, y, z] = body.pos;
    const begin = Math.random() * Math.PI * 2;
    for (let turn = 0; turn < 24; turn++) {
      const angle = begin + turn * 2.4;
      const away = least + ((most - least) * (turn % 6)) / 5;
      const [dx, dz] = [Math.sin(angle), Math.cos(angle)];
      const [px, pz] = [x + dx * away, z + dz * away];
      const floor = floorAt(collider, [px, y, pz]);
      const isOpen = collider.raycast([x, y + 1, z], [dx, 0, dz], away) === Infinity;
      if (!isOpen || floor === null) continue;
      // Only swimmers come to a diver.
      if (swims || !isInDeepWater(stage, [px, floor, pz]))
        yield { position: [px, floor, pz], yaw: angle + Math.PI };
    }
  }

  /**
   * Spawns foes once their sprites are loaded, unless the returned lifetime has ended by then. Foes of a
   * `group` are added to it, wait for the player and are not saved.
   */
  #bring(
    orders: FoeOrders,
    count: number,
    spot: (number: number) => { readonly at: Vec3; readonly yaw: number },
    group: Foe[] | null = null,
  ): Lifetime | null {
    const { stage } = this.fights;
    if (!stage) return null;
    const { ref, kind } = orders;
    const life = stage.life.part();
    const spots = Array.from({ length: count }, (_, number) => {
      const { at, yaw } = spot(number);
      return { locate: this.world.origin.follow(at), yaw };
    });
    const coming: PendingFoes = { orders, areKilled: false, isSent: group === null, spots, life };
    this.#pending.add(coming);
    life.onEnd(() => {
      this.#pending.delete(coming);
      // The player has left before they appeared.
      const quest = coming.isSent && stage.life.over ? this.engine().getQuest(ref.uid) : undefined;
      const foe = quest?.getFoe(ref.symbol);
      if (quest && foe) sendAgain(quest, foe, count);
    });
    // A group is built again at each visit and after loading: with the same seed, it consists of the same foes.
    const random = group
      ? lwRng('questFoes', ref.uid, ref.symbol)
      : seededRandom(Math.floor(Math.random() * 0xffffffff));
    const level = this.world.player.level;
    void life.after(stage.prepare([kind]), () => {
      life.end();
      const { wounds = [] } = this.engine().getQuest(ref.uid)?.getFoe(ref.symbol) ?? {};
      for (const [number, { locate, yaw }] of spots.entries()) {
        const key = this.#keyOf(ref, group ? `${number}` : `${SENT}${Math.floor(random() * 1e6)}`);
        // A friend who is here already may have sent it.
        const known = key && stage.foes.find((foe) => foe.key === key);
        if (known) {
          group?.push(known);
          continue;
        }
        const entry = { feet: locate(), yaw, owner: 'quest', quest: ref, saved: group === null } as const;
        const foe = stage.add(createFoe(kind, level, random), key ? { ...entry, key } : entry);
        if (group) {
          foe.entity.health = Math.ceil(foe.entity.maxHealth * (wounds[number] ?? 1));
          foe.ai.calmed = true;
          foe.ai.isAwaited = true;
          this.#unaware.set(foe, UNAWARE_S);
        }
        foe.loot.push(...this.#placedOn(ref));
        this.#command(foe, coming.orders);
        if (coming.areKilled) this.#kill(foe);
        if (!this.engine().getQuest(ref.uid)) this.#release(foe);
        group?.push(foe);
      }
    });
    return life;
  }

  /** Null if the player does the quest alone. */
  #keyOf({ uid, symbol }: QuestRef, mark: string): string | null {
    const { together } = this.engine().getQuest(uid) ?? {};
    return together ? friendsFoeKey({ quest: together.id, symbol, mark }) : null;
  }

  #friendsFoe(key: string): Pick<FoeEntry, 'quest' | 'loot' | 'saved'> | null {
    const { quest: id, symbol, mark } = readFriendsFoe(key) ?? {};
    const quest = [...this.engine().quests.values()].find(({ together }) => together?.id === id);
    if (!quest || !symbol || !quest.getFoe(symbol)) return null;
    const ref = quest.ref(symbol);
    return { quest: ref, loot: this.#placedOn(ref), saved: mark?.startsWith(SENT) ?? false };
  }

  #kill(foe: Foe): void {
    this.#killedByQuest.add(foe);
    foe.entity.health = 0;
  }

  /**
   * From now on it is an ordinary foe. One that its quest has calmed, for example after a bargain, goes away, and so
   * does one that fought for the player.
   */
  #release(foe: Foe): void {
    const mercy = this.fights.stage?.mercy;
    if (foe.ai.ourSide) mercy?.hold(foe);
    mercy?.dismiss(foe);
    foe.leaveOwner();
  }

  /** Foes that were left in a scene have missed what their quest has ordered since. Call when the player is back. */
  async restrainReturned(): Promise<void> {
    await this.fights.peopled;
    for (const foe of this.living) {
      const quest = foe.quest && this.engine().getQuest(foe.quest.uid);
      const group = quest?.getFoe(foe.quest?.symbol ?? '');
      if (quest && group) this.#restrain(foe, quest.orders(group));
    }
  }

  #restrain(foe: Foe, { restrained, team }: FoeOrders): void {
    // The player's own side never attacks the player, and must be free to fight the others.
    if (restrained && team !== PLAYERS_TEAM) this.fights.stage?.mercy.hold(foe);
    else this.fights.stage?.mercy.release(foe);
  }

  /** Applies the quest's orders to a foe. Each spell is applied only once. */
  #command(foe: Foe, orders: FoeOrders): void {
    const { spells, team, infighting } = orders;
    this.#restrain(foe, orders);
    foe.ai.ourSide = team === PLAYERS_TEAM;
    foe.ai.team = team || null;
    foe.ai.feuds = infighting;
    const known = this.#spells.get(foe) ?? 0;
    this.#spells.set(foe, spells.length);
    for (const id of spells.slice(known)) {
      const spell = spellOf(id);
      if (spell) applySpell(foe.entity, foe.entity, spell);
    }
  }

  /** Items that the quest has placed on a foe, and that no other foe of its kind carries yet. */
  #placedOn({ uid, symbol }: QuestRef): ItemRecord[] {
    return [...(this.engine().getQuest(uid)?.resources.values() ?? [])].flatMap((item) =>
      item.kind === 'Item' && item.at === `foe ${symbol}` && !this.#isCarried({ uid, symbol: item.symbol })
        ? inWorld(item.record, { uid, symbol: item.symbol })
        : [],
    );
  }

  #isCarried(ref: QuestRef): boolean {
    const isIt = isOfQuest(ref);
    return this.#onStage.some(({ loot, pile }) => loot.some(isIt) || pile?.items.some(isIt));
  }
}
