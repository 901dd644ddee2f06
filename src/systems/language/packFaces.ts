/** Letters that a translation pack brings, for languages that the game's own faces do not write. */

import { classifyPackFile, type PackFile } from '../../text/translationPacks';

/** Loads one face of a pack; null when it cannot be used, and the language's own face stands. */
export async function loadPackFace(
  code: string,
  face: string,
  source: Uint8Array<ArrayBuffer> | string,
): Promise<FontFace | null> {
  if (typeof FontFace === 'undefined') return null;
  try {
    const font = await new FontFace(`cvu-pack-${code}-${face}`, source).load();
    document.fonts.add(font);
    return font;
  } catch (error) {
    const reason = error instanceof Error ? error.message : error;
    console.warn(`[text] the pack's ${face} did not load - the language's own face stands:`, reason);
    return null;
  }
}

/** The roles that a pack's faces can take, each a property of the skin. */
const ROLES = ['display', 'data'] as const;

/**
 * Puts a pack's faces before the skin's own, and takes away those of the language before. Whoever has chosen another
 * language meanwhile does not want them any more.
 */
export async function wearPackFaces(
  code: string,
  files: readonly PackFile[],
  isWanted: () => boolean,
): Promise<void> {
  const { style } = document.documentElement;
  for (const role of ROLES) {
    const file = files.find(
      ({ name }) => classifyPackFile(name) === 'face' && new RegExp(`(^|/)${role}\\.`, 'i').test(name),
    );
    const face = file && (await loadPackFace(code, role, file.bytes));
    if (!isWanted()) return;
    if (face) style.setProperty(`--pack-${role}`, `"${face.family}"`);
    else style.removeProperty(`--pack-${role}`);
  }
}
