/**
 * Shared fights. One game controls each foe: the host's those who live in a dungeon, and for all others that of the
 * player they came to. Other games show a puppet, repeat its attacks against their own player, and send what the player
 * does to it to the owner. If a player leaves, others take over their foes.
 */

import type { Fighter } from '../../../combat/battlefield';
import { enemyBasics } from '../../../combat/foes/enemyBasics';
import type { UnknownRecord } from '../../../core/loose';
import { flatDistance } from '../../../core/maths/points';
import type { MutableVec3 } from '../../../core/units';
import type { RareziSessionClient } from '../../../net/relay/sessionClient';
import { restoreMagicka } from '../../../rules/character/vitals';
import type { FoeAction } from '../../../rules/combat/tells';
import { DROPPED, STORED } from '../../../rules/items/pack';
import { addEffect, endCalm } from '../../../rules/magic/activeEffects';
import { EFFECTS } from '../../../rules/magic/effects';
import { type Body, MAX_FOE_ACTS, MAX_GONE, MAX_LOST_HEALTH } from '../../../rules/online/messages';
import { isArena } from '../../../scenes/arena/arenaPlan';
import type { FightStage } from '../../../scenes/foes/fightStage';
import type { Foe } from '../../../scenes/foes/foe';
import { isFriendsFoe } from '../../../scenes/foes/foeOwner';
import { IN_FURNITURE, type ItemPile } from '../../../scenes/foes/itemPiles';
import type { Fights } from '../../fights/fights';
import type { Uses } from '../../uses';
import { PeerFighter } from '../peerFighter';
import { roomCorner } from '../sharedPlace';
import { DamageLimit } from './damageLimit';
import { type FoeState, foeStateOf, isShared, limitLevel, MAX_FOES, readFoeStates } from './foeState';
import { Puppets } from './puppets';
import { SharedDoors } from './sharedDoors';

/** Milliseconds between updates of changed foes, and between complete updates. */
const [UPDATE_INTERVAL_MS, FULL_UPDATE_INTERVAL_MS] = [160, 4000];
/** Milliseconds without an update after which another game takes over a foe. */
const ABANDONED_AFTER_MS = 2.5 * FULL_UPDATE_INTERVAL_MS;
/** Milliseconds after its last update in which no other player can have taken over a foe. */
const OWNED_FOR_MS = 1.25 * FULL_UPDATE_INTERVAL_MS;
/** Outdoors: metres around the player in which foes are sent, and in which they are taken over. */
const [SEND_RANGE_M, TAKE_OVER_RANGE_M] = [160, 90];

/** Metres that a player may have moved since the last pose. */
const POSE_TOLERANCE_M = 40;
/** Limit of foes that a player can create here, remains included. The host of a dungeon has all who live there. */
const MAX_FOES_OF_PLAYER = 60;
/** Limit of sites whose reports are stored: far more than are ever near a player. */
const MAX_SITES = 50;
/** Milliseconds after creating a camp in which another game can still claim it. */
const CLAIM_MS = 5000;
/** Limit of updates that wait until the inhabitants are loaded. */
const MAX_EARLY = 200;
/** Metres up to which a player's shot counts. Generous, because both sides see each other with a delay. */
const SHOT_RANGE_M = 120;
/** Levels that foes may be above the stronger of the two players: in the open, and in the most dangerous dungeons. */
const [MAX_ABOVE_OUTSIDE, MAX_ABOVE_IN_DUNGEONS] = [4, 10];
/** Effects that end a foe's calm. */
const HURTING = EFFECTS.flatMap(({ key, flags }) => (flags.includes('hurts') ? key : []));
/** Each effect that a player lays on a foe counts as this much damage for the limit. */
const EFFECT_DAMAGE = 20;

/** Keys of foes without a host that are the same in all games. */
const SHARED_NAME = /[:/]/;

/** Owners of piles that only the player sees. */
const OWN_PILES = [DROPPED, STORED, IN_FURNITURE, 'quest', 'arena'];

/** Whether a foe can leave without being beaten: fighters on decks, and foes of quests. */
const vanishes = ({ owner, key }: Foe): boolean => owner === 'boarding' || isFriendsFoe(key);

