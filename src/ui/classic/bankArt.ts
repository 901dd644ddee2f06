/** Images of the classic bank window that sells houses and ships. */

export const BANK_ART = 'BANK01I0';
const [GREEN, RED] = ['BANK01I1', 'BANK01I2'];

export interface BankArt<Picture> {
  background: Picture | null;
  /** The scroll arrows: green is up, red is down. */
  arrows: { readonly green: Picture; readonly red: Picture } | null;
}

/** Loads what is still missing. Does not throw: images that `read` cannot load are logged. */
export async function loadBankWindowArt<Picture>(
  art: BankArt<Picture>,
  read: (name: string) => Promise<Picture>,
): Promise<void> {
  if (art.background) return;
  try {
    art.background = await read(BANK_ART);
  } catch {
    console.warn(`[bank] ${BANK_ART} unavailable; the purchase window stays closed`);
  }
  if (art.arrows) return;
  try {
    const [green, red] = await Promise.all([read(GREEN), read(RED)]);
    art.arrows = { green, red };
  } catch {
    console.warn(`[bank] ${GREEN}/${RED} unavailable; the price list keeps the background arrows`);
  }
}
