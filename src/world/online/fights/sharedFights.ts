/**
 * One fight for all who are near. Each foe's mind is with one player: in a dungeon with its host, in the open with
 * whoever it came to. The others see it where that player has it, and tell of their blows; a foe's blow is reckoned by
 * whoever it falls on. Whoever goes away leaves their foes to those who stay.
 */

import type { UnknownRecord } from '../../../core/loose';
import { flatDistance } from '../../../core/maths/points';
import type { MutableVec3 } from '../../../core/units';
import type { RareziSessionClient } from '../../../net/relay/sessionClient';
import { type Body, MAX_LOST_HEALTH } from '../../../rules/online/messages';
import type { FightStage } from '../../../scenes/foes/fightStage';
import type { Foe } from '../../../scenes/foes/foe';
import { DROPPED, IN_FURNITURE, type ItemPile } from '../../../scenes/foes/itemPiles';
import type { Fights } from '../../fights/fights';
import type { Uses } from '../../uses';
import { PeerFighter } from '../peerFighter';
import { roomCorner } from '../sharedPlace';
import { type FoeNews, isShared, newsOf, readFoeNews } from './foeNews';
import { Puppets } from './puppets';
import { SharedDoors } from './sharedDoors';

/** Milliseconds between two tellings of the foes, and between two that leave none out. */
const [TELLS_EVERY, TELLS_ALL_EVERY] = [160, 4000];
/** Milliseconds without a word of them after which foes belong to whoever is there. */
const FORGOTTEN_AFTER = 2.5 * TELLS_ALL_EVERY;
/** Metres from which a foe notices another player who has not struck it. */
const NOTICES = 11;
/** In the open: metres from the player within which foes are told of, and within which they are taken over. */
const [TOLD_WITHIN, TAKEN_WITHIN] = [160, 90];

/** Metres that a player may have walked on since. */
const WALKED_ON = 40;
/** Foes in the open that are shown of each player. */
const MOST_SHOWN = 60;
/** Metres from which a foe's blow and a player's shot count; both sides see each other a moment late. */
const [STRIKES_WITHIN, SHOOTS_WITHIN] = [12, 120];

/** Whose things nobody else sees. */
const OWN_PILES = [DROPPED, IN_FURNITURE, 'quest', 'arena'];

export class SharedFights {
  readonly #fighters = new Map<string, PeerFighter>();
  readonly #told = new Map<string, string>();
  readonly #corner: MutableVec3 = [0, 0, 0];
  #stage: FightStage | null = null;
  #puppets: Puppets | null = null;
  #doors: SharedDoors | null = null;
  #toldAt = 0;
  #toldAllAt = 0;
  /** Those who live here have come: there are no others. */
  #isPeopled = false;
  readonly #undo: (() => void)[];

