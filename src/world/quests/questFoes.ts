/** The foes of running quests: how they come into the world, what they are told there, and what quests hear of them. */

import hauntsSource from '../../../data/tables/haunts.csv?raw';
import type { Fighter } from '../../combat/battlefield';
import { isDown } from '../../combat/battlefield';
import type { Lifetime } from '../../core/lifetime';
import { seededRandom } from '../../core/random';
import { readTable, text, whole } from '../../core/table';
import type { Vec3 } from '../../core/units';
import type { ColliderQueries } from '../../physics/collider';
import type { QuestEngine } from '../../quests/machine/engine';
import type { FoeOrders, QuestHost, QuestRef } from '../../quests/questHost';
import { createFoe } from '../../rules/foes/createFoe';
import { applySpell } from '../../rules/magic/cast';
import { spellOf } from '../../rules/magic/spells';
import type { Foe } from '../../scenes/foes/foe';
import type { Fights } from '../fights/fights';
import type { Sailing } from '../sailing/sailing';
import type { Uses } from '../uses';
import type { Spot } from './questPeople';

const [SPAWN_NEAR, SPAWN_FAR] = [7, 14];
const AT_HAND = [2.2, 6] as const;

/** Metres that they may stand higher or lower than whom they are after. */
const STEP = 1.8;
const PLAYERS_TEAM = 1;
const HAUNTS = readTable('haunts', hauntsSource, { quest: text, level: whole });
/** Seconds for which those who wait in a place have not noticed who comes in. */
const UNAWARE = 2;

/** What of a quest stands in a scene. */
export interface PutUp {
  takeDown(): void;
  /** It stays for now, although it belongs elsewhere. */
  isBusy?(): boolean;
}

/** Foes that were ordered, and whose pictures are still loading. */
interface Coming {
  /** The latest ones that the quest has given. */
  orders: FoeOrders;
  /** The quest has killed them meanwhile. */
  areKilled: boolean;
  readonly life: Lifetime;
}

/** The floor or the ground near a height; null over a pit, on a wall or in deep water. */
function floorAt(collider: ColliderQueries, [x, y, z]: Vec3): number | null {
  const below = collider.raycast([x, y + STEP, z], [0, -1, 0], STEP * 2);
  return below < Infinity ? y + STEP - below : null;
}

type FoeAnswers = Pick<
  QuestHost,
  'spawnFoes' | 'removeFoes' | 'killFoes' | 'commandFoes' | 'foeCarries' | 'freeFoes'
>;

export class QuestFoes {
  /** How many of its quest's spells a foe has on it. */
  readonly #spells = new WeakMap<Foe, number>();
  /** Who has not noticed the player yet, and for how long. */
  readonly #unaware = new Map<Foe, number>();
  readonly #coming = new Set<Coming>();
  /** Killed by their quest, which has counted them already. */
  readonly #slain = new WeakSet<Foe>();
  /** Places on a deck that were given away. */
  #aboard = 0;
  readonly #undo: (() => void)[];

  constructor(
    private readonly world: Uses<
      'body' | 'combat' | 'controller' | 'events' | 'origin' | 'played' | 'player'
    >,
    private readonly fights: Fights,
    private readonly sailing: Pick<Sailing, 'raidSpots'>,
    /** It is made later: its host is made of these answers. */
    private readonly engine: () => QuestEngine,
  ) {
    const { combat, events } = world;
    combat.speakToFoe.answer('quest', ({ quest }) => quest != null && engine().clickFoe(quest));
    this.#undo = [
      world.played.on((seconds) => this.#notice(seconds)),
      events.foeStruck.on((foe, lost) => this.#struck(foe, lost)),
      events.foeDied.on((foe, byPlayer) => {
        const { quest: ref } = foe;
        if (!ref) return;
        this.remember();
        if (this.#slain.has(foe)) return;
        // One blow may wound and kill.
        if (byPlayer) engine().handle({ kind: 'injured', ...ref }, { kind: 'killed', ...ref });
        else engine().handle({ kind: 'killed', ...ref });
      }),
    ];
  }

  end(): void {
    for (const undo of this.#undo) undo();
  }

  /** Once a game minute: some belong to a quest that ended while the player was elsewhere. */
  look(): void {
    for (const foe of this.living)
      if (foe.quest && !this.engine().getQuest(foe.quest.uid)) this.#release(foe);
  }

  /** Those who wait somewhere are put up anew at each visit and after each load: as hurt as they were. */
  remember(): void {
    for (const { uid, resources } of this.engine().quests.values()) {
      for (const foe of resources.values()) {
        if (foe.kind !== 'Foe') continue;
        const group = this.#livingOf({ uid, symbol: foe.symbol }).filter(({ saved }) => !saved);
        if (group.length > 0) foe.wounds = group.map(({ entity }) => entity.health / entity.maxHealth);
      }
    }
  }

  /** The living ones on stage. */
  get living(): readonly Foe[] {
    return this.#onStage.filter(({ owner, dead }) => !dead && owner === 'quest');
  }

  get #onStage(): readonly Foe[] {
    return this.fights.stage?.foes ?? [];
  }

  #of({ uid, symbol }: QuestRef): readonly Foe[] {
    return this.#onStage.filter(({ quest }) => quest?.uid === uid && quest.symbol === symbol);
  }

  #livingOf(ref: QuestRef): readonly Foe[] {
    return this.#of(ref).filter(({ dead }) => !dead);
  }

