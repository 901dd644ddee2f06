/** Decoded sounds, limited by their total length. The least recently used ones are removed first. */
export class ClipCache<Clip extends { readonly length: number }> {
  /** Least recently used first. */
  readonly #clips = new Map<number, Clip>();
  #samples = 0;

  constructor(private readonly maxSamples: number) {}

  get(id: number): Clip | undefined {
    const clip = this.#clips.get(id);
    if (clip) {
      this.#clips.delete(id);
      this.#clips.set(id, clip);
    }
    return clip;
  }

  /** The new clip always stays, however long it is. */
  add(id: number, clip: Clip): void {
    this.#remove(id);
    for (const oldest of this.#clips.keys())
      if (this.#samples + clip.length > this.maxSamples) this.#remove(oldest);
    this.#clips.set(id, clip);
    this.#samples += clip.length;
  }

  #remove(id: number): void {
    this.#samples -= this.#clips.get(id)?.length ?? 0;
    this.#clips.delete(id);
  }
}
