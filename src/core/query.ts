/**
 * Questions that features ask without knowing who answers. The question lists the names of the answering features in
 * order of priority, so the order in which features are created does not matter, and no feature can answer under
 * another name.
 */

import type { RandomSource } from './random';

/** A question that several features can answer. Each returns null for "I do not know". */
export class Query<Who extends string, Args extends readonly unknown[], Answer> {
  readonly #answers = new Map<Who, (...args: Args) => Answer | null>();

  constructor(private readonly order: readonly Who[]) {}

  /** Throws if a feature answers under this name already. */
  answer(who: Who, answer: (...args: Args) => Answer | null): void {
    if (this.#answers.has(who)) throw new Error(`[query] "${who}" answers already`);
    this.#answers.set(who, answer);
  }

  /** The answers in order. A feature is called only when its answer is needed. */
  each(...args: Args): Generator<Answer, null> {
    return this.#ask(this.order, args);
  }

  /** As `each`, in random order. */
  shuffled(random: RandomSource, ...args: Args): Generator<Answer, null> {
    const draws = new Map(this.order.map((who) => [who, random()]));
    return this.#ask(
      this.order.toSorted((a, b) => draws.get(a)! - draws.get(b)!),
      args,
    );
  }

  *#ask(order: readonly Who[], args: Args): Generator<Answer, null> {
    for (const who of order) {
      const answer = this.#answers.get(who)?.(...args) ?? null;
      if (answer !== null) yield answer;
    }
    return null;
  }

  /** The first answer, or null. The features after it are not called. */
  first(...args: Args): Answer | null {
    return this.each(...args).next().value;
  }

  all(...args: Args): Answer[] {
    return [...this.each(...args)];
  }
}

/** Lists the answering features, first to last: `query<[site: Site], string>()('owner', 'quest', 'sign')`. */
export const query =
  <Args extends readonly unknown[], Answer>() =>
  <const Who extends string>(...order: readonly Who[]) =>
    new Query<Who, Args, Answer>(order);

/** A question with exactly one answering feature. Calling it earlier throws. */
export interface Question<Who extends string, Args extends readonly unknown[], Answer> {
  (...args: Args): Answer;
  readonly isAnswered: boolean;
  /** Throws if the question has an answer already. */
  answer(who: Who, answer: (...args: Args) => Answer): void;
}

export const answeredBy =
  <Args extends readonly unknown[], Answer>() =>
  <const Who extends string>(who: Who): Question<Who, Args, Answer> => {
    let known: ((...args: Args) => Answer) | null = null;
    const ask = (...args: Args): Answer => {
      if (!known) throw new Error(`[query] "${who}" has not answered`);
      return known(...args);
    };
    ask.isAnswered = false;
    ask.answer = (_who: Who, answer: (...args: Args) => Answer) => {
      if (known) throw new Error(`[query] "${who}" answers already`);
      known = answer;
      ask.isAnswered = true;
    };
    return ask;
  };
