import { expect, it, vi } from 'vitest';
import { serveCalls, WorkerPool } from './calls';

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
    // Answering in a microtask leaves the call open until the test's current synchronous code has
    // run, so an error or a timer can come first.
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

it('idle workers end, and start again for the next call', async () => {
  vi.useFakeTimers();
  const started: StandIn[] = [];
  const start = () => {
    started.push(new StandIn());
    return started.at(-1) as unknown as Worker;
  };
  const ended = () => started.map(({ isTerminated }) => isTerminated);
  const team = new WorkerPool<{ tell: (what: string) => string[] }>(2, start, 100);
  await team.askAll('tell', 'the map');
  // 90 ms is short of the 100 ms timeout. The next two calls go to different workers, as the first
  // one is busy by then.
  vi.advanceTimersByTime(90);
  const answers = [team.ask('tell', 'one'), team.ask('tell', 'two')];
  // At 180 ms the timers from the start have fired, but they end no worker that still has an open
  // call.
  vi.advanceTimersByTime(90);
  expect(ended()).toEqual([false, false]);
  await Promise.all(answers);
  vi.advanceTimersByTime(110);
  expect(ended()).toEqual([true, true]);
  const [, again] = await Promise.all([team.ask('tell', 'three'), team.ask('tell', 'four')]);
  expect(again).toEqual(['the map', 'four']);
  vi.useRealTimers();
});

it('a task waits for the data that a new worker is still reading', async () => {
  const answers: unknown[] = [];
  let tell: Told = () => {};
  vi.stubGlobal('addEventListener', (_name: string, told: Told) => {
    tell = told;
  });
  vi.stubGlobal('postMessage', (answer: { readonly value: unknown }) => answers.push(answer.value));
  let data = 'nothing';
  serveCalls({
    load: async () => {
      await new Promise((resolve) => setTimeout(resolve, 5));
      data = 'heights';
    },
    read: () => data,
  });
  tell({ data: { id: 1, name: 'load' } });
  tell({ data: { id: 2, name: 'read' } });
  // `load` answers undefined. Without the queue, `read` would answer first, with 'nothing'.
  await vi.waitFor(() => expect(answers).toEqual([undefined, 'heights']));
  vi.unstubAllGlobals();
});
