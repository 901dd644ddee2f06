/** Shows the people and items of running quests in the current scene. `QuestFoes` places the foes. */

import type { Marker } from '../../assets/records';
import { FIGURE_POSES, LOOT_ARCHIVE } from '../../core/codes/textures';
import type { MutableVec3, Vec3 } from '../../core/units';
import { hasStory } from '../../life/towns/residents';
import { individualOf, individualsAt, npcOfIndividual } from '../../quests/individuals';
import type { Settler } from '../../quests/machine/ending';
import type { QuestEngine } from '../../quests/machine/engine';
import { openTrade } from '../../quests/machine/personLook';
import type { Quest } from '../../quests/machine/quest';
import { inWorld } from '../../quests/machine/questPack';
import type { FoeResource, ItemResource } from '../../quests/machine/resources';
import { liesAt, standsAt, waitAt } from '../../quests/machine/whereabouts';
import type { QuestRef, QuestSite } from '../../quests/questHost';
import { thingsAround } from '../../quests/roomThings';
import { isStory } from '../../quests/script/definition';
import { foeRow } from '../../rules/foes/foeTable';
import { factionOf } from '../../rules/guilds/factions';
import { templateNamed } from '../../rules/items/templates';
import { thingName } from '../../rules/tableNames';
import { GOLD_RECORD, HEAP_RECORD, OF_QUEST } from '../../scenes/foes/itemPiles';
import type { InnerScene } from '../../scenes/innerScene';
import type { Found } from '../../scenes/stagedGroup';
import { USE_REACH } from '../../scenes/things';
import type { Fights } from '../fights/fights';
import type { Uses } from '../uses';
import type { QuestFoes, ShownEntry } from './questFoes';
import { lookOf, QuestPeople, type Spot, seedOf } from './questPeople';
import { type FurnishedRoom, furnish, showRoom } from './questRooms';
import { questSpots } from './questSpots';

const DEAD_BODY = templateNamed('Dead Body').index;
/** Metres from the entrance, for places without quest markers. */
const DOOR_DISTANCE_M = 2.5;
/** Metres around a dungeon's entrance that stay free, so that the player has to look for what the quest is about. */
const DUNGEON_DOOR_M = 15;

export function isSiteOf(scene: InnerScene, site: QuestSite): boolean {
  if (scene.location.mapTableData.mapId !== site.mapId) return false;
  return scene.mode === 'dungeon' ? site.siteType === 'Dungeon' : scene.site?.key === site.buildingKey;
}

interface SpotWishes {
  readonly kind?: 'quest' | 'questItem';
  /** At the far end of a dungeon, not near its entrance. */
  readonly isFar?: boolean;
  readonly swims?: boolean;
}

export class QuestStaging {
  readonly people: QuestPeople;
  readonly #shown = new Map<string, ShownEntry>();
  /** Where the people of quests have stood since the player came in. */
  readonly #stood = new Map<string, () => Spot>();
  /** The furniture of people, by their NPC id. It stays when they leave, until the player does. */
  readonly #rooms = new Map<string, { readonly room: () => FurnishedRoom; readonly takeDown: () => void }>();
  /** People of an ended quest who were at home when the player came in. Others do not appear before the next visit. */
  #settlers: readonly Settler[] | null = null;

  constructor(
    private readonly world: Uses<
      'climateHere' | 'controller' | 'origin' | 'personLabel' | 'played' | 'talkTo'
    >,
    private readonly fights: Fights,
    private readonly engine: QuestEngine,
    private readonly foes: QuestFoes,
  ) {
    this.people = new QuestPeople(world);
  }

