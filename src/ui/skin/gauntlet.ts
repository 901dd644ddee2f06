/** The pointer: a hand in a steel glove, as pixel art. */

import { cpuCanvas } from './cpuCanvas';

const ROWS = [
  '..##............',
  '.#oo#...........',
  '.#Oo#...........',
  '.#Oo#...........',
  '.#OO####........',
  '.#OO#oo###......',
  '.#OO#Oo#o###....',
  '.#OO#OO#Oo#o#...',
  '##OOOOO#OO#O#...',
  '#oOOOOOOOOOO#...',
  '#OOOOOOOOOOO#...',
  '.#OOOOOOOOOO#...',
  '..#OOOOOOOO#....',
  '..#########.....',
  '..#bBBBBBBb#....',
  '..##########....',
] as const;
const COLOURS: Readonly<Record<string, string>> = {
  '#': '#17110f',
  o: '#f0ead8',
  O: '#a9adb4',
  b: '#c8923a',
  B: '#8a5a22',
};
const PIXEL = 2;

/** A value for the CSS property `cursor`. The hot spot is the fingertip. */
export function gauntletCursor(): string {
  const context = cpuCanvas(ROWS.length * PIXEL, ROWS.length * PIXEL);
  ROWS.forEach((row, y) => {
    [...row].forEach((sign, x) => {
      const colour = COLOURS[sign];
      if (!colour) return;
      context.fillStyle = colour;
      context.fillRect(x * PIXEL, y * PIXEL, PIXEL, PIXEL);
    });
  });
  return `url(${context.canvas.toDataURL()}) 5 0, auto`;
}
