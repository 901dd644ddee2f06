/** Rooms, a yard or a deck of the player's own, with all that was placed there: it can be sat on, slept in, opened, worked at. */

import type { MutableVec3, Vec3 } from '../../core/units';
import type { ItemRecord } from '../../rules/items/item';
import { type FurnishedHouse, furnishingOf, type PlacedPiece } from '../../rules/property/furnishings';
import { IN_FURNITURE } from '../../scenes/foes/itemPiles';
import { seat } from '../../scenes/furniture';
import { extentOf, PlacedPieces, pictureOf } from '../../scenes/interior/placedPieces';
import { type Place, placedPoint, turned } from '../../scenes/placing';
import type { BuildingSite, Scene } from '../../scenes/scene';
import { type Thing, USE_REACH } from '../../scenes/things';
import { t } from '../../text/textManager';
import { itemName } from '../../ui/inventory/itemWords';
import { showPotionMaker } from '../../ui/trade/potionMaker';
import type { Fights } from '../fights/fights';
import type { Boat } from '../sailing/boat';
import type { WorldRuntime } from '../worldRuntime';
import type { Yard } from './yard';

export const pieceName = ({ key, item }: Pick<PlacedPiece, 'key' | 'item'>): string =>
  item ? itemName(item) : t(`decor.piece.${key}`);

const DOWN: Vec3 = [0, -1, 0];
/** Metres under a piece in which there is a floor; a piece is looked for from a little above its foot. */
const [DEEPEST, ABOVE] = [12, 0.25];

/** A deck moves under what stands on it. */
export interface OwnDeck {
  readonly boat: Boat;
  /** Metres that the sea lifts her now. */
  rises(): number;
  show(pieces: readonly PlacedPiece[]): void;
  /** Keeps her still, or gives her back to the sea. */
  steady(still: boolean): void;
}

/** What a place belongs to, and how it lies in the scene. */
export interface OwnGround {
  readonly house: FurnishedHouse;
  readonly scene: Scene;
  readonly name: string;
  /** The house and the way into it; null on a deck. */
  readonly site: BuildingSite | null;
  /** Null within the walls, and on a deck. */
  readonly yard: Yard | null;
  readonly deck: OwnDeck | null;
  /** Begins the keys by which rays know the pieces. */
  readonly prefix: string;
  /** Where the scene now has the frame that saved places are counted in. */
  frame(): Place;
}

export class OwnPlace {
  /** Null on a deck, which shows what it carries by itself. */
  readonly #pieces: PlacedPieces | null;
  #taken: (() => void)[] = [];
  /** Chests are kept with the fights of a scene, which begin anew whenever one comes back to it. */
  #among: Fights['stage'] = null;
  /** Where things are that rise and fall with a deck, and how high it was when they last did. */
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

  fromScene([x, y, z]: Vec3): Vec3 {
    const { position, yaw } = this.ground.frame();
    return turned([x - position[0], y - position[1], z - position[2]], -yaw);
  }

  /** The key by which a ray knows a piece. */
  keyOf({ id }: PlacedPiece): string {
    return this.ground.prefix + id;
  }

  /** The piece that a ray has met; null for anything else. */
  pieceOf(key: string | null): PlacedPiece | null {
    return this.house.pieces.find((piece) => this.keyOf(piece) === key) ?? null;
  }

  /** False once its chests belong to a visit that is over. */
  get isUpToDate(): boolean {
    return this.#among === this.fights.stage;
  }

  /** Shows all but the piece in hand; while pieces are moved about, none of them is good for anything else. */
  show(lifted: PlacedPiece | null, arranging: boolean): void {
    this.#clear();
    this.#among = this.fights.stage;
    const standing = this.house.pieces.filter((piece) => piece !== lifted);
    this.#pieces?.show(standing);
    this.ground.deck?.show(standing);
    this.#risen = this.ground.deck?.rises() ?? 0;
    if (!arranging) for (const piece of standing) this.#makeUseful(piece);
  }

  draw(): void {
    this.#pieces?.draw();
    const { deck } = this.ground;
    if (!deck) return;
    const risen = deck.rises() - this.#risen;
    this.#risen += risen;
    for (const at of this.#afloat) at[1] += risen;
  }

  #makeUseful(piece: PlacedPiece): void {
    const { stage } = this.ground.scene;
    const gives = furnishingOf(piece.key)?.gives;
    if (!gives || gives.kind === 'light') return;
    const position: MutableVec3 = [...this.toScene(piece.position)];
    const { radius, height } = extentOf(stage.art, piece);
    const solid = pictureOf(piece) === null ? this.keyOf(piece) : null;
    const post = { position, radius, height, solid, reach: USE_REACH };
    if (gives.kind === 'storage') this.#openTo(piece, post);
    else if (gives.kind === 'seat') {
      const yaw = piece.yaw + this.ground.frame().yaw;
      this.#add({ ...seat(stage, position, yaw, gives.amount / 100), solid });
    } else this.#add({ ...post, ...(gives.kind === 'bed' ? this.#bed : this.#station(piece)) });
  }

  #add(thing: Thing): void {
    this.#taken.push(this.ground.scene.stage.things.add(thing));
    this.#afloat.push(thing.position);
  }

  #openTo(piece: PlacedPiece, post: Omit<Thing, 'kind' | 'name' | 'use'>): void {
    const piles = this.fights.stage?.piles;
    const wishes = { key: `home${piece.id}`, owner: IN_FURNITURE, label: pieceName(piece), unsaved: true };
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
        if (!world.homes.workAt(piece.key)) showPotionMaker(world.player);
      },
    };
  }

  // --- What does not stand any more

  /** Whether the data folder and the mods of today have a look for a piece. */
  #isSeen(piece: PlacedPiece): boolean {
    const { art } = this.ground.scene.stage;
    const model = furnishingOf(piece.key)?.model;
    const picture = pictureOf(piece);
    return model
      ? art.data.mesh(model).indices.length > 0
      : picture !== null && art.renderer.hasArchive(picture[0]);
  }

  /** Whether there still is a floor under it: the house may have been built anew since. */
  #hasPlace({ position, normal: [nx, , nz] }: PlacedPiece): boolean {
    const { scene, yard, deck } = this.ground;
    if (deck) return true;
    if (yard?.belongsTo(position) === 'others') return false;
    const [x, y, z] = this.toScene(position);
    // A ray may slip through where two boards meet: the next one does not.
    return [0, 0.03, -0.05].some((aside) => {
      const from: Vec3 = [x + nx * ABOVE + aside, y + ABOVE, z + nz * ABOVE + aside * 0.7];
      return Number.isFinite(scene.stage.collider.raycast(from, DOWN, DEEPEST));
    });
  }

  /**
   * Answers the player's own things that stand nowhere now. Of the catalogue, a piece without a look keeps its place until
   * it has one again, and a piece without a place goes to the joiner.
   */
  takeVanished(toJoiner: (key: string) => void): readonly ItemRecord[] {
    const { house } = this;
    const back: ItemRecord[] = [];
    house.pieces = house.pieces.filter((piece) => {
      const [isSeen, hasPlace] = [this.#isSeen(piece), this.#hasPlace(piece)];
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
