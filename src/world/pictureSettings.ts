/** What the player's settings make of the picture and of how much land is in sight, now and after every change. */

import type { Renderer } from '../render/renderer';
import { watchMod } from '../systems/settings/modSettings';
import { watchSetting } from '../systems/settings/settings';
import type { WorldStreamer } from './streaming/worldStreamer';

/** The switch for what stands in the wild. */
export const WILDERNESS = 'worldOfCorvelline';

/**
 * Indexed directly by the grade of 'GroundSharpness', so a new grade needs an entry here.
 */
const GROUND_SAMPLES = { off: 1, default: 4, max: 16 } as const;
const CLOUDS = { low: 0, default: 1, high: 2 } as const;
/**
 * 'quarter' becomes 0.25 in the renderer's look.
 */
const GRASS = { off: 0, quarter: 0.25, half: 0.5, full: 1 } as const;

/**
 * Connects settings to the renderer's look and returns what the watch functions return, in the
 * order of the list. The look is replaced as a whole, so a callback copies `renderer.look` at the
 * moment it runs and overrides just its own fields. With a copy taken once at the start, changing
 * the brightness would undo an earlier change of the clouds.
 */
export function followPictureSettings(renderer: Renderer, streamer: WorldStreamer): (() => void)[] {
  // The wilderness switch is the exception: it leaves the look alone and rebuilds the land.
  return [
    watchMod(WILDERNESS, () => streamer.rebuildAll()),
    watchSetting('Video', 'LandViewDistance', (landDistance) => {
      // The streamer and the renderer hold the distance separately, so both must be given the same
      // value.
      streamer.distance = landDistance;
      renderer.setLook({ ...renderer.look, landDistance });
    }),
    watchSetting('Video', 'RetroPicture', (retro) =>
      renderer.setLook({ ...renderer.look, style: retro ? 'classic' : 'enhanced' }),
    ),
    watchSetting('Video', 'Brightness', (brightness) => renderer.setLook({ ...renderer.look, brightness })),
    watchSetting('Video', 'GroundSharpness', (grade) =>
      renderer.setLook({ ...renderer.look, groundSamples: GROUND_SAMPLES[grade] }),
    ),
    watchSetting('Video', 'FirstPersonLighting', (litHands) =>
      renderer.setLook({ ...renderer.look, litHands }),
    ),
    watchSetting('Video', 'RenderScale', (scale) => renderer.setLook({ ...renderer.look, scale })),
    watchSetting('Video', 'EnhancedLighting', (on) =>
      renderer.setLook({ ...renderer.look, bloom: on, shadows: on }),
    ),
    watchSetting('Video', 'Wind', (wind) => renderer.setLook({ ...renderer.look, sways: wind === 'sway' })),
    watchSetting('Video', 'CloudQuality', (quality) =>
      renderer.setLook({ ...renderer.look, clouds: CLOUDS[quality] }),
    ),
    watchSetting('Video', 'WaterQuality', (quality) =>
      renderer.setLook({ ...renderer.look, mirrors: quality === 'full' }),
    ),
    watchSetting('Video', 'EnhancedEnvironments', (heavens) =>
      renderer.setLook({ ...renderer.look, heavens }),
    ),
    watchSetting('Video', 'Grass', (amount) => renderer.setLook({ ...renderer.look, grass: GRASS[amount] })),
  ];
}
