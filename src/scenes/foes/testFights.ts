/** A test scene for fights: a floor with walls. Only rendering and sound are replaced. */

import type { CpuMesh } from '../../assets/records';
import type { Fighter, Noticeable } from '../../combat/battlefield';
import { FloatingOrigin } from '../../core/floatingOrigin';
import { seededRandom } from '../../core/random';
import type { MutableVec3, Vec3 } from '../../core/units';
import { SolidWorld } from '../../physics/solidWorld';
import { PlayerMotor, type SoftBody } from '../../player/playerMotor';
import type { Renderer } from '../../render/renderer';
import type { BillboardBatch, Figure, Light } from '../../render/types';
import type { Entity } from '../../rules/entity';
import { createFoe } from '../../rules/foes/createFoe';
import { testCharacter } from '../../rules/testCharacter';
import type { SceneMode } from '../scene';
import type { SceneArt } from '../sceneArt';
import { type SceneServices, Stage } from '../stage';
import { type FightHost, FightStage } from './fightStage';
import type { Foe } from './foe';

const AT_ORIGIN = [1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1];

/** The triangles of a box between two corners. */
export function boxMesh([x0, y0, z0]: Vec3, [x1, y1, z1]: Vec3): CpuMesh {
  const positions = [0, 1, 2, 3, 4, 5, 6, 7].flatMap((n) => [
    n & 1 ? x1 : x0,
    n & 2 ? y1 : y0,
    n & 4 ? z1 : z0,
  ]);
  const indices = [
    [0, 2, 1, 1, 2, 3],
    [4, 5, 6, 5, 7, 6],
    [0, 4, 2, 4, 6, 2],
    [1, 3, 5, 5, 3, 7],
    [0, 1, 4, 1, 5, 4],
    [2, 6, 3, 3, 6, 7],
  ].flat();
  const none = new Float32Array();
  return {
    positions: new Float32Array(positions),
    normals: none,
    uvs: none,
    indices: new Uint32Array(indices),
    subMeshes: [],
  };
}

export interface TestFighter extends Noticeable {
  readonly feet: MutableVec3;
  velX: number;
  velZ: number;
}

export interface TestFight {
  readonly stage: FightStage;
  readonly player: TestFighter;
  readonly host: { -readonly [field in 'enhanced' | 'infighting']: boolean };
  /** All calls of the host in order, to compare fights. */
  readonly log: string[];
  readonly trees: SoftBody[];
  add(id: number, x: number, z: number, yaw?: number): Foe;
  /** Advances the time in frames of 1/60 s, until a condition holds. */
  pass(seconds: number, until?: () => boolean): number;
}

export function testFight(
  seed = 1,
  walls: readonly (readonly [Vec3, Vec3])[] = [],
  mode: SceneMode = 'dungeon',
): TestFight {
  const solid = new SolidWorld();
  const addBox = (key: string, from: Vec3, to: Vec3) => {
    const { positions, indices } = boxMesh(from, to);
    solid.addMesh(key, positions, indices, AT_ORIGIN);
  };
  addBox('floor', [-60, -1, -60], [60, 0, 60]);
  for (const [index, [from, to]] of walls.entries()) addBox(`wall${index}`, from, to);
  const log: string[] = [];
  const trees: SoftBody[] = [];
  const nothing = () => {};
  const figure = (archive: number): Figure => ({
    archive,
    position: [0, 0, 0],
    yaw: 0,
    pose: 'stand',
    poseTime: null,
    scale: 1,
    opacity: 1,
    mirrored: false,
    onlyShade: false,
    tint: [1, 1, 1],
    visible: true,
    inSight: true,
    release: nothing,
  });
  const renderer = {
    hasArchive: () => true,
    spriteSize: () => ({ w: 1, h: 1 }),
    createFigure: figure,
    createBillboardBatch: (): BillboardBatch => ({
      archive: 0,
      record: 0,
      positions: [[0, 0, 0]],
      frame: 0,
      each: [],
      visible: true,
      thins: false,
      floats: false,
      release: nothing,
    }),
    createLight: () => ({ position: [0, 0, 0], release: nothing }) as unknown as Light,
    drawFoeTelegraphs: () => 0,
  } as unknown as Renderer;
  const scene = new Stage(
    { renderer, showArchives: async () => {} } as unknown as SceneArt,
    solid,
    new PlayerMotor(solid),
    { playAt: nothing } as unknown as SceneServices,
    new FloatingOrigin(),
  );
  const player: TestFighter = {
    entity: testCharacter({ health: 200, maxHealth: 200 }),
    feet: [0, 0, 0],
    radius: 0.32,
    height: 1.8,
    velX: 0,
    velZ: 0,
    seen: 1,
    heard: 1,
  };
  const host = {
    player,
    enhanced: true,
    infighting: false,
    stains: true,
    voices: true,
    sparksAt: (middle) => middle,
    minutes: () => 0,
    say: nothing,
    foeName: (foe: Entity) => foe.name,
    addCover: (to: SoftBody[]) => void to.push(...trees),
    mayParley: () => true,
    openPile: nothing,
    pileSign: () => '',
    playerStruck: (lost: number) => void log.push(`struck for ${lost} at ${stage.seconds.toFixed(2)}`),
    foeStruck: (_: Fighter, lost: number) => lost > 0 && log.push('wounded'),
    foeDied: (foe: Foe) => void log.push(`${foe.key} died`),
    spellForWorld: nothing,
    foeYielded: (foe: Foe) => void log.push(`${foe.key} yielded`),
    askJudgement: nothing,
    foeJudged: nothing,
    speakTo: (foe: Foe) => void log.push(`${foe.key} heard`),
  } satisfies FightHost;
  const random = seededRandom(seed);
  const stage = new FightStage(scene, { mode, waterAt: () => null }, host, random);
  return {
    stage,
    player,
    host,
    log,
    trees,
    add(id, x, z, yaw = Math.atan2(-x, -z)) {
      return stage.add(createFoe(id, 3, random), {
        feet: [x, 0, z],
        yaw,
        owner: 'place',
        key: `foe${stage.foes.length}`,
      });
    },
    pass(seconds, until = () => false) {
      let passed = 0;
      for (; passed < seconds && !until(); passed += 1 / 60) stage.update(1 / 60);
      return passed;
    },
  };
}
