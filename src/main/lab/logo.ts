/** Draws the logo. The game uses a saved copy, src/ui/menu/cvo-rarezi.png: save it again after a change here. */

import { reportLoaded } from '../../systems/pageReport';
import { ensureEnhancedStyle } from '../../ui/skin/enhancedStyle';

/**
 * Paints the logo on a canvas of fixed size and leaves it in the global `logo` as a data URL,
 * ready to be saved. `show` has to wait for the fonts before it calls `draw`. `draw` sets the gold
 * gradient, the shadow and the centred text once on the context, and the moons, both texts and the
 * rule are then painted with that shared state.
 */
const [WIDTH, HEIGHT] = [526, 322];

export async function show(stage: HTMLElement): Promise<void> {
  ensureEnhancedStyle();
  await new Promise((done) => setTimeout(done, 300));
  // Canvas text does not wait for a web font: without this, the words would be drawn in a fallback
  // font. Both weights used in `draw` are loaded.
  await Promise.all(['700 92px Cormorant', '600 40px Cormorant'].map((font) => document.fonts.load(font)));
  const canvas = document.createElement('canvas');
  canvas.width = WIDTH;
  canvas.height = HEIGHT;
  draw(canvas.getContext('2d')!);
  stage.append(canvas);
  (globalThis as { logo?: string }).logo = canvas.toDataURL();
  reportLoaded();
}

function draw(context: CanvasRenderingContext2D): void {
  // The gradient spans the canvas, not each shape. Its stops lie at y = 161, 219 and 270, so 'CVO'
  // at 170 is almost wholly pale and the rule at 298 has the darkest tone.
  const gold = context.createLinearGradient(0, 0, 0, HEIGHT);
  gold.addColorStop(0.5, '#ffeebf');
  gold.addColorStop(0.68, '#eab560');
  gold.addColorStop(0.84, '#b56a2c');
  context.fillStyle = gold;
  context.strokeStyle = gold;
  context.shadowColor = 'rgb(10 4 8 / 0.85)';
  context.shadowBlur = 12;
  context.shadowOffsetY = 3;
  context.textAlign = 'center';

  drawMoons(context);
  context.font = '600 42px Cormorant';
  context.letterSpacing = '14px';
  // Letter spacing is also added after the last letter, which would push the centred word 7 px to
  // the left; half of the 14 px puts it back.
  context.fillText('CVO', WIDTH / 2 + 7, 170);
  context.font = '700 128px Cormorant';
  context.letterSpacing = '0px';
  context.fillText('Zuvuvu', WIDTH / 2, 266);
  drawRule(context, 298);
}

/** The two moons: a wide crescent with the small red moon inside. */
function drawMoons(context: CanvasRenderingContext2D): void {
  // A canvas of its own lets the second disc cut a hole into the first without erasing anything
  // else. The shadow then falls once, around the finished shape.
  const moons = document.createElement('canvas');
  moons.width = WIDTH;
  moons.height = HEIGHT;
  const layer = moons.getContext('2d')!;
  const disc = (x: number, y: number, radius: number, fill: string) => {
    layer.fillStyle = fill;
    layer.beginPath();
    layer.arc(x, y, radius, 0, Math.PI * 2);
    layer.fill();
  };
  const middle = WIDTH / 2;
  disc(middle, 76, 58, '#f6deaa');
  layer.globalCompositeOperation = 'destination-out';
  disc(middle + 17, 63, 52, '#000');
  // Without this, the red moon would cut another hole instead of being painted.
  layer.globalCompositeOperation = 'source-over';
  disc(middle + 20, 62, 15, '#c9603a');
  context.drawImage(moons, 0, 0);
}

function drawRule(context: CanvasRenderingContext2D, y: number): void {
  context.beginPath();
  // Two curves between the same ends. A quadratic curve reaches only half the way to its control
  // point, so for y = 298 the middle runs from 293.5 to 296: 2.5 px thick, and pointed at both
  // ends.
  context.moveTo(70, y);
  context.quadraticCurveTo(WIDTH / 2, y - 9, WIDTH - 70, y);
  context.quadraticCurveTo(WIDTH / 2, y - 4, 70, y);
  context.fill();
  context.beginPath();
  context.moveTo(WIDTH / 2, y - 13);
  context.lineTo(WIDTH / 2 + 9, y - 4);
  context.lineTo(WIDTH / 2, y + 5);
  context.lineTo(WIDTH / 2 - 9, y - 4);
  context.fill();
}
