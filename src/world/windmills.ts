/** Turns the sails of windmills with the wind. */

import type { WorldRuntime } from './worldRuntime';

/** Radians per metre of wind. The result is limited, so that the sails always turn but never too fast. */
const RADIANS_PER_METRE = 0.16;
const [MIN_SPEED, MAX_SPEED] = [0.2, 1.3];

export function turnWindmills({ drawing, drawn, sky, streamer, controller }: WorldRuntime): () => void {
  let turn = 0;
  const undo = [
    drawn.on((seconds) => {
      const speed = Math.min(MAX_SPEED, Math.max(MIN_SPEED, sky.environment.air.wind * RADIANS_PER_METRE));
      turn = (turn + speed * seconds) % (Math.PI * 2);
    }),
    drawing.on(() => {
      if (controller.mode === 'exterior')
        for (const { wayside } of streamer.nearestFirst) wayside?.drawSails(turn);
    }),
  ];
  return () => {
    for (const stop of undo) stop();
  };
}
