/** Lifts a swimmer's eyes with the waves. Each crest would else go over them, and they would see the bed as if dry. */

import { smoothstep } from '../../core/maths/scalar';
import { swellAt } from '../../land/water/swell';
import type { Uses } from '../uses';

type Sea = Uses<'body' | 'control' | 'controller' | 'groundHeight' | 'renderer' | 'sky' | 'streamer'>;

/** Metres below the surface at which waves no longer move a diver. */
const STILL_DEPTH_M = 1;
/** Fraction per second in which a player who begins to swim follows the waves. */
const RATE = 6;

/** Returns the unsubscribe function. */
export function floatOnWaves(world: Sea): () => void {
  const { control } = world;
  /** 0 on firm ground, 1 while swimming. */
  let share = 0;
  control.waves = (seconds) => {
    if (world.controller.mode !== 'exterior') share = 0;
    else share += (Number(world.body.isPlayerSwimming) - share) * (1 - Math.exp(-RATE * seconds));
    return share > 0.001 ? share * waveUnder(world, seconds) : 0;
  };
  return () => {
    control.waves = () => 0;
  };
}

/** At the time of the frame that is drawn next. */
function waveUnder(world: Sea, seconds: number): number {
  const { body, controller, renderer, sky, streamer } = world;
  if (!renderer.look.stirs) return 0;
  const [x, y, z] = body.eye;
  const level = controller.scene.waterAt(x, z) ?? 0;
  const corner = streamer.pixelTranslation(streamer.current.x, streamer.current.y);
  const wave = swellAt(
    x - corner[0],
    z - corner[2],
    level - world.groundHeight(x, z),
    sky.environment.air.wind,
    renderer.waveSeconds + seconds,
  );
  return wave * smoothstep(-STILL_DEPTH_M, 0, y - level);
}
