/** Rooms or a yard of the player's own, with all that was placed there: it can be sat on, slept in, opened, worked at. */

import type { MutableVec3, Vec3 } from '../../core/units';
import type { ItemRecord } from '../../rules/items/item';
import { type FurnishedHouse, furnishingOf, type PlacedPiece } from '../../rules/property/furnishings';
import { seat } from '../../scenes/furniture';
import { extentOf, PlacedPieces, pictureOf } from '../../scenes/interior/placedPieces';
import type { BuildingSite, Scene } from '../../scenes/scene';
import { type Thing, USE_REACH } from '../../scenes/things';
import { t } from '../../text/textManager';
import { itemName } from '../../ui/inventory/itemWords';
import { showPotionMaker } from '../../ui/trade/potionMaker';
import type { Fights } from '../fights/fights';
import type { WorldRuntime } from '../worldRuntime';
import type { Yard } from './yard';

export const pieceName = ({ key, item }: Pick<PlacedPiece, 'key' | 'item'>): string =>
  item ? itemName(item) : t(`decor.piece.${key}`);

const DOWN: Vec3 = [0, -1, 0];
/** Metres under a piece in which there is a floor; a piece is looked for from a little above its foot. */
const [DEEPEST, ABOVE] = [12, 0.25];

/** The house and the way into it that a place belongs to. */
export interface OwnGround {
  readonly house: FurnishedHouse;
  readonly scene: Scene;
  readonly site: BuildingSite;
  /** Null within the walls. */
  readonly yard: Yard | null;
  /** The point that saved places are counted from, where the scene has it now. */
  corner(): Vec3;
}

export class OwnPlace {
  readonly #pieces: PlacedPieces;
  #taken: (() => void)[] = [];
  /** Chests are kept with the fights of a scene, which begin anew whenever one comes back to it. */
  #among: Fights['stage'] = null;

  constructor(
    readonly ground: OwnGround,
    private readonly world: WorldRuntime,
    private readonly fights: Fights,
  ) {
    this.#pieces = new PlacedPieces(ground.scene.stage, (point) => this.toScene(point), world.origin);
  }

  get house(): FurnishedHouse {
    return this.ground.house;
  }

  toScene([x, y, z]: Vec3): Vec3 {
    const [ox, oy, oz] = this.ground.corner();
    return [x + ox, y + oy, z + oz];
  }

  fromScene([x, y, z]: Vec3): Vec3 {
    const [ox, oy, oz] = this.ground.corner();
    return [x - ox, y - oy, z - oz];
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
    this.#pieces.show(standing);
    if (!arranging) for (const piece of standing) this.#makeUseful(piece);
  }

  draw(): void {
    this.#pieces.draw();
  }

  #makeUseful(piece: PlacedPiece): void {
    const { stage } = this.ground.scene;
    const gives = furnishingOf(piece.key)?.gives;
    if (!gives || gives.kind === 'light') return;
    const position: MutableVec3 = [...this.toScene(piece.position)];
    const { radius, height } = extentOf(stage.art, piece);
    const solid = pictureOf(piece) === null ? PlacedPieces.keyOf(piece) : null;
    const post = { position, radius, height, solid, reach: USE_REACH };
    if (gives.kind === 'storage') this.#openTo(piece, post);
    else if (gives.kind === 'seat')
      this.#taken.push(stage.things.add({ ...seat(stage, position, piece.yaw, gives.amount / 100), solid }));
    else
      this.#taken.push(
        stage.things.add({ ...post, ...(gives.kind === 'bed' ? this.#bed : this.#station(piece)) }),
      );
  }

  #openTo(piece: PlacedPiece, post: Omit<Thing, 'kind' | 'name' | 'use'>): void {
    const piles = this.fights.stage?.piles;
    const wishes = { key: `home${piece.id}`, owner: 'home', label: pieceName(piece), unsaved: true };
    const pile = piles?.seedPile(piece.holds, post.position, { ...post, ...wishes });
    if (pile) this.#taken.push(() => piles?.removePile(pile));
  }

  readonly #bed: Pick<Thing, 'kind' | 'name' | 'use'> = {
    kind: 'bed',
    name: () => t('world.look.bed'),
    use: () => this.world.hooks.lieDown(),
  };

  #station(piece: PlacedPiece): Pick<Thing, 'kind' | 'name' | 'use'> {
    const { world } = this;
    return {
      kind: 'thing',
      name: () => pieceName(piece),
      use: () => {
        if (!world.hooks.workAtPiece(piece.key)) showPotionMaker(world.player);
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
      : picture !== null && art.renderer.knows(picture[0]);
  }

  /** Whether there still is a floor under it: the house may have been built anew since. */
  #hasPlace({ position, normal: [nx, , nz] }: PlacedPiece): boolean {
    const { scene, yard } = this.ground;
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
  }

  release(): void {
    this.#clear();
    this.#pieces.release();
  }
}
