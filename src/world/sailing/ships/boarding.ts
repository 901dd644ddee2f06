/**
 * A boarding fight, one at a time: the player's crew boards another ship, or pirates board the player's. The
 * crew that loses enough fighters surrenders.
 */

import * as v from 'valibot';
import { FOE } from '../../../core/codes/foes';
import { figureArchive } from '../../../core/codes/people';
import { pick, type RandomSource } from '../../../core/random';
import { savedForm, section } from '../../../core/saveSection';
import { list, text, type Value } from '../../../core/schema';
import type { Vec3 } from '../../../core/units';
import { crewYieldShare } from '../../../life/sea/crew';
import type { ShipRecord } from '../../../life/sea/ships';
import type { Entity } from '../../../rules/entity';
import { giveRank } from '../../../rules/foes/captains';
import { createFoe } from '../../../rules/foes/createFoe';
import type { FightStage } from '../../../scenes/foes/fightStage';
import type { Foe } from '../../../scenes/foes/foe';
import { t } from '../../../text/textManager';
import { hudText } from '../../../ui/notify';
import type { Fights } from '../../fights/fights';
import type { Uses } from '../../uses';
import type { Boat } from '../boat';
import type { Fleet } from '../fleet';
import type { SeaShip } from './seaShip';
import type { ShipWorld } from './shipWorld';

/** `board`: on the other ship's deck. `defend`: on the player's. */
const FIGHT_KINDS = ['board', 'defend'] as const;
export type FightKind = (typeof FIGHT_KINDS)[number];

/** Sailors of a crew per fighter, and the most fighters on each side. */
const SAILORS_PER_FIGHTER = 3;
const [MAX_FOES, MAX_FRIENDS] = [7, 5];
/** Player level from which crews include the stronger careers and have a captain. */
const CAPTAIN_LEVEL = 4;
/** Careers by flag, the weaker ones first. */
const CREWS = {
  pirate: [FOE.Thief, FOE.Rogue, FOE.Barbarian, FOE.Warrior],
  merchant: [FOE.Acrobat, FOE.Rogue],
  navy: [FOE.Archer, FOE.Warrior, FOE.Knight],
} as const;
const FRIEND = FOE.Warrior;
/** Metres beyond the end of the deck at which the player counts as having fled. */
const FLEE_DISTANCE = 26;

/** The scene saves the fighters; this refers to them by key and to the boats by uid. */
const SAVED_FIGHT = v.object({
  kind: v.picklist(FIGHT_KINDS),
  ship: v.number(),
  own: v.number(),
  foes: list(text(40), MAX_FOES),
  friends: list(text(40), MAX_FRIENDS),
  captain: v.optional(text(40), ''),
});
type SavedFight = Value<typeof SAVED_FIGHT>;
const SAVED = savedForm('boarding', v.nullable(SAVED_FIGHT));

interface Fight {
  readonly kind: FightKind;
  readonly ship: SeaShip;
  readonly own: Boat;
  readonly foes: Foe[];
  readonly friends: Foe[];
  captain: Foe | null;
  /** True once all fighters are in place. */
  begun: boolean;
  /**
   * The save that this fight was restored from. It is written again if the game is saved before all fighters
   * are back.
   */
  readonly saved: SavedFight | null;
}

export interface BoardingStatus {
  readonly kind: FightKind;
  readonly name: string;
  /** Fighters down or surrendered, fighters in all, and the number down at which the others surrender. */
  readonly down: number;
  readonly total: number;
  readonly yieldAt: number;
  /** Null if they have no leader. */
  readonly captain: { readonly name: string; readonly isDown: boolean } | null;
}

const fightOf = (kind: FightKind, ship: SeaShip, own: Boat, saved: SavedFight | null = null): Fight => ({
  kind,
  ship,
  own,
  foes: [],
  friends: [],
  captain: null,
  begun: false,
  saved,
});

