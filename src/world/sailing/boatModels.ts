/** Scene prefabs of the boats: the parts of each hull, their animations, and spray and wake. */

import boatAnimations from '../../../data/animations/boats.json';
import { readAnimationTable } from '../../assets/animationTable';
import type { Vec3 } from '../../core/units';
import { HULLS, type Hull } from '../../life/sea/hulls';
import type { Simulation } from '../../render/models/particles';
import type { ComponentSpec, ModelSet, Prefab, SceneNode } from '../../render/models/prefabs';
import type { SceneArt } from '../../scenes/sceneArt';

/** Part numbers in the animation table. */
const PATH = { rightOar: 1, leftOar: 2, helm: 3, sail: 4, door: 5, headsail: 6 } as const;

/** Length in metres of the stay that the headsail's model was made for. */
const MODEL_STAY_LENGTH = 8;
/** Belly of a sail without wind, as a fraction of the model's. */
const SLACK_BELLY = 0.15;
/** Metres from the rowlock to where the blade enters the water: outwards and ahead. */
const [BLADE, BLADE_AHEAD] = [1.5, 0.9];

const SHRINKS = {
  separateAxes: false,
  curve: {
    keys: [
      [0, 0.5],
      [0.3, 1],
      [1, 0.2],
    ],
  },
  y: 1,
  z: 1,
} as const;
/** Particle settings of bow spray, wake, and oar splashes. */
const WATER = {
  spray: {
    rate: 16,
    lifetime: [0.4, 0.8],
    startSize: [0.4, 1],
    speed: [0, 2.2, 0.6],
    spread: [1.3, 0.9, 0.6],
    around: [0.35, 0.1, 0.5],
    weight: 6,
    size: SHRINKS,
    scaling: 'Local',
    most: 24,
  },
  wake: {
    rate: 7,
    lifetime: [0.7, 1.5],
    startSize: [0.35, 0.8],
    speed: [0, 0.5, -0.4],
    spread: [0.4, 0.3, 0.3],
    around: [1, 0.05, 0.4],
    weight: 1.2,
    size: SHRINKS,
    scaling: 'Hierarchy',
    most: 14,
  },
  // Rate 0: each stroke of an oar emits its splash itself.
  oar: {
    rate: 0,
    lifetime: [0.2, 0.3],
    startSize: [0.2, 0.3],
    speed: [0, 0.8, 0],
    spread: [0.2, 0.2, 0.2],
    around: [0.1, 0, 0.1],
    weight: 5,
    size: SHRINKS,
    scaling: 'Shape',
    most: 6,
  },
  splash: {
    rate: 0,
    lifetime: [0.35, 0.6],
    startSize: [0.5, 0.9],
    speed: [0, 1.3, 0],
    spread: [0.6, 0.4, 0.6],
    around: [0.2, 0, 0.2],
    weight: 6,
    size: SHRINKS,
    scaling: 'Shape',
    most: 12,
  },
} as const satisfies Record<string, Simulation>;

const components: Record<string, ComponentSpec> = Object.fromEntries(
  Object.entries(WATER).map(([name, simulation]) => [name, { kind: 'ParticleSystem', simulation }]),
);
const drawn = (model: number | null): readonly string[] => {
  if (model === null) return [];
  components[`model ${model}`] = { kind: 'Mesh', model };
  return [`model ${model}`];
};
const moved = (rig: string | null | undefined): readonly string[] => {
  if (!rig) return [];
  components[rig] = { kind: 'Animator', rig };
  return [rig];
};

/** A yard with the sail that hangs from it, set and furled. */
const yard = (
  { yard: height, spar, sail, furled, sailRigs }: Hull,
  mast: number,
  number: number,
): Prefab => ({
  name: 'yard',
  position: [0, height ?? 0, mast],
  components: [...drawn(spar), ...moved(sailRigs[number])],
  children: [
    {
      name: 'canvas',
      children: [{ name: 'sail', path: PATH.sail, scale: [1, 1, SLACK_BELLY], components: drawn(sail) }],
    },
    { name: 'furled', components: drawn(furled) },
  ],
});

function stay({ tack, peak, headsail, stayRig }: Hull): readonly Prefab[] {
  if (headsail === null || !tack || !peak) return [];
  const [up, ahead] = [peak[1] - tack[1], peak[2] - tack[2]];
  const scale = Math.hypot(up, ahead) / MODEL_STAY_LENGTH;
  const sail: Prefab = { name: 'headsail', path: PATH.headsail, components: drawn(headsail) };
  return [
    {
      name: 'stay',
      position: tack,
      turned: [(Math.atan2(ahead, up) * 180) / Math.PI, 0, 0],
      scale: [scale, scale, scale],
      components: moved(stayRig),
      children: [{ name: 'sheet', children: [sail] }],
    },
  ];
}

