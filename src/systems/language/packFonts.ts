/** Fonts of translation packs, for languages that the game's own fonts lack. */

import { classifyPackFile, type PackFile } from '../../text/translationPacks';

/** Loads a font of a pack; null if it is invalid. */
export async function loadPackFont(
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

/** The roles of pack fonts. Each is a CSS property of the skin. */
const ROLES = ['display', 'data'] as const;

/**
 * Uses a pack's fonts before the skin's own, and removes those of the previous language. Stops if `isWanted` returns
 * false, because another language was chosen meanwhile.
 */
export async function applyPackFonts(
  code: string,
  files: readonly PackFile[],
  isWanted: () => boolean,
): Promise<void> {
  const { style } = document.documentElement;
  for (const role of ROLES) {
    const file = files.find(
      ({ name }) => classifyPackFile(name) === 'face' && new RegExp(`(^|/)${role}\\.`, 'i').test(name),
    );
    const face = file && (await loadPackFont(code, role, file.bytes));
    if (!isWanted()) return;
    if (face) style.setProperty(`--pack-${role}`, `"${face.family}"`);
    else style.removeProperty(`--pack-${role}`);
  }
}