/** Id of the player whose game has created the foe; null if its key is the same in all games. */
const creatorOf = (name: string): string | null => /^([\w-]+)\//.exec(name)?.[1] ?? null;

/** Whether two foes of a site are of different bands: each game that fills it creates one. */
function areRivals(one: string, other: string): boolean {
  const [creator, rival] = [creatorOf(one), creatorOf(other)];
  return creator !== null && rival !== null && creator !== rival;
}

export class SharedFights {
  readonly #fighters = new Map<string, PeerFighter>();
  readonly #damageLimit = new DamageLimit();
  readonly #sentRows = new Map<string, string>();
  /** The last attack of each foe that was sent. */
  readonly #sentActions = new WeakMap<Foe, FoeAction | null>();
  readonly #corner: MutableVec3 = [0, 0, 0];
  #stage: FightStage | null = null;
  #puppets: Puppets | null = null;
  #doors: SharedDoors | null = null;
  #sentAt = 0;
  #sentAllAt = 0;
  /** Foes that may leave alive. Once they have left, no other game may take them over. */
  #leavers: readonly Foe[] = [];
  /** Since when this game has controlled each foe. */
  readonly #ownSince = new WeakMap<Foe, number>();
  /** Foes that have died here. The game that controls them may not know, after a lost connection. */
  readonly #died = new WeakSet<Foe>();
  /** When the player came into the room, or was connected again. */
  #welcomedAt = Number.NEGATIVE_INFINITY;
  /** All inhabitants are loaded, so the list of foes is complete. */
  #isPeopled = false;
  /** Time and name of the last foe, alive or dead, that other games have reported for each site. */
  readonly #othersSites = new Map<string, { readonly at: number; readonly name: string }>();
  /**
   * Queue of updates that were received before that, oldest first. Without it, dead foes would be alive until the next
   * complete update.
   */
  readonly #early: (() => void)[] = [];
  readonly #undo: (() => void)[];