const deckOf = ({ kind, ship, own }: Pick<Fight, 'kind' | 'ship' | 'own'>): Boat =>
  kind === 'board' ? ship.boat : own;

export class Boarding {
  /** Called when the other ship has surrendered or the pirates are beaten off. */
  won: (ship: SeaShip, own: Boat, kind: FightKind) => void = () => {};
  #fight: Fight | null = null;
  /** A fight from a save, until both ships are in the scene. */
  #awaited: SavedFight | null = null;
  /** The scene that was already searched for fighters without a fight. */
  #seen: FightStage | null = null;
  readonly #undo: (() => void)[];

  constructor(
    private readonly world: Uses<'body' | 'control' | 'departing' | 'played' | 'player'>,
    private readonly fights: Fights,
    private readonly fleet: Fleet,
    private readonly ships: ShipWorld,
  ) {
    this.#undo = [world.played.on(() => this.#update()), world.departing.on(() => this.#end())];
  }

  get on(): boolean {
    return this.#fight !== null || this.#awaited !== null;
  }

  /** The deck that is fought on, and the one beside it. Null without a fight. */
  get decks(): { readonly fought: Boat; readonly beside: Boat } | null {
    const fight = this.#fight;
    if (!fight) return null;
    const { own, ship } = fight;
    return fight.kind === 'board' ? { fought: ship.boat, beside: own } : { fought: own, beside: ship.boat };
  }

  /** The state of the current fight; null if there is none or it has not begun. */
  boardingFightStatus(): BoardingStatus | null {
    const fight = this.#fight;
    if (!fight?.begun) return null;
    const { kind, ship, foes, captain } = fight;
    const [down, yieldAt] = [downAmong(fight), yieldsAt(fight)];
    const leader = captain?.entity.rank ? { name: ship.record.captain, isDown: isDown(captain) } : null;
    return { kind, name: ship.record.name, down, total: foes.length, yieldAt, captain: leader };
  }

  /** Stops both ships, puts the player on the deck that is fought for, and adds the fighters. */
  begin(kind: FightKind, ship: SeaShip, own: Boat): void {
    if (this.on) return;
    const fight = fightOf(kind, ship, own);
    const deck = deckOf(fight);
    const [first, ...others] = this.#placesOn(deck);
    if (!first) return;
    this.fleet.holdStill(ship.boat);
    this.fleet.holdStill(own);
    this.world.body.place(this.#above(deck, first));
    // Foes come from the far end.
    const [from, to] = [first, others.at(-1) ?? first].map((place) => this.fleet.deckPoint(deck, place));
    this.world.control.face(Math.atan2(to![0] - from![0], to![2] - from![2]));
    const { level } = this.world.player;
    const { random } = this.fights.stage!;
    const isFeared = level >= CAPTAIN_LEVEL;
    const crew = CREWS[ship.record.faction].slice(0, isFeared ? undefined : 2);
    const many = Math.ceil(ship.boat.crew / SAILORS_PER_FIGHTER) + 1;
    // Fewer fighters against players of a low level.
    const count = Math.max(1, Math.min(MAX_FOES, level + 1, many, Math.floor(others.length * 0.6)));
    const foes = Array.from({ length: count }, (_, number) =>
      number === 0 && isFeared
        ? captainOf(ship.record, level, random)
        : createFoe(pick(random, crew), level, random),
    );
    // One foe is left for the player.
    const friends = Math.min(
      MAX_FRIENDS,
      count - 1,
      Math.floor(own.crew / SAILORS_PER_FIGHTER),
      others.length - count,
    );
    void this.#addFighters(
      fight,
      // Foes stand farthest from the player, friends nearest.
      foes.map((entity, number) => ({ entity, at: others[others.length - 1 - number]! })),
      Array.from({ length: friends }, (_, number) => ({
        entity: createFoe(FRIEND, level, random),
        at: others[number]!,
      })),
    );
  }

