/** The pictures of the window in which a bank of the old game sells houses and ships. */

export const BANK_ART = 'BANK01I0';
const [GREEN, RED] = ['BANK01I1', 'BANK01I2'];

export interface BankArt<Picture> {
  background: Picture | null;
  /** Beside the list: the green one turns it up, the red one down. */
  arrows: { readonly green: Picture; readonly red: Picture } | null;
}

/** Reads what is not there yet, and never fails: `read` throws for a picture that the data folder lacks. */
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
