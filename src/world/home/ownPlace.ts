/**
 * Rooms, a yard or a deck of the player's own, with the pieces placed there and their uses: seats, beds,
 * chests and workbenches.
 */

import type { MutableVec3, Vec3 } from '../../core/units';
import type { ItemRecord } from '../../rules/items/item';
import { type FurnishedHouse, furnishingOf, type PlacedPiece } from '../../rules/property/furnishings';
import { IN_FURNITURE } from '../../scenes/foes/itemPiles';
import { seat } from '../../scenes/furniture';
import { extentOf, hangs, isOnFurniture, PlacedPieces, pictureOf } from '../../scenes/interior/placedPieces';
import { type Place, placedPoint, pointWithin } from '../../scenes/placing';
import type { BuildingSite, Scene } from '../../scenes/scene';
import { type Thing, Things, USE_REACH } from '../../scenes/things';
import { t } from '../../text/textManager';
import { itemName } from '../../ui/inventory/itemWords';
import { showPotionMaker } from '../../ui/trade/potionMaker';
import type { Fights } from '../fights/fights';
import type { Boat } from '../sailing/boat';
import type { WorldRuntime } from '../worldRuntime';
import type { Yard } from './yard';

export const pieceName = ({ key, item }: Pick<PlacedPiece, 'key' | 'item'>): string =>
  item ? itemName(item) : t(`decor.piece.${key}`);

type Post = Omit<Thing, 'kind' | 'name' | 'use'>;

const DOWN: Vec3 = [0, -1, 0];
/**
 * Metres below a piece in which there must be a floor, and metres above its foot at which the search begins.
 */
const [FLOOR_DISTANCE, START_ABOVE] = [12, 0.25];

/** What is special about a deck: it moves. */
export interface OwnDeck {
  readonly boat: Boat;
  /** Metres by which the waves lift her now. */
  rises(): number;
  show(pieces: readonly PlacedPiece[]): void;
  /** Keeps the boat still while the deck is furnished. */
  setStill(still: boolean): void;
}

/** The house, yard or deck that a place belongs to, and its frame in the scene. */
export interface OwnGround {
  readonly house: FurnishedHouse;
  readonly scene: Scene;
  readonly name: string;
  /** The building; null on a deck. */
  readonly site: BuildingSite | null;
  /** Null in rooms and on a deck. */
  readonly yard: Yard | null;
  readonly deck: OwnDeck | null;
  /** Prefix of the collider keys of the pieces. */
  readonly prefix: string;
  /** Current position and yaw of the frame that pieces are saved in. */
  frame(): Place;
}

export class OwnPlace {
  /** Null on a deck: the boat draws its own pieces. */
  readonly #pieces: PlacedPieces | null;
  #taken: (() => void)[] = [];
  /** The fights for which the chests were created. They are new each time the player enters the scene. */
  #shownFor: Fights['stage'] = null;
  /** Positions that move with the waves on a deck, and the height that was last applied. */
  #afloat: MutableVec3[] = [];
  #risen = 0;

  constructor(
    readonly ground: OwnGround,
    private readonly world: WorldRuntime,
    private readonly fights: Fights,
  ) {
    const toScene = (point: Vec3) => this.toScene(point);
    this.#pieces = ground.deck
      ? null
      : new PlacedPieces(ground.scene.stage, toScene, world.origin, ground.prefix);
  }

  get house(): FurnishedHouse {
    return this.ground.house;
  }

  toScene(point: Vec3): Vec3 {
    return placedPoint(point, this.ground.frame());
  }

  fromScene(point: Vec3): Vec3 {
    return pointWithin(point, this.ground.frame());
  }

  /** Collider key of a piece. */
  keyOf({ id }: PlacedPiece): string {
    return this.ground.prefix + id;
  }

  /** The piece with this collider key, or null. */
  pieceOf(key: string | null): PlacedPiece | null {
    return this.house.pieces.find((piece) => this.keyOf(piece) === key) ?? null;
  }

  /** What stands on a piece of furniture with this model, such as a vase on a table. */
  standingOn(furniture: Place, model: number | null | undefined): readonly PlacedPiece[] {
    if (!model) return [];
    const mesh = this.ground.scene.stage.art.data.mesh(model);
    return this.house.pieces.filter(
      (piece) => !hangs(piece) && isOnFurniture(mesh, pointWithin(piece.position, furniture)),
    );
  }

  /** Puts down on the floor what stands on a piece of furniture that is carried away. */
  clearTop(furniture: Place, model: number | null | undefined): void {
    for (const piece of this.standingOn(furniture, model)) {
      const [x, , z] = piece.position;
      piece.position = [x, furniture.position[1], z];
    }
  }

  /** False if the chests were created for an earlier visit: then call `show` again. */
  get isUpToDate(): boolean {
    return this.#shownFor === this.fights.stage;
  }

  /** Shows all pieces except those that are `lifted`. While the player is arranging pieces, none can be used. */
  show(lifted: readonly PlacedPiece[], arranging: boolean): void {
    this.#clear();
    this.#shownFor = this.fights.stage;
    const standing = this.house.pieces.filter((piece) => !lifted.includes(piece));
    this.#pieces?.show(standing);
    this.ground.deck?.show(standing);
    this.#risen = this.ground.deck?.rises() ?? 0;
    if (!arranging) for (const piece of standing) this.#addUse(piece);
  }

