/** One event that others listen to. */
export class Emitter<Args extends readonly unknown[] = []> {
  /** Never changed, only replaced: whoever is told while it changes is one of those who listened before. */
  private listeners: readonly ((...args: Args) => void)[] = [];

  /** Answers the function that stops the listening. */
  on(listener: (...args: Args) => void): () => void {
    const others = () => this.listeners.filter((other) => other !== listener);
    this.listeners = [...others(), listener];
    return () => {
      this.listeners = others();
    };
  }

  emit(...args: Args): void {
    for (const listener of this.listeners) {
      try {
        listener(...args);
      } catch (error) {
        // The others must still be called. The page shows this one as an error that nobody caught.
        void Promise.reject(error);
      }
    }
  }
}
