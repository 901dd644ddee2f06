/** The scene objects of one of the player's places: its pieces, lights and notes. */

import { LIGHTS_ARCHIVE } from '../../core/codes/textures';
import { runToEnd } from '../../core/steps';
import type { Vec3 } from '../../core/units';
import type { Light, Standing } from '../../render/types';
import { furnishingOf, type PlacedPiece } from '../../rules/property/furnishings';
import type { Poi, PoiLight, PoiPart } from '../../rules/property/poi';
import { seat } from '../../scenes/furniture';
import {
  extentOf,
  LAMPLIGHT,
  PlacedPieces,
  pictureOf,
  preparePieces,
} from '../../scenes/interior/placedPieces';
import type { Stage } from '../../scenes/stage';
import { type Thing, USE_REACH } from '../../scenes/things';
import { t } from '../../text/textManager';
import { messageBox } from '../../ui/notify';
import type { WorldRuntime } from '../worldRuntime';
import { inScene, levelled, middleOf } from './poiLand';

export const HUES: Readonly<Record<PoiLight['hue'], Vec3>> = {
  lamp: LAMPLIGHT,
  moon: [0.55, 0.7, 1],
  ember: [1, 0.4, 0.22],
  leaf: [0.5, 1, 0.55],
};
/** Sprite of a light, and its scale. */
const ORB = { record: 10, scale: 0.6 } as const;
const NOTE_PIECE = 'openBook';

/** Key of the furniture piece that shows a part. Empty for portals. */
export const pieceKeyOf = (part: PoiPart): string =>
  part.kind === 'piece' ? part.piece : part.kind === 'note' ? NOTE_PIECE : '';

/** Collider key of a part, by its index. */
export const colliderKeyOf = ({ id }: Poi, part: number): string => `poi/${id}/${part}`;

/**
 * Places store turns in degrees, while pieces take their yaw in radians: 90 becomes about 1.57.
 */
const radians = (degrees: number): number => (degrees * Math.PI) / 180;

/**
 * Built by `load` once the models and textures are there, then filled by `show`, which can run
 * again after each change to the place. Lights, sprites and usable things are made anew each time,
 * and `#clear` gives back the earlier ones. `release` ends its use.
 */
export class StandingPoi {
  readonly #pieces: PlacedPieces;
  #orbs: Standing | null = null;
  #lights: Light[] = [];
  /**
   * Functions that take the usable things out of the stage again, one for each thing added.
   */
  #taken: (() => void)[] = [];

  private constructor(
    private readonly world: WorldRuntime,
    private readonly stage: Stage,
    readonly poi: Poi,
  ) {
    // Asks for the middle at every call instead of keeping it, as the scene position of a map
    // pixel can change when the origin moves.
    const toScene = ([x, y, z]: Vec3): Vec3 => {
      const [mx, my, mz] = middleOf(world.streamer, poi);
      return [mx + x, my + y, mz + z];
    };
    this.#pieces = new PlacedPieces(stage, toScene, world.origin, `poi/${poi.id}/`);
  }

  /** Null if the player has left the scene while it was loading. */
  static async load(world: WorldRuntime, poi: Poi): Promise<StandingPoi | null> {
    // Kept from before the waits, so that the check at the end can tell whether the controller has
    // moved on to another scene meanwhile.
    const { scene } = world.controller;
    await preparePieces(scene.stage.art, poi.parts.map(asPiece));
    await scene.stage.art.showArchives([LIGHTS_ARCHIVE]);
    return world.controller.scene === scene ? new StandingPoi(world, scene.stage, poi) : null;
  }

