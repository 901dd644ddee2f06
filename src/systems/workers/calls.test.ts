import { expect, it } from 'vitest';
import { WorkerPool } from './calls';

type Told = (event: { readonly data?: unknown; readonly message?: string }) => void;

/** Answers each call with all requests so far. */
class StandIn {
  isTerminated = false;
  readonly #told: unknown[] = [];
  readonly on: Record<string, Told> = {};
  addEventListener(name: string, told: Told): void {
    this.on[name] = told;
  }
  postMessage({ id, request }: { readonly id: number; readonly request: unknown }): void {
    this.#told.push(request);
    const value = [...this.#told];
    queueMicrotask(() => this.on['message']!({ data: { id, value } }));
  }
  terminate(): void {
    this.isTerminated = true;
  }
}

it('a failed worker is replaced by one that has received the same common requests', async () => {
  const started: StandIn[] = [];
  const team = new WorkerPool<{ tell: (what: string) => string[] }>(1, () => {
    started.push(new StandIn());
    return started.at(-1) as unknown as Worker;
  });
  await team.askAll('tell', 'the map');
  const lost = team.ask('tell', 'lost');
  started[0]!.on['error']!({ message: 'out of memory' });
  await expect(lost).rejects.toThrow('out of memory');
  expect(await team.ask('tell', 'again')).toEqual(['the map', 'again']);
});

it('a pool that ends when idle ends its worker after the last answer, and starts another for the next call', async () => {
  const started: StandIn[] = [];
  const start = () => {
    started.push(new StandIn());
    return started.at(-1) as unknown as Worker;
  };
  const team = new WorkerPool<{ tell: (what: string) => string[] }>(1, start, true);
  const first = team.ask('tell', 'one');
  expect(await Promise.all([first, team.ask('tell', 'two')])).toEqual([['one'], ['one', 'two']]);
  expect(started.map(({ isTerminated }) => isTerminated)).toEqual([true]);
  expect(await team.ask('tell', 'three')).toEqual(['three']);
});