  /** Standing places on a deck, nearest to the player first. */
  #placesOn(deck: Boat): readonly Vec3[] {
    const { pos } = this.world.body;
    const here = this.fleet.pointOn(deck, pos);
    const away = ([x, , z]: Vec3) => Math.hypot(x - here[0], z - here[2]);
    return [...this.fleet.deckOf(deck)].sort((a, b) => away(a) - away(b));
  }

  #above(deck: Boat, place: Vec3): Vec3 {
    const [x, y, z] = this.fleet.deckPoint(deck, place);
    return [x, y + 0.05, z];
  }

  async #addFighters(
    fight: Fight,
    foes: readonly { readonly entity: Entity; readonly at: Vec3 }[],
    friends: readonly { readonly entity: Entity; readonly at: Vec3 }[],
  ): Promise<void> {
    const { stage } = this.fights;
    if (!stage) return;
    this.#fight = fight;
    const sailor = figureArchive('sailorMan');
    try {
      await Promise.all([
        stage.prepare([...foes, ...friends].map(({ entity }) => entity.careerIndex)),
        stage.stage.art.showArchives([sailor]),
      ]);
    } catch (error) {
      console.warn('[sea] the boarding cannot begin:', error);
      // Otherwise both ships would be held still for good.
      if (this.#fight === fight) this.#end();
      return;
    }
    if (stage.life.over || this.#fight !== fight) return;
    const deck = deckOf(fight);
    for (const { entity, at } of foes) fight.foes.push(this.#addFighter(stage, deck, entity, at));
    fight.captain = fight.foes[0] ?? null;
    for (const { entity, at } of friends) {
      const friend = this.#addFighter(stage, deck, entity, at, sailor);
      friend.ai.ourSide = true;
      fight.friends.push(friend);
    }
    for (const foe of fight.foes) foe.ai.struckBy(stage.player, 0, stage);
    this.#join(stage, fight);
  }

  #join({ player }: FightStage, fight: Fight): void {
    for (const friend of fight.friends) friend.leader = player;
    fight.begun = true;
  }

  #addFighter(stage: FightStage, deck: Boat, entity: Entity, at: Vec3, archive?: number): Foe {
    const feet = this.#above(deck, at);
    const [x, , z] = stage.player.feet;
    const yaw = Math.atan2(x - feet[0], z - feet[2]);
    return stage.add(entity, { feet, yaw, owner: 'boarding', ...(archive === undefined ? {} : { archive }) });
  }

  // --- The fight

  #update(): void {
    if (this.#awaited) this.#resume(this.#awaited);
    const fight = this.#fight;
    if (!fight) this.#removeStragglers();
    if (!fight?.begun) return;
    const { ship, own, kind } = fight;
    const deck = deckOf(fight);
    const { pos } = this.world.body;
    const at = this.fleet.at(deck);
    if (Math.hypot(pos[0] - at[0], pos[2] - at[2]) > FLEE_DISTANCE + deck.hull.length / 2) {
      ship.mood = 'done';
      this.#end();
      return;
    }
    if (downAmong(fight) < yieldsAt(fight)) return;
    ship.boat.crew = Math.min(ship.boat.crew, Math.ceil(ship.boat.crew / 2));
    this.#end();
    hudText(t(kind === 'board' ? 'sea.fight.won' : 'sea.fight.beatenOff', { name: ship.record.name }));
    this.won(ship, own, kind);
  }

  /**
   * Removes living fighters of an earlier boarding that were restored without their fight; they would hang over the
   * water.
   */
  #removeStragglers(): void {
    const { stage } = this.fights;
    if (stage === this.#seen) return;
    this.#seen = stage;
    void this.fights.peopled.then(() => {
      if (this.on || !stage || stage.life.over) return;
      for (const foe of [...stage.foes]) if (foe.owner === 'boarding' && !foe.dead) stage.remove(foe);
    });
  }

  /** Ends the fight: removes the living fighters. The dead stay. */
  #end(): void {
    const fight = this.#fight;
    this.#fight = null;
    this.#awaited = null;
    if (!fight) return;
    const { stage } = this.fights;
    for (const foe of [...fight.foes, ...fight.friends]) {
      if (!foe.dead) stage?.remove(foe);
    }
    for (const deck of [fight.own, fight.ship.boat]) this.fleet.heldStill.delete(deck);
  }

  /** Another crew has taken the ship. */
  shipTakenByOthers(ship: SeaShip): void {
    if (this.#fight?.ship !== ship) return;
    this.#end();
    hudText(t('sea.fight.taken', { name: ship.record.name }));
  }

  // --- Saves

  readonly section = section(SAVED, {
    write: () => {
      const fight = this.#fight;
      if (!fight) return this.#awaited;
      const { own, ship, kind, foes, friends, captain, begun, saved } = fight;
      if (!begun && saved) return saved;
      return {
        kind,
        ship: ship.boat.uid,
        own: own.uid,
        foes: foes.map(({ key }) => key),
        friends: friends.map(({ key }) => key),
        captain: captain?.key ?? '',
      };
    },
    load: (saved) => {
      this.#end();
      this.#awaited = saved;
      if (!saved) return;
      // Waves must not move the decks before the fighters are restored.
      for (const uid of [saved.own, saved.ship]) {
        const deck = this.fleet.byUid(uid);
        if (deck) this.fleet.heldStill.add(deck);
      }
    },
  });

  /** Whether a fight from a save still waits for its ships. */
  get awaited(): boolean {
    return this.#awaited !== null;
  }

  #resume(saved: SavedFight): void {
    const { fleet, ships, fights } = this;
    const own = fleet.byUid(saved.own);
    const boat = fleet.byUid(saved.ship);
    const ship = boat && ships.shipOf(boat);
    // Gives up if a ship no longer exists or cannot be shown.
    if (!own || !ship || fleet.isMissing(own) || fleet.isMissing(ship.boat)) {
      this.#awaited = null;
      return;
    }
    const { stage } = fights;
    if (!fleet.isInScene(own) || !fleet.isInScene(ship.boat) || !stage) return;
    fleet.holdStill(own);
    fleet.holdStill(ship.boat);
    this.#awaited = null;
    const { kind } = saved;
    const fight = fightOf(kind, ship, own, saved);
    this.#fight = fight;
    // Fighters are restored relative to the decks, which must be solid by then.
    void fights.peopled.then(() => {
      if (stage.life.over || this.#fight !== fight) return;
      const found = (keys: readonly string[]): Foe[] => stage.foes.filter(({ key }) => keys.includes(key));
      fight.foes.push(...found(saved.foes));
      fight.friends.push(...found(saved.friends));
      fight.captain = fight.foes.find(({ key }) => key === saved.captain) ?? null;
      if (fight.foes.length > 0) this.#join(stage, fight);
      else {
        // The game was saved before the fighters were placed.
        this.#fight = null;
        this.begin(kind, ship, own);
      }
    });
  }

  end(): void {
    this.#end();
    for (const undo of this.#undo) undo();
  }
}

function captainOf({ captain, fights }: ShipRecord, level: number, random: RandomSource): Entity {
  const entity = giveRank(createFoe(FOE[fights], level, random), 'captain');
  return Object.assign(entity, { name: captain });
}

const isDown = ({ dead, yielded }: Foe): boolean => dead || yielded;
const downAmong = ({ foes }: Fight): number => foes.filter(isDown).length;

/** Number of fighters down at which the others surrender. Lower if the captain is down. */
function yieldsAt({ foes, captain }: Fight): number {
  const isLed = captain !== null && !isDown(captain);
  return Math.ceil(foes.length * crewYieldShare * (isLed ? 1 : 0.75));
}
