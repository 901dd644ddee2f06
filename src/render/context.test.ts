/*
 * Runs the renderer and its texture sheets against a fake WebGL context, so the tests need no
 * graphics card. The fake gives a number to each constant and a plain object to each call that
 * creates something, and it adds up the bytes of texture storage. Two tests judge a frame by the
 * triangle count that the renderer reports after `endFrame`. The last one reads the byte total and
 * the sheet and layer that each texture gets.
 */
import { expect, test, vi } from 'vitest';
import { airOf, type Weather } from '../land/weather/weather';
import { Gpu } from './gl/gpu';
import { Renderer } from './renderer';
import { Archives } from './textures/archives';
import { Sheets } from './textures/sheets';
import type { Camera, Environment } from './types';

/**
 * A WebGL context that draws nothing, but counts the memory of its textures and knows which objects belong to which
 * context.
 */
function testCard() {
  // Number of the current context. Objects carry the number from the time they were made, and
  // `restore` raises it.
  let context = 0;
  let bytes = 0;
  let bound: { context: number; bytes?: number } | null = null;
  const answers: Record<string, (...given: never[]) => unknown> = {
    getParameter: () => 2048,
    getExtension: () => ({ COMPLETION_STATUS_KHR: 1 }),
    // Every status of a program from before the last `restore` is false, so a renderer that keeps
    // old programs cannot become ready.
    getProgramParameter: (program: { context: number }) => program.context === context,
    checkFramebufferStatus: () => gl['FRAMEBUFFER_COMPLETE'],
    isContextLost: () => false,
    bindTexture: (_target: number, texture: typeof bound) => {
      bound = texture;
    },
    texStorage3D: (
      _target: number,
      _levels: number,
      _format: number,
      w: number,
      h: number,
      layers: number,
    ) => {
      // Four bytes per texel of the largest level; smaller mip levels are not counted.
      bound!.bytes = w * h * layers * 4;
      bytes += bound!.bytes;
    },
    deleteTexture: (texture: { bytes?: number }) => {
      bytes -= texture.bytes ?? 0;
    },
  };
  // A name with a capital first is a constant: its letters are hashed, so the same name gives the
  // same number each time, as ONE gives 286943. Any other name without an answer above becomes a
  // function that returns a new object marked with the current context.
  const gl = new Proxy({} as Record<string, number>, {
    get: (_, name: string) =>
      /^[A-Z]/.test(name)
        ? [...name].reduce((sum, letter) => sum * 31 + letter.charCodeAt(0), 7)
        : (answers[name] ?? (() => ({ context }))),
  });
  const listeners = new Map<string, (event: Event) => void>();
  const canvas = {
    width: 640,
    height: 360,
    getContext: () => gl,
    addEventListener: (name: string, listener: () => void) => listeners.set(name, listener),
  } as unknown as HTMLCanvasElement;
  const lose = () => listeners.get('webglcontextlost')!({ preventDefault: () => {} } as Event);
  const restore = () => {
    // Must come before the listener runs, so that what it creates belongs to the new context.
    context++;
    listeners.get('webglcontextrestored')!({} as Event);
  };
  return { canvas, lose, restore, bytes: () => bytes };
}

const camera: Camera = { position: [0, 0, 0], yaw: 0, pitch: 0, roll: 0, fieldOfView: 1 };
const environment: Environment = {
  minutes: 720,
  seconds: 0,
  season: 'summer',
  air: airOf('sunny'),
  surroundings: { kind: 'indoors', ambient: [1, 1, 1], visibility: 50 },
  submerged: false,
};

test('rain and snow are not drawn under water', () => {
  const renderer = new Renderer(testCard().canvas);
  const trianglesIn = (weather: Weather, submerged: boolean) => {
    const outdoors = {
      ...environment,
      air: airOf(weather),
      surroundings: { kind: 'outdoors' },
      submerged,
    } as const;
    renderer.beginFrame(camera, outdoors, 1 / 60);
    renderer.endFrame();
    return renderer.figures.triangles;
  };
  for (const weather of ['rain', 'snow'] as const) {
    expect(trianglesIn(weather, false)).toBeGreaterThan(trianglesIn('sunny', false));
    expect(trianglesIn(weather, true)).toBe(trianglesIn('sunny', true));
  }
});

test('after the context was lost twice all programs are ready, and queued draws of the time between are dropped', () => {
  vi.spyOn(console, 'warn').mockImplementation(() => {});
  const { canvas, lose, restore } = testCard();
  const renderer = new Renderer(canvas);
  const door = renderer.createMesh(
    {
      positions: new Float32Array([0, 0, 5, 1, 0, 5, 0, 1, 5]),
      normals: new Float32Array(9),
      uvs: new Float32Array(6),
      indices: new Uint32Array([0, 1, 2]),
      subMeshes: [{ textureArchive: 1, textureRecord: 0, startIndex: 0, primitiveCount: 1 }],
    },
    'door',
  );
  const frame = () => {
    renderer.beginFrame(camera, environment, 1 / 60);
    renderer.drawMesh(door, [1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1], null);
    renderer.endFrame();
    return renderer.figures.triangles;
  };
  const before = frame();
  // Each round queues 60 draws of the door while the context is lost. If any were kept, the last
  // frame would count more triangles than `before`.
  for (let time = 0; time < 2; time++) {
    lose();
    for (let lost = 0; lost < 60; lost++) frame();
    restore();
  }
  // `isReady` is read before the extra frame is drawn, so that frame cannot help it become true.
  expect([renderer.isReady, frame()]).toEqual([true, before]);
});

test('eight textures of odd sizes take little memory, and those whose sides divide 128 share a sheet', () => {
  const { canvas, bytes } = testCard();
  const archives = new Archives();
  // Records 0 to 7 have sides of 65, 85 and so on up to 205; later ones take turns with 32, 64 and
  // 128.
  const side = (record: number) => (record < 8 ? 65 + record * 20 : [32, 64, 128][record % 3]!);
  const getRecord = (record: number) => ({
    frames: [
      {
        width: side(record),
        height: side(record),
        data: null,
        palette: null,
        colours: new Uint8Array(side(record) ** 2 * 4),
      },
    ],
    framesPerSecond: 0,
    worldWidth: 1,
    worldHeight: 1,
    glows: false,
  });
  archives.add({ archive: 1, recordCount: 200, getRecord });
  const sheets = new Sheets(new Gpu(canvas), archives);
  for (let record = 0; record < 8; record++) sheets.place(`1_${record}`);
  // The eight pictures alone have 162,600 pixels, about 0.65 MB, so the limit is on what the
  // sheets reserve beyond them. It is checked before the next 100 are placed, which would add to
  // the total.
  expect(bytes() / 1e6).toBeLessThan(15);
  const places = Array.from({ length: 100 }, (_, record) => sheets.place(`1_${8 + record}`));
  expect(new Set(places.map(({ sheet }) => sheet)).size).toBe(1);
  expect(new Set(places.map(({ layer }) => layer)).size).toBe(100);
});
