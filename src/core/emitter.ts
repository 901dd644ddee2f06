/** An event with listeners. */
export class Emitter<Args extends readonly unknown[] = []> {
  /**
   * Replaced, never changed: `emit` calls the listeners that were there when it began, even if one of them adds or
   * removes others.
   */
  private listeners: readonly ((...args: Args) => void)[] = [];

  /** Returns the unsubscribe function. */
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
        // Still call the others. The page reports this one as an unhandled rejection.
        void Promise.reject(error);
      }
    }
  }
}