  clear(): void {
    for (const { takeDown } of this.#shown.values()) takeDown();
    this.#shown.clear();
    this.#stood.clear();
    for (const npc of [...this.#rooms.keys()]) this.#removeRoom(npc);
    this.#settlers = null;
  }

  /** Shows what belongs here now, and removes what no longer does. */
  update(): void {
    const { inner } = this.world.controller;
    const wanted = new Map<string, () => ShownEntry>();
    if (inner) {
      for (const quest of this.engine.quests.values()) this.#collect(quest, inner, wanted);
      this.#collectSettlers(inner, wanted);
      this.#collectIndividuals(inner, wanted);
      if (inner.mode === 'dungeon' && this.engine.empties(inner.location.mapTableData.mapId, 0))
        this.#removeOtherFoes();
    }
    for (const [key, { takeDown, isBusy, isOutdated }] of this.#shown) {
      if ((wanted.has(key) && !isOutdated?.()) || isBusy?.()) continue;
      takeDown();
      this.#shown.delete(key);
    }
    for (const [key, putUp] of wanted) if (!this.#shown.has(key)) this.#shown.set(key, putUp());
  }

  /** Only the people and foes of a quest may be in this dungeon. */
  #removeOtherFoes(): void {
    void this.fights.peopled.then(() => {
      const { stage } = this.fights;
      for (const foe of stage?.foes.filter(({ owner, dead }) => owner === 'place' && !dead) ?? [])
        stage?.remove(foe);
    });
  }

  #collect(quest: Quest, scene: InnerScene, wanted: Map<string, () => ShownEntry>): void {
    const isHere = (site: QuestSite | null) => site !== null && isSiteOf(scene, site);
    const key = (symbol: string, place: string | null) => `${quest.uid}:${symbol}:${place}`;
    // The main story leads through a whole dungeon.
    const isFar = scene.mode === 'dungeon' && isStory(quest.definition.key);
    for (const resource of quest.resources.values()) {
      const { symbol } = resource;
      if (resource.kind === 'Person' && isHere(standsAt(quest, resource))) {
        const names = [resource.npc, `${quest.definition.key}:${symbol}`] as const;
        // Nobody follows a trade in a dungeon.
        const role = { ...resource, trade: scene.mode === 'interior' ? openTrade(quest, resource) : '' };
        wanted.set(key(symbol, resource.at), () => {
          const spot = () => this.#spot(scene, resource.marker, { isFar });
          const room = this.#roomOf(scene, names, spot, true);
          const { yaw, position } = room.spot;
          const locate = this.world.origin.follow(position);
          this.#stood.set(key(symbol, resource.at), () => ({ position: locate(), yaw }));
          return {
            takeDown: this.people.show(scene, role, room),
            // At the end of a quest even guests stay until the player leaves.
            isBusy: () =>
              !this.engine.quests.has(quest.uid) &&
              !resource.isIndividualNPC &&
              isHere(standsAt(quest, resource)),
          };
        });
      } else if (resource.kind === 'Item' && isHere(liesAt(quest, resource))) {
        wanted.set(key(symbol, resource.at), () => {
          const spot = this.#spot(scene, resource.marker, { kind: 'questItem', isFar });
          this.#furnishAround(`${quest.definition.key}:${symbol}`, scene, spot);
          return { takeDown: this.#item(scene, resource, quest, spot) };
        });
      } else if (resource.kind === 'Foe') {
        this.#collectLair(quest, resource, scene, isFar, wanted);
        if (!isHere(waitAt(quest, resource))) continue;
        wanted.set(key(symbol, resource.at), () => {
          // A foe that replaces a person, for example after a disguise, appears where the person stood.
          const [replaced] = [...quest.resources.values()].flatMap((one) => {
            const stood =
              one.kind === 'Person' && one.hidden && this.#stood.get(key(one.symbol, resource.at));
            return stood && resource.marker < 0 ? { npc: one.npc, spot: stood() } : [];
          });
          // It would be stuck between the person's chair and table.
          if (replaced) this.#removeRoom(replaced.npc);
          const spot = replaced?.spot ?? this.#foeSpot(scene, resource, isFar);
          return this.foes.place(quest.orders(resource), resource.waiting ?? 0, spot);
        });
      }
    }
  }

  /** People of an ended quest who live here. */
  #collectSettlers(scene: InnerScene, wanted: Map<string, () => ShownEntry>): void {
    const { mapId } = scene.location.mapTableData;
    const key = scene.site?.key;
    if (key === undefined) return;
    this.#settlers ??= this.engine.empties(mapId, key) ? [] : this.engine.settlersAt([mapId, key]);
    for (const person of this.#settlers) {
      const { npc, role, at, marker } = person;
      // The key that they had during the quest.
      wanted.set(`${npc}:${at}`, () => ({
        takeDown: this.people.show(
          scene,
          person,
          this.#roomOf(scene, [npc, role], () => this.#spot(scene, marker), true),
        ),
        // They do not vanish before the player's eyes when another quest ends here.
        isBusy: () => true,
      }));
    }
  }

  /** A person's place with its furniture: the same one if they come back. `names` begin with their NPC id. */
  #roomOf(
    scene: InnerScene,
    names: readonly [npc: string, ...roles: string[]],
    spot: () => Spot,
    isVisitor = false,
  ): FurnishedRoom {
    const [npc] = names;
    const known = this.#rooms.get(npc);
    if (known) return known.room();
    const room = roomFor(scene, names, spot(), isVisitor);
    if (room.pieces.length === 0) return room;
    const locate = this.world.origin.follow(room.spot.position);
    this.#rooms.set(npc, {
      room: () => ({ ...room, spot: { ...room.spot, position: locate() } }),
      takeDown: showRoom(this.world, scene, npc, room),
    });
    return room;
  }

  #removeRoom(npc: string): void {
    this.#rooms.get(npc)?.takeDown();
    this.#rooms.delete(npc);
  }

  /** What stands around a foe stays when it is dead. */
  #collectLair(
    quest: Quest,
    foe: FoeResource,
    scene: InnerScene,
    isFar: boolean,
    wanted: Map<string, () => ShownEntry>,
  ): void {
    const name = `${quest.definition.key}:${foe.symbol}`;
    const site = foe.at === null ? undefined : quest.getPlace(foe.at)?.siteDetails;
    if (!site || !isSiteOf(scene, site) || thingsAround([name]).length === 0) return;
    wanted.set(`${name} room`, () => {
      const room = roomFor(scene, [name], this.#foeSpot(scene, foe, isFar));
      return { takeDown: showRoom(this.world, scene, name, room) };
    });
  }

  /** What stands around an item stays when it is taken, until the player leaves. */
  #furnishAround(item: string, scene: InnerScene, spot: Spot): void {
    const key = `${item} room`;
    if (this.#shown.has(key) || thingsAround([item]).length === 0) return;
    const takeDown = showRoom(this.world, scene, item, roomFor(scene, [item], spot));
    this.#shown.set(key, { takeDown, isBusy: () => true });
  }

  /** Named characters of the world are at home unless a quest has moved them. */
  #collectIndividuals(scene: InnerScene, wanted: Map<string, () => ShownEntry>): void {
    const put = (faction: number, spot: () => Spot) => {
      const individual = individualOf(faction);
      const npc = npcOfIndividual(faction);
      if (!individual || wanted.has(npc) || this.engine.isAway(npc)) return;
      const role = { npc, name: factionOf(faction)?.name ?? '', sex: individual.sex, faction };
      wanted.set(npc, () => ({ takeDown: this.people.show(scene, role, this.#roomOf(scene, [npc], spot)) }));
    };
    for (const flat of scene.flats()) {
      if (flat.what.person && hasStory(flat.what)) put(flat.what.person.factionId, () => flat);
    }
    if (scene.mode !== 'dungeon') return;
    // A dungeon's own characters stand at its far end.
    const far = () => this.#spot(scene, -1, { isFar: true });
    for (const { id } of individualsAt(scene.location.mapTableData.locationId, true)) put(id, far);
  }

  /** The marker with this number, otherwise a free one. Each part of a dungeon numbers its own markers. */
  #spot(scene: InnerScene, marker: number, wishes: SpotWishes = {}): Spot {
    const { kind = 'quest', isFar = false, swims = false } = wishes;
    const own = kind === 'quest' ? [] : [...scene.markers()].filter(({ what }) => what.kind === kind);
    const isNumber = ({ what }: Found<Marker>) => what.value === marker;
    const spots = own.length > 0 ? own : questSpots(scene, swims);
    const nth = isFar ? spots.findLast(isNumber) : spots.find(isNumber);
    const numbered = nth ?? spots[marker];
    const things = [...scene.stage.things];
    const isFree = ({ position: [x, , z] }: Spot, of = things) =>
      of.every(({ position }) => Math.hypot(position[0] - x, position[2] - z) >= 0.7);
    // Things that overlap block each other: the player could use only one of them.
    const rivals = things.filter(
      (thing) => thing.kind === 'person' || (thing.kind === 'loot' && kind === 'questItem'),
    );
    const [doorX, , doorZ] = scene.arrival(0).position;
    const isInside = ({ position: [x, , z] }: Spot) =>
      scene.mode !== 'dungeon' || Math.hypot(x - doorX, z - doorZ) >= DUNGEON_DOOR_M;
    const order = isFar ? [...spots].reverse() : [...spots.filter(isInside), ...spots];
    const free = order.find((spot) => isFree(spot));
    const spot = (marker >= 0 && numbered) || free || spots[0];
    if (spot && isFree(spot, rivals)) return spot;
    if (spot) return besideOf(scene, spot).find((other) => isFree(other)) ?? spot;
    const { position, yaw } = scene.arrival(0);
    const [x, y, z] = position;
    return {
      position: [x + Math.sin(yaw) * DOOR_DISTANCE_M, y, z + Math.cos(yaw) * DOOR_DISTANCE_M],
      yaw: yaw + Math.PI,
    };
  }

  /**
   * In houses without a fixed marker, foes stand as far from the door as possible. One that waits to be spoken to stands
   * where people do.
   */
  #foeSpot(scene: InnerScene, { marker, restrained, type }: FoeResource, isFar: boolean): Spot {
    const swims = foeRow(type).moves === 'swims';
    const spots = questSpots(scene, swims);
    if (marker >= 0 || restrained || scene.mode === 'dungeon' || spots.length === 0) {
      return this.#spot(scene, marker, { isFar, swims });
    }
    const [x, , z] = scene.arrival(0).position;
    const away = ({ position }: Spot) => Math.hypot(position[0] - x, position[2] - z);
    return spots.reduce((far, spot) => (away(spot) > away(far) ? spot : far));
  }

  #item(scene: InnerScene, item: ItemResource, quest: Quest, { position }: Spot): () => void {
    const ref = quest.ref(item.symbol);
    const piles = this.fights.stage?.piles;
    if (!piles) return () => {};
    if (item.gold !== null) return this.#gold(scene, position, item, ref);
    const body = this.#bodyOf(quest, item);
    const record = { ...inWorld(item.record, ref), ...body };
    const pile = piles.seedPile([record], position, {
      owner: OF_QUEST,
      label: thingName(record.name),
      record: HEAP_RECORD,
      unsaved: true,
    });
    if (body) void scene.stage.art.showArchives([body.worldTextureArchive]).then(() => piles.refresh(pile));
    return () => piles.removePile(pile);
  }

  /** Sprite of a dead body: that of the quest's person who was at the same place. Null for other items. */
  #bodyOf(quest: Quest, { record, at }: ItemResource) {
    if (record.templateIndex !== DEAD_BODY) return null;
    for (const one of quest.resources.values()) {
      if (one.kind !== 'Person' || at !== `place ${one.at}` || standsAt(quest, one)) continue;
      const { archive } = lookOf(one, seedOf(one.npc), this.world.climateHere());
      return { worldTextureArchive: archive, worldTextureRecord: FIGURE_POSES.dead.first };
    }
    return null;
  }

  /** Gold goes directly to the player, and the quest pays it only once. */
  #gold({ stage }: InnerScene, position: Vec3, item: ItemResource, ref: QuestRef): () => void {
    const at: MutableVec3 = [...position];
    const { renderer } = stage.art;
    const heap = renderer.createBillboardBatch(LOOT_ARCHIVE, GOLD_RECORD, 0.7, [at]);
    const takeThing = stage.things.add({
      kind: 'loot',
      position: at,
      radius: 0.45,
      height: 0.6,
      solid: null,
      reach: USE_REACH,
      name: () => thingName(item.record.name),
      use: () => this.engine.pickUp(ref),
    });
    return () => {
      takeThing();
      heap.release();
    };
  }
}

