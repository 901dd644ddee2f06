/** Shoals of fish around a diver. They part when the diver comes near. */

import source from '../../../data/tables/seaFish.csv?raw';
import { FISH_STROKES, SEA_BED, SEA_FISH } from '../../core/codes/seaBed';
import { SEA_BED_ARCHIVE } from '../../core/codes/textures';
import { clamp } from '../../core/maths/scalar';
import { number, oneOf, readTable, whole } from '../../core/table';
import type { MutableVec3 } from '../../core/units';
import type { BillboardBatch } from '../../render/types';
import type { WorldRuntime } from '../worldRuntime';
import { seaSetting } from './seaMod';

/**
 * A kind can appear where the bed lies between least and most metres below the surface, both
 * included. The shoal column is the number of fish in one shoal, pace is in metres a second, and
 * wide and high give the sprite's size.
 */
const FISH = readTable('seaFish', source, {
  fish: oneOf(SEA_FISH),
  least: whole,
  most: whole,
  shoal: whole,
  pace: number,
  wide: number,
  high: number,
});

/** Distances in metres from the diver at which a shoal appears and is removed. */
const [ADD_DISTANCE, REMOVE_DISTANCE] = [16, 42];
/** Seconds between new shoals at the default frequency. */
const SPAWN_INTERVAL_S = 4;
/** Least distance in metres from the surface and from the bed. */
const MIN_CLEARANCE = 0.8;
const SPREAD = 1.6;
/** Fish keep at least this many metres away from a diver. */
const DIVER_DISTANCE = 4.5;
const STROKES_A_SECOND = 5;

interface Shoal {
  readonly row: (typeof FISH)[number];
  readonly batch: BillboardBatch;
  /**
   * Everything in the shoal is placed around this point; the positions in the batch are worked out
   * afresh from it at each update.
   */
  readonly middle: MutableVec3;
  yaw: number;
  age: number;
}

/**
 * Subscribing in the constructor is what drives the shoals, so the owner only has to call end() to
 * stop them.
 */
export class Shoals {
  readonly #shoals: Shoal[] = [];
  /**
   * Seconds until the next attempt at a shoal. Zero lets the first update under water try at once.
   */
  #left = 0;
  #asked = false;
  readonly #undo: (() => void)[];

