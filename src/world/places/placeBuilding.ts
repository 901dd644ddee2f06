/**
 * Building mode of the player's own places: the player places the object in hand where they look, or picks up
 * one that is already there. Markers show portals, lights and notes.
 */

import { mat4 } from 'gl-matrix';
import { isTown } from '../../core/codes/places';
import { TILE_METRES, type Vec3 } from '../../core/units';
import { isLarge, type PlacedPiece } from '../../rules/property/furnishings';
import { isInTheWay } from '../../rules/property/placement';
import { POI_RADIUS, type Poi, type PoiLight, type PoiPart } from '../../rules/property/poi';
import { editorGizmoModels, GIZMO_ARCHIVE, GIZMO_COLOURS, type GizmoName } from '../../scenes/editor/gizmos';
import { portalMarkers } from '../../scenes/editor/portals';
import { preparePieces } from '../../scenes/interior/placedPieces';
import { placeMatrix } from '../../scenes/placing';
import { USE_REACH } from '../../scenes/things';
import { input } from '../../systems/input/input';
import { t } from '../../text/textManager';
import { decorKeys } from '../../ui/home/decorBar';
import { KeyBar } from '../../ui/hud/keyBar';
import { HeldPiece } from '../home/heldPiece';
import { BOAT_KEY } from '../sailing/boatView';
import type { WorldRuntime } from '../worldRuntime';
import { awayFrom, inScene } from './poiLand';
import type { PortalRings } from './portalRings';
import { colliderKeyOf, pieceKeyOf } from './standingPoi';

/** An object in the player's hand. */
export interface Placeable {
  readonly name: string;
  /** Key of the furniture piece; empty for objects that are shown by a marker. */
  readonly piece: string;
  readonly mark: GizmoName | null;
  readonly turn: number;
  /** Only the exit of a portal may be placed outside the place. */
  readonly goesFar: boolean;
  /** The object being moved; null for a new one. */
  readonly from: PoiPart | PoiLight | null;
  setDown(at: Vec3, turn: number): void;
}

interface InHand {
  readonly load: Placeable;
  readonly held: HeldPiece;
  at: Vec3;
  yaw: number;
  fits: boolean;
}

/** What this needs of the places. Implemented by OwnPlaces. */
export interface Site {
  /** The place being built; null before its first object is placed. */
  readonly poi: Poi | null;
  /** Updates what is shown, without the object in hand. */
  refresh(): void;
  takeUp(part: PoiPart | PoiLight): void;
  nameOf(part: PoiPart | PoiLight): string;
  /** Called when the player leaves building mode. */
  finish(): void;
}

const DEGREES = 180 / Math.PI;
const WRONG: Vec3 = [1, 0.3, 0.25];
/** Greatest depth of water in metres in which objects can be placed. */
const MAX_WATER_DEPTH = 0.4;
/** Metres by which the player can raise an object, with some to spare. */
const MAX_RAISED_M = 3;
const DOWN: Vec3 = [0, -1, 0];
const STANDING_HEIGHT = 1.7;

export class PlaceBuilding {
  on = false;
  #hand: InHand | null = null;
  #taken: (() => void)[] = [];
  readonly #bar: KeyBar;
  readonly #undo: (() => void)[];

  constructor(
    private readonly world: WorldRuntime,
    private readonly site: Site,
    private readonly rings: PortalRings,
    hud: HTMLElement,
  ) {
    this.#bar = new KeyBar(hud);
    this.#undo = [
      input.onEscape(() => this.#cancel()),
      input.windowsChanged.on((open) => open && this.#putBack()),
    ];
  }

  /** The player can fly within their place, but not in the shared world. */
  get #mayFloat(): boolean {
    return this.site.poi !== null && !this.world.sharesLand;
  }

  get lifted(): PoiPart | PoiLight | null {
    return this.#hand?.load.from ?? null;
  }

  begin(): void {
    const { hands } = this.world;
    if (this.on || hands.full) return;
    this.on = true;
    hands.full = true;
    this.refresh();
  }

  stop(): void {
    if (!this.on) return;
    this.#putBack();
    this.on = false;
    Object.assign(this.world.hands, { full: false, floats: false });
    this.#bar.hide();
    this.refresh();
    this.site.finish();
  }

