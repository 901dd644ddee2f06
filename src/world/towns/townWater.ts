/** Wells, fountains and troughs in towns, forts and ruins, where the player can drink and fill a waterskin. */

import type { CpuMesh, ScenePart } from '../../assets/records';
import { SOUND } from '../../core/codes/sounds';
import { WATER_SURFACE } from '../../core/codes/textures';
import { TOWN_BLOCK_METRES, type Vec3 } from '../../core/units';
import { wildernessLayout } from '../../land/wilderness/catalogue';
import { drinkAtWater } from '../../rules/survival/eat';
import { switches } from '../../rules/switches';
import type { WildStage } from '../../scenes/exterior/wildStage';
import { type Place, placedPoint } from '../../scenes/placing';
import { type Thing, USE_REACH } from '../../scenes/things';
import { t } from '../../text/textManager';
import { hudText } from '../../ui/notify';
import type { WorldRuntime } from '../worldRuntime';

/** Seconds between checks, and the distance in metres within which water can be used. */
const CHECK_INTERVAL_S = 1;
const USE_DISTANCE = 9;
/**
 * Metres within which two finds count as the same water, so that a check leaves the shown thing
 * alone.
 */
const SAME_PLACE = 0.5;

/** The water in a model. */
interface Basin {
  /** Below its middle, at the height of the model's origin. */
  readonly position: Vec3;
  readonly radius: number;
  /**
   * Metres from `position` up to the bottom of the thing; `height` is counted from there.
   */
  readonly from: number;
  readonly height: number;
}

/** Empty for a model without water. */
function basinsOf({ positions, indices, subMeshes }: CpuMesh, place: Place): readonly Basin[] {
  // The bounds start inside out, so a model without water still has `east < west` after the loop
  // and can be told apart.
  const [least, most] = [
    [Infinity, Infinity, Infinity],
    [-Infinity, -Infinity, -Infinity],
  ];
  for (const { textureArchive, textureRecord, startIndex, primitiveCount } of subMeshes) {
    if (textureArchive !== WATER_SURFACE.archive || textureRecord !== WATER_SURFACE.record) continue;
    // Three indices per triangle: 2 triangles from index 0 read entries 0 to 5. All water of a
    // model is merged into one box, so two separate pools would share a single basin between them.
    for (const index of indices.subarray(startIndex, startIndex + primitiveCount * 3)) {
      for (const axis of [0, 1, 2] as const) {
        const value = positions[index * 3 + axis]!;
        least[axis] = Math.min(least[axis]!, value);
        most[axis] = Math.max(most[axis]!, value);
      }
    }
  }
  // Water from x -1 to 1 and z 1.7 to 2.3 at height 0.4 gives the middle (0, 2), radius 0.6 / 2 +
  // 0.1 = 0.4, `from` 0.35 and `height` 0.4.
  const [west = 0, from = 0, south = 0] = least;
  const [east = 0, to = 0, north = 0] = most;
  if (east < west) return [];
  // Taller than the water, to be aimed at over the rim, but hardly wider: people stand beside it.
  return [
    {
      position: placedPoint([(west + east) / 2, 0, (south + north) / 2], place),
      radius: Math.min(east - west, north - south) / 2 + 0.1,
      from: from - 0.05,
      height: to - from + 0.4,
    },
  ];
}

/**
 * Keeps at most one usable thing in the scene, for the water nearest to the player. Ticks of
 * `played` count down to a check, which swaps the thing when the nearest water has changed.
 * Leaving a scene or departing removes it, and `end` also stops listening.
 */
export class TownWater {
  /** Cache: many towns share a block. */
  readonly #known = new WeakMap<ScenePart, readonly Basin[]>();
  /** The same for camps, forts and ruins, by layout. */
  readonly #knownInWilds = new Map<string, readonly Basin[]>();
  #shown: { readonly thing: Thing; readonly remove: () => void } | null = null;
  #left = 0;
  readonly #undo: (() => void)[];

