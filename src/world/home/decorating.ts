/**
 * A piece in one's hands: it shows where it would stand, is turned, set down or put back. Without one in hand, whatever
 * was placed before can be taken up again.
 */

import type { MutableVec3, Vec3 } from '../../core/units';
import type { ColliderQueries } from '../../physics/collider';
import type { BillboardBatch } from '../../render/types';
import type { ItemRecord } from '../../rules/items/item';
import { takeFromList } from '../../rules/items/stacks';
import { furnishingOf, nextPieceId, type PlacedPiece } from '../../rules/property/furnishings';
import { goesOn, isInTheWay, surfaceOf } from '../../rules/property/placement';
import { extentOf, pictureOf, preparePieces } from '../../scenes/interior/placedPieces';
import { placeMatrix, turned } from '../../scenes/placing';
import { USE_REACH } from '../../scenes/things';
import { input } from '../../systems/input/input';
import { t } from '../../text/textManager';
import { decorKeys } from '../../ui/home/decorBar';
import { KeyBar } from '../../ui/hud/keyBar';
import type { WorldRuntime } from '../worldRuntime';
import type { Furnishing } from './furnishing';
import { type OwnDeck, type OwnGround, type OwnPlace, pieceName } from './ownPlace';

const REACH = 6;
/** Metres ahead at which a piece is held that points at nothing. */
const STEP = 2.5;
const DOWN: Vec3 = [0, -1, 0];
/** Radians for a notch of the wheel, and a second of a key; with Shift a sixth of it. */
const NOTCH = Math.PI / 12;
const TURN = 1.8;
const FINE = 1 / 6;
const RAISE = 0.6;
const HIGHEST = 2.5;
/** Metres of a picture in hand. */
const SHOWN = 0.7;
const WRONG: Vec3 = [1, 0.45, 0.4];

/**
 * Where the piece in hand comes from. It belongs there until it is set down, so nothing is lost by a save, a loaded game
 * or a house that one leaves with full hands.
 */
type Source =
  | { readonly kind: 'stock' }
  | { readonly kind: 'pack'; readonly item: ItemRecord }
  | { readonly kind: 'room'; readonly piece: PlacedPiece };

interface InHand {
  /** As it will stand. */
  readonly piece: PlacedPiece;
  readonly source: Source;
  batch: BillboardBatch | null;
  turned: number;
  raised: number;
  /** It can stand where one looks. */
  fits: boolean;
}

export class Decorating {
  #hand: InHand | null = null;
  #on = false;
  /** The one that lies still for it. */
  #deck: OwnDeck | null = null;
  #taken: (() => void)[] = [];
  readonly #bar: KeyBar;
  readonly #undo: (() => void)[];

