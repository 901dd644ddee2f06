/**
 * A dungeon that several players are in: one of them hosts it, and its foes live there. The others see them where the
 * host has them, and tell the host of their blows; a foe's blow is reckoned by whoever it falls on. Doors and levers
 * are moved for everyone by whoever moves them.
 */

import type { Seat } from '../../combat/foes/enemyAI';
import type { MutableVec3 } from '../../core/units';
import type { RareziSessionClient } from '../../net/rareziSessionClient';
import { createFoe } from '../../rules/foes/createFoe';
import { FOES } from '../../rules/foes/foeTable';
import { sheetOf } from '../../rules/online/duel';
import { MOVES, moveOf } from '../../rules/online/frames';
import { isNumber, isObject, type Loose, wholeUpTo } from '../../rules/online/read';
import type { ActionRegistry, SavedAction } from '../../scenes/actions/actionRegistry';
import type { FightStage } from '../../scenes/foes/fightStage';
import type { Foe } from '../../scenes/foes/foe';
import { QUEST_FOE } from '../../scenes/foes/savedFoes';
import type { Fights } from '../fights/fights';
import type { WorldRuntime } from '../worldRuntime';
import { PeerFighter } from './peerFighter';

/** Milliseconds between two tellings of the foes, and between two that leave none out. */
const [TELLS_EVERY, TELLS_ALL_EVERY] = [160, 4000];
const MOST_FOES = 200;
/** Metres from which a foe notices another player who has not struck it. */
const NOTICES = 11;
/** How fast a picture follows what was heard, a second. */
const FOLLOWS = 9;

/** A foe whose mind is with the host. */
interface Puppet {
  readonly seat: { readonly feet: MutableVec3; yaw: number };
  readonly to: MutableVec3;
  move: number;
  /** As the host last told it; a loss since then is the player's doing. */
  health: number;
}

export class SharedDungeon {
  readonly #fighters = new Map<string, PeerFighter>();
  readonly #puppets = new Map<string, Puppet>();
  readonly #told = new Map<string, string>();
  readonly #coming = new Set<string>();
  #stage: FightStage | null = null;
  #registry: ActionRegistry | null = null;
  #toldAt = 0;
  #toldAllAt = 0;
  /** What others have moved is not told back to them. */
  #obeying = false;
  readonly #undo: (() => void)[];