/** The left oar is the right one turned by 180 degrees, and has its own animation. */
function oars({ rowlock, oar }: Hull): readonly Prefab[] {
  if (!rowlock || oar === null) return [];
  const [x, y, z] = rowlock;
  const splash = (side: 1 | -1): Prefab => ({
    name: 'blade',
    position: [side * (x + BLADE), 0, z + BLADE_AHEAD],
    components: ['oar', 'splash'],
  });
  const part = (path: number): Prefab => ({ name: 'oar', path, components: drawn(oar) });
  return [
    { name: 'rowlock', position: [x, y, z], children: [part(PATH.rightOar)] },
    { name: 'rowlock', position: [-x, y, z], turned: [0, 180, 0], children: [part(PATH.leftOar)] },
    splash(1),
    splash(-1),
  ];
}

/** The chest under the captain's bunk, placed relative to the cabin's door. */
const bunk = ({ hinge }: Hull): readonly Prefab[] =>
  hinge ? [{ name: 'chest', position: [-1.75, hinge[1], hinge[2] - 3.9] }] : [];

/** Spray and wake scale with the beam of the hull. */
function sprays(name: 'bow' | 'stern', { length, beam }: Hull, components: readonly string[]): Prefab {
  const broad = beam / 1.7;
  const end = (length / 2) * (name === 'bow' ? 1 : -1);
  return { name, position: [0, 0, end], scale: [broad, broad, broad], components };
}

const part = (name: 'helm' | 'door', position: Vec3 | null, own: readonly string[]): readonly Prefab[] =>
  position ? [{ name, path: PATH[name], position, components: own }] : [];

const prefabs = new Map(
  HULLS.map((hull): readonly [string, Prefab] => [
    hull.name,
    {
      name: hull.name,
      components: [...drawn(hull.model), ...moved(hull.rig)],
      children: [
        ...hull.masts.map((mast, number) => yard(hull, mast, number)),
        ...stay(hull),
        ...part('helm', hull.steers, drawn(hull.rudder)),
        ...part('door', hull.hinge, [...drawn(hull.door), ...moved(hull.doorRig)]),
        ...oars(hull),
        ...bunk(hull),
        sprays('bow', hull, ['spray']),
        sprays('stern', hull, ['wake']),
      ],
    },
  ]),
);

export const BOAT_MODELS: ModelSet = {
  prefab: (key) => prefabs.get(key) ?? null,
  components,
  animation: readAnimationTable(boatAnimations),
};

export interface BoatAssets {
  readonly flats: readonly (readonly [archive: number, record: number])[];
  readonly models: readonly number[];
}

const warned = new Set<string>();
function warnOnce(key: string, what: string): void {
  if (warned.has(key)) return;
  warned.add(key);
  console.warn(`[come-sail-away] ${what}`);
}

/** Loads the textures and models of boats. A failure is logged once, and that part stays invisible. */
export async function preloadBoatAssets(art: SceneArt, { flats, models }: BoatAssets): Promise<void> {
  for (const [archive, record] of flats) {
    try {
      const pictures = await art.data.archive(archive);
      if (pictures && pictures.recordCount > record) await art.showArchives([archive]);
    } catch {
      warnOnce(
        `flat:${archive}`,
        `TEXTURE.${archive} will not load - the boats' flats of it stand invisible`,
      );
    }
  }
  for (const id of models) {
    try {
      await art.prepareModels([id]);
      art.gpuMesh(id);
    } catch {
      warnOnce(`model:${id}`, `model ${id} will not load`);
    }
  }
}

const single = Math.fround;

/** Moves a boat and the water that she threw up when the floating origin moves. */
export function shiftBoat(root: SceneNode, offset: Vec3): void {
  for (const axis of [0, 1, 2] as const)
    root.position[axis] = single(single(root.position[axis]) + single(offset[axis]));
  for (const node of root.walk()) {
    for (const { system } of node.getComponents('ParticleSystem')) {
      // Emitted particles move along, but the wake stops; it starts again with the next trip.
      if (node.name === 'stern') system?.stop();
      if (!system || system.particleCount === 0) continue;
      for (const { position } of system.particles)
        for (const axis of [0, 1, 2] as const) position[axis] += offset[axis];
    }
  }
}
