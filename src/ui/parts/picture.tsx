/** An image of the data folder in a window, or several of the same size as layers. */

import { useLayoutEffect, useRef } from 'preact/hooks';
import { outlineOf } from '../../assets/bitmaps';
import type { Bitmap } from '../../assets/records';
import { inCoat } from '../../life/towns/coats';
import { dyePicture } from '../../rules/items/dyes';
import { compositeLayers, knownArchive, pictureArchive } from '../../systems/data/pictures';

export interface PictureLayer {
  readonly archive: number;
  readonly record: number;
  /** The frame of an animated image. */
  readonly frame?: number | undefined;
  readonly dye?: number | undefined;
  /** The index of a townsperson's coat colour. */
  readonly coat?: number;
  /** Colour of an outline. */
  readonly outline?: readonly number[] | undefined;
}

function bitmapsOf({ archive, record, frame = 0, dye, coat = 0, outline }: PictureLayer): Bitmap[] {
  const file = knownArchive(archive);
  if (!file || record >= file.recordCount) return [];
  const { frames } = file.getRecord(record);
  // The frame number wraps round: with 3 frames, 7 shows frame 1. A record without frames gives
  // undefined here, and the layer is left out.
  const bitmap = frames[frame % frames.length];
  if (!bitmap) return [];
  // A dye takes precedence over the coat, and dye 0 counts as a dye.
  const coloured = dye === undefined ? inCoat(bitmap, coat) : dyePicture(bitmap, dye);
  return outline ? [outlineOf(bitmap, outline), coloured] : [coloured];
}

export function Picture(props: {
  readonly layers: readonly PictureLayer[];
  readonly class?: string;
  readonly label?: string;
}) {
  const { layers, label } = props;
  const canvas = useRef<HTMLCanvasElement>(null);
  // Callers may pass a new array on each render. Comparing its text repaints only when the content
  // of a layer changes.
  const shown = JSON.stringify(layers);
  useLayoutEffect(() => {
    // Cleared when the layers change or the picture is removed, so that a slow load cannot paint
    // old layers over new ones.
    let wanted = true;
    const paint = () => {
      const image = wanted && compositeLayers(layers.flatMap(bitmapsOf));
      if (!image || !canvas.current) return;
      // Setting the size also empties the canvas, so it must come before the pixels.
      canvas.current.width = image.width;
      canvas.current.height = image.height;
      canvas.current.getContext('2d')?.putImageData(image, 0, 0);
    };
    const missing = new Set(
      layers.map(({ archive }) => archive).filter((one) => knownArchive(one) === undefined),
    );
    // If all archives are known, the picture is painted before the browser shows the page.
    // Otherwise painting waits for the last missing archive.
    if (missing.size === 0) paint();
    else void Promise.all([...missing].map(pictureArchive)).then(paint);
    return () => {
      wanted = false;
    };
  }, [shown]);
  // Preact compares the size of 1 by 1 with its previous props, so a later render does not undo
  // the size that `paint` set.
  return (
    <canvas
      ref={canvas}
      width={1}
      height={1}
      class={`picture ${props.class ?? ''}`}
      {...(label === undefined ? { 'aria-hidden': true } : { role: 'img', 'aria-label': label })}
    />
  );
}
