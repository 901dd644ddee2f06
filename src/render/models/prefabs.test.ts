/*
 * Checks how a replacement prefab is placed in a node tree, and how particles take their size,
 * visibility and motion from the node they belong to. Fixed data and a random source that returns
 * 0.5 make the results exact: random deviations cancel to zero, and ranges give their middle. The
 * particle tests use real nodes as sources, so they also cover scale and activity inherited from a
 * parent.
 */
import { describe, expect, it } from 'vitest';
import type { Vec3 } from '../../core/units';
import {
  type Particle,
  ParticleSystem,
  particleDrawList,
  particleSizeAt,
  type Simulation,
} from './particles';
import { instantiateReplacement, type ModelSet, type Prefab, SceneNode } from './prefabs';

/**
 * Sizes blend halfway between 0 and the keyed curve. At half its life the curve is 1, so the
 * factor is 0.5; at the end it is 2, so the factor is 1. `y` and `z` are ignored as the axes are
 * not separate.
 */
const DROPS: Simulation = {
  rate: 10,
  lifetime: [1, 1],
  startSize: [2, 2],
  speed: [0, 0, 1],
  spread: [0, 0, 0],
  around: [0, 0, 0],
  weight: 0,
  size: {
    separateAxes: false,
    curve: {
      between: [
        0,
        {
          keys: [
            [0, 0],
            [1, 2],
          ],
        },
      ],
    },
    y: 1,
    z: 1,
  },
  scaling: 'Shape',
  most: 30,
};
/**
 * The position of 5, 5, 5 must not show in the result, since the player's place replaces it.
 */
const BOAT: Prefab = {
  name: 'Skiff',
  position: [5, 5, 5],
  children: [{ name: 'mast', position: [0, 0, 2], components: ['drops', 'hull'] }],
};
const models: ModelSet = {
  prefab: (key) => (key === 'skiff' ? BOAT : null),
  components: { drops: { kind: 'ParticleSystem', simulation: DROPS }, hull: { kind: 'Mesh', model: 7 } },
};
/** Half a turn to the right of north. */
const rotation = [0, Math.SQRT1_2, 0, Math.SQRT1_2];
const context = {
  models,
  particleRandom: () => 0.5,
  player: () => ({ position: [1, 2, 3] as Vec3, rotation }),
};

describe('a prefab instance', () => {
  it('is placed at the player, whatever its parent is', () => {
    const parent = new SceneNode({ name: 'harbour', position: [10, 0, 0], scale: [2, 2, 2] });
    const root = instantiateReplacement(context, 'skiff', parent)!;
    expect([root.name, root.parent]).toEqual(['Skiff [Replacement]', parent]);
    // Indices 12 to 14 hold the translation. Rounding removes the small errors of the rotation.
    // The mast's offset of 2 along z turns to x, so it lies at 1 + 2 = 3; the parent's scale would
    // have made it 4.
    const lies = (node: SceneNode) => [...node.worldMatrix()].slice(12, 15).map(Math.round);
    // The player looks east, and the size is the prefab's own.
    expect([lies(root), lies(root.children[0]!)]).toEqual([
      [1, 2, 3],
      [3, 2, 3],
    ]);
    expect(instantiateReplacement(context, 'galley', parent)).toBeNull();
  });
});

describe('particles of a node', () => {
  const drop = (startLifetime: number, remainingLifetime: number): Particle => ({
    position: [0, 0, 0],
    velocity: [0, 0, 0],
    rotation: 0,
    startSize: [2, 4, 6],
    startLifetime,
    remainingLifetime,
  });

  // Age is clamped: 5 of 2 seconds remaining gives 1 - 2.5 = -1.5, which becomes 0. A lifetime of
  // 0 is divided as 1, which gives age 1.
  it.each([
    ["starts with the curve's first value", drop(2, 2), [0, 0, 0]],
    ['is between two curves', drop(2, 1), [1, 2, 3]],
    ["ends with the curve's last value", drop(2, 0), [2, 4, 6]],
    ['is never below age 0', drop(2, 5), [0, 0, 0]],
    ['is at the end without a lifetime', drop(0, 0), [2, 4, 6]],
  ])('size of a particle: %s', (_, particle, size) => {
    expect(particleSizeAt({ _sim: DROPS }, particle)).toEqual(size);
  });

  // The node's own scale is 3, and 3 × 2 = 6 with its parent's.
  it.each([
    ['Local', 3],
    ['Hierarchy', 6],
    ['Shape', 1],
  ] as const)('scales particles by the chosen part of the hierarchy: %s', (scaling, share) => {
    const parent = new SceneNode({ name: 'ship', scale: [2, 2, 2] });
    const node = new SceneNode({ name: 'bow', scale: [3, 3, 3] });
    parent.hang(node);
    const system = new ParticleSystem(node, { ...DROPS, size: null, scaling }, () => 0.5);
    system.setParticles([drop(1, 1)]);
    expect(particleDrawList(system)[0]!.size).toEqual([2 * share, 4 * share, 6 * share]);
    // Hiding the parent empties the draw list, but the system keeps its particle.
    parent.activeSelf = false;
    expect(particleDrawList(system)).toEqual([]);
    expect(system.particleCount).toBe(1);
  });

  it('go on when it stops emitting', () => {
    const system = new ParticleSystem(new SceneNode({ name: 'bow' }), DROPS, () => 0.5);
    // 10 per second for 0.5 seconds makes 5 drops. They are born after the movement step, so they
    // move in the next update: 0.25 seconds at speed 1.
    system.update(0.5);
    system.stop();
    system.update(0.25);
    expect(system.particles.map(({ position }) => position)).toEqual(
      Array.from({ length: 5 }, () => [0, 0, 0.25]),
    );
    // The drops have 0.75 seconds left, so this update ends them all, and a stopped system adds
    // none.
    system.update(1);
    expect(system.particleCount).toBe(0);
  });
});