  constructor(
    private readonly world: Uses<
      'body' | 'combat' | 'controller' | 'data' | 'departing' | 'events' | 'streamer'
    >,
    private readonly fights: Fights,
    private readonly client: RareziSessionClient,
  ) {
    world.combat.isPeopledByOthers.answer('otherPlayers', (site) =>
      performance.now() - (this.#othersSites.get(site)?.at ?? Number.NEGATIVE_INFINITY) < ABANDONED_AFTER_MS
        ? true
        : null,
    );
    this.#undo = [
      client.peerCame.on(() => {
        this.#sentAllAt = 0;
      }),
      client.peerLeft.on(({ id }) => this.#handleLeft(id)),
      client.welcomed.on(() => {
        this.#welcomedAt = performance.now();
        this.#early.length = 0;
      }),
      client.on('foeHurt', (from, harm) => {
        const struck = this.#foeNamed(harm.foe);
        if (struck && !this.#puppets?.has(struck.key)) this.#hurt(struck, from, harm);
      }),
      client.on('foeActs', (from, acts) => {
        const { stage } = this.fights;
        if (!stage || stage.life.over || !this.#isShared) return;
        for (const act of acts) this.#puppets?.act(from, act, performance.now());
      }),
      client.on('doorsMoved', (from, rows) => this.#isShared && this.#doors?.receive(from, rows)),
      client.on('world', (from, news) => {
        if (this.#isPeopled) this.#takeWorld(from, news);
        else this.#takeLater(() => this.#takeWorld(from, news));
      }),
      client.on('foes', (from, news) => {
        this.#takeFoes(from, news);
        if (!this.#isPeopled) this.#takeLater(() => this.#takeFoes(from, news));
      }),
      // Send at once, so that others see it fall at the same time.
      world.events.foeDied.on((foe) => {
        this.#sentAt = 0;
        if (client.status !== 'open' || !this.#isHosted(foe)) this.#died.add(foe);
      }),
      world.controller.left.on(() => this.#leave()),
      world.departing.on(() => this.#leave()),
    ];
  }

  get #inDungeon(): boolean {
    return this.world.controller.mode === 'dungeon';
  }

  get #isShared(): boolean {
    return !this.world.controller.changing && this.client.status === 'open';
  }

  /**
   * Whether the dungeon's host controls the foe. What has come to another player stays with them, and the host may not do
   * their quest.
   */
  #isHosted({ owner }: Pick<Foe, 'owner'>): boolean {
    return this.#inDungeon && owner === 'place';
  }

  #enter(stage: FightStage): Puppets {
    this.#leave();
    this.#stage = stage;
    void this.fights.peopled.then(() => {
      this.#isPeopled ||= this.#stage === stage;
    });
    const puppets = new Puppets(
      stage,
      (to, foe, harm) => this.client.send('foeHurt', { ...harm, foe }, to),
      (id) => (id === this.client.id ? stage.player : this.#fighterOf(id)),
      (id) => (this.#inDungeon && (id === '' || id === this.client.host) ? MAX_FOES : MAX_FOES_OF_PLAYER),
      (name) => this.world.combat.friendsFoe.first(name) ?? {},
    );
    this.#puppets = puppets;
    const { inner, mode, scene } = this.world.controller;
    // An arena's cells are opened for each convict separately.
    if (mode !== 'exterior' && !(inner && isArena(inner.plan)))
      this.#doors = new SharedDoors(scene.stage.registry, this.client, this.world);
    return puppets;
  }

  #leave(): void {
    if (this.#stage && !this.#stage.life.over) this.#puppets?.end();
    this.#doors?.end();
    this.#stage = null;
    this.#isPeopled = false;
    this.#puppets = null;
    this.#doors = null;
    this.#fighters.clear();
    this.#sentRows.clear();
    this.#sentAllAt = 0;
  }

  /** Call once a frame with the seconds since the last one. */
  update(seconds: number): void {
    const { stage } = this.fights;
    if (!stage || stage.life.over) return;
    if (!this.#isShared) {
      // Without a connection, this game controls all foes. Otherwise they would stand still.
      if (this.#stage === stage) this.#puppets?.end();
      stage.otherPlayers = [];
      return;
    }
    const puppets = this.#stage === stage && this.#puppets ? this.#puppets : this.#enter(stage);
    const { client } = this;
    const corner = roomCorner(this.world, this.#corner);
    const now = performance.now();
    if (this.#isPeopled) for (const take of this.#early.splice(0)) take();
    puppets.follow(seconds, corner);
    this.#updateOthers(stage);
    // The previous host has left.
    if (client.isHost()) puppets.end((foe) => this.#isHosted(foe));
    for (const foe of puppets.withoutUpdateSince(now - OWNED_FOR_MS))
      if (this.#isGivenUp(foe, now)) puppets.remove(foe);
    for (const foe of puppets.withoutUpdateSince(now - ABANDONED_AFTER_MS))
      if (!this.#isHosted(foe)) this.#takeOverOrRemove(puppets, foe);
    this.#sendActions(stage, puppets);
    if (now - this.#sentAt < UPDATE_INTERVAL_MS) return;
    this.#sentAt = now;
    for (const foe of stage.foes) {
      // Foes far away are not sent, so another game may have created them again.
      if (puppets.has(foe.key) || this.#isFar(foe)) this.#ownSince.delete(foe);
      else if (!this.#ownSince.has(foe)) this.#ownSince.set(foe, now);
    }
    if (client.peers.size === 0) return;
    this.#sendFoes(stage, puppets, now);
  }

  // --- Foes whose minds are here

  /** Takes over a foe that no game controls, if it is near. Otherwise removes it. */
  #takeOverOrRemove(puppets: Puppets, foe: Foe): void {
    // Fighters on the deck of a player who has left would fall into the sea.
    const isNear = flatDistance(foe.feet, this.world.body.pos) < TAKE_OVER_RANGE_M;
    if ((isNear && foe.owner !== 'boarding') || isFriendsFoe(foe.key)) puppets.takeOver(foe);
    else puppets.remove(foe);
  }

  /**
   * Whether another game has created the same camp, and this foe's game has removed its own band. No message says so,
   * and a third game would show both bands.
   */
  #isGivenUp({ key, site }: Foe, now: number): boolean {
    const last = this.#othersSites.get(site);
    return last !== undefined && now - last.at < OWNED_FOR_MS && areRivals(last.name, key);
  }

  /** A player has left the room: takes over their foes. */
  #handleLeft(id: string): void {
    this.#forgetFighter(id);
    this.#damageLimit.forget(id);
    const puppets = this.#puppets;
    if (this.#stage) this.#stage.otherPlayers = [];
    if (puppets && !this.#stage?.life.over)
      for (const foe of puppets.ownedBy(id)) if (!this.#isHosted(foe)) this.#takeOverOrRemove(puppets, foe);
  }

  #forgetFighter(id: string): void {
    const fighter = this.#fighters.get(id);
    if (fighter) this.#stage?.endFight(fighter);
    this.#fighters.delete(id);
  }

  #fighterOf(id: string): PeerFighter | null {
    const peer = this.client.peers.get(id);
    if (!peer) return null;
    let fighter = this.#fighters.get(id);
    if (fighter?.peer !== peer) {
      this.#forgetFighter(id);
      fighter = new PeerFighter(peer, null);
      this.#fighters.set(id, fighter);
    }
    return fighter;
  }

  /** Other players are targets for foes, like the player. */
  #updateOthers(stage: FightStage): void {
    const here: PeerFighter[] = [];
    for (const id of this.client.peers.keys()) {
      const fighter = this.#fighterOf(id);
      if (!fighter?.peer.feet) continue;
      fighter.refresh();
      here.push(fighter);
    }
    stage.otherPlayers = here;
  }

  #idOf(fighter: Fighter | null): string {
    if (fighter instanceof PeerFighter) return fighter.peer.id;
    return fighter?.entity.isPlayer ? this.client.id : '';
  }

  /** Sends attacks that have begun or were interrupted. What could not be sent is tried again in the next frame. */
  #sendActions(stage: FightStage, puppets: Puppets): void {
    const changed: Foe[] = [];
    for (const foe of stage.foes) {
      const { action, attack, caster } = foe.ai;
      if ((this.#sentActions.get(foe) ?? null) === action) continue;
      // Attacks that ended before anybody could see them are over.
      const isOver = action !== null && attack.phase !== 'windup' && !caster.busy;
      const isSeen = this.client.peers.size > 0 && !foe.dead && this.#controls(foe, puppets);
      if (isSeen && !isOver) changed.push(foe);
      else this.#sentActions.set(foe, action);
    }
    const sent = changed.slice(0, MAX_FOE_ACTS);
    const acts = sent.map((foe): Body<'foeActs'>[number] => {
      const { action, yaw } = foe.ai;
      const name = this.#nameOf(foe);
      return action ? { ...action, foe: name } : { foe: name, does: 'stop', guard: 'poise', yaw, seconds: 0 };
    });
    if (acts.length > 0 && this.client.send('foeActs', acts))
      for (const foe of sent) this.#sentActions.set(foe, foe.ai.action);
  }

  /** Whether this game tells others of the foe. */
  #controls(foe: Foe, puppets: Puppets): boolean {
    return isShared(foe) && !puppets.has(foe.key) && (!this.#isHosted(foe) || this.client.isHost());
  }

  /** Foes of dungeons, events and quests have the same key in all games. Others are prefixed with the player's id. */
  #nameOf(foe: Pick<Foe, 'key' | 'owner'>): string {
    const { key } = foe;
    return this.#isHosted(foe) || SHARED_NAME.test(key) ? key : `${this.client.id}/${key}`;
  }

  #sendFoes(stage: FightStage, puppets: Puppets, now: number): void {
    const { client } = this;
    const all = this.#isPeopled && now - this.#sentAllAt > FULL_UPDATE_INTERVAL_MS;
    if (all) this.#sentAllAt = now;
    const rows: UnknownRecord[] = [];
    const hosted: UnknownRecord[] = [];
    for (const foe of stage.foes) {
      if (!this.#controls(foe, puppets)) continue;
      const isHosted = this.#isHosted(foe);
      if (!isHosted && this.#isFar(foe)) continue;
      const row = foeStateOf(foe, this.#nameOf(foe), this.#corner, {
        after: this.#idOf(foe.ai.target),
        held: this.#isHeld(foe, now),
      });
      const text = JSON.stringify(row);
      if (!all && this.#sentRows.get(foe.key) === text) continue;
      this.#sentRows.set(foe.key, text);
      (isHosted ? hosted : rows).push(row);
    }
    const left = this.#leavers.filter((foe) => !stage.foes.includes(foe));
    const gone = left.slice(0, MAX_GONE).map((foe) => this.#nameOf(foe));
    if (rows.length + gone.length === 0 || client.send('foes', { foes: rows, gone }))
      this.#leavers = stage.foes.filter(
        (foe) => (vanishes(foe) || foe.stance === 'leaves') && !puppets.has(foe.key),
      );
    if (!this.#doors || !client.isHost()) return;
    const moved = all ? this.#doors.moved : [];
    // Also sent without foes: other games would create the usual inhabitants otherwise.
    if (all || hosted.length > 0) client.send('world', { foes: hosted, moved, whole: all });
  }

  /** The shared key of a pile; null for one that belongs to the player alone. */
  readonly canonOf = (pile: ItemPile): string | null => {
    const { key, owner, items } = pile;
    const isPrivate = OWN_PILES.includes(owner) || items.some(({ quest, questItem }) => quest || questItem);
    if (isPrivate) return null;
    const foe = this.fights.stage?.foes.find((one) => one.key === owner);
    if (foe) return isShared(foe) ? this.#nameOf(foe) : null;
    // Piles with generated keys are dropped items or arrows.
    return /^pile\d+$/.test(key) ? null : key;
  };

  // --- How a dungeon or a house was left

  /** Null until all inhabitants are loaded. */
  get kept(): Pick<Body<'keep'>, 'foes' | 'moved'> | null {
    const stage = this.#stage;
    if (!stage || stage.life.over || !this.#isPeopled) return null;
    const foes = stage.foes
      .filter((foe) => isShared(foe) && this.#isHosted(foe))
      .map((foe) => foeStateOf(foe, foe.key, this.#corner));
    return { foes, moved: this.#doors?.moved ?? [] };
  }

  /** Restores the stored foes and doors if no host was here. Returns false until all inhabitants are loaded. */
  restore({ foes = [], moved }: Body<'keep'>): boolean {
    const puppets = this.#puppets;
    const stage = this.#stage;
    if (!puppets || !stage || !this.#isPeopled) return false;
    this.#doors?.apply(moved);
    this.#take('', foes, true, true);
    puppets.follow(1, this.#corner);
    for (const foe of stage.foes) if (puppets.has(foe.key)) foe.ai.update(0, stage);
    puppets.end((foe) => this.#isHosted(foe));
    return true;
  }

  // --- Foes whose minds are with others

  #takeLater(take: () => void): void {
    this.#early.push(take);
    if (this.#early.length > MAX_EARLY) this.#early.shift();
  }

  #takeFoes(from: string, { foes, gone = [] }: Body<'foes'>): void {
    this.#take(from, foes, false);
    for (const foe of [...(this.#puppets?.ownedBy(from) ?? [])]) {
      if (!gone.includes(foe.key)) continue;
      if (!vanishes(foe)) this.#applySpared(foe);
      this.#puppets?.remove(foe);
    }
  }

  #takeWorld(from: string, { foes, moved, whole }: Body<'world'>): void {
    if (this.client.isHost()) return;
    if (whole) this.#doors?.applyWhole(moved);
    this.#take(from, foes, true, whole);
  }

  /** `isHosts`: these foes are the host's. `whole`: it has no others. */
  #take(from: string, rows: readonly UnknownRecord[], isHosts: boolean, whole = false): void {
    const puppets = this.#puppets;
    const stage = this.#stage;
    if (!puppets || !stage || stage.life.over || !this.#isShared) return;
    const told = readFoeStates(rows).filter(
      (news) => this.#isHosted(news) === isHosts && (news.owner !== 'quest' || this.#isAgainst(news.name)),
    );
    if (whole) {
      const known = new Set(told.map(({ name }) => name));
      for (const foe of [...stage.foes])
        if (isShared(foe) && this.#isHosted(foe) && !known.delete(foe.key)) puppets.remove(foe);
    }
    const corner = roomCorner(this.world, this.#corner);
    const now = performance.now();
    const level =
      Math.max(stage.player.entity.level, this.client.recordOf(from)?.look?.level ?? 1) +
      (this.#inDungeon ? MAX_ABOVE_IN_DUNGEONS : MAX_ABOVE_OUTSIDE);
    for (const news of told) {
      if (!isHosts && !this.#mayControl(stage, puppets, from, news, now)) {
        const own = this.#takenOver(from, news, now);
        if (!own) continue;
        if (news.health === 0) {
          puppets.place(from, { ...news, name: own.key }, corner, now);
          continue;
        }
        // It is added again as the other player has it.
        puppets.remove(own);
      }
      if (news.site !== '') this.#noteSite(news, now);
      // Until the saved foes are here, those that others have taken over would be added a second time.
      if (this.#isPeopled && !this.#reportDeath(stage, from, news))
        puppets.place(from, limitLevel(news, level), corner, now);
    }
  }

  /** Reports a death to the game that still has the foe alive. Returns whether there was one. */
  #reportDeath({ foes }: FightStage, from: string, { name, health }: FoeState): boolean {
    if (health === 0 || !foes.some((foe) => foe.key === name && foe.dead && this.#died.has(foe)))
      return false;
    this.client.send('foeHurt', { foe: name, lost: Math.min(MAX_LOST_HEALTH, health) }, from);
    return true;
  }

  #noteSite({ site, name }: FoeState, at: number): void {
    if (this.#othersSites.size >= MAX_SITES) this.#othersSites.clear();
    const known = this.#othersSites.get(site)?.name;
    // A breach's lord has the same name in all games.
    this.#othersSites.set(site, { at, name: creatorOf(name) === null ? (known ?? name) : name });
  }

  /** Another player has spared the foe: it counts as beaten here, too. */
  #applySpared(foe: Foe): void {
    foe.stance = 'leaves';
    this.world.events.foeSpared.emit(foe);
  }

  /** Whether the player does the quest that this foe belongs to. */
  #isAgainst(name: string): boolean {
    return this.world.combat.friendsFoe.first(name) !== null;
  }

  /** A player controls foes near them, but none whose owner is here. */
  #mayControl(stage: FightStage, puppets: Puppets, from: string, news: FoeState, now: number): boolean {
    const { name } = news;
    // A foe that this game has created is sent as `id/key`. Nobody else uses its key alone.
    const isOwn = stage.foes.some((foe) => foe.key !== name && this.#nameOf(foe) === name);
    if (isOwn || !SHARED_NAME.test(name) || !this.#isBeside(from, news)) return false;
    const owner = puppets.ownerOf(name, now - OWNED_FOR_MS);
    const isTaken = owner !== null && owner !== from && this.client.recordOf(owner) !== undefined;
    return !isTaken && this.#givesWay(stage, puppets, from, news, now);
  }

  /**
   * The foe that this game has created, if another player controls it now: this one is too far away to do so. After a
   * return, this game controls it again, unless it has died.
   */
  #takenOver(from: string, news: FoeState, now: number): Foe | null {
    const { name, health, held } = news;
    const own = this.#isBeside(from, news) ? this.#foeNamed(name) : null;
    if (!own || own.key === name) return null;
    const isBack = now - this.#welcomedAt < ABANDONED_AFTER_MS;
    return this.#isFar(own) || (isBack && held && health === 0) ? own : null;
  }

  /** A player can only send foes near them. */
  #isBeside(from: string, { at }: FoeState): boolean {
    const pose = this.client.recordOf(from)?.pose;
    return pose ? Math.hypot(pose.x - at[0], pose.z - at[2]) < SEND_RANGE_M + POSE_TOLERANCE_M : false;
  }

  /** Too far away to be sent. Players near it take it over. */
  #isFar({ feet }: Foe): boolean {
    return flatDistance(feet, this.world.body.pos) > SEND_RANGE_M;
  }

  /** Whether the foe has been controlled here for a while, so that nobody can claim it any more. */
  #isHeld(foe: Foe, now: number): boolean {
    const since = Math.max(this.#ownSince.get(foe) ?? now, this.#welcomedAt);
    return now - since > CLAIM_MS;
  }

  /**
   * Two games may have created the same camp or event foes, or taken them over. Those of the game that has had them for
   * a while stay. Otherwise those that are in a fight stay, then those of the player with the lower id.
   */
  #givesWay(stage: FightStage, puppets: Puppets, from: string, news: FoeState, now: number): boolean {
    const { name, owner, site, health, most } = news;
    const isRival = (foe: Foe) =>
      site !== '' && foe.site === site && foe.owner === owner && areRivals(this.#nameOf(foe), name);
    const same = stage.foes.filter(
      (foe) => !foe.ai.isPuppet && isShared(foe) && (foe.key === name || isRival(foe)),
    );
    const living = same.filter(({ dead }) => !dead);
    // The game that created the foe keeps it after a reconnect.
    const creator = living.some(({ key }) => key === name) ? creatorOf(name) : null;
    if (creator === from || creator === this.client.id) return creator === from;
    // All are dead here. `#reportDeath` tells a game that has just added or revived them.
    if (living.length === 0)
      return news.held || health === 0 || same.every((foe) => foe.key === name && !this.#isHeld(foe, now));
    if (living.some((foe) => this.#isHeld(foe, now))) return false;
    const isFought = same.some(({ dead, entity }) => dead || entity.health < entity.maxHealth);
    const isTheirs = isFought === health < most ? from < this.client.id : !isFought;
    if (!news.held && !isTheirs) return false;
    for (const foe of living) if (foe.key !== name) puppets.remove(foe);
    return true;
  }

  /** The living foe with this shared name. */
  #foeNamed(name: string): Foe | null {
    const stage = this.#stage;
    if (!stage || stage.life.over || !this.#isShared) return null;
    return stage.foes.find((foe) => !foe.dead && this.#nameOf(foe) === name) ?? null;
  }

  /** A blow or spell by another player, who must be within an arrow's range and able to do the damage. */
  #hurt(
    foe: Foe,
    from: string,
    { lost: reported, burnt = 0, staggered, afraid, push, effects = [] }: Body<'foeHurt'>,
  ): void {
    const stage = this.#stage;
    const { pose, look } = this.client.recordOf(from) ?? {};
    if (!stage || !pose) return;
    const [x, , z] = roomCorner(this.world, this.#corner);
    if (Math.hypot(x + pose.x - foe.feet[0], z + pose.z - foe.feet[2]) > SHOT_RANGE_M) return;
    const takeDamage = (damage: number) =>
      this.#damageLimit.take(from, look?.level ?? 1, damage, performance.now());
    const lost = takeDamage(Math.min(reported, Math.ceil(foe.entity.health)));
    // What exceeds the limit has no other effects either.
    if (reported > 0 && lost === 0) return;
    const fighter = this.#fighterOf(from);
    const { ai, entity } = foe;
    if (lost > 0 || effects.some(({ kind }) => HURTING.includes(kind))) {
      endCalm(entity);
      stage.mercy.rouse(ai);
    }
    for (const effect of effects)
      if (takeDamage(EFFECT_DAMAGE) === EFFECT_DAMAGE) addEffect(entity, { ...effect, by: from });
    entity.health = Math.max(0, entity.health - lost);
    restoreMagicka(entity, -burnt);
    if (lost > 0) foe.flash();
    // A foe that both have damaged counts as a kill of each player in their own game.
    if (foe.hurtBy !== stage.player) foe.hurtBy = fighter ?? foe.hurtBy;
    // A player who has just left, or is ignored, cannot be a target, but their damage counts.
    if (entity.health <= 0) {
      stage.kill(foe, foe.hurtBy ?? ai);
      return;
    }
    if (fighter) ai.struckBy(fighter, lost, stage);
    if (staggered) ai.reel();
    if (afraid && fighter && !enemyBasics[entity.careerIndex]?.fearless) ai.panic(fighter);
    if (push) ai.push(Math.hypot(push.x, push.z), push.x, push.z);
  }

  end(): void {
    this.#leave();
    for (const undo of this.#undo) undo();
  }
}
