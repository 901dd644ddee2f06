/**
 * Something to paint a picture on that becomes an address at once. The page paints it by itself: reading it from the card
 * would wait until that has drawn the world.
 */
export function paper(width: number, height: number): CanvasRenderingContext2D {
  const canvas = document.createElement('canvas');
  canvas.width = width;
  canvas.height = height;
  return canvas.getContext('2d', { willReadFrequently: true })!;
}
