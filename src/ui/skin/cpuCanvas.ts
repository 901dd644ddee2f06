/**
 * A canvas for pictures that are converted to a URL at once. It is painted on the CPU: reading it back from
 * the GPU would wait until the world has been drawn.
 */
export function cpuCanvas(width: number, height: number): CanvasRenderingContext2D {
  const canvas = document.createElement('canvas');
  canvas.width = width;
  canvas.height = height;
  return canvas.getContext('2d', { willReadFrequently: true })!;
}
