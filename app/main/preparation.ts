/**
 * `npm run play` opens the window as soon as the shell is built, and builds the rest beside it. It reports by messages to
 * this process.
 */

export interface Preparation {
  /** `progress` gets the finished fraction. */
  listen(progress: (share: number) => void): void;
  /** Resolves once the game can start. Rejects if something could not be built. */
  readonly done: Promise<void>;
}

interface Report {
  readonly share?: number;
  readonly isReady?: boolean;
  readonly failed?: string;
}

/** Null if everything is built. */
export function preparationOf(env: Readonly<Record<string, string | undefined>>): Preparation | null {
  if (!env['CORVEL_PREPARING']) return null;
  let listener = (_share: number) => {};
  const done = new Promise<void>((resolve, reject) => {
    process.on('message', ({ share, isReady, failed }: Report) => {
      if (isReady) resolve();
      else if (failed !== undefined) reject(new Error(failed));
      else if (share !== undefined) listener(share);
    });
    process.on('disconnect', () => reject(new Error('The command that builds the game has ended.')));
  });
  return {
    listen(progress) {
      listener = progress;
      progress(0);
    },
    done,
  };
}
