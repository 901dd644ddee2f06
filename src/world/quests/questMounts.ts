/** The people, things and foes of running quests, put up in the scene that the player is in. */

import type { Marker } from '../../assets/records';
import { LOOT_ARCHIVE } from '../../core/codes/textures';
import { seededRandom } from '../../core/random';
import type { MutableVec3, Vec3 } from '../../core/units';
import { hasStory } from '../../life/towns/residents';
import type { ColliderQueries } from '../../physics/collider';
import { individualOf, individualsAt, npcOfIndividual } from '../../quests/individuals';
import type { QuestEngine } from '../../quests/machine/engine';
import type { Quest } from '../../quests/machine/quest';
import type { FoeResource, ItemResource } from '../../quests/machine/resources';
import type { FoeOrders, QuestRef, QuestSite } from '../../quests/questHost';
import { createFoe } from '../../rules/foes/createFoe';
import { factionOf } from '../../rules/guilds/factions';
import { applySpell } from '../../rules/magic/cast';
import { spellOf } from '../../rules/magic/spells';
import type { Foe } from '../../scenes/foes/foe';
import { HEAP_RECORD } from '../../scenes/foes/itemPiles';
import { QUEST_FOE } from '../../scenes/foes/savedFoes';
import type { InnerScene } from '../../scenes/innerScene';
import type { Found } from '../../scenes/stagedGroup';
import { USE_REACH } from '../../scenes/things';
import type { Fights } from '../fights/fights';
import type { WorldRuntime } from '../worldRuntime';
import { QuestPeople, type Spot } from './questPeople';

/** Metres from the way in, for places without a spot of their own for quests. */
const FROM_THE_DOOR = 2.5;
/**
 * Metres from the player for foes that have room. Spawn tries this range first and turns to
 * AT_HAND only when it finds no open ground here.
 */
const [SPAWN_NEAR, SPAWN_FAR] = [7, 14];
const AT_HAND = [2.2, 6] as const;

/** Metres that they may stand higher or lower than whom they are after. */
const STEP = 1.8;
const PLAYERS_TEAM = 1;

/** The floor or the ground near a height; null over a pit, on a wall or in deep water. */
function floorAt(collider: ColliderQueries, [x, y, z]: Vec3): number | null {
  // The ray starts STEP above the given height and ends as far below it: for y = 10 it runs from
  // 11.8 down to 8.2, and a hit after 2.3 m means a floor at 9.5.
  const below = collider.raycast([x, y + STEP, z], [0, -1, 0], STEP * 2);
  return below < Infinity ? y + STEP - below : null;
}

/**
 * The number only keeps foes of one kind apart. The uid and the symbol are what questOfFoe and
 * foesOf read back, so the three must agree on this form.
 */
export const foeKey = ({ uid, symbol }: QuestRef, number: number): string =>
  `${QUEST_FOE}${uid}:${symbol}:${number}`;

/** The quest that a foe belongs to, by its key. */
export function questOfFoe(key: string): QuestRef | null {
  if (!key.startsWith(QUEST_FOE)) return null;
  // What follows the prefix, say 7:_rat_:3, gives uid 7 and symbol _rat_, and the number is
  // dropped. This relies on symbols without a colon.
  const [uid = '', symbol = ''] = key.slice(QUEST_FOE.length).split(':');
  return { uid: Number(uid), symbol };
}

/**
 * In a dungeon, a dungeon site on the same map is enough. Elsewhere the building must match as
 * well.
 */
export function isSiteOf(scene: InnerScene, site: QuestSite): boolean {
  if (scene.location.mapTableData.mapId !== site.mapId) return false;
  return scene.mode === 'dungeon' ? site.siteType === 'Dungeon' : scene.site?.key === site.buildingKey;
}

/**
 * Keeps the scene in step with the quests by comparison: mount works out what the current inner
 * scene should hold, then changes only what differs from what is up. Whatever it puts up leaves a
 * function in #up that removes it again. Foes that come through spawn are not in #up, so neither
 * mount nor clear removes them.
 */
export class QuestMounts {
  readonly people: QuestPeople;
  /**
   * What is up, with the function that removes it. Things of quests have uid, symbol and place as
   * their key, named characters their npc id.
   */
  readonly #up = new Map<string, () => void>();
  /** How many of its quest's spells a foe has on it. */
  readonly #spells = new WeakMap<Foe, number>();
  /**
   * Counts on over all quests and is not set back, so two foes made by this object cannot get the
   * same key.
   */
  #made = 0;

