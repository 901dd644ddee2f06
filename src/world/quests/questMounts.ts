/** The people, things and foes of running quests, put up in the scene that the player is in. */

import type { Marker } from '../../assets/records';
import { genderOfLook, WALKERS } from '../../core/codes/people';
import { LOOT_ARCHIVE, WALKERS_ARCHIVE } from '../../core/codes/textures';
import { seededRandom } from '../../core/random';
import type { MutableVec3, Vec3 } from '../../core/units';
import type { QuestEngine } from '../../quests/machine/engine';
import type { Quest } from '../../quests/machine/quest';
import type { FoeResource, ItemResource, PersonResource } from '../../quests/machine/resources';
import type { FoeOrders, QuestRef, QuestSite } from '../../quests/questHost';
import { createFoe } from '../../rules/foes/createFoe';
import { applySpell } from '../../rules/magic/cast';
import { spellOf } from '../../rules/magic/spells';
import type { Foe } from '../../scenes/foes/foe';
import { HEAP_RECORD } from '../../scenes/foes/itemPiles';
import { QUEST_FOE } from '../../scenes/foes/savedFoes';
import type { InnerScene } from '../../scenes/innerScene';
import type { Creature } from '../../scenes/people/creatures';
import type { StandingPerson } from '../../scenes/people/standingPeople';
import type { Found } from '../../scenes/stagedGroup';
import { USE_REACH } from '../../scenes/things';
import type { Fights } from '../fights';
import type { WorldRuntime } from '../worldRuntime';

/** Metres from the way in, for places without a spot of their own for quests. */
const FROM_THE_DOOR = 2.5;
const [SPAWN_NEAR, SPAWN_FAR] = [7, 14];

export const foeKey = ({ uid, symbol }: QuestRef, number: number): string =>
  `${QUEST_FOE}${uid}:${symbol}:${number}`;

/** The quest that a foe belongs to, by its key. */
export function questOfFoe(key: string): QuestRef | null {
  if (!key.startsWith(QUEST_FOE)) return null;
  const [uid = '', symbol = ''] = key.slice(QUEST_FOE.length).split(':');
  return { uid: Number(uid), symbol };
}

export function isSiteOf(scene: InnerScene, site: QuestSite): boolean {
  if (scene.location.mapTableData.mapId !== site.mapId) return false;
  return scene.mode === 'dungeon' ? site.siteType === 'Dungeon' : scene.site?.key === site.buildingKey;
}

export class QuestMounts {
  /** Which of a quest's people somebody on stage is. */
  readonly people = new WeakMap<StandingPerson, PersonResource>();
  readonly #up = new Map<string, () => void>();
  /** How many of its quest's spells a foe has on it. */
  readonly #spells = new WeakMap<Foe, number>();
  #made = 0;

  constructor(
    private readonly world: WorldRuntime,
    private readonly fights: Fights,
    private readonly engine: QuestEngine,
  ) {}

