/** A lost graphics context comes back with the same picture. The renderer reads most textures again from the files. */

import path from 'node:path';
import { afterEach, expect, test } from 'vitest';
import { App, value } from '../drive/app';

let app: App | undefined;
afterEach(() => app?.close());

/** Stops the game. Returns the number of colours, and the fraction of the picture that each loss has changed. */
const LOSE_TWICE = `(async () => {
  const nextFrame = window.requestAnimationFrame.bind(window);
  window.requestAnimationFrame = () => 0;
  // The last frame of the game is already requested.
  for (let frame = 0; frame < 2; frame++) await new Promise(nextFrame);
  const { renderer, control, sky, controller } = hands.world;
  const gl = renderer.canvas.getContext('webgl2');
  const { drawingBufferWidth: width, drawingBufferHeight: height } = gl;
  const context = gl.getExtension('WEBGL_lose_context');
  const draw = (seconds) => {
    renderer.beginFrame(control.camera, sky.environment, seconds);
    controller.scene.draw(control.camera.position);
    renderer.endFrame();
  };
  const picture = () => {
    const bytes = new Uint8Array(width * height * 4);
    gl.readPixels(0, 0, width, height, gl.RGBA, gl.UNSIGNED_BYTE, bytes);
    return new Uint32Array(bytes.buffer);
  };
  const change = (one, other) => one.filter((pixel, at) => pixel !== other[at]).length / one.length;
  // Grass and people come in steps.
  const settledPicture = () => {
    for (let last = null; ; ) {
      for (let frame = 0; frame < 40; frame++) draw(0);
      const now = picture();
      if (last && change(now, last) === 0) return now;
      last = now;
    }
  };
  const happens = (name) => new Promise((done) => renderer.canvas.addEventListener(name, done, { once: true }));
  // Old enough for a new shadow map, as there is one after a loss.
  draw(3);
  const before = settledPicture();
  const changes = [];
  for (let time = 0; time < 2; time++) {
    const lost = happens('webglcontextlost');
    context.loseContext();
    await lost;
    const restored = happens('webglcontextrestored');
    setTimeout(() => context.restoreContext());
    await restored;
    changes.push(change(settledPicture(), before));
  }
  return { colours: new Set(before).size, changes };
})()`;

test.each(['square', 'crypt'])(
  'a graphics context that is lost twice comes back with the same picture: %s',
  async (place) => {
    app = await App.start({
      play: true,
      dataFolder: path.resolve('build/province'),
      query: `hands&place=${place}`,
    });
    const window = await app.window('game');
    const size = { width: 320, height: 200, deviceScaleFactor: 1, mobile: false };
    await window.page.send('Emulation.setDeviceMetricsOverride', size);
    await app.loaded(window, 200);
    const { colours, changes } = await value<{ colours: number; changes: number[] }>(window.page, LOSE_TWICE);
    expect(colours).toBeGreaterThan(500);
    for (const change of changes) expect(change).toBeLessThan(0.002);
  },
  300_000,
);