  #comingOf({ uid, symbol }: QuestRef): readonly Coming[] {
    return [...this.#coming].filter(({ orders: { ref } }) => ref.uid === uid && ref.symbol === symbol);
  }

  readonly answers: FoeAnswers = {
    spawnFoes: (orders, count) => this.#spawn(orders, count),
    removeFoes: (ref) => {
      for (const { life } of this.#comingOf(ref)) life.end();
      for (const foe of this.#livingOf(ref)) this.fights.stage?.remove(foe);
    },
    killFoes: (ref) => {
      for (const coming of this.#comingOf(ref)) coming.areKilled = true;
      for (const foe of this.#livingOf(ref)) this.#kill(foe);
    },
    commandFoes: (orders) => {
      for (const coming of this.#comingOf(orders.ref)) coming.orders = orders;
      for (const foe of this.#livingOf(orders.ref)) this.#command(foe, orders);
    },
    foeCarries: (ref, item, thing) => {
      const foes = this.#of(ref);
      const carrier = foes.find(({ dead }) => !dead) ?? foes.at(-1);
      if (carrier) (carrier.pile?.items ?? carrier.loot).push({ ...item, quest: thing });
    },
    freeFoes: (uid) => {
      for (const { orders, life } of this.#coming) if (orders.ref.uid === uid) life.end();
      for (const foe of this.living) if (foe.quest?.uid === uid) this.#release(foe);
    },
  };

  #notice(seconds: number): void {
    for (const [foe, left] of this.#unaware) {
      this.#unaware.set(foe, left - seconds);
      if (left > seconds) continue;
      this.#unaware.delete(foe);
      foe.ai.calmed = false;
    }
  }

  #struck(fighter: Fighter, lost: number): void {
    // A miss is no wound, and of the last one `foeDied` tells.
    if (lost <= 0 || isDown(fighter)) return;
    this.remember();
    const foe = this.#onStage.find(({ ai }) => ai === fighter);
    if (foe?.quest) this.engine().handle({ kind: 'injured', ...foe.quest });
  }

  /** A group at a spot. */
  place(orders: FoeOrders, count: number, { position: [x, y, z], yaw }: Spot): PutUp {
    const around = (number: number) => {
      const aside = number * 2.4;
      const away = number === 0 ? 0 : 1.2;
      return { at: [x + Math.sin(aside) * away, y, z + Math.cos(aside) * away] as const, yaw };
    };
    // The quest knows how many wait here, and puts them up again at the next visit.
    const group: Foe[] = [];
    const life = this.#bring(orders, count, around, group);
    return {
      // Whoever has their evening somewhere else finishes the fight first.
      isBusy: () => group.some((foe) => foe.ai.target !== null && this.living.includes(foe)),
      // The fallen lie where they fell.
      takeDown: () => {
        life?.end();
        for (const foe of group) if (!foe.dead && foe.owner === 'quest') this.fights.stage?.remove(foe);
      },
    };
  }

  /** Foes near the player; false when there is no free ground, or the player is no match for them yet. */
  #spawn(orders: FoeOrders, count: number): boolean {
    const key = this.engine().getQuest(orders.ref.uid)?.definition.key;
    const haunt = HAUNTS.find(({ quest }) => quest === key);
    if (haunt && this.world.player.level < haunt.level) return false;
    const { collider } = this.world.controller.scene.stage;
    const deck = this.sailing.raidSpots();
    if (deck && deck.length > 0) {
      const { pos } = this.world.body;
      this.#bring(orders, count, () => {
        // Everybody takes the next free place.
        const at = deck[this.#aboard++ % deck.length]!;
        return { at, yaw: Math.atan2(pos[0] - at[0], pos[2] - at[2]) };
      });
      return true;
    }
    const [open] = this.#groundAround(SPAWN_NEAR, SPAWN_FAR);
    if (open) {
      const [x, ground, z] = open.position;
      this.#bring(orders, count, (number) => {
        const [px, pz] = [x + (number % 3), z + Math.floor(number / 3)];
        const own = floorAt(collider, [px, ground, pz]);
        return { at: own === null ? open.position : [px, own, pz], yaw: open.yaw };
      });
      return true;
    }
    // On a deck or in a closet they stand where there is room.
    const close = [...this.#groundAround(...AT_HAND)];
    if (close.length === 0) return false;
    this.#bring(orders, count, (number) => {
      const { position, yaw } = close[number % close.length]!;
      return { at: position, yaw };
    });
    return true;
  }

