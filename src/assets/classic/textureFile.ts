/** Texture archives: what models wear, what the ground shows, and every figure and flat. */

import type { Palette, TextureArchive } from '../records';
import { BaseImageFile } from './baseImageFile';

/** The file of a texture archive. */
export function texName(archive: number): string {
  return `TEXTURE.${String(archive).padStart(3, '0')}`;
}

export class TextureFile extends BaseImageFile implements TextureArchive {
  readonly archive: number;

  constructor(archive: number, bytes: Uint8Array, palette: Palette | null) {
    super(texName(archive), bytes, palette);
    this.archive = archive;
  }
}
