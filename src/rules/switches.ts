/** Which optional rules are on. Filled from the settings when the game starts, and whenever they change. */

export const switches = {
  /** Weapons, armour and jewellery may be magic, rare or legendary. */
  lootRarity: true,
  /** Bandages heal. */
  bandaging: true,
  /** Speed, strength and weight decide how fast a swing is. */
  swingSpeed: true,
};