  /** Spots between two distances from the player that can be seen from there, in any order. */
  *#groundAround(least: number, most: number): Generator<Spot> {
    const { body, controller } = this.world;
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
      if (isOpen && floor !== null) yield { position: [px, floor, pz], yaw: angle + Math.PI };
    }
  }

  /**
   * Puts foes up as soon as their pictures are loaded, unless the lifetime that is returned has ended by then. Those of a
   * `group`, which they join, wait for the player and are not saved.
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
    const coming: Coming = { orders, areKilled: false, life };
    this.#coming.add(coming);
    life.onEnd(() => this.#coming.delete(coming));
    const random = seededRandom(Math.floor(Math.random() * 0xffffffff));
    const level = this.world.player.level;
    const spots = Array.from({ length: count }, (_, number) => {
      const { at, yaw } = spot(number);
      return { locate: this.world.origin.follow(at), yaw };
    });
    void life.after(stage.prepare([kind]), () => {
      life.end();
      const { wounds = [] } = this.engine().getQuest(ref.uid)?.getFoe(ref.symbol) ?? {};
      for (const [number, { locate, yaw }] of spots.entries()) {
        const entry = { feet: locate(), yaw, owner: 'quest', quest: ref } as const;
        const foe = stage.add(createFoe(kind, level, random), entry);
        foe.saved = group === null;
        if (group) {
          foe.entity.health = Math.ceil(foe.entity.maxHealth * (wounds[number] ?? 1));
          foe.ai.calmed = true;
          this.#unaware.set(foe, UNAWARE);
        }
        this.#equip(foe.loot, ref);
        this.#command(foe, coming.orders);
        if (coming.areKilled) this.#kill(foe);
        group?.push(foe);
      }
    });
    return life;
  }

  #kill(foe: Foe): void {
    this.#slain.add(foe);
    foe.entity.health = 0;
  }

  /** From now on it is like any other. */
  #release(foe: Foe): void {
    this.fights.stage?.mercy.release(foe);
    foe.leaveOwner();
  }

  /** Tells one foe what its quest wants of it; each spell is laid on it once. */
  #command(foe: Foe, { restrained, spells, team, infighting }: FoeOrders): void {
    if (restrained) this.fights.stage?.mercy.hold(foe);
    else this.fights.stage?.mercy.release(foe);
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

  /** The first of a kind carries what its quest gave it. */
  #equip(loot: unknown[], { uid, symbol }: QuestRef): void {
    const quest = this.engine().getQuest(uid);
    for (const item of quest?.resources.values() ?? []) {
      if (item.kind !== 'Item' || item.at !== `foe ${symbol}` || this.#isCarried(uid, item.symbol)) continue;
      loot.push({ ...item.record, quest: { uid, symbol: item.symbol } });
    }
  }

  #isCarried(uid: number, symbol: string): boolean {
    const foes = this.fights.stage?.foes ?? [];
    const isIt = (item: { quest?: QuestRef }) => item.quest?.uid === uid && item.quest.symbol === symbol;
    return foes.some(({ loot, pile }) => loot.some(isIt) || pile?.items.some(isIt));
  }
}
