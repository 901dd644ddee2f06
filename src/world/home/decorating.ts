/**
 * Furnishing mode: the player turns a piece and sets it down where they look. With empty hands, pieces that
 * are already there can be picked up.
 */

import { Lifetime } from '../../core/lifetime';
import type { Vec3 } from '../../core/units';
import type { ItemRecord } from '../../rules/items/item';
import { takeOut } from '../../rules/items/pack';
import {
  furnishingOf,
  isLarge,
  MAX_PIECES,
  nextPieceId,
  type PlacedPiece,
} from '../../rules/property/furnishings';
import { isInTheWay } from '../../rules/property/placement';
import { pictureOf, preparePieces } from '../../scenes/interior/placedPieces';
import { placedIn, pointWithin, turned } from '../../scenes/placing';
import { USE_REACH } from '../../scenes/things';
import { input } from '../../systems/input/input';
import { t } from '../../text/textManager';
import { decorKeys } from '../../ui/home/decorBar';
import { KeyBar } from '../../ui/hud/keyBar';
import type { WorldRuntime } from '../worldRuntime';
import type { Furnishing } from './furnishing';
import { HeldPiece } from './heldPiece';
import { type OwnDeck, type OwnGround, type OwnPlace, pieceName } from './ownPlace';

/**
 * Where the piece in hand comes from. It stays there until it is set down, so that nothing is lost if the
 * game is saved or loaded, or if the player leaves the house meanwhile.
 */
type Source =
  | { readonly kind: 'stock' }
  | { readonly kind: 'pack'; readonly item: ItemRecord }
  /** `load` stands on the piece, and comes along. */
  | { readonly kind: 'room'; readonly piece: PlacedPiece; readonly load: readonly PlacedPiece[] };

interface InHand {
  readonly held: HeldPiece;
  readonly source: Source;
  /** Whether it can be set down where the player looks. */
  fits: boolean;
}