  constructor(
    private readonly world: Uses<'body' | 'controller' | 'data' | 'departing' | 'events' | 'streamer'>,
    private readonly fights: Fights,
    private readonly client: RareziSessionClient,
  ) {
    this.#undo = [
      client.peerCame.on(() => {
        this.#toldAllAt = 0;
      }),
      client.peerLeft.on(({ id }) => this.#miss(id)),
      client.on('foeHurt', (from, { foe, lost }) => {
        const struck = this.#foeNamed(foe);
        if (struck && !this.#puppets?.has(struck.key)) this.#hurt(struck, from, lost);
      }),
      client.on('foeStrikes', (from, name) => this.#takeBlow(from, name)),
      client.on('doorsMoved', (_from, rows) => this.#isShared && this.#doors?.obey(rows)),
      client.on('world', (from, { foes, moved, whole }) => {
        if (!this.#inDungeon || client.isHost()) return;
        this.#doors?.obey(moved);
        this.#take(from, foes, whole);
      }),
      client.on('foes', (from, { foes }) => {
        if (!this.#inDungeon) this.#take(from, foes, false);
      }),
      // Everybody sees it fall at the same moment.
      world.events.foeDied.on(() => {
        this.#toldAt = 0;
      }),
      world.controller.left.on(() => this.#leave()),
      world.departing.on(() => this.#leave()),
    ];
  }

  get #inDungeon(): boolean {
    return this.world.controller.mode === 'dungeon';
  }

  /** Where foes are everybody's, once one stands there. */
  get #isShared(): boolean {
    const { mode, changing } = this.world.controller;
    return mode !== 'interior' && !changing && this.client.status === 'open';
  }

  #enter(stage: FightStage): Puppets {
    this.#leave();
    this.#stage = stage;
    void this.fights.peopled.then(() => {
      this.#isPeopled ||= this.#stage === stage;
    });
    const puppets = new Puppets(
      stage,
      (to, foe, lost) => this.client.send('foeHurt', { foe, lost: Math.min(MAX_LOST_HEALTH, lost) }, to),
      this.#inDungeon ? undefined : MOST_SHOWN,
    );
    this.#puppets = puppets;
    if (this.#inDungeon)
      this.#doors = new SharedDoors(this.world.controller.scene.stage.registry, this.client);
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
    this.#told.clear();
    this.#toldAllAt = 0;
  }

  /** Once a frame; `seconds` since the last one. */
  update(seconds: number): void {
    const { stage } = this.fights;
    if (!stage || stage.life.over || !this.#isShared) return;
    const puppets = this.#stage === stage && this.#puppets ? this.#puppets : this.#enter(stage);
    const { client } = this;
    const corner = roomCorner(this.world, this.#corner);
    const now = performance.now();
    puppets.follow(seconds, corner);
    if (this.#inDungeon) {
      if (!client.isHost()) return;
      // The host before has left, and its foes live on here.
      puppets.end();
    } else for (const foe of puppets.forgotten(now - FORGOTTEN_AFTER)) this.#inherit(puppets, foe);
    if (client.peers.size === 0 || now - this.#toldAt < TELLS_EVERY) return;
    this.#toldAt = now;
    this.#fightOthers(stage, puppets);
    this.#tell(stage, puppets, now);
  }

  // --- Foes whose minds are here

  /** Whoever is near a foe that nobody has in mind any more takes it over; elsewhere it is gone. */
  #inherit(puppets: Puppets, foe: Foe): void {
    if (flatDistance(foe.feet, this.world.body.pos) < TAKEN_WITHIN) puppets.wake(foe);
    else puppets.remove(foe);
  }

  /** Somebody has left the room: their foes are still there. */
  #miss(id: string): void {
    this.#forgetFighter(id);
    const puppets = this.#puppets;
    if (this.#stage) this.#stage.otherPlayers = [];
    if (puppets && !this.#inDungeon && !this.#stage?.life.over)
      for (const foe of puppets.ownedBy(id)) this.#inherit(puppets, foe);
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

  /** Foes turn on other players near them; blows that were meant for those are handed on. */
  #fightOthers(stage: FightStage, puppets: Puppets): void {
    const here: PeerFighter[] = [];
    stage.otherPlayers = here;
    for (const id of this.client.peers.keys()) {
      const fighter = this.#fighterOf(id);
      if (!fighter?.peer.feet) continue;
      here.push(fighter);
      const { entity, feet } = fighter;
      if (entity.health < entity.maxHealth || fighter.struckByFoe) {
        const foe = stage.foes.find(({ ai }) => ai === fighter.struckByFoe || ai.target === fighter);
        if (foe) this.client.send('foeStrikes', this.#nameOf(foe), id);
        entity.health = entity.maxHealth;
        fighter.struckByFoe = null;
      }
      for (const { ai, isHostile, key } of stage.foes) {
        if (!isHostile || ai.target || puppets.has(key)) continue;
        const away = Math.hypot(ai.feet[0] - feet[0], (ai.feet[1] - feet[1]) * 2, ai.feet[2] - feet[2]);
        if (away < NOTICES) ai.struckBy(fighter, 0, stage);
      }
    }
  }

  /** In a dungeon, and where an event has put it, everybody has the same foe under the same name. */
  #nameOf({ key }: { readonly key: string }): string {
    return this.#inDungeon || /[:/]/.test(key) ? key : `${this.client.id}/${key}`;
  }

  #tell(stage: FightStage, puppets: Puppets, now: number): void {
    const { client, world } = this;
    const all = this.#isPeopled && now - this.#toldAllAt > TELLS_ALL_EVERY;
    if (all) this.#toldAllAt = now;
    const rows: UnknownRecord[] = [];
    for (const foe of stage.foes) {
      if (!isShared(foe) || puppets.has(foe.key)) continue;
      if (!this.#inDungeon && flatDistance(foe.feet, world.body.pos) > TOLD_WITHIN) continue;
      const row = newsOf(foe, this.#nameOf(foe), this.#corner);
      const text = JSON.stringify(row);
      if (!all && this.#told.get(foe.key) === text) continue;
      this.#told.set(foe.key, text);
      rows.push(row);
    }
    if (!this.#inDungeon) {
      if (rows.length > 0) client.send('foes', { foes: rows });
      return;
    }
    const moved = all ? (this.#doors?.moved ?? []) : [];
    // Where none is left, others would else meet those who would live there for them alone.
    if (all || rows.length > 0) client.send('world', { foes: rows, moved, whole: all });
  }

  /** The name by which everybody knows what holds something; null for what is the player's own. */
  readonly canonOf = (pile: ItemPile): string | null => {
    const { key, owner, items } = pile;
    const isPrivate = OWN_PILES.includes(owner) || items.some(({ quest, questItem }) => quest || questItem);
    if (isPrivate) return null;
    const foe = this.fights.stage?.foes.find((one) => one.key === owner);
    if (foe) return isShared(foe) ? this.#nameOf(foe) : null;
    // Heaps that nobody has named are what somebody dropped or shot.
    return /^pile\d+$/.test(key) ? null : key;
  };

  // --- How a dungeon was left

  /** Null as long as not all have come who live here. */
  get kept(): Pick<Body<'keep'>, 'foes' | 'moved'> | null {
    const stage = this.#stage;
    if (!stage || stage.life.over || !this.#isPeopled) return null;
    const foes = stage.foes.filter(isShared).map((foe) => newsOf(foe, foe.key, this.#corner));
    return { foes, moved: this.#doors?.moved ?? [] };
  }

  /** Nobody is here who could tell: the player finds everybody where the last ones left them. */
  restore({ foes = [], moved }: Body<'keep'>): void {
    const puppets = this.#puppets;
    const stage = this.#stage;
    if (!puppets || !stage) return;
    this.#doors?.obey(moved);
    this.#take('', foes, true);
    puppets.follow(1, this.#corner);
    for (const foe of stage.foes) if (puppets.has(foe.key)) foe.ai.update(0, stage);
    puppets.end();
  }

  // --- Foes whose minds are with others

  /** `whole`: there are no others than these, whoever would live here for this player alone. */
  #take(from: string, rows: readonly UnknownRecord[], whole: boolean): void {
    const puppets = this.#puppets;
    const stage = this.#stage;
    if (!puppets || !stage || stage.life.over || !this.#isShared) return;
    const told = readFoeNews(rows);
    if (whole) {
      const known = new Set(told.map(({ name }) => name));
      for (const foe of [...stage.foes]) if (isShared(foe) && !known.delete(foe.key)) puppets.remove(foe);
    }
    const corner = roomCorner(this.world, this.#corner);
    const now = performance.now();
    for (const news of told)
      if (this.#inDungeon || (this.#isBeside(from, news) && this.#givesWay(stage, puppets, from, news)))
        puppets.place(from, news, corner, now);
  }

  /** In the open a player's foes are around that player. */
  #isBeside(from: string, { at }: FoeNews): boolean {
    const pose = this.client.recordOf(from)?.pose;
    return pose ? Math.hypot(pose.x - at[0], pose.z - at[2]) < TOLD_WITHIN + WALKED_ON : false;
  }

  /** Two have put up the same camp, or the same lord of a breach: those of one of them stay, by their ids. */
  #givesWay(stage: FightStage, puppets: Puppets, from: string, { name, owner, site }: FoeNews): boolean {
    const isOurs = (foe: Foe) => !foe.dead && !puppets.has(foe.key) && isShared(foe);
    const same = stage.foes.filter(
      (foe) => isOurs(foe) && (foe.key === name || (site !== '' && foe.site === site && foe.owner === owner)),
    );
    if (same.length === 0) return true;
    if (from > this.client.id) return false;
    for (const foe of same) if (foe.key !== name) puppets.remove(foe);
    return true;
  }

  /** The living foe of this name, which is the same for everybody. */
  #foeNamed(name: string): Foe | null {
    const stage = this.#stage;
    if (!stage || stage.life.over || !this.#isShared) return null;
    return stage.foes.find((foe) => !foe.dead && this.#nameOf(foe) === name) ?? null;
  }

  /** Counts only if the sender's game moves the foe, and if it stands beside the player and has paused since its last blow. */
  #takeBlow(from: string, name: string): void {
    const foe = this.#foeNamed(name);
    if (!foe || !this.#stage || !this.#puppets?.mayStrike(foe, from, performance.now())) return;
    if (flatDistance(foe.feet, this.world.body.pos) > STRIKES_WITHIN) return;
    this.#stage.hit(foe.ai, this.#stage.player, { weapon: foe.ai.attack.weapon });
  }

  /** Another player has struck it; not from farther than an arrow flies. */
  #hurt(foe: Foe, from: string, lost: number): void {
    const stage = this.#stage;
    const pose = this.client.recordOf(from)?.pose;
    if (!stage || !pose) return;
    const [x, , z] = roomCorner(this.world, this.#corner);
    if (Math.hypot(x + pose.x - foe.feet[0], z + pose.z - foe.feet[2]) > SHOOTS_WITHIN) return;
    const fighter = this.#fighterOf(from);
    foe.entity.health = Math.max(0, foe.entity.health - lost);
    foe.flash();
    foe.hurtBy = fighter ?? foe.hurtBy;
    // Whoever has just left, or is ignored, can be no target; what they have slain is dead all the same.
    if (foe.entity.health <= 0) stage.kill(foe, fighter ?? foe.ai);
    else if (fighter) foe.ai.struckBy(fighter, lost, stage);
  }

  end(): void {
    this.#leave();
    for (const undo of this.#undo) undo();
  }
}