  /** Shows everything except `lifted`. While the player is arranging things, nothing can be used. */
  show(lifted: PoiPart | PoiLight | null, arranging: boolean): void {
    this.#clear();
    const { world, poi } = this;
    // `id` is the index in `poi.parts`, counted before lifted parts and portals drop out. With a
    // portal at 0 and a note at 1, the note keeps id 1, and thus the collider key that
    // `colliderKeyOf` gives for index 1.
    const standing = poi.parts.flatMap((part, id): { part: PoiPart; piece: PlacedPiece }[] => {
      // `lifted` is compared by identity, so it must be the object from the place itself, not a
      // copy. A part on land that is not loaded has no position and is left out until a later
      // `show`.
      const position = part === lifted ? null : levelled(world.streamer, poi, part.at);
      return position && part.kind !== 'portal' ? [{ part, piece: { ...asPiece(part), id, position } }] : [];
    });
    this.#pieces.show(standing.map(({ piece }) => piece));
    if (!arranging) for (const { part, piece } of standing) this.#makeUseful(part, piece);
    this.#addLights(poi.lights.filter((light) => light !== lifted));
  }

  #addLights(lights: readonly PoiLight[]): void {
    const { world, poi } = this;
    const { renderer } = world;
    for (const { at, hue, reach } of lights) {
      // The light needs a scene position, but the sprites below take theirs relative to the
      // middle, which they get through a separate function. Mixing up `inScene` and `levelled`
      // here would shift one of them by the position of the middle.
      const point = inScene(world.streamer, poi, at);
      if (point) this.#lights.push(renderer.createLight(point, HUES[hue], reach, false));
    }
    const orbs = lights.flatMap(({ at }) => {
      const position = levelled(world.streamer, poi, at);
      return position ? [{ archive: LIGHTS_ARCHIVE, ...ORB, position, floats: true }] : [];
    });
    // The lights shine even if the archive of their sprites is not available.
    if (orbs.length > 0 && renderer.hasArchive(LIGHTS_ARCHIVE))
      this.#orbs = runToEnd(renderer.createFlats(orbs, () => middleOf(world.streamer, poi)));
  }

  #makeUseful(part: PoiPart, piece: PlacedPiece): void {
    const { world, stage, poi } = this;
    const position = inScene(world.streamer, poi, part.at);
    if (!position) return;
    const gives = furnishingOf(piece.key)?.gives;
    const { radius, height } = extentOf(stage.art, piece);
    // Pictures get no collider key. Other pieces pass the key built from their index.
    const solid = pictureOf(piece) ? null : colliderKeyOf(poi, piece.id);
    // The extent is that of the unscaled piece, so radius and height are multiplied by the size of
    // the part.
    const size = part.size;
    const post = { position, radius: radius * size, height: height * size, solid, reach: USE_REACH };
    if (part.kind === 'note') {
      this.#add({
        ...post,
        kind: 'sign',
        name: () => t('poi.read'),
        use: () => void messageBox(part.text || t('poi.emptyNote')),
      });
    } else if (gives?.kind === 'seat') {
      // `amount` is in hundredths and grows with the piece: 45 at size 2 gives 0.9. The seat
      // brings its own shape and reach, and takes just `solid` from here.
      this.#add({ ...seat(stage, position, piece.yaw, (gives.amount / 100) * size), solid });
    } else if (gives?.kind === 'bed') {
      this.#add({ ...post, kind: 'bed', name: () => t('world.look.bed'), use: () => world.homes.lieDown() });
    }
  }

  #add(thing: Thing): void {
    this.#taken.push(this.stage.things.add(thing));
  }

  draw(): void {
    this.#pieces.draw();
  }

  #clear(): void {
    // `splice(0)` empties the list while handing over its contents, so clearing twice does not
    // release anything twice.
    for (const take of this.#taken.splice(0)) take();
    for (const light of this.#lights.splice(0)) light.release();
    this.#orbs?.release();
    this.#orbs = null;
  }

  release(): void {
    this.#clear();
    this.#pieces.release();
  }
}

/**
 * `show` overwrites `id` and `position` with the index and the levelled point. `load` passes the
 * result on as it is, since it prepares the pieces before they have a place.
 */
const asPiece = (part: PoiPart): PlacedPiece => ({
  id: 0,
  key: pieceKeyOf(part),
  item: null,
  position: [0, 0, 0],
  yaw: radians(part.turn),
  normal: [0, 1, 0],
  holds: [],
  size: part.size,
});