export class Decorating {
  #hand: InHand | null = null;
  /** Set while furnishing mode is on. */
  #session: Lifetime | null = null;
  /** Loading of the piece that was requested last. */
  #loading: Lifetime | null = null;
  /** The boat that lies still while her deck is furnished. */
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
    this.#undo = [
      world.played.on((seconds) => this.#update(seconds)),
      world.drawing.on(() => this.#draw()),
      world.controller.left.on(() => this.stop()),
      world.departing.on(() => this.stop()),
      input.onEscape(() => this.#cancel()),
      input.windowsChanged.on((open) => open && this.#cancel()),
    ];
  }

  /** Starts furnishing mode, if the player is at a place of their own. */
  begin(): void {
    const { place } = this.furnishing;
    if (this.#session || !place || this.world.hands.full) return;
    this.#session = new Lifetime();
    this.#blockHands(true);
    place.ground.yard?.markEdge((x, z) => this.world.groundHeight(x, z));
    this.#deck = place.ground.deck;
    this.#deck?.setStill(true);
    this.furnishing.arranging = true;
    this.#refresh();
  }

  #blockHands(taken: boolean): void {
    Object.assign(this.world.hands, { full: taken, floats: taken });
  }

  stop(): void {
    if (!this.#session) return;
    this.#putBack();
    this.#session.end();
    this.#session = null;
    this.#blockHands(false);
    this.furnishing.arranging = false;
    this.#deck?.setStill(false);
    this.#deck = null;
    this.#refresh();
    this.#bar.hide();
  }

  /** Escape or an opened window puts the piece back; with empty hands it ends the mode. */
  #cancel(): boolean {
    if (!this.#session) return false;
    if (this.#hand) this.#putBack();
    else this.stop();
    return true;
  }

  /** Takes a piece in hand: one from the joiner's stock, by its key, or one of the player's items. */
  async hold(what: string | ItemRecord): Promise<void> {
    const { place } = this.furnishing;
    if (!place) return;
    this.begin();
    if (!this.#session) return;
    this.#loading?.end();
    const coming = this.#session.part();
    this.#loading = coming;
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
    const { stage } = place.ground.scene;
    await coming.after(preparePieces(stage.art, [made]), () =>
      this.#take(new HeldPiece(this.world, stage, made), item ? { kind: 'pack', item } : { kind: 'stock' }),
    );
  }

  #take(held: HeldPiece, source: Source): void {
    this.#loading?.end();
    this.#hand = { held, source, fits: false };
  }

  /** Updates which pieces are shown, and which can be picked up. */
  #refresh(): void {
    for (const take of this.#taken.splice(0)) take();
    this.furnishing.refresh();
    const { place } = this.furnishing;
    if (!this.#session || !place) return;
    const { stage } = place.ground.scene;
    for (const piece of place.house.pieces) {
      if (this.furnishing.lifted.includes(piece)) continue;
      const thing = {
        ...place.postOf(piece),
        kind: 'thing' as const,
        name: () => (this.#hand ? null : t('decor.takeUp', { name: pieceName(piece) })),
        use: () => this.takeUp(piece),
      };
      this.#taken.push(stage.things.add(thing));
    }
  }

  takeUp(piece: PlacedPiece): void {
    const { place } = this.furnishing;
    if (!place) return;
    this.begin();
    if (!this.#session) return;
    const load = place.standingOn(piece, furnishingOf(piece.key)?.model);
    this.furnishing.lifted = [piece, ...load];
    const held = new HeldPiece(this.world, place.ground.scene.stage, { ...piece, yaw: 0 });
    this.#take(held, { kind: 'room', piece, load });
    this.#refresh();
  }

  /** Returns the piece in hand to where it came from. */
  #putBack(): void {
    if (this.#hand) this.#emptyHand(this.#hand);
  }

  #emptyHand(hand: InHand): void {
    this.#hand = null;
    hand.held.release();
    this.furnishing.lifted = [];
    this.#refresh();
  }

  #update(seconds: number): void {
    if (!this.#session) return;
    const { place } = this.furnishing;
    const hand = this.#hand;
    if (!place) this.stop();
    else if (!hand) this.#choose();
    else {
      hand.held.turn(seconds);
      this.#aim(hand, place);
      const isPlaced = input.pressed('activate');
      if (isPlaced && hand.fits) this.#setDown(hand, place);
      else if (input.pressed('swingWeapon')) this.#putBack();
    }
    // Every time, as the player may pick up another device.
    if (this.#session) this.#bar.show(decorKeys(this.#hand !== null));
  }

  #choose(): void {
    if (input.pressed('swingWeapon')) this.stop();
    if (!input.pressed('activate')) return;
    const aim = this.world.lookedAt();
    if (aim && aim.distance <= USE_REACH && aim.thing.kind === 'thing') aim.thing.use();
  }

  #setDown(hand: InHand, { house }: OwnPlace): void {
    const { source } = hand;
    const { piece } = hand.held;
    const { player } = this.world;
    if (source.kind === 'room') {
      const { position, yaw, normal } = piece;
      for (const one of source.load) {
        const on = { position: pointWithin(one.position, source.piece), yaw: one.yaw - source.piece.yaw };
        Object.assign(one, placedIn(on, piece));
      }
      Object.assign(source.piece, { position, yaw, normal });
    } else if (source.kind === 'stock') {
      this.furnishing.addStock(piece.key, -1);
      house.pieces.push(piece);
    } else {
      // A quick key may have put it on meanwhile.
      if (takeOut(player, source.item, 1)) house.pieces.push(piece);
    }
    this.#emptyHand(hand);
  }

  #aim(hand: InHand, place: OwnPlace): void {
    const { piece, turned: turn } = hand.held;
    // Nothing can hang on a ship's side: it would not move with her.
    const { yaw: lies } = place.ground.frame();
    const spot = hand.held.aim((key) => isLarge(place.pieceOf(key)?.key ?? ''), !place.ground.deck, lies);
    piece.position = place.fromScene(spot.at);
    const isHung = Math.abs(spot.normal[1]) < 0.5;
    piece.yaw = isHung && pictureOf(piece) ? turn : spot.yaw - lies;
    piece.normal = turned(spot.normal, -lies);
    const refusal = spot.fits ? this.#refusal(spot.at, piece, place) : 'noRoom';
    hand.fits = refusal === null;
    this.world.target = t(`decor.${refusal ?? 'setDown'}`, { name: pieceName(piece) });
  }

  /** Text key of the reason why a piece cannot stand here although there is room; null if it can. */
  #refusal(at: Vec3, { key, position }: PlacedPiece, { ground, house }: OwnPlace): string | null {
    if (house.pieces.length >= MAX_PIECES && this.#hand?.source.kind !== 'room') return 'full';
    if (isLarge(key) && isInTheWay(at, this.#keepClear(ground))) return 'inTheWay';
    const owner = ground.yard?.ownerOf(position) ?? null;
    return owner === 'others' ? 'notYours' : owner === 'all' ? 'street' : null;
  }

  /**
   * Positions that must stay free: people, doors, and the markers where quests place somebody or something.
   */
  *#keepClear({ scene, yard }: OwnGround): Generator<Vec3> {
    if (yard) for (const { kind, position } of scene.stage.things) if (kind === 'portal') yield position;
    for (const { feet, dead } of scene.stage.creatures.all) if (!dead) yield feet;
    for (const { what, position } of scene.markers()) {
      if (what.kind === 'quest' || what.kind === 'questItem') yield position;
    }
  }

  #draw(): void {
    const hand = this.#hand;
    const { place } = this.furnishing;
    if (!this.#session || !place) return;
    place.ground.yard?.drawMarks(this.world.renderer);
    if (!hand) return;
    const { piece } = hand.held;
    hand.held.draw(place.toScene(piece.position), piece.yaw + place.ground.frame().yaw, hand.fits);
  }

  end(): void {
    this.stop();
    this.#bar.end();
    for (const undo of this.#undo) undo();
  }
}