  constructor(
    private readonly world: WorldRuntime,
    private readonly fights: Fights,
    private readonly client: RareziSessionClient,
  ) {
    this.#undo = [
      client.welcomed.on(() => this.#enter()),
      client.peerCame.on(() => {
        this.#toldAllAt = 0;
      }),
      client.peerLeft.on(({ id }) => this.#fighters.delete(id)),
      client.acted.on((from, data) => this.#hearAct(from, data)),
      client.worldTold.on((_from, data, final) => this.#hearWorld(data, final)),
      world.controller.left.on(() => this.#leave()),
    ];
  }

  get #isShared(): boolean {
    return this.world.controller.mode === 'dungeon' && this.client.room.startsWith('dungeon.');
  }

  #enter(): void {
    this.#leave();
    if (!this.#isShared) return;
    this.#stage = this.fights.stage;
    this.#registry = this.world.controller.scene.stage.registry;
    this.#registry.onChanged = (changed) => {
      if (!this.#obeying) this.client.sendAct({ k: 'moved', rows: changed });
    };
    this.client.sendAct({ k: 'here', sheet: sheetOf(this.world.player) });
  }

  #leave(): void {
    for (const foe of this.#stage?.foes ?? []) if (this.#puppets.has(foe.key)) foe.ai.seat = null;
    if (this.#registry) this.#registry.onChanged = null;
    this.#stage = null;
    this.#registry = null;
    this.#fighters.clear();
    this.#puppets.clear();
    this.#told.clear();
    this.#toldAllAt = 0;
  }

  /** Once a frame; `seconds` since the last one. */
  update(seconds: number): void {
    const stage = this.#stage;
    if (!stage || stage.closed || !this.#isShared || this.client.status !== 'open') return;
    if (!this.client.isHost()) {
      this.#follow(stage, seconds);
      return;
    }
    if (this.#puppets.size > 0) this.#takeOver(stage);
    if (this.client.peers.size === 0) return;
    this.#fightOthers(stage);
    this.#tell(stage);
  }

  // --- The host's side

  /** The host has left, and its foes live on here. */
  #takeOver(stage: FightStage): void {
    for (const foe of stage.foes) if (this.#puppets.has(foe.key)) foe.ai.seat = null;
    this.#puppets.clear();
  }

  #fighterOf(id: string, sheet?: unknown): PeerFighter | null {
    const peer = this.client.peers.get(id);
    if (!peer) return null;
    let fighter = this.#fighters.get(id);
    if (!fighter || fighter.peer !== peer || sheet !== undefined) {
      fighter = new PeerFighter(peer, sheet);
      this.#fighters.set(id, fighter);
    }
    return fighter;
  }

  /** Foes turn on other players near them; blows that were meant for those are handed on. */
  #fightOthers(stage: FightStage): void {
    for (const id of this.client.peers.keys()) {
      const fighter = this.#fighterOf(id);
      if (!fighter?.peer.feet) continue;
      const { entity, feet } = fighter;
      if (entity.health < entity.maxHealth || fighter.struckByFoe) {
        const foe = stage.foes.find(({ ai }) => ai === fighter.struckByFoe || ai.target === fighter);
        if (foe) this.client.sendAct({ k: 'blow', to: id, id: foe.key });
        entity.health = entity.maxHealth;
        fighter.struckByFoe = null;
      }
      for (const { ai, dead, yielded } of stage.foes) {
        if (dead || yielded || ai.ourSide || ai.calmed || ai.target) continue;
        const away = Math.hypot(ai.feet[0] - feet[0], (ai.feet[1] - feet[1]) * 2, ai.feet[2] - feet[2]);
        if (away < NOTICES) ai.struckBy(fighter, 0, stage);
      }
    }
  }

  #tell(stage: FightStage): void {
    const now = performance.now();
    if (now - this.#toldAt < TELLS_EVERY) return;
    this.#toldAt = now;
    const all = now - this.#toldAllAt > TELLS_ALL_EVERY;
    if (all) this.#toldAllAt = now;
    const anchor = this.world.sceneAnchor();
    const foes: Loose[] = [];
    for (const foe of stage.foes) {
      if (!isShared(foe)) continue;
      const row = rowOf(foe, anchor);
      const text = JSON.stringify(row);
      if (!all && this.#told.get(foe.key) === text) continue;
      this.#told.set(foe.key, text);
      foes.push(row);
    }
    const moved = all ? this.#registry?.collectSaveData().filter(({ state }) => state === 'end') : undefined;
    if (foes.length > 0 || moved?.length)
      this.client.sendWorld({ foes, ...(moved ? { moved } : {}) }, { final: all });
  }

  // --- The others' side

  #follow(stage: FightStage, seconds: number): void {
    const share = 1 - Math.exp(-FOLLOWS * seconds);
    for (const foe of stage.foes) {
      const puppet = this.#puppets.get(foe.key);
      if (!puppet) continue;
      const { feet } = puppet.seat;
      for (const axis of [0, 1, 2] as const) feet[axis] += (puppet.to[axis] - feet[axis]) * share;
      const { health } = foe.entity;
      if (health < puppet.health) {
        this.client.sendAct({
          k: 'hurt',
          id: foe.key,
          lost: Math.max(1, Math.round(puppet.health - health)),
        });
        puppet.health = health;
      }
      if (foe.figure && !foe.dead) foe.figure.pose = moveOf(puppet.move);
    }
  }

  /** `whole`: the host has no other foes than these. */
  #hearWorld(data: Loose, whole: boolean): void {
    const stage = this.#stage;
    if (!stage || stage.closed || !this.#isShared || this.client.isHost()) return;
    if (Array.isArray(data['moved'])) this.#obey(data['moved']);
    const rows = Array.isArray(data['foes']) ? data['foes'].slice(0, MOST_FOES) : [];
    const anchor = this.world.sceneAnchor();
    const told = rows.flatMap((row) => readRow(row) ?? []);
    if (whole) this.#removeOthers(stage, new Set(told.map(({ key }) => key)));
    for (const row of told) this.#place(stage, row, anchor);
  }

  /** Those who would live here for this player alone, and whoever came twice while the place filled. */
  #removeOthers(stage: FightStage, known: Set<string>): void {
    for (const foe of [...stage.foes]) {
      if (!isShared(foe) || known.delete(foe.key)) continue;
      stage.remove(foe);
      this.#puppets.delete(foe.key);
    }
  }

  #place(stage: FightStage, told: FoeRow, anchor: readonly [number, number, number]): void {
    const { key, kind, level, health, at, yaw, move } = told;
    const feet: MutableVec3 = [at[0] + anchor[0], at[1] + anchor[1], at[2] + anchor[2]];
    const foe = stage.foes.find((one) => one.key === key);
    if (foe?.entity.careerIndex !== kind) {
      // The host's foe is of another kind than the one that would live here for this player alone.
      if (foe) stage.remove(foe);
      this.#puppets.delete(key);
      if (health > 0 && !this.#coming.has(key)) this.#bring(stage, key, kind, level, feet, yaw);
      return;
    }
    if (health <= 0) {
      if (!foe.dead) stage.setDead(foe, true);
      this.#puppets.delete(key);
      return;
    }
    if (foe.dead) return;
    let puppet = this.#puppets.get(key);
    if (!puppet) {
      puppet = { seat: { feet: [...foe.feet], yaw }, to: feet, move, health };
      const { seat } = puppet;
      foe.ai.seat = (): Seat => seat;
      this.#puppets.set(key, puppet);
    }
    for (const axis of [0, 1, 2] as const) puppet.to[axis] = feet[axis];
    puppet.seat.yaw = yaw;
    puppet.move = move;
    // A blow of ours that the host has not heard of yet still counts.
    const lost = Math.max(0, puppet.health - foe.entity.health);
    puppet.health = Math.min(health, foe.entity.maxHealth);
    foe.entity.health = Math.max(1, puppet.health - lost);
  }

  #bring(stage: FightStage, key: string, kind: number, level: number, feet: MutableVec3, yaw: number): void {
    this.#coming.add(key);
    void stage.prepare([kind]).then(() => {
      this.#coming.delete(key);
      if (!stage.closed && !stage.foes.some((one) => one.key === key))
        stage.add(createFoe(kind, level), feet, yaw, key);
    });
  }

  // --- What everybody does

  #hearAct(from: string, data: Loose): void {
    const stage = this.#stage;
    if (!stage || stage.closed || !this.#isShared) return;
    const { k, id } = data;
    if (k === 'here') {
      this.#fighterOf(from, data['sheet'] ?? null);
      return;
    }
    if (k === 'moved') {
      this.#obey(data['rows']);
      return;
    }
    const foe = stage.foes.find(({ key, dead }) => key === id && !dead);
    if (!foe) return;
    if (k === 'hurt' && this.client.isHost()) {
      const lost = wholeUpTo(data['lost'], 1000) ?? 0;
      const fighter = this.#fighterOf(from);
      foe.entity.health = Math.max(0, foe.entity.health - lost);
      foe.flash();
      if (fighter) {
        foe.hurtBy = fighter;
        if (foe.entity.health > 0) foe.ai.struckBy(fighter, lost, stage);
      }
    } else if (k === 'blow' && data['to'] === this.client.id && from === this.client.host) {
      stage.hit(foe.ai, stage.player, { weapon: foe.ai.attack.weapon });
    }
  }

  /** Doors and levers go where others have sent them. */
  #obey(rows: unknown): void {
    const registry = this.#registry;
    if (!registry || !Array.isArray(rows)) return;
    this.#obeying = true;
    for (const row of rows as readonly Partial<SavedAction>[]) {
      const entry = isObject(row) && typeof row.key === 'string' ? registry.get(row.key) : undefined;
      if (!entry) continue;
      if (entry.kind === 'door' && isNumber(row.currentLockValue))
        entry.currentLockValue = row.currentLockValue;
      const isAtEnd = entry.state === 'end' || entry.state === 'forwards';
      if ((row.state === 'end') !== isAtEnd) registry.toggle(entry);
    }
    this.#obeying = false;
  }

  end(): void {
    this.#leave();
    for (const undo of this.#undo) undo();
  }
}

/** Foes of quests, and whoever fights for a player, are that player's own. */
const isShared = ({ ai, key }: Foe): boolean => !ai.ourSide && !key.startsWith(QUEST_FOE);

interface FoeRow {
  readonly key: string;
  readonly kind: number;
  readonly level: number;
  readonly health: number;
  readonly at: readonly [number, number, number];
  readonly yaw: number;
  readonly move: number;
}

function rowOf(foe: Foe, [ax, ay, az]: readonly [number, number, number]): Loose {
  const { key, ai, entity, dead } = foe;
  const [x, y, z] = ai.feet;
  const round = (value: number) => Math.round(value * 100) / 100;
  const move =
    ai.attack.busy || ai.caster.busy ? 'strike' : ai.hurtTime > 0 ? 'hurt' : ai.moving ? 'walk' : 'stand';
  return {
    key,
    kind: entity.careerIndex,
    level: entity.level,
    health: dead ? 0 : Math.ceil(entity.health),
    at: [round(x - ax), round(y - ay), round(z - az)],
    yaw: round(ai.yaw),
    move: MOVES.indexOf(move),
  };
}

function readRow(row: unknown): FoeRow | null {
  if (!isObject(row)) return null;
  const { key, kind, at, yaw } = row;
  const isKnown = FOES.some(({ id }) => id === kind);
  const isPlace =
    Array.isArray(at) && at.length === 3 && at.every((part) => isNumber(part) && Math.abs(part) < 1e5);
  if (typeof key !== 'string' || !isKnown || !isPlace || !isNumber(yaw)) return null;
  const [x, y, z] = at as [number, number, number];
  return {
    key: key.slice(0, 60),
    kind: kind as number,
    level: wholeUpTo(row['level'], 100) ?? 1,
    health: wholeUpTo(row['health'], 100_000) ?? 0,
    at: [x, y, z],
    yaw,
    move: wholeUpTo(row['move'], MOVES.length - 1) ?? 0,
  };
}