  constructor(
    private readonly world: WorldRuntime,
    private readonly fights: Fights,
    private readonly engine: QuestEngine,
  ) {
    this.people = new QuestPeople(world);
  }

  clear(): void {
    for (const takeDown of this.#up.values()) takeDown();
    this.#up.clear();
  }

  /** Puts up what belongs here now, and takes down what no longer does. */
  mount(): void {
    const { inner } = this.world.controller;
    // Only functions are gathered here, and nothing is made before the comparison below. Without
    // an inner scene the map stays empty, so everything comes down.
    const wanted = new Map<string, () => () => void>();
    if (inner) {
      for (const quest of this.engine.quests.values()) this.#collect(quest, inner, wanted);
      this.#collectIndividuals(inner, wanted);
    }
    // Removal comes before putting up, because #spot looks for places where nobody stands and can
    // then use those just vacated. A Map allows deleting the current entry during the loop.
    for (const [key, takeDown] of this.#up) {
      if (wanted.has(key)) continue;
      takeDown();
      this.#up.delete(key);
    }
    for (const [key, putUp] of wanted) if (!this.#up.has(key)) this.#up.set(key, putUp());
  }

  #collect(quest: Quest, scene: InnerScene, wanted: Map<string, () => () => void>): void {
    const isHere = (place: string | null) => {
      const site = place === null ? undefined : quest.getPlace(place)?.siteDetails;
      return site !== undefined && isSiteOf(scene, site);
    };
    // The place is part of the key, so somebody sent to another place in the same scene is taken
    // down and put up anew.
    const key = (symbol: string, place: string | null) => `${quest.uid}:${symbol}:${place}`;
    for (const resource of quest.resources.values()) {
      const { symbol } = resource;
      if (resource.kind === 'Person' && !resource.hidden && !resource.destroyed) {
        const { at, home, isIndividualNPC, marker } = resource;
        // The home is a site and not a place symbol, so it is compared directly. Named characters
        // are left out, as #collectIndividuals puts them in their homes.
        const atHome = at === 'home' && !isIndividualNPC && home !== null && isSiteOf(scene, home);
        if (!atHome && !isHere(at)) continue;
        wanted.set(key(symbol, at), () => this.people.standUp(scene, resource, this.#spot(scene, marker)));
      } else if (resource.kind === 'Item') {
        // Items can also be with a foe, for example. Only the form that begins with "place " names
        // a place; for the rest null makes isHere false.
        const place = resource.at?.startsWith('place ') ? resource.at.slice('place '.length) : null;
        if (!isHere(place)) continue;
        wanted.set(key(symbol, place), () => this.#item(scene, resource, quest.ref(symbol)));
      } else if (resource.kind === 'Foe' && (resource.waiting ?? 0) > 0 && isHere(resource.at)) {
        wanted.set(key(symbol, resource.at), () => this.#foes(scene, resource, quest));
      }
    }
  }

  /** Those whom the land knows by name are at home unless a quest has them elsewhere. */
  #collectIndividuals(scene: InnerScene, wanted: Map<string, () => () => void>): void {
    const put = (faction: number, spot: () => Spot) => {
      const individual = individualOf(faction);
      const npc = npcOfIndividual(faction);
      // The npc id is the key, so somebody who is found twice is put up once, at the first spot.
      if (!individual || wanted.has(npc) || this.#isElsewhere(npc)) return;
      const role = { npc, name: factionOf(faction)?.name ?? '', sex: individual.sex, faction };
      wanted.set(npc, () => this.people.standUp(scene, role, spot()));
    };
    for (const flat of scene.flats()) {
      if (flat.what.person && hasStory(flat.what)) put(flat.what.person.factionId, () => flat);
    }
    if (scene.mode !== 'dungeon') return;
    // A dungeon's own people stand at its far end.
    const far = () => this.#spot(scene, -1, 'quest', true);
    // The spot is passed as a function and chosen only when the person is put up. Each one thus
    // sees who already stands there and takes another free marker.
    for (const { id } of individualsAt(scene.location.mapTableData.locationId, true)) put(id, far);
  }

  /**
   * One quest that hides, destroys or moves the person is enough, even if another has them at
   * home. A null place counts as home.
   */
  #isElsewhere(npc: string): boolean {
    for (const { resources } of this.engine.quests.values()) {
      for (const person of resources.values()) {
        if (person.kind !== 'Person' || person.npc !== npc) continue;
        if (person.hidden || person.destroyed || (person.at !== null && person.at !== 'home')) return true;
      }
    }
    return false;
  }

  /** The spot of this number, or the next one that nobody stands on. */
  #spot(scene: InnerScene, marker: number, kind: 'quest' | 'questItem' = 'quest', last = false): Spot {
    const markers: Found<Marker>[] = [...scene.markers()];
    const own = markers.filter(({ what }) => what.kind === kind);
    const spots = own.length > 0 ? own : markers.filter(({ what }) => what.kind === 'quest');
    // The marker's value counts first, then its place in the list: with the values 4 and 9, marker
    // 1 gives the second spot. A marker of -1 normally fits neither and leaves the choice to the
    // free spots.
    const numbered = spots.find(({ what }) => what.value === marker) ?? spots[marker];
    const isFree = ({ position }: Found<Marker>) => {
      for (const thing of scene.stage.things) {
        // Only the distance on the ground counts, not the height.
        if (Math.hypot(thing.position[0] - position[0], thing.position[2] - position[2]) < 0.7) return false;
      }
      return true;
    };
    const free = last ? spots.findLast(isFree) : spots.find(isFree);
    // A numbered spot is used even if somebody stands on it. If no spot is free either, the first
    // one is shared.
    const spot = (marker >= 0 && numbered) || free || spots[0];
    if (spot) return spot;
    // Without markers they stand 2.5 m ahead of the arrival point and face back to it: at yaw 0
    // that is z + 2.5, turned by half a circle.
    const { position, yaw } = scene.arrival(0);
    const [x, y, z] = position;
    return {
      position: [x + Math.sin(yaw) * FROM_THE_DOOR, y, z + Math.cos(yaw) * FROM_THE_DOOR],
      yaw: yaw + Math.PI,
    };
  }

  #item(scene: InnerScene, item: ItemResource, ref: QuestRef): () => void {
    const piles = this.fights.stage?.piles;
    if (!piles) return () => {};
    const { position } = this.#spot(scene, item.marker, 'questItem');
    if (item.gold !== null) return this.#gold(scene, position, item, ref);
    const record = { ...item.record, quest: ref };
    const pile = piles.seedPile([record], position, {
      owner: `${QUEST_FOE}thing`,
      label: record.name,
      record: HEAP_RECORD,
      noStore: true,
      unsaved: true,
    });
    return () => piles.removePile(pile);
  }

  /** Gold goes into the purse at a touch, and is paid once. */
  #gold({ stage }: InnerScene, position: Vec3, item: ItemResource, ref: QuestRef): () => void {
    // A copy, so that moving the heap cannot change the marker's position. The picture and the
    // thing to touch are given the same array.
    const at: MutableVec3 = [...position];
    const { renderer } = stage.art;
    const heap = renderer.createBillboardBatch(LOOT_ARCHIVE, HEAP_RECORD, 0.7, [at]);
    const takeThing = stage.things.add({
      kind: 'loot',
      position: at,
      radius: 0.45,
      height: 0.6,
      solid: null,
      reach: USE_REACH,
      name: () => item.record.name,
      use: () => this.engine.pickUp(ref),
    });
    return () => {
      takeThing();
      renderer.destroyBillboardBatch(heap);
    };
  }

  #foes(scene: InnerScene, foe: FoeResource, quest: Quest): () => void {
    const { position, yaw } = this.#spot(scene, foe.marker);
    const orders = quest.orders(foe);
    const group = this.#bring(orders, foe.waiting ?? 0, (number) => {
      // The first stands on the spot itself, the others 1.2 m around it, each 2.4 radians further
      // on. Number 1 is about 0.81 m along x and -0.88 m along z from it.
      const aside = number * 2.4;
      const away = number === 0 ? 0 : 1.2;
      return {
        at: [position[0] + Math.sin(aside) * away, position[1], position[2] + Math.cos(aside) * away],
        yaw,
      };
    });
    // The fallen lie where they fell.
    return () => {
      // The group is read at removal and not before, since #bring fills it only after the foes are
      // loaded.
      for (const one of group) if (!one.dead) this.fights.stage?.remove(one);
    };
  }

  /** Foes near the player; false when there is no free ground. */
  spawn(orders: FoeOrders, count: number): boolean {
    const { collider } = this.world.controller.scene.stage;
    // Takes just the first spot, and the generator casts no more rays after it.
    const [open] = this.#groundAround(SPAWN_NEAR, SPAWN_FAR);
    if (open) {
      const [x, ground, z] = open.position;
      this.#bring(orders, count, (number) => {
        // Rows of three, a metre apart: number 4 stands at x + 1, z + 1. Where there is no floor,
        // the foe gets the open spot itself.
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
      // With more foes than spots the count starts again: of five foes on three spots, number 3
      // shares the spot of number 0.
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
      // Six distances in turn, from 7 to 14 m in steps of 1.4, while the angle goes on by 2.4
      // radians. The tries thus spread around the player near and far.
      const away = least + ((most - least) * (turn % 6)) / 5;
      const [dx, dz] = [Math.sin(angle), Math.cos(angle)];
      const [px, pz] = [x + dx * away, z + dz * away];
      const floor = floorAt(collider, [px, y, pz]);
      // The line of sight runs level, 1 m above the player's feet, and only as far as the spot.
      const isOpen = collider.raycast([x, y + 1, z], [dx, 0, dz], away) === Infinity;
      if (isOpen && floor !== null) yield { position: [px, floor, pz], yaw: angle + Math.PI };
    }
  }

  #bring(
    orders: FoeOrders,
    count: number,
    spot: (number: number) => { readonly at: Vec3; readonly yaw: number },
  ): readonly Foe[] {
    const { ref, kind } = orders;
    const { stage } = this.fights;
    const group: Foe[] = [];
    if (!stage) return group;
    const random = seededRandom(Math.floor(Math.random() * 0xffffffff));
    const level = this.world.player.level;
    // The group is returned empty and filled here later, so callers must keep the array and not
    // its contents.
    void stage.prepare([kind]).then(() => {
      // The stage can close while the foes load, and nothing may be added to it then.
      if (stage.closed) return;
      for (let number = 0; number < count; number++) {
        const { at, yaw } = spot(number);
        const foe = stage.add(createFoe(kind, level, random), at, yaw, foeKey(ref, this.#made++));
        this.#equip(foe.loot, ref);
        this.command(foe, orders);
        group.push(foe);
      }
    });
    return group;
  }

  /** Tells one foe what its quest wants of it; each spell is laid on it once. */
  command(foe: Foe, { restrained, spells, team, infighting }: FoeOrders): void {
    foe.yielded = restrained;
    foe.ai.ourSide = team === PLAYERS_TEAM;
    // Team 0 becomes null, as no team.
    foe.ai.team = team || null;
    foe.ai.feuds = infighting;
    const known = this.#spells.get(foe) ?? 0;
    this.#spells.set(foe, spells.length);
    // Skips as many spells as were laid on before: after two, a list of three casts only the
    // third. The list must therefore grow at its end.
    for (const id of spells.slice(known)) {
      const spell = spellOf(id);
      if (spell) applySpell(foe.entity, foe.entity, spell);
    }
  }

  /** The first of a kind carries what its quest gave it. */
  #equip(loot: unknown[], { uid, symbol }: QuestRef): void {
    const quest = this.engine.getQuest(uid);
    for (const item of quest?.resources.values() ?? []) {
      // The search covers the foes on the stage, so later ones of the group go without an item
      // that an earlier one has.
      if (item.kind !== 'Item' || item.at !== `foe ${symbol}` || this.#isCarried(uid, item.symbol)) continue;
      loot.push({ ...item.record, quest: { uid, symbol: item.symbol } });
    }
  }

  #isCarried(uid: number, symbol: string): boolean {
    const foes = this.fights.stage?.foes ?? [];
    const isIt = (item: { quest?: QuestRef }) => item.quest?.uid === uid && item.quest.symbol === symbol;
    // The pile counts too, so an item still lying with a fallen foe is not given out again.
    return foes.some(({ loot, pile }) => loot.some(isIt) || pile?.items.some(isIt));
  }

  foesOf({ uid, symbol }: QuestRef) {
    // The colon at the end keeps _rat from also matching _rats.
    const start = `${QUEST_FOE}${uid}:${symbol}:`;
    return (this.fights.stage?.foes ?? []).filter(({ key }) => key.startsWith(start));
  }
}