/** The person's furniture, at the spot or near it. Visitors of a house sit so that they see its door. */
function roomFor(scene: InnerScene, names: readonly string[], spot: Spot, isVisitor = false): FurnishedRoom {
  const things = thingsAround(names);
  if (things.length === 0) return { spot, pieces: [], seat: null, sounds: [] };
  const door = scene.arrival(0).position;
  const seesDoor = isVisitor && scene.mode === 'interior';
  function* spots(): Generator<Spot> {
    for (const { position } of [spot, ...besideOf(scene, spot)]) {
      const toDoor = Math.atan2(door[0] - position[0], door[2] - position[2]);
      const first = seesDoor ? toDoor : spot.yaw;
      for (const turn of [0, 0.5, -0.5, 1, -1, 2]) yield { position, yaw: first + (turn * Math.PI) / 2 };
    }
  }
  const others = [...scene.stage.things];
  return (
    furnish(things, scene.stage.collider, spots(), others) ?? { spot, pieces: [], seat: null, sounds: [] }
  );
}

/** Free places a step or two from a spot, for crowded houses. */
function besideOf({ stage: { collider } }: InnerScene, { position: [x, y, z], yaw }: Spot): readonly Spot[] {
  return Array.from({ length: 24 }, (_, turn): Spot => {
    const [angle, away] = [turn * 2.4, 0.9 + turn * 0.05];
    return { position: [x + Math.sin(angle) * away, y, z + Math.cos(angle) * away], yaw };
  }).filter(({ position: [px, , pz] }) => {
    const way = Math.hypot(px - x, pz - z);
    const isOpen =
      collider.raycast([x, y + 1, z], [(px - x) / way, 0, (pz - z) / way], way + 0.3) === Infinity;
    const floor = collider.raycast([px, y + 1, pz], [0, -1, 0], 1.3);
    return isOpen && Math.abs(floor - 1) < 0.2;
  });
}