  async hold(load: Placeable): Promise<void> {
    this.begin();
    const { stage } = this.world.controller.scene;
    const piece: PlacedPiece = {
      id: 0,
      key: load.piece,
      item: null,
      position: [0, 0, 0],
      yaw: load.turn / DEGREES,
      normal: [0, 1, 0],
      holds: [],
    };
    await Promise.all([preparePieces(stage.art, [piece]), stage.art.showArchives([GIZMO_ARCHIVE])]);
    if (!this.on) return;
    this.#putBack();
    this.#hand = { load, held: new HeldPiece(this.world, stage, piece), at: [0, 0, 0], yaw: 0, fits: false };
    this.refresh();
  }

  #cancel(): boolean {
    if (!this.on) return false;
    if (this.#hand) this.#putBack();
    else this.stop();
    return true;
  }

  /** Empties the hand. A moved object is back in its old place; a new one is gone. */
  #putBack(): void {
    const hand = this.#hand;
    if (!hand) return;
    this.#hand = null;
    hand.held.release();
    this.refresh();
  }

  /** Updates the objects that can be picked up. */
  refresh(): void {
    for (const take of this.#taken.splice(0)) take();
    this.site.refresh();
    const { poi } = this.site;
    if (!this.on || !poi) return;
    const { things } = this.world.controller.scene.stage;
    for (const part of [...poi.parts, ...poi.lights]) {
      const position = part === this.lifted ? null : inScene(this.world.streamer, poi, part.at);
      if (!position) continue;
      const thing = {
        kind: 'thing' as const,
        position,
        radius: 0.4,
        height: 0.9,
        solid: null,
        reach: USE_REACH,
        name: () => (this.#hand ? null : t('decor.takeUp', { name: this.site.nameOf(part) })),
        use: () => this.site.takeUp(part),
      };
      this.#taken.push(things.add(thing));
    }
  }

  step(seconds: number): void {
    if (!this.on) return;
    const { world } = this;
    const { poi } = this.site;
    const away = poi ? awayFrom(world.streamer, poi, world.body.pos) : 0;
    const isHere = away < POI_RADIUS;
    world.hands.floats = isHere && this.#mayFloat;
    const hand = this.#hand;
    if (hand) {
      hand.held.turn(seconds);
      this.#aim(hand, isHere);
      if (input.pressed('activate') && hand.fits) this.#setDown(hand);
      else if (input.pressed('swingWeapon')) this.#putBack();
    } else if (isHere) this.#choose();
    else this.stop();
    // Every time, as the player may pick up another device.
    if (this.on) this.#bar.show(decorKeys(this.#hand !== null, this.#mayFloat));
  }

  #choose(): void {
    if (input.pressed('swingWeapon')) this.stop();
    if (!input.pressed('activate')) return;
    const aim = this.world.lookedAt();
    if (aim && aim.distance <= USE_REACH && aim.thing.kind === 'thing') aim.thing.use();
  }

  #setDown({ load, at, yaw }: InHand): void {
    this.#putBack();
    load.setDown(at, ((Math.round(yaw * DEGREES) % 360) + 360) % 360);
    this.refresh();
  }

  #aim(hand: InHand, isHere: boolean): void {
    const { load, held } = hand;
    const spot = held.aim((key) => this.#isFurniture(key), false);
    hand.at = spot.at;
    // Portals face the way the player looks.
    hand.yaw = load.mark ? held.turned + this.world.control.camera.yaw : spot.yaw;
    const refusal = !spot.fits
      ? 'decor.noRoom'
      : !isHere && !load.goesFar
        ? 'poi.tooFar'
        : this.#refusal(hand);
    hand.fits = refusal === null;
    this.world.target = t(refusal ?? 'decor.setDown', { name: load.name });
  }

  /** Text key of the reason why an object cannot be placed here although there is room. Null if it can. */
  #refusal({ at, load }: InHand): string | null {
    const { world } = this;
    const { scene } = world.controller;
    if (this.#isStreet(at)) return 'decor.street';
    const water = scene.waterAt(at[0], at[2]);
    if (water !== null && at[1] < water - MAX_WATER_DEPTH) return 'poi.underWater';
    // It would hang over the sea once the ship sails.
    const { key } = scene.stage.collider.raycastHit([at[0], at[1] + 0.1, at[2]], DOWN, MAX_RAISED_M);
    if (key?.startsWith(BOAT_KEY)) return 'decor.noRoom';
    if (
      load.mark?.startsWith('cylinderPortal') &&
      !world.body.hasRoom([at[0], at[1] + 0.45, at[2]], STANDING_HEIGHT - 0.45)
    )
      return 'decor.noRoom';
    return isLarge(load.piece) && isInTheWay(at, this.#keepClear()) ? 'decor.inTheWay' : null;
  }

  #isFurniture(colliderKey: string | null): boolean {
    const { poi } = this.site;
    const part = poi?.parts.find((_, index) => colliderKeyOf(poi, index) === colliderKey);
    return part !== undefined && isLarge(pieceKeyOf(part));
  }

  /** Whether a point is within a town. Nothing can be built there. */
  #isStreet([x, , z]: Vec3): boolean {
    const { streamer } = this.world;
    const pixel = streamer.pixelAt(x, z);
    const plan = streamer.at(pixel.x, pixel.y)?.plan;
    if (!plan || !isTown(plan.location.mapTableData.locationType)) return false;
    const corner = streamer.pixelTranslation(pixel.x, pixel.y);
    const [column, row] = [(x - corner[0]) / TILE_METRES, (z - corner[2]) / TILE_METRES];
    const { xMin, xMax, yMin, yMax } = plan.rect;
    return column >= xMin && column < xMax && row >= yMin && row < yMax;
  }

  /** Positions that must stay free: doors and people. */
  *#keepClear(): Generator<Vec3> {
    const { things, creatures } = this.world.controller.scene.stage;
    for (const { kind, position } of things) if (kind === 'portal') yield position;
    for (const { feet, dead } of creatures.all) if (!dead) yield feet;
  }

  // --- Markers

  draw(): void {
    if (!this.on) return;
    const hand = this.#hand;
    const { poi } = this.site;
    if (hand) this.#draw('curvedArrow', placeMatrix({ position: hand.at, yaw: hand.yaw }), hand.fits);
    if (hand?.load.piece) hand.held.draw(hand.at, hand.yaw, hand.fits);
    else if (hand?.load.mark) this.#drawHeld(hand, hand.load.mark);
    if (poi) this.#drawMarks(poi);
  }

  #drawHeld({ at, yaw, fits }: InHand, mark: GizmoName): void {
    const [portal] = portalMarkers('', { entrance: { pos: at, yawDeg: yaw * DEGREES }, exit: { pos: at } });
    const isRing = mark.startsWith('cylinderPortal');
    this.#draw(mark, isRing && portal ? portal.matrix : placeMatrix({ position: at, yaw }), fits);
  }

  #draw(name: GizmoName, matrix: ArrayLike<number>, fits = true): void {
    const tint = fits ? GIZMO_COLOURS[editorGizmoModels()[name].kind] : WRONG;
    this.world.renderer.drawMesh(this.rings.meshOf(name), matrix, { tint, glows: true });
  }

  #drawMarks(poi: Poi): void {
    const { streamer } = this.world;
    const mark = (name: GizmoName, at: Vec3, turn = 0, above = 0) => {
      const position = inScene(streamer, poi, [at[0], at[1] + above, at[2]]);
      if (position) this.#draw(name, placeMatrix({ position, yaw: turn / DEGREES }));
    };
    mark('cylinderPlayer', [0, 0, 0]);
    for (const part of poi.parts) {
      if (part === this.lifted) continue;
      if (part.kind === 'note') mark('diamondNote', part.at, 0, 0.9 * part.size);
      if (part.kind !== 'portal') continue;
      if (part.exit) this.#connect(poi, part.at, part.exit);
      else {
        mark('cylinderEntrance', part.at, part.turn);
        mark('cubeEntrance', part.at, part.turn, 1.2);
      }
    }
    for (const { at } of poi.lights) mark('cylinderPivot', at, 0, -0.6);
  }

  /** Draws a thin line between the two ends of a portal. */
  #connect(poi: Poi, from: Vec3, to: Vec3): void {
    const { streamer } = this.world;
    const [a, b] = [inScene(streamer, poi, from), inScene(streamer, poi, to)];
    if (!a || !b) return;
    const way: Vec3 = [b[0] - a[0], b[1] - a[1], b[2] - a[2]];
    const [level, length] = [Math.hypot(way[0], way[2]), Math.hypot(...way)];
    const matrix = placeMatrix({ position: [a[0], a[1] + 1.2, a[2]], yaw: Math.atan2(way[0], way[2]) });
    mat4.rotateX(matrix, matrix, Math.atan2(level, way[1]));
    mat4.scale(matrix, matrix, [1, length, 1]);
    this.#draw('cylinderConnection', matrix);
  }

  end(): void {
    this.stop();
    this.#bar.end();
    for (const undo of this.#undo) undo();
  }
}
