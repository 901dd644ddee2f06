/** Card tables in taverns. The people near a table play while they have gold. */

import * as v from 'valibot';
import { flatDistance } from '../../core/maths/points';
import { savedForm, section } from '../../core/saveSection';
import type { Vec3 } from '../../core/units';
import { BLINDS, BUY_IN, CardTable } from '../../rules/cards/cardTable';
import { CardCollection, SAVED_COLLECTION } from '../../rules/cards/nimbrel/collection';
import { deckOfPerson } from '../../rules/cards/nimbrel/regular';
import { Purses, SAVED_PURSES } from '../../rules/cards/purses';
import { cardPlayerOf } from '../../rules/cards/regulars';
import { restingPlace } from '../../scenes/foes/itemPiles';
import { FLOOR_HEIGHT_M } from '../../scenes/furniture';
import type { StandingPerson } from '../../scenes/scene';
import { type CardsHost, type Seating, showCardTable } from '../../ui/cards/cardTableWindow';
import { hudText } from '../../ui/notify';
import { handsRefusal } from '../character/refusals';
import type { WorldRuntime } from '../worldRuntime';
import { GambitTables } from './gambitTable';
import type { TownTalk } from './townTalk';

/** Metres within which people on the same floor join a game, and the most who do. */
const JOIN_DISTANCE = 4.5;
const MAX_OTHERS = 4;
/** Metres from the middle of a table to its chairs. */
const CHAIR_DISTANCE = 1.4;
/** Metres from the middle of a table to a player who stands there, and from them to others. */
const [STANDING_DISTANCE, ELBOW_ROOM] = [1.3, 0.5];
/** Only people who are not at work play. */
const PLAYS: readonly string[] = ['guest', 'elder', 'hand', 'guildsman'];

/**
 * The entries of the purses lie side by side with the collection. A save without a collection
 * loads as the one that an empty object parses to.
 */
const SAVED = savedForm('cardTables', {
  ...SAVED_PURSES.entries,
  collection: v.optional(SAVED_COLLECTION, () => v.parse(SAVED_COLLECTION, {})),
});

/**
 * Answers the request to play at a table: it picks the company, seats the player and hands the
 * card window a host whose callbacks read the purses and the player's gold at the moment they are
 * called. Purses and collection live as long as this object and are saved together in one section,
 * while the army game is left to GambitTables.
 */
export class CardTables {
  readonly #purses = new Purses();
  readonly collection = new CardCollection();
  readonly gambit: GambitTables;

  constructor(
    private readonly world: WorldRuntime,
    private readonly talk: TownTalk,
  ) {
    this.gambit = new GambitTables(world);
    world.boards.playCards.answer('cardTables', (table) => {
      // A player whose hands are not free gets only the message. This comes first, so that nobody
      // is moved to a table without a game.
      const refusal = handsRefusal(world.player);
      if (refusal) hudText(refusal);
      else showCardTable(this.#host(table, this.#companyAt(table)), this.#sitDown(table));
    });
  }

  /**
   * Nearest first, so the cut to four drops the people farthest away. Height is compared apart
   * from the flat distance, since somebody on the floor above can be right over the table. A
   * person without a known job counts as a guest.
   */
  #companyAt([x, y, z]: Vec3): StandingPerson[] {
    const away = ({ position }: StandingPerson) => Math.hypot(position[0] - x, position[2] - z);
    // Without an interior there is nobody to play with, and the list is empty.
    return [...(this.world.controller.inner?.people ?? [])]
      .filter(
        (person) =>
          person.factionId === 0 &&
          !person.wake &&
          Math.abs(person.position[1] - y) < FLOOR_HEIGHT_M &&
          PLAYS.includes(person.who?.job ?? 'guest') &&
          away(person) < JOIN_DISTANCE,
      )
      .sort((a, b) => away(a) - away(b))
      .slice(0, MAX_OTHERS);
  }

