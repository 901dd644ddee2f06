/** Random encounters in the open world: foes appear by climate and time of day, and disappear far away. */

import { isInDeepWater } from '../../combat/foes/enemySteering';
import { CLIMATE, type Climate } from '../../core/codes/places';
import { flatDistance } from '../../core/maths/points';
import type { MutableVec3 } from '../../core/units';
import { isEnclosed } from '../../physics/isEnclosed';
import { createFoe } from '../../rules/foes/createFoe';
import { drawFoe, type EncounterPlace } from '../../rules/foes/encounters';
import { foeRow } from '../../rules/foes/foeTable';
import type { FightStage } from './fightStage';
import type { Foe } from './foe';
import { SPAWN_EYE, SpawnSearch } from './spawnSearch';

export interface Whereabouts {
  /** Among the buildings of any place, or right next to them. */
  readonly inTown: boolean;
  /** In a town with guards. */
  readonly hasWatch: boolean;
  readonly hour: number;
  readonly climate: Climate;
  readonly swimming: boolean;
  readonly level: number;
  /** The law of this region is after the player. */
  readonly wanted: boolean;
  /** Several foes may appear together, if the player is strong enough. */
  readonly packs: boolean;
  /** Whether a point is in a town or right next to it. */
  isAmongHouses(x: number, z: number): boolean;
  /** Whether somebody from this point soon reaches the player through the streets. */
  hasShortWay(x: number, z: number): boolean;
  /** Height of the ground, or NaN where it is not loaded. */
  groundHeight(x: number, z: number): number;
}

/** Real seconds between two rolls for an encounter. */
const ROLL_INTERVAL_S = 15;
const [NEAR_M, FAR_M] = [32, 52];
/** Metres beyond which they are removed, unless they must stay. Leaving foes do not walk much farther than that. */
const [REMOVE_DISTANCE_M, REMOVE_LEAVING_M] = [130, 90];
/** Metres beyond which a quest's foe is moved closer to the player again. */
const BRING_BACK_DISTANCE_M = 600;
const MAX_WANDERERS = 4;
/** Chance that foes come as a group, levels of the player for each additional one, and the maximum. */
const PACK_CHANCE = 0.35;
const LEVELS_PER_MEMBER = 5;
const LARGEST_PACK = 4;

const isNight = (hour: number): boolean => hour < 5.5 || hour > 20.5;

export function encounterPlace({ inTown, hour, climate, swimming }: Whereabouts): EncounterPlace | null {
  if (swimming) return 'water';
  if (inTown) return isNight(hour) ? 'town' : null;
  if (isNight(hour)) return 'night';
  return climate === CLIMATE.Sea ? 'wild' : `wild ${climate}`;
}

/** Chance of an encounter for each roll. */
function chanceOf(place: EncounterPlace): number {
  if (place === 'town') return 0.07;
  return place === 'night' ? 0.16 : place === 'water' ? 0.12 : 0.07;
}

/** Number of foes that appeared by chance; residents of camps and travellers do not count. */
const countWanderers = ({ foes }: FightStage) =>
  foes.filter(({ dead, stays }) => !dead && stays === 'never').length;

export class Wanderers {
  #left = ROLL_INTERVAL_S * 2;

  constructor(private readonly stage: FightStage) {}

  update(seconds: number, where: () => Whereabouts): void {
    this.#left -= seconds;
    if (this.#left > 0) return;
    this.#left = ROLL_INTERVAL_S;
    const { stage } = this;
    const at = where();
    this.#updateDistantFoes(at);
    const place = encounterPlace(at);
    if (!place || countWanderers(stage) >= MAX_WANDERERS || stage.random() >= chanceOf(place)) return;
    void this.addEncounter(place, at);
  }

  /** Removes foes that are far away, and brings foes sent by a quest back to the player. */
  #updateDistantFoes(at: Whereabouts): void {
    const { stage } = this;
    for (const foe of [...stage.foes]) {
      const away = flatDistance(foe.feet, stage.player.feet);
      const most = foe.ai.leaves ? REMOVE_LEAVING_M : REMOVE_DISTANCE_M;
      if (away > most && foe.isForgotten) stage.remove(foe);
      const isSent = foe.owner === 'quest' && foe.stance === 'free' && !foe.dead && !foe.ai.isPuppet;
      if (away < BRING_BACK_DISTANCE_M || !isSent) continue;
      const spot = openSpot(stage, at, NEAR_M, FAR_M, foe.ai.swims);
      if (spot) foe.ai.place(spot);
    }
  }

