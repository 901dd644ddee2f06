/** Mod Better Ambience: each dungeon gets its own fog colour and brightness. */

import { hashPoint } from '../land/ground/noise';
import type { Surroundings } from '../render/types';
import { isActive, modSettingsOf, watchMod } from '../systems/settings/modSettings';
import { AMBIENCE } from './videoSettings';
import type { WorldRuntime } from './worldRuntime';

/** Fog colours in linear light: mould, rust, deep water, dust, ash, embers. */
const FOGS = [
  [0.018, 0.034, 0.02],
  [0.042, 0.024, 0.014],
  [0.012, 0.03, 0.044],
  [0.042, 0.036, 0.024],
  [0.028, 0.028, 0.034],
  [0.05, 0.014, 0.01],
] as const;
/** Brightness factor at the middle of the slider. */
const MIDDLE_BRIGHTNESS = 0.9;

type Indoors = Extract<Surroundings, { kind: 'indoors' }>;

/** A value between `low` and `high`, the same at every visit. */
const within = (low: unknown, high: unknown, mapId: number, salt: number): number =>
  Number(low) + (Math.max(Number(high), Number(low)) - Number(low)) * hashPoint(mapId, salt, 83);

function airOf(mapId: number, plain: Indoors): Indoors {
  const own = modSettingsOf(AMBIENCE);
  const colour = FOGS[Math.floor(hashPoint(mapId, 0, 83) * FOGS.length)]!;
  const light = MIDDLE_BRIGHTNESS * 2 * (1 - Number(own['DungeonLighting.dungeonDarkness']));
  const hasFog = own['DungeonFog.enableFog'] === true;
  const tint =
    hasFog && own['DungeonLighting.enableFogAmbientEffect']
      ? Number(own['DungeonLighting.fogAmbientEffect'])
      : 0;
  const brightest = Math.max(...colour);
  const ambient = (plain.ambient ?? [0, 0, 0]).map(
    (part, i) => part * light * (1 - tint + (tint * colour[i]!) / brightest),
  );
  const start = within(own['DungeonFog.minFogStart'], own['DungeonFog.maxFogStart'], mapId, 1);
  const reach = within(own['DungeonFog.minFogDistance'], own['DungeonFog.maxFogDistance'], mapId, 2);
  return {
    ...plain,
    ambient: [ambient[0]!, ambient[1]!, ambient[2]!],
    ...(hasFog ? { fog: { start, end: start + reach, colour } } : {}),
  };
}

/** Applies the mod to each dungeon that the player enters. Returns the unsubscribe function. */
export function keepDungeonAir({ controller, sky, drawing }: WorldRuntime): () => void {
  let air: Indoors | null = null;
  const breathe = () => {
    const { mode, surroundings, location } = controller.scene;
    const isOwn = mode === 'dungeon' && surroundings.kind === 'indoors' && isActive(AMBIENCE);
    air = isOwn && location ? airOf(location.mapTableData.mapId, surroundings) : null;
  };
  const undo = [
    controller.entered.on(breathe),
    watchMod(AMBIENCE, breathe),
    drawing.on(() => {
      if (air) sky.environment.surroundings = air;
    }),
  ];
  return () => {
    for (const stop of undo) stop();
  };
}