  constructor(
    private readonly world: WorldRuntime,
    private readonly furnishing: Furnishing,
    hud: HTMLElement,
  ) {
    this.#bar = new KeyBar(hud);
    world.hooks.handsFull = () => this.#on;
    this.#undo = [
      world.played.on((seconds) => this.#pass(seconds)),
      world.drawing.on(() => this.#draw()),
      world.controller.left.on(() => this.stop()),
      world.departing.on(() => this.stop()),
      input.onEscape(() => this.#layAside()),
      input.windowsChanged.on((open) => open && this.#layAside()),
    ];
  }

  /** Begins to move things about. */
  begin(): void {
    const { place } = this.furnishing;
    if (this.#on || !place) return;
    this.#on = true;
    place.ground.yard?.stakeOut((x, z) => this.world.groundHeight(x, z));
    this.#deck = place.ground.deck;
    this.#deck?.steady(true);
    this.furnishing.arranging = true;
    this.#refresh();
    this.#bar.show(decorKeys(false));
  }

  stop(): void {
    if (!this.#on) return;
    this.#putBack();
    this.#on = false;
    this.furnishing.arranging = false;
    this.#deck?.steady(false);
    this.#deck = null;
    this.#refresh();
    this.#bar.hide();
  }

  /** Escape, or any window that comes up, puts the piece back; with empty hands one is done. */
  #layAside(): boolean {
    if (!this.#on) return false;
    if (this.#hand) this.#putBack();
    else this.stop();
    return true;
  }

  /** Takes a piece into the hands: one that the joiner keeps, by its key, or a thing of one's own. */
  async hold(what: string | ItemRecord): Promise<void> {
    const { place } = this.furnishing;
    if (!place) return;
    this.begin();
    const item = typeof what === 'string' ? null : what;
    const made: PlacedPiece = {
      key: typeof what === 'string' ? what : '',
      item: item && { ...item, stackCount: 1 },
      id: nextPieceId(place.house),
      position: [0, 0, 0],
      yaw: 0,
      normal: [0, 1, 0],
      holds: [],
    };
    await preparePieces(place.ground.scene.stage.art, [made]);
    this.#take(made, item ? { kind: 'pack', item } : { kind: 'stock' });
  }

  #take(piece: PlacedPiece, source: Source): void {
    this.#hand = { piece, source, batch: null, turned: piece.yaw, raised: 0, fits: false };
    input.turnsPiece = true;
    this.#bar.show(decorKeys(true));
  }

  /** Everything in the room can be taken up while one has nothing in hand. */
  #refresh(): void {
    for (const take of this.#taken.splice(0)) take();
    this.furnishing.refresh();
    const { place } = this.furnishing;
    if (!this.#on || !place) return;
    const { stage } = place.ground.scene;
    for (const piece of place.house.pieces) {
      if (piece === this.furnishing.lifted) continue;
      const thing = {
        kind: 'thing' as const,
        position: [...place.toScene(piece.position)] as MutableVec3,
        ...extentOf(stage.art, piece),
        solid: pictureOf(piece) ? null : place.keyOf(piece),
        reach: USE_REACH,
        name: () => (this.#hand ? null : t('decor.takeUp', { name: pieceName(piece) })),
        use: () => this.takeUp(piece),
      };
      this.#taken.push(stage.things.add(thing));
    }
  }

  takeUp(piece: PlacedPiece): void {
    if (!this.furnishing.place) return;
    this.begin();
    this.furnishing.lifted = piece;
    this.#take({ ...piece, yaw: 0 }, { kind: 'room', piece });
    this.#refresh();
  }

  /** What was in hand is where it came from. */
  #putBack(): void {
    if (this.#hand) this.#letGo(this.#hand);
  }

  #letGo(hand: InHand): void {
    this.#hand = null;
    input.turnsPiece = false;
    if (hand.batch) this.world.renderer.destroyBillboardBatch(hand.batch);
    this.#bar.show(decorKeys(false));
    this.furnishing.lifted = null;
    this.#refresh();
  }

  #pass(seconds: number): void {
    if (!this.#on) return;
    const { place } = this.furnishing;
    const hand = this.#hand;
    if (!place) this.stop();
    else if (!hand) this.#choose();
    else {
      this.#turn(hand, seconds);
      this.#aim(hand, place);
      const isPlaced = input.pressed('activate');
      if (isPlaced && hand.fits) this.#setDown(hand, place);
      else if (input.pressed('swingWeapon')) this.#putBack();
    }
  }

  #choose(): void {
    if (input.pressed('swingWeapon')) this.stop();
    if (!input.pressed('activate')) return;
    const aim = this.world.lookedAt();
    if (aim && aim.distance <= USE_REACH && aim.thing.kind === 'thing') aim.thing.use();
  }

  #setDown(hand: InHand, { house }: OwnPlace): void {
    const { piece, source } = hand;
    const { items } = this.world.player;
    if (source.kind === 'room') {
      const { position, yaw, normal } = piece;
      Object.assign(source.piece, { position, yaw, normal });
    } else if (source.kind === 'stock') {
      this.furnishing.addStock(piece.key, -1);
      house.pieces.push(piece);
    } else if (takeFromList(items, source.item, 1)) house.pieces.push(piece);
    this.#letGo(hand);
  }

  #turn(hand: InHand, seconds: number): void {
    const notches = Number(input.pressed('viewFarther')) - Number(input.pressed('viewNearer'));
    const keys = Number(input.held('turnRight')) - Number(input.held('turnLeft'));
    const fine = input.heldKey('ShiftLeft') ? FINE : 1;
    hand.turned += (notches * NOTCH + keys * TURN * seconds) * fine;
    const up = Number(input.held('floatUp')) - Number(input.held('floatDown'));
    hand.raised = Math.max(0, Math.min(HIGHEST, hand.raised + up * RAISE * seconds));
  }

  /** The piece stands where one looks; pointed at a wall, whatever stands does so with its back to it. */
  #aim(hand: InHand, place: OwnPlace): void {
    const { world } = this;
    const { collider, art } = place.ground.scene.stage;
    const { piece } = hand;
    const { position: eye } = world.control.camera;
    const { look } = world.control;
    const stands = furnishingOf(piece.key)?.stands ?? 'top';
    const ahead = collider.raycastHit(eye, look, REACH);
    const isAhead = Number.isFinite(ahead.dist);
    const away = isAhead ? ahead.dist : STEP;
    const at: MutableVec3 = [eye[0] + look[0] * away, eye[1] + look[1] * away, eye[2] + look[2] * away];
    // Down a long hall nothing is near: there it stands on the floor before one.
    const hit = isAhead ? ahead : collider.raycastHit(at, DOWN, REACH);
    const isNear = Number.isFinite(hit.dist);
    if (!isAhead && isNear) at[1] -= hit.dist;
    const surface = surfaceOf(hit.normal);
    hand.fits = isNear && goesOn(stands, surface, place.pieceOf(hit.key) !== null);
    let yaw = hand.turned;
    let normal: Vec3 = [0, 1, 0];
    if (isNear && surface === 'wall') {
      yaw += Math.atan2(hit.normal[0], hit.normal[2]);
      // What hangs on a ship's side would not go along with her.
      const hangs = !place.ground.deck && (stands === 'wall' || (piece.item !== null && hand.fits));
      if (hangs) normal = [...hit.normal];
      else this.#beforeWall(at, hit.normal, collider);
    }
    const isHung = Math.abs(normal[1]) < 0.5;
    if (isHung && !pictureOf(piece)) at[1] -= extentOf(art, piece).height / 2;
    if (stands === 'ceiling') at[1] -= extentOf(art, piece).height;
    at[1] += hand.raised;
    piece.position = place.fromScene(at);
    const { yaw: lies } = place.ground.frame();
    piece.yaw = isHung && pictureOf(piece) ? hand.turned : yaw - lies;
    piece.normal = turned(normal, -lies);
    const refusal = hand.fits ? this.#refusal(at, piece, place) : 'noRoom';
    hand.fits = refusal === null;
    world.target = t(`decor.${refusal ?? 'setDown'}`, { name: pieceName(piece) });
  }

  /** Why a piece cannot stand where there is room for it, by its text; null when it can. */
  #refusal(at: Vec3, { key, position }: PlacedPiece, { ground }: OwnPlace): string | null {
    const isLarge = furnishingOf(key)?.stands === 'floor';
    if (isLarge && isInTheWay(at, this.#kept(ground))) return 'inTheWay';
    const owner = ground.yard?.belongsTo(position) ?? null;
    return owner === 'others' ? 'notYours' : owner === 'all' ? 'street' : null;
  }

  /** On the floor at the foot of a wall. */
  #beforeWall(at: MutableVec3, [nx, , nz]: Vec3, collider: ColliderQueries): void {
    at[0] += nx * 0.03;
    at[2] += nz * 0.03;
    const down = collider.raycast(at, DOWN, REACH);
    if (Number.isFinite(down)) at[1] -= down;
  }

  /** People, the doorstep, and places where a quest may want somebody. */
  *#kept({ scene, yard }: OwnGround): Generator<Vec3> {
    if (yard) for (const { kind, position } of scene.stage.things) if (kind === 'portal') yield position;
    for (const { feet, dead } of scene.stage.creatures.all) if (!dead) yield feet;
    for (const { what, position } of scene.markers()) {
      if (what.kind === 'quest' || what.kind === 'questItem') yield position;
    }
  }

  #draw(): void {
    const hand = this.#hand;
    const { place } = this.furnishing;
    if (!this.#on || !place) return;
    const { art } = place.ground.scene.stage;
    const { renderer } = art;
    place.ground.yard?.drawMarks(renderer);
    if (!hand) return;
    const { piece, fits } = hand;
    const at = place.toScene(piece.position);
    const model = furnishingOf(piece.key)?.model;
    const picture = pictureOf(piece);
    if (model) {
      const matrix = placeMatrix({ position: at, yaw: piece.yaw + place.ground.frame().yaw });
      renderer.drawMesh(art.gpuMesh(model), matrix, { transparency: 0.25, ...(fits ? {} : { tint: WRONG }) });
    } else if (picture && renderer.knows(picture[0])) {
      const [archive, record] = picture;
      const isHung = Math.abs(piece.normal[1]) < 0.5;
      if (isHung) {
        const mark = { position: at, normal: piece.normal, size: SHOWN, turn: piece.yaw, opacity: 0.8 };
        renderer.decals.add([mark], archive, record);
      } else hand.batch ??= renderer.createBillboardBatch(archive, record, SHOWN, [at]);
      if (!hand.batch) return;
      hand.batch.visible = !isHung;
      hand.batch.positions[0]?.splice(0, 3, ...at);
    }
  }

  end(): void {
    this.stop();
    this.#bar.end();
    for (const undo of this.#undo) undo();
  }
}