  /** Seats the player at the table if a chair is free. Returns the function that lets them get up. */
  #sitDown(table: Vec3): () => void {
    // Chairs are tried from the one nearest to the player. Using a chair may fail, so the pose is
    // read again before each try, and the loop does nothing more once the player sits.
    const { control, controller, body } = this.world;
    const { sitter } = control;
    const chairs = [...(controller.inner?.stage.things ?? [])]
      .filter(({ kind, position }) => kind === 'seat' && flatDistance(position, table) < CHAIR_DISTANCE)
      .sort((a, b) => flatDistance(a.position, body.pos) - flatDistance(b.position, body.pos));
    // Must be read before a chair is used. A player who already sat keeps their seat after the
    // game; only one who was standing gets up.
    const wasUp = sitter.seatPose() === null;
    for (const chair of chairs) if (!sitter.seatPose()) chair.use();
    if (!sitter.seatPose()) return this.#stepBeside(table);
    return () => wasUp && sitter.standUp();
  }

  /**
   * All chairs are taken: the player stands beside the table. Returns the function that takes them back,
   * because people and walls could block the way.
   */
  #stepBeside(table: Vec3): () => void {
    // Tries 16 places on a circle, 22.5 degrees apart. Turn 0 lies 1.3 m along z from the table,
    // and turn 4, at 90 degrees, lies 1.3 m along x.
    const { control, controller, body } = this.world;
    const { collider, creatures } = controller.scene.stage;
    const places = Array.from({ length: 16 }, (_, turn): Vec3 => {
      const yaw = (turn * Math.PI) / 8;
      const [x, y, z] = table;
      return restingPlace(collider, [
        x + Math.sin(yaw) * STANDING_DISTANCE,
        y + 0.3,
        z + Math.cos(yaw) * STANDING_DISTANCE,
      ]);
    });
    // A place that came to rest as high as the table's mark is on top of something, not on the
    // floor. Of the others, those without room for the body or within half a metre of a creature
    // are dropped, and the nearest to the player wins.
    const free = places
      .filter(([x, y, z]) => y < table[1] && body.hasRoom([x, y + 0.45, z], 1))
      .filter((place) => !creatures.all.some(({ feet }) => flatDistance(feet, place) < ELBOW_ROOM))
      .sort((a, b) => flatDistance(a, body.pos) - flatDistance(b, body.pos));
    const [beside] = free;
    // Without a free place the player plays from where they are, so there is nothing to take back.
    if (!beside) return () => {};
    // A copy, so that the way back does not depend on what later happens to the body's own array.
    const from: Vec3 = [...body.pos];
    const { yaw, pitch } = control.camera;
    body.place([...beside]);
    // The arguments are x and then z, which matches the sine and cosine used for the circle: the
    // yaw points from the player to the table.
    control.face(Math.atan2(table[0] - beside[0], table[2] - beside[2]));
    return () => {
      // A player who is already half a metre or more from the place has moved on and must not be
      // pulled back.
      if (flatDistance(body.pos, beside) >= ELBOW_ROOM) return;
      body.place([...from]);
      // Towards the table again.
      control.face(yaw);
      control.camera.pitch = pitch;
    };
  }

  #host(table: Vec3, others: readonly StandingPerson[]): CardsHost {
    const { world } = this;
    // In the shared world, regulars do not play for gold: the service keeps the accounts.
    const forGold = !world.sharesLand;
    const nameOf = (person: StandingPerson) => world.personName(person);
    // With gold at stake, only those whose purse covers the smallest buy-in for this blind will
    // play. Without gold, everybody does.
    const willing = (bigBlind: number) =>
      others.filter((person) => !forGold || this.#purseOf(person) >= bigBlind * BUY_IN.least);
    const { playCards } = world.others;
    const company = others.map((person) => ({
      ...this.talk.whoIs(person),
      name: nameOf(person),
      ...cardPlayerOf(person.nameSeed),
      deck: deckOfPerson(person.nameSeed),
      hasPaidCard: () => this.#purses.hasPaidCard(person.nameSeed, world.clock.ownMinutes),
      payCard: () => this.#purses.payCard(person.nameSeed, world.clock.ownMinutes),
      purse: () => (forGold ? this.#purseOf(person) : 0),
      // The amount is seen from the player's side: 10 gives the player 10 and passes -10 to this
      // person's purse.
      settle: (gold: number) => {
        world.player.gold += gold;
        this.#purses.change(person.nameSeed, world.clock.ownMinutes, -gold);
      },
    }));
    // Gold, offers and players are functions, because they change between games while the window
    // stays open.
    return {
      withOthers: playCards && ((game) => playCards(table, game)),
      playersAt: (game) => world.others.playersAt(table, game),
      playersHere: () => world.others.playersHere(),
      // The board is kept under the table's position, so a new game here takes the place of the
      // one before.
      gambit: () => this.gambit.open(table, company, forGold),
      you: world.player.name,
      collection: this.collection,
      forGold,
      company,
      gold: () => world.player.gold,
      // Without gold there is a single offer, the first blind, with no minimum and no cost.
      // Otherwise the cost is the usual buy-in, or all the player's gold if they have less.
      offers: () =>
        (forGold ? BLINDS : BLINDS.slice(0, 1)).map((bigBlind) => ({
          bigBlind,
          with: willing(bigBlind).map(nameOf),
          least: forGold ? bigBlind * BUY_IN.least : 0,
          cost: forGold ? Math.min(world.player.gold, bigBlind * BUY_IN.usual) : 0,
        })),
      // The willing are worked out again here, since purses may have changed since the offers were
      // made.
      sit: (bigBlind) => this.#sit(willing(bigBlind), bigBlind, forGold),
    };
  }

  #purseOf = ({ nameSeed }: StandingPerson): number => this.#purses.of(nameSeed, this.world.clock.ownMinutes);

  /**
   * The player comes first and the others follow in order. The settlement relies on that order, so
   * both lists must be built from the same array.
   */
  #sit(others: readonly StandingPerson[], bigBlind: number, forGold: boolean): Seating {
    const { player, clock } = this.world;
    const usual = bigBlind * BUY_IN.usual;
    const players = [
      { name: player.name, regular: null, stack: forGold ? Math.min(player.gold, usual) : usual, said: null },
      ...others.map((person) => ({
        name: this.world.personName(person),
        regular: cardPlayerOf(person.nameSeed),
        stack: forGold ? Math.min(this.#purseOf(person), bigBlind * BUY_IN.most) : usual,
        said: null,
      })),
    ];
    // The numbers are net results, because no gold is taken when the stacks are set. With [-30,
    // 20, 10] the player loses 30, the first of the others gains 20 and the second 10. Without
    // gold at stake nothing changes hands.
    const settle = ([own = 0, ...gains]: readonly number[]) => {
      if (!forGold) return;
      player.gold += own;
      for (const [at, person] of others.entries())
        this.#purses.change(person.nameSeed, clock.ownMinutes, gains[at] ?? 0);
    };
    return {
      table: new CardTable(players, bigBlind, Math.random, settle),
      faces: others.map((person) => this.talk.whoIs(person)),
    };
  }

  /**
   * Writing and loading mirror the saved form: the collection has its own key, and whatever else
   * is there belongs to the purses.
   */
  readonly section = section(SAVED, {
    write: () => {
      const { cards, deck } = this.collection;
      return { ...this.#purses.write(), collection: { cards, deck } };
    },
    load: ({ collection, ...purses }) => {
      this.#purses.load(purses);
      this.collection.load(collection);
    },
  });

  /**
   * Clears the boards and removes the listeners that GambitTables set up on drawing and on
   * leaving.
   */
  end(): void {
    this.gambit.end();
  }
}
