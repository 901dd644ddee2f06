/** Presets for all settings that affect the frame rate. */

import type { OptionKey, OptionValue } from './options';
import { readSetting, writeSetting } from './settings';

/**
 * Maps a preset name to four Video options, writes them as ordinary settings, and finds the name
 * again by comparing the current values. The chosen name itself is not stored, so changing one of
 * the four by hand can leave no match.
 */
type Video<K extends OptionKey<'Video'>> = OptionValue<'Video', K>;

interface Preset {
  readonly RenderScale: Video<'RenderScale'>;
  readonly LandViewDistance: Video<'LandViewDistance'>;
  readonly EnhancedLighting: Video<'EnhancedLighting'>;
  readonly Grass: Video<'Grass'>;
}

/**
 * `high` and `highest` differ only in LandViewDistance, 4 against 6. Two equal presets could not
 * be told apart: the first would be reported for both.
 */
export const GRAPHICS_PRESETS = {
  lowest: { RenderScale: 0.5, LandViewDistance: 2, EnhancedLighting: false, Grass: 'off' },
  low: { RenderScale: 0.75, LandViewDistance: 3, EnhancedLighting: false, Grass: 'quarter' },
  middle: { RenderScale: 0.9, LandViewDistance: 4, EnhancedLighting: true, Grass: 'half' },
  high: { RenderScale: 1, LandViewDistance: 4, EnhancedLighting: true, Grass: 'full' },
  highest: { RenderScale: 1, LandViewDistance: 6, EnhancedLighting: true, Grass: 'full' },
} as const satisfies Record<string, Preset>;

export type GraphicsPreset = keyof typeof GRAPHICS_PRESETS;

export function applyGraphicsPreset(name: GraphicsPreset): void {
  const { RenderScale, LandViewDistance, EnhancedLighting, Grass } = GRAPHICS_PRESETS[name];
  // A field added to Preset must be written here too, as currentPreset compares every field.
  writeSetting('Video', 'RenderScale', RenderScale);
  writeSetting('Video', 'LandViewDistance', LandViewDistance);
  writeSetting('Video', 'EnhancedLighting', EnhancedLighting);
  writeSetting('Video', 'Grass', Grass);
}

/** The preset that matches the current settings; undefined if none does. */
export const currentPreset = (): GraphicsPreset | undefined =>
  (Object.keys(GRAPHICS_PRESETS) as GraphicsPreset[]).find((name) => {
    const preset: Preset = GRAPHICS_PRESETS[name];
    // Equality is exact: a RenderScale of 0.95 matches no preset.
    return (Object.keys(preset) as (keyof Preset)[]).every(
      (key) => readSetting('Video', key) === preset[key],
    );
  });