  clear(): void {
    for (const takeDown of this.#up.values()) takeDown();
    this.#up.clear();
  }

  /** Puts up what belongs here now, and takes down what no longer does. */
  mount(): void {
    const { inner } = this.world.controller;
    const wanted = new Map<string, () => () => void>();
    if (inner) for (const quest of this.engine.quests.values()) this.#collect(quest, inner, wanted);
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
    const key = (symbol: string, place: string | null) => `${quest.uid}:${symbol}:${place}`;
    for (const resource of quest.resources.values()) {
      const { symbol } = resource;
      if (resource.kind === 'Person' && !resource.hidden && !resource.destroyed) {
        const atHome = resource.at === 'home' && resource.home !== null && isSiteOf(scene, resource.home);
        if (!atHome && !isHere(resource.at)) continue;
        wanted.set(key(symbol, resource.at), () => this.#person(scene, resource));
      } else if (resource.kind === 'Item') {
        const place = resource.at?.startsWith('place ') ? resource.at.slice('place '.length) : null;
        if (!isHere(place)) continue;
        wanted.set(key(symbol, place), () => this.#item(scene, resource, quest.ref(symbol)));
      } else if (resource.kind === 'Foe' && (resource.waiting ?? 0) > 0 && isHere(resource.at)) {
        wanted.set(key(symbol, resource.at), () => this.#foes(scene, resource, quest));
      }
    }
  }

  /** The spot of this number, or the next one that nobody stands on. */
  #spot(
    scene: InnerScene,
    marker: number,
    kind: 'quest' | 'questItem' = 'quest',
  ): { readonly position: Vec3; readonly yaw: number } {
    const markers: Found<Marker>[] = [...scene.markers()];
    const own = markers.filter(({ what }) => what.kind === kind);
    const spots = own.length > 0 ? own : markers.filter(({ what }) => what.kind === 'quest');
    const numbered = spots.find(({ what }) => what.value === marker) ?? spots[marker];
    const isFree = ({ position }: Found<Marker>) => {
      for (const thing of scene.stage.things) {
        if (Math.hypot(thing.position[0] - position[0], thing.position[2] - position[2]) < 0.7) return false;
      }
      return true;
    };
    const spot = (marker >= 0 && numbered) || spots.find(isFree) || spots[0];
    if (spot) return spot;
    const { position, yaw } = scene.arrival(0);
    const [x, y, z] = position;
    return {
      position: [x + Math.sin(yaw) * FROM_THE_DOOR, y, z + Math.cos(yaw) * FROM_THE_DOOR],
      yaw: yaw + Math.PI,
    };
  }

  #person(scene: InnerScene, person: PersonResource): () => void {
    const { stage } = scene;
    const { position, yaw } = this.#spot(scene, person.marker);
    const feet: MutableVec3 = [...position];
    const nameSeed = [...person.npc].reduce((seed, letter) => (seed * 31 + letter.charCodeAt(0)) & 0x7fff, 7);
    const looks = WALKERS.flatMap((look, at) => (genderOfLook(look) === person.sex ? [at] : []));
    const archive = WALKERS_ARCHIVE + (looks[nameSeed % looks.length] ?? 0);
    const somebody: StandingPerson = {
      flat: { archive, record: 0, position: [0, 0, 0] },
      factionId: person.faction,
      nameSeed,
      position: feet,
      yaw,
      scene,
    };
    this.people.set(somebody, person);
    const takeThing = stage.things.add({
      kind: 'person',
      position: [...position],
      radius: 0.4,
      height: 1.8,
      solid: null,
      reach: USE_REACH,
      name: () => this.world.personName(somebody),
      use: () => this.world.talkTo(somebody),
    });
    let gone = false;
    let creature: Creature | null = null;
    void stage.art.showArchives([archive]).then(() => {
      if (gone) return;
      const figure = stage.art.renderer.createFigure(archive);
      creature = { kind: 'walker', feet, yaw, radius: 0.3, height: 1.8, figure, entity: null, dead: false };
      stage.creatures.add(creature);
    });
    return () => {
      gone = true;
      takeThing();
      if (!creature) return;
      stage.creatures.remove(creature);
      if (creature.figure) stage.art.renderer.releaseFigure(creature.figure);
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
      const aside = number * 2.4;
      const away = number === 0 ? 0 : 1.2;
      return {
        at: [position[0] + Math.sin(aside) * away, position[1], position[2] + Math.cos(aside) * away],
        yaw,
      };
    });
    // The fallen lie where they fell.
    return () => {
      for (const one of group) if (!one.dead) this.fights.stage?.remove(one);
    };
  }

  /** Foes near the player; false when there is no free ground. */
  spawn(orders: FoeOrders, count: number): boolean {
    const { body, controller } = this.world;
    const { collider } = controller.scene.stage;
    const [x, y, z] = body.pos;
    const begin = Math.random() * Math.PI * 2;
    for (let turn = 0; turn < 24; turn++) {
      const angle = begin + turn * 2.4;
      const away = SPAWN_NEAR + ((SPAWN_FAR - SPAWN_NEAR) * (turn % 6)) / 5;
      const [dx, dz] = [Math.sin(angle), Math.cos(angle)];
      const ground = collider.groundHeight(x + dx * away, z + dz * away);
      const isOpen = collider.raycast([x, y + 1, z], [dx, 0, dz], away) === Infinity;
      if (!isOpen || !(Math.abs(ground - y) < 2.5)) continue;
      this.#bring(orders, count, (number) => ({
        at: [x + dx * away + (number % 3), ground, z + dz * away + Math.floor(number / 3)],
        yaw: angle + Math.PI,
      }));
      return true;
    }
    return false;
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
    void stage.prepare([kind]).then(() => {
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
  command(foe: Foe, { restrained, spells }: FoeOrders): void {
    foe.yielded = restrained;
    const known = this.#spells.get(foe) ?? 0;
    this.#spells.set(foe, spells.length);
    for (const id of spells.slice(known)) {
      const spell = spellOf(id);
      if (spell) applySpell(foe.entity, foe.entity, spell);
    }
  }

  /** The first of a kind carries what its quest gave it. */
  #equip(loot: unknown[], { uid, symbol }: QuestRef): void {
    const quest = this.engine.getQuest(uid);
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

  foesOf({ uid, symbol }: QuestRef) {
    const start = `${QUEST_FOE}${uid}:${symbol}:`;
    return (this.fights.stage?.foes ?? []).filter(({ key }) => key.startsWith(start));
  }
}
