/**
 * Owners of foes. They decide what happens to a foe when the player is far away, and when the game is saved.
 */

interface Keeping {
  /** Whether it is still there when the player returns from far away: always, only if alive, or never. */
  readonly stays: 'always' | 'alive' | 'never';
  /** Whether saves and later visits restore it alive. Otherwise its feature adds it again. */
  readonly saved: boolean;
  /** Whether other players see it and fight it as well. */
  readonly shared?: true;
}

export const OWNERS = {
  /** Residents of a dungeon or another place. */
  place: { stays: 'always', saved: true, shared: true },
  /** Bandits and animals of a camp, with everything in it. */
  camp: { stays: 'always', saved: true, shared: true },
  quest: { stays: 'alive', saved: true },
  breach: { stays: 'alive', saved: true, shared: true },
  /** A random encounter, or a foe that has left its owner. */
  wanderer: { stays: 'never', saved: true, shared: true },
  raid: { stays: 'never', saved: true, shared: true },
  /** Guards who hunt the player. Those who only came to help leave when the fight is over. */
  watch: { stays: 'never', saved: true },
  traveller: { stays: 'alive', saved: false },
  /** Companions are always where the player is. */
  companion: { stays: 'alive', saved: false },
  /** Fights on a ship's deck, until they are won. */
  boarding: { stays: 'always', saved: true, shared: true },
  revenant: { stays: 'never', saved: false, shared: true },
  /** Fighters in the arena, and the guards of its gates. */
  arena: { stays: 'always', saved: false },
  keeper: { stays: 'always', saved: false },
} as const satisfies Record<string, Keeping>;
export type FoeOwner = keyof typeof OWNERS;

/** A foe in a quest that friends do together has the same key in all their games. */
interface FriendsFoe {
  /** Id of the quest, the same for all friends. */
  readonly quest: string;
  readonly symbol: string;
  /** Differs for each foe of the symbol. */
  readonly mark: string;
}

export const friendsFoeKey = ({ quest, symbol, mark }: FriendsFoe): string =>
  `quest:${quest}/${symbol}/${mark}`;

/** Null for other foes. */
export function readFriendsFoe(key: string): FriendsFoe | null {
  const [, quest, symbol, mark] = /^quest:(.+)\/(.+)\/(.+)$/.exec(key) ?? [];
  return quest && symbol && mark ? { quest, symbol, mark } : null;
}

export const isFriendsFoe = (key: string): boolean => readFriendsFoe(key) !== null;

/** Whether other players see a foe of this owner and fight it as well. */
export const isSharedOwner = (owner: FoeOwner, key: string): boolean =>
  'shared' in OWNERS[owner] || (owner === 'quest' && isFriendsFoe(key));

export const isOwner = (name: unknown): name is FoeOwner => typeof name === 'string' && name in OWNERS;