  constructor(private readonly world: WorldRuntime) {
    this.#undo = [
      world.played.on((seconds) => this.#update(seconds)),
      world.departing.on(() => this.#clear()),
      world.origin.register({
        // Moving the middles is enough, because the next #swim derives each fish's place from
        // them.
        offsetOrigin: (dx, dz) => {
          for (const { middle } of this.#shoals) {
            middle[0] += dx;
            middle[2] += dz;
          }
        },
      }),
    ];
  }

  #update(seconds: number): void {
    const { controller, sky } = this.world;
    if (!sky.environment.submerged || controller.mode !== 'exterior') {
      this.#clear();
      return;
    }
    if (!this.#asked) {
      this.#asked = true;
      void controller.scene.stage.art.showArchives([SEA_BED_ARCHIVE]);
    }
    // Goes through a copy, since #swim may take a shoal out of the list.
    for (const shoal of [...this.#shoals]) this.#swim(shoal, seconds);
    this.#left -= seconds * seaSetting('General.PassiveFishFrequency', 1);
    if (this.#left > 0) return;
    // Reset before the attempt, so one that finds no archive or no fitting fish also waits the
    // full interval.
    this.#left = SPAWN_INTERVAL_S;
    this.#addShoal();
  }

  #addShoal(): void {
    const { body, renderer } = this.world;
    const { camera } = this.world.control;
    if (!renderer.hasArchive(SEA_BED_ARCHIVE)) return;
    const angle = camera.yaw + (Math.random() - 0.5) * 2.4;
    const [x, z] = [
      body.pos[0] + Math.sin(angle) * ADD_DISTANCE,
      body.pos[2] + Math.cos(angle) * ADD_DISTANCE,
    ];
    // The surface is at height 0, so a bed at -12 gives a depth of 12.
    const deep = -this.#bed(x, z);
    const living = this.#shoals.reduce((sum, { row }) => sum + row.shoal, 0);
    const room = seaSetting('General.MaxLiveFish', 40) - living;
    // A shoal must fit whole: with 33 fish living and a limit of 40, one of 8 is passed over. If
    // nothing fits, the row below is undefined.
    const rows = FISH.filter(({ least, most, shoal }) => deep >= least && deep <= most && shoal <= room);
    const row = rows[Math.floor(Math.random() * rows.length)];
    if (!row) return;
    const y = body.pos[1] + 1 + (Math.random() - 0.5) * 4;
    const places = Array.from({ length: row.shoal }, (): MutableVec3 => [x, y, z]);
    const size = { w: row.wide, h: row.high };
    const batch = renderer.createBillboardBatch(SEA_BED_ARCHIVE, SEA_BED.indexOf(row.fish), size, places);
    batch.floats = true;
    const shoal: Shoal = { row, batch, middle: [x, y, z], yaw: Math.random() * Math.PI * 2, age: 0 };
    this.#shoals.push(shoal);
    // The fish all start at one point; a step of zero seconds spreads them and sets the frame. The
    // shoal must already be in the list, as this step may release it.
    this.#swim(shoal, 0);
  }

  #bed(x: number, z: number): number {
    return this.world.controller.scene.stage.collider.groundHeight(x, z);
  }

  #swim(shoal: Shoal, seconds: number): void {
    const { body } = this.world;
    const { camera } = this.world.control;
    const { middle, batch, row } = shoal;
    shoal.age += seconds;
    shoal.yaw += Math.sin(shoal.age * 0.37 + row.shoal) * 0.4 * seconds;
    const [east, north] = [Math.sin(shoal.yaw), Math.cos(shoal.yaw)];
    middle[0] += east * row.pace * seconds;
    middle[2] += north * row.pace * seconds;
    const [top, low] = [-MIN_CLEARANCE, this.#bed(middle[0], middle[2]) + MIN_CLEARANCE];
    const [dx, dz] = [middle[0] - body.pos[0], middle[2] - body.pos[2]];
    // Over a bed at -1.5 the lower limit is -0.7 and the upper -0.8, which leaves no room to swim.
    // The distance counts horizontally only.
    if (top < low || Math.hypot(dx, dz) > REMOVE_DISTANCE) {
      this.#release(shoal);
      return;
    }
    middle[1] = clamp(middle[1], low, top);
    const eyes = body.pos[1] + 1;
    batch.positions.forEach((place, fish) => {
      const turn = fish * 2.4 + Math.sin(shoal.age * 0.6 + fish) * 0.35;
      // The square root spreads the fish evenly over the disc: in a shoal of 8 the first is 0.4 m
      // out and the last about 1.55 m.
      const out = SPREAD * Math.sqrt((fish + 0.5) / row.shoal);
      place[0] = middle[0] + Math.sin(turn) * out;
      place[1] = clamp(middle[1] + Math.sin(fish * 1.7 + shoal.age * 0.8) * out * 0.5, low, top);
      place[2] = middle[2] + Math.cos(turn) * out;
      const [ax, ay, az] = [place[0] - body.pos[0], place[1] - eyes, place[2] - body.pos[2]];
      const away = Math.hypot(ax, ay, az);
      // A distance of zero has no direction to push in and would divide by zero below.
      if (away > DIVER_DISTANCE || away === 0) return;
      // At 3 m the push is 0.5, so a fish 2 m to the east moves to 3 m. Height is left alone and
      // stays within the limits above.
      const push = (DIVER_DISTANCE - away) / away;
      place[0] += ax * push;
      place[2] += az * push;
    });
    // The archive has frames for swimming left and right, as seen by the camera.
    const right = east * Math.cos(camera.yaw) - north * Math.sin(camera.yaw);
    const stroke = Math.floor(shoal.age * STROKES_A_SECOND) % FISH_STROKES;
    batch.frame = (right > 0 ? FISH_STROKES : 0) + stroke;
  }

  #release(shoal: Shoal): void {
    shoal.batch.release();
    this.#shoals.splice(this.#shoals.indexOf(shoal), 1);
  }

  #clear(): void {
    // Releases directly instead of through #release, which would shorten the list during the loop.
    for (const { batch } of this.#shoals) batch.release();
    this.#shoals.length = 0;
  }

  end(): void {
    this.#clear();
    for (const undo of this.#undo) undo();
  }
}
