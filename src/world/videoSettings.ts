/** Applies the video settings and mods to the renderer and the streamer, now and after every change. */

import { SEA_DEPTH } from '../land/water/seaBed';
import { seasonAt } from '../land/weather/season';
import { type Foliage, foliageAt } from '../life/wilds/foliage';
import { PLAIN_LOOK, type Renderer } from '../render/renderer';
import type { Look } from '../render/types';
import {
  isActive,
  isModSwitchOn,
  modSettingsOf,
  readModSetting,
  watchMod,
} from '../systems/settings/modSettings';
import { readSetting, watchSetting } from '../systems/settings/settings';
import { enhancedSkinOn, watchPref } from '../systems/settings/uiPrefs';
import type { LandWishes } from './landAround';
import { SEA_MOD } from './sailing/seaMod';
import type { WorldStreamer } from './streaming/worldStreamer';

/** Mods for wilderness sites and for roads and rivers. */
const WILDERNESS = 'worldOfCorvelline';
const ROADS = 'roadsBrackwood';
const MILLS = 'windmillsTolliver';
/**
 * Not part of landWishes: it is asked through wantsGardens, yet a change of it rebuilds the land
 * too.
 */
const GARDENS = 'beautifulTowns';
export const wantsGardens = (): boolean => isActive(GARDENS);
/** Whether camps, ruins and the like stand in the wilderness. */
export const hasWildSites = (): boolean => isActive(WILDERNESS);

/**
 * While the mod is off, its own depth is not read and the default holds. Both landWishes and the
 * watcher of the sea mod ask here, so they agree on the depth.
 */
const wantedDepth = (): number =>
  isActive(SEA_MOD) ? readModSetting(SEA_MOD, 'General.WaterDepth', SEA_DEPTH) : SEA_DEPTH;

/** In the shared world these are the same for everybody, through the shared rules. */
export const landWishes = (): LandWishes => ({
  wilderness: hasWildSites(),
  rained: isModSwitchOn(ROADS, 'RiversAndStreams'),
  smoothRoads: isModSwitchOn(ROADS, 'SmoothRoads'),
  scattered: !readSetting('World', 'RealForests'),
  mills: isActive(MILLS),
  seaDepth: wantedDepth(),
});

/**
 * Without the mod the plain season of that time serves as the foliage.
 */
export const foliageNow = (minutes: number): Foliage =>
  isActive(SEASONS) ? foliageAt(minutes) : seasonAt(minutes);

/**
 * Off means one sample, not zero.
 */
const GROUND_SAMPLES = { off: 1, default: 4, max: 16 } as const;
const CLOUDS = { low: 0, default: 1, high: 2 } as const;
/** Greatest view distance of the classic look, in map pixels. */
const CLASSIC_DISTANCE_PIXELS = 4;
const GRASS = { off: 0, quarter: 0.25, half: 0.5, full: 1 } as const;
/**
 * Translates the names in the settings to those that the renderer knows.
 */
const GRASS_STYLES = { meadow: 'hard', pixel: 'coarse', smooth: 'soft' } as const;

/** Mod with its own dungeon fog, echo and camera shake. */
export const AMBIENCE = 'betterAmbience';
/** Mod with autumn leaves. */
const SEASONS = 'seasonsNimbrelBay';
/** Mod with its own sky. */
const SKIES = 'dynamicSkies';
/** Factor for the number of flakes in fine snow. */
const MORE_FLAKES = 1.8;
/** The mod gives the diameter of a flake, the renderer needs half of it. */
const HALF = 0.5;

/** Sky, rain and snow, as changed by mods. */
function skyLook(): Pick<Look, 'deepSky' | 'haze' | 'falling'> {
  const { deepSky, haze, falling: plain } = PLAIN_LOOK;
  // An empty object while the mod is off, so that both comparisons with true below fail and rain
  // and snow stay plain.
  const rain = isActive(AMBIENCE) ? modSettingsOf(AMBIENCE) : {};
  const fineSnow = rain['BetterRain.enableBetterSnow'] === true;
  const falling = {
    ...plain,
    fineRain: rain['BetterRain.enableBetterRain'] === true,
    fineSnow,
    flakes: plain.flakes * (fineSnow ? MORE_FLAKES : 1),
  };
  // Returns early, because the sky mod's numbers below count only while it is active.
  if (!isActive(SKIES)) return { deepSky, haze, falling };
  const own = modSettingsOf(SKIES);
  // Halved here, as the renderer takes half the diameter: a smallest flake of 0.04 becomes 0.02.
  const smallest = Number(own['MinParticleSize']) * HALF;
  // Fine rain and fine snow are kept from above, but the number of flakes is replaced, so
  // MORE_FLAKES has no effect here: a MaxParticles of 2 gives 2000 with or without fine snow. The
  // upper flake size is never below the lower one, even if the settings are the wrong way round.
  return {
    deepSky: true,
    haze: haze + Number(own['densitySetting']) * 0.4,
    falling: {
      ...falling,
      flakes: Number(own['MaxParticles']) * 1000,
      flakeSize: [smallest, Math.max(smallest, Number(own['MaxParticleSize']) * HALF)],
      square: own['ActivatePixelSnow'] === true,
    },
  };
}

