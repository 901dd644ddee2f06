/**
 * A question that several features can answer. Each joins with a rank of its own, so the order in which they join means
 * nothing. null stands for "I do not know" and passes the question on.
 */

/** From what is asked first to what is said when nobody else knows: what is the player's own goes before all. */
const RANKS = ['own', 'danger', 'quest', 'event', 'town', 'usual'] as const;
export type Rank = (typeof RANKS)[number];

export class Answers<Args extends readonly unknown[], Answer> {
  readonly #known = new Map<Rank, (...args: Args) => Answer | null>();

  add(rank: Rank, answer: (...args: Args) => Answer | null): void {
    if (this.#known.has(rank)) throw new Error(`[answers] Two answer as "${rank}": one of them matters more`);
    this.#known.set(rank, answer);
  }

  /** The first answer by rank. */
  ask(...args: Args): Answer | null {
    for (const said of this.each(...args)) return said;
    return null;
  }

  /** One answer after the other; nobody is asked before it is their turn. */
  *each(...args: Args): Generator<Answer, null> {
    for (const rank of RANKS) {
      const said = this.#known.get(rank)?.(...args) ?? null;
      if (said !== null) yield said;
    }
    return null;
  }
}

/** Holds every function among the members to one feature that answers it: a second one would silence the first. */
export function answeredOnce(questions: object): void {
  for (const [name, usual] of Object.entries(questions)) {
    if (typeof usual !== 'function') continue;
    let answer: unknown = usual;
    Object.defineProperty(questions, name, {
      get: () => answer,
      set: (next: unknown) => {
        if (answer !== usual) throw new Error(`[answers] "${name}" is answered already: make it Answers`);
        answer = next;
      },
    });
  }
}
