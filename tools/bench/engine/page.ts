/**
 * Runs in the game's page: both engines draw the same scene in turn while the camera rotates. The game itself is
 * paused.
 */

import { listenToGl, recordScene, splitMultiDraws } from './drawnScene';
import { startEngine } from './engineScene';

interface Camera {
  yaw: number;
  readonly position: ArrayLike<number>;
  readonly fieldOfView: number;
}

/** The parts of the game that the comparison uses. `?hands` exposes them. */
interface Game {
  readonly renderer: {
    beginFrame(camera: Camera, environment: unknown, seconds: number): void;
    endFrame(): void;
  };
  readonly control: { readonly camera: Camera };
  readonly sky: { readonly environment: unknown };
  readonly controller: { readonly scene: { draw(position: ArrayLike<number>): void } };
}

interface Engine {
  readonly canvas: HTMLCanvasElement;
  readonly frame: (yaw: number, seconds: number) => void;
}

const { world } = (globalThis as unknown as { hands: { world: Game } }).hands;
const nextFrame = window.requestAnimationFrame.bind(window);
const engines: Record<string, Engine> = {};

const yawAt = (frame: number, frames: number) => (frame / frames) * Math.PI * 2;
const contextOf = ({ canvas }: Engine) => canvas.getContext('webgl2')!;

function drawOurs(yaw: number, seconds: number): void {
  const { renderer, control, sky, controller } = world;
  control.camera.yaw = yaw;
  renderer.beginFrame(control.camera, sky.environment, seconds);
  controller.scene.draw(control.camera.position);
  renderer.endFrame();
}

export async function begin(): Promise<void> {
  window.requestAnimationFrame = () => 0;
  const canvas = document.querySelector<HTMLCanvasElement>('main canvas')!;
  engines['ours'] = { canvas, frame: drawOurs };
  const scene = await recordScene(canvas, world.control.camera.position, () => {
    for (let frame = 0; frame < 24; frame++) drawOurs(yawAt(frame, 24), 0);
  });
  const other = document.createElement('canvas');
  other.width = canvas.width;
  other.height = canvas.height;
  // Above the game's canvas, so that screenshots show it.
  other.style.cssText = 'position:fixed;inset:0;z-index:1000;display:none';
  document.body.append(other);
  engines['theirs'] = { canvas: other, frame: startEngine(other, scene, world.control.camera.fieldOfView) };
  // The browser's own cost of an empty frame.
  engines['nothing'] = { canvas, frame: () => {} };
}

const pixel = new Uint8Array(4);

/** Blocks until the GPU has finished. */
const waitForGpu = (gl: WebGL2RenderingContext) =>
  gl.readPixels(0, 0, 1, 1, gl.RGBA, gl.UNSIGNED_BYTE, pixel);

/**
 * Draws one turn of the camera between two performance marks. Without `pixels` the scripts run, but nothing is
 * rasterised.
 */
export async function turn(name: string, frames: number, seconds: number, pixels: boolean): Promise<void> {
  const engine = engines[name]!;
  const gl = contextOf(engine);
  engines['theirs']!.canvas.style.display = name === 'theirs' ? 'block' : 'none';
  if (pixels) gl.disable(gl.RASTERIZER_DISCARD);
  else gl.enable(gl.RASTERIZER_DISCARD);
  performance.mark('turning');
  for (let frame = 0; frame < frames; frame++) {
    await new Promise<void>((resolve) => {
      nextFrame(() => {
        engine.frame(yawAt(frame, frames), seconds);
        // A new task, so that its time does not count for the engine's script.
        setTimeout(resolve);
      });
    });
    // Otherwise software rendering would compete with the next frame's script for the processor.
    if (!pixels) waitForGpu(gl);
  }
  waitForGpu(gl);
  performance.mark('turned');
}

/** Average draw calls and triangles per frame, over one turn. */
export function count(name: string): { readonly draws: number; readonly triangles: number } {
  const engine = engines[name]!;
  const frames = 24;
  const sum = { draws: 0, triangles: 0 };
  const hear = (corners: number) => {
    sum.draws += 1 / frames;
    sum.triangles += corners / 3 / frames;
  };
  const joinMany = splitMultiDraws(contextOf(engine));
  const stop = listenToGl({
    drawElements: (_gl, _mode: number, corners: number) => hear(corners),
    drawElementsInstanced: (
      _gl,
      _mode: number,
      corners: number,
      _type: number,
      _first: number,
      things: number,
    ) => hear(corners * things),
    drawArrays: (_gl, _mode: number, _first: number, corners: number) => hear(corners),
  });
  for (let frame = 0; frame < frames; frame++) engine.frame(yawAt(frame, frames), 0);
  stop();
  joinMany();
  return sum;
}
