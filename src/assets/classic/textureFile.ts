/** Texture archives: textures of models and ground, and all figures and flats. */

import type { Palette, TextureArchive } from '../records';
import { BaseImageFile } from './baseImageFile';

/** File name of a texture archive. */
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
