/** A wreck on the sea bed: half buried, with her mast still up. It can be looked at, and marks the chests around it. */

import { mat4 } from 'gl-matrix';
import { pick, type RandomSource } from '../../core/random';
import type { MutableVec3, Vec3 } from '../../core/units';
import { HULLS } from '../../life/sea/hulls';
import type { Stage } from '../../scenes/stage';
import type { Thing } from '../../scenes/things';
import { t, tAny } from '../../text/textManager';
import { hudText } from '../../ui/notify';
import type { Uses } from '../uses';
import { hullName } from './boatNames';

/** Metres from the waterline of the hull to the bed, and the greatest heel and pitch in radians. */
const ABOVE_BED = 1;
const [HEEL, PITCH] = [0.5, 0.16];
const REACH = 9;
/** Metres from her side to the chests. */
const BESIDE = 2.5;
const SHIPS = HULLS.filter(({ masts, hinge }) => masts.length > 0 && hinge);

export class SunkenShip {
  /** Shared with the scene's things, which move it with the origin. */
  readonly #at: MutableVec3;
  readonly #matrix = mat4.create();
  readonly #hull;
  readonly #stage: Stage;
  readonly #thing: Thing;
  readonly #turn: Vec3;
  readonly #undo: () => void;

  /** `isEmpty` tells whether all her chests were emptied. The same random source gives the same wreck. */
  constructor(
    world: Uses<'controller' | 'drawing'>,
    readonly key: string,
    [x, y, z]: Vec3,
    random: RandomSource,
    isEmpty: () => boolean,
  ) {
    const { stage } = world.controller.scene;
    this.#stage = stage;
    this.#hull = pick(random, SHIPS);
    this.#at = [x, y + ABOVE_BED, z];
    this.#turn = [(random() * 2 - 1) * PITCH, random() * Math.PI * 2, (random() < 0.5 ? -1 : 1) * HEEL];
    const { art, collider, things } = stage;
    const { model, beam } = this.#hull;
    void art.prepareModels([model]);
    const story = random();
    const { positions, indices } = art.data.mesh(model);
    collider.addMesh(key, positions, indices, this.#place());
    this.#thing = {
      kind: 'thing',
      position: this.#at,
      radius: beam,
      height: 3,
      solid: key,
      reach: REACH,
      name: () => t('sea.wreckOf', { boat: hullName(this.#hull) }),
      use: () => hudText(isEmpty() ? t('sea.wreckOf.empty') : tAny('sea.wreckOf.story', () => story)),
    };
    things.add(this.#thing);
    this.#undo = world.drawing.on(() => this.#draw());
  }

  /** A point on the bed beside her, where something has rolled off her deck. */
  beside(number: number): Vec3 {
    const { beam, length } = this.#hull;
    const [, yaw] = this.#turn;
    const aside = (number % 2 === 0 ? 1 : -1) * (beam + BESIDE);
    const along = (number - 1) * length * 0.2;
    const [sin, cos] = [Math.sin(yaw), Math.cos(yaw)];
    const [x, y, z] = this.#at;
    return [x + cos * aside + sin * along, y - ABOVE_BED, z - sin * aside + cos * along];
  }

  #place(): Float32Array {
    const [pitch, yaw, heel] = this.#turn;
    mat4.fromTranslation(this.#matrix, this.#at);
    mat4.rotateY(this.#matrix, this.#matrix, yaw);
    mat4.rotateX(this.#matrix, this.#matrix, pitch);
    return mat4.rotateZ(this.#matrix, this.#matrix, heel) as Float32Array;
  }

  #draw(): void {
    const { art } = this.#stage;
    if (art.renderer.sees(this.#at, this.#hull.length))
      art.renderer.drawMesh(art.gpuMesh(this.#hull.model), this.#place(), null);
  }

  release(): void {
    this.#undo();
    this.#stage.collider.removeBucket(this.key);
    this.#stage.things.remove(this.#thing);
  }
}