  /** Adds an encounter. Returns the first foe, or null if there is no position for it. */
  async addEncounter(place: EncounterPlace, at: Whereabouts): Promise<Foe | null> {
    const { stage } = this;
    const { random } = stage;
    const leader = drawFoe(place, at.level, random, random());
    await stage.prepare([leader.careerIndex]);
    const isPack = at.packs && random() < PACK_CHANCE && leader.level <= at.level;
    const count = isPack
      ? Math.min(LARGEST_PACK, 2 + Math.floor((random() * at.level) / LEVELS_PER_MEMBER))
      : 1;
    const band = [leader];
    while (band.length < count) band.push(createFoe(leader.careerIndex, at.level, random, leader.grown));
    let first: Foe | null = null;
    for (const entity of band) {
      if (stage.life.over) break;
      const spot = openSpot(stage, at, NEAR_M, FAR_M, at.swimming);
      if (!spot) continue;
      const { feet } = stage.player;
      const yaw = Math.atan2(feet[0] - spot[0], feet[2] - spot[2]) + (random() - 0.5) * 2;
      const foe = stage.add(entity, { feet: spot, yaw, owner: 'wanderer' });
      first ??= foe;
    }
    return first;
  }
}

/** Half of the player's field of view in radians. The first `UNSEEN_TRIES` positions are outside it. */
const HALF_VIEW = 1.1;
const UNSEEN_TRIES = 8;

/**
 * A random position between two distances from the player with enough room: on open ground, or in deep water for a foe
 * that swims. Not beside another player, and not in a town that the player is outside of.
 */
export function openSpot(
  stage: FightStage,
  { groundHeight, inTown, isAmongHouses, hasShortWay }: Whereabouts,
  near: number,
  far: number,
  swims = false,
): MutableVec3 | null {
  const { feet, yaw } = stage.player;
  const [x, , z] = feet;
  for (let tries = 0; tries < 12; tries++) {
    const view = yaw !== undefined && tries < UNSEEN_TRIES ? HALF_VIEW : 0;
    const angle = (yaw ?? 0) + view + stage.random() * (Math.PI - view) * 2;
    const away = near + stage.random() * (far - near);
    const px = x + Math.sin(angle) * away;
    const pz = z + Math.cos(angle) * away;
    const y = groundHeight(px, pz);
    if (!Number.isFinite(y) || (!inTown && isAmongHouses(px, pz))) continue;
    if (stage.otherPlayers.some(({ feet }) => Math.hypot(feet[0] - px, feet[2] - pz) < near)) continue;
    if (isInDeepWater(stage, [px, y, pz]) !== swims) continue;
    const open = stage.collider.raycast([px, y + 0.6, pz], [0, 1, 0], 30) === Infinity;
    if (!open || stage.collider.sphereOverlaps([px, y + 1, pz], 0.5).length > 0) continue;
    if (inTown && !swims && !hasShortWay(px, pz)) continue;
    return [px, swims ? (y + (stage.waterAt(px, pz) ?? y)) / 2 : y, pz];
  }
  return null;
}

/** A foe appears next to the sleeping player and attacks. */
export async function ambush(stage: FightStage, place: EncounterPlace, level: number): Promise<Foe | null> {
  const { player, random, collider } = stage;
  const entity = drawFoe(place, level, random, random());
  await stage.prepare([entity.careerIndex]);
  if (stage.life.over) return null;
  const [x, y, z] = player.feet;
  // Behind thin walls there can be spaces that are not walkable.
  const swims = foeRow(entity.careerIndex).moves === 'swims';
  const taken = (px: number, py: number, pz: number) =>
    isInDeepWater(stage, [px, py, pz]) !== swims ||
    stage.ways?.isWalkable?.(px, pz) === false ||
    isEnclosed(collider, [px, py, pz]) ||
    stage.fighters.some(({ feet }) => Math.hypot(feet[0] - px, feet[1] - py, feet[2] - pz) < 1.2);
  const search = new SpawnSearch(collider, [x, y + SPAWN_EYE, z], random() * Math.PI * 2, 0, taken, random);
  const spot = search.find({ minDistance: 3, maxDistance: 9, lineOfSightCheck: false });
  if (!spot) return null;
  const yaw = Math.atan2(x - spot[0], z - spot[2]);
  const foe = stage.add(entity, { feet: spot, yaw, owner: 'wanderer' });
  foe.ai.struckBy(player, 0, stage);
  return foe;
}