/** How clear the water is. */
function seaLook(): Pick<Look, 'sea'> {
  if (!isActive(SEA_MOD)) return { sea: PLAIN_LOOK.sea };
  const own = modSettingsOf(SEA_MOD);
  // Stronger fog shortens the sight: a distance of 60 at strength 2 gives 30. The lower limit of
  // 0.1 prevents a division by zero, so strength 0 gives ten times the distance.
  return {
    sea: {
      sight:
        Number(own['General.UnderwaterFogDistance']) /
        Math.max(0.1, Number(own['General.UnderwaterFogStrength'])),
      surface: own['General.SpawnWaterSurfaces'] === true,
      dark: own['General.DarkerSurfaceWater'] === true,
      clearAbove: Number(own['General.WaterSurfaceTopTransparency']),
      clearBelow: Number(own['General.WaterSurfaceBottomTransparency']),
    },
  };
}

/**
 * Each handler copies the look that the renderer has at that moment and replaces only its own
 * fields, so that one setting does not undo another. A copy kept from earlier would bring back old
 * values. What changes the land itself goes through streamer.rebuildAll instead.
 */
export function followVideoSettings(renderer: Renderer, streamer: WorldStreamer): (() => void)[] {
  const followMods = () => renderer.setLook({ ...renderer.look, ...skyLook(), ...seaLook() });
  // Run directly, so that the look has the mods' sky and sea before the watchers below are set up.
  followMods();
  const followDistance = () => {
    const seesFar = enhancedSkinOn() && readSetting('Video', 'EnhancedEnvironments');
    const wished = readSetting('Video', 'LandViewDistance');
    // The classic look caps the wish but never raises it: 6 becomes 4, and 3 stays 3. Seeing
    // farther needs both the enhanced skin and EnhancedEnvironments, so followDistance also runs
    // when either of them changes.
    const landDistance = seesFar ? wished : Math.min(wished, CLASSIC_DISTANCE_PIXELS);
    // The streamer and the renderer must get the same distance, or the land that is loaded and the
    // land that is drawn would differ.
    streamer.distance = landDistance;
    renderer.setLook({ ...renderer.look, landDistance });
  };
  // The depth that the land was last built for, as far as this function knows. It lives as long as
  // the watchers do.
  let seaDepth = wantedDepth();
  // The caller gets one function for each watcher, in the order of this list.
  return [
    watchMod(SKIES, followMods),
    watchMod(AMBIENCE, followMods),
    watchMod(SEA_MOD, () => {
      followMods();
      // Fog and transparency change only the look, which is set by now. Rebuilding all land is
      // needed only for another depth, which can also come from switching the mod on or off.
      if (seaDepth === wantedDepth()) return;
      seaDepth = wantedDepth();
      streamer.rebuildAll();
    }),
    watchSetting('World', 'RealForests', () => streamer.rebuildAll()),
    watchSetting('Video', 'EnhancedWater', (stirs) => renderer.setLook({ ...renderer.look, stirs })),
    watchSetting('Video', 'GrassStyle', (style) =>
      renderer.setLook({ ...renderer.look, grassStyle: GRASS_STYLES[style] }),
    ),
    ...([WILDERNESS, ROADS, SEASONS, MILLS, GARDENS] as const).map((mod) =>
      watchMod(mod, () => streamer.rebuildAll()),
    ),
    watchSetting('Video', 'LandViewDistance', followDistance),
    watchPref('skin', followDistance),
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
    watchSetting('Video', 'SteadyShadows', (steadyShadows) =>
      renderer.setLook({ ...renderer.look, steadyShadows }),
    ),
    watchSetting('Video', 'CalmerEye', (calm) => renderer.setLook({ ...renderer.look, calm })),
    watchSetting('Video', 'Wind', (wind) =>
      renderer.setLook({ ...renderer.look, sways: wind !== 'off', wisps: wind === 'wisps' }),
    ),
    watchSetting('Video', 'CloudQuality', (quality) =>
      renderer.setLook({ ...renderer.look, clouds: CLOUDS[quality] }),
    ),
    watchSetting('Video', 'WaterQuality', (quality) =>
      renderer.setLook({ ...renderer.look, mirrors: quality === 'full' }),
    ),
    watchSetting('Video', 'EnhancedEnvironments', (heavens) => {
      renderer.setLook({ ...renderer.look, heavens });
      // Comes after setLook, since followDistance spreads the renderer's look again and so keeps
      // the new heavens.
      followDistance();
    }),
    watchSetting('Video', 'Grass', (amount) => renderer.setLook({ ...renderer.look, grass: GRASS[amount] })),
  ];
}
