/*
 * Checks that Lettering keeps two names apart though the area around both is already taken; a stub
 * pen records where each text starts.
 */
import { expect, test } from 'vitest';
import { Lettering } from './mapMarks';

test('names that must be written where there is little room do not cover each other', () => {
  const written = new Map<string, readonly [x: number, y: number]>();
  const width = 100;
  const pen = {
    canvas: { width: 1000 },
    measureText: () => ({ width }),
    strokeText: () => {},
    fillText: (name: string, x: number, y: number) => written.set(name, [x, y]),
  } as unknown as CanvasRenderingContext2D;
  const letters = new Lettering(pen, 1);
  // The ring around the player covers a part of each position beside the second place.
  letters.keepFree(500, 300, 28);
  // Goes above its place, at baseline 272, where it covers least of the ring (336). The second
  // name then goes right, at baseline 300.
  letters.write('Next town', 505, 290, 24, '', true);
  letters.write('Errand here', 500, 300, 20, '', true);
  const [[x1, y1], [x2, y2]] = [written.get('Next town')!, written.get('Errand here')!];
  expect(Math.abs(x1 - x2) >= width || Math.abs(y1 - y2) >= 20).toBe(true);
});
