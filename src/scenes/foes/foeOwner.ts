/** Whose a foe is. What becomes of it when the player is far away, and when the game is saved, follows from that. */

interface Keeping {
  /** Whether it is still there when the player comes back from afar: always, while it lives, or not at all. */
  readonly stays: 'always' | 'alive' | 'never';
  /** Whether a save, or the next visit, finds it alive. Whoever else put it up does so again. */
  readonly saved: boolean;
}

export const OWNERS = {
  /** It lives here. */
  place: { stays: 'always', saved: true },
  /** Bands and beasts of the wild, with all that lies in their camp. */
  camp: { stays: 'always', saved: true },
  quest: { stays: 'alive', saved: true },
  breach: { stays: 'alive', saved: true },
  /** Nobody's: it came upon the player, or has left whoever it belonged to. */
  wanderer: { stays: 'never', saved: true },
  raid: { stays: 'never', saved: true },
  /** Those who hunt the player; who only came to help goes when all is quiet. */
  watch: { stays: 'never', saved: true },
  traveller: { stays: 'alive', saved: false },
  /** Whoever goes with the player is wherever the player is. */
  companion: { stays: 'alive', saved: false },
  /** Fights on a ship's deck, until it is won. */
  boarding: { stays: 'always', saved: true },
  revenant: { stays: 'never', saved: false },
  /** On the sand, and who keeps the gates there. */
  arena: { stays: 'always', saved: false },
  keeper: { stays: 'always', saved: false },
} as const satisfies Record<string, Keeping>;
export type FoeOwner = keyof typeof OWNERS;

export const isOwner = (name: unknown): name is FoeOwner => typeof name === 'string' && name in OWNERS;