  draw(): void {
    this.#pieces?.draw();
    const { deck } = this.ground;
    if (!deck) return;
    const risen = deck.rises() - this.#risen;
    this.#risen += risen;
    for (const at of this.#afloat) at[1] += risen;
  }

  /** The space in which the player can look at a piece. */
  postOf(piece: PlacedPiece): Post {
    const { radius, height } = extentOf(this.ground.scene.stage.art, piece);
    const position: MutableVec3 = [...this.toScene(piece.position)];
    const isSprite = pictureOf(piece) !== null;
    // On a wall, a sprite's position is its middle.
    if (isSprite && hangs(piece)) position[1] -= height / 2;
    return { position, radius, height, solid: isSprite ? null : this.keyOf(piece), reach: USE_REACH };
  }

  /** The piece that the player looks at, also one that cannot be used. */
  lookedAt(eye: Vec3, look: Vec3, reach: number): PlacedPiece | null {
    const things = new Things();
    const pieces = new Map<Thing, PlacedPiece>();
    for (const piece of this.house.pieces) {
      const thing: Thing = { ...this.postOf(piece), kind: 'thing', name: () => null, use: () => {} };
      things.add(thing);
      pieces.set(thing, piece);
    }
    const aim = things.aimedAt(eye, look, reach, this.ground.scene.stage.collider);
    return (aim && pieces.get(aim.thing)) ?? null;
  }

  #addUse(piece: PlacedPiece): void {
    const { stage } = this.ground.scene;
    const gives = furnishingOf(piece.key)?.gives;
    if (!gives || gives.kind === 'light') return;
    const post = this.postOf(piece);
    const { position, solid } = post;
    if (gives.kind === 'storage') this.#addChest(piece, post);
    else if (gives.kind === 'seat') {
      const yaw = piece.yaw + this.ground.frame().yaw;
      this.#add({ ...seat(stage, position, yaw, gives.amount / 100), solid });
    } else this.#add({ ...post, ...(gives.kind === 'bed' ? this.#bed : this.#station(piece)) });
  }

  #add(thing: Thing): void {
    this.#taken.push(this.ground.scene.stage.things.add(thing));
    this.#afloat.push(thing.position);
  }

  #addChest(piece: PlacedPiece, post: Post): void {
    const piles = this.fights.stage?.piles;
    const wishes = {
      key: `home${piece.id}`,
      owner: IN_FURNITURE,
      label: pieceName(piece),
      unsaved: true,
      noStore: false,
    };
    const pile = piles?.seedPile(piece.holds, post.position, { ...post, ...wishes });
    if (!pile) return;
    this.#taken.push(() => piles?.removePile(pile));
    this.#afloat.push(pile.position);
  }

  readonly #bed: Pick<Thing, 'kind' | 'name' | 'use'> = {
    kind: 'bed',
    name: () => t('world.look.bed'),
    use: () => this.world.homes.lieDown(),
  };

  #station(piece: PlacedPiece): Pick<Thing, 'kind' | 'name' | 'use'> {
    const { world } = this;
    return {
      kind: 'thing',
      name: () => pieceName(piece),
      use: () => {
        if (!world.homes.workAt(piece.key)) showPotionMaker(world.player, world.crafts.gathered());
      },
    };
  }

  // --- Pieces that cannot be shown any more

  /** Whether the data folder and the active mods have a model or sprite for a piece. */
  #hasLook(piece: PlacedPiece): boolean {
    const { art } = this.ground.scene.stage;
    const model = furnishingOf(piece.key)?.model;
    const picture = pictureOf(piece);
    return model
      ? art.data.mesh(model).indices.length > 0
      : picture !== null && art.renderer.hasArchive(picture[0]);
  }

  /** Whether there is still a floor below a piece: the house may have changed since. */
  #hasPlace({ position, normal: [nx, , nz] }: PlacedPiece): boolean {
    const { scene, yard, deck } = this.ground;
    if (deck) return true;
    if (yard?.ownerOf(position) === 'others') return false;
    const [x, y, z] = this.toScene(position);
    // A ray may pass between two boards, so three are tried.
    return [0, 0.03, -0.05].some((aside) => {
      const from: Vec3 = [x + nx * START_ABOVE + aside, y + START_ABOVE, z + nz * START_ABOVE + aside * 0.7];
      return Number.isFinite(scene.stage.collider.raycast(from, DOWN, FLOOR_DISTANCE));
    });
  }

  /**
   * Returns the player's items that cannot be shown any more, and what was in such pieces. A piece of the
   * catalogue without a model stays until there is one again; one without a floor goes back to the joiner.
   */
  removeMissing(toJoiner: (key: string) => void): readonly ItemRecord[] {
    const { house } = this;
    const back: ItemRecord[] = [];
    house.pieces = house.pieces.filter((piece) => {
      const [isSeen, hasPlace] = [this.#hasLook(piece), this.#hasPlace(piece)];
      if (isSeen && hasPlace) return true;
      back.push(...piece.holds.splice(0));
      if (piece.item) back.push(piece.item);
      else if (hasPlace) return true;
      else toJoiner(piece.key);
      return false;
    });
    return back;
  }

  #clear(): void {
    for (const take of this.#taken.splice(0)) take();
    this.#afloat = [];
  }

  release(): void {
    this.#clear();
    this.#pieces?.release();
  }
}
