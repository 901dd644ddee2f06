/** Measures the frame time of a fight against many foes, and then of a hundred foes that sleep. */

import { FOE } from '../../core/codes/foes';
import { createFoe } from '../../rules/foes/createFoe';
import type { FightStage } from '../../scenes/foes/fightStage';
import { SPAWN_EYE, SpawnSearch } from '../../scenes/foes/spawnSearch';
import type { Fights } from '../fights/fights';
import type { WorldRuntime } from '../worldRuntime';

const CROWD = [
  FOE.GiantRat,
  FOE.SkeletalWarrior,
  FOE.Orc,
  FOE.Imp,
  FOE.Archer,
  FOE.Mage,
  FOE.Zombie,
  FOE.Spider,
];
const FRAME = 1 / 60;
const SLEEPING_FOES = 100;
const ASLEEP_DISTANCE_M = 300;
/** Raycasts through the dungeon, as a measure of the machine. */
const RAYS = 1000;

/** Frames that are timed together: foes think only in some of them, and the page's clock is coarse. */
const FRAMES_PER_GROUP = 10;

/**
 * Median and worst time per frame. The median, because a few take long for other reasons on a busy machine.
 */
function measure(stage: FightStage, frames: number): { readonly median: number; readonly worst: number } {
  const took = Array.from({ length: frames / FRAMES_PER_GROUP }, () => {
    const begun = performance.now();
    for (let frame = 0; frame < FRAMES_PER_GROUP; frame++) stage.update(FRAME);
    return (performance.now() - begun) / FRAMES_PER_GROUP;
  }).sort((a, b) => a - b);
  return { median: took[Math.floor(took.length / 2)]!, worst: took.at(-1)! };
}

export async function fightTrial(
  world: WorldRuntime,
  fights: Fights,
  count: number,
): Promise<Record<string, number>> {
  await world.until(() => fights.stage !== null);
  const stage = fights.stage!;
  const { player } = world;
  Object.assign(player, { health: 1e6, maxHealth: 1e6 });
  await stage.prepare(CROWD);
  for (const foe of [...stage.foes]) stage.remove(foe);
  const [x, y, z] = world.body.pos;
  const search = new SpawnSearch(stage.collider, [x, y + SPAWN_EYE, z], 0, 0, () => false, stage.random);
  for (let n = 0; n < count; n++) {
    const spot = search.find({ minDistance: 1, maxDistance: 14, lineOfSightCheck: false }, 30) ?? [x, y, z];
    const id = CROWD[n % CROWD.length]!;
    const yaw = Math.atan2(x - spot[0], z - spot[2]);
    const foe = stage.add(createFoe(id, 5, stage.random), { feet: spot, yaw, owner: 'place' });
    foe.ai.struckBy(fights.player, 0, stage);
  }
  measure(stage, 240);
  const fighting = measure(stage, 600);
  const noticed = stage.fighters.filter(({ detected }) => detected).length;
  for (const foe of [...stage.foes]) stage.remove(foe);
  for (let n = 0; n < SLEEPING_FOES; n++) {
    const away = ASLEEP_DISTANCE_M + n;
    stage.add(createFoe(CROWD[n % CROWD.length]!, 5, stage.random), {
      feet: [x + away, y, z],
      yaw: 0,
      owner: 'place',
    });
  }
  const asleep = measure(stage, 600);
  const begun = performance.now();
  for (let ray = 0; ray < RAYS; ray++) {
    stage.collider.raycast([x, y + SPAWN_EYE, z], [Math.sin(ray), 0, Math.cos(ray)], 30);
  }
  const raysMs = performance.now() - begun;
  for (const foe of [...stage.foes]) stage.remove(foe);
  return {
    foes: noticed,
    fightMs: fighting.median,
    fightWorstMs: fighting.worst,
    asleepMs: asleep.median,
    raysMs,
  };
}
