/** Runs a few tasks at once for each name; further ones wait for their turn. */
export class Turns {
  readonly #queues = new Map<string, { running: number; readonly waiting: (() => void)[] }>();

  constructor(private readonly mostAtOnce: number) {}

  async run<T>(name: string, task: () => Promise<T>): Promise<T> {
    const queue = this.#queues.get(name) ?? { running: 0, waiting: [] };
    this.#queues.set(name, queue);
    if (queue.running < this.mostAtOnce) queue.running++;
    else await new Promise<void>((resolve) => queue.waiting.push(resolve));
    try {
      return await task();
    } finally {
      // The next task takes this one's place.
      const next = queue.waiting.shift();
      if (next) next();
      else if (--queue.running === 0) this.#queues.delete(name);
    }
  }
}
