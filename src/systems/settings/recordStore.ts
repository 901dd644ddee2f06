/** A nested record of plain values under one storage key. Unknown values are kept when it is written. */

import { Emitter } from '../../core/emitter';
import type { Json } from '../../core/saveSection';
import type { PageStorage } from '../pageStorage';

type Branch = { [key: string]: Json };

const isBranch = (value: Json | undefined): value is Branch =>
  typeof value === 'object' && value !== null && !Array.isArray(value);

/** Sliders send many values per second; only the last one is written. */
const WRITE_DELAY_MS = 150;
/** Retry delay after a failed write, for example on a full disk. */
const RETRY_MS = 30_000;

export class RecordStore {
  /** Path and value of a change. */
  readonly changed = new Emitter<[path: readonly string[], value: Json | undefined]>();
  private root: Branch | undefined;
  private timer: ReturnType<typeof setTimeout> | undefined;

  constructor(
    private readonly storage: PageStorage,
    private readonly storageKey: string,
  ) {
    // Write pending changes when the window closes.
    globalThis.addEventListener?.('pagehide', () => this.flush());
  }

  get(path: readonly string[]): Json | undefined {
    let at: Json | undefined = this.load();
    for (const key of path) {
      if (!isBranch(at) || !Object.hasOwn(at, key)) return undefined;
      at = at[key];
    }
    return at;
  }

  /** All values with their paths of two names. */
  pairs(): readonly (readonly [section: string, key: string, value: Json])[] {
    return Object.entries(this.load()).flatMap(([section, values]) =>
      isBranch(values) ? Object.entries(values).map(([key, value]) => [section, key, value] as const) : [],
    );
  }

  /** Stores a value; `undefined` removes it. */
  set(path: readonly string[], value: Json | undefined): void {
    if (this.get(path) === value) return;
    let at = this.load();
    for (const key of path.slice(0, -1)) {
      const next = Object.hasOwn(at, key) ? at[key] : undefined;
      at = isBranch(next) ? next : define(at, key, {});
    }
    const last = path[path.length - 1]!;
    if (value === undefined) delete at[last];
    else define(at, last, value);
    clearTimeout(this.timer);
    this.timer = setTimeout(() => this.flush(), WRITE_DELAY_MS);
    this.changed.emit(path, value);
  }

  /** Writes pending changes. */
  flush(): void {
    if (this.timer === undefined) return;
    clearTimeout(this.timer);
    this.timer = undefined;
    try {
      this.storage.setItem(this.storageKey, JSON.stringify(this.root));
    } catch (error) {
      console.warn(`[settings] ${this.storageKey} could not be written:`, error);
      this.timer = setTimeout(() => this.flush(), RETRY_MS);
    }
  }

  private load(): Branch {
    this.root ??= parse(this.storage.getItem(this.storageKey), this.storageKey);
    return this.root;
  }
}

/** Sets an own property, even for names like `__proto__`. */
function define<Value extends Json>(branch: Branch, key: string, value: Value): Value {
  Object.defineProperty(branch, key, { value, writable: true, enumerable: true, configurable: true });
  return value;
}

function parse(text: string | null, storageKey: string): Branch {
  if (text === null) return {};
  try {
    const value = JSON.parse(text) as Json;
    if (isBranch(value)) return value;
  } catch {
    // Reported below.
  }
  console.warn(`[settings] ${storageKey} cannot be read; the defaults stand`);
  return {};
}