  constructor(private readonly world: WorldRuntime) {
    const { controller, departing, played } = world;
    this.#undo = [
      controller.left.on(() => this.#hide()),
      departing.on(() => this.#hide()),
      played.on((seconds) => this.#update(seconds)),
    ];
  }

  /**
   * The basins are in the part's own coordinates, since the same part can stand in several places;
   * `#around` moves copies into the scene.
   */
  #basinsOf(part: ScenePart): readonly Basin[] {
    const { data } = this.world.controller.scene.stage.art;
    const known =
      this.#known.get(part) ?? part.models.flatMap((model) => basinsOf(data.mesh(model.modelId), model));
    this.#known.set(part, known);
    return known;
  }

  #basinsIn({ site: { layoutName } }: WildStage): readonly Basin[] {
    const { data } = this.world.controller.scene.stage.art;
    const known =
      this.#knownInWilds.get(layoutName) ??
      wildernessLayout(layoutName).objects.flatMap(({ modelId, posX, posY, posZ, rotW, rotY }) => {
        // For a turn about the vertical axis, `rotW` and `rotY` are the cosine and sine of half
        // the angle: 0.866 and 0.5 give 2 * 30 = 60 degrees.
        const place = { position: [posX, posY, posZ], yaw: 2 * Math.atan2(rotY, rotW) } as const;
        return modelId === undefined ? [] : basinsOf(data.mesh(modelId), place);
      });
    this.#knownInWilds.set(layoutName, known);
    return known;
  }

  /** Water in the current town, fort or ruin, with its scene position. Skips distant parts of a town. */
  *#around(): Generator<Basin> {
    const { town, wild } = this.world.streamer.here ?? {};
    if (wild)
      for (const found of this.#basinsIn(wild)) yield { ...found, position: wild.toScene(found.position) };
    const [x, , z] = this.world.body.pos;
    // Water can lie well away from the origin of its group, so a block's length is added before a
    // group is skipped.
    const reach = TOWN_BLOCK_METRES + USE_DISTANCE;
    for (const group of town?.groups ?? []) {
      const { origin, parts } = group;
      if (Math.abs(origin[0] - x) > reach || Math.abs(origin[2] - z) > reach) continue;
      for (const { part, place } of parts) {
        for (const found of this.#basinsOf(part))
          yield { ...found, position: group.toScene(found.position, place) };
      }
    }
  }

  #nearest(): Basin | null {
    const [x, , z] = this.world.body.pos;
    // Starting at the limit means that water 9 m away or farther is never chosen, and null is left
    // if none is closer.
    let [nearest, least]: [Basin | null, number] = [null, USE_DISTANCE];
    for (const found of this.#around()) {
      const away = Math.hypot(found.position[0] - x, found.position[2] - z);
      if (away >= least) continue;
      least = away;
      nearest = found;
    }
    return nearest;
  }

  #update(seconds: number): void {
    this.#left -= seconds;
    const { controller } = this.world;
    // The countdown is not reset outside the exterior, so once it has run out, the first tick back
    // outdoors checks at once.
    if (this.#left > 0 || controller.mode !== 'exterior') return;
    this.#left = CHECK_INTERVAL_S;
    // With needs switched off nothing is found, which also removes water that is already shown.
    const found = switches.needs === 'off' ? null : this.#nearest();
    const shown = this.#shown?.thing.position;
    // Heights are left out, because the shown thing was raised by `from` and the basin was not.
    const isSame =
      found && shown && Math.hypot(found.position[0] - shown[0], found.position[2] - shown[2]) < SAME_PLACE;
    if (isSame) return;
    // Must come before `#show`, which overwrites `#shown` and with it the only way to remove the
    // old thing.
    this.#hide();
    if (found) this.#show(found);
  }

  #show({ position: [x, y, z], radius, from, height }: Basin): void {
    const thing: Thing = {
      kind: 'thing',
      position: [x, y + from, z],
      radius,
      height,
      solid: null,
      reach: USE_REACH,
      name: () => t('world.look.water'),
      use: () => this.#drink(),
    };
    this.#shown = { thing, remove: this.world.controller.scene.stage.things.add(thing) };
  }

  #drink(): void {
    const { player, clock, body } = this.world;
    // The result picks both the sound and the message: a player who is not thirsty hears nothing
    // and is told so.
    const isGood = drinkAtWater(player, clock.ownMinutes);
    if (isGood) this.world.playAt(SOUND.Drink, body.eye);
    hudText(t(isGood ? 'life.drank' : 'life.notThirsty'));
  }

  /**
   * Does nothing if no water is shown, so several events may call it in a row.
   */
  #hide(): void {
    this.#shown?.remove();
    this.#shown = null;
  }

  end(): void {
    this.#hide();
    for (const undo of this.#undo) undo();
  }
}
